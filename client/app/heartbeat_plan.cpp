// Tells the network layer what its heartbeat has to know about the features.
#include "client/account/account_prox.h"
#include "client/app/game_manager.h"
#include "client/core/game_config.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/social/friend_proxy.h"
#include "client/ui/ui_window_manager.h"

bool GameManager::IsFighting() {
    return BattleMainSys::inst().m_IsInbattle || uiWindowManager::inst().IsAlreadyShowed("MatchingBattleView");
}

void GameManager::PlanHeartbeat(HeartbeatPlan& plan) {
    // No heartbeats on the login screen or during a fight: nothing there shows their news.
    plan.beats = AccountProx::inst().haveplayerAccount() && !GameConfig::m_PolicyLogin && !IsFighting();
    plan.isBattleOpening = FriendProxy::inst().isBattleOpening();
    plan.guildId = gameDataPorx::inst()._data.guildId;
}
