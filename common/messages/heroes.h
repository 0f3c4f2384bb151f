#pragma once

#include "common/messages/rewards.h"
#include "common/wire/message.h"

struct CG_Hero_Data_Rqst : Request<10500, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Hero_Data_Rqst, none)
};

struct HeroTrial {
    int heroId = 0;
    int trialLevel = 0;  // trials that the hero has passed
    FIELDS(HeroTrial, heroId, trialLevel)
};

// The player's team and trials. The heroes themselves are items, see GC_Item_Data_Rspd.
struct GC_Hero_Data_Rspd : Reply<10501> {
    std::vector<int> teamList;  // ids of the player's team, one hero of each colour
    int trialOpening = 0;
    std::vector<HeroTrial> trialList;  // heroes who have passed a trial
    FIELDS(GC_Hero_Data_Rspd, teamList, trialOpening, trialList)
};

struct CG_Hero_LevelUp_Rqst : Request<10502> {
    int heroId = 0;
    int useGem = 0;  // unused
    FIELDS(CG_Hero_LevelUp_Rqst, heroId, useGem)
};

struct GC_Hero_LevelUp_Rspd : Reply<10503> {
    OneItem item;  // the hero on the new level
    FIELDS(GC_Hero_LevelUp_Rspd, item)
};

// Puts a hero into the team, in place of the one of the same colour.
struct CG_Hero_AddTeam_Rqst : Request<10504> {
    int heroId = 0;
    FIELDS(CG_Hero_AddTeam_Rqst, heroId)
};

struct GC_Hero_AddTeam_Rspd : Reply<10505> {
    FIELDS(GC_Hero_AddTeam_Rspd)
};

struct CG_Hero_LevelUpList_Rqst : Request<10506> {
    std::vector<int> heroIdList;
    int useGem = 0;  // unused
    FIELDS(CG_Hero_LevelUpList_Rqst, heroIdList, useGem)
};

struct GC_Hero_LevelUpList_Rspd : Reply<10507> {
    std::vector<OneItem> itemList;  // the heroes who have reached a new level
    FIELDS(GC_Hero_LevelUpList_Rspd, itemList)
};

struct CG_Talent_Data_Rqst : Request<11400, Repeated::Ignored> {
    int nouse = 0;
    FIELDS(CG_Talent_Data_Rqst, nouse)
};

struct OneTalent {
    int talentId = 0;
    int level = 0;
    FIELDS(OneTalent, talentId, level)
};

struct GC_Talent_Data_Rspd : Reply<11401> {
    int talentPoint = 0;   // points that the player can still spend
    int canFreeReset = 0;  // 1: the next reset is free
    std::vector<OneTalent> talentList;
    int resetCostGem = 0;
    FIELDS(GC_Talent_Data_Rspd, talentPoint, canFreeReset, talentList, resetCostGem)
};

struct CG_Talent_LevelUp_Rqst : Request<11402> {
    int talentId = 0;
    FIELDS(CG_Talent_LevelUp_Rqst, talentId)
};

struct GC_Talent_LevelUp_Rspd : Reply<11403> {
    int talentPoint = 0;  // points left
    OneTalent talent;
    FIELDS(GC_Talent_LevelUp_Rspd, talentPoint, talent)
};

// Resets all talents and refunds their points.
struct CG_Talent_Reset_Rqst : Request<11404> {
    int useGem = 0;  // 1: pay gems; 0: the free reset
    FIELDS(CG_Talent_Reset_Rqst, useGem)
};

struct GC_Talent_Reset_Rspd : Reply<11405> {
    int talentPoint = 0;
    std::vector<OneTalent> talentList;
    FIELDS(GC_Talent_Reset_Rspd, talentPoint, talentList)
};

// The player's runes of each colour, and the limits up to which fights give runes.
struct RuneData {
    int spriteGreen = 0;
    int spriteGreenLimit = 0;
    int spriteRed = 0;
    int spriteRedLimit = 0;
    int spriteBlue = 0;
    int spriteBlueLimit = 0;
    int spriteYellow = 0;
    int spriteYellowLimit = 0;
    FIELDS(RuneData, spriteGreen, spriteGreenLimit, spriteRed, spriteRedLimit, spriteBlue, spriteBlueLimit,
           spriteYellow, spriteYellowLimit)
};
