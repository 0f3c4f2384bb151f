#pragma once

#include <vector>

#include "client/challenges/challenge_data.h"
#include "client/ui/ui_window_base.h"
#include "engine/scene/routine.h"
#include "ui_packages/ChallengeUI/UI_CopyChallengeInfoView.h"
#include "ui_packages/ChallengeUI/UI_copyfightRewardItem.h"
#include "ui_packages/ChallengeUI/UI_rewardinfoItem.h"

// Shows the player's run in a timed mode ("copy mode"). Each win has a prize, which the player can take at any time.
// When the window closes, the list of challenges opens.
class ChallengeCopyInfoView : public UIWindowBase<ChallengeUI::UI_CopyChallengeInfoView> {
  public:
    void RefreshView();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void ShowNextPrize(const GlobalChallengeActivity& mode);
    void RewardsItemRender(int index, ChallengeUI::UI_copyfightRewardItem& item);
    void OnRewardClick(int step);
    void ShowRewardInfo(ui::Widget* originObj, const Eventsconfig& config, int wincount);
    engine::Routine PlaySelfGuide();
    void OnTipsBtnClick();
    void OnFightBtnClick();

    EMatchType type = EMatchType::Mirror;
    std::vector<const Eventsconfig*> m_CurRewardsconfig;  // sorted by wins
    int m_offeredStep = 0;                                // the prize that the player can take from the bubble; 0: none
    engine::RoutineHandle delayTimeContinue;
};

// A bubble that describes a prize and points at it. A tap on the bubble's picture counts as a tap on the prize.
class ChallengeRewardInfoView : public UIWindowBase<ChallengeUI::UI_rewardinfoItem> {
  public:
    void SetRewardInfo(int itemId, int number, int wincount, ui::Widget* obj);
    // Selects the bubble's background. `isType` is true if the prize is near the right edge.
    void SetShowType(bool isType);

  protected:
    void OnInit() override;

  private:
    void OnIconClick();
    engine::Ref<ui::Widget> m_about;
};
