// A guild's cards, mine and shops as a player uses them, in a hurry and over a bad line.
#include <algorithm>

#include "client/account/account_prox.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/guild.h"
#include "server/guild/guild.h"
#include "tests/play/play_test.h"
#include "tests/server/caller.h"

namespace {

constexpr int pipsCards = 20002;

// "house 5" joins guild 5.
void moveIntoHouse(server::Context& context, const std::string& name, int guild, bool& known) {
    if (name != "house") return;
    server::joinGuild(context, std::to_string(guild), context.player->id, EGuildJob::Common);
    known = true;
}
const server::DebugCommand movingIn{&moveIntoHouse};

class GuildEconomy : public PlayTest {
  protected:
    void begin(std::initializer_list<std::string> gifts) {
        m_play = &start();
        ASSERT_TRUE(game().enterGame());
        game().debug({"house 5"});
        game().debug(gifts);
        ASSERT_TRUE(soon([] { return !GuildProxy::inst().mData.guildId.empty(); }));
        game().settle();
        neighbour.emplace(game().server(), "neighbour");
        neighbour->debug("house 5");
    }
    Practice& game() { return *m_play; }
    bool soon(const std::function<bool()>& condition) { return game().waitFor(condition, 15); }
    static int cards() { return ItemProxy::inst().GetItemCount(pipsCards); }
    int cardsOfNeighbour() {
        const GC_Item_Data_Rspd all = neighbour->ask<GC_Item_Data_Rspd>(CG_Item_Data_Rqst());
        const auto item = std::ranges::find(all.itemList, pipsCards, &OneItem::itemId);
        return item == all.itemList.end() ? 0 : item->count;
    }
    // Through one mishap with answers to this request.
    void trouble(const Mishap& mishap, int command, const std::function<void()>& tapTwice) {
        server::Misbehaviour kind = mishap.kind;
        kind.command = command;
        game().server().misbehave(kind);
        tapTwice();
        game().run(mishap.seconds);
        game().server().misbehave({});
        game().run(5);
    }
    std::optional<Caller> neighbour;

  private:
    Practice* m_play = nullptr;
};

TEST_F(GuildEconomy, APlayerAsksForCardsAndGetsThem) {
    begin({"hero 20002"});
    GuildProxy::inst().DonateListRqst();
    ASSERT_TRUE(soon([&] { return game().shows("GuildDonationView/quietNote"); }));
    game().run(0.5);
    ASSERT_TRUE(game().tap("GuildDonationView/createBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("GuildDonateRqstView/up_List/0"));
    ASSERT_TRUE(game().tap("GuildDonateRqstView/searchBtn"));
    game().tap("GuildDonateRqstView/searchBtn");
    ASSERT_TRUE(soon([&] { return !game().shows("GuildDonateRqstView"); }));
    ASSERT_TRUE(soon([&] { return game().shows("GuildDonationView/donationList/0/waiting"); }));
    EXPECT_FALSE(game().shows("GuildDonationView/donationList/0/donateBtn")) << "these are for him";
    ASSERT_TRUE(soon([] { return GuildProxy::inst().mData.donateRequestCd > 0; }));
    game().tap("GuildDonationView/createBtn");
    game().run(0.5);
    EXPECT_FALSE(game().shows("GuildDonateRqstView")) << "he has to wait";

    const int hero = GuildProxy::inst().DonateList.donateList.at(0).requestItemId;
    const int before = ItemProxy::inst().GetItemCount(hero);
    neighbour->debug("hero " + std::to_string(hero));
    const GC_Guild_DonateList_Rspd list = neighbour->ask<GC_Guild_DonateList_Rspd>(CG_Guild_DonateList_Rqst());
    CG_Guild_Donate_Rqst gift;
    gift.requestId = list.donateList.at(0).requestId;
    ASSERT_EQ(neighbour->ask<GC_Guild_Donate_Rspd>(gift).errorCode, 0);
    EXPECT_TRUE(soon([&] { return ItemProxy::inst().GetItemCount(hero) == before + 1; })) << "it comes by itself";
    game().back();
    game().run(0.5);
    EXPECT_FALSE(game().shows("GuildDonationView"));
}

TEST_F(GuildEconomy, WhoeverHasAllHisCardsKeepsHisPlace) {
    begin({"hero 20002", "cards 20002"});
    Caller another(game().server(), "another");
    another.debug("house 5");
    CG_Guild_DonateRequest_Rqst wish;
    wish.requestItemId = pipsCards;
    for (Caller* one : {&*neighbour, &another}) ASSERT_EQ(one->ask<GC_Guild_DonateRequest_Rspd>(wish).errorCode, 0);
    GuildProxy::inst().DonateListRqst();
    ASSERT_TRUE(soon([&] { return game().shows("GuildDonationView/donationList/1/donateBtn"); }));
    game().run(0.5);
    const int before = cards();
    const std::string first = game().text("GuildDonationView/donationList/0/memberName");
    for (int taps = 0; taps < 8; ++taps) {
        game().tap("GuildDonationView/donationList/0/donateBtn");
        game().run(1.5);
    }
    EXPECT_EQ(cards(), before - 5) << "nobody else got one";
    EXPECT_EQ(game().text("GuildDonationView/donationList/0/memberName"), first);
    EXPECT_TRUE(game().tap("GuildDonationView/donationList/1/donateBtn"));
    EXPECT_TRUE(soon([&] { return cards() == before - 6; }));
}

TEST_F(GuildEconomy, ANewDayBeginsUnderTheOpenWindow) {
    begin({"hero 20002"});
    GuildProxy::inst().DonateListRqst();
    ASSERT_TRUE(soon([&] { return game().shows("GuildDonationView"); }));
    GuildData& guild = GuildProxy::inst().mData;
    guild.donateCoin = guild.donateCoinMax;  // he has given all that he may
    game().debug({"time 86400"});
    EXPECT_TRUE(soon([&] { return guild.donateCoin == 0; })) << "he may give again";
    EXPECT_TRUE(game().shows("GuildDonationView"));
}

class TroubledGuildEconomy : public GuildEconomy, public testing::WithParamInterface<Mishap> {};

TEST_P(TroubledGuildEconomy, DoesEverythingOnce) {
    begin({"hero 20002", "mine 1", "purse 100"});
    CG_Guild_DonateRequest_Rqst wish;
    wish.requestItemId = pipsCards;
    ASSERT_EQ(neighbour->ask<GC_Guild_DonateRequest_Rspd>(wish).errorCode, 0);
    const int own = cards(), others = cardsOfNeighbour();

    GuildProxy::inst().DonateListRqst();
    ASSERT_TRUE(soon([&] { return game().shows("GuildDonationView/donationList/0/donateBtn"); }));
    game().run(0.5);
    const std::string give = "GuildDonationView/donationList/0/donateBtn";
    trouble(GetParam(), CG_Guild_Donate_Rqst::wCmd, [&] {
        EXPECT_TRUE(game().tap(give));
        game().tap(give);
    });
    EXPECT_EQ(cards(), own - 1);
    EXPECT_EQ(cardsOfNeighbour(), others + 1);
    game().restartServer();
    game().back();
    game().run(1);

    uiWindowManager::inst().ShowWindow("GuildGoldView");
    ASSERT_TRUE(soon([] { return GuildProxy::inst().baseData.currentGold == 100; }));
    game().run(0.5);
    const int gold = gameDataPorx::inst()._data.coin;
    trouble(GetParam(), CG_Base_GoldReward_Rqst::wCmd, [&] {
        EXPECT_TRUE(game().tap("GuildGoldView/getRewardBtn"));
        game().tap("GuildGoldView/getRewardBtn");
    });
    EXPECT_EQ(gameDataPorx::inst()._data.coin, gold + 100);
    EXPECT_EQ(GuildProxy::inst().baseData.currentGold, 0);
    game().back();
    game().run(1);

    GuildSys::inst().ShowGuildShopView(E_GuildShopType::Guild);
    ASSERT_TRUE(soon([&] { return game().shows("GuildShopView/shopItemContent/list/0"); }));
    game().run(0.5);
    const int coins = gameDataPorx::inst()._data.guildCoin;
    const GuildShopItem row = GuildProxy::inst().guildShopList.at(0);
    ASSERT_TRUE(game().tap("GuildShopView/shopItemContent/list/0"));
    game().run(0.5);
    trouble(GetParam(), CG_Guild_ShopBuy_Rqst::wCmd, [&] {
        EXPECT_TRUE(game().tap("BuyItemSureView/BuyBtn"));
        game().tap("BuyItemSureView/BuyBtn");
    });
    EXPECT_EQ(gameDataPorx::inst()._data.guildCoin, coins - row.currencyValue);
    EXPECT_EQ(GuildProxy::inst().guildShopList.at(0).buyCount, 1);
    if (GetParam().seconds < 60) {  // else that answer never came
        EXPECT_TRUE(game().shows("OpenBoxView")) << "he sees what he got";
    }
}

INSTANTIATE_TEST_SUITE_P(Replies, TroubledGuildEconomy, mishaps(), nameOfMishap);

TEST_F(GuildEconomy, AFullCartCallsUntilItIsEmptyOrTheGuildIsLeft) {
    begin({"mine 1"});
    const auto calls = [&] { return game().shows("MainView/botomlist/3/redPoint"); };
    GuildProxy::inst().BaseEvent();
    ASSERT_TRUE(soon([] { return GuildProxy::inst().baseData.fullSec > 0; }));
    game().debug({"time " + std::to_string(GuildProxy::inst().baseData.fullSec - 8)});
    game().run(2);
    EXPECT_FALSE(calls());
    ASSERT_TRUE(soon(calls)) << "while he looks on";
    GuildProxy::inst().LevelRqst();
    EXPECT_TRUE(soon([&] { return !calls(); })) << "nobody can collect it";
    game().run(2);

    game().debug({"house 5"});
    ASSERT_TRUE(soon(calls));
    game().settle();
    ASSERT_TRUE(game().tap("MainView/botomlist/3"));
    ASSERT_TRUE(soon([&] { return game().shows("GuildHallView/mineNews"); })) << "what it is about";
    GuildProxy::inst().GetGoldEvent();
    EXPECT_TRUE(soon([&] { return !calls() && !game().shows("GuildHallView/mineNews"); }));
}

TEST_F(GuildEconomy, TheMineGrowsWithGemsForWhatIsMissing) {
    begin({"mine 4", "coin 1000", "gem 500"});
    uiWindowManager::inst().ShowWindow("GuildGoldView");
    ASSERT_TRUE(soon([] { return GuildProxy::inst().baseData.level == 4; }));
    game().run(0.5);
    ASSERT_TRUE(game().tap("GuildGoldView/goldlevel_btn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("GuildGoldLevelUpView/ActiveBtn"));
    ASSERT_TRUE(soon([&] { return game().shows("MsgBoxView/okBtn"); })) << "some runes are missing";
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    ASSERT_TRUE(soon([] { return GuildProxy::inst().baseData.level == 5; }));
    EXPECT_TRUE(soon([&] { return !game().shows("GuildGoldLevelUpView"); }));
    EXPECT_EQ(gameDataPorx::inst()._data.runeData.spriteRed, 0);
}

}  // namespace
