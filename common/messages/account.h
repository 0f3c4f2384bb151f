#pragma once

#include "common/enums.h"
#include "common/wire/message.h"

enum class EAccountError {
    NotYours = 1001,  // the login or account data is unknown, or belongs to another player
};

enum class ELoginType {
    None = 0,
    Account = 1,
    Phone = 2,
    Wechat = 3,
    Guest = 4,
    Google = 5,
    GameCenter = 6,
    Token = 7,
    Apple = 8
};

struct CG_User_Login_Rqst : Request<10100, Repeated::Ignored> {
    EOsType osType = EOsType::None;  // unused
    std::string userId;              // the player's id from the last login; empty at the first one
    std::string libCode;             // id of the device
    std::string deviceRegion;
    int lang = 0;    // id of the display language
    int mailId = 0;  // highest mail id that the client has
    EPlatform platform = EPlatform::Test;
    std::string loginData;    // data of the platform's login, in Base64
    std::string inviteCode;   // unused
    std::string deviceBuild;  // unused
    std::string deviceModel;  // unused
    std::string channelCode;  // how the app was distributed
    FIELDS(CG_User_Login_Rqst, osType, userId, libCode, deviceRegion, lang, mailId, platform, loginData, inviteCode,
           deviceBuild, deviceModel, channelCode)
};

struct GC_User_Login_Rspd : Reply<10101> {
    std::string userId;
    ELoginType bindingType = ELoginType::None;  // the platform whose account is bound to the player
    std::string bindingId;                      // id of this account
    std::string userToken;                      // proves the login; sent as the header x-user-token with each request
    std::string currencySymbol;                 // precedes prices in money
    std::string sv;                             // version of the server
    std::string inviteUrl;                      // link with which the player invites friends, in Base64
    int wxInviteOpening = 0;                    // 1: the player can invite friends by WeChat
    std::string wxInviteTitle;
    std::string wxInviteDesc;
    std::string wxInviteImg;
    std::string forceSv;  // version of the server that the client must update to; empty: none
    int regTime = 0;      // when the player registered, in Unix seconds
    FIELDS(GC_User_Login_Rspd, userId, bindingType, bindingId, userToken, currencySymbol, sv, inviteUrl,
           wxInviteOpening, wxInviteTitle, wxInviteDesc, wxInviteImg, forceSv, regTime)
};

// Binds an account of a platform to the player, so that they can log in with it on other devices.
struct CG_User_Binding_Rqst : Request<10115> {
    ELoginType platform = ELoginType::None;  // an ELoginType, or an EPlatform for that platform's own login
    std::string platformUid;                 // id of the account; empty for phone and WeChat
    std::string platformToken;  // proves that the account is the player's; for phone and WeChat, login data in Base64
    FIELDS(CG_User_Binding_Rqst, platform, platformUid, platformToken)
};

// If the account belongs to another player already, the alreadyBind... fields describe that player.
struct GC_User_Binding_Rspd : Reply<10116> {
    ELoginType bindingType = ELoginType::None;
    std::string bindingId;  // id of the account
    std::string alreadyBindNickName;
    int alreadyBindCoin = 0;
    int alreadyBindGem = 0;
    int alreadyBindLevel = 0;
    int alreadyBindRank = 0;
    int alreadyBindCup = 0;
    std::string alreadyBindUserId;     // empty: the account is free
    std::string alreadyBindUserToken;  // a login token, with which the client can log in as that player
    int alreadyBindUserHead = 0;       // avatar id
    int alreadyBindUserExp = 0;
    std::string alreadyBindUserGuildName;
    std::string alreadyBindUserGuildBadge;
    int alreadyBindUserHeadFrame = 0;  // id of the avatar frame
    FIELDS(GC_User_Binding_Rspd, bindingType, bindingId, alreadyBindNickName, alreadyBindCoin, alreadyBindGem,
           alreadyBindLevel, alreadyBindRank, alreadyBindCup, alreadyBindUserId, alreadyBindUserToken,
           alreadyBindUserHead, alreadyBindUserExp, alreadyBindUserGuildName, alreadyBindUserGuildBadge,
           alreadyBindUserHeadFrame)
};

struct CG_User_SetLang_Rqst : Request<10117, Repeated::Ignored> {
    int lang = 0;  // id of the display language
    FIELDS(CG_User_SetLang_Rqst, lang)
};

struct GC_User_SetLang_Rspd : Reply<10118> {
    FIELDS(GC_User_SetLang_Rspd)
};

struct CG_User_Logout_Rqst : Request<10121, Repeated::Ignored> {
    int onlineTime = 0;  // seconds since the login
    FIELDS(CG_User_Logout_Rqst, onlineTime)
};

struct GC_User_Logout_Rspd : Reply<10122> {
    FIELDS(GC_User_Logout_Rspd)
};

// What the player gets for watching an advert.
enum class EAdType {
    FreeChest = 1,
    GoldCar = 2,  // gold from the gold mine
    FightReward = 3,
    ChestSpeedUp = 4,
    ChestOpen = 5,
    AdChest = 6,
    AdCupProtect = 7,
    AdRankProtect = 8,
    ChestFullOpen = 9,
    ChestFullReplace = 10,
    LotteryRefreshCommon = 11,
    LotteryRefreshHigh = 12,
    TaskRefresh = 13,
    ExpeditionRefresh = 14,
    ShopCardRefresh = 15
};

struct CG_Ad_Start_Rqst : Request<11500> {
    EAdType adType{};
    FIELDS(CG_Ad_Start_Rqst, adType)
};

struct GC_Ad_Start_Rspd : Reply<11501> {
    EAdType adType{};
    std::string adId;  // the client sends it back at the end of the advert
    FIELDS(GC_Ad_Start_Rspd, adType, adId)
};

struct CG_Ad_End_Rqst : Request<11502, Repeated::Ignored> {
    EAdType adType{};
    std::string adId;     // from GC_Ad_Start_Rspd
    std::string fightId;  // the task to replace for TaskRefresh, otherwise the last fight
    int multiple = 0;     // from GC_Fight_Result_Rspd
    int chestIdx = 0;     // slot of a chest, from 0
    FIELDS(CG_Ad_End_Rqst, adType, adId, fightId, multiple, chestIdx)
};

struct GC_Ad_End_Rspd : Reply<11503> {
    EAdType adType{};
    FIELDS(GC_Ad_End_Rspd, adType)
};
