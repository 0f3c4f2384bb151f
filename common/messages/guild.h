#pragma once

#include "common/messages/fight.h"
#include "common/messages/rewards.h"
#include "common/wire/message.h"

enum class EGuildJob { Common, Senior, VicePresident, President };
// Who may join: everybody with enough cups, whom an officer lets in, or nobody.
enum class EGuildEnter { None, Audit, Closed };
enum class EGuildError { NoMoreToday = 56 };

struct GuildMember {
    std::string userId;
    std::string nickName;
    int head = 0;
    EGuildJob memberJob = EGuildJob::Common;
    int cup = 0;             // member's cups
    int donateCount = 0;     // member's donation count
    int rank = 0;            // member's rank on the cup ladder
    int activePassport = 0;  // 1 when the member's season pass is active
    int headFrame = 0;
    FIELDS(GuildMember, userId, nickName, head, memberJob, cup, donateCount, rank, activePassport, headFrame)
};

struct GuildData {
    std::string guildId;  // decimal number as text; empty = no guild
    std::string guildName;
    std::string presidentUserId;
    std::string guildBadge;  // badge id as decimal text
    std::string guildDesc;   // guild's description
    EGuildEnter enterSetting = EGuildEnter::None;
    int enterCup = 0;         // cups a player needs to join
    int donateCount = 0;      // guild's donation count
    int donateRequestCd = 0;  // seconds until the next card request is allowed
    int donateCoin = 0;       // earned by donating in the current period
    int donateCoinMax = 0;
    int kickFlag = 0;                     // not 0 = the player was removed from the guild
    std::vector<GuildMember> memberList;  // guild's members, in server order
    FIELDS(GuildData, guildId, guildName, presidentUserId, guildBadge, guildDesc, enterSetting, enterCup, donateCount,
           donateRequestCd, donateCoin, donateCoinMax, kickFlag, memberList)
};

struct GuildSimpleData {
    std::string guildId;  // guild's id (decimal text)
    std::string guildName;
    std::string presidentUserId;
    std::string presidentNickName;
    std::string guildBadge;  // badge id as decimal text
    std::string guildDesc;
    int memberNum = 0;       // current number of members
    int memberNumLimit = 0;  // member limit; not shown
    EGuildEnter enterSetting = EGuildEnter::None;
    int enterCup = 0;  // cups needed to join
    int guildCup = 0;
    FIELDS(GuildSimpleData, guildId, guildName, presidentUserId, presidentNickName, guildBadge, guildDesc, memberNum,
           memberNumLimit, enterSetting, enterCup, guildCup)
};

struct GuildRecruitData {
    std::string guildId;  // guild's id (decimal text)
    std::string guildName;
    std::string presidentUserId;
    std::string presidentNickName;
    std::string guildBadge;  // badge id as decimal text
    std::string guildDesc;
    int memberNum = 0;       // current number of members
    int memberNumLimit = 0;  // member limit; not shown
    EGuildEnter enterSetting = EGuildEnter::None;
    int enterCup = 0;  // cups needed to join
    int guildCup = 0;
    std::string recruitContent;  // guild's recruit text
    FIELDS(GuildRecruitData, guildId, guildName, presidentUserId, presidentNickName, guildBadge, guildDesc, memberNum,
           memberNumLimit, enterSetting, enterCup, guildCup, recruitContent)
};

struct GuildApply {
    int applyId = 0;
    int applyTime = 0;   // Unix time of the request, seconds
    std::string userId;  // applicant's user id
    std::string nickName;
    int head = 0;                 // applicant's avatar id
    int isHandled = 0;            // 0 waiting, 1 decided
    int isAgree = 0;              // 1 accepted, 0 refused
    std::string handlerUserId;    // user id of the officer who decided
    std::string handlerNickName;  // name of the officer who decided
    int activePassport = 0;       // 1 when the applicant's season pass is active
    int rank = 0;                 // applicant's rank on the cup ladder
    int cup = 0;                  // applicant's cups
    int headFrame = 0;            // applicant's avatar frame id
    FIELDS(GuildApply, applyId, applyTime, userId, nickName, head, isHandled, isAgree, handlerUserId, handlerNickName,
           activePassport, rank, cup, headFrame)
};

enum class EGuildEventType {
    Create = 1,
    Enter,
    Leave,
    Chat,
    JobUp,
    JobDown,
    BeKick,
    Transfer,
    BeImpeach,
    BePresident,
    Expedition,
    GuildTeamBattleLevelPass,
    GuildTeamBattleFinalOpen
};

struct GuildEvent {
    int eventId = 0;  // event's number in the guild's feed
    EGuildEventType eventType{};
    int eventTime = 0;     // Unix time of the event, seconds
    std::string userId;    // member the event is about; chat sender
    std::string nickName;  // that member's name
    int head = 0;          // that member's avatar id
    EGuildJob memberJob = EGuildJob::Common;
    std::string eventCont;   // event's text, by type
    int activePassport = 0;  // 1 when that member's season pass is active
    int headFrame = 0;       // that member's avatar frame id
    int eventParam = 0;      // event's number parameter, by type
    FIELDS(GuildEvent, eventId, eventType, eventTime, userId, nickName, head, memberJob, eventCont, activePassport,
           headFrame, eventParam)
};

struct CG_User_DetailData_Rqst : Request<10111> {
    std::string userId;  // player whose details are asked for
    FIELDS(CG_User_DetailData_Rqst, userId)
};

struct GC_User_DetailData_Rspd : Reply<10112> {
    std::string nickName;
    int head = 0;
    int cup = 0;
    int rank = 0;
    std::vector<OneHero> heroList;
    std::string guildId;  // player's guild; empty = none
    std::string guildName;
    std::string guildBadge;  // that guild's badge id in decimal digits
    int guildCup = 0;        // that guild's cups
    EGuildJob memberJob = EGuildJob::Common;
    int onlineTime = 0;  // Unix time last online; 0 = online now
    int canImpeach = 0;  // 1 when the viewing player may impeach
    int headFrame = 0;
    int level = 0;
    FIELDS(GC_User_DetailData_Rspd, nickName, head, cup, rank, heroList, guildId, guildName, guildBadge, guildCup,
           memberJob, onlineTime, canImpeach, headFrame, level)
};

struct CG_Guild_Data_Rqst : Request<11100> {
    int none = 0;
    FIELDS(CG_Guild_Data_Rqst, none)
};

struct GC_Guild_Data_Rspd : Reply<11101> {
    GuildData guildData;             // player's guild; empty guildId = none
    int guildTeamBattleOpening = 0;  // above 0 = the team battle is open
    int guildTeamBattleUnlock = 0;   // above 0 = the guild has unlocked it
    int guildRecruitRemainTime = 0;  // seconds until the guild may publish a new recruit text
    FIELDS(GC_Guild_Data_Rspd, guildData, guildTeamBattleOpening, guildTeamBattleUnlock, guildRecruitRemainTime)
};

struct CG_Guild_List_Rqst : Request<11102> {
    std::string guildId;  // search text; empty = default list
    int noCheck = 0;      // 1 when the player already has a guild
    FIELDS(CG_Guild_List_Rqst, guildId, noCheck)
};

struct GC_Guild_List_Rspd : Reply<11103> {
    std::vector<GuildSimpleData> guildList;     // guilds found by the search text, or the default list
    std::vector<GuildRecruitData> recruitList;  // guilds that recruit, with their recruit texts
    FIELDS(GC_Guild_List_Rspd, guildList, recruitList)
};

struct CG_Guild_Create_Rqst : Request<11104> {
    std::string guildName;
    std::string guildDesc;   // its description
    std::string guildBadge;  // its badge id, in decimal digits
    EGuildEnter enterSetting = EGuildEnter::None;
    int enterCup = 0;  // cups a player needs to join
    FIELDS(CG_Guild_Create_Rqst, guildName, guildDesc, guildBadge, enterSetting, enterCup)
};

struct GC_Guild_Create_Rspd : Reply<11105> {
    FIELDS(GC_Guild_Create_Rspd)
};

struct CG_Guild_Enter_Rqst : Request<11106> {
    std::string guildId;
    FIELDS(CG_Guild_Enter_Rqst, guildId)
};

struct GC_Guild_Enter_Rspd : Reply<11107> {
    std::string guildId;  // guild joined; empty = only an application was filed
    FIELDS(GC_Guild_Enter_Rspd, guildId)
};

struct CG_Guild_Leave_Rqst : Request<11108> {
    int none = 0;
    FIELDS(CG_Guild_Leave_Rqst, none)
};

struct GC_Guild_Leave_Rspd : Reply<11109> {
    FIELDS(GC_Guild_Leave_Rspd)
};

struct CG_Guild_Kick_Rqst : Request<11110> {
    std::string userId;  // member to remove
    FIELDS(CG_Guild_Kick_Rqst, userId)
};

struct GC_Guild_Kick_Rspd : Reply<11111> {
    FIELDS(GC_Guild_Kick_Rspd)
};

struct CG_Guild_ChangeJob_Rqst : Request<11112> {
    std::string userId;  // member whose job changes
    EGuildJob memberJob = EGuildJob::Common;
    FIELDS(CG_Guild_ChangeJob_Rqst, userId, memberJob)
};

struct GC_Guild_ChangeJob_Rspd : Reply<11113> {
    FIELDS(GC_Guild_ChangeJob_Rspd)
};

struct CG_Guild_Setting_Rqst : Request<11114> {
    std::string guildBadge;  // badge id, in decimal digits
    std::string guildDesc;
    EGuildEnter enterSetting = EGuildEnter::None;
    int enterCup = 0;  // cups a player needs to join
    FIELDS(CG_Guild_Setting_Rqst, guildBadge, guildDesc, enterSetting, enterCup)
};

struct GC_Guild_Setting_Rspd : Reply<11115> {
    FIELDS(GC_Guild_Setting_Rspd)
};

struct CG_Guild_EventList_Rqst : Request<11122> {
    int eventId = 0;  // id of the last event held; 0 = none
    FIELDS(CG_Guild_EventList_Rqst, eventId)
};

struct GC_Guild_EventList_Rspd : Reply<11123> {
    std::vector<GuildEvent> eventList;  // events newer than the one asked for
    FIELDS(GC_Guild_EventList_Rspd, eventList)
};

struct CG_Guild_Chat_Rqst : Request<11124> {
    std::string chatContent;
    FIELDS(CG_Guild_Chat_Rqst, chatContent)
};

struct GC_Guild_Chat_Rspd : Reply<11125> {
    FIELDS(GC_Guild_Chat_Rspd)
};

struct CG_Guild_DetailData_Rqst : Request<11126> {
    int guildId = 0;  // guild's id as a number
    FIELDS(CG_Guild_DetailData_Rqst, guildId)
};

struct GC_Guild_DetailData_Rspd : Reply<11127> {
    GuildData guildData;  // guild asked for
    FIELDS(GC_Guild_DetailData_Rspd, guildData)
};

struct CG_Guild_ApplyList_Rqst : Request<11128> {
    int none = 0;
    FIELDS(CG_Guild_ApplyList_Rqst, none)
};

struct GC_Guild_ApplyList_Rspd : Reply<11129> {
    std::vector<GuildApply> applyList;  // guild's join requests
    FIELDS(GC_Guild_ApplyList_Rspd, applyList)
};

struct CG_Guild_Audit_Rqst : Request<11130> {
    int applyId = 0;     // join request's id
    std::string userId;  // applicant's user id
    int isAgree = 0;     // 1 approves, 0 refuses
    FIELDS(CG_Guild_Audit_Rqst, applyId, userId, isAgree)
};

struct GC_Guild_Audit_Rspd : Reply<11131> {
    std::vector<GuildApply> applyList;  // guild's join requests
    FIELDS(GC_Guild_Audit_Rspd, applyList)
};

struct CG_Guild_Disband_Rqst : Request<11134> {
    int none = 0;
    FIELDS(CG_Guild_Disband_Rqst, none)
};

struct GC_Guild_Disband_Rspd : Reply<11135> {
    FIELDS(GC_Guild_Disband_Rspd)
};

struct CG_Guild_Impeach_Rqst : Request<11136> {
    int none = 0;
    FIELDS(CG_Guild_Impeach_Rqst, none)
};

struct GC_Guild_Impeach_Rspd : Reply<11137> {
    FIELDS(GC_Guild_Impeach_Rspd)
};

struct CG_Guild_SetRecruit_Rqst : Request<11170> {
    std::string recruitContent;
    FIELDS(CG_Guild_SetRecruit_Rqst, recruitContent)
};

struct GC_Guild_SetRecruit_Rspd : Reply<11171> {
    FIELDS(GC_Guild_SetRecruit_Rspd)
};

struct GuildDonateData {
    int requestId = 0;
    int requestTime = 0;            // seconds, shown as a duration
    std::string requesterUserId;    // user id of the member who asked
    std::string requesterNickName;  // member's display name
    int requesterHead = 0;          // member's avatar id
    int requestItemId = 0;          // item id of the hero card asked for
    int requestItemCount = 0;       // number of cards asked for
    int donateItemCount = 0;        // number of cards donated to the request so far
    int activePassport = 0;         // 1 = season pass active
    int requesterHeadFrame = 0;     // member's avatar frame id
    FIELDS(GuildDonateData, requestId, requestTime, requesterUserId, requesterNickName, requesterHead, requestItemId,
           requestItemCount, donateItemCount, activePassport, requesterHeadFrame)
};

struct DonationActivityConfigItem {
    int donationId = 0;
    int score = 0;                  // donation score the tier needs
    std::string iconAtlas;          // icon address of the tier's button
    std::vector<OneItem> itemList;  // tier's rewards
    FIELDS(DonationActivityConfigItem, donationId, score, iconAtlas, itemList)
};

struct DonationActivityConfig {
    std::vector<DonationActivityConfigItem> configList;  // tiers in the server's order
    FIELDS(DonationActivityConfig, configList)
};

struct DonationActivityData {
    int resetTime = 0;  // seconds until the activity period resets
    int score = 0;
    int rewardFlag1 = 0;  // tier 1: 1 = ready to claim
    int rewardFlag2 = 0;  // tier 2: 1 = ready to claim
    int rewardFlag3 = 0;  // tier 3: 1 = ready to claim
    int rewardFlag4 = 0;  // tier 4: 1 = ready to claim
    FIELDS(DonationActivityData, resetTime, score, rewardFlag1, rewardFlag2, rewardFlag3, rewardFlag4)
};

struct CG_Guild_DonateList_Rqst : Request<11116> {
    int none = 0;
    FIELDS(CG_Guild_DonateList_Rqst, none)
};

struct GC_Guild_DonateList_Rspd : Reply<11117> {
    std::vector<GuildDonateData> donateList;  // guild's open card requests
    DonationActivityConfig donationConfig;    // reward tiers
    DonationActivityData donationData;        // player's score, tier states and reset time
    FIELDS(GC_Guild_DonateList_Rspd, donateList, donationConfig, donationData)
};

struct CG_Guild_Donate_Rqst : Request<11118> {
    int requestId = 0;            // request donated to
    std::string requesterUserId;  // user id of the member who asked
    int requestItemId = 0;
    int donateItemCount = 0;  // cards donated, always 1
    FIELDS(CG_Guild_Donate_Rqst, requestId, requesterUserId, requestItemId, donateItemCount)
};

struct GC_Guild_Donate_Rspd : Reply<11119> {
    FIELDS(GC_Guild_Donate_Rspd)
};

struct CG_Guild_DonateRequest_Rqst : Request<11120> {
    int requestItemId = 0;     // item id of the hero card asked for
    int requestItemCount = 0;  // cards asked for, always 5
    FIELDS(CG_Guild_DonateRequest_Rqst, requestItemId, requestItemCount)
};

struct GC_Guild_DonateRequest_Rspd : Reply<11121> {
    int donateRequestCd = 0;  // seconds until the player may ask again
    FIELDS(GC_Guild_DonateRequest_Rspd, donateRequestCd)
};

struct CG_Guild_DonationActivityReward_Rqst : Request<11132> {
    int donationId = 0;  // tier claimed
    FIELDS(CG_Guild_DonationActivityReward_Rqst, donationId)
};

struct GC_Guild_DonationActivityReward_Rspd : Reply<11133> {
    DonationActivityData donationData;  // activity state after the claim; not used
    FIELDS(GC_Guild_DonationActivityReward_Rspd, donationData)
};

enum class E_GuildShopType { Mystery = 1, Guild };

struct GuildShopItem {
    int id = 0;  // row id within its catalogue
    int itemId = 0;
    int count = 0;         // how many one purchase gives
    int currencyType = 0;  // currency item id: 2 gold, 3 gems, 4-7 runes, 18 guild coin
    int currencyValue = 0;
    int buyCount = 0;       // purchases in the current limit period
    int buyCountLimit = 0;  // purchases allowed per limit period
    int buyType = 0;        // purchase limit kind; 0 = no limit
    int frame = 0;          // colour frame of the row
    FIELDS(GuildShopItem, id, itemId, count, currencyType, currencyValue, buyCount, buyCountLimit, buyType, frame)
};

struct CG_Guild_ShopList_Rqst : Request<11142> {
    int none = 0;
    FIELDS(CG_Guild_ShopList_Rqst, none)
};

struct GC_Guild_ShopList_Rspd : Reply<11143> {
    int mysteryShopRefreshTime = 0;              // seconds until the mystery shop refreshes
    int guildShopRefreshTime = 0;                // seconds until the guild shop refreshes
    std::vector<GuildShopItem> mysteryShopList;  // rows of the mystery shop
    std::vector<GuildShopItem> guildShopList;    // rows of the guild shop
    FIELDS(GC_Guild_ShopList_Rspd, mysteryShopRefreshTime, guildShopRefreshTime, mysteryShopList, guildShopList)
};

struct CG_Guild_ShopBuy_Rqst : Request<11144> {
    E_GuildShopType shopType{};
    int id = 0;
    FIELDS(CG_Guild_ShopBuy_Rqst, shopType, id)
};

struct GC_Guild_ShopBuy_Rspd : Reply<11145> {
    E_GuildShopType shopType{};
    int id = 0;                     // row bought
    int chestId = 0;                // chest opened, 0 when no chest was sold
    std::vector<OneItem> itemList;  // items received
    FIELDS(GC_Guild_ShopBuy_Rspd, shopType, id, chestId, itemList)
};

struct BaseGold {
    int opening = 0;  // not read
    int level = 0;
    int currentGold = 0;  // gold stored now, ready to collect
    int fullSec = 0;      // seconds until the mine is full
    int output = 0;
    std::string outputDetail;       // source_amount pairs joined by commas (ECoinSource)
    int outputNext = 0;             // output after the next level-up
    int outputLimit = 0;            // most gold the mine can store
    std::string outputLimitDetail;  // not read
    int outputLimitNext = 0;        // limit after the next level-up; not read
    FIELDS(BaseGold, opening, level, currentGold, fullSec, output, outputDetail, outputNext, outputLimit,
           outputLimitDetail, outputLimitNext)
};

struct CG_Base_Data_Rqst : Request<10800> {
    int none = 0;
    FIELDS(CG_Base_Data_Rqst, none)
};

struct BaseShopItem {
    int shopId = 0;
    int itemId = 0;
    int count = 0;  // how many of the item
    int currencyType = 0;
    int currencyValue = 0;
    std::string currencySymbol;
    int buyCount = 0;  // purchases made
    int buyCountLimit = 0;
    int buyStatus = 0;   // 1 with rewardTime above 0 starts a countdown
    int rewardTime = 0;  // seconds until the reward can be taken
    FIELDS(BaseShopItem, shopId, itemId, count, currencyType, currencyValue, currencySymbol, buyCount, buyCountLimit,
           buyStatus, rewardTime)
};

struct BaseShop {
    int opening = 0;  // server's opening flag of the shop
    int refreshTime = 0;
    int refreshCount = 0;
    int refreshNeedGem = 0;              // gems a refresh costs
    std::vector<BaseShopItem> itemList;  // shop's entries, in server order
    FIELDS(BaseShop, opening, refreshTime, refreshCount, refreshNeedGem, itemList)
};

struct GC_Base_Data_Rspd : Reply<10801> {
    BaseShop baseShop;  // base shop; not kept by the client
    BaseGold baseGold;  // gold mine's state
    FIELDS(GC_Base_Data_Rspd, baseShop, baseGold)
};

struct CG_Base_GoldReward_Rqst : Request<10808> {
    int none = 0;
    FIELDS(CG_Base_GoldReward_Rqst, none)
};

struct GC_Base_GoldReward_Rspd : Reply<10809> {
    FIELDS(GC_Base_GoldReward_Rspd)
};

struct CG_Base_GoldLvUp_Rqst : Request<10810> {
    int useGem = 0;  // gem-payment flag, always 0
    FIELDS(CG_Base_GoldLvUp_Rqst, useGem)
};

struct GC_Base_GoldLvUp_Rspd : Reply<10811> {
    FIELDS(GC_Base_GoldLvUp_Rspd)
};

struct CG_Base_ShopRefresh_Rqst : Request<10802> {
    int useGem = 0;
    FIELDS(CG_Base_ShopRefresh_Rqst, useGem)
};

struct GC_Base_ShopRefresh_Rspd : Reply<10803> {
    FIELDS(GC_Base_ShopRefresh_Rspd)
};

struct CG_Base_ShopBuy_Rqst : Request<10804> {
    int shopId = 0;  // entry to buy
    FIELDS(CG_Base_ShopBuy_Rqst, shopId)
};

struct GC_Base_ShopBuy_Rspd : Reply<10805> {
    int shopId = 0;
    FIELDS(GC_Base_ShopBuy_Rspd, shopId)
};

struct CG_Base_ShopReward_Rqst : Request<10806> {
    int shopId = 0;  // entry whose reward is taken
    FIELDS(CG_Base_ShopReward_Rqst, shopId)
};

struct GC_Base_ShopReward_Rspd : Reply<10807> {
    int shopId = 0;
    std::vector<OneItem> itemList;
    FIELDS(GC_Base_ShopReward_Rspd, shopId, itemList)
};

enum class EGuildTeamBattleState { Fighting, Rewarding, Waiting };
enum class EGuildTeamBattleLevelState { Locked, Fighting, Finished };
enum class EGuildTeamBattleRewardState { Doing, Achieved, Rewarded };

struct GuildTeamBattleLevel {
    EGuildTeamBattleLevelState state = EGuildTeamBattleLevelState::Locked;
    int percent = 0;                // progress in percent, 0 to 100
    int isFinal = 0;                // flag of the final spot; not read
    int damage = 0;                 // final spot: highest damage recorded on it
    int combat = 0;                 // combat power of the spot's defence
    int superiorHeroId = 0;         // bonus hero id; 0 = none
    std::vector<OneHero> heroList;  // defending heroes of the spot
    FIELDS(GuildTeamBattleLevel, state, percent, isFinal, damage, combat, superiorHeroId, heroList)
};

struct GuildTeamBattleHero {
    int heroId = 0;
    int fightCount = 0;       // fights left with this hero
    int fightCountLimit = 0;  // fights allowed with this hero
    FIELDS(GuildTeamBattleHero, heroId, fightCount, fightCountLimit)
};

struct GuildTeamBattleGuildRankItem {
    std::string guildId;
    std::string guildName;
    std::string guildBadge;
    int memberListSize = 0;  // number of members
    int score = 0;           // guild's score in this battle
    FIELDS(GuildTeamBattleGuildRankItem, guildId, guildName, guildBadge, memberListSize, score)
};

struct GuildTeamBattlePersonRankItem {
    std::string userId;  // user id; not shown
    std::string nickName;
    int head = 0;
    int headFrame = 0;
    int rank = 0;           // player's rank level
    int level = 0;          // player level; not shown
    int cup = 0;            // cups; not shown
    std::string guildName;  // guild name; not shown
    std::string guildBadge;
    EGuildJob memberJob = EGuildJob::Common;
    int activePassport = 0;  // not read
    int score = 0;           // player's contribution, in percent
    int isJoin = 0;          // not 0 = took part in this battle
    FIELDS(GuildTeamBattlePersonRankItem, userId, nickName, head, headFrame, rank, level, cup, guildName, guildBadge,
           memberJob, activePassport, score, isJoin)
};

struct GuildTeamBattleReward {
    int rewardIndex = 0;      // tier number, from 1
    int rewardCondition = 0;  // progress in percent that the tier needs
    EGuildTeamBattleRewardState rewardState = EGuildTeamBattleRewardState::Doing;
    std::vector<OneItem> itemList;  // tier's rewards
    FIELDS(GuildTeamBattleReward, rewardIndex, rewardCondition, rewardState, itemList)
};

struct CG_Guild_TeamBattleData_Rqst : Request<11150> {
    int none = 0;
    FIELDS(CG_Guild_TeamBattleData_Rqst, none)
};

struct GC_Guild_TeamBattleData_Rspd : Reply<11151> {
    int guildBattleId = 0;          // guild's current battle
    int guildBattleDifficulty = 0;  // difficulty, from 1
    int selfBattleId = 0;           // battle the player is registered in; 0 = none
    EGuildTeamBattleState currentState = EGuildTeamBattleState::Fighting;
    int nextOpenTime = 0;          // seconds until the next battle opens
    int rewardTime = 0;            // seconds left of the fighting phase
    int finalChallengeTicket = 0;  // attempts left at the final spot
    int personPercent = 0;         // player's own progress in percent
    GuildTeamBattleLevel level1;   // green spot
    GuildTeamBattleLevel level2;   // red spot
    GuildTeamBattleLevel level3;   // blue spot
    GuildTeamBattleLevel level4;   // yellow spot
    GuildTeamBattleLevel levelFinal;
    int isJoin = 0;  // not 0 = the player may fight the spots
    FIELDS(GC_Guild_TeamBattleData_Rspd, guildBattleId, guildBattleDifficulty, selfBattleId, currentState, nextOpenTime,
           rewardTime, finalChallengeTicket, personPercent, level1, level2, level3, level4, levelFinal, isJoin)
};

struct CG_Guild_TeamBattleJoin_Rqst : Request<11152> {
    int none = 0;
    FIELDS(CG_Guild_TeamBattleJoin_Rqst, none)
};

struct GC_Guild_TeamBattleJoin_Rspd : Reply<11153> {
    FIELDS(GC_Guild_TeamBattleJoin_Rspd)
};

struct CG_Guild_TeamBattleRewardList_Rqst : Request<11154> {
    int none = 0;
    FIELDS(CG_Guild_TeamBattleRewardList_Rqst, none)
};

struct GC_Guild_TeamBattleRewardList_Rspd : Reply<11155> {
    std::vector<GuildTeamBattleReward> personRewardList;  // personal reward tiers
    std::vector<GuildTeamBattleReward> guildRewardList;   // guild reward tiers
    FIELDS(GC_Guild_TeamBattleRewardList_Rspd, personRewardList, guildRewardList)
};

struct CG_Guild_TeamBattleRewardClaimed_Rqst : Request<11156> {
    int personOrGuild = 0;  // always 1
    int rewardIndex = 0;    // tier's rewardIndex
    FIELDS(CG_Guild_TeamBattleRewardClaimed_Rqst, personOrGuild, rewardIndex)
};

struct GC_Guild_TeamBattleRewardClaimed_Rspd : Reply<11157> {
    int chestId = 0;                  // not read
    std::vector<OneItem> rewardList;  // claimed items; not read
    FIELDS(GC_Guild_TeamBattleRewardClaimed_Rspd, chestId, rewardList)
};

struct CG_Guild_TeamBattleGuildRank_Rqst : Request<11158> {
    int none = 0;
    FIELDS(CG_Guild_TeamBattleGuildRank_Rqst, none)
};

struct GC_Guild_TeamBattleGuildRank_Rspd : Reply<11159> {
    std::vector<GuildTeamBattleGuildRankItem> rankList;  // ranked guilds, first place first
    int selfGuildRank = 0;                               // place of the player's guild
    std::string selfGuildName;
    std::string selfGuildBadge;
    int selfGuildMemberListSize = 0;  // its number of members
    int selfGuildScore = 0;
    std::vector<OneItem> rewardList;  // rewards of the guild ranking
    FIELDS(GC_Guild_TeamBattleGuildRank_Rspd, rankList, selfGuildRank, selfGuildName, selfGuildBadge,
           selfGuildMemberListSize, selfGuildScore, rewardList)
};

struct CG_Guild_TeamBattlePersonRank_Rqst : Request<11160> {
    int none = 0;
    FIELDS(CG_Guild_TeamBattlePersonRank_Rqst, none)
};

struct GC_Guild_TeamBattlePersonRank_Rspd : Reply<11161> {
    std::vector<GuildTeamBattlePersonRankItem> rankList;  // ranked players in order
    int selfRank = 0;
    GuildTeamBattlePersonRankItem selfInfo;  // player's own row
    FIELDS(GC_Guild_TeamBattlePersonRank_Rspd, rankList, selfRank, selfInfo)
};

struct CG_Guild_TeamBattleHeroList_Rqst : Request<11162> {
    int none = 0;
    FIELDS(CG_Guild_TeamBattleHeroList_Rqst, none)
};

struct GC_Guild_TeamBattleHeroList_Rspd : Reply<11163> {
    std::vector<GuildTeamBattleHero> heroList;  // player's use of each hero
    FIELDS(GC_Guild_TeamBattleHeroList_Rspd, heroList)
};
