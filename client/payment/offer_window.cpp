/*
 * Draws the goods and the remaining time of an offer, and decides whether a payment may bring up
 * another window. The chest form of ShowOnSill() leaves the hiding to the item form, by passing a
 * count of 0 when there is no chest.
 */
#include "client/payment/offer_window.h"

#include "client/config/text_id.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

void ShowOnSill(ui::Widget* picture, ui::Widget* number, int count) {
    picture->setVisible(count > 0);
    number->setVisible(count > 0);
    number->setText(engine::format("{0:N0}", count));
}

void ShowOnSill(ui::Loader* picture, ui::Widget* number, int chestId, int count) {
    ShowOnSill(picture, number, chestId == 0 ? 0 : count);
    picture->setUrl(UIHepler::GetItemSmallIcon(chestId));
    picture->onClick.set([chestId] { ShopSys::inst().ShowBoxInfoView(chestId); });
}

bool MayOpenAfterPayment() {
    return !BattleMainSys::inst().m_IsInbattle && !uiWindowManager::inst().IsAlreadyShowed("MatchingBattleView");
}

std::string OfferTime(int seconds) {
    static const TextId hours = 10007, minutes = 10008, secondsText = 10009;
    const int h = seconds / 3600, m = seconds % 3600 / 60, s = seconds % 60;
    const auto join = [](const std::string& more, const std::string& less) {
        return more.empty() || less.empty() ? more + less : more + " " + less;
    };
    const std::string minutesLeft = m > 0 ? minutes(m) : "";
    // Shows at most two units and skips those that are 0: 7200 gives only hours, 7505 gives 2
    // hours and 5 minutes without its 5 seconds, and 0 gives an empty text.
    return h > 0 ? join(hours(h), minutesLeft) : join(minutesLeft, s > 0 ? secondsText(s) : "");
}
