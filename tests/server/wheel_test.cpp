// The lucky wheels and the daily gift: costs, prizes, and what is renewed at midnight.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "common/messages/activities.h"
#include "common/messages/rewards.h"
#include "server/job.h"
#include "tests/server/owned_items.h"
#include "tests/server/test_client.h"

namespace {

// Slot numbers start at 1, so the best prize is at index bestSlot - 1 of slotList.
constexpr int copperTicket = 14, goldenTicket = 15, bestSlot = 8;
constexpr auto copper = ELotteryType::CommonLevel, golden = ELotteryType::HighLevel;

// Each test gets its own server and a player whose debug command "cup 90" has already opened the
// wheel. The server must be declared before the player, because the player is constructed with it
// and must be destroyed first.
struct Wheel : testing::Test {
    TestServer server;
    TestClient player{server, "one"};
    Wheel() { player.runDebugCommand("cup 90"); }

    // Takes the request by value and fills in the wheel, so that callers set only the fields of
    // their own message. Reply must always be named. Request is deduced from the argument, but
    // must be named too when the empty default is used, since C++ deduces nothing from a default
    // argument.
    template <class Reply, class Request>
    Reply askAboutWheel(ELotteryType type, Request request = {}) {
        request.lotteryType = type;
        return player.ask<Reply>(request);
    }
    LotteryData wheelData(ELotteryType type = copper) {
        return askAboutWheel<GC_Activity_LotteryData_Rspd, CG_Activity_LotteryData_Rqst>(type).lotteryData;
    }
    GC_Activity_LotteryDraw_Rspd draw(int times = 1, ELotteryType type = copper) {
        CG_Activity_LotteryDraw_Rqst request;
        request.times = times;
        return askAboutWheel<GC_Activity_LotteryDraw_Rspd>(type, request);
    }
    GC_Activity_LotteryBuyItem_Rspd buyTickets(int count, ELotteryType type = copper) {
        CG_Activity_LotteryBuyItem_Rqst request;
        request.buyCount = count;
        return askAboutWheel<GC_Activity_LotteryBuyItem_Rspd>(type, request);
    }
    GC_Activity_LotteryRefresh_Rspd renewPrizes(ELotteryType type = copper) {
        return askAboutWheel<GC_Activity_LotteryRefresh_Rspd, CG_Activity_LotteryRefresh_Rqst>(type);
    }
    int gems() { return player.data().gem; }
    // The leading :: is needed because this method hides the free function of the same name.
    std::map<int, int> ownedItems() { return ::ownedItems(player); }
    GC_Activity_Data_Rspd activities() { return player.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()); }
};

TEST_F(Wheel, HeroesAtTheHighestLevelGetNoMoreCardsWhileOthersNeedSome) {
    player.runDebugCommand("cup 2000");
    constexpr int needsCards = 20024, legends[] = {20001, 20017, 20018, needsCards};
    // Asks the server at each call, so it sees the prizes of the present moment and not those of
    // an earlier day.
    const auto bestPrize = [&] { return wheelData(golden).slotList.at(bestSlot - 1); };
    const auto raiseToTop = [&](int hero) {
        constexpr int highestLevel = 21;
        for (int level = 0; level < highestLevel; ++level) player.runDebugCommand("hero " + std::to_string(hero));
    };
    for (const int legend : legends)
        if (legend != needsCards) raiseToTop(legend);
    // Three of the four legends are at the top now, so only one is left to offer. Several days are
    // tried because a choice by chance could be right once: an even choice among four would pass
    // all eight days only once in 65536 runs.
    for (int i = 0; i < 8; ++i) {
        server.advanceTime(server::day);
        EXPECT_EQ(bestPrize().itemId, needsCards);
    }
    // The count must be read before the last legend reaches the top, because the prize is another
    // one afterwards.
    const int cards = bestPrize().count;
    raiseToTop(needsCards);
    // With 0 days the clock stands still, so a prize that was already on the wheel must be
    // replaced at once. With 1 day the newly chosen prizes are checked. If the legend came with 2
    // cards, the substitute must come with 10.
    for (const int days : {0, 1}) {
        server.advanceTime(days * server::day);
        EXPECT_EQ(std::ranges::count(legends, bestPrize().itemId), 0);
        EXPECT_EQ(bestPrize().count, 5 * cards) << "cards of a rare hero must have the same total value";
    }
}

TEST_F(Wheel, TheWheelOpensAtARankAndTheClientLearnsOfIt) {
    // This client hasn't had the "cup" command of the fixture, so the wheel is still closed for
    // it. The helper draw() can't be used here, as it draws for the other player.
    TestClient newcomer(server, "two");
    const auto canDraw = [&] {
        CG_Activity_LotteryDraw_Rqst request;
        request.lotteryType = copper;
        request.times = 1;
        return newcomer.ask<GC_Activity_LotteryDraw_Rspd>(request).errorCode == 0;
    };
    EXPECT_FALSE(canDraw());
    newcomer.runDebugCommand("cup 90");
    // The newcomer never asks for this message, so the server must have sent it by itself when the
    // rank changed. The list must not be empty, or back() would be undefined.
    const std::vector<GC_Activity_Data_Rspd> news = newcomer.allReceived<GC_Activity_Data_Rspd>();
    ASSERT_FALSE(news.empty());
    EXPECT_EQ(news.back().challengeList.lotteryOpening, 1);
    EXPECT_TRUE(canDraw());
}

TEST_F(Wheel, OneDrawADayIsFreeAndMoreCostTickets) {
    EXPECT_EQ(wheelData().freeDraw, 1);
    EXPECT_EQ(activities().challengeList.freeDraw, 1);
    EXPECT_EQ(draw().lotteryData.freeDraw, 0);
    const std::map<int, int> before = ownedItems();
    // The free draw is used up and the player has no ticket, so the draw must fail and leave the
    // items as they were.
    EXPECT_NE(draw().errorCode, 0);
    EXPECT_EQ(ownedItems(), before);

    player.runDebugCommand("gem 300");
    const int gemsBefore = gems();
    EXPECT_EQ(buyTickets(2).lotteryData.lotteryItem, 2);
    EXPECT_EQ(gems(), gemsBefore - 2 * wheelData().lotteryItemBuyCost);
    // A refused draw must not take the two tickets either: the single draw that follows leaves 2 -
    // 1 = 1.
    EXPECT_NE(draw(10).errorCode, 0) << "ten draws take ten tickets";
    EXPECT_EQ(draw().lotteryData.lotteryItem, 1);
    EXPECT_NE(draw(1, golden).errorCode, 0)
        << "copper tickets aren't valid for the golden wheel, and it has no free draw";
    server.advanceTime(server::day);
    // The new day brings another free draw, so the one ticket is still there after this draw and
    // is spent by the next.
    EXPECT_EQ(draw().lotteryData.lotteryItem, 1) << "the free draw must be used before tickets";
    EXPECT_EQ(draw().lotteryData.lotteryItem, 0);
}

TEST_F(Wheel, DrawsGiveTheItemsOfTheHitSlots) {
    player.runDebugCommand("golden 10");
    // The slots are read before the draw, because the results name only slot ids, which are looked
    // up in this list.
    const std::vector<LotterySlot> slots = wheelData(golden).slotList;
    ASSERT_EQ(slots.size(), 8u);
    // This copy is taken after the tickets were given and before they are spent. The loop adds
    // each prize, and the ten tickets are subtracted at the end, so the sum is right even if a
    // prize is itself a golden ticket.
    std::map<int, int> expected = ownedItems();
    const GC_Activity_LotteryDraw_Rspd reply = draw(10, golden);
    ASSERT_EQ(reply.results.size(), 10u);
    ASSERT_EQ(reply.itemList.size(), 10u);
    constexpr int runes = 16;  // ownedItems() doesn't contain them
    for (size_t i = 0; i < 10; ++i) {
        const auto slot = std::ranges::find(slots, reply.results[i], &LotterySlot::slotId);
        ASSERT_NE(slot, slots.end());
        EXPECT_EQ(reply.itemList[i].itemId, slot->itemId);
        EXPECT_EQ(reply.itemList[i].count, slot->count);
        if (slot->itemId != runes) expected[slot->itemId] += slot->count;
    }
    expected[goldenTicket] -= 10;
    EXPECT_EQ(ownedItems(), expected);
}

TEST_F(Wheel, PrizesFollowTheirChancesAndTheBestOneIsWonOnce) {
    constexpr int rounds = 300;
    player.runDebugCommand("copper " + std::to_string(10 * rounds));
    wheelData();
    std::map<int, int> hits;
    for (int i = 0; i < rounds; ++i)
        for (const int slotNumber : draw(10).results) ++hits[slotNumber];
    // The shares of slots 1 to 7 add up to 99, hence the division. Slot 1 is expected 22 / 99 *
    // 3000 = 667 times, slot 7 about 152 times. The best prize is left out, since it drops out
    // after its first win.
    const double shares[] = {22, 20, 18, 14, 12, 8, 5};
    for (int slotNumber = 1; slotNumber < bestSlot; ++slotNumber) {
        const double expected = shares[slotNumber - 1] / 99 * 10 * rounds;
        // The square root of the expected number is about its standard deviation. Five of them
        // allow 667 ± 129 for slot 1, so chance alone hardly ever fails the test.
        EXPECT_NEAR(hits[slotNumber], expected, 5 * std::sqrt(expected)) << slotNumber;
    }
    EXPECT_EQ(hits[bestSlot], 1);
    EXPECT_EQ(wheelData().slotList[bestSlot - 1].isOut, 1);
    player.runDebugCommand("gem 100");
    // Renewing costs gems, which is why some are given first. It puts a best prize on the wheel
    // that can be won again.
    EXPECT_EQ(renewPrizes().lotteryData.slotList[bestSlot - 1].isOut, 0);
}

TEST_F(Wheel, PrizesChangeWhenThePlayerLooksAfterMidnight) {
    const LotteryData seen = wheelData();
    // The expected value is the time left until midnight, not a point in time: the remainder is
    // the part of the day that has passed. With a day of 86400 seconds that is 86400 - 28800 =
    // 57600.
    EXPECT_EQ(seen.nextRefreshTime, server::day - 1'800'000'000 % server::day);
    player.runDebugCommand("copper 3");
    // The player doesn't ask for the prizes between midnight and the draw, so the client still
    // shows the old ones.
    server.advanceTime(server::day);
    const GC_Activity_LotteryDraw_Rspd late = draw();
    // The result is a slot number that starts at 1, and the index starts at 0.
    const LotterySlot& hit = seen.slotList[static_cast<size_t>(late.results.at(0)) - 1];
    EXPECT_EQ(late.itemList.at(0).itemId, hit.itemId) << "the player must win one of the prizes that were shown";
    EXPECT_EQ(late.lotteryData.nextRefreshTime, 1) << "the client must load the new prizes at once";
    EXPECT_GT(wheelData().nextRefreshTime, 1);
}

// New players can't use rare heroes yet. They get more cards of common ones instead, of the same value.
TEST_F(Wheel, OnlyHeroesOfThePlayersRankAreOffered) {
    const std::vector<LotterySlot> first = wheelData().slotList;
    // Indexes 5 and 7 are slots 6 and 8. The 5 cards of slot 6 become 5 * 4 = 20 for a new player,
    // and the 2 cards of slot 8 become 2 * 5 * 4 = 40. After the rise in rank the plain 5 and 2
    // are expected.
    EXPECT_EQ(first[5].count, 5 * 4);
    EXPECT_EQ(first[7].count, 2 * 5 * 4);
    EXPECT_NE(first[5].itemId, first[7].itemId);
    player.runDebugCommand("cup 2000");
    server.advanceTime(server::day);
    const std::vector<LotterySlot> later = wheelData().slotList;
    EXPECT_EQ(later[5].count, 5);
    EXPECT_EQ(later[7].count, 2);
    for (const auto& slots : {first, later})
        for (const size_t slotNumber : {5, 7})
            EXPECT_GT(slots[slotNumber].itemId, 20000) << "the prize must be the card of a certain hero";
}

TEST_F(Wheel, InvalidRequestsCostNothing) {
    // Plenty of gems and tickets, so that a refused draw can't be explained by a lack of them.
    player.runDebugCommand("gem 100000");
    player.runDebugCommand("copper 50");
    wheelData();
    const std::map<int, int> before = ownedItems();
    // Only 1 and 10 are used as valid numbers of draws in these tests; 2 and 11 lie just beside
    // them. The value 1 << 30 overflows an int as soon as it is multiplied by 2, so a cost must
    // not be computed from it unchecked.
    for (const int times : {0, -1, 2, 11, 1 << 30}) EXPECT_NE(draw(times).errorCode, 0) << times;
    for (const int count : {0, -5, 1000, 1 << 30}) EXPECT_NE(buyTickets(count).errorCode, 0) << count;
    for (const int type : {0, 3, -1}) {
        EXPECT_NE(draw(1, static_cast<ELotteryType>(type)).errorCode, 0);
        EXPECT_NE(renewPrizes(static_cast<ELotteryType>(type)).errorCode, 0);
        EXPECT_NE(buyTickets(1, static_cast<ELotteryType>(type)).errorCode, 0);
    }
    EXPECT_EQ(ownedItems(), before);
    // Takes away exactly what the player has, so the valid requests below must fail for want of
    // gems.
    player.runDebugCommand("gem -" + std::to_string(gems()));
    EXPECT_NE(renewPrizes().errorCode, 0);
    EXPECT_NE(buyTickets(1).errorCode, 0);
}

TEST_F(Wheel, AnAdvertRenewsThePrizes) {
    wheelData(golden);
    ASSERT_EQ(player.data().adLotteryRefreshHighCount, 1);
    const auto begin = [&] {
        CG_Ad_Start_Rqst start;
        start.adType = EAdType::LotteryRefreshHigh;
        return player.ask<GC_Ad_Start_Rspd>(start);
    };
    CG_Ad_End_Rqst end;
    end.adType = EAdType::LotteryRefreshHigh;
    end.adId = begin().adId;
    // The server answers the end of an advert with two messages. This asks for the one with the
    // new prizes, and the last entry of player.replies shows that the other came after it.
    const GC_Activity_LotteryRefresh_Rspd reply = player.ask<GC_Activity_LotteryRefresh_Rspd>(end);
    EXPECT_EQ(reply.errorCode, 0);
    EXPECT_EQ(reply.lotteryData.lotteryType, golden);
    EXPECT_EQ(player.replies.back()->GetCMD(), GC_Ad_End_Rspd::wCmd) << "the reply about the advert must come last";
    EXPECT_NE(begin().errorCode, 0) << "only one advert a day is allowed";
}

TEST_F(Wheel, TheRecordShowsThePrizesOfAllPlayers) {
    TestClient other(server, "two");
    player.runDebugCommand("copper 60");
    // The 60 tickets pay for these draws and the free draw of the day for the one below. That
    // makes 61 prizes, more than the 50 that a record holds, and the newest must come first.
    for (int i = 0; i < 6; ++i) draw(10);
    const GC_Activity_LotteryDraw_Rspd last = draw();
    const auto records = [](TestClient& client) {
        return client.ask<GC_Activity_LotteryRecord_Rspd>(CG_Activity_LotteryRecord_Rqst());
    };
    const GC_Activity_LotteryRecord_Rspd own = records(player), otherPlayers = records(other);
    EXPECT_EQ(own.userRecordList.size(), 50u);
    EXPECT_EQ(own.userRecordList[0].itemId, last.itemList[0].itemId);
    EXPECT_TRUE(otherPlayers.userRecordList.empty());
    ASSERT_EQ(otherPlayers.serverRecordList.size(), 50u);
    EXPECT_EQ(otherPlayers.serverRecordList[0].nickName, player.data().nickName);
}

TEST_F(Wheel, EachDayOfTheWeekHasAnotherDailyGift) {
    std::map<int, int> differentGifts;
    for (int day = 0; day < 7; ++day) {
        const DailyGift gift = activities().dailyGift;
        EXPECT_EQ(gift.opening, 1);
        EXPECT_EQ(gift.nextTime, 0);
        // Item and count are joined into one key, such as 14003 for 3 pieces of item 14. Keys stay
        // distinct as long as counts are below 1000.
        ++differentGifts[gift.nextReward.itemId * 1000 + gift.nextReward.count];
        const std::map<int, int> before = ownedItems();
        const auto reply = player.ask<GC_Activity_DailyGiftReward_Rspd>(CG_Activity_DailyGiftReward_Rqst());
        ASSERT_EQ(reply.errorCode, 0);
        EXPECT_FALSE(reply.itemList.empty());
        EXPECT_EQ(reply.dailyGift.nextTime, server::day - 1'800'000'000 % server::day);
        const std::map<int, int> now = ownedItems();
        const auto second = player.ask<GC_Activity_DailyGiftReward_Rspd>(CG_Activity_DailyGiftReward_Rqst());
        EXPECT_NE(second.errorCode, 0);
        EXPECT_EQ(second.dailyGift.nextTime, reply.dailyGift.nextTime)
            << "a refusal must contain the time of the next gift";
        EXPECT_EQ(ownedItems(), now);
        server.advanceTime(server::day);
        // Before the gift is taken, nextReward is today's gift. The reply to taking it already
        // names tomorrow's, which is compared here after the clock has moved on by one day.
        EXPECT_EQ(activities().dailyGift.nextReward.itemId, reply.dailyGift.nextReward.itemId)
            << "the gift must be the one that was announced";
    }
    EXPECT_EQ(differentGifts.size(), 7u);
}

}  // namespace
