/*
 * Asks the server for the start data and keeps the replies for the rest of the client. OnEnter()
 * registers the two reply handlers, so it has to run before the first request. A reply with an
 * error code changes nothing and leaves its request repeating, while a good one stops the
 * repetition.
 */
#include "client/net/gate_proxy.h"

#include "client/core/event_ctrl.h"
#include "client/core/game_config.h"
#include "client/core/platform.h"
#include "engine/device/device.h"

void GateProxy::OnEnter() {
    m_listening.to(this, &GateProxy::gateRspd);
    m_listening.to(this, &GateProxy::pingRspd);
}

void GateProxy::GateRqst(const std::string& gameUrl, const std::string& channelCode) {
    m_gate.start(CG_Gate_Rqst{.osType = SDKUtil::GetCurrOSType(),
                              .lang = GameConfig::LanguageId,
                              .gameUrl = gameUrl,
                              .channelCode = channelCode});
}

void GateProxy::gateRspd(const GC_Gate_Rspd& reply) {
    if (reply.errorCode != 0) return;
    data.privateProtocol = reply.privatePolicyUrl;
    data.gameServerId = reply.serverId;
    data.gameServerName = reply.serverName;
    isFirstGate = true;
    m_gate.stop();
    // Drop the notices of an earlier reply first. Otherwise, a reply without notices would leave
    // the old ones in place.
    data.noticeData.reset();
    if (reply.noticeList.empty()) return;
    NoticeData& notices = data.noticeData.emplace();
    notices.closeNoticeTime = reply.noticeAutoCloseTime;
    for (const Notice& notice : reply.noticeList)
        notices.NoticeContentDict[notice.lang] = {notice.lang, notice.noticeTitle, notice.noticeContent};
}

// The pointer leads into `data`, so it is valid only until the next gate reply replaces the
// notices.
const NoticeDetailData* GateProxy::GetCurrentNotice() const {
    if (!data.noticeData) return nullptr;
    const auto& notices = data.noticeData->NoticeContentDict;
    auto notice = notices.find(GameConfig::LanguageId);
    if (notice == notices.end()) notice = notices.find(GameConfig::DefaultLanguageId);
    return notice == notices.end() ? nullptr : &notice->second;
}

void GateProxy::PingRqst() {
    m_ping.start(CG_Ping_Rqst{.osType = SDKUtil::GetCurrOSType(), .clientProtoVersion = engine::Device::appVersion()});
}

void GateProxy::pingRspd(const GC_Ping_Rspd& reply) {
    if (reply.errorCode != 0) return;
    m_ping.stop();
    isUpdateVersion = reply.newVersion == 1;
    updateUrl = reply.versionUrl;
}
