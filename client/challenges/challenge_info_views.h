#pragma once

#include "client/challenges/challenge_data.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/ChallengeUI/UI_ChallengeInfoView.h"
#include "ui_packages/ChallengeUI/UI_ChallengeWinView.h"

// A run of a lasting challenge: its wins, its losses, and the chest that grows. Closed, it leads back to the hall.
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

// A won fight of such a run: what it has put into the chest.
class ChallengeWinView : public UIWindowBase<ChallengeUI::UI_ChallengeWinView> {
  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }
    void OnShown() override;
    void OnHide() override;

  private:
    void SetData();
};
