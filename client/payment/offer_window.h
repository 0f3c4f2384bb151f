#pragma once

#include <string>

#include "client/lobby/battle_main_sys.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/payment.h"
#include "engine/toolkit/loader.h"

// What every paid offer has in common: a window onto the town, with the goods on its sill. A tap beside it, its cross
// and the back key close it. Then whatever else waits to open by itself may come.
template <class T>
class OfferWindow : public UIWindowBase<T> {
  protected:
    void OnInit() override {
        PATCHABLE(OfferWindow::OnInit);
        T& view = *this->mContentPane();
        view.m_closetipbg->onClick.set({this, &OfferWindow::Hide});
        view.m_closeBtn->onClick.set({this, &OfferWindow::Hide});
    }
    void AddListeners() override {
        PATCHABLE(OfferWindow::AddListeners);
        this->CloseOnEscape();
    }
    void OnShown() override {
        PATCHABLE(OfferWindow::OnShown);
        T& view = *this->mContentPane();
        if constexpr (requires { view.m_startVfx; }) {
            UIVfxDatas::PlaceOnce(view.m_startVfx, "ui_pig_star");
            UIVfxDatas::PlaceOnce(view.m_vfx, "ui_flash_gold");
        }
    }
    void OnHide() override {
        PATCHABLE(OfferWindow::OnHide);
        if (BattleMainSys::inst().MayCelebrate()) AutoPopViewSys::inst().CheckPopView();
    }
    // Whether the player came to it or it came to him. Ask at the tap.
    E_OrderFrom OrderFrom() const { return this->isAutoPop ? E_OrderFrom::AutoPop : E_OrderFrom::NONE; }
};

// One kind of goods on the sill: its picture, and how many. What isn't in the package isn't there.
void ShowOnSill(ui::Widget* picture, ui::Widget* number, int count);
// A chest, which can be looked into.
void ShowOnSill(ui::Loader* picture, ui::Widget* number, int chestId, int count);

// Whether what comes with a payment may open now. The store may confirm it much later, and neither a fight nor the
// search for one is interrupted.
bool MayOpenAfterPayment();

// "2h 5m", "5m 20s" or "20s". Hours may be more than a day's.
std::string OfferTime(int seconds);
