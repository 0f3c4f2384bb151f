// The server can't call the client. What it has to say beside its answers comes back with the heartbeat.
#include "client/account/account_prox.h"
#include "client/battle/board/game_play_controller.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/social/friend_proxy.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"

// In seconds; shorter while an invitation to a friendly battle is open.
static constexpr double HEARTBEAT_TIME = 2.5, HEARTBEAT_TIMEL = 5;
static constexpr double quietTime = 1;  // after any other request

void NetManager::CheckHeartbeat() {
    if (!AccountProx::inst().haveplayerAccount() || GamePlayController::isInBattle) return;
    if (uiWindowManager::inst().IsAlreadyShowed("MatchingBattleView")) return;
    const double now = engine::Clock::sinceStart();
    const double interval = FriendProxy::inst().isBattleOpening() ? HEARTBEAT_TIME : HEARTBEAT_TIMEL;
    if (now - heartbeatTime < interval || now - lastRequest < quietTime) return;
    SendHeartbeat();
    heartbeatTime = now;
}

void NetManager::SendHeartbeat() {
    CG_Heartbeat_Rqst request;
    request.heartbeat = heartbeat;
    request.onlineTime = onlineTime;
    request.mailTime = mailTime;
    request.friendBattle = FriendProxy::inst().isBattleOpening() ? 1 : 0;
    request.guideId = gameDataPorx::inst()._data.guildId;
    SendMsg(request, 1);
}

void NetManager::OnHeartbeat(const GC_Heartbeat_Rspd& reply) {
    heartbeat = reply.heartbeat;
    onlineTime = reply.onlineTime;
    mailTime = reply.mailTime;
    if (reply.guildEvent > 0) GuildEventHandler.raise();
    if (reply.friendEvent > 0) FriendEventHandler.raise();
    if (reply.mailEvent >= 1) MailEventHandler.raise();
}
