#include "client/core/game_states.h"

void GameStatesManager::EnterState(int newState) {
    PATCHABLE(GameStatesManager::EnterState, newState);
}
void GameStatesManager::EnterPriorState() {
    PATCHABLE(GameStatesManager::EnterPriorState);
}
void GameStatesManager::ChangeState(int newState) {
    PATCHABLE(GameStatesManager::ChangeState, newState);
}

OFFER_AS("GameStatesManager::Inst", [] { return &GameStatesManager::inst(); });
