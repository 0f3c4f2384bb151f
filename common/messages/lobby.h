#pragma once

#include "common/messages/rewards.h"
#include "common/wire/message.h"

struct CG_User_ChangeName_Rqst : Request<10105> {
    std::string nickName;
    FIELDS(CG_User_ChangeName_Rqst, nickName)
};

struct GC_User_ChangeName_Rspd : Reply<10106> {
    std::string nickName;  // the name now in force
    FIELDS(GC_User_ChangeName_Rspd, nickName)
};

struct CG_User_SetHead_Rqst : Request<10107> {
    int head = 0;       // avatar to use, 0 = keep the current one
    int useCoin = 0;    // never set by the client
    int headFrame = 0;  // frame to use, 0 = keep the current one
    FIELDS(CG_User_SetHead_Rqst, head, useCoin, headFrame)
};

struct GC_User_SetHead_Rspd : Reply<10108> {
    int head = 0;       // avatar now in force
    int headFrame = 0;  // frame now in force
    FIELDS(GC_User_SetHead_Rspd, head, headFrame)
};

struct CG_User_UnlockHead_Rqst : Request<10109> {
    int head = 0;  // avatar to unlock
    int headFrame = 0;
    FIELDS(CG_User_UnlockHead_Rqst, head, headFrame)
};

struct GC_User_UnlockHead_Rspd : Reply<10110> {
    int head = 0;  // avatar unlocked
    int headFrame = 0;
    FIELDS(GC_User_UnlockHead_Rspd, head, headFrame)
};

struct CG_Chest_Info_Rqst : Request<11200> {
    int none = 0;
    FIELDS(CG_Chest_Info_Rqst, none)
};

struct ChestListItem {
    int chestId = 0;   // chest table id; 0 = the slot is empty
    int cdTime = 0;    // seconds left, or whole unlock time before unlocking starts
    int isUnlock = 0;  // not 0 = unlocking has started
    int canAd = 0;     // 1 = a rewarded ad may speed up or open it
    int speedUp = 0;   // 1 = the chest is marked as sped up
    int queuing = 0;   // 1 = the chest is queued to unlock next
    int costKey = 0;   // chest keys that open it at once; 0 = impossible
    FIELDS(ChestListItem, chestId, cdTime, isUnlock, canAd, speedUp, queuing, costKey)
};

struct GC_Chest_Info_Rspd : Reply<11201> {
    std::vector<ChestListItem> chestList;  // the slots; list position = slot position
    int talentUnlockState = 0;
    int talentUnlockCd = 0;
    int rankUpSpeedRemainTime = 0;  // seconds left of the rank-up speed-up
    int keyCount = 0;               // chest keys the player owns
    int keyOpening = 0;             // 1 = opening with keys is available
    FIELDS(GC_Chest_Info_Rspd, chestList, talentUnlockState, talentUnlockCd, rankUpSpeedRemainTime, keyCount,
           keyOpening)
};

struct CG_Chest_Unlock_Rqst : Request<11202> {
    int chestIdx = 0;  // slot position, 0 to 3
    FIELDS(CG_Chest_Unlock_Rqst, chestIdx)
};

struct GC_Chest_Unlock_Rspd : Reply<11203> {
    std::vector<ChestListItem> chestList;  // the slots after the change
    FIELDS(GC_Chest_Unlock_Rspd, chestList)
};

struct CG_Chest_Open_Rqst : Request<11204> {
    int chestIdx = 0;   // slot position, 0 to 3
    int useGem = 0;     // 1 = pay the open-now price in gems
    int useTalent = 0;  // never set by the client
    FIELDS(CG_Chest_Open_Rqst, chestIdx, useGem, useTalent)
};

struct GC_Chest_Open_Rspd : Reply<11205> {
    int chestIdx = 0;                      // slot opened
    int chestId = 0;                       // kind of chest opened
    std::vector<ChestListItem> chestList;  // the slots after the change
    std::vector<OneItem> itemList;
    FIELDS(GC_Chest_Open_Rspd, chestIdx, chestId, chestList, itemList)
};

struct GC_Chest_RewardList_Rspd : Reply<11206> {
    int chestId = 0;  // kind of chest opened
    std::vector<OneItem> itemList;
    FIELDS(GC_Chest_RewardList_Rspd, chestId, itemList)
};

struct CG_Chest_Queue_Rqst : Request<11207> {
    int chestIdx = 0;  // slot position, 0 to 3
    FIELDS(CG_Chest_Queue_Rqst, chestIdx)
};

struct GC_Chest_Queue_Rspd : Reply<11208> {
    int chestIdx = 0;                      // slot queued
    std::vector<ChestListItem> chestList;  // the slots after the change
    FIELDS(GC_Chest_Queue_Rspd, chestIdx, chestList)
};

struct CG_Chest_KeyOpen_Rqst : Request<11209> {
    int chestIdx = 0;  // slot position, 0 to 3
    FIELDS(CG_Chest_KeyOpen_Rqst, chestIdx)
};

struct GC_Chest_KeyOpen_Rspd : Reply<11210> {
    int chestIdx = 0;                      // slot opened
    int chestId = 0;                       // kind of chest opened
    std::vector<ChestListItem> chestList;  // the slots after the change
    std::vector<OneItem> itemList;
    FIELDS(GC_Chest_KeyOpen_Rspd, chestIdx, chestId, chestList, itemList)
};

struct CG_RuneBox_Data_Rqst : Request<11800> {
    int none = 0;
    FIELDS(CG_RuneBox_Data_Rqst, none)
};

enum class ERuneBoxState { Asleep, Awake, Opened };

struct RuneBoxData {
    int chestId = 0;  // chest table id of the box
    ERuneBoxState boxState = ERuneBoxState::Asleep;
    int levelUpCount = 0;       // level-ups already made on this box
    int levelUpCountLimit = 0;  // level-ups allowed on this box
    int activeNeedGreen = 0;    // green runes that activation costs
    int activeNeedRed = 0;      // red runes that activation costs
    int activeNeedBlue = 0;     // blue runes that activation costs
    int activeNeedYellow = 0;   // yellow runes that activation costs
    int levelUpNeedGreen = 0;   // green runes that one level-up costs
    int levelUpNeedRed = 0;     // red runes that one level-up costs
    int levelUpNeedBlue = 0;    // blue runes that one level-up costs
    int levelUpNeedYellow = 0;  // yellow runes that one level-up costs
    int nextRefreshTime = 0;    // seconds until the box refreshes
    FIELDS(RuneBoxData, chestId, boxState, levelUpCount, levelUpCountLimit, activeNeedGreen, activeNeedRed,
           activeNeedBlue, activeNeedYellow, levelUpNeedGreen, levelUpNeedRed, levelUpNeedBlue, levelUpNeedYellow,
           nextRefreshTime)
};

struct GC_RuneBox_Data_Rspd : Reply<11801> {
    RuneBoxData runeBoxData;  // the box's whole new state
    FIELDS(GC_RuneBox_Data_Rspd, runeBoxData)
};

struct CG_RuneBox_Active_Rqst : Request<11802> {
    int none = 0;
    FIELDS(CG_RuneBox_Active_Rqst, none)
};

struct GC_RuneBox_Active_Rspd : Reply<11803> {
    RuneBoxData runeBoxData;  // the box's whole new state
    FIELDS(GC_RuneBox_Active_Rspd, runeBoxData)
};

struct CG_RuneBox_LevelUp_Rqst : Request<11804> {
    int none = 0;
    FIELDS(CG_RuneBox_LevelUp_Rqst, none)
};

struct GC_RuneBox_LevelUp_Rspd : Reply<11805> {
    int isBest = 0;           // 1 = best outcome, anything else an ordinary level-up
    RuneBoxData runeBoxData;  // the box's whole new state
    FIELDS(GC_RuneBox_LevelUp_Rspd, isBest, runeBoxData)
};

struct CG_RuneBox_Open_Rqst : Request<11806> {
    int none = 0;
    FIELDS(CG_RuneBox_Open_Rqst, none)
};

struct GC_RuneBox_Open_Rspd : Reply<11807> {
    RuneBoxData runeBoxData;        // the box's whole new state
    int chestId = 0;                // the chest that was opened
    std::vector<OneItem> itemList;  // the contents received
    FIELDS(GC_RuneBox_Open_Rspd, runeBoxData, chestId, itemList)
};

enum class EGiftCodeError { Unknown = 201, Used = 202, Expired = 203 };

struct CG_ActiveCode_Reward_Rqst : Request<12201> {
    std::string activeCode;  // gift code as typed
    FIELDS(CG_ActiveCode_Reward_Rqst, activeCode)
};

struct GC_ActiveCode_Reward_Rspd : Reply<12202> {
    FIELDS(GC_ActiveCode_Reward_Rspd)
};
