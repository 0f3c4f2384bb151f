#pragma once

#include "common/enums.h"
#include "common/messages/notices.h"
#include "common/messages/tables.h"
#include "common/wire/message.h"

// Error codes that any reply may have. Codes of a single feature are declared next to its messages.
enum class EServerError {
    Refused = 1,  // the reply's `message` tells the player why
    TooPoor = 2,  // too little gold, gems or another currency
    NotLoggedIn = 3,
    LoggedInElsewhere = 100,  // a later login on another device replaced this one; the client logs out
};

// The client's first request: asks for the addresses of the other servers.
struct CG_Gate_Rqst : Request<10080, Repeated::Ignored> {
    EOsType osType = EOsType::None;
    int lang = 0;             // id of the display language
    std::string gameUrl;      // address of the server that gets this request
    std::string channelCode;  // how the app was distributed
    FIELDS(CG_Gate_Rqst, osType, lang, gameUrl, channelCode)
};

struct GC_Gate_Rspd : Reply<10081> {
    std::string gameUrl;             // address for all other requests
    int noticeAutoCloseTime = 0;     // seconds until the notice window closes
    std::vector<Notice> noticeList;  // news on the login screen, one entry for each language
    std::string resUrl;              // address for downloads of bundles and patches
    std::string privatePolicyUrl;
    std::string serverId;
    std::string serverName;
    FIELDS(GC_Gate_Rspd, gameUrl, noticeAutoCloseTime, noticeList, resUrl, privatePolicyUrl, serverId, serverName)
};

// Requests the current versions of the app and the design tables.
struct CG_Ping_Rqst : Request<10090, Repeated::Ignored> {
    EOsType osType = EOsType::None;
    std::string clientProtoVersion;  // version of the app
    FIELDS(CG_Ping_Rqst, osType, clientProtoVersion)
};

struct GC_Ping_Rspd : Reply<10091> {
    int newVersion = 0;       // 1: the player must install a new version of the app
    std::string versionDesc;  // unused
    std::string versionUrl;   // where to get the new version
    std::vector<ConfigFile> configList;
    FIELDS(GC_Ping_Rspd, newVersion, versionDesc, versionUrl, configList)
};

struct CG_Client_Error_Rqst : Request<10092, Repeated::Ignored> {
    std::string userId;  // empty before the login
    std::string ver;     // version of the app
    std::string err;
    std::string stackTrack;
    EOsType osType = EOsType::None;
    FIELDS(CG_Client_Error_Rqst, userId, ver, err, stackTrack, osType)
};

struct GC_Client_Error_Rspd : Reply<10093> {
    FIELDS(GC_Client_Error_Rspd)
};

// The client repeats this every few seconds to find out whether there is news. heartbeat, onlineTime and mailTime are
// from the last reply.
struct CG_Heartbeat_Rqst : Request<10094, Repeated::Ignored> {
    int heartbeat = 0;
    int onlineTime = 0;
    int friendBattle = 0;  // 1: the client shows an invitation to a friendly fight
    std::string guideId;   // the player's guild, although the name says "guide"; empty: none
    int mailTime = 0;
    FIELDS(CG_Heartbeat_Rqst, heartbeat, onlineTime, friendBattle, guideId, mailTime)
};

// For guildEvent, friendEvent and mailEvent, 1 means that the client should ask for the news.
struct GC_Heartbeat_Rspd : Reply<10095> {
    int heartbeat = 0;  // number of the heartbeat
    int onlineTime = 0;
    int guildEvent = 0;
    int friendEvent = 0;
    int mailEvent = 0;
    int mailTime = 0;  // when the player got the last mail, in Unix seconds
    FIELDS(GC_Heartbeat_Rspd, heartbeat, onlineTime, guildEvent, friendEvent, mailEvent, mailTime)
};

enum class EServerEventType { RankUpUnlockChest = 10 };

struct GC_Server_Event_Rspd : Reply<10098> {
    EServerEventType eventType{};
    std::string eventData;  // slots of the unlocked chests, such as "0,2"
    FIELDS(GC_Server_Event_Rspd, eventType, eventData)
};

struct GC_Server_Error_Rspd : Reply<10099> {
    std::string errorInfo;
    FIELDS(GC_Server_Error_Rspd, errorInfo)
};

struct CG_GM_Cmd_Rqst : Request<19998, Repeated::Counted> {
    std::string command;  // a debug command, such as "coin 100"
    FIELDS(CG_GM_Cmd_Rqst, command)
};

struct GC_GM_Cmd_Rspd : Reply<19999> {
    FIELDS(GC_GM_Cmd_Rspd)
};
