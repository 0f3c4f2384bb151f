#include "client/battle/board/game_play_controller.h"

void GamePlayController::OnEnter() {}
void GamePlayController::OnExit() {}
void GamePlayController::OnUpdate() {}
void GamePlayController::OpenBattleShadow() {}
void GamePlayController::CloseBattleShadow() {}
void GamePlayController::OpenBattleBloom() {}
void GamePlayController::CloseBattleBloom() {}
