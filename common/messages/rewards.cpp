// Makes these messages known wherever the wire format is linked.
#include "common/messages/rewards.h"

ANNOUNCE(CG_Item_Data_Rqst)
ANNOUNCE(GC_Item_Data_Rspd)
ANNOUNCE(GC_Item_Change_Rspd)
ANNOUNCE(GC_Item_New_Rspd)
