#pragma once

#include "common/messages/rewards.h"
#include "common/wire/message.h"

struct CG_Hero_Data_Rqst : Request<10500> {
    int none = 0;
    FIELDS(CG_Hero_Data_Rqst, none)
};

struct HeroTrial {
    int heroId = 0;
    int trialLevel = 0;  // trial level the hero has reached
    FIELDS(HeroTrial, heroId, trialLevel)
};

struct GC_Hero_Data_Rspd : Reply<10501> {
    std::vector<int> teamList;  // hero ids of the line-up
    int trialOpening = 0;
    std::vector<HeroTrial> trialList;  // trial level of each hero that has one
    FIELDS(GC_Hero_Data_Rspd, teamList, trialOpening, trialList)
};

struct CG_Hero_LevelUp_Rqst : Request<10502> {
    int heroId = 0;  // hero to level up
    int useGem = 0;  // 0 in every request the client builds
    FIELDS(CG_Hero_LevelUp_Rqst, heroId, useGem)
};

struct GC_Hero_LevelUp_Rspd : Reply<10503> {
    OneItem item;  // the levelled hero's item after the level-up
    FIELDS(GC_Hero_LevelUp_Rspd, item)
};

struct CG_Hero_AddTeam_Rqst : Request<10504> {
    int heroId = 0;  // hero to put into the line-up
    FIELDS(CG_Hero_AddTeam_Rqst, heroId)
};

struct GC_Hero_AddTeam_Rspd : Reply<10505> {
    FIELDS(GC_Hero_AddTeam_Rspd)
};

struct CG_Hero_LevelUpList_Rqst : Request<10506> {
    std::vector<int> heroIdList;  // heroes to level up
    int useGem = 0;               // 0 in every request the client builds
    FIELDS(CG_Hero_LevelUpList_Rqst, heroIdList, useGem)
};

struct GC_Hero_LevelUpList_Rspd : Reply<10507> {
    std::vector<OneItem> itemList;  // one item per levelled hero
    FIELDS(GC_Hero_LevelUpList_Rspd, itemList)
};

struct CG_Talent_Data_Rqst : Request<11400> {
    int nouse = 0;
    FIELDS(CG_Talent_Data_Rqst, nouse)
};

struct OneTalent {
    int talentId = 0;
    int level = 0;  // the talent's level
    FIELDS(OneTalent, talentId, level)
};

struct GC_Talent_Data_Rspd : Reply<11401> {
    int talentPoint = 0;                // talent points to spend
    int canFreeReset = 0;               // 1 = the next reset is free; else costs gems
    std::vector<OneTalent> talentList;  // every learned talent with its level
    int resetCostGem = 0;               // gems that a paid reset costs
    FIELDS(GC_Talent_Data_Rspd, talentPoint, canFreeReset, talentList, resetCostGem)
};

struct CG_Talent_LevelUp_Rqst : Request<11402> {
    int talentId = 0;  // the talent to raise
    FIELDS(CG_Talent_LevelUp_Rqst, talentId)
};

struct GC_Talent_LevelUp_Rspd : Reply<11403> {
    int talentPoint = 0;  // talent points after the raise
    OneTalent talent;     // the raised talent with its new level
    FIELDS(GC_Talent_LevelUp_Rspd, talentPoint, talent)
};

struct CG_Talent_Reset_Rqst : Request<11404> {
    int useGem = 0;  // 1 = pay with gems; 0 = the free reset
    FIELDS(CG_Talent_Reset_Rqst, useGem)
};

struct GC_Talent_Reset_Rspd : Reply<11405> {
    int talentPoint = 0;                // talent points after the reset
    std::vector<OneTalent> talentList;  // the talents that remain learned after the reset
    FIELDS(GC_Talent_Reset_Rspd, talentPoint, talentList)
};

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
