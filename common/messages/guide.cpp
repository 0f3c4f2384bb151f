// Makes these messages known wherever the wire format is linked.
#include "common/messages/guide.h"

ANNOUNCE(CG_User_SetGuide_Rqst)
ANNOUNCE(GC_User_SetGuide_Rspd)
