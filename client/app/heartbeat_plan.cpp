// What the heartbeat has to know of the features.
#include "client/account/account_prox.h"
#include "client/app/game_manager.h"
#include "client/battle/board/game_play_controller.h"
#include "client/core/game_config.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/social/friend_proxy.h"
#include "client/ui/ui_window_manager.h"

void GameManager::PlanHeartbeat(HeartbeatPlan& plan) {
    const bool inFight =
        GamePlayController::isInBattle || uiWindowManager::inst().IsAlreadyShowed("MatchingBattleView");
    // At the door nobody would see the news.
    plan.beats = AccountProx::inst().haveplayerAccount() && !GameConfig::m_PolicyLogin && !inFight;
    plan.isBattleOpening = FriendProxy::inst().isBattleOpening();
    plan.guildId = gameDataPorx::inst()._data.guildId;
}
