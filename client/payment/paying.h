#pragma once

#include <functional>

#include "client/shop/shop_model.h"

namespace engine::ui {
class Widget;
}

// A button that sells for real money: `text`, which may be the button itself, says the price, and a tap orders it.
// Where the purchase began is asked for at the tap. `amount` is in hundredths, for as long as the store says no price.
void PayButton(engine::ui::Widget* button, engine::ui::Widget* text, int shopId, int amount,
               std::function<E_OrderFrom()> from = {});

// Buys when the player has so many of the item. Missing gold and runes are offered for gems, and bought with them it
// goes on; of anything else he is told that it isn't enough.
void PayWithItem(int itemId, int price, const std::function<void()>& buy, EGemBuyCoin reason = EGemBuyCoin::GuildShop);
