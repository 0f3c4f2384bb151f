#pragma once

#include "common/wire/message.h"

struct CG_Item_Data_Rqst : Request<10400> {
    int none = 0;
    FIELDS(CG_Item_Data_Rqst, none)
};

struct OneItem {
    int itemId = 0;  // id of the item-table row
    int count = 0;   // amount given, or amount held in an inventory entry
    int level = 0;
    int expeditionState = 0;       // heroes: not 0 while away on an expedition
    int expeditionRemainTime = 0;  // heroes: seconds left of that expedition
    int expireTime = 0;            // avatars and frames: seconds left; below 1 = permanent
    FIELDS(OneItem, itemId, count, level, expeditionState, expeditionRemainTime, expireTime)
};

struct GC_Item_Data_Rspd : Reply<10401> {
    std::vector<OneItem> itemList;  // the whole inventory
    FIELDS(GC_Item_Data_Rspd, itemList)
};

struct GC_Item_Change_Rspd : Reply<10402> {
    OneItem item;
    FIELDS(GC_Item_Change_Rspd, item)
};

struct GC_Item_New_Rspd : Reply<10407> {
    int itemId = 0;  // item obtained for the first time
    FIELDS(GC_Item_New_Rspd, itemId)
};
