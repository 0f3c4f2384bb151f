// Cards, mine and shops of a guild over the wire: what one gives another gets, once, and what time brings is right.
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
#include "server/residents.h"
#include "tests/server/caller.h"

namespace {

constexpr int pipsCard = 20002, legendsCard = 20001;

// "member 5" joins guild 5, "cards 20002" brings ten cards of this hero, "helpers 3": so many residents join his guild.
void prepare(server::Context& context, const std::string& name, int value, bool& known) {
    const std::string& id = context.player->id;
    known = known || name == "member" || name == "cards" || name == "helpers";
    if (name == "member") {
        if (!server::guildIdOf(context, id).empty()) server::leaveGuild(context, id);
        if (value > 0) server::joinGuild(context, std::to_string(value), id, EGuildJob::Common);
    }
    if (name == "cards") server::give(context, *context.player, value, 10);
    if (name == "helpers")
        for (const std::string& one : server::residentsNear(context, 0, value))
            server::joinGuild(context, server::guildIdOf(context, id), one, EGuildJob::Common);
}
const server::DebugCommand preparing{&prepare};

struct Member : Caller {
    using Caller::Caller;
    template <class Reply, class Request>
    Reply sendTwice(KeptServer& server, const Request& request) {
        const std::string content = Codec::EncodeRequest(request);
        post(request.GetCMD(), content);
        const double passed = server->passed();
        server.restart();  // the answer was lost
        server->pass(passed);
        post(request.GetCMD(), content);
        const Reply* reply = last<Reply>();
        return reply ? *reply : Reply();
    }
    GC_User_Data_Rspd data() { return ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()); }
    int cardsOf(int hero) {
        const GC_Item_Data_Rspd all = ask<GC_Item_Data_Rspd>(CG_Item_Data_Rqst());
        const auto item = std::ranges::find(all.itemList, hero, &OneItem::itemId);
        return item == all.itemList.end() ? 0 : item->count;
    }
    GC_Guild_DonateList_Rspd list() { return ask<GC_Guild_DonateList_Rspd>(CG_Guild_DonateList_Rqst()); }
    GC_Guild_DonateRequest_Rspd wish(int hero) { return ask<GC_Guild_DonateRequest_Rspd>(wishOf(hero)); }
    static CG_Guild_DonateRequest_Rqst wishOf(int hero) {
        CG_Guild_DonateRequest_Rqst request;
        request.requestItemId = hero;
        request.requestItemCount = 500;  // whatever is sent, it is five
        return request;
    }
    static CG_Guild_Donate_Rqst giftFor(const GuildDonateData& wish) {
        CG_Guild_Donate_Rqst request;
        request.requestId = wish.requestId;
        request.donateItemCount = 1;
        return request;
    }
    int give(const GuildDonateData& wish) { return ask<GC_Guild_Donate_Rspd>(giftFor(wish)).errorCode; }
    int claim(int tier) {
        CG_Guild_DonationActivityReward_Rqst request;
        request.donationId = tier;
        return ask<GC_Guild_DonationActivityReward_Rspd>(request).errorCode;
    }
    BaseGold mine() { return ask<GC_Base_Data_Rspd>(CG_Base_Data_Rqst()).baseGold; }
    int empty() { return ask<GC_Base_GoldReward_Rspd>(CG_Base_GoldReward_Rqst()).errorCode; }
    GC_Guild_ShopList_Rspd shops() { return ask<GC_Guild_ShopList_Rspd>(CG_Guild_ShopList_Rqst()); }
    GC_Guild_ShopBuy_Rspd buy(E_GuildShopType shop, int id) {
        CG_Guild_ShopBuy_Rqst request;
        request.shopType = shop;
        request.id = id;
        return ask<GC_Guild_ShopBuy_Rspd>(request);
    }
};

struct GuildEconomy : testing::Test {
    KeptServer server;
    Member one{*server, "one"}, other{*server, "other"};
    GuildEconomy() {
        one.debug("member 5");
        other.debug("member 5");
    }
};

TEST_F(GuildEconomy, ACardGoesFromOneToTheOtherOnceWhateverIsLost) {
    other.debug("cards " + std::to_string(pipsCard));
    const int asked = one.cardsOf(pipsCard), given = other.cardsOf(pipsCard);
    const GC_User_Data_Rspd before = other.data();
    EXPECT_EQ(one.sendTwice<GC_Guild_DonateRequest_Rspd>(server, Member::wishOf(pipsCard)).errorCode, 0);
    const GC_Guild_DonateList_Rspd list = other.list();
    ASSERT_EQ(list.donateList.size(), 1u);
    EXPECT_EQ(list.donateList[0].requesterUserId, one.id);
    EXPECT_EQ(list.donateList[0].requestItemCount, 5);

    EXPECT_EQ(other.sendTwice<GC_Guild_Donate_Rspd>(server, Member::giftFor(list.donateList[0])).errorCode, 0);
    EXPECT_EQ(other.cardsOf(pipsCard), given - 1);
    EXPECT_EQ(one.cardsOf(pipsCard), asked + 1);
    EXPECT_EQ(other.data().coin, before.coin + 20);
    EXPECT_EQ(other.data().guildCoin, before.guildCoin + 2);
    EXPECT_EQ(one.list().donateList.at(0).donateItemCount, 1);
    EXPECT_EQ(other.list().donationData.score, 1);

    for (int i = 0; i < 4; ++i) EXPECT_EQ(other.give(list.donateList[0]), 0);
    EXPECT_NE(other.give(list.donateList[0]), 0) << "five are all";
    EXPECT_EQ(one.cardsOf(pipsCard), asked + 5);
    EXPECT_TRUE(other.list().donateList.empty());
}

TEST_F(GuildEconomy, NobodyGivesOrAsksForMoreThanHeMay) {
    EXPECT_NE(one.wish(0).errorCode, 0);
    one.debug("cards " + std::to_string(legendsCard));
    EXPECT_NE(one.wish(legendsCard).errorCode, 0) << "legends aren't given away";
    ASSERT_EQ(one.wish(pipsCard).errorCode, 0);
    EXPECT_EQ(one.wish(pipsCard).donateRequestCd, 8 * server::hour);
    const GuildDonateData own = one.list().donateList.at(0);
    EXPECT_NE(one.give(own), 0) << "not to himself";

    // Ten plain cards are a day's work.
    Member third(*server, "third"), fourth(*server, "fourth");
    for (Member* member : {&third, &fourth}) {
        member->debug("member 5");
        ASSERT_EQ(member->wish(pipsCard).errorCode, 0);
    }
    for (int i = 0; i < 2; ++i) other.debug("cards " + std::to_string(pipsCard));
    std::vector<int> errors;
    for (const GuildDonateData& wish : other.list().donateList)
        for (int i = 0; i < 5; ++i) errors.push_back(other.give(wish));
    EXPECT_EQ(std::ranges::count(errors, 0), 10);
    EXPECT_EQ(std::ranges::count(errors, static_cast<int>(EGuildError::NoMoreToday)), 5);

    server->pass(8 * server::hour - 1);
    EXPECT_EQ(other.list().donateList.size(), 1u);
    server->pass(1);
    EXPECT_TRUE(other.list().donateList.empty()) << "nobody waits for ever";
    server->pass(server::day);
    ASSERT_EQ(third.wish(pipsCard).errorCode, 0);
    ASSERT_EQ(fourth.wish(pipsCard).errorCode, 0);
    EXPECT_EQ(other.give(other.list().donateList.at(0)), 0) << "a new day";
    third.debug("member 0");
    EXPECT_EQ(other.list().donateList.size(), 1u) << "he has left, and his request with him";
    EXPECT_NE(third.list().errorCode, 0);
}

TEST_F(GuildEconomy, GiftsOfTheWeekComeOnceAndLeftOnesByLetter) {
    one.debug("score 25");
    const GC_Guild_DonateList_Rspd list = one.list();
    ASSERT_EQ(list.donationConfig.configList.size(), 4u);
    for (const DonationActivityConfigItem& tier : list.donationConfig.configList) {
        EXPECT_FALSE(tier.itemList.empty());
        EXPECT_FALSE(tier.iconAtlas.empty());
    }
    EXPECT_EQ(list.donationData.rewardFlag2, 1);
    EXPECT_EQ(list.donationData.rewardFlag3, 0);
    const int coins = one.data().guildCoin;
    EXPECT_EQ(one.claim(1), 0);
    EXPECT_NE(one.claim(1), 0);
    EXPECT_NE(one.claim(3), 0);
    EXPECT_EQ(one.data().guildCoin, coins + 20);
    server->pass(list.donationData.resetTime);
    EXPECT_EQ(one.list().donationData.score, 0);
    const GC_Mail_List_Rspd mail = one.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst());
    ASSERT_FALSE(mail.mailList.empty());
    ASSERT_EQ(mail.mailList.back().itemList.size(), 1u) << "the second gift";
    EXPECT_EQ(mail.mailList.back().itemList[0].count, 10);

    one.debug("score 50");
    one.claim(4);
    const GC_Chest_RewardList_Rspd* chest = one.last<GC_Chest_RewardList_Rspd>();
    ASSERT_TRUE(chest);
    EXPECT_FALSE(chest->itemList.empty()) << "he sees what was in it";

    other.debug("score 25");
    other.debug("member 0");
    server->pass(7 * server::day);
    other.logIn("other");
    EXPECT_EQ(other.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList.size(), 3u)
        << "beside two greetings, though he has no guild any more";
}

TEST_F(GuildEconomy, TheMineFillsByItselfAndIsEmptiedOnce) {
    BaseGold mine = one.mine();
    EXPECT_EQ(mine.currentGold, 0);
    EXPECT_EQ(mine.fullSec, 8 * server::hour);
    server->pass(90 * 60);
    EXPECT_EQ(one.mine().currentGold, 30);
    server->pass(mine.fullSec - 90 * 60 - 1);
    EXPECT_EQ(one.mine().currentGold, mine.outputLimit - 1);
    server->pass(1);
    EXPECT_EQ(one.mine().currentGold, mine.outputLimit);
    server->pass(server::day);
    EXPECT_EQ(one.mine().currentGold, mine.outputLimit);
    EXPECT_EQ(one.mine().fullSec, 0);

    const int gold = one.data().coin;
    EXPECT_EQ(one.sendTwice<GC_Base_GoldReward_Rspd>(server, CG_Base_GoldReward_Rqst()).errorCode, 0);
    EXPECT_EQ(one.data().coin, gold + mine.outputLimit);
    EXPECT_NE(one.empty(), 0);

    using LevelUp = CG_Base_GoldLvUp_Rqst;
    EXPECT_NE(one.ask<GC_Base_GoldLvUp_Rspd>(LevelUp()).errorCode, 0) << "he has no runes";
    one.debug("runes 5");
    one.debug("coin 400");
    server->pass(server::hour);
    const GC_User_Data_Rspd rich = one.data();
    EXPECT_EQ(one.sendTwice<GC_Base_GoldLvUp_Rspd>(server, LevelUp()).errorCode, 0);
    EXPECT_EQ(one.data().coin, rich.coin - 400);
    EXPECT_EQ(one.data().runeData.spriteBlue, rich.runeData.spriteBlue - 5);
    mine = one.mine();
    EXPECT_EQ(mine.level, 2);
    EXPECT_EQ(mine.currentGold, 20) << "what was in the cart stays there";
    one.debug("mine 20");
    EXPECT_EQ(one.mine().outputNext, one.mine().output);
    EXPECT_NE(one.ask<GC_Base_GoldLvUp_Rspd>(LevelUp()).errorCode, 0);
}

TEST_F(GuildEconomy, ShopsSellWhatTheyShowAndNoMore) {
    using Shop = E_GuildShopType;
    one.debug("purse 1000");
    const GC_Guild_ShopList_Rspd today = one.shops();
    ASSERT_EQ(today.mysteryShopList.size(), 6u);
    ASSERT_FALSE(today.guildShopList.empty());
    std::set<std::pair<int, int>> goods;
    for (const GuildShopItem& item : today.guildShopList)
        EXPECT_TRUE(goods.emplace(item.itemId, item.count).second) << item.id << " has another price elsewhere";
    const GuildShopItem row = today.guildShopList[0];
    EXPECT_EQ(row.buyType, 2);
    const int coins = one.data().guildCoin;
    for (int i = 0; i < row.buyCountLimit; ++i) EXPECT_EQ(one.buy(Shop::Guild, row.id).errorCode, 0);
    EXPECT_NE(one.buy(Shop::Guild, row.id).errorCode, 0);
    EXPECT_EQ(one.data().guildCoin, coins - row.buyCountLimit * row.currencyValue);
    EXPECT_NE(one.buy(Shop::Mystery, row.id).errorCode, 0) << "it isn't there";
    EXPECT_NE(one.buy(Shop::Guild, 12345).errorCode, 0);

    for (const GuildShopItem& item : today.mysteryShopList) {
        const GC_Guild_ShopBuy_Rspd bought = one.buy(Shop::Mystery, item.id);
        EXPECT_EQ(bought.errorCode, 0) << item.id;
        EXPECT_FALSE(bought.itemList.empty()) << item.id;
        EXPECT_NE(one.buy(Shop::Mystery, item.id).errorCode, 0) << "one a day";
    }
    EXPECT_NE(other.buy(Shop::Guild, row.id).errorCode, 0) << "he has no coins";
    server->pass(today.mysteryShopRefreshTime);
    const GC_Guild_ShopList_Rspd tomorrow = one.shops();
    EXPECT_EQ(tomorrow.mysteryShopList[0].buyCount, 0);
    EXPECT_EQ(tomorrow.guildShopList[0].buyCount, row.buyCountLimit);
    server->pass(tomorrow.guildShopRefreshTime);
    EXPECT_EQ(one.shops().guildShopList[0].buyCount, 0) << "a new month";
}

// So many weeks with residents: HALFBOARD_GUILD_WEEKS.
TEST(GuildWeek, BringsWhatItShould) {
    server::Options options = TestServer::options();
    options.residents = 20;
    TestServer server(options);
    Member player(server, "one");
    player.debug("member 5");
    player.debug("helpers 14");
    const char* const wanted = std::getenv("HALFBOARD_GUILD_WEEKS");
    const int weeks = wanted ? std::atoi(wanted) : 1;
    int mined = 0, given = 0, asked = 0, bought = 0, tiers = 0, fewest = 100, most = 0;
    for (int hour = 0; hour < weeks * 7 * 24; ++hour) {
        server.pass(server::hour);
        if (hour % 4 != 0) continue;
        mined += player.mine().currentGold;
        player.empty();
        const GC_Guild_DonateList_Rspd list = player.list();
        const auto open = static_cast<int>(std::ranges::count_if(
            list.donateList, [&](const GuildDonateData& wish) { return wish.requesterUserId != player.id; }));
        if (hour >= 4) fewest = std::min(fewest, open);
        most = std::max(most, open);
        for (const GuildDonateData& wish : list.donateList) {
            if (wish.requesterUserId == player.id) continue;
            player.debug("cards " + std::to_string(wish.requestItemId));
            given += player.give(wish) == 0;
        }
        asked += player.wish(pipsCard).errorCode == 0;
        for (int tier = 1; tier <= 4; ++tier) tiers += player.claim(tier) == 0;
        for (const GuildShopItem& item : player.shops().guildShopList)
            bought += player.buy(E_GuildShopType::Guild, item.id).errorCode == 0;
    }
    std::printf(
        "%d weeks: %d gold mined, %d cards given, %d times asked, %d gifts, %d purchases, %d to %d wishes open\n",
        weeks, mined, given, asked, tiers, bought, fewest, most);
    EXPECT_NEAR(mined, weeks * 7 * 24 * 20, 100) << "whoever looks every four hours loses nothing";
    EXPECT_GE(fewest, 1);
    EXPECT_LE(most, 5);
    EXPECT_NEAR(asked, weeks * 21, 2);
    EXPECT_GE(given, weeks * 25);
    EXPECT_GE(tiers, weeks * 3);
    EXPECT_GT(bought, 0);
}

TEST(GuildHelp, ResidentsAnswerARequest) {
    server::Options options = TestServer::options();
    options.residents = 20;
    TestServer server(options);
    Member player(server, "one");
    player.debug("member 5");
    player.debug("helpers 3");
    const int before = player.cardsOf(pipsCard);
    ASSERT_EQ(player.wish(pipsCard).errorCode, 0);
    server.pass(3 * 60);
    EXPECT_EQ(player.cardsOf(pipsCard), before + 1);
    for (int i = 0; i < 10; ++i) {
        server.pass(3 * 60);
        player.list();
    }
    EXPECT_EQ(player.cardsOf(pipsCard), before + 5);
}

}  // namespace
