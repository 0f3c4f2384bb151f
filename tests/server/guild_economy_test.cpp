// Donated cards, the mine and the shops of a guild: everything is given once and renewed on time.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <set>

#include "common/messages/guild.h"
#include "common/messages/player.h"
#include "common/messages/social.h"
#include "server/guild/guild.h"
#include "server/handlers/items.h"
#include "server/job.h"
#include "tests/server/collection_command.h"
#include "tests/server/test_client.h"
#include "tests/server/test_guild.h"

namespace {

// Item ids of two hero cards of different rarity. The server grants requests for the first and
// refuses those for the second, and any replacement must keep this difference.
constexpr int commonCard = 20002, legendaryCard = 20001;

// A test client with a method for each guild action used here. Where a method returns an int, it
// is the errorCode of the reply: 0 if the server accepted the request.
struct Member : TestClient {
    using TestClient::TestClient;
    // Posts a request, restarts the server and posts the same request again, so that callers can
    // check that its effect happened once. The content is encoded a single time: both posts are
    // identical, and the server can recognise the repetition.
    template <class Reply, class Request>
    Reply sendAgainAfterRestart(RestartableServer& server, const Request& request) {
        const std::string content = Codec::EncodeRequest(request);
        post(request.GetCMD(), content);
        // The elapsed time is read before the restart and added again after it. Otherwise the
        // second post could meet other waiting times, limits or amounts of gold.
        const double secondsPassed = server->secondsPassed();
        server.restart();  // the client never received the reply
        server->advanceTime(secondsPassed);
        post(request.GetCMD(), content);
        const Reply* reply = received<Reply>();
        return reply ? *reply : Reply();
    }
    GC_Guild_DonateList_Rspd donations() { return ask<GC_Guild_DonateList_Rspd>(CG_Guild_DonateList_Rqst()); }
    GC_Guild_DonateRequest_Rspd requestCards(int hero) { return ask<GC_Guild_DonateRequest_Rspd>(cardRequest(hero)); }
    static CG_Guild_DonateRequest_Rqst cardRequest(int hero) {
        CG_Guild_DonateRequest_Rqst request;
        request.requestItemId = hero;
        request.requestItemCount = 500;  // the server always makes it 5
        return request;
    }
    // Offers one card, so a request for 5 takes five donations. Only the requestId of the wish is
    // sent, which is why tests can go on using an entry of an older list.
    static CG_Guild_Donate_Rqst donationFor(const GuildDonateData& wish) {
        CG_Guild_Donate_Rqst request;
        request.requestId = wish.requestId;
        request.donateItemCount = 1;
        return request;
    }
    int donate(const GuildDonateData& wish) { return ask<GC_Guild_Donate_Rspd>(donationFor(wish)).errorCode; }
    int claimWeeklyReward(int tier) {
        CG_Guild_DonationActivityReward_Rqst request;
        request.donationId = tier;
        return ask<GC_Guild_DonationActivityReward_Rspd>(request).errorCode;
    }
    BaseGold mineData() { return ask<GC_Base_Data_Rspd>(CG_Base_Data_Rqst()).baseGold; }
    int collectGold() { return ask<GC_Base_GoldReward_Rspd>(CG_Base_GoldReward_Rqst()).errorCode; }
    GC_Guild_ShopList_Rspd shops() { return ask<GC_Guild_ShopList_Rspd>(CG_Guild_ShopList_Rqst()); }
    GC_Guild_ShopBuy_Rspd buy(E_GuildShopType shop, int id) {
        CG_Guild_ShopBuy_Rqst request;
        request.shopType = shop;
        request.id = id;
        return ask<GC_Guild_ShopBuy_Rspd>(request);
    }
};

// Gives each test a new server with two players in one guild. The server is declared first because
// members are initialised in that order and both clients need it.
struct GuildEconomy : testing::Test {
    RestartableServer server;
    Member one{*server, "one"}, other{*server, "other"};
    GuildEconomy() {
        one.runDebugCommand("band 0");
        other.runDebugCommand("band 0");
    }
};

// Follows a request for 5 cards to its end. Amounts are compared with those read at the start, as
// the players may own such cards already.
TEST_F(GuildEconomy, ADonatedCardArrivesOnceThoughRepliesAreLost) {
    other.runDebugCommand("cards " + std::to_string(commonCard));
    const int asked = one.item(commonCard).count, given = other.item(commonCard).count;
    const GC_User_Data_Rspd before = other.data();
    EXPECT_EQ(one.sendAgainAfterRestart<GC_Guild_DonateRequest_Rspd>(server, Member::cardRequest(commonCard)).errorCode,
              0);
    const GC_Guild_DonateList_Rspd list = other.donations();
    ASSERT_EQ(list.donateList.size(), 1u);
    EXPECT_EQ(list.donateList[0].requesterUserId, one.id);
    EXPECT_EQ(list.donateList[0].requestItemCount, 5);

    EXPECT_EQ(
        other.sendAgainAfterRestart<GC_Guild_Donate_Rspd>(server, Member::donationFor(list.donateList[0])).errorCode,
        0);
    EXPECT_EQ(other.item(commonCard).count, given - 1);
    EXPECT_EQ(one.item(commonCard).count, asked + 1);
    EXPECT_EQ(other.data().coin, before.coin + 20);
    EXPECT_EQ(other.data().guildCoin, before.guildCoin + 2);
    EXPECT_EQ(one.donations().donateList.at(0).donateItemCount, 1);
    EXPECT_EQ(other.donations().donationData.score, 1);

    // One card has been given before, so these four complete the request. The next donation finds
    // nothing left to fill.
    for (int i = 0; i < 4; ++i) EXPECT_EQ(other.donate(list.donateList[0]), 0);
    EXPECT_NE(other.donate(list.donateList[0]), 0) << "only five cards were requested";
    EXPECT_EQ(one.item(commonCard).count, asked + 5);
    EXPECT_TRUE(other.donations().donateList.empty());
}

TEST_F(GuildEconomy, DonationsAndCardRequestsAreLimited) {
    EXPECT_NE(one.requestCards(0).errorCode, 0);
    one.runDebugCommand("cards " + std::to_string(legendaryCard));
    EXPECT_NE(one.requestCards(legendaryCard).errorCode, 0) << "legendary cards can't be requested";
    ASSERT_EQ(one.requestCards(commonCard).errorCode, 0);
    EXPECT_EQ(one.requestCards(commonCard).donateRequestCd, 8 * server::hour);
    const GuildDonateData own = one.donations().donateList.at(0);
    EXPECT_NE(one.donate(own), 0) << "players can't donate to themselves";

    // A player can donate ten common cards a day.
    Member third(*server, "third"), fourth(*server, "fourth");
    for (Member* member : {&third, &fourth}) {
        member->runDebugCommand("band 0");
        ASSERT_EQ(member->requestCards(commonCard).errorCode, 0);
    }
    // Up to ten cards are given away below. If other ran out of them earlier, the refusals would
    // have another cause than the daily limit.
    for (int i = 0; i < 2; ++i) other.runDebugCommand("cards " + std::to_string(commonCard));
    std::vector<int> errors;
    // Three requests for 5 cards are open, which makes 15 attempts: the first ten fill two
    // requests, and the last five are refused. The loop keeps the reply alive, so donating doesn't
    // change the list it runs through.
    for (const GuildDonateData& wish : other.donations().donateList)
        for (int i = 0; i < 5; ++i) errors.push_back(other.donate(wish));
    EXPECT_EQ(std::ranges::count(errors, 0), 10);
    EXPECT_EQ(std::ranges::count(errors, static_cast<int>(EGuildError::NoMoreToday)), 5);

    // One request is still unfilled. No time has passed since it was made, so this is the last
    // second of its eight hours.
    server->advanceTime(8 * server::hour - 1);
    EXPECT_EQ(other.donations().donateList.size(), 1u);
    server->advanceTime(1);
    EXPECT_TRUE(other.donations().donateList.empty()) << "requests must expire after eight hours";
    server->advanceTime(server::day);
    ASSERT_EQ(third.requestCards(commonCard).errorCode, 0);
    ASSERT_EQ(fourth.requestCards(commonCard).errorCode, 0);
    EXPECT_EQ(other.donate(other.donations().donateList.at(0)), 0) << "the limit must be renewed each day";
    third.runDebugCommand("guild 0");
    EXPECT_EQ(other.donations().donateList.size(), 1u) << "the request of a member who left must be removed";
    EXPECT_NE(third.donations().errorCode, 0);
}

// A score of 25 reaches two of the four tiers. The first is claimed and the second is left, so the
// reset must mail just that one. Later, a player who left the guild before the reset must get a
// mail, too.
TEST_F(GuildEconomy, WeeklyRewardsAreGivenOnceAndUnclaimedOnesAreMailed) {
    one.runDebugCommand("score 25");
    const GC_Guild_DonateList_Rspd list = one.donations();
    ASSERT_EQ(list.donationConfig.configList.size(), 4u);
    for (const DonationActivityConfigItem& tier : list.donationConfig.configList) {
        EXPECT_FALSE(tier.itemList.empty());
        EXPECT_FALSE(tier.iconAtlas.empty());
    }
    EXPECT_EQ(list.donationData.rewardFlag2, 1);
    EXPECT_EQ(list.donationData.rewardFlag3, 0);
    const int coins = one.data().guildCoin;
    EXPECT_EQ(one.claimWeeklyReward(1), 0);
    EXPECT_NE(one.claimWeeklyReward(1), 0);
    EXPECT_NE(one.claimWeeklyReward(3), 0);
    EXPECT_EQ(one.data().guildCoin, coins + 20);
    server->advanceTime(list.donationData.resetTime);
    EXPECT_EQ(one.donations().donationData.score, 0);
    const GC_Mail_List_Rspd mail = one.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst());
    ASSERT_FALSE(mail.mailList.empty());
    // If the claimed reward were mailed again, there would be a second item here.
    ASSERT_EQ(mail.mailList.back().itemList.size(), 1u) << "only the second reward was left";
    EXPECT_EQ(mail.mailList.back().itemList[0].count, 10);

    one.runDebugCommand("score 50");
    one.claimWeeklyReward(4);
    const GC_Chest_RewardList_Rspd* chest = one.received<GC_Chest_RewardList_Rspd>();
    ASSERT_TRUE(chest);
    EXPECT_FALSE(chest->itemList.empty()) << "the player must see what the chest contained";

    other.runDebugCommand("score 25");
    other.runDebugCommand("guild 0");
    server->advanceTime(7 * server::day);
    other.logIn("other");
    EXPECT_EQ(other.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList.size(), 3u)
        << "two greetings, and the reward of the guild that the player has left";
}

// The mine yields 20 gold an hour for eight hours, thus 30 after 90 minutes and 160 in the end.
// One second before that it holds 28799 * 20 / 3600 = 159.99, shown as 159. Once full, it stays at
// 160.
TEST_F(GuildEconomy, TheMineFillsOverTimeAndItsGoldIsCollectedOnce) {
    BaseGold mineData = one.mineData();
    EXPECT_EQ(mineData.currentGold, 0);
    EXPECT_EQ(mineData.fullSec, 8 * server::hour);
    server->advanceTime(90 * 60);
    EXPECT_EQ(one.mineData().currentGold, 30);
    server->advanceTime(mineData.fullSec - 90 * 60 - 1);
    EXPECT_EQ(one.mineData().currentGold, mineData.outputLimit - 1);
    server->advanceTime(1);
    EXPECT_EQ(one.mineData().currentGold, mineData.outputLimit);
    server->advanceTime(server::day);
    EXPECT_EQ(one.mineData().currentGold, mineData.outputLimit);
    EXPECT_EQ(one.mineData().fullSec, 0);

    const int gold = one.data().coin;
    EXPECT_EQ(one.sendAgainAfterRestart<GC_Base_GoldReward_Rspd>(server, CG_Base_GoldReward_Rqst()).errorCode, 0);
    EXPECT_EQ(one.data().coin, gold + mineData.outputLimit);
    EXPECT_NE(one.collectGold(), 0);

    using LevelUp = CG_Base_GoldLvUp_Rqst;
    EXPECT_NE(one.ask<GC_Base_GoldLvUp_Rspd>(LevelUp()).errorCode, 0) << "the player has no runes";
    // The next level costs 5 runes and 400 coins. Balances are read after these gifts, so paying
    // twice for the repeated request would show as 10 runes and 800 coins.
    one.runDebugCommand("runes 5");
    one.runDebugCommand("coin 400");
    // An hour at the first level gives 20 gold, which must not be recalculated with the output of
    // the new level.
    server->advanceTime(server::hour);
    const GC_User_Data_Rspd rich = one.data();
    EXPECT_EQ(one.sendAgainAfterRestart<GC_Base_GoldLvUp_Rspd>(server, LevelUp()).errorCode, 0);
    EXPECT_EQ(one.data().coin, rich.coin - 400);
    EXPECT_EQ(one.data().runeData.spriteBlue, rich.runeData.spriteBlue - 5);
    mineData = one.mineData();
    EXPECT_EQ(mineData.level, 2);
    EXPECT_EQ(mineData.currentGold, 20) << "a new level must not change the gold in the mine";
    one.runDebugCommand("mine 20");
    EXPECT_EQ(one.mineData().outputNext, one.mineData().output);
    EXPECT_NE(one.ask<GC_Base_GoldLvUp_Rspd>(LevelUp()).errorCode, 0);
}

// The mystery shop chooses its items once a day. The player's heroes may reach the highest level later on that day.
TEST_F(GuildEconomy, TheMysteryShopReplacesCardsThatThePlayerNoLongerNeeds) {
    // The shop lists legendary cards under this general id, and only the reply to a purchase names
    // the hero. The test therefore looks for the id in the list, but checks the quality of what
    // was bought.
    constexpr int anyLegend = static_cast<int>(server::EItemId::LegendCard);
    one.runDebugCommand("cup 2000");
    one.runDebugCommand("purse 1000");
    // Returns the row of the offer with legendary cards, or 0 if there is none today.
    const auto findOffer = [&] {
        for (const GuildShopItem& item : one.shops().mysteryShopList)
            if (item.itemId == anyLegend) return item.id;
        return 0;
    };
    // The offer may be missing on some days. The limit of 30 days ends the search if it doesn't
    // appear at all.
    for (int day = 0; day < 30 && findOffer() == 0; ++day) server->advanceTime(server::day);
    const int row = findOffer();
    ASSERT_NE(row, 0);
    one.runDebugCommand("complete 3");  // all legendary heroes reach the highest level
    EXPECT_EQ(findOffer(), 0);
    const auto bought = one.buy(E_GuildShopType::Mystery, row).itemList;
    ASSERT_FALSE(bought.empty());
    EXPECT_NE(server::Tables({sourceDir() + "/content/tables"}).number("hero_mobile", bought[0].itemId, "quality"), 3);
}

TEST_F(GuildEconomy, ShopsSellWhatTheyShowAndKeepTheirLimits) {
    using Shop = E_GuildShopType;
    one.runDebugCommand("purse 1000");
    const GC_Guild_ShopList_Rspd today = one.shops();
    ASSERT_EQ(today.mysteryShopList.size(), 6u);
    ASSERT_FALSE(today.guildShopList.empty());
    // An item may be offered in several rows if their counts differ, so the pair of both must be
    // unique. For a pair already in the set, emplace returns false as its second value.
    std::set<std::pair<int, int>> offers;
    for (const GuildShopItem& item : today.guildShopList)
        EXPECT_TRUE(offers.emplace(item.itemId, item.count).second) << item.id << " is offered twice";
    const GuildShopItem row = today.guildShopList[0];
    EXPECT_EQ(row.buyType, 2);
    const int coins = one.data().guildCoin;
    for (int i = 0; i < row.buyCountLimit; ++i) EXPECT_EQ(one.buy(Shop::Guild, row.id).errorCode, 0);
    EXPECT_NE(one.buy(Shop::Guild, row.id).errorCode, 0);
    EXPECT_EQ(one.data().guildCoin, coins - row.buyCountLimit * row.currencyValue);
    EXPECT_NE(one.buy(Shop::Mystery, row.id).errorCode, 0) << "this shop doesn't sell the item";
    EXPECT_NE(one.buy(Shop::Guild, 12345).errorCode, 0);

    for (const GuildShopItem& item : today.mysteryShopList) {
        const GC_Guild_ShopBuy_Rspd bought = one.buy(Shop::Mystery, item.id);
        EXPECT_EQ(bought.errorCode, 0) << item.id;
        EXPECT_FALSE(bought.itemList.empty()) << item.id;
        EXPECT_NE(one.buy(Shop::Mystery, item.id).errorCode, 0) << "each item is sold once a day";
    }
    EXPECT_NE(other.buy(Shop::Guild, row.id).errorCode, 0) << "the player has no guild coins";
    // The shops are renewed at different times: the mystery shop starts again first, while the
    // guild shop still counts the earlier purchases. The second wait uses the newer reply, because
    // the times are counted from the moment of the request.
    server->advanceTime(today.mysteryShopRefreshTime);
    const GC_Guild_ShopList_Rspd tomorrow = one.shops();
    EXPECT_EQ(tomorrow.mysteryShopList[0].buyCount, 0);
    EXPECT_EQ(tomorrow.guildShopList[0].buyCount, row.buyCountLimit);
    server->advanceTime(tomorrow.guildShopRefreshTime);
    EXPECT_EQ(one.shops().guildShopList[0].buyCount, 0) << "the limit must be renewed each month";
}

// HALFBOARD_GUILD_WEEKS sets how many weeks are simulated.
TEST(GuildWeek, GivesTheExpectedGoldCardsAndRewards) {
    TestServer server(TestServer::optionsWithResidents(20));
    Member player(server, "one");
    player.runDebugCommand("band 14");
    const char* const weeksSetting = std::getenv("HALFBOARD_GUILD_WEEKS");
    const int weeks = weeksSetting ? std::atoi(weeksSetting) : 1;
    int mined = 0, given = 0, asked = 0, bought = 0, tiers = 0, fewest = 100, most = 0;
    for (int hour = 0; hour < weeks * 7 * 24; ++hour) {
        server.advanceTime(server::hour);
        // The player acts every fourth hour, 42 times a week. As an hour passes before each check,
        // the visits of a week happen after 1, 5, 9 and up to 165 hours.
        if (hour % 4 != 0) continue;
        mined += player.mineData().currentGold;
        player.collectGold();
        const GC_Guild_DonateList_Rspd list = player.donations();
        const auto open = static_cast<int>(std::ranges::count_if(
            list.donateList, [&](const GuildDonateData& wish) { return wish.requesterUserId != player.id; }));
        // The first visit is left out of the minimum, as the residents have had just one hour to
        // make requests.
        if (hour >= 4) fewest = std::min(fewest, open);
        most = std::max(most, open);
        for (const GuildDonateData& wish : list.donateList) {
            if (wish.requesterUserId == player.id) continue;
            player.runDebugCommand("cards " + std::to_string(wish.requestItemId));
            given += player.donate(wish) == 0;
        }
        // A new request is possible after eight hours, so every second visit succeeds. That makes
        // 3 a day and 21 a week.
        asked += player.requestCards(commonCard).errorCode == 0;
        for (int tier = 1; tier <= 4; ++tier) tiers += player.claimWeeklyReward(tier) == 0;
        for (const GuildShopItem& item : player.shops().guildShopList)
            bought += player.buy(E_GuildShopType::Guild, item.id).errorCode == 0;
    }
    std::printf(
        "%d weeks: %d gold mined, %d cards donated, %d requests for cards, %d rewards, %d purchases, %d to %d open "
        "requests of others\n",
        weeks, mined, given, asked, tiers, bought, fewest, most);
    // The last visit comes three hours before the end, so 60 gold is still in the mine: 165 * 20 =
    // 3300 instead of 3360 in one week. The tolerance of 100 covers this for any number of weeks.
    EXPECT_NEAR(mined, weeks * 7 * 24 * 20, 100) << "no gold may be lost if the player collects it every four hours";
    EXPECT_GE(fewest, 1);
    EXPECT_LE(most, 5);
    EXPECT_NEAR(asked, weeks * 21, 2);
    EXPECT_GE(given, weeks * 25);
    EXPECT_GE(tiers, weeks * 3);
    EXPECT_GT(bought, 0);
}

TEST(GuildHelp, ResidentsDonateRequestedCards) {
    TestServer server(TestServer::optionsWithResidents(20));
    Member player(server, "one");
    player.runDebugCommand("band 3");
    const int before = player.item(commonCard).count;
    ASSERT_EQ(player.requestCards(commonCard).errorCode, 0);
    server.advanceTime(3 * 60);
    EXPECT_EQ(player.item(commonCard).count, before + 1);
    // Residents have given one card by now. The ten further steps leave time for more than the
    // four missing cards, so the final count also shows that they stop at 5.
    for (int i = 0; i < 10; ++i) {
        server.advanceTime(3 * 60);
        player.donations();
    }
    EXPECT_EQ(player.item(commonCard).count, before + 5);
}

}  // namespace
