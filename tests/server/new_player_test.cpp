// What a new player owns, and what levels and ranks add to it.
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "common/messages/guide.h"
#include "common/messages/heroes.h"
#include "common/messages/lobby.h"
#include "common/messages/player.h"
#include "engine/base/csv.h"
#include "engine/files/files.h"
#include "tests/server/test_client.h"

// The client relies on the order of these messages.
TEST(Belongings, ALoginSendsHeroesAndItemsInAFixedOrder) {
    TestServer server;
    TestClient player(server, "one");
    std::vector<int> commands;
    for (const auto& answer : player.replies) commands.push_back(answer->GetCMD());
    // If there were fewer than four, this would add zeros, and the comparison would fail.
    commands.resize(4);  // more messages of other features follow
    EXPECT_EQ(commands, (std::vector<int>{10101, 10103, 10401, 10501}));

    const std::vector<int> team = player.received<GC_Hero_Data_Rspd>()->teamList;
    const std::vector<OneItem> items = player.received<GC_Item_Data_Rspd>()->itemList;
    EXPECT_EQ(team, (std::vector<int>{20002, 20003, 20010, 20016})) << "one hero of each colour";
    for (const int hero : team) {
        // Each hero of the team must also be among the items, where its level and cards are kept.
        const auto item = std::ranges::find(items, hero, &OneItem::itemId);
        ASSERT_NE(item, items.end());
        EXPECT_EQ(item->level, 1);
        EXPECT_EQ(item->count, 2);
    }
    const GC_Chest_Info_Rspd chests = player.ask<GC_Chest_Info_Rspd>(CG_Chest_Info_Rqst());
    ASSERT_EQ(chests.chestList.size(), 4u);
    EXPECT_EQ(chests.chestList[0].chestId, 10113);
    EXPECT_TRUE(chests.chestList[0].isUnlock && chests.chestList[0].cdTime == 0) << "the first chest is ready to open";
    EXPECT_EQ(chests.keyCount, 1);
}

TEST(Belongings, ExperienceRaisesTheLevelAndLevelsRaiseTheRuneLimit) {
    TestServer server;
    TestClient player(server, "one");
    player.runDebugCommand("exp 45");  // levels 2 and 3 take 15 and 25
    const GC_User_Data_Rspd data = player.data();
    EXPECT_EQ(data.level, 3);
    // 45 less 15 and 25 leaves 5 for the next level.
    EXPECT_EQ(data.exp, 5);
    EXPECT_EQ(data.runeData.spriteRedLimit, 140);
}

TEST(Belongings, ANewRankGivesGoldOnceAndSpeedsUpChests) {
    TestServer server;
    TestClient player(server, "one");
    // Taken from the login, before any rank could add to it.
    const int gold = player.received<GC_User_Data_Rspd>()->coin;
    player.runDebugCommand("cup 100");  // ranks 2 and 3
    // The 100 cups pass two ranks in one step, and 150 is the gold of both together.
    EXPECT_EQ(player.data().coin, gold + 150);
    // Loses 50 cups and wins them back. The gold must stay the same, since a rank reached before
    // doesn't pay again.
    player.runDebugCommand("cup -50");
    player.runDebugCommand("cup 50");
    const GC_User_Data_Rspd data = player.data();
    EXPECT_EQ(data.rank, 3);
    EXPECT_EQ(data.coin, gold + 150);
    // The faster chests last for a limited time, which must be running now.
    EXPECT_GT(player.ask<GC_Chest_Info_Rspd>(CG_Chest_Info_Rqst()).rankUpSpeedRemainTime, 0);
}

TEST(Tutorial, StaysEndedWhenTheClientSavesItsNextStep) {
    TestServer server;
    TestClient player(server, "one");
    // Step 99 is the end of the tutorial. A client that still saves step 31 gets its reply, but
    // the player must not be sent back into the tutorial.
    player.runDebugCommand("guide 99");
    player.ask<GC_User_SetGuide_Rspd>(CG_User_SetGuide_Rqst{.guideId = 31, .guideGroup = 1});
    EXPECT_EQ(player.data().guideId, 99);
}
