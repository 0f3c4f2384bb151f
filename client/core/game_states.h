#pragma once

#include "client/core/singleton.h"

enum class GamePlayState { Unknow = 0, Update = 1, Login = 2, City = 3, Level = 4, Restart = 5 };

// Where scripts hang the states of the game that they want to follow, by replacing these steps. The client itself has
// none: its own way from the icon to the lobby is a routine.
class GameStatesManager : public TSingletonHotfix<GameStatesManager> {
  public:
    void EnterState(int newState);
    void EnterPriorState();
    void ChangeState(int newState);
};
