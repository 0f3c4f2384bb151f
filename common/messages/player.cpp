/*
 * Makes the messages with the player's data and its changes known to the wire format.
 */
#include "common/messages/player.h"

REGISTER_MESSAGE(CG_User_Data_Rqst)
REGISTER_MESSAGE(GC_User_Data_Rspd)
REGISTER_MESSAGE(GC_User_DataChange_Rspd)
