// Offers and events come to the lobby as their models fill, alone or all at once: each can be tapped, and nothing that
// was there before is covered.
#include <cmath>
#include <map>

#include "client/activities/activity_proxy.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/battle_main_view.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_proxy.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/ui_window_manager.h"
#include "tests/play/play_test.h"

namespace {

struct Screen {
    int width, height;
    friend void PrintTo(const Screen& one, std::ostream* out) { *out << one.width << "x" << one.height; }
};

class Offers : public PlayTest, public testing::WithParamInterface<Screen> {
  protected:
    // By the icon that shows it.
    const std::map<std::string, std::function<void()>> offers{
        {"weekGift",
         [] {
             town().weekDailyGiftData = {true, 0, {20002, 5}};
         }},
        {"freeChest",
         [] {
             town().vipPassData = {2, 0};
         }},
        {"fristRecharge",
         [] {
             town().firstPackageData = {true, 0, 0, ""};
         }},
        {"rareHeroFlash",
         [] {
             town().rareHeroFlash = {true, 999};
         }},
        {"legendHeroFlash",
         [] {
             town().legendHeroFlash = {true, 999};
         }},
        {"ExtraGemIcon",
         [] {
             town().extraGemPackageData = {true, 999};
         }},
        {"LimitedCharge",
         [] {
             town().LimitedPackageData = {true, {{}, {}}};
         }},
        {"RemainCharge",
         [] {
             town().LimitedTimePackageData = {true, {{}}};
         }},
        {"challengeItem", [] { ActivityProxy::inst().challengeActivityData.opening = true; }},
        {"piggy",
         [] {
             ShopProxy::inst().shopDatas.piggyChestData = {true, 100, 100};
         }},
        {"vipIcon", [] { ShopProxy::inst().shopDatas.vipData = {true}; }},
        {"monthcardIcon", [] { ShopProxy::inst().shopDatas.monthCardData = {{true}}; }}};

    static ActivityModel& town() { return ActivityProxy::inst().data; }
    static void nothingOn() {
        ActivityProxy::inst().Forget();
        ShopProxy::inst().Forget();
    }

    // All that can be tapped in the lobby, and what the player reads there.
    static void expectNothingCovered(Practice& game, const std::string& when) {
        BattleMainSys::inst().RefreshActivity();
        using Pass = BattleMainUI::UI_BattleMainUI::MazePassState;
        uiWindowManager::inst().Showing<BattleMainView>()->mContentPane()->m_mazePassState.show(Pass::wins);
        game.run(0.1);
        const auto* page = static_cast<ui::Component*>(game.find("BattleMainView"));
        std::vector<std::pair<std::string, engine::Rect>> places;
        for (const char* name : {"userInfoBg",    "otherBtn",        "labyrinth",    "rankIcon",      "rankRibbon",
                                 "cupBg",         "rankingBtn",      "friendBtn",    "battleBtn",     "rankBattleBtn",
                                 "freeBattleBtn", "ExpeditionBtn",   "n51",          "n52",           "n53",
                                 "n54",           "offersBtn",       "weekGift",     "freeChest",     "fristRecharge",
                                 "rareHeroFlash", "legendHeroFlash", "ExtraGemIcon", "LimitedCharge", "RemainCharge",
                                 "challengeItem", "piggy",           "vipIcon",      "monthcardIcon"}) {
            const ui::Widget* one = page->child(name);
            if (one->shown()) places.emplace_back(name, one->localToRoot({0, 0, one->width(), one->height()}));
        }
        const auto* tabs = game.find("MainView/botomlist");
        places.emplace_back("tabs", tabs->localToRoot({0, 0, tabs->width(), tabs->height()}));
        constexpr float touching = 15;  // round things have free corners
        for (size_t i = 0; i < places.size(); ++i)
            for (size_t j = 0; j < i; ++j) {
                const auto& [name, a] = places[i];
                const auto& [other, b] = places[j];
                const float across = std::min(a.x + a.width, b.x + b.width) - std::max(a.x, b.x);
                const float down = std::min(a.y + a.height, b.y + b.height) - std::max(a.y, b.y);
                const bool emblem = name == "rankRibbon" && other == "rankIcon";  // one drawing
                EXPECT_FALSE(!emblem && across > touching && down > touching) << name << " covers " << other << when;
            }
    }
};

TEST_F(PlayTest, BasketsInTheLobbySayWhenTheNextOneGoes) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    AutoPopViewSys::inst().MayPop = [] { return false; };
    const auto says = [&](std::initializer_list<int> seconds) {
        std::vector<LimitedPackage> baskets;
        for (const int left : seconds) baskets.push_back({.remainTime = left});
        ActivityProxy::inst().data.LimitedPackageData = {true, baskets};
        BattleMainSys::inst().RefreshActivity();
        return game.text("BattleMainView/LimitedCharge/n2");
    };
    EXPECT_EQ(says({150'000, 1530, 90'000}), "25m");
    EXPECT_EQ(says({150'000, 0}), "1d") << "one that has just gone isn't the next one";
    EXPECT_EQ(says({61}), "1m");
    EXPECT_TRUE(game.waitFor([&] { return game.text("BattleMainView/LimitedCharge/n2") == "59s"; }, 4));
}

TEST_F(PlayTest, TheDaysGiftStandsBeforeWhatIsForSale) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    AutoPopViewSys::inst().MayPop = [] { return false; };
    gameDataPorx::inst()._data.rank = 12;
    const auto isAt = [&](const std::string& icon, const std::string& place) {
        const ui::Widget *one = game.find("BattleMainView/" + icon), *there = game.find("BattleMainView/" + place);
        return std::abs(one->x() + one->width() / 2 - there->x() - there->width() / 2) < 1 && one->y() == there->y();
    };
    const auto comes = [](bool gift, bool card) {
        ActivityProxy::inst().Forget();
        ShopProxy::inst().Forget();
        if (gift) ActivityProxy::inst().data.weekDailyGiftData = {true, 0, {20002, 5}};
        if (card) ShopProxy::inst().shopDatas.monthCardData = {{true}};
        BattleMainSys::inst().RefreshActivity();
    };
    comes(false, false);
    comes(true, true);
    EXPECT_TRUE(isAt("weekGift", "offerPlace0"));
    EXPECT_TRUE(isAt("monthcardIcon", "offerPlace1"));
    comes(false, false);
    comes(false, true);
    comes(true, true);
    EXPECT_TRUE(isAt("monthcardIcon", "offerPlace0")) << "it left the place where the player knows it";
    EXPECT_TRUE(isAt("weekGift", "offerPlace1"));
}

TEST_P(Offers, CoverNothingAloneOrTogether) {
    Practice& game = start({.width = GetParam().width, .height = GetParam().height});
    ASSERT_TRUE(game.enterGame());
    game.run(1);
    AutoPopViewSys::inst().MayPop = [] { return false; };
    // Everything else that the lobby can hold.
    auto* page = uiWindowManager::inst().Showing<BattleMainView>();
    for (ui::Widget* one :
         std::initializer_list<ui::Widget*>{page->mContentPane()->m_rankingGroup, page->mContentPane()->m_friendBtn})
        one->setVisible(true);
    gameDataPorx::inst()._data.rank = gameDataPorx::inst()._data.rankMax = 12;
    gameDataPorx::inst()._data.cup = 2000;

    for (const auto& [icon, turnOn] : offers) {
        nothingOn();
        turnOn();
        expectNothingCovered(game, ", alone");
        EXPECT_TRUE(game.shows("BattleMainView/" + icon)) << icon;
        EXPECT_FALSE(game.shows("BattleMainView/offersBtn")) << icon;
    }
    for (const auto& [icon, turnOn] : offers) {
        turnOn();
        expectNothingCovered(game, ", with others");
    }
    EXPECT_TRUE(game.shows("BattleMainView/offersBtn/redPoint")) << "a package is hidden that can be bought";
    game.settle();
    ASSERT_TRUE(game.tap("BattleMainView/offersBtn"));
    game.run(0.3);
    for (const auto& [icon, itself] : offers) {
        // What the last one led to may have asked the server, which offers less.
        for (const auto& [other, turnOn] : offers) turnOn();
        BattleMainSys::inst().RefreshActivity();
        if (!game.shows("BattleMainView/offersPanel")) {
            EXPECT_TRUE(game.tap("BattleMainView/offersBtn"));
            game.run(0.3);
        }
        EXPECT_TRUE(game.tap("BattleMainView/" + icon)) << icon;
        game.settle();  // at what it leads to
    }
    game.back();
    EXPECT_FALSE(game.shows("BattleMainView/offersPanel"));
    expectNothingCovered(game, ", after all were shown");
}

INSTANTIATE_TEST_SUITE_P(Screens, Offers, testing::Values(Screen{540, 960}, Screen{540, 1200}, Screen{720, 960}),
                         [](const auto& info) {
                             return std::to_string(info.param.width) + "x" + std::to_string(info.param.height);
                         });

}  // namespace
