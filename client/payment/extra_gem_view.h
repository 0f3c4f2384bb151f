#pragma once

#include "client/payment/offer_window.h"
#include "ui_packages/BattleMainUI/UI_ExtraGemView.h"

// Announces a period in which packs of gems contain extra gems, and leads to the shop's gems.
class ExtraGemView : public OfferWindow<BattleMainUI::UI_ExtraGemView> {
  public:
    void SetData() override;
    // Shows the time left, or closes the window if the period has ended.
    void SetTime();

  protected:
    void OnInit() override;

  private:
    void SeeGems();
    // Switches whether the window may open by itself.
    void SetDefaultShowView();
};
