// Makes these messages known wherever the wire format is linked.
#include "common/messages/payment.h"

ANNOUNCE(CG_Pay_Order_Rqst)
ANNOUNCE(GC_Pay_Order_Rspd)
ANNOUNCE(CG_Pay_Balance_Rqst)
ANNOUNCE(GC_Pay_Balance_Rspd)
ANNOUNCE(CG_Season_Data_Rqst)
ANNOUNCE(GC_Season_Data_Rspd)
ANNOUNCE(CG_Season_Unlock_Rqst)
ANNOUNCE(GC_Season_Unlock_Rspd)
ANNOUNCE(CG_Season_Reward_Rqst)
ANNOUNCE(GC_Season_Reward_Rspd)
