#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_MatchingView.h"

// The search for a rival, and the page that shows both before the fight.
class MatchingBattleView : public UIWindowBase<BattleMainUI::UI_MatchingView> {
  public:
    // The search has its key: the countdown of PvpDataProxy::m_MatchTime begins.
    void SetMatchTime();
    // The search is over: the versus page and then the fight, or nobody was found.
    void StopReduceTIme(bool isStart);
};
