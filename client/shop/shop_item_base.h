#pragma once

#include <string>
#include <string_view>

#include "client/core/patch.h"
#include "client/shop/shop_model.h"
#include "engine/toolkit/component.h"
#include "engine/toolkit/text_field.h"

// A stall of the shop page: one kind of offer, as long as it is open. It only reads the models, and is drawn anew as a
// whole whenever they have changed. Its layout ends with it.
class ShopItemBase {
  public:
    ShopItemBase() = default;
    ShopItemBase(const ShopItemBase&) = delete;
    ShopItemBase& operator=(const ShopItemBase&) = delete;
    virtual ~ShopItemBase() {
        if (gCom) gCom->dispose();
    }

    virtual void init(ui::Component* gcom, E_ShopOrderType type);
    // Any number of times.
    virtual void RefreshGCom() {}
    // Each second while the page shows.
    virtual void UpdateRemainTime() {}
    virtual void RemoveEvent() {}
    virtual void OnHide();
    ui::Component* gcom() const { return gCom.get(); }
    // Out of the page, until that shows again.
    void Hide();
    // A countdown's second: writes the time left, and asks the shop what comes next when it is over.
    virtual void SetCountDownText(ui::TextField* text, int time);

  protected:
    // Counts down to a Unix second.
    void CountTo(ui::TextField* text, int end);
    // Whether something else lies there than when it was drawn last, or the player has just come in.
    bool IsNew(std::string_view goods);

    engine::Ref<ui::Component> gCom;
    E_ShopOrderType shopType = E_ShopOrderType::MAZE_PASS;

  private:
    std::string m_drawn;
    engine::Ref<ui::TextField> m_clock;  // counts down
};

// "5h40m", "12m5s" or "9s"; empty when nothing is left.
std::string ShopTime(int seconds);
