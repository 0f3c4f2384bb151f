// Makes these messages known wherever the wire format is linked.
#include "common/messages/ranking.h"

ANNOUNCE(CG_RankList_Data_Rqst)
ANNOUNCE(GC_RankList_Data_Rspd)
ANNOUNCE(CG_Guild_RankList_Rqst)
ANNOUNCE(GC_Guild_RankList_Rspd)
ANNOUNCE(GC_WeekRank_UserData_Rspd)
ANNOUNCE(CG_WeekRank_Config_Rqst)
ANNOUNCE(GC_WeekRank_Config_Rspd)
ANNOUNCE(CG_WeekRank_Data_Rqst)
ANNOUNCE(GC_WeekRank_Data_Rspd)
ANNOUNCE(CG_WeekRank_Reward_Rqst)
ANNOUNCE(GC_WeekRank_Reward_Rspd)
ANNOUNCE(CG_Fight_History_Rqst)
ANNOUNCE(GC_Fight_History_Rspd)
