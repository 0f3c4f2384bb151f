#include "client/payment/month_card_info_view.h"

#include <algorithm>

#include "client/core/count_down.h"
#include "client/core/time_utils.h"
#include "client/shop/shop_item_base.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(MonthCardInfoView, Layer::Level);

static constexpr int secondsPerDay = 86400;

static std::string timeLeft(int seconds) {
    static const TextId days = 14001, hours = 14002, minutes = 14003;
    if (seconds >= secondsPerDay) return days(seconds / secondsPerDay);
    return seconds >= 3600 ? hours(seconds / 3600) : minutes(std::max(seconds, 0) / 60);
}

void MonthCardInfoView::setData() {
    PATCHABLE(MonthCardInfoView::setData);
    const std::optional<VipPassData>& pass = ActivityProxy::inst().data.monthCardData;
    if (!pass) return;
    ShowPass(ShopProxy::inst().shopDatas.monthCardData, *pass);
    const int left = pass->endTime - static_cast<int>(TimeUtils::ServerTime());
    mContentPane()->m_activeWinsTips->setVar("time", timeLeft(left));
    ShowWins(*mContentPane()->m_activeWinsTips, *pass);
}

void MonthCardInfoView::SetCountDownText(ui::TextField* text, int time) {
    PATCHABLE(MonthCardInfoView::SetCountDownText, text, time);
    static const TextId inDays = 10010;
    if (time >= 1) return text->setText(time >= secondsPerDay ? inDays(time / secondsPerDay) : ShopTime(time));
    CountDown::inst().RemoveCountDown(text);
    ActivityProxy::inst().ActivityDataRqst();
}
