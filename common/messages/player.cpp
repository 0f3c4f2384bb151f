// Makes these messages known wherever the wire format is linked.
#include "common/messages/player.h"

ANNOUNCE(CG_User_Data_Rqst)
ANNOUNCE(GC_User_Data_Rspd)
ANNOUNCE(GC_User_DataChange_Rspd)
