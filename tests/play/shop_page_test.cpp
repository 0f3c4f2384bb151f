// The shop page: its tabs, its offers, and what a tap buys.
#include "client/account/game_ad_manager.h"
#include "client/account/sdk_manager.h"
#include "client/activities/activity_proxy.h"
#include "client/config/item_config.h"
#include "client/core/time_utils.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/chest_cards.h"
#include "client/rewards/item_proxy.h"
#include "client/rewards/open_box_proxy.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/shop/shop_tabs.h"
#include "client/shop/shop_view.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/activities.h"
#include "common/messages/shop.h"
#include "engine/base/clock.h"
#include "engine/sdk/simulated_sdk.h"
#include "engine/toolkit/graph.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/scroll_pane.h"
#include "tests/play/play_test.h"
#include "tests/server/collection_command.h"
#include "ui_packages/ShopUI/UI_cardItemCom.h"
#include "ui_packages/ShopUI/UI_supplyGigtItem.h"

namespace {

using Kind = E_ShopOrderType;

// Opens the shop and gives the tests both of its sides: page() is the window on the screen, shop()
// the data behind it. page() is null while the shop isn't showing, so tests that leave it check
// that first. topOf() and tap() look up a tab that must exist. Many tests change shop() directly
// and then call RefreshItem(), because the page doesn't follow such a change at once.
class ShopPage : public PlayTest {
  protected:
    // Runs the commands before the shop opens and closes popups, which could catch the taps. The
    // fixed seed keeps the offers the same in each run. An ASSERT leaves only this function, so
    // callers wrap it in ASSERT_NO_FATAL_FAILURE.
    void startGame(std::initializer_list<std::string> commands = {}) {
        start({.seed = 1});
        ASSERT_TRUE(game().enterGame());
        game().runDebugCommands(commands);
        game().closePopups();
        ASSERT_TRUE(game().tap("MainView/botomlist/0"));
        game().run(1);
        // The tab for gold serves as the sign that the offers have arrived and the page has been
        // filled. The second after it lets the layout settle before positions are measured.
        ASSERT_TRUE(happensSoon([&] { return page() && page()->items.contains(Kind::GOLD); }));
        game().run(1);
    }
    static ShopView* page() { return uiWindowManager::inst().Showing<ShopView>(); }
    static ShopModel& shop() { return ShopProxy::inst().shopDatas; }
    // Returns the screen position of a tab's top.
    static float topOf(Kind type) { return page()->items.at(type)->gcom()->localToRoot(engine::Vec2{}).y; }
    void openTab(Kind type) {
        ShopSys::inst().ShopSkipToView(type, E_ShopSkipFrom::NONE);
        game().run(1);
    }
    // Taps a part of a tab.
    bool tap(Kind type, const std::string& part) {
        // The list addresses its rows by number, and the numbers change when tabs come and go, so
        // the row is looked up for each tap. If the tab is the fourth row, "chest1" becomes
        // "ShopView/content/ShopList/3/chest1".
        const auto* list = dynamic_cast<engine::ui::List*>(game().find("ShopView/content/ShopList"));
        const int index = list->childIndex(page()->items.at(type)->gcom());
        return game().tap("ShopView/content/ShopList/" + std::to_string(index) + "/" + part);
    }
};

TEST_F(ShopPage, HasATabForEachOpenOfferInOrder) {
    ASSERT_NO_FATAL_FAILURE(startGame({"cup 300"}));
    float last = 0;
    // Each tab must lie lower than the one before it in `items`, so the order of the page has to
    // follow the order of the kinds.
    for (const auto& [type, tab] : page()->items) {
        EXPECT_TRUE(ShopProxy::inst().CheckShopItemShow(type));
        EXPECT_GT(topOf(type), last);
        last = topOf(type);
    }
    EXPECT_EQ(page()->items.size(), 13u);
    // An offer closes and opens again.
    openTab(Kind::GEMS);
    const float before = topOf(Kind::GEMS);
    const auto cards = shop().cardShopData;
    // Without its data the tab for cards counts as closed. `cards` keeps the data, so that the
    // same offer can be put back below.
    shop().cardShopData.reset();
    page()->RefreshItem();
    game().run(0.2);
    EXPECT_FALSE(page()->items.contains(Kind::CARD));
    // If a tab above the gems vanished without the list scrolling to match, the gems would jump by
    // the height of that tab.
    EXPECT_NEAR(topOf(Kind::GEMS), before, 2) << "the visible row must keep its position";
    shop().cardShopData = cards;
    page()->RefreshItem();
    game().run(0.2);
    EXPECT_TRUE(page()->items.contains(Kind::CARD));
    EXPECT_NEAR(topOf(Kind::GEMS), before, 2);
}

TEST_F(ShopPage, ShowsTheRankThatOpensTheSeasonPass) {
    // The player gets no cups here, so the season pass is still locked and its button must name
    // the rank instead of a price.
    ASSERT_NO_FATAL_FAILURE(startGame());
    ShopSys::inst().ShowMazePassInfoView(E_OrderFrom::SeasonPass_ShopUI);
    game().run(1);
    EXPECT_EQ(game().text("MazePassInfoView/buyBtn"), "Opens at rank 3");
    EXPECT_TRUE(game().find("MazePassInfoView/buyBtn")->greyed());
}

// The windows of chests count the cards by themselves, and must agree with the server.
TEST_F(ShopPage, ChestsShowTheCardsThatTheServerGives) {
    constexpr int highestHeroLevel = 21;
    ASSERT_NO_FATAL_FAILURE(startGame({"cup 840"}));
    for (const bool isLegendAtTheTop : {false, true}) {
        // Runs only in the second pass, once for each of the 21 levels, to bring the legend to the
        // top. No legend cards may be left in the chests after that.
        for (int level = 0; level < highestHeroLevel && isLegendAtTheTop; ++level)
            game().runDebugCommands({"hero 20017"});  // the only legend at this rank
        int legendCards = 0;
        for (const ShopChestItem& chest : shop().chestShopData->chestList) {
            // The client's own count, made from the chest's configuration, is compared with the
            // counts that the server sent along with the same chest.
            const GuaranteedCards cards = GuaranteedCards::In(*ChestconfigManager::Instance().GetConfig(chest.itemId));
            EXPECT_EQ(cards.rare, chest.cardCountQ2);
            EXPECT_EQ(cards.legend, chest.cardCountQ3);
            legendCards += cards.legend;
        }
        // The first pass must find legend cards and the second none. Without this check the
        // comparison above could succeed with zeros on both sides.
        EXPECT_EQ(legendCards > 0, !isLegendAtTheTop);
    }
}

TEST_F(ShopPage, GivesFreeChestsAndAsksForTheNextOne) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    const auto takeChest = [&](const char* chest) {
        ASSERT_TRUE(tap(Kind::GRATIS_BOX, chest));
        // The result is ignored on purpose, since the tap may or may not still find the chest. The
        // number of requests below shows whether it did harm: two chests and four taps must lead
        // to two requests.
        tap(Kind::GRATIS_BOX, chest);  // a second, impatient tap
        ASSERT_NO_FATAL_FAILURE(closeRewards());
    };
    ASSERT_NO_FATAL_FAILURE(takeChest("chest1"));
    EXPECT_FALSE(tap(Kind::GRATIS_BOX, "chest1")) << "a taken free chest can't be tapped";
    ASSERT_NO_FATAL_FAILURE(takeChest("chest2"));
    EXPECT_EQ(game().server().requestCount(CG_Shop_FreeChest_Rqst::wCmd), 2);
    // The time of the next free chest comes while the page is open.
    ASSERT_TRUE(shop().freeChestData);
    // Moves the next free chest to 6 seconds from now. The page has to be refreshed to learn of
    // the new time, and must then ask the server by itself when it comes.
    shop().freeChestData->time = static_cast<int>(TimeUtils::ServerTime()) + 6;
    page()->RefreshItem(Kind::GRATIS_BOX);
    // The count is taken after the refresh, so that only a later request ends the wait.
    const int asked = game().server().requestCount(CG_Shop_Data_Rqst::wCmd);
    EXPECT_TRUE(happensSoon([&] { return game().server().requestCount(CG_Shop_Data_Rqst::wCmd) > asked; }));
}

TEST_F(ShopPage, ReplacesOffersThatEnd) {
    ASSERT_NO_FATAL_FAILURE(startGame({"cup 300"}));
    // Sets the clock to 3 seconds before the end and plays 5 seconds, so the end passes while the
    // tab is open. For an end at 1,000 the clock starts at 997 and goes to about 1,002. The
    // product is computed in 64 bits, because today's seconds times 1,000 don't fit into an int.
    const auto waitForEndOfOffer = [&](Kind type, int end) {
        openTab(type);
        constexpr int before = 3;
        engine::Clock::setUtcMilliseconds((end - before) * int64_t{1000});
        game().run(before + 2);
    };
    // The end is copied before the wait, since the new offer replaces the data it came from.
    const int cards = shop().cardShopData->endTime;
    waitForEndOfOffer(Kind::CARD, cards);
    EXPECT_TRUE(happensSoon([&] { return shop().cardShopData->endTime > cards; }));
    EXPECT_TRUE(page()->items.contains(Kind::CARD));
    ASSERT_TRUE(page()->items.contains(Kind::RECOMMEND_BOX));
    waitForEndOfOffer(Kind::RECOMMEND_BOX, shop().rankChestData->endTime);
    // The three offers end differently: the cards are replaced by later ones, this tab disappears,
    // and the season pass moves on to the next season.
    EXPECT_TRUE(happensSoon([&] { return !page()->items.contains(Kind::RECOMMEND_BOX); }));
    const ShopPassport season = *shop().mazePassData;
    // The season gives its remaining seconds and not a time of day, so the current server time is
    // added to get its end.
    waitForEndOfOffer(Kind::MAZE_PASS, static_cast<int>(TimeUtils::ServerTime()) + season.seasonRemainTime);
    EXPECT_TRUE(happensSoon([&] { return shop().mazePassData->seasonId == season.seasonId + 1; }));
}

// Runs the same purchase under each kind of disturbed reply that replyFaults() lists. An item must
// be given once, whether the reply is lost, late or repeated by the client.
class FreeChestsWithReplyFaults : public ShopPage, public testing::WithParamInterface<ReplyFault> {
  protected:
    void openWithFaults(int command, const std::function<bool()>& tapChest) {
        // Works on a copy of the parameter and limits it to one command, so other requests of the
        // game pass undisturbed.
        server::InjectedFaults faults = GetParam().faults;
        faults.command = command;
        game().server().injectFaults(faults);
        ASSERT_TRUE(tapChest());
        // The second tap may miss, so its result isn't checked. It adds a repeated request to the
        // fault if the page lets it through.
        tapChest();
        game().run(GetParam().seconds);
        game().server().injectFaults({});
        // After a long fault the game has reloaded, and the items have arrived without a window.
        if (GetParam().seconds < 60) {
            ASSERT_NO_FATAL_FAILURE(closeRewards());
        }
    }
};

TEST_P(FreeChestsWithReplyFaults, OpenOnceEach) {
    ASSERT_NO_FATAL_FAILURE(startGame({"favours 30010"}));
    openWithFaults(CG_Shop_FreeChest_Rqst::wCmd, [&] { return tap(Kind::GRATIS_BOX, "chest1"); });
    EXPECT_TRUE(happensSoon([&] { return !shop().freeChestData->chest1; }));
    // The second chest must still be there, which shows that the double tap and the repeated
    // requests took only the first one.
    EXPECT_TRUE(shop().freeChestData->chest2);

    // The free chest of subscribers is in the lobby. Adverts give more of them.
    game().tap("MainView/botomlist/2");
    game().run(1);
    openWithFaults(CG_Activity_FreeChest_Rqst::wCmd, [&] { return game().tap("BattleMainView/freeChest"); });
    // This is a reference, so the wait below sees the values that later replies bring.
    const std::optional<VipPassData>& benefits = ActivityProxy::inst().data.vipPassData;
    EXPECT_TRUE(happensSoon([&] { return benefits->freeChestCount == 0; }));
    // The chests for adverts must be untouched: repeated requests may use up the free chest but
    // not these two.
    EXPECT_EQ(benefits->adChestCount, 2);
}
INSTANTIATE_TEST_SUITE_P(Replies, FreeChestsWithReplyFaults, replyFaults(), replyFaultName);

TEST_F(ShopPage, SellsTheTappedItemThoughTheOffersChange) {
    ASSERT_NO_FATAL_FAILURE(startGame({"cup 300", "gem 1000"}));
    openTab(Kind::GOLD);
    // The page still shows the old rows, so its row 1 is now entry 0 of the data. If the tap went
    // by the row number, it would offer entry 1, which the player sees one row further down.
    shop().goldShopData->coinList.erase(
        shop().goldShopData->coinList.begin());  // changes the offers without updating the page
    const ShopCoinItem& second = shop().goldShopData->coinList[0];
    ASSERT_TRUE(tap(Kind::GOLD, "list/1"));
    game().run(0.5);
    EXPECT_EQ(ShopProxy::inst().shopInfoData.shopId, second.shopId);
    game().pressBack();
    game().run(0.5);

    // The client shows a full piggy bank, but the server knows that it isn't.
    openTab(Kind::PIG_BOX);
    // Only the client's copy is filled, and the refresh makes the page show it. The server keeps
    // the true progress.
    shop().piggyChestData->progress = shop().piggyChestData->progressMax;
    page()->RefreshItem(Kind::PIG_BOX);
    game().run(0.3);
    EXPECT_TRUE(tap(Kind::PIG_BOX, "buyBtn"));
    game().run(2);
    EXPECT_EQ(game().server().requestCount(CG_Shop_Buy_Rqst::wCmd), 1)
        << "the client must ask the server, which knows that it isn't full";
}

TEST_F(ShopPage, LightsUpTheBoughtGems) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    openTab(Kind::GEMS);
    ASSERT_TRUE(tap(Kind::GEMS, "list/1"));
    // The cast relies on the tab for gems being built as a UI_currencyCom. `isLit` then looks at
    // the effect of one pack in its list.
    const auto& gems = static_cast<ShopUI::UI_currencyCom&>(*page()->items.at(Kind::GEMS)->gcom());
    const auto isLit = [&](int pack) {
        return gems.m_list->row<ShopUI::UI_currencyItemCom>(pack)->m_vfx->hasSceneObject();
    };
    EXPECT_TRUE(happensSoon([&] { return isLit(1); }));
    // Only the pack that was tapped may light up, so its neighbour is checked, too.
    EXPECT_FALSE(isLit(0));
}

TEST_F(ShopPage, SellsTheWeeklySuppliesOnce) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    openTab(Kind::SUPPLY_GIHT);
    ASSERT_TRUE(tap(Kind::SUPPLY_GIHT, "item1"));
    ASSERT_NO_FATAL_FAILURE(closeRewards());
    // Once the supplies are bought, another tap must not start a second order. The test waits a
    // second before counting, so that a late request would be included.
    tap(Kind::SUPPLY_GIHT, "item1");
    game().run(1);
    EXPECT_EQ(game().server().requestCount(CG_Pay_Order_Rqst::wCmd), 1);
}

// The subscription has the same benefits as the month card.
TEST_F(ShopPage, AsksSubscribersForNoMonthCard) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    // The third offer is meant for subscribers. It starts greyed with a note saying for whom it
    // is, and both must change when the subscription begins while the page is open.
    const auto& supplies = static_cast<ShopUI::UI_supplyGiftCom&>(*page()->items.at(Kind::SUPPLY_GIHT)->gcom());
    const ShopUI::UI_supplyGigtItem& forSubscribers = *supplies.m_item3;
    EXPECT_TRUE(forSubscribers.m_forWhom->shown());
    EXPECT_TRUE(forSubscribers.greyed());
    game().runDebugCommands({"favours 30003"});
    EXPECT_TRUE(happensSoon([&] { return !forSubscribers.greyed(); }));
    EXPECT_FALSE(forSubscribers.m_forWhom->shown());
    ShopSys::inst().ShowVipInfoView(E_OrderFrom::Subscription_ShopUI);
    game().run(1);
    EXPECT_FALSE(game().find("VipInfoView/greeting")->shown()) << "30 days aren't left for long";
    EXPECT_TRUE(game().find("VipInfoView/thanksTxt")->shown());
}

TEST_F(ShopPage, OpensAtATabFromAnotherPage) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    game().tap("MainView/botomlist/2");
    game().run(1);
    // With the lobby in front page() is null, so the skip has to open the shop first and scroll to
    // the tab afterwards.
    ASSERT_FALSE(page());
    ShopSys::inst().ShopSkipToView(Kind::GEMS, E_ShopSkipFrom::NONE);
    ASSERT_TRUE(happensSoon([&] { return page() != nullptr; }));
    game().run(1);
    const float there = topOf(Kind::GEMS);
    EXPECT_LT(there, 400);
    // The skip to the gems also records where a following order comes from, although the caller
    // passes NONE.
    EXPECT_EQ(ShopSys::inst().GetShopOrderFrom(), E_OrderFrom::Gems_LackGemsSkip);
    EXPECT_TRUE(happensSoon([&] { return game().server().requestCount(CG_Shop_Data_Rqst::wCmd) > 0; }));
    game().run(4);
    // By now the data requested on opening has arrived. Filling the tabs again must leave the
    // reached position as it is.
    page()->RefreshItem();
    game().run(0.2);
    EXPECT_NEAR(topOf(Kind::GEMS), there, 2) << "later data must not scroll the page";
}

TEST_F(ShopPage, ComesBackWhileItSlidesOut) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    game().tap("MainView/botomlist/2");
    // After a tenth of a second the page is still sliding out. The skip must win over the closing
    // that has already begun, and still reach the tab.
    game().run(0.1);
    ShopSys::inst().ShopSkipToView(Kind::GEMS, E_ShopSkipFrom::NONE);
    game().run(1);
    ASSERT_TRUE(page());
    EXPECT_LT(topOf(Kind::GEMS), 400);
}

TEST_F(ShopPage, MarksAHeroAsNewWhenTheFirstCardsAreBought) {
    ASSERT_NO_FATAL_FAILURE(startGame({"coin 5000", "gem 5000"}));
    // Reads the first card anew at each call, so it follows the offers as they are refreshed.
    const auto hero = [] { return shop().cardShopData->cardList.at(0).itemId; };
    // Asks for new cards until the first one is of a hero that the player lacks, at most 20 times.
    // The assertion after the loop reports the case in which none was found.
    for (int others = 0; others < 20 && ItemProxy::inst().CheckHavingItem(hero()); ++others) {
        ShopProxy::inst().RefreshCardShop();
        game().run(1);
    }
    ASSERT_FALSE(ItemProxy::inst().CheckHavingItem(hero()));
    openTab(Kind::CARD);
    ASSERT_TRUE(tap(Kind::CARD, "card1"));
    game().run(1);
    engine::ui::Widget* buy = game().find("ShopInfoView/buyBtn");
    ASSERT_TRUE(buy && engine::ui::Root::inst().tap(buy));
    NetManager::inst().CatchUpHandler.raise();  // as if the device had slept before the reply
    ASSERT_TRUE(showsSoon("OpenBoxView"));
    EXPECT_FALSE(game().shows("ShopInfoView"));
    // The server's cards may arrive before the reply to the purchase is shown, and the hero would
    // then look as if it had been owned before. The mark must survive that.
    EXPECT_TRUE(OpenBoxProxy::inst().newItems.contains(hero()));
    ASSERT_NO_FATAL_FAILURE(closeRewards());
}

TEST_F(ShopPage, PromisesNoLevelsToAHeroAtTheHighest) {
    ASSERT_NO_FATAL_FAILURE(startGame({"coin 5000"}));
    // The lambda contains assertions, which leave only the lambda, so its calls are wrapped in
    // ASSERT_NO_FATAL_FAILURE.
    const auto showOffer = [&] {
        openTab(Kind::CARD);
        ASSERT_TRUE(tap(Kind::CARD, "card1"));
        game().run(1);
        ASSERT_TRUE(game().shows("ShopInfoView"));
    };
    ASSERT_NO_FATAL_FAILURE(showOffer());
    EXPECT_TRUE(game().shows("ShopInfoView/titleText"));
    game().closeWindows();
    // As long as any hero can level up, the shop sells only cards of such heroes.
    game().runDebugCommands({"complete 1", "complete 2", "complete 3"});
    ASSERT_NO_FATAL_FAILURE(showOffer());
    EXPECT_TRUE(game().shows("ShopInfoView/highestTxt"));
    EXPECT_FALSE(game().shows("ShopInfoView/titleText") || game().shows("ShopInfoView/levelup_arrow"));
}

TEST_F(ShopPage, LightsUpBoughtCardsWhenTheirWindowHasClosed) {
    ASSERT_NO_FATAL_FAILURE(startGame({"coin 5000", "hero 20002"}));
    openTab(Kind::CARD);
    ASSERT_TRUE(tap(Kind::CARD, "card1"));
    game().run(1);
    ASSERT_TRUE(game().tap("ShopInfoView/buyBtn"));
    ASSERT_TRUE(happensSoon([&] { return !game().shows("ShopInfoView"); }));
    // The pointer is taken after the purchase and used over two seconds, during which the page
    // stays open.
    const auto* card = dynamic_cast<ShopUI::UI_cardItemCom*>(page()->items.at(Kind::CARD)->gcom()->child("card1"));
    // The effect is checked one second after the window has closed, when it must be running, and
    // again a second later, when it must be gone.
    game().run(1);
    EXPECT_TRUE(card->m_vfx->hasSceneObject());
    game().run(1);
    EXPECT_FALSE(card->m_vfx->hasSceneObject()) << "the effect must end";
}

TEST_F(ShopPage, OffersNewCardsForGemsAfterTheDaysLastVideoForThem) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    const auto offersVideo = [] { return page()->items.at(Kind::CARD)->gcom()->child("adrefreshBtn")->shown(); };
    ASSERT_TRUE(offersVideo());
    // The reward is requested from the ad manager directly, in place of a tap on the button. After
    // it the button for videos must disappear.
    GameAdManager::inst().playAdReward(EAdType::ShopCardRefresh, 0);
    EXPECT_TRUE(happensSoon([&] { return !offersVideo(); }));
}

// An impatient player opens another page and, while the shop still slides out, asks for new cards.
TEST_F(ShopPage, SellsNewCardsWhenThePageHasClosedMeanwhile) {
    ASSERT_NO_FATAL_FAILURE(startGame({"gem 100"}));
    openTab(Kind::CARD);
    // Both values are copied before the purchase. The start time serves to tell one offer from the
    // next.
    const int gems = gameDataPorx::inst()._data.gems, offer = shop().cardShopData->startTime;
    game().pressBack();
    // No time passes after going back, so the page is still on the screen and takes the tap. The
    // question about the price then outlives the page, and its answer must still reach the server.
    ASSERT_TRUE(tap(Kind::CARD, "adrefreshBtn"));
    ASSERT_TRUE(happensSoon([&] { return !page(); }));
    ASSERT_TRUE(game().tap("AdBoxView/double_okBtn"));
    EXPECT_TRUE(happensSoon([&] { return shop().cardShopData->startTime != offer; }));
    EXPECT_EQ(gameDataPorx::inst()._data.gems, gems - shop().cardShopData->refreshCostGem);
}

TEST_F(ShopPage, MarksASingleNewItemAsNew) {
    ASSERT_NO_FATAL_FAILURE(startGame({"gem 100"}));
    constexpr int copperTickets = 3;
    // This package brings one item, so the window must mark it as new in row 0 of its list.
    ActivityProxy::inst().LimitWeekPackageButRqst(copperTickets);
    EXPECT_TRUE(showsSoon("OpenBoxView/ItemList/0/newTxt"));
}

TEST_F(ShopPage, SellsAMonthOfBenefits) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    openTab(Kind::Subscribe);
    ASSERT_TRUE(tap(Kind::Subscribe, "title"));
    game().run(1);
    // The gems are noted before the purchase, because the card pays 50 at once and the last check
    // compares with this amount.
    const int gems = gameDataPorx::inst()._data.gems;
    ASSERT_TRUE(game().tap("MonthCardInfoView/okBtn"));
    EXPECT_TRUE(happensSoon([&] { return !game().shows("MonthCardInfoView/okBtn"); }))
        << "the open window must not offer the purchase again";
    ASSERT_NO_FATAL_FAILURE(closeRewards());
    // The month card's window is still open beneath the rewards. Going back must close it now that
    // they are gone.
    game().pressBack();
    game().run(0.5);
    EXPECT_FALSE(game().shows("MonthCardInfoView"));
    EXPECT_TRUE(ActivityProxy::inst().IsActivatePrivilege());
    EXPECT_TRUE(happensSoon([&] { return gameDataPorx::inst()._data.gems == gems + 50; }));
}

TEST_F(ShopPage, ShowsTheNextPlayersOffersAfterALogOut) {
    ASSERT_NO_FATAL_FAILURE(startGame({"favours 30010"}));
    ASSERT_TRUE(tap(Kind::GRATIS_BOX, "chest1"));
    ASSERT_NO_FATAL_FAILURE(closeRewards());
    // A new guest has to log in here. The first player would rightly find chest 1 taken and the
    // subscription active.
    engine::SimulatedSdk::choices().login = engine::SimulatedSdk::Login::NewGuest;
    SDKManager::inst().SDKLogOut();
    ASSERT_TRUE(happensSoon([&] { return !game().shows("MainView"); }));
    ASSERT_TRUE(game().enterGame());
    game().run(1);
    ASSERT_TRUE(game().tap("MainView/botomlist/0"));
    // The page is looked up again after the login, and the test waits for the tab, since the
    // offers of the new player come with a reply.
    ASSERT_TRUE(happensSoon([&] { return page() && page()->items.contains(Kind::GRATIS_BOX); }));
    game().run(1);
    EXPECT_FALSE(ActivityProxy::inst().IsActivatePrivilege());
    EXPECT_TRUE(tap(Kind::GRATIS_BOX, "chest1"));
    EXPECT_NO_FATAL_FAILURE(closeRewards());
}

TEST_F(ShopPage, AnnouncesNewAvatarsOnlyIfSomeAreLeft) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    const auto isAnnounced = [] { return page()->items.at(Kind::AVATAR)->gcom()->child("coungDown")->visible(); };
    EXPECT_TRUE(isAnnounced());
    // After this command the player has no avatars left to get, so the countdown to new ones must
    // not be shown.
    game().runDebugCommands({"complete 0"});
    page()->RefreshItem();
    game().run(0.2);
    EXPECT_FALSE(isAnnounced());
}

TEST_F(ShopPage, StaysWhereThePlayerHasScrolled) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    const float top = topOf(Kind::GEMS);
    openTab(Kind::GEMS);
    const float scrolled = topOf(Kind::GEMS);
    EXPECT_LT(scrolled, top);
    // The first round returns to the shop without a wish and must find it where the player had
    // scrolled. The second asks for the top while another page is open, so the request must be
    // kept until the shop shows again.
    for (const bool isTopSought : {false, true}) {
        ASSERT_TRUE(game().tap("MainView/botomlist/2"));
        game().run(1.5);
        if (isTopSought) ShopSys::inst().ShopSkipToTop();
        ASSERT_TRUE(game().tap("MainView/botomlist/0"));
        game().run(1.5);
        EXPECT_NEAR(topOf(Kind::GEMS), isTopSought ? top : scrolled, 1);
    }
}

TEST_F(ShopPage, CanBeOpenedAgainAndAgain) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    const auto tabs = page()->items.size();
    for (int round = 0; round < 12; ++round) {
        // Even rounds leave the shop and odd ones return to it. The last round is 11, so the test
        // ends with the shop open.
        game().tap("MainView/botomlist/" + std::to_string(round % 2 ? 0 : 2));
        // Rounds 0, 3, 6 and 9 last 0.6 seconds and the others 0.15, so both finished and
        // interrupted slides occur in each direction.
        game().run(round % 3 ? 0.15 : 0.6);  // sometimes while the page still slides
    }
    ASSERT_TRUE(happensSoon([&] { return page() != nullptr; }));
    game().run(1);
    EXPECT_EQ(page()->items.size(), tabs);
    // The list must hold one row for each tab. A larger number would mean that rows of an earlier
    // opening were left behind.
    EXPECT_EQ(dynamic_cast<engine::ui::List*>(game().find("ShopView/content/ShopList"))->numChildren(),
              static_cast<int>(tabs));
}

}  // namespace
