// A season in fast time: each lantern gives its gifts once, and what nobody took comes by letter.
#include <map>
#include <set>

#include "common/messages/player.h"
#include "common/messages/social.h"
#include "tests/server/shopper.h"

namespace {

constexpr int seasonPass = 30001, daysOfASeason = 28, lanterns = 30;

struct SeasonPass : Shopper {
    SeasonPass() {
        player.debug("cup 90");  // the rank that opens it
        while (season().passport.seasonRemainTime < daysOfASeason * aDay)
            server->pass(season().passport.seasonRemainTime);
    }
    GC_Season_Data_Rspd season() { return player.ask<GC_Season_Data_Rspd>(CG_Season_Data_Rqst()); }
    GC_Season_Reward_Rspd take(int lantern, bool isOfPass) {
        CG_Season_Reward_Rqst request;
        request.id = lantern;
        (isOfPass ? request.rewardVip : request.rewardFree) = 1;
        return player.ask<GC_Season_Reward_Rspd>(request);
    }
    // Takes all that is ready, and tells how many gifts that were.
    int takeAll() {
        int taken = 0;
        for (const SeasonRank& one : season().rankList)
            for (const bool isOfPass : {false, true}) {
                const bool isReady = isOfPass ? one.vipRewardIsActive == 1 && one.vipRewardIsReward == 0
                                              : one.freeRewardIsActive == 1 && one.freeRewardIsReward == 0;
                const GC_Season_Reward_Rspd reply = take(one.id, isOfPass);
                EXPECT_EQ(reply.errorCode == 0, isReady) << one.id;
                EXPECT_EQ(reply.itemList.empty(), !isReady) << one.id;
                taken += isReady;
            }
        return taken;
    }
    std::vector<OneMail> lettersOfTheLamplighter() {
        std::vector<OneMail> mails = player.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList;
        std::erase_if(mails, [](const OneMail& mail) {
            return std::ranges::find(mail.detailList, "The lamplighter", &OneMailDetail::mailSender) ==
                   mail.detailList.end();
        });
        return mails;
    }
    int gems() { return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).gem; }
};

struct Purchase {
    const char* name;
    int day;  // -1: never
    friend void PrintTo(const Purchase& one, std::ostream* out) { *out << one.name; }
};
struct WholeSeason : SeasonPass, testing::WithParamInterface<Purchase> {};

TEST_P(WholeSeason, GivesEachGiftOnce) {
    const int number = season().passport.seasonId;
    int taken = 0, longestWait = 0;
    for (int today = 0; today < daysOfASeason; ++today) {
        player.debug("season 5");
        if (today == GetParam().day) {
            EXPECT_TRUE(buy(seasonPass));
            EXPECT_EQ(player.all<GC_Season_Data_Rspd>().size(), 1u) << "his client hears of it";
            EXPECT_NE(order(seasonPass).errorCode, 0) << "he has it";
        }
        const int now = takeAll();
        longestWait = now > 0 ? 0 : longestWait + 1;
        EXPECT_LE(longestWait, 2) << "day " << today << " brought nothing again";
        taken += now;
        EXPECT_EQ(takeAll(), 0);
        server->pass(aDay);
    }
    EXPECT_EQ(taken, GetParam().day < 0 ? lanterns : 2 * lanterns);
    const GC_Season_Data_Rspd next = season();
    EXPECT_EQ(next.passport.seasonId, number + 1);
    EXPECT_EQ(next.passport.winCount, 0);
    EXPECT_EQ(next.passport.isActive, 0);
    EXPECT_TRUE(lettersOfTheLamplighter().empty()) << "nothing was left";
}
INSTANTIATE_TEST_SUITE_P(Passes, WholeSeason,
                         testing::Values(Purchase{"Without", -1}, Purchase{"FromTheBeginning", 0},
                                         Purchase{"BoughtInTheMiddle", 14}, Purchase{"BoughtAtTheEnd", 27}),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_F(SeasonPass, SendsWhatWasLeftOnce) {
    server->pass(20 * aDay);
    player.debug("season 20");
    EXPECT_TRUE(buy(seasonPass));
    std::map<int, int> left;  // as the lanterns told it
    for (const SeasonRank& one : season().rankList) {
        if (one.freeRewardIsActive == 0) continue;
        if (one.id > 1) left[one.freeRewardItemId] += one.freeRewardItemCount;
        left[one.vipRewardItemId] += one.vipRewardItemCount;
    }
    EXPECT_GT(left.size(), 5u);
    EXPECT_EQ(take(1, false).errorCode, 0);
    server->pass(8 * aDay);
    EXPECT_NE(take(9, false).errorCode, 0) << "he looks at the old season yet";
    server.restart();
    player.logIn("one");
    const std::vector<OneMail> letters = lettersOfTheLamplighter();
    std::set<std::string> titles;
    for (const OneMail& letter : letters) {
        titles.insert(letter.detailList.at(0).mailTitle);
        EXPECT_LE(letter.itemList.size(), 4u) << "more than a letter shows";
        for (const OneItem& gift : letter.itemList) {
            EXPECT_EQ(left[gift.itemId], gift.count) << gift.itemId;
            left.erase(gift.itemId);
        }
    }
    EXPECT_TRUE(left.empty());
    EXPECT_EQ(titles.size(), letters.size()) << "they look like copies";
    server->pass(3 * daysOfASeason * aDay);
    season();
    EXPECT_LE(lettersOfTheLamplighter().size(), letters.size()) << "he didn't play since";
}

TEST_F(SeasonPass, SendsThePassGiftThatNeedsNoWin) {
    EXPECT_TRUE(buy(seasonPass));
    const SeasonRank first = season().rankList.at(0);
    ASSERT_EQ(first.vipRewardIsActive, 1);
    server->pass(daysOfASeason * aDay);
    season();
    const std::vector<OneMail> letters = lettersOfTheLamplighter();
    ASSERT_EQ(letters.size(), 1u);
    EXPECT_EQ(std::ranges::count(letters[0].itemList, first.vipRewardItemId, &OneItem::itemId), 1);
}

TEST_F(SeasonPass, OpensTheNextLanternForGemsAlone) {
    player.debug("season 100");
    player.debug("gem 100");
    const auto open = [&](int lantern) {
        CG_Season_Unlock_Rqst request;
        request.id = lantern;
        return player.ask<GC_Season_Unlock_Rspd>(request).errorCode == 0;
    };
    const std::vector<SeasonRank> before = season().rankList;
    const auto shut = std::ranges::find(before, 0, &SeasonRank::isUnlock);
    ASSERT_NE(shut, before.end());
    EXPECT_EQ(shut->freeRewardIsActive, 0) << "it waits for its day, whatever he has won";
    const int gemsBefore = gems();
    EXPECT_FALSE(open(shut->id + 1) || open(shut->id - 1) || open(0));
    EXPECT_TRUE(open(shut->id));
    EXPECT_FALSE(open(shut->id));
    EXPECT_EQ(gems(), gemsBefore - shut->unlockNeedGem);
    EXPECT_EQ(season().rankList.at(static_cast<size_t>(shut->id) - 1).freeRewardIsActive, 1);
    int next = shut->id + 1;
    for (; gems() >= shut->unlockNeedGem; ++next) ASSERT_TRUE(open(next));
    EXPECT_FALSE(open(next)) << "too few gems";
}

// What is paid is delivered: when nothing is left to buy, for the season that comes.
TEST_F(SeasonPass, CountsForTheNextSeasonWhenItWasPaidLateOrTwice) {
    const GC_Pay_Order_Rspd first = order(seasonPass), second = order(seasonPass), third = order(seasonPass);
    EXPECT_EQ(pay(first).errorCode + pay(second).errorCode, 0);
    server->pass(daysOfASeason * aDay);
    EXPECT_EQ(season().passport.isActive, 1);
    server->pass(daysOfASeason * aDay);
    EXPECT_EQ(season().passport.isActive, 0);
    EXPECT_EQ(pay(third).errorCode, 0);
    EXPECT_EQ(season().passport.isActive, 1);
}

}  // namespace
