#pragma once

#include "common/wire/message.h"

struct CG_Item_Data_Rqst : Request<10400, Repeated::Ignored> {
    int none = 0;
    FIELDS(CG_Item_Data_Rqst, none)
};

// An item of the inventory, or a reward.
struct OneItem {
    int itemId = 0;                // row of item_mobile.csv
    int count = 0;                 // for a hero: the number of cards
    int level = 0;                 // only for heroes
    int expeditionState = 0;       // only for heroes; 1: away on an expedition
    int expeditionRemainTime = 0;  // only for heroes: seconds until the hero returns
    int expireTime = 0;            // only for avatars and frames: seconds until the player loses it; 0: never
    FIELDS(OneItem, itemId, count, level, expeditionState, expeditionRemainTime, expireTime)
};

struct GC_Item_Data_Rspd : Reply<10401> {
    std::vector<OneItem> itemList;
    FIELDS(GC_Item_Data_Rspd, itemList)
};

struct GC_Item_Change_Rspd : Reply<10402> {
    OneItem item;
    FIELDS(GC_Item_Change_Rspd, item)
};

// The player has got an item for the first time.
struct GC_Item_New_Rspd : Reply<10407> {
    int itemId = 0;
    FIELDS(GC_Item_New_Rspd, itemId)
};
