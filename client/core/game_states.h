#pragma once

#include "client/core/for_scripts.h"
#include "client/core/singleton.h"

enum class GamePlayState { Unknow = 0, Update = 1, Login = 2, City = 3, Level = 4, Restart = 5 };

// A state machine for scripts. Its methods do nothing until scripts replace them: those of FSMBase for all machines, or
// those of GameStatesManager for the game's machine alone. The client itself uses no states.
class FSMBase {
  public:
    virtual ~FSMBase() = default;
    ScriptTable m_FSMList;  // states by number; each is a table with EnterState(param), ExitState() and RefreshState()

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
