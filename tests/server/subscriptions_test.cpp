// The subscription and the month card: how long they last, and their benefits.
#include <gtest/gtest.h>

#include "common/messages/activities.h"
#include "common/messages/player.h"
#include "common/messages/tasks.h"
#include "server/job.h"
#include "tests/server/fighter.h"

namespace {

using server::day;
using server::hour;
const std::string subscription = "favours 30003", monthCard = "favours 30010";

struct Subscriptions : testing::Test {
    RestartableServer server;
    TestClient player{*server, "one"};

    GC_Activity_Data_Rspd activities() { return player.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()); }
    // Reads the count from the status of the subscription even in tests that buy only the month
    // card: both passes share one store of free chests.
    int countFreeChests() { return activities().subscriptionStatus.freeChestCount; }
    GC_Activity_FreeChest_Rspd openFreeChest() {
        return player.ask<GC_Activity_FreeChest_Rspd>(CG_Activity_FreeChest_Rqst());
    }
    // The reply to the start carries the id that the end must name. Returns the error code of the
    // end, which is 0 if the advert was accepted.
    int watchAdvert() {
        CG_Ad_Start_Rqst start;
        start.adType = EAdType::AdChest;
        CG_Ad_End_Rqst end;
        end.adId = player.ask<GC_Ad_Start_Rspd>(start).adId;
        end.adType = start.adType;
        return player.ask<GC_Ad_End_Rspd>(end).errorCode;
    }
};

// The two passes run one after the other: the card covers days 1 to 30, and the subscription
// bought on the same day covers days 31 to 60.
TEST_F(Subscriptions, ASecondSubscriptionBeginsAfterTheFirstMonth) {
    player.runDebugCommand("cup 400");
    const GC_User_Data_Rspd before = player.data();
    player.runDebugCommand(monthCard);
    player.runDebugCommand(subscription);
    // The checks below run after a restart, so they also prove that the purchases and their
    // benefits were stored.
    server.restart();
    player.logIn("one");
    EXPECT_EQ(player.data().gem, before.gem + 50 + 300);
    // The limit rises by 100 in total, although two passes were bought.
    EXPECT_EQ(player.data().runeData.spriteBlueLimit, before.runeData.spriteBlueLimit + 100);
    EXPECT_EQ(activities().challengeList.freeDraw, 2)
        << "subscribers must have two free draws a day at the lucky wheel";
    EXPECT_EQ(activities().monthCardStatus.remainTime, 30 * day);
    // The remaining time counts from now to the end of the subscription, so it includes the 30
    // days of the card before it.
    EXPECT_EQ(activities().subscriptionStatus.remainTime, 60 * day);

    server->advanceTime(30 * day);
    EXPECT_EQ(activities().monthCardStatus.opening, 0);
    EXPECT_EQ(activities().subscriptionStatus.opening, 1);
    // Stops one second before the end. The next step of two seconds brings the sum to 60 days and
    // one second, just past it.
    server->advanceTime(30 * day - 1);
    EXPECT_EQ(activities().subscriptionStatus.opening, 1);
    server->advanceTime(2);
    EXPECT_EQ(activities().subscriptionStatus.opening, 0);
    // The higher limit goes away with the last pass.
    EXPECT_EQ(player.data().runeData.spriteBlueLimit, before.runeData.spriteBlueLimit);
}

TEST_F(Subscriptions, GiveOneMoreTaskAtOnce) {
    const auto tasks = [&] { return player.ask<GC_Task_Data_Rspd>(CG_Task_Data_Rqst()).taskList.size(); };
    EXPECT_EQ(tasks(), 3u);
    player.runDebugCommand(monthCard);
    // The additional task must join the tasks that the player already has, without a wait for the
    // next set.
    EXPECT_EQ(tasks(), 4u);
    player.runDebugCommand(subscription);
    EXPECT_EQ(tasks(), 4u) << "a second subscription must only extend this benefit";
}

TEST_F(Subscriptions, GiveAFreeChestEveryFewHours) {
    EXPECT_NE(openFreeChest().errorCode, 0) << "only subscribers get free chests here";
    player.runDebugCommand(monthCard);
    EXPECT_EQ(countFreeChests(), 1) << "the first free chest must be ready at once";
    EXPECT_FALSE(openFreeChest().itemList.empty());
    EXPECT_NE(openFreeChest().errorCode, 0);

    server->advanceTime(4 * hour);
    // Any request will do to receive what the server has pushed, except one for the activities:
    // its reply has the same type as the push and would hide that none was sent.
    player.data();
    ASSERT_TRUE(player.received<GC_Activity_Data_Rspd>()) << "the next free chest must be pushed";
    EXPECT_EQ(player.received<GC_Activity_Data_Rspd>()->monthCardStatus.freeChestCount, 1);
    // A day has room for six waits of four hours, but the count must stop at two.
    server->advanceTime(day);
    EXPECT_EQ(countFreeChests(), 2) << "at most two free chests are kept";
    EXPECT_EQ(openFreeChest().errorCode, 0);
    EXPECT_EQ(countFreeChests(), 1);
    // The wait for the next chest starts when one of the two is opened. Time that passed while
    // both places were full isn't credited, so a second less than four hours brings nothing.
    server->advanceTime(4 * hour - 1);
    EXPECT_EQ(countFreeChests(), 1);
    server->advanceTime(1);
    EXPECT_EQ(countFreeChests(), 2);
}

TEST_F(Subscriptions, ANewSubscriptionKeepsTheFreeChests) {
    player.runDebugCommand(monthCard);
    // The card ended after 30 days, and its two chests are still there. The purchase must not set
    // the count back to the single chest of a first purchase.
    server->advanceTime(40 * day);
    EXPECT_EQ(countFreeChests(), 2);
    player.runDebugCommand(subscription);
    EXPECT_EQ(countFreeChests(), 2);
}

TEST_F(Subscriptions, AdvertsGiveMoreFreeChests) {
    EXPECT_EQ(watchAdvert(), 0);
    EXPECT_EQ(countFreeChests(), 0) << "without a subscription, adverts bring no free chest";
    player.runDebugCommand(subscription);
    // Uses up the chest that comes with the purchase, so the one counted after the advert can only
    // come from the advert.
    openFreeChest();
    // This is the number of adverts that can still bring a chest today. It is 1 although an advert
    // was watched before the purchase, so that one didn't use up the limit.
    EXPECT_EQ(activities().subscriptionStatus.adChestCount, 1);
    EXPECT_EQ(watchAdvert(), 0);
    EXPECT_EQ(countFreeChests(), 1);
    EXPECT_EQ(activities().subscriptionStatus.adChestCount, 0);
    EXPECT_NE(watchAdvert(), 0) << "the limit of adverts for today is reached";
    EXPECT_EQ(openFreeChest().errorCode, 0);
    EXPECT_EQ(countFreeChests(), 0);
}

TEST_F(Subscriptions, TheFirstWinsAfterThePurchaseBringMore) {
    constexpr int winsWithMoreReward = 10;
    Fighter fighter(*server, "one");
    fighter.runDebugCommand("cup 400");
    const auto addedGold = [&](const MonthCardStatus& card) { return card.rewardList.at(0).count; };
    const auto cardStatus = [&] { return fighter.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()).monthCardStatus; };
    // If these three wins counted, the first win with the card would be reported as the fourth.
    for (int i = 0; i < 3; ++i) fighter.winAgainstBot();
    fighter.runDebugCommand(monthCard);
    EXPECT_TRUE(cardStatus().rewardList.empty()) << "the card hasn't brought anything yet";
    int gold = fighter.winAgainstBot().coin;
    EXPECT_EQ(cardStatus().fightWinCount, 1);
    // The reward list holds only what the card added, which must be less than the whole gold of
    // the single win that counts.
    EXPECT_LT(addedGold(cardStatus()), gold) << "wins before the purchase mustn't count";
    // Starts at 1 because one win with the card is already counted. Afterwards, gold holds the
    // reward of the tenth win, the last one with an addition.
    for (int i = 1; i < winsWithMoreReward; ++i) gold = fighter.winAgainstBot().coin;
    EXPECT_EQ(cardStatus().fightWinCount, winsWithMoreReward);
    // The eleventh win gets no addition from the card, so it must bring less than the tenth.
    EXPECT_LT(fighter.winAgainstBot().coin, gold);
}

// The window of a pass shows its offer while no wins are counted for it. Otherwise, it shows today's extra rewards.
TEST_F(Subscriptions, WinsCountOnlyForAnActivePass) {
    Fighter fighter(*server, "one");
    fighter.runDebugCommand(monthCard);
    // Leaves ten minutes of the card: enough for a win that counts, and short enough to step over
    // its end below.
    server->advanceTime(30 * day - 600);
    fighter.winAgainstBot();
    const auto activities = [&] { return fighter.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()); };
    EXPECT_EQ(activities().monthCardStatus.fightWinCount, 1);
    EXPECT_EQ(activities().subscriptionStatus.fightWinCount, 0) << "the player can still buy the subscription";
    server->advanceTime(600);
    EXPECT_EQ(activities().monthCardStatus.fightWinCount, 0) << "the month card has ended";
}

// The window about the daily limit of rewards tells players without a month card what a card would have added. At low
// ranks, the first wins are doubled for everybody, so a card adds less.
TEST_F(Subscriptions, PlayersWithoutACardSeeWhatItWouldHaveAdded) {
    for (const char* cups : {"cup 0", "cup 400"}) {
        // The number of cups is part of the names, so each round has new players whose first win
        // is still to come.
        Fighter plain(*server, std::string("plain, ") + cups), subscriber(*server, std::string("card, ") + cups);
        for (Fighter* fighter : {&plain, &subscriber}) fighter->runDebugCommand(cups);
        subscriber.runDebugCommand(monthCard);
        // Both players win their first fight at the same rank, so the difference is what the card
        // adds. If they got 40 and 60 gold, the plain player's window would have to show 20.
        const int gold = plain.winAgainstBot().coin, more = subscriber.winAgainstBot().coin - gold;
        const auto status = plain.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()).monthCardStatus;
        ASSERT_FALSE(status.rewardList.empty());
        EXPECT_EQ(status.rewardList[0].count, more) << cups;
    }
}

}  // namespace
