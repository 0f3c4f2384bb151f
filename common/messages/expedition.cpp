// Makes these messages known wherever the wire format is linked.
#include "common/messages/expedition.h"

ANNOUNCE(CG_Guild_HelperList_Rqst)
ANNOUNCE(GC_Guild_HelperList_Rspd)
ANNOUNCE(CG_Expedition_Data_Rqst)
ANNOUNCE(GC_Expedition_Data_Rspd)
ANNOUNCE(CG_Expedition_Refresh_Rqst)
ANNOUNCE(GC_Expedition_Refresh_Rspd)
ANNOUNCE(CG_Expedition_Dispatch_Rqst)
ANNOUNCE(GC_Expedition_Dispatch_Rspd)
ANNOUNCE(CG_Expedition_Reward_Rqst)
ANNOUNCE(GC_Expedition_Reward_Rspd)
ANNOUNCE(GC_Expedition_LevelUp_Rspd)
