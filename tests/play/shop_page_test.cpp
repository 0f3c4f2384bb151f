// The shop page: what is open has a stall, what the player looks at stays there, and what he taps is what he gets.
#include "client/account/sdk_manager.h"
#include "client/activities/activity_proxy.h"
#include "client/core/time_utils.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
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
#include "engine/sdk/native_sdk.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/scroll_pane.h"
#include "tests/play/play_test.h"

namespace {

using Kind = E_ShopOrderType;

class ShopPage : public PlayTest {
  protected:
    void begin(const std::vector<std::string>& gifts = {}) {
        m_play = &start({.server = [](server::Options& options) { options.seed = 1; }});
        ASSERT_TRUE(game().enterGame());
        for (const std::string& gift : gifts) game().debug({gift});
        game().run(2);
        // What his new ranks have brought.
        for (int news = 0; news < 8 && !uiWindowManager::inst().IsOnTop("MainView"); ++news) {
            if (!game().tap("OpenBoxView/skipBtn") && !game().tap("OpenBoxView/okBtn")) game().back();
            game().run(2);
        }
        ASSERT_TRUE(game().tap("MainView/botomlist/0"));
        game().run(1);
        ASSERT_TRUE(soon([&] { return page() && page()->items.contains(Kind::GOLD); }));
        game().run(1);
    }
    Practice& game() { return *m_play; }
    bool soon(const std::function<bool()>& condition) { return game().waitFor(condition, 15); }
    static ShopView* page() { return uiWindowManager::inst().Showing<ShopView>(); }
    static ShopModel& shop() { return ShopProxy::inst().shopDatas; }
    // Where a stall stands on the screen.
    static float heightOf(Kind type) { return page()->items.at(type)->gcom()->localToRoot(engine::Vec2{}).y; }
    void goTo(Kind type) {
        ShopSys::inst().ShopSkipToView(type, E_ShopSkipFrom::NONE);
        game().run(1);
    }
    // A part of a stall, as a finger finds it.
    bool tap(Kind type, const std::string& part) {
        const auto* list = dynamic_cast<engine::ui::List*>(game().find("ShopView/content/ShopList"));
        const int index = list->childIndex(page()->items.at(type)->gcom());
        return game().tap("ShopView/content/ShopList/" + std::to_string(index) + "/" + part);
    }
    void seeWhatIsInIt() {
        ASSERT_TRUE(soon([&] { return game().shows("OpenBoxView"); }));
        game().run(2);
        for (int taps = 0; taps < 20 && game().shows("OpenBoxView"); ++taps) {
            if (!game().tap("OpenBoxView/okBtn")) game().tap("OpenBoxView/mask");
            game().run(1);
        }
        ASSERT_FALSE(game().shows("OpenBoxView"));
    }

  private:
    Practice* m_play = nullptr;
};

TEST_F(ShopPage, HasAStallForEachOpenOfferInTheirOrder) {
    ASSERT_NO_FATAL_FAILURE(begin({"cup 300"}));
    float last = 0;
    for (const auto& [type, tab] : page()->items) {
        EXPECT_TRUE(ShopProxy::inst().CheckShopItemShow(type));
        EXPECT_GT(heightOf(type), last);
        last = heightOf(type);
    }
    EXPECT_EQ(page()->items.size(), 13u);
    // Closed and open again, from one second to the next.
    goTo(Kind::GEMS);
    const float before = heightOf(Kind::GEMS);
    const auto cards = shop().cardShopData;
    shop().cardShopData.reset();
    page()->RefreshItem();
    game().run(0.2);
    EXPECT_FALSE(page()->items.contains(Kind::CARD));
    EXPECT_NEAR(heightOf(Kind::GEMS), before, 2) << "what he looks at stays where it is";
    shop().cardShopData = cards;
    page()->RefreshItem();
    game().run(0.2);
    EXPECT_TRUE(page()->items.contains(Kind::CARD));
    EXPECT_NEAR(heightOf(Kind::GEMS), before, 2);
}

TEST_F(ShopPage, SaysWhenTheSeasonPassCanBeHad) {
    ASSERT_NO_FATAL_FAILURE(begin());
    ShopSys::inst().ShowMazePassInfoView(E_OrderFrom::SeasonPass_ShopUI);
    game().run(1);
    EXPECT_EQ(game().text("MazePassInfoView/buyBtn"), "Opens at rank 3");
    EXPECT_TRUE(game().find("MazePassInfoView/buyBtn")->greyed());
}

TEST_F(ShopPage, GivesAFreeBasketAndTellsWhenTheNextOneComes) {
    ASSERT_NO_FATAL_FAILURE(begin());
    const auto take = [&](const char* basket) {
        ASSERT_TRUE(tap(Kind::GRATIS_BOX, basket));
        tap(Kind::GRATIS_BOX, basket);  // he is in a hurry
        ASSERT_NO_FATAL_FAILURE(seeWhatIsInIt());
    };
    ASSERT_NO_FATAL_FAILURE(take("chest1"));
    EXPECT_FALSE(tap(Kind::GRATIS_BOX, "chest1")) << "it is empty";
    ASSERT_NO_FATAL_FAILURE(take("chest2"));
    EXPECT_EQ(game().server().requestCount(CG_Shop_FreeChest_Rqst::wCmd), 2);
    // The next one comes while he looks on.
    ASSERT_TRUE(shop().freeChestData);
    shop().freeChestData->time = static_cast<int>(TimeUtils::ServerTime()) + 6;
    page()->RefreshItem(Kind::GRATIS_BOX);
    const int asked = game().server().requestCount(CG_Shop_Data_Rqst::wCmd);
    EXPECT_TRUE(soon([&] { return game().server().requestCount(CG_Shop_Data_Rqst::wCmd) > asked; }));
}

TEST_F(ShopPage, GoesOnWithWhatComesWhenAnOfferEnds) {
    ASSERT_NO_FATAL_FAILURE(begin({"cup 300"}));
    const auto lookOnUntil = [&](Kind type, int end) {
        goTo(type);
        constexpr int before = 3;
        engine::Clock::setUtcMilliseconds((end - before) * int64_t{1000});
        game().run(before + 2);
    };
    const int cards = shop().cardShopData->endTime;
    lookOnUntil(Kind::CARD, cards);
    EXPECT_TRUE(soon([&] { return shop().cardShopData->endTime > cards; }));
    EXPECT_TRUE(page()->items.contains(Kind::CARD));
    ASSERT_TRUE(page()->items.contains(Kind::RECOMMEND_BOX));
    lookOnUntil(Kind::RECOMMEND_BOX, shop().rankChestData->endTime);
    EXPECT_TRUE(soon([&] { return !page()->items.contains(Kind::RECOMMEND_BOX); }));
    const ShopPassport season = *shop().mazePassData;
    lookOnUntil(Kind::MAZE_PASS, static_cast<int>(TimeUtils::ServerTime()) + season.seasonRemainTime);
    EXPECT_TRUE(soon([&] { return shop().mazePassData->seasonId == season.seasonId + 1; }));
}

class TroubledBaskets : public ShopPage, public testing::WithParamInterface<Mishap> {
  protected:
    void openInTrouble(int command, const std::function<bool()>& tapIt) {
        server::Misbehaviour trouble = GetParam().kind;
        trouble.command = command;
        game().server().misbehave(trouble);
        ASSERT_TRUE(tapIt());
        tapIt();
        game().run(GetParam().seconds);
        game().server().misbehave({});
        // After a long trouble he starts anew, and has what was in it.
        if (GetParam().seconds < 60) {
            ASSERT_NO_FATAL_FAILURE(seeWhatIsInIt());
        }
    }
};

TEST_P(TroubledBaskets, OpenOnceEach) {
    ASSERT_NO_FATAL_FAILURE(begin({"favours 30010"}));
    openInTrouble(CG_Shop_FreeChest_Rqst::wCmd, [&] { return tap(Kind::GRATIS_BOX, "chest1"); });
    EXPECT_TRUE(soon([&] { return !shop().freeChestData->chest1; }));
    EXPECT_TRUE(shop().freeChestData->chest2);

    // The subscribers' one stands in the lobby, and videos bring more.
    game().tap("MainView/botomlist/2");
    game().run(1);
    openInTrouble(CG_Activity_FreeChest_Rqst::wCmd, [&] { return game().tap("BattleMainView/freeChest"); });
    const std::optional<VipPassData>& favours = ActivityProxy::inst().data.vipPassData;
    EXPECT_TRUE(soon([&] { return favours->freeChestCount == 0; }));
    EXPECT_EQ(favours->adChestCount, 2);
}
INSTANTIATE_TEST_SUITE_P(Replies, TroubledBaskets, mishaps(), nameOfMishap);

TEST_F(ShopPage, SellsWhatWasTappedThoughTheOfferChanges) {
    ASSERT_NO_FATAL_FAILURE(begin({"cup 300", "gem 1000"}));
    goTo(Kind::GOLD);
    shop().goldShopData->coinList.erase(shop().goldShopData->coinList.begin());  // not drawn yet
    const ShopCoinItem& second = shop().goldShopData->coinList[0];
    ASSERT_TRUE(tap(Kind::GOLD, "list/1"));
    game().run(0.5);
    EXPECT_EQ(ShopProxy::inst().shopInfoData.shopId, second.shopId);
    game().back();
    game().run(0.5);

    // The piggy bank sells the one he sees.
    goTo(Kind::PIG_BOX);
    shop().piggyChestData->progress = shop().piggyChestData->progressMax;
    page()->RefreshItem(Kind::PIG_BOX);
    game().run(0.3);
    EXPECT_TRUE(tap(Kind::PIG_BOX, "buyBtn"));
    game().run(2);
    EXPECT_EQ(game().server().requestCount(CG_Shop_Buy_Rqst::wCmd), 1) << "the server knows that it isn't full";
}

TEST_F(ShopPage, SellsTheSuppliesOfAWeekOnce) {
    ASSERT_NO_FATAL_FAILURE(begin());
    goTo(Kind::SUPPLY_GIHT);
    ASSERT_TRUE(tap(Kind::SUPPLY_GIHT, "item1"));
    ASSERT_NO_FATAL_FAILURE(seeWhatIsInIt());
    tap(Kind::SUPPLY_GIHT, "item1");
    game().run(1);
    EXPECT_EQ(game().server().requestCount(CG_Pay_Order_Rqst::wCmd), 1);
}

TEST_F(ShopPage, LeadsToATabFromAnywhere) {
    ASSERT_NO_FATAL_FAILURE(begin());
    game().tap("MainView/botomlist/2");
    game().run(1);
    ASSERT_FALSE(page());
    ShopSys::inst().ShopSkipToView(Kind::GEMS, E_ShopSkipFrom::NONE);
    ASSERT_TRUE(soon([&] { return page() != nullptr; }));
    game().run(1);
    const float there = heightOf(Kind::GEMS);
    EXPECT_LT(there, 400);
    EXPECT_EQ(ShopSys::inst().GetShopOrderFrom(), E_OrderFrom::Gems_LackGemsSkip);
    EXPECT_TRUE(soon([&] { return game().server().requestCount(CG_Shop_Data_Rqst::wCmd) > 0; }));
    game().run(4);
    page()->RefreshItem();
    game().run(0.2);
    EXPECT_NEAR(heightOf(Kind::GEMS), there, 2) << "later news don't move him";
}

TEST_F(ShopPage, IntroducesAHeroWhoseFirstCardsWereBought) {
    ASSERT_NO_FATAL_FAILURE(begin({"coin 5000", "gem 5000"}));
    const auto hero = [] { return shop().cardShopData->cardList.at(0).itemId; };
    for (int others = 0; others < 20 && ItemProxy::inst().CheckHavingItem(hero()); ++others) {
        ShopProxy::inst().RefreshCardShop();
        game().run(1);
    }
    ASSERT_FALSE(ItemProxy::inst().CheckHavingItem(hero()));
    goTo(Kind::CARD);
    ASSERT_TRUE(tap(Kind::CARD, "card1"));
    game().run(1);
    engine::ui::Widget* buy = game().find("ShopInfoView/buyBtn");
    ASSERT_TRUE(buy && engine::ui::Root::inst().tap(buy));
    NetManager::inst().CatchUpHandler.raise();  // the device slept before the answer came
    ASSERT_TRUE(soon([&] { return game().shows("OpenBoxView"); }));
    EXPECT_FALSE(game().shows("ShopInfoView"));
    EXPECT_TRUE(OpenBoxProxy::inst().newItems.contains(hero()));
    ASSERT_NO_FATAL_FAILURE(seeWhatIsInIt());
}

TEST_F(ShopPage, SellsFavoursForAMonth) {
    ASSERT_NO_FATAL_FAILURE(begin());
    goTo(Kind::Subscribe);
    ASSERT_TRUE(tap(Kind::Subscribe, "title"));
    game().run(1);
    const int gems = gameDataPorx::inst()._data.gems;
    ASSERT_TRUE(game().tap("MonthCardInfoView/okBtn"));
    EXPECT_TRUE(soon([&] { return !game().shows("MonthCardInfoView/okBtn"); })) << "the open window hears of it";
    ASSERT_NO_FATAL_FAILURE(seeWhatIsInIt());
    game().back();
    game().run(0.5);
    EXPECT_FALSE(game().shows("MonthCardInfoView"));
    EXPECT_TRUE(ActivityProxy::inst().IsActivatePrivilege());
    EXPECT_TRUE(soon([&] { return gameDataPorx::inst()._data.gems == gems + 50; }));
}

TEST_F(ShopPage, IsTheNextPlayersOwnAfterALogOut) {
    ASSERT_NO_FATAL_FAILURE(begin({"favours 30010"}));
    ASSERT_TRUE(tap(Kind::GRATIS_BOX, "chest1"));
    ASSERT_NO_FATAL_FAILURE(seeWhatIsInIt());
    engine::NativeSdk::choices().login = engine::NativeSdk::Login::NewGuest;
    SDKManager::inst().SDKLogOut();
    ASSERT_TRUE(soon([&] { return !game().shows("MainView"); }));
    ASSERT_TRUE(game().enterGame());
    game().run(1);
    ASSERT_TRUE(game().tap("MainView/botomlist/0"));
    ASSERT_TRUE(soon([&] { return page() && page()->items.contains(Kind::GRATIS_BOX); }));
    game().run(1);
    EXPECT_FALSE(ActivityProxy::inst().IsActivatePrivilege());
    EXPECT_TRUE(tap(Kind::GRATIS_BOX, "chest1"));
    EXPECT_NO_FATAL_FAILURE(seeWhatIsInIt());
}

// Pages that come and go leave nothing behind.
TEST_F(ShopPage, OpensAsOftenAsHeLikes) {
    ASSERT_NO_FATAL_FAILURE(begin());
    const auto stalls = page()->items.size();
    for (int round = 0; round < 12; ++round) {
        game().tap("MainView/botomlist/" + std::to_string(round % 2 ? 0 : 2));
        game().run(round % 3 ? 0.15 : 0.6);  // sometimes before the slide has ended
    }
    ASSERT_TRUE(soon([&] { return page() != nullptr; }));
    game().run(1);
    EXPECT_EQ(page()->items.size(), stalls);
    EXPECT_EQ(dynamic_cast<engine::ui::List*>(game().find("ShopView/content/ShopList"))->numChildren(),
              static_cast<int>(stalls));
}

}  // namespace
