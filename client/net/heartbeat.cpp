// The heartbeat: a regular request whose reply has news for the player. The server can't call the client.
#include "client/net/net_manager.h"
#include "engine/base/clock.h"

// Intervals in seconds. The shorter one applies while an invitation to a friendly battle is open.
static constexpr double HEARTBEAT_TIME = 2.5, HEARTBEAT_TIMEL = 5;
static constexpr double quietSeconds = 1;  // seconds without any other request before a heartbeat

void NetManager::CheckHeartbeat() {
    const double now = engine::Clock::sinceStart();
    if (now - heartbeatTime < HEARTBEAT_TIME || now - lastRequest < quietSeconds) return;
    HeartbeatPlan plan;
    HeartbeatHandler.raise(plan);
    if (!plan.isNeeded || (!plan.isBattleOpening && now - heartbeatTime < HEARTBEAT_TIMEL)) return;
    SendHeartbeat(plan);
    heartbeatTime = now;
}

void NetManager::SendHeartbeat(const HeartbeatPlan& plan) {
    CG_Heartbeat_Rqst request;
    request.heartbeat = heartbeat;
    request.onlineTime = onlineTime;
    request.mailTime = mailTime;
    request.friendBattle = plan.isBattleOpening ? 1 : 0;
    request.guideId = plan.guildId;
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
