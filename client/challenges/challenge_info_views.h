#pragma once

#include "client/challenges/challenge_data.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/ChallengeUI/UI_ChallengeInfoView.h"
#include "ui_packages/ChallengeUI/UI_ChallengeWinView.h"

// Shows the player's run in a permanent challenge: wins, losses, and the chest, which grows with each win. When the
// window closes, the list of challenges opens.
class ChallengeInfoView : public UIWindowBase<ChallengeUI::UI_ChallengeInfoView> {
  public:
    void RefreshView();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void ShowWins(const ChallengeData& run);
    void ShowWinCount();
    void ShowRewards(const ChallengeData& run);
    void LoadChestModel(int chestId);
    void OnRewardGroupClick();
    void OnOpenChestClick();
    void OnTipsBtnClick();
    void OnFightBtnClick();

    EChallengeType type = EChallengeType::None;
    int m_shownChest = 0;
};

// Shows what a won challenge fight has added to the chest.
class ChallengeWinView : public UIWindowBase<ChallengeUI::UI_ChallengeWinView> {
  protected:
    void OnInit() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void SetData();
};
