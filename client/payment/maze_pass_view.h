#pragma once

#include <string>

#include "client/ui/ui_window_base.h"
#include "common/messages/payment.h"
#include "ui_packages/BattleMainUI/UI_mazeLamp.h"
#include "ui_packages/BattleMainUI/UI_MazePassItem.h"
#include "ui_packages/BattleMainUI/UI_MazePassReward.h"
#include "ui_packages/BattleMainUI/UI_MazePassView.h"

// The season pass: a string of lanterns that wins light, each with a gift for everybody and one of the pass.
class MazePassView : public UIWindowBase<BattleMainUI::UI_MazePassView> {
  public:
    E_OrderFrom orderFrom{};  // where the player came from; he buys the pass from there, too

    void Refresh();
    // Light on the lantern whose gift he has taken.
    void PlayVFX(int tierId);
    // He has just bought the pass.
    void ActivatePass();
    // Asks for the first lantern that waits for its day.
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
    void SetReward(BattleMainUI::UI_MazePassReward& cell, int itemId, int count, int tierId);
    void ToggleHint();
    void PointAtGift();

    int m_pointedAt = -1;  // the gift that was pointed at last, by its place
};
