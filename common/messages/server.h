#pragma once

#include "common/enums.h"
#include "common/messages/notices.h"
#include "common/messages/tables.h"
#include "common/wire/message.h"

// Error codes that any reply may have; a message's own ones stand beside it. 0 is success.
enum class EServerError {
    Refused = 1,  // the message tells the player why
    TooPoor = 2,
    NotLoggedIn = 3,
    LoggedInElsewhere = 100,  // a later login ended this one: the client logs out
};

struct CG_Gate_Rqst : Request<10080> {
    EOsType osType = EOsType::None;
    int lang = 0;             // current display language id
    std::string gameUrl;      // the configured gate server address
    std::string channelCode;  // channel code of the build
    FIELDS(CG_Gate_Rqst, osType, lang, gameUrl, channelCode)
};

struct GC_Gate_Rspd : Reply<10081> {
    std::string gameUrl;             // the game server's address
    int noticeAutoCloseTime = 0;     // seconds until the notice window closes by itself
    std::vector<Notice> noticeList;  // the login notices, one per language
    std::string resUrl;              // the resource server's address (bundles, patches)
    std::string privatePolicyUrl;    // the privacy policy page address
    std::string serverId;            // the game server's id
    std::string serverName;          // the game server's name
    FIELDS(GC_Gate_Rspd, gameUrl, noticeAutoCloseTime, noticeList, resUrl, privatePolicyUrl, serverId, serverName)
};

struct CG_Ping_Rqst : Request<10090> {
    EOsType osType = EOsType::None;
    std::string clientProtoVersion;  // the app's version text
    FIELDS(CG_Ping_Rqst, osType, clientProtoVersion)
};

struct GC_Ping_Rspd : Reply<10091> {
    int newVersion = 0;                  // 1 = a newer app must be installed; else no
    std::string versionDesc;             // description of the new version
    std::string versionUrl;              // where the new version can be had
    std::vector<ConfigFile> configList;  // the server's current tables with their MD5
    FIELDS(GC_Ping_Rspd, newVersion, versionDesc, versionUrl, configList)
};

struct CG_Client_Error_Rqst : Request<10092> {
    std::string userId;      // user id of the account, empty while there is none
    std::string ver;         // the app's version text
    std::string err;         // the logged message
    std::string stackTrack;  // the stack trace logged with it
    EOsType osType = EOsType::None;
    FIELDS(CG_Client_Error_Rqst, userId, ver, err, stackTrack, osType)
};

struct GC_Client_Error_Rspd : Reply<10093> {
    FIELDS(GC_Client_Error_Rspd)
};

struct CG_Heartbeat_Rqst : Request<10094> {
    int heartbeat = 0;     // value of the last reply handed back
    int onlineTime = 0;    // value of the last reply handed back
    int friendBattle = 0;  // 1 while a friendly-battle invitation is open, else 0
    std::string guideId;   // the player's guild id, despite the name
    int mailTime = 0;      // value of the last reply handed back
    FIELDS(CG_Heartbeat_Rqst, heartbeat, onlineTime, friendBattle, guideId, mailTime)
};

struct GC_Heartbeat_Rspd : Reply<10095> {
    int heartbeat = 0;    // value to hand back
    int onlineTime = 0;   // value to hand back
    int guildEvent = 0;   // greater than 0: the guild has news
    int friendEvent = 0;  // greater than 0: there is friend news
    int mailEvent = 0;    // 1 or more: there is new mail
    int mailTime = 0;     // value to hand back
    FIELDS(GC_Heartbeat_Rspd, heartbeat, onlineTime, guildEvent, friendEvent, mailEvent, mailTime)
};

enum class EServerEventType { RankUpUnlockChest = 10 };

struct GC_Server_Event_Rspd : Reply<10098> {
    EServerEventType eventType{};
    std::string eventData;  // kind 10: chest slot indices joined by ","
    FIELDS(GC_Server_Event_Rspd, eventType, eventData)
};

struct GC_Server_Error_Rspd : Reply<10099> {
    std::string errorInfo;  // a description of the server-side failure
    FIELDS(GC_Server_Error_Rspd, errorInfo)
};

struct CG_GM_Cmd_Rqst : Request<19998> {
    std::string command;  // command line as typed
    FIELDS(CG_GM_Cmd_Rqst, command)
};

struct GC_GM_Cmd_Rspd : Reply<19999> {
    FIELDS(GC_GM_Cmd_Rspd)
};
