/*
 * Fills the month card window from two places: the shop's data for the offer and the activity data
 * for the pass itself. Without the latter, setData() leaves the window as it is.
 */
#include "client/payment/month_card_info_view.h"

#include "client/core/count_down.h"
#include "client/core/helper.h"
#include "client/core/time_utils.h"
#include "client/shop/shop_item_base.h"
#include "client/shop/shop_proxy.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(MonthCardInfoView, Layer::Level);

void MonthCardInfoView::setData() {
    PATCHABLE(MonthCardInfoView::setData);
    const std::optional<VipPassData>& pass = ActivityProxy::inst().data.monthCardData;
    if (!pass) return;
    ShowPass(ShopProxy::inst().shopDatas.monthCardData, *pass);
    // The end is a point in server time, so the server's clock is used and not the device's.
    const std::string left = Helper::FormatTimeLeft(pass->endTime - TimeUtils::ServerTime());
    mContentPane()->m_activeWinsTips->setVar("time", left);
    ShowWins(*mContentPane()->m_activeWinsTips, *pass);
}

void MonthCardInfoView::SetCountDownText(ui::TextField* text, int time) {
    PATCHABLE(MonthCardInfoView::SetCountDownText, text, time);
    static const TextId inDays = 10010;
    constexpr int secondsPerDay = 86400;
    // Whole days from one day on: 90000 seconds show 1 day, while 86399 go to ShopTime().
    if (time >= 1) return text->setText(time >= secondsPerDay ? inDays(time / secondsPerDay) : ShopTime(time));
    // Ends the countdown before asking for new data; if it ran on, further calls with 0 would
    // repeat the request.
    CountDown::inst().RemoveCountDown(text);
    ActivityProxy::inst().ActivityDataRqst();
}
