#pragma once

#include <string>

#include "client/lobby/battle_main_sys.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/payment.h"
#include "engine/toolkit/loader.h"

// Base class of the windows for offers. A tap beside the window, its close button and the back key close it. After
// that, the next window that waits in AutoPopViewSys may open.
template <class T>
class OfferWindow : public UIWindowBase<T> {
  public:
    // Shows the current offer when the window opens, and again when the offer changes.
    virtual void SetData() {}

  protected:
    void OnInit() override {
        T& view = *this->mContentPane();
        this->CloseBy({view.m_closetipbg, view.m_closeBtn});
    }
    void OnShown() override {
        T& view = *this->mContentPane();
        if constexpr (requires { view.m_startVfx; }) {
            UIVfxDatas::PlaceOnce(view.m_startVfx, "ui_pig_star");
            UIVfxDatas::PlaceOnce(view.m_vfx, "ui_flash_gold", 1.7f);
        }
        SetData();
    }
    void OnHide() override {
        if (BattleMainSys::inst().MayCelebrate()) AutoPopViewSys::inst().CheckPopView();
    }
    // Returns AutoPop if the window opened by itself.
    E_OrderFrom OrderFrom() const { return this->isAutoPop ? E_OrderFrom::AutoPop : E_OrderFrom::NONE; }
};

// Shows an item in an offer: its picture and its number. Hides both if the number is 0. In the layouts, these items
// stand on a window sill.
void ShowOnSill(ui::Widget* picture, ui::Widget* number, int count);
// Shows a chest, or hides it if the id is 0. A tap opens a window with the chest's contents.
void ShowOnSill(ui::Loader* picture, ui::Widget* number, int chestId, int count);

// Returns whether a window may open after a payment, which the store may confirm much later, even during a fight.
bool MayOpenAfterPayment();

// Returns the remaining time as text: "2h 5m", "5m 20s" or "20s". Days are written as hours.
std::string OfferTime(int seconds);
