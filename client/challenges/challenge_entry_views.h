#pragma once

#include <vector>

#include "client/challenges/challenge_data.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/ChallengeUI/UI_ChallengeExplainView.h"
#include "ui_packages/ChallengeUI/UI_ChallengeModeDesView.h"
#include "ui_packages/ChallengeUI/UI_CopyChallengeExplainView.h"
#include "ui_packages/ChallengeUI/UI_CopyChallengeModeDesView.h"
#include "ui_packages/ChallengeUI/UI_copyRewardItem.h"

// The way into a run of a lasting challenge: what it costs and can bring. Where a run exists, its progress shows
// instead.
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

// The rules of the lasting challenges.
class ChallengeModeDesView : public UIWindowBase<ChallengeUI::UI_ChallengeModeDesView> {
  public:
    void SetChallengeType(EChallengeType type);

  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }
};

// The way into a run of a timed mode. While one goes on, or prizes wait, its progress shows instead.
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
    std::vector<const Eventsconfig*> m_CurRewardsconfig;  // by wins
    int m_shownChest = 0;
};

// The rules of a timed mode.
class ChallengeCopyModeDesView : public UIWindowBase<ChallengeUI::UI_CopyChallengeModeDesView> {
  public:
    void SetChallengeType(EMatchType type);

  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }
};
