// Tells the network layer whether to send heartbeats, and what to put into them.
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
    // Heartbeats fetch news, such as new mails. Send none where no news is shown: on the login screen and in fights.
    plan.isNeeded = AccountProx::inst().haveplayerAccount() && !GameConfig::m_PolicyLogin && !IsFighting();
    plan.isBattleOpening = FriendProxy::inst().isBattleOpening();
    plan.guildId = gameDataPorx::inst()._data.guildId;
}
