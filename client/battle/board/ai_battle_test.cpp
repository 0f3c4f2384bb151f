/*
 * Plays by itself in AI-battle mode: one routine presses the lobby's free battle button, the other
 * has the local logic select pieces. Both check the mode after their wait, so switching it off
 * meanwhile still stops them.
 */
#include "client/battle/board/play_logic.h"
#include "client/core/game_config.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_view.h"
#include "client/ui/ui_window_manager.h"

engine::Routine AIBattleTest::AIBattle() {
    co_await engine::Seconds(2);
    const auto* lobby = uiWindowManager::inst().Showing<BattleMainView>();
    if (GameConfig::m_IsAIBattle && lobby) lobby->mContentPane()->m_freeBattleBtn->click();
}

engine::Routine AIBattleTest::AIBattleSelect() {
    co_await engine::Seconds(5);
    if (GameConfig::m_IsAIBattle && PvpDataProxy::inst().isSelfCamp()) LocalplayLogic::inst().SelectPieces();
}

OFFER(AIBattleTest::AIBattle);
OFFER(AIBattleTest::AIBattleSelect);
