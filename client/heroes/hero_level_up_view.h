#pragma once

#include "client/ui/ui_window_base.h"
#include "common/messages/rewards.h"
#include "ui_packages/HeroUI/UI_HeroLevelUp.h"

// Celebrates a hero's new level: the card lights up, the used cards are taken off, and the hero's power and the
// player's experience count up.
class HeroLevelUpView : public UIWindowBase<HeroUI::UI_HeroLevelUp> {
  protected:
    void OnInit() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void Tapped();
    void SetInfo();
    // The steps of the animation, in this order.
    void SetNewLevelInfo();
    void BarStartSub();
    void InfoUpShow();
    void CountPower();
    void CountExperience();
    int Power(int level) const;

    OneItem m_hero;  // at the new level
    int m_cards = 0, m_experience = 0;
    double m_since = 0;  // when the window opened
};
