#pragma once

#include <map>

#include "common/messages/player.h"
#include "common/messages/rewards.h"
#include "tests/server/test_client.h"

// Returns how many of each item the player has, with gold and gems.
inline std::map<int, int> ownedItems(TestClient& player) {
    std::map<int, int> all;
    for (const OneItem& item : player.ask<GC_Item_Data_Rspd>(CG_Item_Data_Rqst()).itemList)
        all[item.itemId] += item.count;
    const GC_User_Data_Rspd data = player.data();
    all[2] = data.coin;
    all[3] = data.gem;
    return all;
}
