/*
 * Declares the list window, whose rows follow m_tents: RefreshItem refills it, and the row
 * callbacks read it by index.
 */
#pragma once

#include <vector>

#include "client/challenges/challenge_data.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/ChallengeUI/UI_challengeItem.h"
#include "ui_packages/ChallengeUI/UI_ChallengeView.h"
#include "ui_packages/ChallengeUI/UI_copychallengeItem.h"

// The list of the open challenges. Each entry is drawn as a tent.
class ChallengeView : public UIWindowBase<ChallengeUI::UI_ChallengeView> {
  public:
    void SetTopData();
    void RefreshItem();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    // The row must be a UI_challengeItem for a permanent challenge and a UI_copychallengeItem for
    // a timed mode.
    void ItemRender(int index, ui::Component& tent);
    void ShowChallenge(const ChallengeData& challenge, ChallengeUI::UI_challengeItem& tent);
    void ShowTimedMode(const GlobalChallengeActivity& mode, ChallengeUI::UI_copychallengeItem& tent);
    void OnItemClick(int index);
    void UpdateRemainTime();
    void ShowBaseHomeView();
    void OnTipsBtnClick();

    // Changing it without showing the list again would make clicks act on the wrong entry.
    std::vector<E_ChallengeOrderType> m_tents;  // the entries of the list
};
