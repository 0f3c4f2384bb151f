/*
 * Starts purchases, either with real money through ShopSys or with items that the player owns.
 * Nothing is deducted here: `buy` has to do the spending.
 */
#include "client/payment/paying.h"

#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_hepler.h"
#include "engine/toolkit/widget.h"

void PayButton(engine::ui::Widget* button, engine::ui::Widget* text, int shopId, int amount, E_OrderFrom from) {
    text->setText(ShopProxy::inst().GetProductPriceStr(shopId, amount));
    // The handler copies the shop id and the origin, so it stays valid after the caller returns,
    // but a changed offer needs a new call.
    button->onClick.set([=] { ShopSys::inst().RechargeBuy(shopId, from); });
}

void PayWithItem(int itemId, int price, const std::function<void()>& buy, EGemBuyCoin reason) {
    static const TextId notEnough = 91011;
    if (gameDataPorx::inst().GetItemCount(itemId) >= price) return buy();
    MsgBoxController& offers = MsgBoxController::inst();
    // Gives the full price to the matching colour and 0 to the others: 30 red runes become 30, 0,
    // 0, 0. The amount the player already owns isn't subtracted.
    const auto runes = [&](E_CurrencyType colour) { return ShopProxy::ItemOf(colour) == itemId ? price : 0; };
    switch (ShopProxy::CurrencyOf(itemId)) {
        case E_CurrencyType::GOLD:
            return offers.ShowGemBuyCoinTips(reason, price, buy);
        case E_CurrencyType::RED_CHESS:
        case E_CurrencyType::YELLOW_CHESS:
        case E_CurrencyType::BLUE_CHESS:
        case E_CurrencyType::GREEN_CHESS:
            return offers.ShowGemBuyRuneTips(runes(E_CurrencyType::RED_CHESS), runes(E_CurrencyType::YELLOW_CHESS),
                                             runes(E_CurrencyType::BLUE_CHESS), runes(E_CurrencyType::GREEN_CHESS), buy,
                                             {});
        default:
            break;
    }
    // An item without a config row has no name to show, so nothing happens.
    if (const Itemconfig* row = ItemconfigManager::Instance().GetConfig(itemId))
        FloatTipsController::inst().ShowTips(notEnough(UIHepler::GetString(row->name)));
}
