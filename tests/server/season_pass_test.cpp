// Seasons of the season pass: each step gives its rewards once, and unclaimed ones are mailed.
#include <map>
#include <set>

#include "common/messages/social.h"
#include "server/handlers/items.h"
#include "tests/server/shopper.h"

namespace {

constexpr int seasonPass = 30001, seasonDays = 28, stepCount = 30;

struct SeasonPass : Shopper {
    SeasonPass() {
        player.runDebugCommand("cup 90");  // the season pass needs this rank
        // Advances to the very beginning of a season. If 10 days are left, it skips exactly these
        // 10 days, and the next season then has its full 28 days. All tests can therefore count
        // their days from 0.
        while (season().passport.seasonRemainTime < seasonDays * oneDay)
            server->advanceTime(season().passport.seasonRemainTime);
    }
    // Some tests call this without using the reply, just to have a request reach the server after
    // the time was advanced.
    GC_Season_Data_Rspd season() { return player.ask<GC_Season_Data_Rspd>(CG_Season_Data_Rqst()); }
    GC_Season_Reward_Rspd claim(int step, bool isPassReward) {
        // The conditional expression below yields one of the two fields itself, so only that one
        // is set to 1 and the other keeps its initial value.
        CG_Season_Reward_Rqst request;
        request.id = step;
        (isPassReward ? request.rewardVip : request.rewardFree) = 1;
        return player.ask<GC_Season_Reward_Rspd>(request);
    }
    // Claims all rewards that are ready, and returns how many there were.
    int claimAll() {
        int claimed = 0;
        // The list is requested once, before the first claim, so its flags show the state at the
        // beginning and not the effects of the claims in this loop.
        for (const SeasonRank& one : season().rankList)
            for (const bool isPassReward : {false, true}) {
                const bool isReady = isPassReward ? one.vipRewardIsActive == 1 && one.vipRewardIsReward == 0
                                                  : one.freeRewardIsActive == 1 && one.freeRewardIsReward == 0;
                // Also claims what isn't ready, to check that the server refuses it and gives
                // nothing. Each call therefore tries both rewards of all steps.
                const GC_Season_Reward_Rspd reply = claim(one.id, isPassReward);
                EXPECT_EQ(reply.errorCode == 0, isReady) << one.id;
                EXPECT_EQ(reply.itemList.empty(), !isReady) << one.id;
                claimed += isReady;
            }
        return claimed;
    }
    std::vector<OneMail> seasonMails() {
        std::vector<OneMail> mails = player.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList;
        // A mail may have several details, and it counts as one of the season pass if any of them
        // names this sender.
        std::erase_if(mails, [](const OneMail& mail) {
            return std::ranges::find(mail.detailList, "The lamplighter", &OneMailDetail::mailSender) ==
                   mail.detailList.end();
        });
        return mails;
    }
    int gems() { return player.data().gem; }
};

struct PurchaseDay {
    const char* name;
    int day;  // of the season; -1: the pass isn't bought
    // GoogleTest finds this function by the type of its argument and uses it to show the parameter
    // in its messages.
    friend void PrintTo(const PurchaseDay& one, std::ostream* out) { *out << one.name; }
};
struct WholeSeason : SeasonPass, testing::WithParamInterface<PurchaseDay> {};

TEST_P(WholeSeason, GivesEachRewardOnce) {
    const int number = season().passport.seasonId;
    int claimed = 0, daysWithoutReward = 0;
    for (int today = 0; today < seasonDays; ++today) {
        player.runDebugCommand("season 5");
        // The pass is bought after the wins of the day and before claiming. On day 27, the last
        // one, all pass rewards of the season must therefore still be claimable at once.
        if (today == GetParam().day) {
            EXPECT_TRUE(buy(seasonPass));
            EXPECT_EQ(player.allReceived<GC_Season_Data_Rspd>().size(), 1u) << "the bought pass must be pushed";
            EXPECT_NE(order(seasonPass).errorCode, 0) << "the player already has the pass";
        }
        const int now = claimAll();
        // Counts the days in a row without a reward, and starts again from 0 at each day with one.
        // Two such days are allowed, a third isn't.
        daysWithoutReward = now > 0 ? 0 : daysWithoutReward + 1;
        EXPECT_LE(daysWithoutReward, 2) << "day " << today << " is at least the third day in a row without a reward";
        claimed += now;
        EXPECT_EQ(claimAll(), 0);
        server->advanceTime(oneDay);
    }
    // The day of the purchase makes no difference: 30 steps give 30 rewards without the pass and
    // 60 with it.
    EXPECT_EQ(claimed, GetParam().day < 0 ? stepCount : 2 * stepCount);
    const GC_Season_Data_Rspd next = season();
    EXPECT_EQ(next.passport.seasonId, number + 1);
    EXPECT_EQ(next.passport.winCount, 0);
    EXPECT_EQ(next.passport.isActive, 0);
    EXPECT_TRUE(seasonMails().empty()) << "no reward was left unclaimed";
}
INSTANTIATE_TEST_SUITE_P(Passes, WholeSeason,
                         testing::Values(PurchaseDay{"Without", -1}, PurchaseDay{"FromTheBeginning", 0},
                                         PurchaseDay{"BoughtInTheMiddle", 14}, PurchaseDay{"BoughtAtTheEnd", 27}),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_F(SeasonPass, UnclaimedRewardsAreMailedOnce) {
    server->advanceTime(20 * oneDay);
    player.runDebugCommand("season 20");
    EXPECT_TRUE(buy(seasonPass));
    std::map<int, int> unclaimed;  // counts by item
    for (const SeasonRank& one : season().rankList) {
        if (one.freeRewardIsActive == 0) continue;
        // The free reward of step 1 is left out because it is claimed below. Its pass reward stays
        // unclaimed and must be mailed.
        if (one.id > 1) unclaimed[one.freeRewardItemId] += one.freeRewardItemCount;
        unclaimed[one.vipRewardItemId] += one.vipRewardItemCount;
    }
    // With at least six different items and at most four in a mail, the rewards need more than one
    // mail, which makes the check of the titles meaningful.
    EXPECT_GT(unclaimed.size(), 5u);
    EXPECT_EQ(claim(1, false).errorCode, 0);
    // Together with the 20 days above, this completes the 28 days, so the next claim comes just
    // after the end of the season.
    server->advanceTime(8 * oneDay);
    EXPECT_NE(claim(9, false).errorCode, 0) << "the client still shows the old season";
    server.restart();
    player.logIn("one");
    const std::vector<OneMail> letters = seasonMails();
    std::set<std::string> titles;
    for (const OneMail& letter : letters) {
        titles.insert(letter.detailList.at(0).mailTitle);
        EXPECT_LE(letter.itemList.size(), 4u) << "a mail shows only four gifts";
        for (const OneItem& gift : letter.itemList) {
            // An unexpected item is looked up as 0 and so fails the comparison. As found items are
            // erased, an item that came a second time would fail too: each must arrive once, with
            // its whole count.
            EXPECT_EQ(unclaimed[gift.itemId], gift.count) << gift.itemId;
            unclaimed.erase(gift.itemId);
        }
    }
    EXPECT_TRUE(unclaimed.empty());
    EXPECT_EQ(titles.size(), letters.size()) << "mails with equal titles look like copies";
    server->advanceTime(3 * seasonDays * oneDay);
    season();
    // Fewer mails are allowed, since old ones may have expired in the meantime.
    EXPECT_LE(seasonMails().size(), letters.size()) << "seasons without a fight must bring no rewards";
}

TEST_F(SeasonPass, TheFirstPassRewardIsMailedThoughThePlayerNeverWon) {
    EXPECT_TRUE(buy(seasonPass));
    const SeasonRank first = season().rankList.at(0);
    // The pass reward of the first step needs no win, and so it is active right after the
    // purchase.
    ASSERT_EQ(first.vipRewardIsActive, 1);
    server->advanceTime(seasonDays * oneDay);
    season();
    const std::vector<OneMail> letters = seasonMails();
    ASSERT_EQ(letters.size(), 1u);
    EXPECT_EQ(std::ranges::count(letters[0].itemList, first.vipRewardItemId, &OneItem::itemId), 1);
}

TEST_F(SeasonPass, OnlyTheNextStepCanBeUnlockedForGems) {
    // With so many wins, only the lock can still hold back the steps whose day hasn't come.
    player.runDebugCommand("season 100");
    player.runDebugCommand("gem 100");
    const auto unlock = [&](int step) {
        CG_Season_Unlock_Rqst request;
        request.id = step;
        return player.ask<GC_Season_Unlock_Rspd>(request).errorCode == 0;
    };
    const std::vector<SeasonRank> before = season().rankList;
    const auto lockedStep = std::ranges::find(before, 0, &SeasonRank::isUnlock);
    ASSERT_NE(lockedStep, before.end());
    EXPECT_EQ(lockedStep->freeRewardIsActive, 0) << "a locked step must wait for its day, whatever the player has won";
    const int gemsBefore = gems();
    // Tries the step after the next one, a step that is already open, and an id that doesn't
    // exist. None of them may cost gems, as the comparison with gemsBefore shows below.
    EXPECT_FALSE(unlock(lockedStep->id + 1) || unlock(lockedStep->id - 1) || unlock(0));
    EXPECT_TRUE(unlock(lockedStep->id));
    EXPECT_FALSE(unlock(lockedStep->id));
    EXPECT_EQ(gems(), gemsBefore - lockedStep->unlockNeedGem);
    EXPECT_EQ(season().rankList.at(static_cast<size_t>(lockedStep->id) - 1).freeRewardIsActive, 1);
    int next = lockedStep->id + 1;
    // Unlocks one step after the other as long as the gems last, taking the price of the first
    // locked step for all of them. The step that follows is then refused for lack of gems.
    for (; gems() >= lockedStep->unlockNeedGem; ++next) ASSERT_TRUE(unlock(next));
    EXPECT_FALSE(unlock(next)) << "the player has too few gems";
}

// The payment was only confirmed after midnight. The player bought the gifts of the steps that they had reached.
TEST_F(SeasonPass, APassOrderedInTimeBringsTheGiftsOfItsSeason) {
    std::map<int, int> gifts;  // counts by item
    // The first round reaches steps by 150 wins. The second one, without wins, leaves only the
    // gifts that need none.
    for (const int wins : {150, 0}) {
        server->advanceTime((seasonDays - 1) * oneDay);
        player.runDebugCommand("season " + std::to_string(wins));
        for (const SeasonRank& one : season().rankList)
            if (one.activeNeedLevel <= wins) gifts[one.vipRewardItemId] += one.vipRewardItemCount;
        // Takes the free rewards now, so that the later mails contain nothing but the gifts of the
        // pass.
        claimAll();
        const GC_Pay_Order_Rspd ordered = order(seasonPass);
        // The order is placed on the last day. This day's step begins the next season, and the
        // request after it lets the server notice that before the payment arrives.
        server->advanceTime(oneDay);
        season();
        EXPECT_EQ(pay(ordered).errorCode, 0);
    }
    // Expected gifts were added above and mailed ones are subtracted here. A missing gift leaves a
    // positive number and a surplus one a negative number, so 0 proves that exactly the right
    // gifts came.
    for (const OneMail& letter : seasonMails())
        for (const OneItem& gift : letter.itemList) gifts[gift.itemId] -= gift.count;
    for (const auto& [item, missing] : gifts) EXPECT_EQ(missing, 0) << item;
    EXPECT_EQ(season().passport.isActive, 0);
}

// All passes bring the same avatar frame. A second one would be worth nothing.
TEST_F(SeasonPass, OnlyTheFirstPassBringsTheFrame) {
    for (const int passesBefore : {0, 1, 2}) {
        EXPECT_TRUE(buy(seasonPass));
        const GC_Season_Data_Rspd shown = season();
        // The frame is announced only before the first pass. In the later seasons the player
        // already has it, or has it waiting in a mail, and so the first step gives gems instead.
        EXPECT_EQ(shown.passport.rewardPreviewHeadList.size(), passesBefore == 0 ? 1u : 0u);
        const OneItem gift{shown.rankList.at(0).vipRewardItemId, shown.rankList.at(0).vipRewardItemCount};
        EXPECT_EQ(gift.itemId == static_cast<int>(server::EItemId::Gem), passesBefore > 0);
        const int gemsBefore = gems();
        // The first frame isn't collected, and so arrives by mail.
        if (passesBefore > 0) {
            EXPECT_EQ(claim(1, true).errorCode, 0);
            EXPECT_EQ(gems(), gemsBefore + gift.count);
        }
        server->advanceTime(seasonDays * oneDay);
    }
    EXPECT_EQ(season().passport.rewardPreviewHeadList.size(), 1u) << "the mail with the frame has expired";
}

// A paid pass is always delivered. If the player has the one of this season, it is for the next season.
TEST_F(SeasonPass, APassPaidLateOrTwiceCountsForTheNextSeason) {
    const GC_Pay_Order_Rspd first = order(seasonPass), second = order(seasonPass), third = order(seasonPass);
    // The first payment activates the running season and the second one the season after it. The
    // third order stays unpaid until a season without a pass.
    EXPECT_EQ(pay(first).errorCode + pay(second).errorCode, 0);
    server->advanceTime(seasonDays * oneDay);
    EXPECT_EQ(season().passport.isActive, 1);
    server->advanceTime(seasonDays * oneDay);
    EXPECT_EQ(season().passport.isActive, 0);
    EXPECT_EQ(pay(third).errorCode, 0);
    EXPECT_EQ(season().passport.isActive, 1);
}

}  // namespace
