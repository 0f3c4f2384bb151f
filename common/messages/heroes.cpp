// Makes these messages known wherever the wire format is linked.
#include "common/messages/heroes.h"

ANNOUNCE(CG_Hero_Data_Rqst)
ANNOUNCE(GC_Hero_Data_Rspd)
ANNOUNCE(CG_Hero_LevelUp_Rqst)
ANNOUNCE(GC_Hero_LevelUp_Rspd)
ANNOUNCE(CG_Hero_AddTeam_Rqst)
ANNOUNCE(GC_Hero_AddTeam_Rspd)
ANNOUNCE(CG_Hero_LevelUpList_Rqst)
ANNOUNCE(GC_Hero_LevelUpList_Rspd)
ANNOUNCE(CG_Talent_Data_Rqst)
ANNOUNCE(GC_Talent_Data_Rspd)
ANNOUNCE(CG_Talent_LevelUp_Rqst)
ANNOUNCE(GC_Talent_LevelUp_Rspd)
ANNOUNCE(CG_Talent_Reset_Rqst)
ANNOUNCE(GC_Talent_Reset_Rspd)
