#pragma once

#include <string>
#include <utility>

#include "client/activities/activity_sys.h"
#include "client/challenges/challenge_data.h"
#include "client/ui/ui_window_base.h"
#include "engine/base/format.h"
#include "engine/scene/routine.h"
#include "engine/toolkit/transition.h"
#include "ui_packages/ChallengeUI/UI_ChallengeInfoView.h"
#include "ui_packages/ChallengeUI/UI_ChallengeWinView.h"

// Shows the number of wins in a progress window. After a fight, the bar grows by the new win, or an animation shows the
// loss.
template <class View>
void ShowWins(const View& view, int wins, int losses, int limit) {
    ActivitySys& activities = ActivitySys::inst();
    const bool hasFought = std::exchange(activities.isFightOver, false), hasWon = hasFought && activities.isWin;
    const int shownWins = hasWon ? wins - 1 : wins;
    view.m_winCount->setText(std::to_string(shownWins));
    view.m_winCountTxt->setVar("winCount", engine::format("{0}/{1}", wins, limit))->applyVars();
    view.m_winCountPro->setMax(limit);
    view.m_winCountPro->setValue(shownWins);
    if (hasWon) {
        view.m_winCountPro->tweenValue(wins, 0.3);
        engine::runAfter(view.m_winCount, 0.1, [=, text = view.m_winCount] { text->setText(std::to_string(wins)); });
    } else if (hasFought && losses >= 1 && losses <= 3) {
        ui::Transition* const breaks[] = {view.m_lose_1, view.m_lose_2, view.m_lose_3};
        breaks[losses - 1]->play();
    }
}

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
