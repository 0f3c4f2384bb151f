#pragma once

#include "common/messages/fight.h"
#include "common/messages/rewards.h"
#include "common/wire/message.h"

enum class EGuildJob { Common, Senior, VicePresident, President };
// Who can join a guild. None: everybody with enough cups. Audit: players whom an officer accepts. Closed: nobody.
enum class EGuildEnter { None, Audit, Closed };
// NoMoreToday: the player has given as many cards as possible today.
enum class EGuildError { NoMoreToday = 56 };

struct GuildMember {
    std::string userId;
    std::string nickName;
    int head = 0;
    EGuildJob memberJob = EGuildJob::Common;
    int cup = 0;
    int donateCount = 0;  // cards given to other members
    int rank = 0;
    int activePassport = 0;  // 1: this player has the season pass
    int headFrame = 0;
    FIELDS(GuildMember, userId, nickName, head, memberJob, cup, donateCount, rank, activePassport, headFrame)
};

struct GuildData {
    std::string guildId;  // empty: the player is in no guild
    std::string guildName;
    std::string presidentUserId;
    std::string guildBadge;  // row of badge_mobile.csv
    std::string guildDesc;
    EGuildEnter enterSetting = EGuildEnter::None;
    int enterCup = 0;         // cups that a player needs to join
    int donateCount = 0;      // cards that members have given to each other
    int donateRequestCd = 0;  // seconds until the player can ask for cards again
    int donateCoin = 0;       // points for cards that the player has given today
    int donateCoinMax = 0;    // with so many points, the player can't give more cards today
    int kickFlag = 0;         // 1: an officer has removed the player from the guild
    std::vector<GuildMember> memberList;
    FIELDS(GuildData, guildId, guildName, presidentUserId, guildBadge, guildDesc, enterSetting, enterCup, donateCount,
           donateRequestCd, donateCoin, donateCoinMax, kickFlag, memberList)
};

struct GuildSimpleData {
    std::string guildId;
    std::string guildName;
    std::string presidentUserId;
    std::string presidentNickName;
    std::string guildBadge;
    std::string guildDesc;
    int memberNum = 0;
    int memberNumLimit = 0;
    EGuildEnter enterSetting = EGuildEnter::None;
    int enterCup = 0;  // cups that a player needs to join
    int guildCup = 0;
    FIELDS(GuildSimpleData, guildId, guildName, presidentUserId, presidentNickName, guildBadge, guildDesc, memberNum,
           memberNumLimit, enterSetting, enterCup, guildCup)
};

// GuildSimpleData, with the guild's recruitment text.
struct GuildRecruitData {
    std::string guildId;
    std::string guildName;
    std::string presidentUserId;
    std::string presidentNickName;
    std::string guildBadge;
    std::string guildDesc;
    int memberNum = 0;
    int memberNumLimit = 0;
    EGuildEnter enterSetting = EGuildEnter::None;
    int enterCup = 0;
    int guildCup = 0;
    std::string recruitContent;
    FIELDS(GuildRecruitData, guildId, guildName, presidentUserId, presidentNickName, guildBadge, guildDesc, memberNum,
           memberNumLimit, enterSetting, enterCup, guildCup, recruitContent)
};

// A player's request to join the guild.
struct GuildApply {
    int applyId = 0;
    int applyTime = 0;  // Unix seconds
    std::string userId;
    std::string nickName;
    int head = 0;
    int isHandled = 0;          // 1: an officer has decided
    int isAgree = 0;            // 1: the player was accepted
    std::string handlerUserId;  // the officer
    std::string handlerNickName;
    int activePassport = 0;  // 1: this player has the season pass
    int rank = 0;
    int cup = 0;
    int headFrame = 0;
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

// An entry in the guild's chat. Most are about the member with this userId.
struct GuildEvent {
    int eventId = 0;  // grows with each event
    EGuildEventType eventType{};
    int eventTime = 0;  // Unix seconds
    std::string userId;
    std::string nickName;
    int head = 0;
    EGuildJob memberJob = EGuildJob::Common;
    std::string eventCont;   // Chat: the text; Expedition: name of the member who has lent a hero
    int activePassport = 0;  // 1: this player has the season pass
    int headFrame = 0;
    int eventParam = 0;  // Expedition: its stars; GuildTeamBattleLevelPass: number of the camp, from 1
    FIELDS(GuildEvent, eventId, eventType, eventTime, userId, nickName, head, memberJob, eventCont, activePassport,
           headFrame, eventParam)
};

// Requests what everybody can see of a player.
struct CG_User_DetailData_Rqst : Request<10111, Repeated::Ignored> {
    std::string userId;
    FIELDS(CG_User_DetailData_Rqst, userId)
};

struct GC_User_DetailData_Rspd : Reply<10112> {
    std::string nickName;
    int head = 0;
    int cup = 0;
    int rank = 0;
    std::vector<OneHero> heroList;
    std::string guildId;  // empty: none
    std::string guildName;
    std::string guildBadge;
    int guildCup = 0;
    EGuildJob memberJob = EGuildJob::Common;
    int onlineTime = 0;  // last time online, in Unix seconds; 0: online now
    int canImpeach = 0;  // 1: this is the absent leader of the requesting player's guild, and can be replaced
    int headFrame = 0;
    int level = 0;
    FIELDS(GC_User_DetailData_Rspd, nickName, head, cup, rank, heroList, guildId, guildName, guildBadge, guildCup,
           memberJob, onlineTime, canImpeach, headFrame, level)
};

struct CG_Guild_Data_Rqst : Request<11100, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Guild_Data_Rqst, none)
};

struct GC_Guild_Data_Rspd : Reply<11101> {
    GuildData guildData;
    int guildTeamBattleOpening = 0;  // 1: there are team battles
    int guildTeamBattleUnlock = 0;   // 1: the guild has enough members for them
    int guildRecruitRemainTime = 0;  // seconds until the guild can publish another recruitment text
    FIELDS(GC_Guild_Data_Rspd, guildData, guildTeamBattleOpening, guildTeamBattleUnlock, guildRecruitRemainTime)
};

struct CG_Guild_List_Rqst : Request<11102, Repeated::Ignored> {
    std::string guildId;  // a name or an id to search for; empty: the server chooses guilds
    int noCheck = 0;      // 1: the player has a guild already
    FIELDS(CG_Guild_List_Rqst, guildId, noCheck)
};

struct GC_Guild_List_Rspd : Reply<11103> {
    std::vector<GuildSimpleData> guildList;
    std::vector<GuildRecruitData> recruitList;  // guilds that look for members
    FIELDS(GC_Guild_List_Rspd, guildList, recruitList)
};

struct CG_Guild_Create_Rqst : Request<11104> {
    std::string guildName;
    std::string guildDesc;
    std::string guildBadge;  // row of badge_mobile.csv
    EGuildEnter enterSetting = EGuildEnter::None;
    int enterCup = 0;  // cups that a player needs to join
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
    std::string guildId;  // empty: an officer must accept the player first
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
    std::string userId;
    FIELDS(CG_Guild_Kick_Rqst, userId)
};

struct GC_Guild_Kick_Rspd : Reply<11111> {
    FIELDS(GC_Guild_Kick_Rspd)
};

struct CG_Guild_ChangeJob_Rqst : Request<11112> {
    std::string userId;
    EGuildJob memberJob = EGuildJob::Common;
    FIELDS(CG_Guild_ChangeJob_Rqst, userId, memberJob)
};

struct GC_Guild_ChangeJob_Rspd : Reply<11113> {
    FIELDS(GC_Guild_ChangeJob_Rspd)
};

struct CG_Guild_Setting_Rqst : Request<11114> {
    std::string guildBadge;  // row of badge_mobile.csv
    std::string guildDesc;
    EGuildEnter enterSetting = EGuildEnter::None;
    int enterCup = 0;  // cups that a player needs to join
    FIELDS(CG_Guild_Setting_Rqst, guildBadge, guildDesc, enterSetting, enterCup)
};

struct GC_Guild_Setting_Rspd : Reply<11115> {
    FIELDS(GC_Guild_Setting_Rspd)
};

struct CG_Guild_EventList_Rqst : Request<11122, Repeated::Ignored> {
    int eventId = 0;  // last event that the client has; 0: none
    FIELDS(CG_Guild_EventList_Rqst, eventId)
};

struct GC_Guild_EventList_Rspd : Reply<11123> {
    std::vector<GuildEvent> eventList;  // the newer events, in order
    FIELDS(GC_Guild_EventList_Rspd, eventList)
};

struct CG_Guild_Chat_Rqst : Request<11124> {
    std::string chatContent;
    FIELDS(CG_Guild_Chat_Rqst, chatContent)
};

struct GC_Guild_Chat_Rspd : Reply<11125> {
    FIELDS(GC_Guild_Chat_Rspd)
};

struct CG_Guild_DetailData_Rqst : Request<11126, Repeated::Ignored> {
    int guildId = 0;
    FIELDS(CG_Guild_DetailData_Rqst, guildId)
};

struct GC_Guild_DetailData_Rspd : Reply<11127> {
    GuildData guildData;
    FIELDS(GC_Guild_DetailData_Rspd, guildData)
};

struct CG_Guild_ApplyList_Rqst : Request<11128, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Guild_ApplyList_Rqst, none)
};

struct GC_Guild_ApplyList_Rspd : Reply<11129> {
    std::vector<GuildApply> applyList;
    FIELDS(GC_Guild_ApplyList_Rspd, applyList)
};

// An officer accepts or refuses a player who wants to join.
struct CG_Guild_Audit_Rqst : Request<11130> {
    int applyId = 0;
    std::string userId;
    int isAgree = 0;  // 1: accept
    FIELDS(CG_Guild_Audit_Rqst, applyId, userId, isAgree)
};

struct GC_Guild_Audit_Rspd : Reply<11131> {
    std::vector<GuildApply> applyList;
    FIELDS(GC_Guild_Audit_Rspd, applyList)
};

// Closes the guild. Only its last member can do this.
struct CG_Guild_Disband_Rqst : Request<11134> {
    int none = 0;
    FIELDS(CG_Guild_Disband_Rqst, none)
};

struct GC_Guild_Disband_Rspd : Reply<11135> {
    FIELDS(GC_Guild_Disband_Rspd)
};

// Replaces the guild's leader, who hasn't played for a long time.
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

// A member's request for cards of a hero.
struct GuildDonateData {
    int requestId = 0;
    int requestTime = 0;  // seconds since the request
    std::string requesterUserId;
    std::string requesterNickName;
    int requesterHead = 0;
    int requestItemId = 0;     // the hero
    int requestItemCount = 0;  // cards that the member asked for
    int donateItemCount = 0;   // cards that the member has got
    int activePassport = 0;    // 1: this player has the season pass
    int requesterHeadFrame = 0;
    FIELDS(GuildDonateData, requestId, requestTime, requesterUserId, requesterNickName, requesterHead, requestItemId,
           requestItemCount, donateItemCount, activePassport, requesterHeadFrame)
};

// A reward for cards that the player has given in a week.
struct DonationActivityConfigItem {
    int donationId = 0;
    int score = 0;  // points that the player needs
    std::string iconAtlas;
    std::vector<OneItem> itemList;
    FIELDS(DonationActivityConfigItem, donationId, score, iconAtlas, itemList)
};

struct DonationActivityConfig {
    std::vector<DonationActivityConfigItem> configList;
    FIELDS(DonationActivityConfig, configList)
};

struct DonationActivityData {
    int resetTime = 0;    // seconds until the week ends
    int score = 0;        // the player's points in this week
    int rewardFlag1 = 0;  // state of the first reward: 0 not reached, 1 ready, 2 taken
    int rewardFlag2 = 0;
    int rewardFlag3 = 0;
    int rewardFlag4 = 0;
    FIELDS(DonationActivityData, resetTime, score, rewardFlag1, rewardFlag2, rewardFlag3, rewardFlag4)
};

struct CG_Guild_DonateList_Rqst : Request<11116, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Guild_DonateList_Rqst, none)
};

struct GC_Guild_DonateList_Rspd : Reply<11117> {
    std::vector<GuildDonateData> donateList;
    DonationActivityConfig donationConfig;  // the rewards
    DonationActivityData donationData;      // the player's points and rewards of this week
    FIELDS(GC_Guild_DonateList_Rspd, donateList, donationConfig, donationData)
};

struct CG_Guild_Donate_Rqst : Request<11118> {
    int requestId = 0;  // from GuildDonateData
    std::string requesterUserId;
    int requestItemId = 0;
    int donateItemCount = 0;  // always 1
    FIELDS(CG_Guild_Donate_Rqst, requestId, requesterUserId, requestItemId, donateItemCount)
};

struct GC_Guild_Donate_Rspd : Reply<11119> {
    FIELDS(GC_Guild_Donate_Rspd)
};

// Asks the guild for cards of a hero.
struct CG_Guild_DonateRequest_Rqst : Request<11120> {
    int requestItemId = 0;     // the hero
    int requestItemCount = 0;  // always 5
    FIELDS(CG_Guild_DonateRequest_Rqst, requestItemId, requestItemCount)
};

struct GC_Guild_DonateRequest_Rspd : Reply<11121> {
    int donateRequestCd = 0;  // seconds until the player can ask again
    FIELDS(GC_Guild_DonateRequest_Rspd, donateRequestCd)
};

struct CG_Guild_DonationActivityReward_Rqst : Request<11132> {
    int donationId = 0;  // the reward to take
    FIELDS(CG_Guild_DonationActivityReward_Rqst, donationId)
};

struct GC_Guild_DonationActivityReward_Rspd : Reply<11133> {
    DonationActivityData donationData;
    FIELDS(GC_Guild_DonationActivityReward_Rspd, donationData)
};

enum class E_GuildShopType { Mystery = 1, Guild };

struct GuildShopItem {
    int id = 0;  // row of guild_shop.csv on the server
    int itemId = 0;
    int count = 0;         // amount for one purchase
    int currencyType = 0;  // item id of the currency, such as 18 for guild coins
    int currencyValue = 0;
    int buyCount = 0;       // purchases in this day or month, see buyType
    int buyCountLimit = 0;  // the most such purchases
    int buyType = 0;        // what buyCountLimit is for: 1 a day, 2 a month, 0 no limit
    int frame = 0;          // colour of the item's frame
    FIELDS(GuildShopItem, id, itemId, count, currencyType, currencyValue, buyCount, buyCountLimit, buyType, frame)
};

struct CG_Guild_ShopList_Rqst : Request<11142, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Guild_ShopList_Rqst, none)
};

// The mystery shop sells other items each day, the guild shop always the same.
struct GC_Guild_ShopList_Rspd : Reply<11143> {
    int mysteryShopRefreshTime = 0;  // seconds until other items are on sale
    int guildShopRefreshTime = 0;    // seconds until the limits for purchases start again
    std::vector<GuildShopItem> mysteryShopList;
    std::vector<GuildShopItem> guildShopList;
    FIELDS(GC_Guild_ShopList_Rspd, mysteryShopRefreshTime, guildShopRefreshTime, mysteryShopList, guildShopList)
};

struct CG_Guild_ShopBuy_Rqst : Request<11144, Repeated::Counted> {
    E_GuildShopType shopType{};
    int id = 0;
    FIELDS(CG_Guild_ShopBuy_Rqst, shopType, id)
};

struct GC_Guild_ShopBuy_Rspd : Reply<11145> {
    E_GuildShopType shopType{};
    int id = 0;
    int chestId = 0;  // the opened chest; 0: none
    std::vector<OneItem> itemList;
    FIELDS(GC_Guild_ShopBuy_Rspd, shopType, id, chestId, itemList)
};

// The gold mine ("base") that each member of a guild has.
struct BaseGold {
    int opening = 0;
    int level = 0;
    int currentGold = 0;            // gold that the player can collect
    int fullSec = 0;                // seconds until the mine is full
    int output = 0;                 // gold per hour
    std::string outputDetail;       // sources of the output, such as "8_20,4_3": see ECoinSource
    int outputNext = 0;             // output on the next level
    int outputLimit = 0;            // gold that the mine can hold
    std::string outputLimitDetail;  // as outputDetail, for outputLimit
    int outputLimitNext = 0;        // outputLimit on the next level
    FIELDS(BaseGold, opening, level, currentGold, fullSec, output, outputDetail, outputNext, outputLimit,
           outputLimitDetail, outputLimitNext)
};

// In the names of these messages, "Base" means the gold mine, not a player's base in a fight.
struct CG_Base_Data_Rqst : Request<10800, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Base_Data_Rqst, none)
};

struct BaseShopItem {
    int shopId = 0;
    int itemId = 0;
    int count = 0;
    int currencyType = 0;
    int currencyValue = 0;
    std::string currencySymbol;
    int buyCount = 0;
    int buyCountLimit = 0;
    int buyStatus = 0;   // 1: the player waits for the item, see rewardTime
    int rewardTime = 0;  // seconds until the player can take the item
    FIELDS(BaseShopItem, shopId, itemId, count, currencyType, currencyValue, currencySymbol, buyCount, buyCountLimit,
           buyStatus, rewardTime)
};

// Unused: the server has no such shop.
struct BaseShop {
    int opening = 0;
    int refreshTime = 0;
    int refreshCount = 0;
    int refreshNeedGem = 0;
    std::vector<BaseShopItem> itemList;
    FIELDS(BaseShop, opening, refreshTime, refreshCount, refreshNeedGem, itemList)
};

struct GC_Base_Data_Rspd : Reply<10801> {
    BaseShop baseShop;
    BaseGold baseGold;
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
    int useGem = 0;  // unused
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
    int shopId = 0;
    FIELDS(CG_Base_ShopBuy_Rqst, shopId)
};

struct GC_Base_ShopBuy_Rspd : Reply<10805> {
    int shopId = 0;
    FIELDS(GC_Base_ShopBuy_Rspd, shopId)
};

struct CG_Base_ShopReward_Rqst : Request<10806> {
    int shopId = 0;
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

// A camp or the castle in a team battle. Guilds fight for four camps first, then for the castle.
struct GuildTeamBattleLevel {
    EGuildTeamBattleLevelState state = EGuildTeamBattleLevelState::Locked;
    int percent = 0;                // how much of the camp the guild has taken
    int isFinal = 0;                // 1: the castle
    int damage = 0;                 // the castle: highest damage by a member
    int combat = 0;                 // power of all defenders together; a team for a camp needs at least this power
    int superiorHeroId = 0;         // this hero fights better here; 0: none
    std::vector<OneHero> heroList;  // the defenders
    FIELDS(GuildTeamBattleLevel, state, percent, isFinal, damage, combat, superiorHeroId, heroList)
};

// How often a hero can still fight in this team battle.
struct GuildTeamBattleHero {
    int heroId = 0;
    int fightCount = 0;  // fights left
    int fightCountLimit = 0;
    FIELDS(GuildTeamBattleHero, heroId, fightCount, fightCountLimit)
};

struct GuildTeamBattleGuildRankItem {
    std::string guildId;
    std::string guildName;
    std::string guildBadge;
    int memberListSize = 0;
    int score = 0;
    FIELDS(GuildTeamBattleGuildRankItem, guildId, guildName, guildBadge, memberListSize, score)
};

struct GuildTeamBattlePersonRankItem {
    std::string userId;
    std::string nickName;
    int head = 0;
    int headFrame = 0;
    int rank = 0;  // rank by cups, not the place in this list
    int level = 0;
    int cup = 0;
    std::string guildName;
    std::string guildBadge;
    EGuildJob memberJob = EGuildJob::Common;
    int activePassport = 0;  // 1: this player has the season pass
    int score = 0;           // percent that the player has taken, at all camps together
    int isJoin = 0;          // 1: takes part in this battle
    FIELDS(GuildTeamBattlePersonRankItem, userId, nickName, head, headFrame, rank, level, cup, guildName, guildBadge,
           memberJob, activePassport, score, isJoin)
};

struct GuildTeamBattleReward {
    int rewardIndex = 0;      // from 1
    int rewardCondition = 0;  // percent that the player or the guild must have taken, at all camps together
    EGuildTeamBattleRewardState rewardState = EGuildTeamBattleRewardState::Doing;
    std::vector<OneItem> itemList;
    FIELDS(GuildTeamBattleReward, rewardIndex, rewardCondition, rewardState, itemList)
};

struct CG_Guild_TeamBattleData_Rqst : Request<11150, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Guild_TeamBattleData_Rqst, none)
};

struct GC_Guild_TeamBattleData_Rspd : Reply<11151> {
    int guildBattleId = 0;          // id of the guild's battle
    int guildBattleDifficulty = 0;  // 1 to 3
    int selfBattleId = 0;           // id of the battle that the player has joined, perhaps for another guild; 0: none
    EGuildTeamBattleState currentState = EGuildTeamBattleState::Fighting;
    int nextOpenTime = 0;             // seconds until the next battle
    int rewardTime = 0;               // seconds until the fights of this battle end
    int finalChallengeTicket = 0;     // fights for the castle that the player has left
    int personPercent = 0;            // percent that the player has taken, at all camps together
    GuildTeamBattleLevel level1;      // the green camp
    GuildTeamBattleLevel level2;      // the red camp
    GuildTeamBattleLevel level3;      // the blue camp
    GuildTeamBattleLevel level4;      // the yellow camp
    GuildTeamBattleLevel levelFinal;  // the castle
    int isJoin = 0;                   // 1: the player can fight now
    FIELDS(GC_Guild_TeamBattleData_Rspd, guildBattleId, guildBattleDifficulty, selfBattleId, currentState, nextOpenTime,
           rewardTime, finalChallengeTicket, personPercent, level1, level2, level3, level4, levelFinal, isJoin)
};

struct CG_Guild_TeamBattleJoin_Rqst : Request<11152, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Guild_TeamBattleJoin_Rqst, none)
};

struct GC_Guild_TeamBattleJoin_Rspd : Reply<11153> {
    FIELDS(GC_Guild_TeamBattleJoin_Rspd)
};

struct CG_Guild_TeamBattleRewardList_Rqst : Request<11154, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Guild_TeamBattleRewardList_Rqst, none)
};

struct GC_Guild_TeamBattleRewardList_Rspd : Reply<11155> {
    std::vector<GuildTeamBattleReward> personRewardList;
    std::vector<GuildTeamBattleReward> guildRewardList;
    FIELDS(GC_Guild_TeamBattleRewardList_Rspd, personRewardList, guildRewardList)
};

struct CG_Guild_TeamBattleRewardClaimed_Rqst : Request<11156> {
    int personOrGuild = 0;  // always 1: the rewards of the guild arrive by mail
    int rewardIndex = 0;
    FIELDS(CG_Guild_TeamBattleRewardClaimed_Rqst, personOrGuild, rewardIndex)
};

struct GC_Guild_TeamBattleRewardClaimed_Rspd : Reply<11157> {
    int chestId = 0;  // unused
    std::vector<OneItem> rewardList;
    FIELDS(GC_Guild_TeamBattleRewardClaimed_Rspd, chestId, rewardList)
};

struct CG_Guild_TeamBattleGuildRank_Rqst : Request<11158, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Guild_TeamBattleGuildRank_Rqst, none)
};

struct GC_Guild_TeamBattleGuildRank_Rspd : Reply<11159> {
    std::vector<GuildTeamBattleGuildRankItem> rankList;  // the best guild first
    int selfGuildRank = 0;
    std::string selfGuildName;
    std::string selfGuildBadge;
    int selfGuildMemberListSize = 0;
    int selfGuildScore = 0;
    std::vector<OneItem> rewardList;  // rewards of the best guilds
    FIELDS(GC_Guild_TeamBattleGuildRank_Rspd, rankList, selfGuildRank, selfGuildName, selfGuildBadge,
           selfGuildMemberListSize, selfGuildScore, rewardList)
};

struct CG_Guild_TeamBattlePersonRank_Rqst : Request<11160, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Guild_TeamBattlePersonRank_Rqst, none)
};

struct GC_Guild_TeamBattlePersonRank_Rspd : Reply<11161> {
    std::vector<GuildTeamBattlePersonRankItem> rankList;  // all members of the guild, the best first
    int selfRank = 0;
    GuildTeamBattlePersonRankItem selfInfo;
    FIELDS(GC_Guild_TeamBattlePersonRank_Rspd, rankList, selfRank, selfInfo)
};

struct CG_Guild_TeamBattleHeroList_Rqst : Request<11162, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Guild_TeamBattleHeroList_Rqst, none)
};

struct GC_Guild_TeamBattleHeroList_Rspd : Reply<11163> {
    std::vector<GuildTeamBattleHero> heroList;
    FIELDS(GC_Guild_TeamBattleHeroList_Rspd, heroList)
};
