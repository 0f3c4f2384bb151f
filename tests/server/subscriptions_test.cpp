// The subscription and the month card over the wire: how long they last, and the favours that stand with them.
#include <gtest/gtest.h>

#include "common/messages/activities.h"
#include "common/messages/player.h"
#include "common/messages/tasks.h"
#include "server/job.h"
#include "tests/server/caller.h"

namespace {

using server::day;
using server::hour;
const std::string subscription = "favours 30003", monthCard = "favours 30010";

struct Subscriptions : testing::Test {
    KeptServer server;
    Caller player{*server, "one"};

    GC_Activity_Data_Rspd town() { return player.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()); }
    GC_User_Data_Rspd data() { return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()); }
    // Free baskets that wait.
    int baskets() { return town().subscriptionStatus.freeChestCount; }
    GC_Activity_FreeChest_Rspd open() { return player.ask<GC_Activity_FreeChest_Rspd>(CG_Activity_FreeChest_Rqst()); }
    int watch() {
        CG_Ad_Start_Rqst start;
        start.adType = EAdType::AdChest;
        CG_Ad_End_Rqst end;
        end.adId = player.ask<GC_Ad_Start_Rspd>(start).adId;
        end.adType = start.adType;
        return player.ask<GC_Ad_End_Rspd>(end).errorCode;
    }
};

TEST_F(Subscriptions, LastAMonthEachOneAfterTheOther) {
    player.debug("cup 400");
    const GC_User_Data_Rspd before = data();
    player.debug(monthCard);
    player.debug(subscription);
    server.restart();
    player.logIn("one");
    EXPECT_EQ(data().gem, before.gem + 50 + 300);
    EXPECT_EQ(data().runeData.spriteBlueLimit, before.runeData.spriteBlueLimit + 100);
    EXPECT_EQ(town().challengeList.freeDraw, 2) << "of the lucky wheel, a day";
    EXPECT_EQ(town().monthCardStatus.remainTime, 30 * day);
    EXPECT_EQ(town().subscriptionStatus.remainTime, 60 * day);

    server->pass(30 * day);
    EXPECT_EQ(town().monthCardStatus.opening, 0);
    EXPECT_EQ(town().subscriptionStatus.opening, 1);
    server->pass(30 * day - 1);
    EXPECT_EQ(town().subscriptionStatus.opening, 1);
    server->pass(2);
    EXPECT_EQ(town().subscriptionStatus.opening, 0);
    EXPECT_EQ(data().runeData.spriteBlueLimit, before.runeData.spriteBlueLimit);
}

TEST_F(Subscriptions, BringOneMoreTaskAtOnce) {
    const auto tasks = [&] { return player.ask<GC_Task_Data_Rspd>(CG_Task_Data_Rqst()).taskList.size(); };
    EXPECT_EQ(tasks(), 3u);
    player.debug(monthCard);
    EXPECT_EQ(tasks(), 4u);
    player.debug(subscription);
    EXPECT_EQ(tasks(), 4u) << "the same favour, for longer";
}

TEST_F(Subscriptions, BringABasketEveryFewHours) {
    EXPECT_NE(open().errorCode, 0) << "not for everybody";
    player.debug(monthCard);
    EXPECT_EQ(baskets(), 1) << "the first one is there at once";
    EXPECT_FALSE(open().itemList.empty());
    EXPECT_NE(open().errorCode, 0);

    server->pass(4 * hour);
    player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst());
    ASSERT_TRUE(player.last<GC_Activity_Data_Rspd>()) << "he hears of the next one by himself";
    EXPECT_EQ(player.last<GC_Activity_Data_Rspd>()->monthCardStatus.freeChestCount, 1);
    server->pass(day);
    EXPECT_EQ(baskets(), 2) << "more have no room";
    EXPECT_EQ(open().errorCode, 0);
    EXPECT_EQ(baskets(), 1);
    server->pass(4 * hour - 1);
    EXPECT_EQ(baskets(), 1);
    server->pass(1);
    EXPECT_EQ(baskets(), 2);
}

TEST_F(Subscriptions, ANewOneTakesNoBasketsAway) {
    player.debug(monthCard);
    server->pass(40 * day);
    EXPECT_EQ(baskets(), 2);
    player.debug(subscription);
    EXPECT_EQ(baskets(), 2);
}

TEST_F(Subscriptions, AddBasketsForVideos) {
    EXPECT_EQ(watch(), 0);
    EXPECT_EQ(baskets(), 0) << "without a subscription it brings none";
    player.debug(subscription);
    open();
    EXPECT_EQ(town().subscriptionStatus.adChestCount, 1);
    EXPECT_EQ(watch(), 0);
    EXPECT_EQ(baskets(), 1);
    EXPECT_EQ(town().subscriptionStatus.adChestCount, 0);
    EXPECT_NE(watch(), 0) << "enough for today";
    EXPECT_EQ(open().errorCode, 0);
    EXPECT_EQ(baskets(), 0);
}

}  // namespace
