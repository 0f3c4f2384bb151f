#pragma once

#include <string>
#include <string_view>

#include "client/core/patch.h"
#include "client/shop/shop_model.h"
#include "engine/toolkit/component.h"
#include "engine/toolkit/text_field.h"

// A tab of the shop page, which is a section of its scrolling list. It exists while its kind of offer is open, only
// reads the models, and redraws itself completely when they change. It owns its layout.
class ShopItemBase {
  public:
    ShopItemBase() = default;
    ShopItemBase(const ShopItemBase&) = delete;
    ShopItemBase& operator=(const ShopItemBase&) = delete;
    virtual ~ShopItemBase() {
        if (gCom) gCom->dispose();
    }

    virtual void init(ui::Component* gcom, E_ShopOrderType type);
    // Redraws the tab.
    virtual void RefreshGCom() {}
    // Called every second while the shop page is visible.
    virtual void UpdateRemainTime() {}
    virtual void RemoveEvent() {}
    virtual void OnHide();
    ui::Component* gcom() const { return gCom.get(); }
    // Takes the tab out of the page until the page is shown again.
    void Hide();
    // Called every second of a countdown: shows the time left, and reloads the shop when none is left.
    virtual void SetCountDownText(ui::TextField* text, int time);

  protected:
    // Starts a countdown to a Unix second.
    void CountTo(ui::TextField* text, int end);
    // Whether the goods have changed since the last call, or the player has just opened the shop page.
    bool IsNew(std::string_view goods);

    engine::Ref<ui::Component> gCom;
    E_ShopOrderType shopType = E_ShopOrderType::MAZE_PASS;

  private:
    std::string m_drawn;
    engine::Ref<ui::TextField> m_clock;  // shows the countdown
};

// "5h40m", "12m5s" or "9s"; empty when nothing is left.
std::string ShopTime(int seconds);
