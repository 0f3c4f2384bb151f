/*
 * Makes the messages about the inventory, its changes and new items known to the wire format.
 */
#include "common/messages/rewards.h"

REGISTER_MESSAGE(CG_Item_Data_Rqst)
REGISTER_MESSAGE(GC_Item_Data_Rspd)
REGISTER_MESSAGE(GC_Item_Change_Rspd)
REGISTER_MESSAGE(GC_Item_New_Rspd)
