#pragma once

#include "common/enums.h"
#include "common/wire/message.h"

enum class EAccountError {
    NotYours = 1001,  // the login or the account that was shown proves nothing here, or belongs to somebody else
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

struct CG_User_Login_Rqst : Request<10100> {
    EOsType osType = EOsType::None;  // only the login flow sets it
    std::string userId;              // known user id; empty for a first login
    std::string libCode;
    std::string deviceRegion;  // name of the device's current region
    int lang = 0;              // display language id
    int mailId = 0;            // highest mail id held
    EPlatform platform = EPlatform::Test;
    std::string loginData;    // Base64 of the native SDK's login data
    std::string inviteCode;   // invitation code; only the login flow sets it
    std::string deviceBuild;  // system version; only the login flow sets it
    std::string deviceModel;  // device model; only the login flow sets it
    std::string channelCode;  // channel code of the build
    FIELDS(CG_User_Login_Rqst, osType, userId, libCode, deviceRegion, lang, mailId, platform, loginData, inviteCode,
           deviceBuild, deviceModel, channelCode)
};

struct GC_User_Login_Rspd : Reply<10101> {
    std::string userId;  // the game server's user id
    ELoginType bindingType = ELoginType::None;
    std::string bindingId;       // id of the bound platform account
    std::string userToken;       // login token, sent as header x-user-token
    std::string currencySymbol;  // currency sign put before prices
    std::string sv;              // server version
    std::string inviteUrl;       // Base64 of UTF-8
    int wxInviteOpening = 0;     // 1 = WeChat invitations open
    std::string wxInviteTitle;
    std::string wxInviteDesc;  // invitation text
    std::string wxInviteImg;   // invitation picture
    std::string forceSv;       // server version to take over at once; empty = none
    int regTime = 0;           // registration time of the account
    FIELDS(GC_User_Login_Rspd, userId, bindingType, bindingId, userToken, currencySymbol, sv, inviteUrl,
           wxInviteOpening, wxInviteTitle, wxInviteDesc, wxInviteImg, forceSv, regTime)
};

struct CG_User_Binding_Rqst : Request<10115> {
    ELoginType platform = ELoginType::None;  // or the EPlatform whose own login it is
    std::string platformUid;                 // platform user id; empty for phone and WeChat
    std::string platformToken;               // platform token, or Base64 of the SDK's binding data
    FIELDS(CG_User_Binding_Rqst, platform, platformUid, platformToken)
};

struct GC_User_Binding_Rspd : Reply<10116> {
    ELoginType bindingType = ELoginType::None;
    std::string bindingId;                  // id of the bound platform account
    std::string alreadyBindNickName;        // name of the user this platform account already belongs to
    int alreadyBindCoin = 0;                // that user's gold
    int alreadyBindGem = 0;                 // that user's gems
    int alreadyBindLevel = 0;               // that user's level
    int alreadyBindRank = 0;                // that user's rank
    int alreadyBindCup = 0;                 // that user's cups
    std::string alreadyBindUserId;          // that user's id; empty = no other user
    std::string alreadyBindUserToken;       // that user's login token
    int alreadyBindUserHead = 0;            // that user's avatar id
    int alreadyBindUserExp = 0;             // that user's base experience
    std::string alreadyBindUserGuildName;   // that user's guild name
    std::string alreadyBindUserGuildBadge;  // that user's guild badge
    int alreadyBindUserHeadFrame = 0;       // that user's avatar frame id
    FIELDS(GC_User_Binding_Rspd, bindingType, bindingId, alreadyBindNickName, alreadyBindCoin, alreadyBindGem,
           alreadyBindLevel, alreadyBindRank, alreadyBindCup, alreadyBindUserId, alreadyBindUserToken,
           alreadyBindUserHead, alreadyBindUserExp, alreadyBindUserGuildName, alreadyBindUserGuildBadge,
           alreadyBindUserHeadFrame)
};

struct CG_User_SetLang_Rqst : Request<10117> {
    int lang = 0;  // display language id; never sent by compiled code
    FIELDS(CG_User_SetLang_Rqst, lang)
};

struct GC_User_SetLang_Rspd : Reply<10118> {
    FIELDS(GC_User_SetLang_Rspd)
};

struct CG_User_Logout_Rqst : Request<10121> {
    int onlineTime = 0;
    FIELDS(CG_User_Logout_Rqst, onlineTime)
};

struct GC_User_Logout_Rspd : Reply<10122> {
    FIELDS(GC_User_Logout_Rspd)
};

// What a rewarded advert is watched for.
enum class EAdType {
    FreeChest = 1,
    GoldCar = 2,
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
    std::string adId;  // ad id, sent back in CG_Ad_End_Rqst
    FIELDS(GC_Ad_Start_Rspd, adType, adId)
};

struct CG_Ad_End_Rqst : Request<11502> {
    EAdType adType{};
    std::string adId;     // ad id of the start reply
    std::string fightId;  // decimal text: fight id, or task id for TaskRefresh
    int multiple = 0;     // reward multiple of the last fight result
    int chestIdx = 0;     // chest slot position
    FIELDS(CG_Ad_End_Rqst, adType, adId, fightId, multiple, chestIdx)
};

struct GC_Ad_End_Rspd : Reply<11503> {
    EAdType adType{};
    FIELDS(GC_Ad_End_Rspd, adType)
};
