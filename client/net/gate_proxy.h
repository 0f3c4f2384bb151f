#pragma once

#include <map>
#include <optional>
#include <string>

#include "client/core/system_registry.h"
#include "client/net/ask_again.h"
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

struct GateData {
    std::optional<NoticeData> noticeData;
    std::string privateProtocol;  // address of the privacy policy
    std::string gameServerId;
    std::string gameServerName;
};

// The client's first exchange with a server: the gate tells where the game server is and what players should read. The
// ping that follows says whether a newer app is needed.
class GateProxy : public Singleton<GateProxy>, public IModleProx {
  public:
    GateData data;
    bool isFirstGate = false;       // the gate has answered
    bool firstShownNotice = false;  // the notice has been shown in this run
    bool isUpdateVersion = false;
    std::string updateUrl;

    void OnEnter() override;
    void Forget() override {}  // it tells of the server, not of the player
    // Both ask until they are answered.
    void GateRqst(const std::string& gameUrl, const std::string& channelCode);
    void PingRqst();
    // In the player's language, else in the default one; null without either.
    const NoticeDetailData* GetCurrentNotice() const;

  private:
    void gateRspd(const GC_Gate_Rspd& reply);
    void pingRspd(const GC_Ping_Rspd& reply);

    AskAgain m_gate, m_ping;
};
