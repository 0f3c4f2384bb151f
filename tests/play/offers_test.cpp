// The buttons of offers and events in the lobby: each can be tapped, and none covers another button.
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
    // googletest calls this when a test fails, so the report names the size, such as 540x960,
    // rather than printing raw bytes.
    friend void PrintTo(const Screen& one, std::ostream* out) { *out << one.width << "x" << one.height; }
};

// Each function writes straight into the data of a proxy, so nothing changes on the screen until
// BattleMainSys::RefreshActivity runs. The keys double as the names of the widgets in
// BattleMainView: the tests append them to that path, and expectNothingCovered lists them too. A
// new offer therefore needs an entry here and its name in that list.
class Offers : public PlayTest, public testing::WithParamInterface<Screen> {
  protected:
    // Functions that open an offer, by the name of its button.
    const std::map<std::string, std::function<void()>> offers{
        {"weekGift",
         [] {
             activities().weekDailyGiftData = {true, 0, {20002, 5}};
         }},
        {"freeChest",
         [] {
             activities().vipPassData = {2, 0};
         }},
        {"fristRecharge",
         [] {
             activities().firstPackageData = {true, 0, 0, ""};
         }},
        {"rareHeroFlash",
         [] {
             activities().rareHeroFlash = {true, 999};
         }},
        {"legendHeroFlash",
         [] {
             activities().legendHeroFlash = {true, 999};
         }},
        {"ExtraGemIcon",
         [] {
             activities().extraGemPackageData = {true, 999};
         }},
        {"LimitedCharge",
         [] {
             activities().LimitedPackageData = {true, {{}, {}}};
         }},
        {"RemainCharge",
         [] {
             activities().LimitedTimePackageData = {true, {{}}};
         }},
        {"challengeItem", [] { ActivityProxy::inst().challengeActivityData.opening = true; }},
        {"piggy",
         [] { ShopProxy::inst().shopDatas.piggyChestData = {{.opening = 1, .progress = 100, .progressMax = 100}}; }},
        {"vipIcon", [] { ShopProxy::inst().shopDatas.vipData = {true}; }},
        {"monthcardIcon", [] { ShopProxy::inst().shopDatas.monthCardData = {true}; }}};

    static ActivityModel& activities() { return ActivityProxy::inst().data; }
    // Both proxies must be reset, as the functions above write to both. Resetting only the
    // activities would leave piggy, vipIcon and monthcardIcon from the previous round.
    static void clearOffers() {
        ActivityProxy::inst().Forget();
        ShopProxy::inst().Forget();
    }

    // Expects that no buttons or texts of the lobby overlap.
    static void expectNothingCovered(TestGame& game, const std::string& when) {
        // The offers were only written into the data so far, so the lobby must be refreshed first.
        // The pass state is then set on the page itself, and a few frames run before any position
        // is read.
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
            // The name must be that of a direct child of the page, since the result is used at
            // once. Hidden widgets are left out, as they can cover nothing.
            const ui::Widget* one = page->child(name);
            // Root coordinates make widgets comparable although they have different parents, like
            // the tab bar below, which belongs to MainView.
            if (one->shown()) places.emplace_back(name, one->localToRoot({0, 0, one->width(), one->height()}));
        }
        const auto* tabs = game.find("MainView/botomlist");
        places.emplace_back("tabs", tabs->localToRoot({0, 0, tabs->width(), tabs->height()}));
        constexpr float allowedOverlap = 15;  // design units: the corners of round buttons are empty
        // j stays below i, so each pair is checked once, and `name` is the widget that stands
        // later in the list. The exception for the emblem depends on this: rankRibbon must stay
        // after rankIcon in the list above.
        for (size_t i = 0; i < places.size(); ++i)
            for (size_t j = 0; j < i; ++j) {
                const auto& [name, a] = places[i];
                const auto& [other, b] = places[j];
                // The width that both share, negative if there is a gap between them. With a from
                // 0 to 100 and b from 80 to 130 it is min(100, 130) - max(0, 80) = 20.
                const float across = std::min(a.x + a.width, b.x + b.width) - std::max(a.x, b.x);
                const float down = std::min(a.y + a.height, b.y + b.height) - std::max(a.y, b.y);
                const bool isRankEmblem =
                    name == "rankRibbon" && other == "rankIcon";  // the ribbon belongs to the emblem
                // Two widgets collide only if they share more than the allowance in both
                // directions: 20 across and 10 down is accepted, 20 across and 16 down is not.
                EXPECT_FALSE(!isRankEmblem && across > allowedOverlap && down > allowedOverlap)
                    << name << " covers " << other << when;
            }
    }
};

TEST_F(PlayTest, TheOfferButtonShowsWhenTheNextPackageExpires) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // Windows that open by themselves are held back, so that none of them interferes with the
    // lobby during the test.
    AutoPopViewSys::inst().MayPop = [] { return false; };
    // Replaces all packages by ones with these remaining seconds, refreshes the lobby and returns
    // the button's label at once, before the countdown can go on.
    const auto textFor = [&](std::initializer_list<int> seconds) {
        std::vector<LimitedPackage> packages;
        for (const int left : seconds) packages.push_back({.remainTime = left});
        ActivityProxy::inst().data.LimitedPackageData = {true, packages};
        BattleMainSys::inst().RefreshActivity();
        return game.text("BattleMainView/LimitedCharge/n2");
    };
    // The shortest time counts, wherever it stands in the list, and is rounded down: 1530 s are
    // 25.5 minutes, hence 25m. In the next case the 0 is skipped, and 150,000 s, about 1.7 days,
    // give 1d.
    EXPECT_EQ(textFor({150'000, 1530, 90'000}), "25m");
    EXPECT_EQ(textFor({150'000, 0}), "1d") << "an expired package must not set the countdown";
    EXPECT_EQ(textFor({61}), "1m");
    // The 61 seconds of the last call run on: after two seconds 59 are left, and the label must
    // change from minutes to seconds.
    EXPECT_TRUE(game.waitFor([&] { return game.text("BattleMainView/LimitedCharge/n2") == "59s"; }, 4));
}

TEST_F(PlayTest, TheDailyGiftStandsBeforePaidOffers) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    AutoPopViewSys::inst().MayPop = [] { return false; };
    gameDataPorx::inst()._data.rank = 12;
    // Compares the horizontal centres, with a tolerance of one unit, as an icon and its place may
    // differ in width. The upper edges must be equal.
    const auto isAt = [&](const std::string& icon, const std::string& place) {
        const ui::Widget *one = game.find("BattleMainView/" + icon), *there = game.find("BattleMainView/" + place);
        return std::abs(one->x() + one->width() / 2 - there->x() - there->width() / 2) < 1 && one->y() == there->y();
    };
    // Starts from no offers each time, adds the chosen ones and refreshes once, so one call is one
    // change as the lobby sees it.
    const auto showOffers = [](bool gift, bool card) {
        ActivityProxy::inst().Forget();
        ShopProxy::inst().Forget();
        if (gift) ActivityProxy::inst().data.weekDailyGiftData = {true, 0, {20002, 5}};
        if (card) ShopProxy::inst().shopDatas.monthCardData = {true};
        BattleMainSys::inst().RefreshActivity();
    };
    // The refresh without offers frees the places that icons may have taken since the game was
    // entered. Both offers then appear in the same refresh, and only in that case does the gift
    // come first.
    showOffers(false, false);
    showOffers(true, true);
    EXPECT_TRUE(isAt("weekGift", "offerPlace0"));
    EXPECT_TRUE(isAt("monthcardIcon", "offerPlace1"));
    // After another empty refresh the card comes alone and takes place 0. The gift, which joins
    // later, must then be content with place 1, although it would stand first if both came
    // together.
    showOffers(false, false);
    showOffers(false, true);
    showOffers(true, true);
    EXPECT_TRUE(isAt("monthcardIcon", "offerPlace0")) << "an icon must keep its position when others appear";
    EXPECT_TRUE(isAt("weekGift", "offerPlace1"));
    BattleMainProxy::inst().Forget();  // as at a new start of the game
    // Leaves the lobby for another tab and comes back, so the places must be found again after the
    // proxy has forgotten its data.
    for (const char* tab : {"MainView/botomlist/1", "MainView/botomlist/2"}) {
        ASSERT_TRUE(game.tap(tab));
        game.run(1);
    }
    EXPECT_TRUE(isAt("monthcardIcon", "offerPlace0")) << "an icon must keep its position when the player returns";
    EXPECT_TRUE(isAt("weekGift", "offerPlace1"));
}

TEST_P(Offers, CoverNoOtherButton) {
    TestGame& game = start({.width = GetParam().width, .height = GetParam().height});
    ASSERT_TRUE(game.enterGame());
    game.run(1);
    AutoPopViewSys::inst().MayPop = [] { return false; };
    // Show all other widgets of the lobby, too.
    auto* page = uiWindowManager::inst().Showing<BattleMainView>();
    // These two are made visible by hand, so that the offers are also checked against widgets that
    // could be hidden for this player.
    for (ui::Widget* one :
         std::initializer_list<ui::Widget*>{page->mContentPane()->m_rankingGroup, page->mContentPane()->m_friendBtn})
        one->setVisible(true);
    gameDataPorx::inst()._data.rank = gameDataPorx::inst()._data.rankMax = 12;
    gameDataPorx::inst()._data.cup = 2000;

    // First each offer alone. A single icon must find room in the lobby itself, so the button that
    // opens the panel for further offers must stay hidden.
    for (const auto& [icon, openOffer] : offers) {
        clearOffers();
        openOffer();
        expectNothingCovered(game, ", alone");
        EXPECT_TRUE(game.shows("BattleMainView/" + icon)) << icon;
        EXPECT_FALSE(game.shows("BattleMainView/offersBtn")) << icon;
    }
    // Now nothing is cleared between the rounds, so the offers pile up. The map is sorted by name,
    // so weekGift is left over from the loop above, ExtraGemIcon joins it first, and at the end
    // all are open. The layout is checked after each step, not only with the full set.
    for (const auto& [icon, openOffer] : offers) {
        openOffer();
        expectNothingCovered(game, ", with others");
    }
    EXPECT_TRUE(game.shows("BattleMainView/offersBtn/redPoint"))
        << "the badge must show, as a hidden package can be bought";
    game.closePopups();
    ASSERT_TRUE(game.tap("BattleMainView/offersBtn"));
    game.run(0.3);
    for (const auto& [icon, itself] : offers) {
        // The window opened last may have reloaded the offers from the server. Open all of them again.
        for (const auto& [other, openOffer] : offers) openOffer();
        BattleMainSys::inst().RefreshActivity();
        // The tap on the previous icon or the closing of its window may have closed the panel. It
        // is opened again only if it is gone, since the tap is meant for opening it.
        if (!game.shows("BattleMainView/offersPanel")) {
            EXPECT_TRUE(game.tap("BattleMainView/offersBtn"));
            game.run(0.3);
        }
        // The path is the same whether the icon stands in the lobby or in the panel, so this
        // needn't know where each one went.
        EXPECT_TRUE(game.tap("BattleMainView/" + icon)) << icon;
        game.closePopups();
    }
    // The back button must close the panel, and the lobby below must still be in order after all
    // the windows that were opened.
    game.pressBack();
    EXPECT_FALSE(game.shows("BattleMainView/offersPanel"));
    expectNothingCovered(game, ", after all were shown");
}

// The shapes differ, not only the sizes: 9:16, the taller 9:20 and the wider 3:4. Room is scarce
// in a different direction on each.
INSTANTIATE_TEST_SUITE_P(Screens, Offers, testing::Values(Screen{540, 960}, Screen{540, 1200}, Screen{720, 960}),
                         [](const auto& info) {
                             // googletest allows only letters, digits and underscores in these
                             // names, so the size is joined with an x.
                             return std::to_string(info.param.width) + "x" + std::to_string(info.param.height);
                         });

}  // namespace
