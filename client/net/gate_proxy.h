#pragma once

#include <map>
#include <optional>
#include <string>

#include "client/core/system_registry.h"
#include "client/net/repeated_request.h"
#include "common/messages/server.h"

struct NoticeDetailData {
    int languageId = 0;
    std::string title;
    std::string content;  // rich text with links
};

struct NoticeData {
    std::map<int, NoticeDetailData> NoticeContentDict;  // by language
    int closeNoticeTime = 10;                           // seconds until the notice closes by itself
};

struct ServerInfo {
    std::optional<NoticeData> noticeData;
    std::string privateProtocol;  // address of the privacy policy
    std::string gameServerId;
    std::string gameServerName;
};

// Sends the client's first requests. The gate's reply has the game server's name, notices and the address of the
// privacy policy. The ping's reply says whether the app must be updated.
class GateProxy : public Singleton<GateProxy>, public IModleProx {
  public:
    ServerInfo data;
    bool isFirstGate = false;       // the gate has replied
    bool firstShownNotice = false;  // the notice has been shown in this run
    bool isUpdateVersion = false;
    std::string updateUrl;

    void OnEnter() override;
    void Forget() override {}  // the data belongs to the server, not to a player
    // Both requests are repeated until they are answered.
    void GateRqst(const std::string& gameUrl, const std::string& channelCode);
    void PingRqst();
    // Returns the notice in the player's language, or else in the default one. Null if there is neither.
    const NoticeDetailData* GetCurrentNotice() const;

  private:
    void gateRspd(const GC_Gate_Rspd& reply);
    void pingRspd(const GC_Ping_Rspd& reply);

    RepeatedRequest m_gate, m_ping;
};
