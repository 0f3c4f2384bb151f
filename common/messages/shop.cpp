// Makes these messages known wherever the wire format is linked.
#include "common/messages/shop.h"

ANNOUNCE(GC_Shop_Data_Rspd)
ANNOUNCE(CG_Item_GemBuyCoin_Rqst)
ANNOUNCE(GC_Item_GemBuyCoin_Rspd)
ANNOUNCE(CG_Item_GemBuyRune_Rqst)
ANNOUNCE(GC_Item_GemBuyRune_Rspd)
ANNOUNCE(CG_Shop_Data_Rqst)
ANNOUNCE(CG_Shop_Buy_Rqst)
ANNOUNCE(GC_Shop_Buy_Rspd)
ANNOUNCE(GC_Shop_PiggyData_Rspd)
ANNOUNCE(CG_Shop_FreeChest_Rqst)
ANNOUNCE(GC_Shop_FreeChest_Rspd)
ANNOUNCE(GC_Shop_FreeChestData_Rspd)
ANNOUNCE(CG_Shop_CardRefresh_Rqst)
ANNOUNCE(GC_Shop_CardRefresh_Rspd)
