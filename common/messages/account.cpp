// Makes these messages known wherever the wire format is linked.
#include "common/messages/account.h"

ANNOUNCE(CG_User_Login_Rqst)
ANNOUNCE(GC_User_Login_Rspd)
ANNOUNCE(CG_User_Binding_Rqst)
ANNOUNCE(GC_User_Binding_Rspd)
ANNOUNCE(CG_User_SetLang_Rqst)
ANNOUNCE(GC_User_SetLang_Rspd)
ANNOUNCE(CG_User_Logout_Rqst)
ANNOUNCE(GC_User_Logout_Rspd)
ANNOUNCE(CG_Ad_Start_Rqst)
ANNOUNCE(GC_Ad_Start_Rspd)
ANNOUNCE(CG_Ad_End_Rqst)
ANNOUNCE(GC_Ad_End_Rspd)
