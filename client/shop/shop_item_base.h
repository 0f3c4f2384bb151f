#pragma once

#include <string>
#include <string_view>

#include "client/core/patch.h"
#include "client/shop/shop_model.h"
#include "engine/toolkit/component.h"
#include "engine/toolkit/text_field.h"

// Base class of the shop's tabs, which are sections of one scrolling page. A tab exists while its kind of offer is
// open. It owns its layout, and redraws itself completely when the data changes.
class ShopItemBase {
  public:
    ShopItemBase() = default;
    ShopItemBase(const ShopItemBase&) = delete;
    ShopItemBase& operator=(const ShopItemBase&) = delete;
    virtual ~ShopItemBase() {
        if (gCom) gCom->dispose();
    }

    virtual void init(ui::Component* gcom, E_ShopOrderType type);
    virtual void RefreshGCom() {}
    // Called every second while the shop page is visible.
    virtual void UpdateRemainTime() {}
    ui::Component* gcom() const { return gCom.get(); }
    // Runs every second of a countdown. Shows the time left, and reloads the shop when the time is up.
    virtual void SetCountDownText(ui::TextField* text, int time);

  protected:
    // Starts a countdown in `text` that lasts until the Unix second `end`.
    void CountTo(ui::TextField* text, int end);
    // Returns whether `goods`, a list of the offers, has changed since the last call.
    bool IsNew(std::string_view goods);

    engine::Ref<ui::Component> gCom;
    E_ShopOrderType shopType = E_ShopOrderType::MAZE_PASS;

  private:
    std::string m_drawn;
};

// Returns the time as "5h40m", "12m5s" or "9s", or an empty text for 0.
std::string ShopTime(int seconds);
