#pragma once

#include "common/enums.h"
#include "common/round/records.h"
#include "common/wire/message.h"

// Error codes of match and fight. 100 would log a player out of his fight.
enum class EFightError {
    No = 101,          // not possible now; a client that fights goes on asking for news
    Reload = 102,      // the client loads the whole board again
    NobodyCame = 103,  // the rival never took his seat: the fight doesn't count, and the client looks for another one
};

struct CG_Match_Register_Rqst : Request<10200> {
    int level = 0;                             // never set by the client
    int rank = 0;                              // never set (0)
    EMatchType matchType = EMatchType::Fight;  // the kind of fight sought
    int challengeType = 0;                     // never set (0)
    int challengeWinCount = 0;                 // never set (0)
    int cup = 0;                               // never set (0)
    int cupDiffHigherCount = 0;                // never set (0)
    int cupDiffLowerCount = 0;                 // never set (0)
    int winCount = 0;                          // never set (0)
    int maxRank = 0;                           // never set (0)
    int heroId = 0;                            // the trial hero's id (match type 10), else 0
    int params1 = 0;                           // guild team battle: spot type number + 1, final spot 5
    std::string params2;                       // guild team battle spot: hero ids joined by "_"
    int params3 = 0;                           // never set (0)
    int params4 = 0;                           // never set (0)
    FIELDS(CG_Match_Register_Rqst, level, rank, matchType, challengeType, challengeWinCount, cup, cupDiffHigherCount,
           cupDiffLowerCount, winCount, maxRank, heroId, params1, params2, params3, params4)
};

struct GC_Match_Register_Rspd : Reply<10201> {
    std::string matchKey;  // key of this matchmaking
    int matchTime = 0;     // seconds the matching window counts down
    FIELDS(GC_Match_Register_Rspd, matchKey, matchTime)
};

struct CG_Match_Result_Rqst : Request<10202> {
    std::string matchKey;  // key from the register reply or the friend event
    int friendFight = 0;   // never set by the client
    FIELDS(CG_Match_Result_Rqst, matchKey, friendFight)
};

struct OneHero {
    int heroId = 0;
    int level = 0;
    int combat = 0;  // the hero's combat power
    FIELDS(OneHero, heroId, level, combat)
};

struct GC_Match_Result_Rspd : Reply<10203> {
    int matchResult = 0;                       // 1 = matchmaking has ended; else still searching
    std::string matchUserId;                   // user id of the opponent; empty = none found
    std::string roomKey;                       // key of the fight's room
    std::string matchUserNickName;             // opponent's name for the versus view
    int matchUserHead = 0;                     // item id of the opponent's avatar
    int matchUserCup = 0;                      // the opponent's cups
    std::string matchUserGuildName;            // the opponent's guild name
    std::string matchUserGuildBadge;           // the opponent's guild badge
    std::vector<OneHero> matchUserHeroList;    // the opponent's heroes, one per colour
    int matchUserHeadFrame = 0;                // item id of the opponent's avatar frame
    std::vector<OneHero> selfHeroList;         // the player's own heroes for this fight
    EMatchType matchType = EMatchType::Fight;  // of the fight that was found
    FIELDS(GC_Match_Result_Rspd, matchResult, matchUserId, roomKey, matchUserNickName, matchUserHead, matchUserCup,
           matchUserGuildName, matchUserGuildBadge, matchUserHeroList, matchUserHeadFrame, selfHeroList, matchType)
};

struct CG_Match_Cancel_Rqst : Request<10204> {
    std::string matchKey;  // the key of the matchmaking to end
    FIELDS(CG_Match_Cancel_Rqst, matchKey)
};

struct GC_Match_Cancel_Rspd : Reply<10205> {
    FIELDS(GC_Match_Cancel_Rspd)
};

struct CG_Fight_Data_Rqst : Request<10300> {
    std::string roomKey;  // the fight's room key
    FIELDS(CG_Fight_Data_Rqst, roomKey)
};

struct FightUser {
    std::string userId;
    std::string nickName;           // the name shown on the battle screen
    int head = 0;                   // the avatar's item id
    int hp = 0;                     // the base's hit points at the time of the reply
    int maxHp = 0;                  // the base's maximum hit points
    int activePassport = 0;         // 1 when the player's season pass is active
    std::vector<OneHero> heroList;  // the fighter's heroes in this fight, one per colour
    int headFrame = 0;              // the avatar frame's item id
    FIELDS(FightUser, userId, nickName, head, hp, maxHp, activePassport, heroList, headFrame)
};

struct ChooseHero {
    int heroId1 = 0;      // hero id of the first candidate
    int heroId2 = 0;      // hero id of the second candidate
    std::string userId;   // user id of the player who picks for this colour
    int choseHeroId = 0;  // hero id of the candidate picked, 0 = none
    FIELDS(ChooseHero, heroId1, heroId2, userId, choseHeroId)
};

struct ChooseHeroData {
    int isChoosing = 0;        // 1 or more while the draft runs, 0 = over
    int chooseRemainTime = 0;  // seconds left in the draft
    int remainTimeLimit = 0;   // the draft's full time in seconds
    ChooseHero heroColour1;    // the green slot (colour 1)
    ChooseHero heroColour2;    // the red slot (colour 2)
    ChooseHero heroColour3;    // the blue slot (colour 3)
    ChooseHero heroColour4;    // the yellow slot (colour 4)
    FIELDS(ChooseHeroData, isChoosing, chooseRemainTime, remainTimeLimit, heroColour1, heroColour2, heroColour3,
           heroColour4)
};

struct GC_Fight_Data_Rspd : Reply<10301> {
    RoundData roundData;
    std::vector<FightUser> userList;  // the two fighters, in either order
    std::vector<FightSlot> slotList;  // the board cells, each placed by its xy
    int isGuide = 0;                  // 1 for a scripted tutorial fight
    int isTraining = 0;               // 1 for a training fight
    int isChallenge = 0;              // 1 for a challenge fight
    EMatchType matchType = EMatchType::Fight;
    ChooseHeroData chooseHeroData;  // the hero-draft state; used when matchType is 5
    int friendFight = 0;            // 1 for a friendly battle with a friend
    FIELDS(GC_Fight_Data_Rspd, roundData, userList, slotList, isGuide, isTraining, isChallenge, matchType,
           chooseHeroData, friendFight)
};

struct CG_Fight_Refresh_Rqst : Request<10302> {
    std::string roomKey;  // the fight's room key
    int roundId = 0;      // round number of the round record that the client holds
    ERoundState roundState = ERoundState::RoundPrepare;
    int roundEventId = 0;  // id of the last round event that the client holds
    int chatId = 0;        // chatId of the last accepted refresh reply
    FIELDS(CG_Fight_Refresh_Rqst, roomKey, roundId, roundState, roundEventId, chatId)
};

struct GC_Fight_Refresh_Rspd : Reply<10303> {
    int roundId = 0;                         // the current round number
    RoundData roundData;                     // the server's current round record
    std::vector<RoundEvent> roundEventList;  // round events not played yet, in play order
    int chatId = 0;                          // id of the newest chat message of the fight
    std::string chatUserId;                  // user id of the player who sent that chat message
    int emoji = 0;                           // below 1000 an emote number, else a phrase id
    FIELDS(GC_Fight_Refresh_Rspd, roundId, roundData, roundEventList, chatId, chatUserId, emoji)
};

struct CG_Fight_RoundEnd_Rqst : Request<10304> {
    std::string roomKey;  // the fight's room key
    FIELDS(CG_Fight_RoundEnd_Rqst, roomKey)
};

struct GC_Fight_RoundEnd_Rspd : Reply<10305> {
    FIELDS(GC_Fight_RoundEnd_Rspd)
};

struct CG_Fight_RoundMove_Rqst : Request<10306> {
    std::string roomKey;   // the fight's room key
    std::string moveList;  // the drawn line, cells "x_y" joined by ","
    int roundId = 0;       // the number of the round in which the move is made
    FIELDS(CG_Fight_RoundMove_Rqst, roomKey, moveList, roundId)
};

struct GC_Fight_RoundMove_Rspd : Reply<10307> {
    RoundData roundData;                     // the server's round record after the move
    std::vector<RoundEvent> roundEventList;  // the events that the move caused
    FIELDS(GC_Fight_RoundMove_Rspd, roundData, roundEventList)
};

struct CG_Fight_Result_Rqst : Request<10308> {
    std::string roomKey;  // the fight's room key
    FIELDS(CG_Fight_Result_Rqst, roomKey)
};

struct FightUserInfo {
    int selfMaxHp = 0;
    int targetMaxHp = 0;
    int selfCup = 0;
    int targetCup = 0;
    int heroTrialId = 0;  // hero-trial fight: the hero on trial
    int heroTrialLv = 0;  // hero-trial fight: the trial level now reached
    int guildBattle = 0;
    FIELDS(FightUserInfo, selfMaxHp, targetMaxHp, selfCup, targetCup, heroTrialId, heroTrialLv, guildBattle)
};

// What can be saved or doubled after a fight.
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
    int gem = 0;          // the gem price of a gem offer (types 2, 4 and 7)
    int gotChestKey = 0;  // chest keys won in this fight
    FIELDS(CupRankProtectInfo, cupRankProtectType, gem, gotChestKey)
};

// Where a part of a reward came from.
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
    int multiple = 0;  // the reward multiple
    int isWin = 0;     // 1 when the player won
    int isReward = 0;
    int cup = 0;           // the cups won (positive) or lost (zero or negative)
    int coin = 0;          // the gold won
    int spriteGreen = 0;   // runes of colour green won
    int spriteRed = 0;     // runes of colour red won
    int spriteBlue = 0;    // runes of colour blue won
    int spriteYellow = 0;  // runes of colour yellow won
    int chestId = 0;       // item id of the chest won, 0 for none
    int useSkillCount = 0;
    int winHp = 0;
    int winCount = 0;  // the player's current win streak
    std::vector<int> heroList;
    std::string coinDetail;             // gold's breakdown: "source_amount" entries joined by ","
    FightUserInfo fightUserInfo;        // side data of the fight
    CupRankProtectInfo cupRankProtect;  // the offer that follows the fight
    int roomType = 0;
    std::string spriteDetail;  // breakdowns green, red, blue, yellow, joined by "|"
    int chestCountLimit = 0;   // above 0 = chest limit reached
    int spriteCountLimit = 0;  // not 0 = rune limit reached
    int friendFight = 0;       // 1 for a friendly battle
    int fightCount = 0;        // reported to analytics after a won fight
    FIELDS(GC_Fight_Result_Rspd, fightId, multiple, isWin, isReward, cup, coin, spriteGreen, spriteRed, spriteBlue,
           spriteYellow, chestId, useSkillCount, winHp, winCount, heroList, coinDetail, fightUserInfo, cupRankProtect,
           roomType, spriteDetail, chestCountLimit, spriteCountLimit, friendFight, fightCount)
};

struct CG_Fight_GmCmd_Rqst : Request<10312> {
    int errorCode = 0;    // own field despite the header name; not used
    int timestamp = 0;    // own field despite the header name; not used
    std::string message;  // own field despite the header name; not used
    std::string cmd;      // the command text
    FIELDS(CG_Fight_GmCmd_Rqst, errorCode, timestamp, message, cmd)
};

struct CG_Fight_Query_Rqst : Request<10313> {
    std::string roomKey;  // the stored room key of the fight that was left
    FIELDS(CG_Fight_Query_Rqst, roomKey)
};

struct GC_Fight_Query_Rspd : Reply<10314> {
    int isFighting = 0;  // 1 = the fight is still running
    FIELDS(GC_Fight_Query_Rspd, isFighting)
};

struct GC_Fight_Guide_Rspd : Reply<10315> {
    std::string moveList;  // scripted tutorial line, cells "x_y" joined by ","
    FIELDS(GC_Fight_Guide_Rspd, moveList)
};

struct CG_Fight_Close_Rqst : Request<10316> {
    std::string roomKey;  // the fight's room key
    FIELDS(CG_Fight_Close_Rqst, roomKey)
};

struct GC_Fight_Close_Rspd : Reply<10317> {
    FIELDS(GC_Fight_Close_Rspd)
};

struct CG_Fight_Protect_Rqst : Request<10318> {
    ECupRankProtectType cupRankProtectType = ECupRankProtectType::None;  // the offer taken, one for gems
    FIELDS(CG_Fight_Protect_Rqst, cupRankProtectType)
};

struct GC_Fight_Protect_Rspd : Reply<10319> {
    ECupRankProtectType cupRankProtectType = ECupRankProtectType::None;  // the offer granted
    FIELDS(GC_Fight_Protect_Rspd, cupRankProtectType)
};

struct CG_Fight_GiveUp_Rqst : Request<10320> {
    std::string roomKey;  // the fight's room key
    FIELDS(CG_Fight_GiveUp_Rqst, roomKey)
};

struct GC_Fight_GiveUp_Rspd : Reply<10321> {
    FIELDS(GC_Fight_GiveUp_Rspd)
};

struct CG_Fight_Chat_Rqst : Request<10322> {
    std::string roomKey;  // the fight's room key
    int emoji = 0;        // below 1000 an emote number, else a phrase id
    FIELDS(CG_Fight_Chat_Rqst, roomKey, emoji)
};

struct GC_Fight_Chat_Rspd : Reply<10323> {
    int emoji = 0;  // below 1000 an emote number, else a phrase id
    FIELDS(GC_Fight_Chat_Rspd, emoji)
};

struct CG_Fight_RewardCount_Rqst : Request<10324> {
    int none = 0;
    FIELDS(CG_Fight_RewardCount_Rqst, none)
};

struct GC_Fight_RewardCount_Rspd : Reply<10325> {
    int fightRewardCount = 0;       // fights that have given a reward so far
    int fightRewardCountLimit = 0;  // the most fights that can give a reward
    int fightRewardRemainTime = 0;  // seconds left on the reward count's timer
    FIELDS(GC_Fight_RewardCount_Rspd, fightRewardCount, fightRewardCountLimit, fightRewardRemainTime)
};

struct CG_Fight_ChestKey_Rqst : Request<10326> {
    int none = 0;
    FIELDS(CG_Fight_ChestKey_Rqst, none)
};

struct GC_Fight_ChestKey_Rspd : Reply<10327> {
    int keyCount = 0;    // the player's chest keys
    int keyOpening = 0;  // 1 when chests can be unlocked with keys
    FIELDS(GC_Fight_ChestKey_Rspd, keyCount, keyOpening)
};

struct CG_Fight_ChooseHeroData_Rqst : Request<10328> {
    std::string roomKey;  // the fight's room key
    FIELDS(CG_Fight_ChooseHeroData_Rqst, roomKey)
};

struct GC_Fight_ChooseHeroData_Rspd : Reply<10329> {
    ChooseHeroData chooseHeroData;  // the current draft
    FIELDS(GC_Fight_ChooseHeroData_Rspd, chooseHeroData)
};

struct CG_Fight_ChooseHero_Rqst : Request<10330> {
    std::string roomKey;  // the fight's room key
    int colour = 0;       // colour of the slot, 1 to 4
    int heroId = 0;       // the candidate picked
    FIELDS(CG_Fight_ChooseHero_Rqst, roomKey, colour, heroId)
};

struct GC_Fight_ChooseHero_Rspd : Reply<10331> {
    ChooseHeroData chooseHeroData;  // the draft after the pick
    FIELDS(GC_Fight_ChooseHero_Rspd, chooseHeroData)
};
