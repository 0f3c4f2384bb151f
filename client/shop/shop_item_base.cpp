/*
 * Runs the countdowns of the shop's tabs and turns seconds into text. CountTo() registers a
 * callback that goes through the virtual SetCountDownText(), so a tab can show its time in its own
 * way. When the time is up, the base version removes the countdown and requests the shop data
 * again.
 */
#include "client/shop/shop_item_base.h"

#include <algorithm>

#include "client/config/text_id.h"
#include "client/core/count_down.h"
#include "client/core/time_utils.h"
#include "client/shop/shop_proxy.h"

static const TextId hoursText = 10007, minutesText = 10008, secondsText = 10009;

std::string ShopTime(int seconds) {
    // For 20400 seconds this gives 5 hours and 340 % 60 = 40 minutes.
    const int hours = seconds / 3600, minutes = seconds / 60 % 60;
    if (seconds < 1) return {};
    if (hours > 0) return hoursText(hours) + minutesText(minutes);
    return (minutes > 0 ? minutesText(minutes) : "") + secondsText(seconds % 60);
}

void ShopItemBase::init(ui::Component* gcom, E_ShopOrderType type) {
    PATCHABLE(ShopItemBase::init, gcom, type);
    gCom = gcom;
    shopType = type;
}

void ShopItemBase::SetCountDownText(ui::TextField* text, int time) {
    PATCHABLE(ShopItemBase::SetCountDownText, text, time);
    if (const std::string left = ShopTime(time); !left.empty()) text->setText(left);
    if (time >= 1) return;
    CountDown::inst().RemoveCountDown(text);
    ShopProxy::inst().GetShopData();
}

// The server may still send an offer that has just ended. This offer counts down for a few seconds more, and then the
// shop is reloaded.
void ShopItemBase::CountTo(ui::TextField* text, int end) {
    PATCHABLE(ShopItemBase::CountTo, text, end);
    constexpr int pause = 4, longAgo = 60;
    const int now = static_cast<int>(TimeUtils::ServerTime());
    // An offer that ended over a minute ago gets no countdown, so it can't trigger one reload
    // after another.
    if (end < now - longAgo) return CountDown::inst().RemoveCountDown(text);
    CountDown::inst().AddCountDown(text, std::max(end, now + pause),
                                   [this](ui::TextField* field, int left) { SetCountDownText(field, left); });
}

bool ShopItemBase::IsNew(std::string_view goods) {
    PATCHABLE(ShopItemBase::IsNew, goods);
    // Stores the new list and compares the previous one with it in a single step.
    return std::exchange(m_drawn, std::string(goods)) != goods;
}
