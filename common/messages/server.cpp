// Makes these messages known wherever the wire format is linked.
#include "common/messages/server.h"

ANNOUNCE(CG_Gate_Rqst)
ANNOUNCE(GC_Gate_Rspd)
ANNOUNCE(CG_Ping_Rqst)
ANNOUNCE(GC_Ping_Rspd)
ANNOUNCE(CG_Client_Error_Rqst)
ANNOUNCE(GC_Client_Error_Rspd)
ANNOUNCE(CG_Heartbeat_Rqst)
ANNOUNCE(GC_Heartbeat_Rspd)
ANNOUNCE(GC_Server_Event_Rspd)
ANNOUNCE(GC_Server_Error_Rspd)
ANNOUNCE(CG_GM_Cmd_Rqst)
ANNOUNCE(GC_GM_Cmd_Rspd)
