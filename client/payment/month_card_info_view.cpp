#include "client/payment/month_card_info_view.h"

#include <algorithm>

#include "client/core/time_utils.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(MonthCardInfoView, Layer::Level);

static std::string timeLeft(int seconds) {
    static const TextId days = 14001, hours = 14002, minutes = 14003;
    if (seconds >= 86400) return days(seconds / 86400);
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
