#pragma once

#include "common/messages/rewards.h"
#include "common/wire/message.h"

struct CG_User_ChangeName_Rqst : Request<10105> {
    std::string nickName;
    FIELDS(CG_User_ChangeName_Rqst, nickName)
};

struct GC_User_ChangeName_Rspd : Reply<10106> {
    std::string nickName;
    FIELDS(GC_User_ChangeName_Rspd, nickName)
};

// Changes the player's avatar ("head") and its frame.
struct CG_User_SetHead_Rqst : Request<10107> {
    int head = 0;       // 0: keep the present one
    int useCoin = 0;    // unused
    int headFrame = 0;  // 0: keep the present one
    FIELDS(CG_User_SetHead_Rqst, head, useCoin, headFrame)
};

struct GC_User_SetHead_Rspd : Reply<10108> {
    int head = 0;
    int headFrame = 0;
    FIELDS(GC_User_SetHead_Rspd, head, headFrame)
};

// Buys an avatar or a frame; the other field is 0.
struct CG_User_UnlockHead_Rqst : Request<10109> {
    int head = 0;
    int headFrame = 0;
    FIELDS(CG_User_UnlockHead_Rqst, head, headFrame)
};

struct GC_User_UnlockHead_Rspd : Reply<10110> {
    int head = 0;
    int headFrame = 0;
    FIELDS(GC_User_UnlockHead_Rspd, head, headFrame)
};

struct CG_Chest_Info_Rqst : Request<11200, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Chest_Info_Rqst, none)
};

// A slot for a chest that the player has won in a fight.
struct ChestListItem {
    int chestId = 0;   // 0: the slot is empty
    int cdTime = 0;    // seconds until the chest is unlocked; before unlocking begins, the seconds it will take
    int isUnlock = 0;  // 1: unlocking has begun
    int canAd = 0;     // 1: an advert can speed it up
    int speedUp = 0;   // 1: it was sped up
    int queuing = 0;   // 1: unlocking begins when no other chest is unlocking
    int costKey = 0;   // keys that open the chest immediately; 0: not possible
    FIELDS(ChestListItem, chestId, cdTime, isUnlock, canAd, speedUp, queuing, costKey)
};

struct GC_Chest_Info_Rspd : Reply<11201> {
    std::vector<ChestListItem> chestList;  // one entry for each slot
    int talentUnlockState = 0;
    int talentUnlockCd = 0;
    int rankUpSpeedRemainTime = 0;  // after a new rank, chests unlock faster for so many seconds
    int keyCount = 0;               // chest keys that the player has
    int keyOpening = 0;             // 1: keys can open chests
    FIELDS(GC_Chest_Info_Rspd, chestList, talentUnlockState, talentUnlockCd, rankUpSpeedRemainTime, keyCount,
           keyOpening)
};

struct CG_Chest_Unlock_Rqst : Request<11202> {
    int chestIdx = 0;  // slot, 0 to 3
    FIELDS(CG_Chest_Unlock_Rqst, chestIdx)
};

struct GC_Chest_Unlock_Rspd : Reply<11203> {
    std::vector<ChestListItem> chestList;
    FIELDS(GC_Chest_Unlock_Rspd, chestList)
};

struct CG_Chest_Open_Rqst : Request<11204> {
    int chestIdx = 0;   // slot, 0 to 3
    int useGem = 0;     // 1: pay gems if the chest isn't unlocked yet
    int useTalent = 0;  // unused
    FIELDS(CG_Chest_Open_Rqst, chestIdx, useGem, useTalent)
};

struct GC_Chest_Open_Rspd : Reply<11205> {
    int chestIdx = 0;
    int chestId = 0;
    std::vector<ChestListItem> chestList;  // all slots, without the opened chest
    std::vector<OneItem> itemList;
    FIELDS(GC_Chest_Open_Rspd, chestIdx, chestId, chestList, itemList)
};

// Contents of a chest that opens at once, without a slot, such as the chest of a new rank. The client shows them.
struct GC_Chest_RewardList_Rspd : Reply<11206> {
    int chestId = 0;
    std::vector<OneItem> itemList;
    FIELDS(GC_Chest_RewardList_Rspd, chestId, itemList)
};

// Chooses the chest that is unlocked next.
struct CG_Chest_Queue_Rqst : Request<11207> {
    int chestIdx = 0;  // slot, 0 to 3
    FIELDS(CG_Chest_Queue_Rqst, chestIdx)
};

struct GC_Chest_Queue_Rspd : Reply<11208> {
    int chestIdx = 0;
    std::vector<ChestListItem> chestList;
    FIELDS(GC_Chest_Queue_Rspd, chestIdx, chestList)
};

// Opens a chest immediately. This costs keys.
struct CG_Chest_KeyOpen_Rqst : Request<11209> {
    int chestIdx = 0;  // slot, 0 to 3
    FIELDS(CG_Chest_KeyOpen_Rqst, chestIdx)
};

struct GC_Chest_KeyOpen_Rspd : Reply<11210> {
    int chestIdx = 0;
    int chestId = 0;
    std::vector<ChestListItem> chestList;  // all slots, without the opened chest
    std::vector<OneItem> itemList;
    FIELDS(GC_Chest_KeyOpen_Rspd, chestIdx, chestId, chestList, itemList)
};

struct CG_RuneBox_Data_Rqst : Request<11800, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_RuneBox_Data_Rqst, none)
};

// The rune box is a chest that runes activate. Then the player can level it up with more runes, and open it.
enum class ERuneBoxState { Asleep, Awake, Opened };

struct RuneBoxData {
    int chestId = 0;  // what it contains: a row of chest_mobile.csv
    ERuneBoxState boxState = ERuneBoxState::Asleep;
    int levelUpCount = 0;
    int levelUpCountLimit = 0;
    int activeNeedGreen = 0;  // runes of each colour that activate the box
    int activeNeedRed = 0;
    int activeNeedBlue = 0;
    int activeNeedYellow = 0;
    int levelUpNeedGreen = 0;  // runes of each colour for one level-up
    int levelUpNeedRed = 0;
    int levelUpNeedBlue = 0;
    int levelUpNeedYellow = 0;
    int nextRefreshTime = 0;  // seconds until there is a new box
    FIELDS(RuneBoxData, chestId, boxState, levelUpCount, levelUpCountLimit, activeNeedGreen, activeNeedRed,
           activeNeedBlue, activeNeedYellow, levelUpNeedGreen, levelUpNeedRed, levelUpNeedBlue, levelUpNeedYellow,
           nextRefreshTime)
};

struct GC_RuneBox_Data_Rspd : Reply<11801> {
    RuneBoxData runeBoxData;
    FIELDS(GC_RuneBox_Data_Rspd, runeBoxData)
};

struct CG_RuneBox_Active_Rqst : Request<11802> {
    int none = 0;
    FIELDS(CG_RuneBox_Active_Rqst, none)
};

struct GC_RuneBox_Active_Rspd : Reply<11803> {
    RuneBoxData runeBoxData;
    FIELDS(GC_RuneBox_Active_Rspd, runeBoxData)
};

struct CG_RuneBox_LevelUp_Rqst : Request<11804> {
    int none = 0;
    FIELDS(CG_RuneBox_LevelUp_Rqst, none)
};

struct GC_RuneBox_LevelUp_Rspd : Reply<11805> {
    int isBest = 0;  // 1: the box has become the best chest in one step; 0: the next better one
    RuneBoxData runeBoxData;
    FIELDS(GC_RuneBox_LevelUp_Rspd, isBest, runeBoxData)
};

struct CG_RuneBox_Open_Rqst : Request<11806> {
    int none = 0;
    FIELDS(CG_RuneBox_Open_Rqst, none)
};

struct GC_RuneBox_Open_Rspd : Reply<11807> {
    RuneBoxData runeBoxData;
    int chestId = 0;
    std::vector<OneItem> itemList;
    FIELDS(GC_RuneBox_Open_Rspd, runeBoxData, chestId, itemList)
};

enum class EGiftCodeError { Unknown = 201, Used = 202, Expired = 203 };

struct CG_ActiveCode_Reward_Rqst : Request<12201> {
    std::string activeCode;  // a gift code
    FIELDS(CG_ActiveCode_Reward_Rqst, activeCode)
};

struct GC_ActiveCode_Reward_Rspd : Reply<12202> {
    FIELDS(GC_ActiveCode_Reward_Rspd)
};
