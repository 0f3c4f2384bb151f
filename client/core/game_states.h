#pragma once

#include "client/core/for_scripts.h"
#include "client/core/singleton.h"

enum class GamePlayState { Unknow = 0, Update = 1, Login = 2, City = 3, Level = 4, Restart = 5 };

// States that scripts follow. The steps do nothing of their own: a script that replaces them says what they mean, for
// all machines or for the game's alone. The client itself has no states, its way from the icon to the lobby is a
// routine.
class FSMBase {
  public:
    virtual ~FSMBase() = default;
    ScriptTable m_FSMList;  // by their numbers, tables with EnterState(param), ExitState() and RefreshState()

    virtual void EnterState(int newState);
    virtual void EnterPriorState();
    virtual void ChangeState(int newState);
};

class GameStatesManager : public FSMBase, public TSingletonHotfix<GameStatesManager> {
  public:
    GamePlayState mCurrPlayState{}, mGoalGameState{}, mPriorPlayState{};

    void EnterState(int newState) override;
    void EnterPriorState() override;
    void ChangeState(int newState) override;
};
