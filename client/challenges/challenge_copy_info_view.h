#pragma once

#include <vector>

#include "client/challenges/challenge_data.h"
#include "client/ui/ui_window_base.h"
#include "engine/scene/routine.h"
#include "ui_packages/ChallengeUI/UI_CopyChallengeInfoView.h"
#include "ui_packages/ChallengeUI/UI_copyfightRewardItem.h"
#include "ui_packages/ChallengeUI/UI_rewardinfoItem.h"

// A run in a timed mode: each win has a prize, which the player takes at any time. Closed, it leads back to the hall.
class ChallengeCopyInfoView : public UIWindowBase<ChallengeUI::UI_CopyChallengeInfoView> {
  public:
    void RefreshView();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void ShowWins(const GlobalChallengeActivity& mode);
    void ShowNextPrize(const GlobalChallengeActivity& mode);
    void RewardsItemRender(int index, ChallengeUI::UI_copyfightRewardItem& item);
    void OnRewardClick(int step);
    void ShowRewardInfo(ui::Widget* originObj, const Eventsconfig& config, int wincount);
    engine::Routine PlaySelfGuide();
    void OnTipsBtnClick();
    void OnFightBtnClick();

    EMatchType type = EMatchType::Mirror;
    std::vector<const Eventsconfig*> m_CurRewardsconfig;  // by wins
    engine::RoutineHandle delayTimeContinue;
};

// A bubble that tells of one prize. A tap on its picture is one on what it points at.
class ChallengeRewardInfoView : public UIWindowBase<ChallengeUI::UI_rewardinfoItem> {
  public:
    void SetRewardInfo(int itemId, int number, int wincount, ui::Widget* obj);
    // On which side of its place it stands.
    void SetShowType(bool isType);

  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }

  private:
    void OnIconClick();
    engine::Ref<ui::Widget> m_about;
};
