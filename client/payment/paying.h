#pragma once

#include <functional>

#include "client/shop/shop_model.h"

namespace engine::ui {
class Widget;
}

// Makes a button sell an offer for real money. `text` shows the price, and may be the button itself. `amount` is a
// price in hundredths, used until the app store reports one. `from` is where the player found the offer.
void PayButton(engine::ui::Widget* button, engine::ui::Widget* text, int shopId, int amount,
               E_OrderFrom from = E_OrderFrom::NONE);

// Calls `buy` if the player has enough of the item. If gold or runes are missing, offers to buy them with gems, and
// calls `buy` after that purchase. For other items, a tip says that there isn't enough.
void PayWithItem(int itemId, int price, const std::function<void()>& buy, EGemBuyCoin reason = EGemBuyCoin::GuildShop);
