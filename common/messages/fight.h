#pragma once

#include "common/enums.h"
#include "common/round/records.h"
#include "common/wire/message.h"

// Error codes of searches and fights. Don't use 100 for them: that is LoggedInElsewhere, and the client would log out.
enum class EFightError {
    No = 101,          // the request isn't possible now
    Reload = 102,      // the client must load the whole board again
    NobodyCame = 103,  // the rival never joined: the fight doesn't count, and the client searches for another rival
};

// Starts the search for a rival. The client sets only matchType, heroId, params1 and params2.
struct CG_Match_Register_Rqst : Request<10200, Repeated::Ignored> {
    int level = 0;
    int rank = 0;
    EMatchType matchType = EMatchType::Fight;
    int challengeType = 0;
    int challengeWinCount = 0;
    int cup = 0;
    int cupDiffHigherCount = 0;
    int cupDiffLowerCount = 0;
    int winCount = 0;
    int maxRank = 0;
    int heroId = 0;       // the hero on trial, or 0 for other kinds of fights
    int params1 = 0;      // in a guild's team battle: 1 to 4 for a camp, 5 for the castle
    std::string params2;  // in a guild's team battle: ids of the chosen heroes, such as "20002_20003_20001_20016"
    int params3 = 0;
    int params4 = 0;
    FIELDS(CG_Match_Register_Rqst, level, rank, matchType, challengeType, challengeWinCount, cup, cupDiffHigherCount,
           cupDiffLowerCount, winCount, maxRank, heroId, params1, params2, params3, params4)
};

struct GC_Match_Register_Rspd : Reply<10201> {
    std::string matchKey;  // identifies the search
    int matchTime = 0;     // seconds that the search window counts down
    FIELDS(GC_Match_Register_Rspd, matchKey, matchTime)
};

// Asks whether a rival was found, not for the result of a fight. The client repeats this every second.
struct CG_Match_Result_Rqst : Request<10202, Repeated::Ignored> {
    std::string matchKey;  // from GC_Match_Register_Rspd, or from an accepted invitation of a friend
    int friendFight = 0;   // unused
    FIELDS(CG_Match_Result_Rqst, matchKey, friendFight)
};

struct OneHero {
    int heroId = 0;
    int level = 0;
    int combat = 0;  // power: hit points that the hero gets for each piece of a line
    FIELDS(OneHero, heroId, level, combat)
};

// The rival that was found, not the result of a fight.
struct GC_Match_Result_Rspd : Reply<10203> {
    int matchResult = 0;      // 1: the search is over; 0: it goes on
    std::string matchUserId;  // the rival's id; empty: nobody was found
    std::string roomKey;      // identifies the fight in all requests about it
    std::string matchUserNickName;
    int matchUserHead = 0;  // item id of the rival's avatar
    int matchUserCup = 0;
    std::string matchUserGuildName;
    std::string matchUserGuildBadge;
    std::vector<OneHero> matchUserHeroList;  // one hero of each colour
    int matchUserHeadFrame = 0;              // item id of the rival's avatar frame
    std::vector<OneHero> selfHeroList;       // the player's own heroes in this fight; some kinds of fights change them
    EMatchType matchType = EMatchType::Fight;
    FIELDS(GC_Match_Result_Rspd, matchResult, matchUserId, roomKey, matchUserNickName, matchUserHead, matchUserCup,
           matchUserGuildName, matchUserGuildBadge, matchUserHeroList, matchUserHeadFrame, selfHeroList, matchType)
};

// Stops the search for a rival, not a fight.
struct CG_Match_Cancel_Rqst : Request<10204, Repeated::Ignored> {
    std::string matchKey;
    FIELDS(CG_Match_Cancel_Rqst, matchKey)
};

struct GC_Match_Cancel_Rspd : Reply<10205> {
    FIELDS(GC_Match_Cancel_Rspd)
};

// Requests the whole board: at the beginning of a fight, or after the client has missed events.
struct CG_Fight_Data_Rqst : Request<10300, Repeated::Ignored> {
    std::string roomKey;
    FIELDS(CG_Fight_Data_Rqst, roomKey)
};

struct FightUser {
    std::string userId;
    std::string nickName;
    int head = 0;                   // item id of the avatar
    int hp = 0;                     // hit points of the player's base
    int maxHp = 0;                  // hp at the beginning of the fight
    int activePassport = 0;         // 1: the player has the season pass
    std::vector<OneHero> heroList;  // one hero of each colour
    int headFrame = 0;              // item id of the avatar frame
    FIELDS(FightUser, userId, nickName, head, hp, maxHp, activePassport, heroList, headFrame)
};

// The two heroes of one colour in a draft. One player chooses a hero, and the other player gets the remaining one.
struct ChooseHero {
    int heroId1 = 0;
    int heroId2 = 0;
    std::string userId;   // the player who chooses
    int choseHeroId = 0;  // 0: not chosen yet
    FIELDS(ChooseHero, heroId1, heroId2, userId, choseHeroId)
};

// The draft before some fights.
struct ChooseHeroData {
    int isChoosing = 0;        // 1: the draft is running
    int chooseRemainTime = 0;  // seconds left
    int remainTimeLimit = 0;   // seconds that the draft lasts
    ChooseHero heroColour1;    // green
    ChooseHero heroColour2;    // red
    ChooseHero heroColour3;    // blue
    ChooseHero heroColour4;    // yellow
    FIELDS(ChooseHeroData, isChoosing, chooseRemainTime, remainTimeLimit, heroColour1, heroColour2, heroColour3,
           heroColour4)
};

struct GC_Fight_Data_Rspd : Reply<10301> {
    RoundData roundData;
    std::vector<FightUser> userList;  // both players, in any order
    std::vector<FightSlot> slotList;  // all cells, as the requesting player sees the board
    int isGuide = 0;                  // 1: a fight of the tutorial
    int isTraining = 0;
    int isChallenge = 0;  // 1: the client shows the result in the challenge's window
    EMatchType matchType = EMatchType::Fight;
    ChooseHeroData chooseHeroData;  // only for matchType ChooseHero
    int friendFight = 0;            // 1: a friendly fight, without rewards or losses
    FIELDS(GC_Fight_Data_Rspd, roundData, userList, slotList, isGuide, isTraining, isChallenge, matchType,
           chooseHeroData, friendFight)
};

// Requests new events. The client repeats it during a fight.
struct CG_Fight_Refresh_Rqst : Request<10302, Repeated::Ignored> {
    std::string roomKey;
    int roundId = 0;  // the last turn that the client knows
    ERoundState roundState = ERoundState::RoundPrepare;
    int roundEventId = 0;  // RoundData::roundEventId of the last events that the client has played
    int chatId = 0;        // chatId of the last emote that the client has shown
    FIELDS(CG_Fight_Refresh_Rqst, roomKey, roundId, roundState, roundEventId, chatId)
};

struct GC_Fight_Refresh_Rspd : Reply<10303> {
    int roundId = 0;  // the current turn
    RoundData roundData;
    std::vector<RoundEvent> roundEventList;  // events that the client doesn't know yet, in order
    int chatId = 0;                          // grows with each emote
    std::string chatUserId;                  // the player who sent a new emote; empty: there is none
    int emoji = 0;                           // the emote's number; from 1000 on the id of a text in phrase_mobile.csv
    FIELDS(GC_Fight_Refresh_Rspd, roundId, roundData, roundEventList, chatId, chatUserId, emoji)
};

// Reports that the client has played all events of a turn. The next turn begins when both clients are ready, or after
// some seconds.
struct CG_Fight_RoundEnd_Rqst : Request<10304, Repeated::Ignored> {
    std::string roomKey;
    FIELDS(CG_Fight_RoundEnd_Rqst, roomKey)
};

struct GC_Fight_RoundEnd_Rspd : Reply<10305> {
    FIELDS(GC_Fight_RoundEnd_Rspd)
};

// The player's move: a line drawn through neighbouring pieces.
struct CG_Fight_RoundMove_Rqst : Request<10306> {
    std::string roomKey;
    std::string moveList;  // cells of the line in order, such as "0_0,1_1,2_1"
    int roundId = 0;       // the turn for which the line is meant
    FIELDS(CG_Fight_RoundMove_Rqst, roomKey, moveList, roundId)
};

struct GC_Fight_RoundMove_Rspd : Reply<10307> {
    RoundData roundData;
    std::vector<RoundEvent> roundEventList;  // the events that the line causes
    FIELDS(GC_Fight_RoundMove_Rspd, roundData, roundEventList)
};

struct CG_Fight_Result_Rqst : Request<10308, Repeated::Ignored> {
    std::string roomKey;
    FIELDS(CG_Fight_Result_Rqst, roomKey)
};

// More about a fight. After a hero's trial, heroTrialId and heroTrialLv are the hero and the number of trials passed.
// The client ignores the other fields.
struct FightUserInfo {
    int selfMaxHp = 0;
    int targetMaxHp = 0;
    int selfCup = 0;
    int targetCup = 0;
    int heroTrialId = 0;
    int heroTrialLv = 0;
    int guildBattle = 0;
    FIELDS(FightUserInfo, selfMaxHp, targetMaxHp, selfCup, targetCup, heroTrialId, heroTrialLv, guildBattle)
};

// What a player can get after a fight by watching an advert or paying gems: the lost cups or the lost rank, or the
// contents of a chest for which there is no free slot.
enum class ECupRankProtectType {
    None,
    AdCupProtect,
    GemCupProtect,
    AdRankProtect,
    GemRankProtect,
    AdOpenChest,
    AdReplaceChest,
    GemOpenChest
};

struct CupRankProtectInfo {
    ECupRankProtectType cupRankProtectType = ECupRankProtectType::None;
    int gem = 0;          // price in gems; 0 if the offer costs an advert
    int gotChestKey = 0;  // chest keys that the fight gave
    FIELDS(CupRankProtectInfo, cupRankProtectType, gem, gotChestKey)
};

// Where a part of a reward comes from, see GC_Fight_Result_Rspd::coinDetail.
enum class ECoinSource {
    FightWin = 1,
    Subscription = 2,
    Talent = 4,
    Base = 8,
    BaseLimit = 16,
    WinningStreak = 32,
    MachDamage = 64
};

struct GC_Fight_Result_Rspd : Reply<10309> {
    int fightId = 0;
    int multiple = 0;  // an advert multiplies the gold by this number
    int isWin = 0;
    int isReward = 0;           // unused
    int cup = 0;                // cups that the fight gave; negative: cups that it cost
    int coin = 0;               // gold that the fight gave
    int spriteGreen = 0;        // green runes
    int spriteRed = 0;          // red runes
    int spriteBlue = 0;         // blue runes
    int spriteYellow = 0;       // yellow runes
    int chestId = 0;            // the chest that the player won; 0: none
    int useSkillCount = 0;      // unused
    int winHp = 0;              // unused
    int winCount = 0;           // wins in a row
    std::vector<int> heroList;  // unused
    std::string coinDetail;     // sources of the gold: "1_20,4_3" is 20 for the win (FightWin) and 3 for a talent
    FightUserInfo fightUserInfo;
    CupRankProtectInfo cupRankProtect;  // an offer to the player after this fight
    int roomType = 0;                   // unused
    std::string spriteDetail;           // like coinDetail, for green, red, blue and yellow runes: "|1_4||"
    int chestCountLimit = 0;            // 1: the client shows that the chest limit is reached
    int spriteCountLimit = 0;           // 1: the player got fewer runes, because their store is full
    int friendFight = 0;                // 1: a friendly fight
    int fightCount = 0;                 // all fights of the player, for analytics
    FIELDS(GC_Fight_Result_Rspd, fightId, multiple, isWin, isReward, cup, coin, spriteGreen, spriteRed, spriteBlue,
           spriteYellow, chestId, useSkillCount, winHp, winCount, heroList, coinDetail, fightUserInfo, cupRankProtect,
           roomType, spriteDetail, chestCountLimit, spriteCountLimit, friendFight, fightCount)
};

// A debug command, such as "win". Only `cmd` is used.
struct CG_Fight_GmCmd_Rqst : Request<10312> {
    int errorCode = 0;
    int timestamp = 0;
    std::string message;
    std::string cmd;
    FIELDS(CG_Fight_GmCmd_Rqst, errorCode, timestamp, message, cmd)
};

// Asks whether the player can return to a fight after a restart of the game.
struct CG_Fight_Query_Rqst : Request<10313, Repeated::Ignored> {
    std::string roomKey;
    FIELDS(CG_Fight_Query_Rqst, roomKey)
};

struct GC_Fight_Query_Rspd : Reply<10314> {
    int isFighting = 0;  // 1: the fight is running, or the player hasn't seen its result yet
    FIELDS(GC_Fight_Query_Rspd, isFighting)
};

// The line that the tutorial asks the player to draw.
struct GC_Fight_Guide_Rspd : Reply<10315> {
    std::string moveList;  // cells of the line in order, such as "0_0,1_1,2_1"
    FIELDS(GC_Fight_Guide_Rspd, moveList)
};

// The player leaves a fight. This ends a training fight, but no other one.
struct CG_Fight_Close_Rqst : Request<10316, Repeated::Ignored> {
    std::string roomKey;
    FIELDS(CG_Fight_Close_Rqst, roomKey)
};

struct GC_Fight_Close_Rspd : Reply<10317> {
    FIELDS(GC_Fight_Close_Rspd)
};

// Pays gems to get back the cups or the rank that the fight has cost, or to open a chest that has no free slot.
struct CG_Fight_Protect_Rqst : Request<10318> {
    ECupRankProtectType cupRankProtectType = ECupRankProtectType::None;
    FIELDS(CG_Fight_Protect_Rqst, cupRankProtectType)
};

struct GC_Fight_Protect_Rspd : Reply<10319> {
    ECupRankProtectType cupRankProtectType = ECupRankProtectType::None;
    FIELDS(GC_Fight_Protect_Rspd, cupRankProtectType)
};

struct CG_Fight_GiveUp_Rqst : Request<10320> {
    std::string roomKey;
    FIELDS(CG_Fight_GiveUp_Rqst, roomKey)
};

struct GC_Fight_GiveUp_Rspd : Reply<10321> {
    FIELDS(GC_Fight_GiveUp_Rspd)
};

// Sends an emote or a fixed phrase.
struct CG_Fight_Chat_Rqst : Request<10322, Repeated::Counted> {
    std::string roomKey;
    int emoji = 0;  // as in GC_Fight_Refresh_Rspd
    FIELDS(CG_Fight_Chat_Rqst, roomKey, emoji)
};

struct GC_Fight_Chat_Rspd : Reply<10323> {
    int emoji = 0;
    FIELDS(GC_Fight_Chat_Rspd, emoji)
};

struct CG_Fight_RewardCount_Rqst : Request<10324, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Fight_RewardCount_Rqst, none)
};

// Today's wins that have given gold and runes. After fightRewardCountLimit wins, further ones give none.
struct GC_Fight_RewardCount_Rspd : Reply<10325> {
    int fightRewardCount = 0;  // wins so far
    int fightRewardCountLimit = 0;
    int fightRewardRemainTime = 0;  // seconds until the count starts again
    FIELDS(GC_Fight_RewardCount_Rspd, fightRewardCount, fightRewardCountLimit, fightRewardRemainTime)
};

// Collects the chest keys of the last fight.
struct CG_Fight_ChestKey_Rqst : Request<10326, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Fight_ChestKey_Rqst, none)
};

struct GC_Fight_ChestKey_Rspd : Reply<10327> {
    int keyCount = 0;    // all keys that the player has
    int keyOpening = 0;  // 1: keys can open chests
    FIELDS(GC_Fight_ChestKey_Rspd, keyCount, keyOpening)
};

struct CG_Fight_ChooseHeroData_Rqst : Request<10328, Repeated::Ignored> {
    std::string roomKey;
    FIELDS(CG_Fight_ChooseHeroData_Rqst, roomKey)
};

struct GC_Fight_ChooseHeroData_Rspd : Reply<10329> {
    ChooseHeroData chooseHeroData;
    FIELDS(GC_Fight_ChooseHeroData_Rspd, chooseHeroData)
};

struct CG_Fight_ChooseHero_Rqst : Request<10330> {
    std::string roomKey;
    int colour = 0;  // 1 green, 2 red, 3 blue, 4 yellow
    int heroId = 0;
    FIELDS(CG_Fight_ChooseHero_Rqst, roomKey, colour, heroId)
};

struct GC_Fight_ChooseHero_Rspd : Reply<10331> {
    ChooseHeroData chooseHeroData;
    FIELDS(GC_Fight_ChooseHero_Rspd, chooseHeroData)
};
