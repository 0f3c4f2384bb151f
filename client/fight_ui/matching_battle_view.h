#pragma once

#include <string>

#include "client/ui/ui_window_base.h"
#include "engine/scene/routine.h"
#include "ui_packages/BattleMainUI/UI_matchheroItem.h"
#include "ui_packages/BattleMainUI/UI_MatchingView.h"

// Shows the search for a rival, and then both players before the fight.
class MatchingBattleView : public UIWindowBase<BattleMainUI::UI_MatchingView> {
  public:
    // Starts the countdown of the search, from PvpDataProxy::m_MatchTime.
    void SetMatchTime();
    // Ends the search. Shows both players and starts the fight, or tells the player that nobody was found.
    void StopReduceTIme(bool isStart);

    static std::string ChangeTimeTo(int seconds);  // "1m05s"

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    engine::Routine ReduceTime();
    engine::Routine StartGameGo();
    engine::Routine OverMatchGo();
    void ShowTimeLeft();
    void PlaySword();
    void Cancel();
    void BackKey();
    void SetFightUserInfo();
    void ShowHeroes(ui::List* list, bool self);
    static void ShowHero(int index, BattleMainUI::UI_matchheroItem& card, bool self);

    engine::RoutineHandle m_ReduceTime;     // the countdown
    engine::RoutineHandle m_StartGameTime;  // what follows the search
    int m_DelayTime = 0;                    // seconds left
};
