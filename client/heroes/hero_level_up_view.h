#pragma once

#include "client/ui/ui_window_base.h"
#include "common/messages/rewards.h"
#include "ui_packages/HeroUI/UI_HeroLevelUp.h"

// Celebrates the level that a hero has just reached: his card lights up, the cards are used up, his power and the
// player's experience count upwards.
class HeroLevelUpView : public UIWindowBase<HeroUI::UI_HeroLevelUp> {
  public:
    HeroLevelUpView() { CloseOnEscape(); }

  protected:
    void OnInit() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void Tapped();
    void SetInfo();
    // The steps of the transition "Show".
    void SetNewLevelInfo();
    void BarStartSub();
    void InfoUpShow();
    void CountPower();
    void CountExperience();
    int Power(int level) const;

    OneItem m_hero;  // at his new level
    int m_cards = 0, m_experience = 0;
    double m_since = 0;  // when it opened
};
