/*
 * Registers the finished-tutorial-step request (10113) and its reply without fields (10114).
 */
#include "common/messages/guide.h"

REGISTER_MESSAGE(CG_User_SetGuide_Rqst)
REGISTER_MESSAGE(GC_User_SetGuide_Rspd)
