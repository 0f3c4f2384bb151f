// Chests and the rune box over the wire: each way to open one, its price, and what isn't allowed.
#include <gtest/gtest.h>

#include <set>

#include "common/messages/account.h"
#include "common/messages/lobby.h"
#include "common/messages/player.h"
#include "common/messages/shop.h"
#include "server/handler.h"
#include "tests/server/caller.h"

namespace {

constexpr int wooden = 10201, iron = 10211, minute = 60;

std::string subscriber;  // his id
void privilege(server::Context&, const server::Player& player, bool& privileged) {
    privileged |= player.id == subscriber;
}
const server::AskPrivilege subscription{&privilege};

// A player with a wooden and an iron chest beside his first one.
struct Chests : testing::Test {
    TestServer server;
    Caller player{server, "one"};
    Chests() {
        player.debug("chest " + std::to_string(wooden));
        player.debug("chest " + std::to_string(iron));
    }
    template <class Reply, class Request>
    Reply at(int place) {
        Request request;
        request.chestIdx = place;
        return player.ask<Reply>(request);
    }
    GC_Chest_Unlock_Rspd unlock(int place) { return at<GC_Chest_Unlock_Rspd, CG_Chest_Unlock_Rqst>(place); }
    GC_Chest_Open_Rspd open(int place, bool gems = false) {
        CG_Chest_Open_Rqst request;
        request.chestIdx = place;
        request.useGem = gems;
        return player.ask<GC_Chest_Open_Rspd>(request);
    }
    std::vector<ChestListItem> list() { return player.ask<GC_Chest_Info_Rspd>(CG_Chest_Info_Rqst()).chestList; }
    GC_User_Data_Rspd data() { return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()); }
    void watch(EAdType type) {
        CG_Ad_Start_Rqst start;
        start.adType = type;
        CG_Ad_End_Rqst end;
        end.adId = player.ask<GC_Ad_Start_Rspd>(start).adId;
        end.adType = start.adType;
        EXPECT_EQ(player.ask<GC_Ad_End_Rspd>(end).errorCode, 0);
    }
};

TEST_F(Chests, OneUnlocksAtATimeAndOpensWhenItIsReady) {
    EXPECT_EQ(unlock(1).chestList[1].cdTime, 5 * minute);
    EXPECT_NE(unlock(2).errorCode, 0) << "another one unlocks";
    EXPECT_NE(open(1).errorCode, 0) << "too early";
    server.pass(2 * minute);
    EXPECT_EQ(unlock(1).chestList[1].cdTime, 3 * minute) << "asked again, it doesn't begin anew";
    server.pass(3 * minute);
    const int gold = data().coin;
    const GC_Chest_Open_Rspd opened = open(1);
    ASSERT_EQ(opened.errorCode, 0);
    EXPECT_EQ(opened.chestId, wooden);
    EXPECT_EQ(opened.chestList[1].chestId, 0);
    ASSERT_FALSE(opened.itemList.empty());
    EXPECT_EQ(data().coin, gold + opened.itemList[0].count);
    EXPECT_NE(open(1).errorCode, 0) << "it is gone";
    EXPECT_EQ(unlock(2).errorCode, 0);
}

TEST_F(Chests, GemsAndKeysOpenOneAtOnceForItsPrice) {
    EXPECT_NE(open(2, true).errorCode, -1);  // 60 minutes: 12 of 50 gems
    EXPECT_EQ(data().gem, 50 - 12);
    using Reply = GC_Chest_KeyOpen_Rspd;
    const Reply opened = at<Reply, CG_Chest_KeyOpen_Rqst>(1);
    EXPECT_EQ(opened.chestId, wooden) << "one key for wood, and a new player has one";
    player.debug("chest " + std::to_string(wooden));
    EXPECT_NE((at<Reply, CG_Chest_KeyOpen_Rqst>(1).errorCode), 0) << "no keys left";
    player.debug("gem -38");
    EXPECT_NE(open(1, true).errorCode, 0) << "no gems left";
    EXPECT_EQ(list()[1].chestId, wooden);
}

TEST_F(Chests, RarerThingsComeLater) {
    player.debug("cup 2600");  // every hero can be in it
    player.debug("chest 10224");
    player.debug("gem 1000");
    const std::vector<OneItem> items = open(3, true).itemList;
    ASSERT_GT(items.size(), 3u);
    EXPECT_EQ(items.front().itemId, 2) << "gold";
    const std::set<int> legends = {20001, 20017, 20018, 20024};
    EXPECT_TRUE(legends.contains(items.back().itemId)) << items.back().itemId;
}

TEST_F(Chests, SubscribersLineOneUpAndItBeginsWhenTheOtherEnds) {
    unlock(1);
    EXPECT_NE((at<GC_Chest_Queue_Rspd, CG_Chest_Queue_Rqst>(2).errorCode), 0);
    subscriber = player.id;
    EXPECT_EQ((at<GC_Chest_Queue_Rspd, CG_Chest_Queue_Rqst>(2).chestList[2].queuing), 1);
    server.pass(25 * minute);  // nobody looks while the wooden one gets ready after 5
    const ChestListItem next = list()[2];
    EXPECT_TRUE(next.isUnlock && !next.queuing);
    EXPECT_EQ(next.cdTime, (60 - 20) * minute);
}

TEST_F(Chests, LinedUpBehindNothingOneTakesItsWholeTime) {
    subscriber = player.id;
    EXPECT_EQ((at<GC_Chest_Queue_Rspd, CG_Chest_Queue_Rqst>(2).chestList[2].cdTime), 60 * minute);
    // What waits its turn began when the other one was ready, before the next is lined up.
    EXPECT_EQ((at<GC_Chest_Queue_Rspd, CG_Chest_Queue_Rqst>(1).chestList[1].queuing), 1);
    player.debug("chest " + std::to_string(wooden));
    server.pass(62 * minute);
    EXPECT_EQ((at<GC_Chest_Queue_Rspd, CG_Chest_Queue_Rqst>(3).chestList[1].cdTime), 3 * minute);
}

TEST_F(Chests, WhatIsReadyCostsNoKeys) {
    unlock(1);
    server.pass(5 * minute);
    EXPECT_EQ((at<GC_Chest_KeyOpen_Rspd, CG_Chest_KeyOpen_Rqst>(1).errorCode), 0);
    EXPECT_EQ(player.ask<GC_Chest_Info_Rspd>(CG_Chest_Info_Rqst()).keyCount, 1);
}

TEST_F(Chests, AnAdvertTakesAnHourOffOrOpensTheRest) {
    player.debug("chest 10221");
    unlock(3);
    EXPECT_EQ(list()[3].cdTime, 480 * minute);
    EXPECT_EQ(list()[3].canAd, 1);
    watch(EAdType::ChestSpeedUp);
    EXPECT_EQ(list()[3].cdTime, 420 * minute);
    server.pass(400 * minute);
    watch(EAdType::ChestOpen);
    EXPECT_EQ(player.all<GC_Chest_RewardList_Rspd>().size(), 1u);
    EXPECT_EQ(list()[3].chestId, 0);
}

TEST_F(Chests, PlacesThatDontExistAreRefused) {
    for (const int place : {-1, 3, 4, 1 << 30}) {
        EXPECT_NE(unlock(place).errorCode, 0) << place;
        EXPECT_NE(open(place, true).errorCode, 0) << place;
    }
}

// ---- The rune box

TEST(RuneBox, RunesWakeItUpAndUpgradeItAndAnotherComesInTime) {
    TestServer server;
    Caller player(server, "one");
    const auto runes = [&] { return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).runeData.spriteRed; };
    const RuneBoxData asleep = player.ask<GC_RuneBox_Data_Rspd>(CG_RuneBox_Data_Rqst()).runeBoxData;
    EXPECT_EQ(asleep.boxState, ERuneBoxState::Asleep);
    EXPECT_NE(player.ask<GC_RuneBox_Open_Rspd>(CG_RuneBox_Open_Rqst()).errorCode, 0) << "still asleep";
    EXPECT_EQ(player.ask<GC_RuneBox_Active_Rspd>(CG_RuneBox_Active_Rqst()).runeBoxData.boxState, ERuneBoxState::Awake);
    EXPECT_EQ(runes(), 20 - asleep.activeNeedRed);
    EXPECT_NE(player.ask<GC_RuneBox_LevelUp_Rspd>(CG_RuneBox_LevelUp_Rqst()).errorCode, 0) << "too few runes";

    // The missing ones for gems.
    CG_Item_GemBuyRune_Rqst buy;
    buy.spriteGreen = buy.spriteRed = buy.spriteBlue = buy.spriteYellow = 10;
    EXPECT_EQ(player.ask<GC_Item_GemBuyRune_Rspd>(buy).errorCode, 0);
    EXPECT_EQ(runes(), 15);
    buy.spriteRed = -10;
    EXPECT_NE(player.ask<GC_Item_GemBuyRune_Rspd>(buy).errorCode, 0);
    buy.spriteRed = 1 << 30;
    EXPECT_NE(player.ask<GC_Item_GemBuyRune_Rspd>(buy).errorCode, 0);

    const RuneBoxData better = player.ask<GC_RuneBox_LevelUp_Rspd>(CG_RuneBox_LevelUp_Rqst()).runeBoxData;
    EXPECT_NE(better.chestId, asleep.chestId);
    const GC_RuneBox_Open_Rspd opened = player.ask<GC_RuneBox_Open_Rspd>(CG_RuneBox_Open_Rqst());
    EXPECT_EQ(opened.chestId, better.chestId);
    EXPECT_FALSE(opened.itemList.empty());
    EXPECT_NE(player.ask<GC_RuneBox_Open_Rspd>(CG_RuneBox_Open_Rqst()).errorCode, 0) << "once";
    server.pass(opened.runeBoxData.nextRefreshTime);
    EXPECT_EQ(player.ask<GC_RuneBox_Data_Rspd>(CG_RuneBox_Data_Rqst()).runeBoxData.boxState, ERuneBoxState::Asleep);
}

TEST(Exchange, GemsBecomeGoldAtTheOfferedRate) {
    TestServer server;
    Caller player(server, "one");
    const int gold = player.last<GC_User_Data_Rspd>()->coin;
    CG_Item_GemBuyCoin_Rqst buy;
    buy.gem = 3;
    EXPECT_EQ(player.ask<GC_Item_GemBuyCoin_Rspd>(buy).coin, gold + 60);
    for (const int gems : {0, -5, 1000}) {
        buy.gem = gems;
        EXPECT_NE(player.ask<GC_Item_GemBuyCoin_Rspd>(buy).errorCode, 0) << gems;
    }
}

}  // namespace
