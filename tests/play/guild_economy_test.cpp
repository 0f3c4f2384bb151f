// A guild's card requests, mine and shop, also with impatient taps and network faults.
#include "client/account/account_prox.h"
#include "client/core/event_ctrl.h"
#include "client/core/time_utils.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/heroes/talent_proxy.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/guild.h"
#include "server/guild/guild.h"
#include "tests/play/play_test.h"
#include "tests/server/test_client.h"
#include "tests/server/test_guild.h"

namespace {

// The number of both the hero and the cards, as in the commands "hero 20002" and "cards 20002".
constexpr int pipsCards = 20002;

// The base of the tests of the guild: a game, and a neighbour in the same guild who acts by
// requests alone. He makes it possible to see both sides of a donation.
class GuildEconomy : public PlayTest {
  protected:
    // The given commands run after the player has joined, so that those about the guild find him
    // in one. It returns when the guild's data have reached the client and no popup covers the
    // lobby.
    void startGame(std::initializer_list<std::string> commands) {
        start();
        member.emplace(game().server(), "neighbour");
        member->runDebugCommand("band 0");  // the first member becomes the leader
        ASSERT_TRUE(game().enterGame());
        game().runDebugCommands({"band 0"});
        game().runDebugCommands(commands);
        ASSERT_TRUE(happensSoon([] { return !GuildProxy::inst().mData.guildId.empty(); }));
        game().closePopups();
    }
    // Opens the list of card requests, in which two members ask for the same cards.
    void openTwoRequests() {
        startGame({"hero 20002", "cards 20002"});
        TestClient another(game().server(), "another");
        another.runDebugCommand("band 0");
        // Both members send the same request, first the neighbour and then the other one, who is
        // needed only for this. The button in row 1 proves that both rows are there.
        CG_Guild_DonateRequest_Rqst request;
        request.requestItemId = pipsCards;
        for (TestClient* one : {&*member, &another})
            ASSERT_EQ(one->ask<GC_Guild_DonateRequest_Rspd>(request).errorCode, 0);
        GuildProxy::inst().DonateListRqst();
        ASSERT_TRUE(showsSoon("GuildDonationView/donationList/1/donateBtn"));
        game().run(0.5);
    }
    static int countCards() { return ItemProxy::inst().GetItemCount(pipsCards); }
    // Injects the fault into the replies to this request while `tapTwice` runs.
    void runWithFaults(const ReplyFault& fault, int command, const std::function<void()>& tapTwice) {
        // Limits the fault to one command, so that the rest of the traffic stays as it is. The
        // fault lasts for its `seconds`; then 5 more without faults let the client and the server
        // agree again before anything is counted.
        server::InjectedFaults faults = fault.faults;
        faults.command = command;
        game().server().injectFaults(faults);
        tapTwice();
        game().run(fault.seconds);
        game().server().injectFaults({});
        game().run(5);
    }
    // Optional because it needs the server, which is there only after start().
    std::optional<TestClient> member;
};

TEST_F(GuildEconomy, ACardRequestIsFilledByAnotherMember) {
    startGame({"hero 20002"});
    GuildProxy::inst().DonateListRqst();
    ASSERT_TRUE(showsSoon("GuildDonationView/quietNote"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("GuildDonationView/createBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("GuildDonateRqstView/up_List/0"));
    ASSERT_TRUE(game().tap("GuildDonateRqstView/searchBtn"));
    // An impatient second tap. Its result isn't checked, as the first may have closed the window
    // already.
    game().tap("GuildDonateRqstView/searchBtn");
    ASSERT_TRUE(happensSoon([&] { return !game().shows("GuildDonateRqstView"); }));
    ASSERT_TRUE(showsSoon("GuildDonationView/donationList/0/waiting"));
    EXPECT_FALSE(game().shows("GuildDonationView/donationList/0/donateBtn")) << "players can't donate to themselves";
    // The client must know of the waiting time before the next tap, or that tap would prove
    // nothing.
    ASSERT_TRUE(happensSoon([] { return GuildProxy::inst().mData.donateRequestCd > 0; }));
    game().tap("GuildDonationView/createBtn");
    game().run(0.5);
    EXPECT_FALSE(game().shows("GuildDonateRqstView")) << "the next request for cards must wait";

    // The window offered the hero, so the test reads from the list which one was asked for.
    const int hero = GuildProxy::inst().DonateList.donateList.at(0).requestItemId;
    const int before = ItemProxy::inst().GetItemCount(hero);
    member->runDebugCommand("hero " + std::to_string(hero));
    const GC_Guild_DonateList_Rspd list = member->ask<GC_Guild_DonateList_Rspd>(CG_Guild_DonateList_Rqst());
    CG_Guild_Donate_Rqst donation;
    // The neighbour takes the number of the request from the list that he gets himself, as his own
    // game would.
    donation.requestId = list.donateList.at(0).requestId;
    ASSERT_EQ(member->ask<GC_Guild_Donate_Rspd>(donation).errorCode, 0);
    EXPECT_TRUE(happensSoon([&] { return ItemProxy::inst().GetItemCount(hero) == before + 1; }))
        << "the donated card must arrive without a request";
    game().pressBack();
    game().run(0.5);
    EXPECT_FALSE(game().shows("GuildDonationView"));
}

TEST_F(GuildEconomy, ARequestThatIsFilledKeepsItsRow) {
    // An ASSERT that fails in openTwoRequests leaves only that function. This ends the test as
    // well.
    ASSERT_NO_FATAL_FAILURE(openTwoRequests());
    const int before = countCards();
    const std::string first = game().text("GuildDonationView/donationList/0/memberName");
    // Five of the eight taps fill the request. The other three must do nothing: if the filled row
    // vanished, the next one would move up under the finger and its member would get the cards.
    for (int taps = 0; taps < 8; ++taps) {
        game().tap("GuildDonationView/donationList/0/donateBtn");
        game().run(1.5);
    }
    EXPECT_EQ(countCards(), before - 5) << "only one member may get the cards";
    EXPECT_EQ(game().text("GuildDonationView/donationList/0/memberName"), first);
    EXPECT_TRUE(game().tap("GuildDonationView/donationList/1/donateBtn"));
    EXPECT_TRUE(happensSoon([&] { return countCards() == before - 6; }));
}

TEST_F(GuildEconomy, CardsGoToTwoMembersInQuickSuccession) {
    ASSERT_NO_FATAL_FAILURE(openTwoRequests());
    const int before = countCards();
    EXPECT_TRUE(game().tap("GuildDonationView/donationList/0/donateBtn"));
    // A short pause, so that the second donation follows while the first may still be under way.
    // Neither may swallow the other: two cards must go.
    game().run(0.3);
    EXPECT_TRUE(game().tap("GuildDonationView/donationList/1/donateBtn"));
    EXPECT_TRUE(happensSoon([&] { return countCards() == before - 2; }));
}

TEST_F(GuildEconomy, ANewDayResetsTheOpenDonationWindow) {
    startGame({"hero 20002"});
    GuildProxy::inst().DonateListRqst();
    ASSERT_TRUE(showsSoon("GuildDonationView"));
    GuildData& guild = GuildProxy::inst().mData;
    // Changes only the client's own copy, through the reference. So the zero that is awaited below
    // must come from the renewal.
    guild.donateCoin = guild.donateCoinMax;  // the most that a player may donate a day
    // A whole day, so that the date changes whatever the time is now.
    game().runDebugCommands({"time 86400"});
    EXPECT_TRUE(happensSoon([&] { return guild.donateCoin == 0; })) << "the daily limit must be renewed";
    EXPECT_TRUE(game().shows("GuildDonationView"));
}

TEST_F(GuildEconomy, TheRulesCountTheCardsThatATalentAllows) {
    startGame({"hero 20002", "exp 5000"});
    constexpr int openHouse = 62013;
    // The test is about the last one; the other two are only its conditions. Each must have
    // arrived before the next is asked for.
    for (const int talent : {62033, 62023, openHouse}) {  // each requires the one before it
        TalentProxy::inst().TalentLevelUp(talent);
        ASSERT_TRUE(happensSoon([&] { return TalentProxy::inst().LevelOf(talent) == 1; })) << talent;
    }
    GuildProxy::inst().DonateListRqst();
    ASSERT_TRUE(showsSoon("GuildDonationView"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("GuildDonationView/tipBtn"));
    EXPECT_EQ(game().text("GuildDonateTipView/mid3_1Txt"), "Common cards: 11");
    EXPECT_EQ(game().text("GuildDonateTipView/mid3_2Txt"), "or rare cards: 5");
}

TEST_F(GuildEconomy, TheOpenDonationWindowKeepsTime) {
    startGame({"hero 20002"});
    ASSERT_EQ(
        member->ask<GC_Guild_DonateRequest_Rspd>(CG_Guild_DonateRequest_Rqst{.requestItemId = pipsCards}).errorCode, 0);
    GuildProxy::inst().DonateListRqst();
    ASSERT_TRUE(showsSoon("GuildDonationView/donationList/0/donateBtn"));
    GC_Guild_Data_Rspd reply;
    // A copy of the present data, so that the made-up reply changes nothing but the waiting time.
    // It goes through EventCtrl like a reply from the server.
    reply.guildData = GuildProxy::inst().mData;
    reply.guildData.donateRequestCd = 3;  // seconds until the player can ask for cards again
    reply.timestamp = static_cast<int>(TimeUtils::ServerTime());
    EventCtrl::inst().ServerRspd(reply);
    // Half of the 3 seconds: the button must still be grey. After the 3 seconds further down, 4.5
    // have passed and it must be free again, though no new data were asked for.
    game().run(1.5);
    const auto isGrey = [&] { return game().find("GuildDonationView/createBtn")->greyed(); };
    EXPECT_TRUE(isGrey());
    // The age of the request must go on, too, while the window stays open.
    const std::string age = game().text("GuildDonationView/donationList/0/item_time");
    game().run(3);
    EXPECT_FALSE(isGrey());
    EXPECT_NE(game().text("GuildDonationView/donationList/0/item_time"), age);
}

TEST_F(GuildEconomy, ASecondPurchaseBeforeTheFirstReplyCounts) {
    startGame({"purse 100"});
    GuildSys::inst().ShowGuildShopView(E_GuildShopType::Guild);
    ASSERT_TRUE(showsSoon("GuildShopView/shopItemContent/list/1"));
    game().run(0.5);
    // Only one purchase is delayed. The second follows about 0.2 seconds after the first, well
    // within its delay of one second, so the game has to keep two purchases apart.
    game().server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1, .command = CG_Guild_ShopBuy_Rqst::wCmd, .times = 1});
    for (const char* row : {"0", "1"}) {
        ASSERT_TRUE(game().tap("GuildShopView/shopItemContent/list/" + std::string(row)));
        game().run(0.2);
        ASSERT_TRUE(game().tap("BuyItemSureView/BuyBtn"));
    }
    const std::vector<GuildShopItem>& shop = GuildProxy::inst().guildShopList;
    EXPECT_TRUE(happensSoon([&] { return shop.at(0).buyCount == 1 && shop.at(1).buyCount == 1; }));
}

// The same guild, with one fault of the replies for each case.
class GuildEconomyWithReplyFaults : public GuildEconomy, public testing::WithParamInterface<ReplyFault> {};

// Does three things that pay or cost something, each with two quick taps under the fault: a
// donated card, the gold of the mine, a purchase in the shop. Each must count exactly once, also
// when a lost reply makes the client ask again.
TEST_P(GuildEconomyWithReplyFaults, PaysAndDeliversOnce) {
    startGame({"hero 20002", "mine 1", "purse 100"});
    CG_Guild_DonateRequest_Rqst request;
    request.requestItemId = pipsCards;
    ASSERT_EQ(member->ask<GC_Guild_DonateRequest_Rspd>(request).errorCode, 0);
    // Both sides are counted, so that a card can neither vanish on its way nor arrive twice.
    const int own = countCards(), others = member->item(pipsCards).count;

    GuildProxy::inst().DonateListRqst();
    ASSERT_TRUE(showsSoon("GuildDonationView/donationList/0/donateBtn"));
    game().run(0.5);
    const std::string give = "GuildDonationView/donationList/0/donateBtn";
    runWithFaults(GetParam(), CG_Guild_Donate_Rqst::wCmd, [&] {
        EXPECT_TRUE(game().tap(give));
        // The impatient second tap. It may hit or miss; only the number of cards counts.
        game().tap(give);
    });
    EXPECT_EQ(countCards(), own - 1);
    EXPECT_EQ(member->item(pipsCards).count, others + 1);
    // The mine and the shop then run on what the server has kept.
    game().restartServer();
    game().pressBack();
    game().run(1);

    uiWindowManager::inst().ShowWindow("GuildGoldView");
    // The gold must have reached the client before the taps. These 100 are what is added to the
    // coins below.
    ASSERT_TRUE(happensSoon([] { return GuildProxy::inst().baseData.currentGold == 100; }));
    game().run(0.5);
    const int gold = gameDataPorx::inst()._data.coin;
    runWithFaults(GetParam(), CG_Base_GoldReward_Rqst::wCmd, [&] {
        EXPECT_TRUE(game().tap("GuildGoldView/getRewardBtn"));
        game().tap("GuildGoldView/getRewardBtn");
    });
    EXPECT_EQ(gameDataPorx::inst()._data.coin, gold + 100);
    EXPECT_EQ(GuildProxy::inst().baseData.currentGold, 0);
    game().pressBack();
    game().run(1);

    GuildSys::inst().ShowGuildShopView(E_GuildShopType::Guild);
    ASSERT_TRUE(showsSoon("GuildShopView/shopItemContent/list/0"));
    game().run(0.5);
    const int coins = gameDataPorx::inst()._data.guildCoin;
    // A copy, because the purchase changes the list, and the price is needed afterwards.
    const GuildShopItem row = GuildProxy::inst().guildShopList.at(0);
    ASSERT_TRUE(game().tap("GuildShopView/shopItemContent/list/0"));
    game().run(0.5);
    runWithFaults(GetParam(), CG_Guild_ShopBuy_Rqst::wCmd, [&] {
        EXPECT_TRUE(game().tap("BuyItemSureView/BuyBtn"));
        game().tap("BuyItemSureView/BuyBtn");
    });
    // The price is taken once, though BuyBtn was tapped twice.
    EXPECT_EQ(gameDataPorx::inst()._data.guildCoin, coins - row.currencyValue);
    EXPECT_EQ(GuildProxy::inst().guildShopList.at(0).buyCount, 1);
    if (GetParam().seconds < 60) {  // a minute of damaged replies also costs the reply with the items
        EXPECT_TRUE(game().shows("OpenBoxView")) << "the player must see the bought items";
    }
}

INSTANTIATE_TEST_SUITE_P(Replies, GuildEconomyWithReplyFaults, replyFaults(), replyFaultName);

TEST_F(GuildEconomy, AFullMineShowsABadgeUntilItIsEmptiedOrTheGuildIsLeft) {
    startGame({"mine 1"});
    const auto hasBadge = [&] { return game().shows("MainView/botomlist/3/redPoint"); };
    GuildProxy::inst().BaseEvent();
    ASSERT_TRUE(happensSoon([] { return GuildProxy::inst().baseData.fullSec > 0; }));
    // Leaves 8 seconds until the mine is full. Two seconds later there must be no badge yet; then
    // it has to appear by itself, without a request from the test.
    game().runDebugCommands({"time " + std::to_string(GuildProxy::inst().baseData.fullSec - 8)});
    game().run(2);
    EXPECT_FALSE(hasBadge());
    ASSERT_TRUE(happensSoon(hasBadge)) << "the badge must appear in the open lobby";
    GuildProxy::inst().LevelRqst();
    EXPECT_TRUE(happensSoon([&] { return !hasBadge(); })) << "a mine that isn't full must have no badge";
    game().run(2);

    // The badge must come back with this command alone, without moving the time on.
    game().runDebugCommands({"band 0"});
    ASSERT_TRUE(happensSoon(hasBadge));
    game().closePopups();
    ASSERT_TRUE(game().tap("MainView/botomlist/3"));
    ASSERT_TRUE(showsSoon("GuildHallView/mineNews")) << "the badge in the guild must show that the mine is meant";
    // Collecting the gold must remove both signs, the one on the tab and the one in the guild's
    // hall.
    GuildProxy::inst().GetGoldEvent();
    EXPECT_TRUE(happensSoon([&] { return !hasBadge() && !game().shows("GuildHallView/mineNews"); }));

    // Moves the time on by all the seconds that the mine takes to fill, so that it is full again.
    // Coins and runes are for the next level.
    game().runDebugCommands({"coin 1000", "runes 100", "time " + std::to_string(GuildProxy::inst().baseData.fullSec)});
    game().run(1);
    GuildProxy::inst().BaseEvent();
    ASSERT_TRUE(happensSoon(hasBadge));
    GuildProxy::inst().LevelUpGoldEvent(0);
    EXPECT_TRUE(happensSoon([&] { return !hasBadge(); })) << "the mine holds more now";
}

TEST_F(GuildEconomy, TheMineCanBeLevelledUpWithGemsForMissingRunes) {
    // Coins and gems, but no runes, so the price can't be paid directly.
    startGame({"mine 4", "coin 1000", "gem 500"});
    uiWindowManager::inst().ShowWindow("GuildGoldView");
    ASSERT_TRUE(happensSoon([] { return GuildProxy::inst().baseData.level == 4; }));
    game().run(0.5);
    ASSERT_TRUE(game().tap("GuildGoldView/goldlevel_btn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("GuildGoldLevelUpView/ActiveBtn"));
    ASSERT_TRUE(showsSoon("MsgBoxView/okBtn")) << "the game must offer the missing runes";
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    // The consent must both buy the runes and raise the level, without another tap on ActiveBtn.
    ASSERT_TRUE(happensSoon([] { return GuildProxy::inst().baseData.level == 5; }));
    EXPECT_TRUE(happensSoon([&] { return !game().shows("GuildGoldLevelUpView"); }));
    // Only the missing runes are bought, and the new level uses them up.
    EXPECT_EQ(gameDataPorx::inst()._data.runeData.spriteRed, 0);
}

// The window is opened again before the first reply, which therefore leaves it open.
TEST_F(GuildEconomy, TheMineShowsTheNextPriceAfterALateLevelUp) {
    // Enough of everything, so that no question about missing runes comes in between.
    startGame({"mine 4", "coin 10000", "runes 1000"});
    uiWindowManager::inst().ShowWindow("GuildGoldView");
    ASSERT_TRUE(happensSoon([] { return GuildProxy::inst().baseData.level == 4; }));
    game().run(0.5);
    ASSERT_TRUE(game().tap("GuildGoldView/goldlevel_btn"));
    game().run(0.5);
    const std::string first = game().text("GuildGoldLevelUpView/goldTxt");
    // The reply comes 1.5 seconds late. The window is closed at once and opened again after half a
    // second, so about one second before the new level arrives.
    game().server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1.5, .command = CG_Base_GoldLvUp_Rqst::wCmd, .times = 1});
    ASSERT_TRUE(game().tap("GuildGoldLevelUpView/ActiveBtn"));
    game().pressBack();
    game().run(0.5);
    ASSERT_TRUE(game().tap("GuildGoldView/goldlevel_btn"));
    ASSERT_TRUE(happensSoon([] { return GuildProxy::inst().baseData.level == 5; }));
    // The reopened window first shows the price of level 4. It has to replace it when the level
    // changes beneath it.
    EXPECT_NE(game().text("GuildGoldLevelUpView/goldTxt"), first);
}

}  // namespace
