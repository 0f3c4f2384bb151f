// What the network has to know of the features.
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
    // At the door nobody would see the news.
    plan.beats = AccountProx::inst().haveplayerAccount() && !GameConfig::m_PolicyLogin && !IsFighting();
    plan.isBattleOpening = FriendProxy::inst().isBattleOpening();
    plan.guildId = gameDataPorx::inst()._data.guildId;
}
