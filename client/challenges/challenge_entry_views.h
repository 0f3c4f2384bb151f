#pragma once

#include <vector>

#include "client/challenges/challenge_data.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/ChallengeUI/UI_ChallengeExplainView.h"
#include "ui_packages/ChallengeUI/UI_ChallengeModeDesView.h"
#include "ui_packages/ChallengeUI/UI_CopyChallengeExplainView.h"
#include "ui_packages/ChallengeUI/UI_CopyChallengeModeDesView.h"
#include "ui_packages/ChallengeUI/UI_copyRewardItem.h"

// Offers to start a permanent challenge, and shows its price and rewards. If the player has already started it, opens
// the progress window instead.
class ChallengeExplainView : public UIWindowBase<ChallengeUI::UI_ChallengeExplainView> {
  public:
    void SetChallengeType(EChallengeType type);

  protected:
    void OnInit() override;
    void AddListeners() override;

  private:
    void Refresh();
    void ShowRewards(const ChallengeData& challenge);
    void OnJoinClick();
    EChallengeType m_type = EChallengeType::None;
};

// The rules of the permanent challenges.
class ChallengeModeDesView : public UIWindowBase<ChallengeUI::UI_ChallengeModeDesView> {
  public:
    void SetChallengeType(EChallengeType type);

  protected:
    void OnInit() override;
};

// Offers to start a run in a timed mode. If there is a run or a prize to take, opens the progress window instead.
class ChallengeCopyExplainView : public UIWindowBase<ChallengeUI::UI_CopyChallengeExplainView> {
  public:
    void SetChallengeType(EMatchType type);

  protected:
    void OnInit() override;
    void AddListeners() override;

  private:
    void Refresh();
    void RewardsItemRender(int index, ChallengeUI::UI_copyRewardItem& item);
    void LoadChestModel();
    void OnStartChallengeClick();

    EMatchType m_type = EMatchType::Mirror;
    std::vector<const Eventsconfig*> m_CurRewardsconfig;  // sorted by wins
    int m_shownChest = 0;
};

// The rules of a timed mode ("copy mode").
class ChallengeCopyModeDesView : public UIWindowBase<ChallengeUI::UI_CopyChallengeModeDesView> {
  public:
    void SetChallengeType(EMatchType type);

  protected:
    void OnInit() override;
};
