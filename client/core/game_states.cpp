/*
 * Gives scripts a state machine to fill in. A call on the game's machine first meets the PATCHABLE
 * line of GameStatesManager and then goes on to the one in FSMBase, so scripts can step in at
 * either level. The offers at the end let them reach the machine and its fields.
 */
#include "client/core/game_states.h"

void FSMBase::EnterState(int newState) {
    PATCHABLE(FSMBase::EnterState, newState);
}
void FSMBase::EnterPriorState() {
    PATCHABLE(FSMBase::EnterPriorState);
}
void FSMBase::ChangeState(int newState) {
    PATCHABLE(FSMBase::ChangeState, newState);
}

void GameStatesManager::EnterState(int newState) {
    PATCHABLE(GameStatesManager::EnterState, newState);
    // The qualified name bypasses virtual dispatch; a plain EnterState(newState) would call this
    // override again without end.
    FSMBase::EnterState(newState);
}
void GameStatesManager::EnterPriorState() {
    PATCHABLE(GameStatesManager::EnterPriorState);
    FSMBase::EnterPriorState();
}
void GameStatesManager::ChangeState(int newState) {
    PATCHABLE(GameStatesManager::ChangeState, newState);
    FSMBase::ChangeState(newState);
}

OFFER_AS("FSMBase::new", [] { return std::make_shared<FSMBase>(); });
OFFER_FIELD(FSMBase::m_FSMList);
OFFER_AS("GameStatesManager::Inst", [] { return &GameStatesManager::inst(); });
OFFER_FIELD(GameStatesManager::mCurrPlayState);
OFFER_FIELD(GameStatesManager::mGoalGameState);
OFFER_FIELD(GameStatesManager::mPriorPlayState);
// Returns a reference, because the first push stores the new table in the ScriptTable itself; in a
// copy it would be lost.
OFFER_READER("GameStatesManager::m_FSMList",
             [](const GameStatesManager& machine) -> const ScriptTable& { return machine.m_FSMList; });
