#pragma once

#include "client/payment/offer_window.h"
#include "ui_packages/BattleMainUI/UI_ExtraGemView.h"

// Tells that packs hold more gems for a while, and leads to them.
class ExtraGemView : public OfferWindow<BattleMainUI::UI_ExtraGemView> {
  public:
    void SetData();
    // What is left of it; closes the window at its end.
    void SetTime();

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void SeeGems();
    void SetDefaultShowView();
};
