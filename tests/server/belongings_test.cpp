// What a player owns: heroes, chests, avatars, and what a new level or rank brings.
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "common/messages/heroes.h"
#include "common/messages/lobby.h"
#include "common/messages/player.h"
#include "engine/base/csv.h"
#include "engine/files/files.h"
#include "tests/server/caller.h"

// The client relies on this order.
TEST(Belongings, ANewPlayerHearsOfHisHeroesUnasked) {
    TestServer server;
    Caller player(server, "one");
    std::vector<int> commands;
    for (const auto& answer : player.answers) commands.push_back(answer->GetCMD());
    // If fewer than four came, this pads the list with zeros, so the comparison fails and prints
    // what did arrive.
    commands.resize(4);  // features add theirs behind
    EXPECT_EQ(commands, (std::vector<int>{10101, 10103, 10401, 10501}));

    // Both lists are copied because last() points into the caller's answers, which the next
    // request clears.
    const std::vector<int> team = player.last<GC_Hero_Data_Rspd>()->teamList;
    const std::vector<OneItem> items = player.last<GC_Item_Data_Rspd>()->itemList;
    EXPECT_EQ(team, (std::vector<int>{20002, 20003, 20010, 20016})) << "one of each colour";
    for (const int hero : team) {
        const auto item = std::ranges::find(items, hero, &OneItem::itemId);
        // Has to be an ASSERT, as the following lines dereference the iterator.
        ASSERT_NE(item, items.end());
        EXPECT_EQ(item->level, 1);
        EXPECT_EQ(item->count, 2);
    }
    const GC_Chest_Info_Rspd chests = player.ask<GC_Chest_Info_Rspd>(CG_Chest_Info_Rqst());
    ASSERT_EQ(chests.chestList.size(), 4u);
    EXPECT_EQ(chests.chestList[0].chestId, 10113);
    EXPECT_TRUE(chests.chestList[0].isUnlock && chests.chestList[0].cdTime == 0) << "ready to open";
    EXPECT_EQ(chests.keyCount, 1);
}

TEST(Belongings, ExperienceMakesLevelsAndLevelsMakeRoom) {
    TestServer server;
    Caller player(server, "one");
    // Level 1 takes 15 and level 2 takes 25, so 45 points end at level 3 with 45 - 40 = 5 left
    // over.
    player.debug("exp 45");  // 15 and 25 are used up
    const GC_User_Data_Rspd data = player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst());
    EXPECT_EQ(data.level, 3);
    EXPECT_EQ(data.exp, 5);
    EXPECT_EQ(data.runeData.spriteRedLimit, 140);
}

TEST(Belongings, ANewRankBringsGoldAndAvatarsOnce) {
    TestServer server;
    Caller player(server, "one");
    // Read from the login's answers, so it must come before the first debug command replaces them.
    const int gold = player.last<GC_User_Data_Rspd>()->coin;
    player.debug("cup 100");  // ranks 2 and 3
    // The 150 is the sum for both ranks, since the cups pass them in one step.
    EXPECT_EQ(player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).coin, gold + 150);
    // Falls by 50 and climbs back to 100, so a rank is reached a second time. The gold must stay
    // at the first sum.
    player.debug("cup -50");
    player.debug("cup 50");
    const GC_User_Data_Rspd data = player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst());
    EXPECT_EQ(data.rank, 3);
    EXPECT_EQ(data.coin, gold + 150);
    EXPECT_GT(player.ask<GC_Chest_Info_Rspd>(CG_Chest_Info_Rqst()).rankUpSpeedRemainTime, 0);
}
