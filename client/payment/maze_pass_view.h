#pragma once

#include <string>

#include "client/ui/ui_window_base.h"
#include "common/messages/payment.h"
#include "ui_packages/BattleMainUI/UI_mazeLamp.h"
#include "ui_packages/BattleMainUI/UI_MazePassItem.h"
#include "ui_packages/BattleMainUI/UI_MazePassReward.h"
#include "ui_packages/BattleMainUI/UI_MazePassView.h"

// The season pass ("maze pass"). Players reach its steps ("tiers") by winning fights. Each step has a free reward and
// one for players with the pass, and is drawn as a lantern that lights up.
class MazePassView : public UIWindowBase<BattleMainUI::UI_MazePassView> {
  public:
    E_OrderFrom orderFrom{};  // where the player opened the window; sent with an order of the pass

    void Refresh();
    // Plays the effect of a step whose reward the player has just taken.
    void PlayVFX(int stepId);
    // Shows that the player has bought the pass, with an animation.
    void ActivatePass();
    // Pays gems to unlock the next step before its day.
    void SkipCurrentLevel();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void ShowNextLantern();
    void SetTime();
    std::string ChangeTimeTo(int secondes);
    void ScrollToGifts(bool animated);
    void ShowTier(int index);
    void LampRender(int index, BattleMainUI::UI_mazeLamp& lamp);
    void MazeRender(int index, BattleMainUI::UI_MazePassItem& row);
    void AskToSkip(int gems);
    void SetReward(BattleMainUI::UI_MazePassReward& cell, int itemId, int count, int stepId);
    void ToggleHint();
    void PointAtGift();

    int m_pointedAt = -1;  // index of the step at which PointAtGift() has played its effect; -1: none
};
