// The lucky wheels and the day's gift: what is paid, what is won, and what begins anew at midnight.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "common/messages/activities.h"
#include "common/messages/player.h"
#include "common/messages/rewards.h"
#include "server/job.h"
#include "tests/server/caller.h"

namespace {

constexpr int copperTicket = 14, goldenTicket = 15, bigPlace = 8;
constexpr auto copper = ELotteryType::CommonLevel, golden = ELotteryType::HighLevel;

struct Wheel : testing::Test {
    TestServer server;
    Caller player{server, "one"};
    Wheel() { player.debug("cup 90"); }

    template <class Reply, class Request>
    Reply about(ELotteryType type, Request request = {}) {
        request.lotteryType = type;
        return player.ask<Reply>(request);
    }
    LotteryData look(ELotteryType type = copper) {
        return about<GC_Activity_LotteryData_Rspd, CG_Activity_LotteryData_Rqst>(type).lotteryData;
    }
    GC_Activity_LotteryDraw_Rspd draw(int times = 1, ELotteryType type = copper) {
        CG_Activity_LotteryDraw_Rqst request;
        request.times = times;
        return about<GC_Activity_LotteryDraw_Rspd>(type, request);
    }
    GC_Activity_LotteryBuyItem_Rspd buy(int count, ELotteryType type = copper) {
        CG_Activity_LotteryBuyItem_Rqst request;
        request.buyCount = count;
        return about<GC_Activity_LotteryBuyItem_Rspd>(type, request);
    }
    GC_Activity_LotteryRefresh_Rspd renew(ELotteryType type = copper) {
        return about<GC_Activity_LotteryRefresh_Rspd, CG_Activity_LotteryRefresh_Rqst>(type);
    }
    int gems() { return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).gem; }
    // All that he has, by item.
    std::map<int, int> belongings() {
        std::map<int, int> all;
        for (const OneItem& item : player.ask<GC_Item_Data_Rspd>(CG_Item_Data_Rqst()).itemList)
            all[item.itemId] += item.count;
        const GC_User_Data_Rspd data = player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst());
        all[2] = data.coin;
        all[3] = data.gem;
        return all;
    }
    GC_Activity_Data_Rspd town() { return player.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()); }
};

TEST_F(Wheel, OpensWithARankAndSaysSo) {
    Caller newcomer(server, "two");
    const auto turns = [&] {
        CG_Activity_LotteryDraw_Rqst request;
        request.lotteryType = copper;
        request.times = 1;
        return newcomer.ask<GC_Activity_LotteryDraw_Rspd>(request).errorCode == 0;
    };
    EXPECT_FALSE(turns());
    newcomer.debug("cup 90");
    const std::vector<GC_Activity_Data_Rspd> news = newcomer.all<GC_Activity_Data_Rspd>();
    ASSERT_FALSE(news.empty());
    EXPECT_EQ(news.back().challengeList.lotteryOpening, 1);
    EXPECT_TRUE(turns());
}

TEST_F(Wheel, TurnsOnceADayForNothingAndThenForTickets) {
    EXPECT_EQ(look().freeDraw, 1);
    EXPECT_EQ(town().challengeList.freeDraw, 1);
    EXPECT_EQ(draw().lotteryData.freeDraw, 0);
    const std::map<int, int> before = belongings();
    EXPECT_NE(draw().errorCode, 0);
    EXPECT_EQ(belongings(), before);

    player.debug("gem 300");
    const int had = gems();
    EXPECT_EQ(buy(2).lotteryData.lotteryItem, 2);
    EXPECT_EQ(gems(), had - 2 * look().lotteryItemBuyCost);
    EXPECT_NE(draw(10).errorCode, 0) << "ten turns take ten tickets";
    EXPECT_EQ(draw().lotteryData.lotteryItem, 1);
    EXPECT_NE(draw(1, golden).errorCode, 0) << "each wheel has tickets of its own, and only one a free turn";
    server.pass(server::day);
    EXPECT_EQ(draw().lotteryData.lotteryItem, 1) << "the free one comes first";
    EXPECT_EQ(draw().lotteryData.lotteryItem, 0);
}

TEST_F(Wheel, GivesWhatLiesOnThePlacesThatWereHit) {
    player.debug("golden 10");
    const std::vector<LotterySlot> slots = look(golden).slotList;
    ASSERT_EQ(slots.size(), 8u);
    std::map<int, int> expected = belongings();
    const GC_Activity_LotteryDraw_Rspd reply = draw(10, golden);
    ASSERT_EQ(reply.results.size(), 10u);
    ASSERT_EQ(reply.itemList.size(), 10u);
    constexpr int runes = 16;  // they go into their pouch
    for (size_t i = 0; i < 10; ++i) {
        const auto slot = std::ranges::find(slots, reply.results[i], &LotterySlot::slotId);
        ASSERT_NE(slot, slots.end());
        EXPECT_EQ(reply.itemList[i].itemId, slot->itemId);
        EXPECT_EQ(reply.itemList[i].count, slot->count);
        if (slot->itemId != runes) expected[slot->itemId] += slot->count;
    }
    expected[goldenTicket] -= 10;
    EXPECT_EQ(belongings(), expected);
}

TEST_F(Wheel, WinsByItsTableAndTheBestPrizeOnce) {
    constexpr int rounds = 300;
    player.debug("copper " + std::to_string(10 * rounds));
    look();
    std::map<int, int> hits;
    for (int i = 0; i < rounds; ++i)
        for (const int place : draw(10).results) ++hits[place];
    const double shares[] = {22, 20, 18, 14, 12, 8, 5};
    for (int place = 1; place < bigPlace; ++place) {
        const double expected = shares[place - 1] / 99 * 10 * rounds;
        EXPECT_NEAR(hits[place], expected, 5 * std::sqrt(expected)) << place;
    }
    EXPECT_EQ(hits[bigPlace], 1);
    EXPECT_EQ(look().slotList[bigPlace - 1].isOut, 1);
    player.debug("gem 100");
    EXPECT_EQ(renew().lotteryData.slotList[bigPlace - 1].isOut, 0);
}

TEST_F(Wheel, HasNewPrizesOnceHeLooksAfterMidnight) {
    const LotteryData seen = look();
    EXPECT_EQ(seen.nextRefreshTime, server::day - 1'800'000'000 % server::day);
    player.debug("copper 3");
    server.pass(server::day);
    const GC_Activity_LotteryDraw_Rspd late = draw();
    const LotterySlot& hit = seen.slotList[static_cast<size_t>(late.results.at(0)) - 1];
    EXPECT_EQ(late.itemList.at(0).itemId, hit.itemId) << "he wins what he saw";
    EXPECT_EQ(late.lotteryData.nextRefreshTime, 1) << "and is told to look again";
    EXPECT_GT(look().nextRefreshTime, 1);
}

// Cards are worth the same to a beginner, whose rank knows no rare heroes.
TEST_F(Wheel, OffersOnlyHeroesWhomHeCanUse) {
    const std::vector<LotterySlot> first = look().slotList;
    EXPECT_EQ(first[5].count, 5 * 4);
    EXPECT_EQ(first[7].count, 2 * 5 * 4);
    EXPECT_NE(first[5].itemId, first[7].itemId);
    player.debug("cup 2000");
    server.pass(server::day);
    const std::vector<LotterySlot> later = look().slotList;
    EXPECT_EQ(later[5].count, 5);
    EXPECT_EQ(later[7].count, 2);
    for (const auto& slots : {first, later})
        for (const size_t place : {5, 7}) EXPECT_GT(slots[place].itemId, 20000) << "a hero by his name";
}

TEST_F(Wheel, TakesNothingForWhatCantBe) {
    player.debug("gem 100000");
    player.debug("copper 50");
    look();
    const std::map<int, int> before = belongings();
    for (const int times : {0, -1, 2, 11, 1 << 30}) EXPECT_NE(draw(times).errorCode, 0) << times;
    for (const int count : {0, -5, 1000, 1 << 30}) EXPECT_NE(buy(count).errorCode, 0) << count;
    for (const int type : {0, 3, -1}) {
        EXPECT_NE(draw(1, static_cast<ELotteryType>(type)).errorCode, 0);
        EXPECT_NE(renew(static_cast<ELotteryType>(type)).errorCode, 0);
        EXPECT_NE(buy(1, static_cast<ELotteryType>(type)).errorCode, 0);
    }
    EXPECT_EQ(belongings(), before);
    player.debug("gem -" + std::to_string(gems()));
    EXPECT_NE(renew().errorCode, 0);
    EXPECT_NE(buy(1).errorCode, 0);
}

TEST_F(Wheel, HasNewPrizesForAVideo) {
    look(golden);
    ASSERT_EQ(player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).adLotteryRefreshHighCount, 1);
    const auto begin = [&] {
        CG_Ad_Start_Rqst start;
        start.adType = EAdType::LotteryRefreshHigh;
        return player.ask<GC_Ad_Start_Rspd>(start);
    };
    CG_Ad_End_Rqst end;
    end.adType = EAdType::LotteryRefreshHigh;
    end.adId = begin().adId;
    const GC_Activity_LotteryRefresh_Rspd reply = player.ask<GC_Activity_LotteryRefresh_Rspd>(end);
    EXPECT_EQ(reply.errorCode, 0);
    EXPECT_EQ(reply.lotteryData.lotteryType, golden);
    EXPECT_EQ(player.answers.back()->GetCMD(), GC_Ad_End_Rspd::wCmd) << "the window counts it when all is there";
    EXPECT_NE(begin().errorCode, 0) << "one a day";
}

TEST_F(Wheel, TellsWhoWonWhat) {
    Caller other(server, "two");
    player.debug("copper 60");
    for (int i = 0; i < 6; ++i) draw(10);
    const GC_Activity_LotteryDraw_Rspd last = draw();
    const auto records = [](Caller& who) {
        return who.ask<GC_Activity_LotteryRecord_Rspd>(CG_Activity_LotteryRecord_Rqst());
    };
    const GC_Activity_LotteryRecord_Rspd own = records(player), his = records(other);
    EXPECT_EQ(own.userRecordList.size(), 50u);
    EXPECT_EQ(own.userRecordList[0].itemId, last.itemList[0].itemId);
    EXPECT_TRUE(his.userRecordList.empty());
    ASSERT_EQ(his.serverRecordList.size(), 50u);
    EXPECT_EQ(his.serverRecordList[0].nickName, player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).nickName);
}

TEST_F(Wheel, StandsBesideAGiftForEachDay) {
    std::map<int, int> kinds;
    for (int day = 0; day < 7; ++day) {
        const DailyGift gift = town().dailyGift;
        EXPECT_EQ(gift.opening, 1);
        EXPECT_EQ(gift.nextTime, 0);
        ++kinds[gift.nextReward.itemId * 1000 + gift.nextReward.count];
        const std::map<int, int> before = belongings();
        const auto reply = player.ask<GC_Activity_DailyGiftReward_Rspd>(CG_Activity_DailyGiftReward_Rqst());
        ASSERT_EQ(reply.errorCode, 0);
        EXPECT_FALSE(reply.itemList.empty());
        EXPECT_EQ(reply.dailyGift.nextTime, server::day - 1'800'000'000 % server::day);
        const std::map<int, int> now = belongings();
        const auto second = player.ask<GC_Activity_DailyGiftReward_Rspd>(CG_Activity_DailyGiftReward_Rqst());
        EXPECT_NE(second.errorCode, 0);
        EXPECT_EQ(second.dailyGift.nextTime, reply.dailyGift.nextTime) << "it tells how things stand";
        EXPECT_EQ(belongings(), now);
        server.pass(server::day);
        EXPECT_EQ(town().dailyGift.nextReward.itemId, reply.dailyGift.nextReward.itemId) << "as it was announced";
    }
    EXPECT_EQ(kinds.size(), 7u);
}

}  // namespace
