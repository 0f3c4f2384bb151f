// Paid offers and the season pass: when offers open by themselves, and what the player gets.
#include <fstream>

#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/core/event_ctrl.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/payment/maze_pass_view.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_sys.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/fight.h"
#include "common/messages/payment.h"
#include "engine/base/clock.h"
#include "engine/toolkit/graph.h"
#include "engine/toolkit/list.h"
#include "tests/play/play_test.h"
#include "tests/server/test_client.h"

namespace {

constexpr const char* offerWindows[] = {"FirstChargeView",  "LimitedChargeView",    "ExtraGemView",
                                        "RemainChargeView", "HeroFlashUpgradeView", "DaillyOfferView",
                                        "MazePassInfoView"};

// Returns an empty string if no offer is open. Several are joined by " and ", which the diary's
// check uses to recognise two offers at once.
std::string offerOnScreen(const TestGame& game) {
    std::string shown;
    for (const char* name : offerWindows)
        if (game.shows(name)) shown += (shown.empty() ? "" : " and ") + std::string(name);
    return shown;
}

// Tells the client the result of a fight, as the server does.
void sendFightResult(bool isWin) {
    // The client handles this as if it were a reply, but the server hears nothing of the fight.
    // Cups must therefore be changed separately.
    GC_Fight_Result_Rspd result;
    result.isWin = isWin;
    EventCtrl::inst().TriggerEvent(EventCtrl::ReplyKey(GC_Fight_Result_Rspd::wCmd),
                                   static_cast<const HttpMsgRspdBase&>(result));
}

class PaidOffers : public PlayTest {
  protected:
    // The popups are closed after the commands, since a new rank or a purchase given by them can
    // open windows of its own.
    void startGame(std::initializer_list<std::string> commands, const TestGame::Options& options = {}) {
        start(options);
        ASSERT_TRUE(game().enterGame());
        game().runDebugCommands(commands);
        game().closePopups();
    }
    static ActivityModel& activities() { return ActivityProxy::inst().data; }
    static MazeData& season() { return BattleMainProxy::inst().battleMainData.mazeData; }
};

// ---- When offers open by themselves

// Plays one evening in another process: some fights, with time for offers to open. Logs each offer that opens.
bool playEvening(const std::string& home, int evening) {
    // The same folder is used each evening, so what the client has stored about earlier offers
    // carries over, although the process is new.
    TestGame game({.folder = home});
    if (!game.enterGame()) return false;
    std::ofstream log(home + "/diary", std::ios::app);
    const auto recordOffers = [&](const std::string& moment) {
        // Looks once a second for six seconds. An offer seen in one second is closed at the start
        // of the next, so it is logged once, and one that opens right after it gets a line of its
        // own.
        for (int second = 0; second < 6; ++second) {
            game.pressBack();  // Close the offer. The next one could open at once and would be logged for the same
                               // moment.
            game.run(1);
            if (const std::string offer = offerOnScreen(game); !offer.empty())
                log << evening << ' ' << moment << ' ' << offer << std::endl;
        }
    };
    recordOffers("at-the-start");
    for (int fight = 1; fight <= 4; ++fight) {
        // Fights 2 and 4 are won, 1 and 3 lost, so an evening starts with a defeat and has two
        // wins after which an offer could open.
        const bool isWin = fight % 2 == 0;
        sendFightResult(isWin);
        game.runDebugCommands({isWin ? "cup 26" : "cup -6"});
        recordOffers(isWin ? "after-a-win" : "after-a-defeat");
    }
    // Moves on by one day, so that the next call plays the following evening.
    game.runDebugCommands({"time 86400"});
    return true;
}

TEST_F(PaidOffers, OpenOncePerEveningAtMostAndOnlyAfterAWin) {
    // The variable allows a longer run; without it two evenings are played.
    const char* wanted = std::getenv("HALFBOARD_EVENINGS");
    const int evenings = wanted ? std::atoi(wanted) : 2;
    const std::string home = folder();
    // Prepares the account in a process of its own. The client's singletons would otherwise live
    // on into the first evening, which must begin like a fresh start of the game.
    ASSERT_TRUE(TestGame::runInOtherProcess([&] {
        TestGame game({.folder = home});
        const bool in = game.enterGame();
        game.runDebugCommands({"cup 170"});
        game.closePopups();
        game.openChests();
        return in;
    }));
    for (int evening = 1; evening <= evenings; ++evening)
        ASSERT_TRUE(TestGame::runInOtherProcess([&] { return playEvening(home, evening); }));
    std::ifstream log(home + "/diary");
    std::map<int, int> byEvening;
    std::map<std::string, int> byOffer;
    std::string moment, offer;
    // Each line holds the evening, the moment and the offers. The first two are read as words and
    // getline takes the rest, as it may name several offers with spaces between them. The rest
    // keeps its leading space, which is why the format below has none before the last field.
    for (int evening = 0; log >> evening >> moment && std::getline(log, offer);) {
        std::printf("evening %d, %s:%s\n", evening, moment.c_str(), offer.c_str());
        ++byEvening[evening];
        ++byOffer[offer];
        EXPECT_EQ(moment, "after-a-win");
        EXPECT_EQ(offer.find(" and "), std::string::npos) << "two offers opened at once";
    }
    EXPECT_FALSE(byEvening.empty()) << "no offer ever opened";
    // Evenings without an offer are not in the map and are accepted; one with an offer must have
    // exactly one.
    for (const auto& [evening, times] : byEvening) EXPECT_EQ(times, 1) << "evening " << evening;
    // Integer division: 2 evenings allow each offer once, 14 allow it twice and 28 three times.
    for (const auto& [name, times] : byOffer) EXPECT_LE(times, evenings / 14 + 1) << name;
}

TEST_F(PaidOffers, CloseWhenTheyExpireAndLeaveNoButton) {
    startGame({"cup 400", "gem 500"});
    ASSERT_TRUE(activities().LimitedPackageData && activities().LimitedPackageData->isOpen)
        << "a new rank must bring a package";
    ActivitySys::inst().ShowLimitedChargeView(false);
    game().run(0.5);
    const int left = activities().LimitedPackageData->packageList.at(0).remainTime;
    // Moves the clock to three seconds before the end and gives the client's copy the same
    // remaining time, so both agree. With 7200 s left the clock moves by 7197 s. The 64-bit factor
    // matters, as more than about 24 days in milliseconds don't fit into an int.
    engine::Clock::setUtcMilliseconds(engine::Clock::utcMilliseconds() + (left - 3) * int64_t{1000});
    activities().LimitedPackageData->packageList.at(0).remainTime = 3;
    EXPECT_TRUE(game().shows("LimitedChargeView/BuyBtn"));
    EXPECT_TRUE(happensSoon([&] { return !game().shows("LimitedChargeView"); }));
    // Nothing is left to sell, so the window must refuse to open, and the button must be gone as
    // well.
    EXPECT_FALSE(ActivitySys::inst().ShowLimitedChargeView(false));
    EXPECT_FALSE(game().shows("BattleMainView/LimitedCharge"));
}

TEST_F(PaidOffers, SellOnePackageForADoubleTap) {
    startGame({"cup 400", "gem 500"});
    if (!game().shows("BattleMainView/RemainCharge")) {  // with many offers, the button is in the panel
        ASSERT_TRUE(game().tap("BattleMainView/offersBtn"));
        game().run(0.3);
    }
    ASSERT_TRUE(game().tap("BattleMainView/RemainCharge") && game().tap("RemainChargeView/weekTag"));
    game().run(0.5);
    const int before = gameDataPorx::inst()._data.gems;
    // A copy, as the reply to the purchase may replace the list, and the price is needed
    // afterwards.
    const GemPackage runes = activities().LimitedWeekPackageData->packageList.at(0);
    // Calls the proxy directly, twice without a frame in between, so the second request comes
    // before any reply to the first.
    ActivityProxy::inst().LimitWeekPackageButRqst(runes.packageId);
    ActivityProxy::inst().LimitWeekPackageButRqst(runes.packageId);  // a second, impatient tap
    ASSERT_TRUE(showsSoon("OpenBoxView/okBtn")) << "the player must see the bought items";
    // Exactly one price may be gone, and the package must count one purchase.
    EXPECT_EQ(gameDataPorx::inst()._data.gems, before - runes.currencyValue);
    EXPECT_EQ(activities().LimitedWeekPackageData->packageList.at(0).buyCount, 1);
}

// Buying the offer opens the store, then the items, then the daily gift.
TEST_F(PaidOffers, TheFirstPurchaseOfferLeadsToItsDailyGift) {
    startGame({"cup 180"});
    ASSERT_TRUE(game().tap("BattleMainView/fristRecharge"));
    game().run(1);
    EXPECT_EQ(game().text("FirstChargeView/price"), "$0.99");
    ASSERT_TRUE(game().tap("FirstChargeView/BuyBtn"));
    ASSERT_TRUE(showsSoon("OpenBoxView")) << "the bought chest must open";
    ASSERT_NO_FATAL_FAILURE(closeRewards());
    ASSERT_TRUE(game().shows("DaillyOfferView/getBtn"));
    EXPECT_FALSE(game().shows("FirstChargeView"));
    ASSERT_TRUE(game().tap("DaillyOfferView/getBtn"));
    // The second tap may find no button any more, so its result isn't checked. What counts is
    // below: one daily reward, not two.
    game().tap("DaillyOfferView/getBtn");
    ASSERT_NO_FATAL_FAILURE(closeRewards());
    EXPECT_EQ(activities().firstPackageData->dayRewardCount, 1);
    // No other offer may follow when the rewards are closed.
    EXPECT_EQ(offerOnScreen(game()), "");
    EXPECT_FALSE(game().shows("BattleMainView/fristRecharge")) << "the icon must be hidden until tomorrow";
}

TEST_F(PaidOffers, NoNoticeCoversTheGemsThatThePlayerWantsToSee) {
    constexpr int64_t day = 86'400'000;
    // 18 days are two weeks and four days, so this is a Saturday. The clock is set before the game
    // starts, so that the offers of that day are there from the beginning.
    engine::Clock::setUtcMilliseconds(tuesday + 18 * day);  // a weekend with more gems in every pack
    startGame({"cup 180"});
    game().openChests();
    game().closePopups();
    ASSERT_TRUE(ActivitySys::inst().ShowExtraGemView(true));
    game().run(1);
    bool isInvited = false;
    // A notice that is always ready to open and only records that it did. The assignment returns
    // true, which tells the queue that it was shown.
    AutoPopViewSys::inst().Add(AutoPopViewSys::ChallengeJoin,
                               {"", [] { return true; }, [&] { return isInvited = true; }});
    ASSERT_TRUE(game().tap("ExtraGemView/BuyBtn"));
    // Time enough for the notice to open over the shop, if it were allowed to.
    game().run(3);
    EXPECT_TRUE(game().shows("ShopView"));
    EXPECT_FALSE(isInvited);
    ASSERT_TRUE(game().tap("MainView/botomlist/2"));
    EXPECT_TRUE(happensSoon([&] { return isInvited; })) << "the notice must wait in the lobby";
}

TEST_F(PaidOffers, BuyingLevelGiftsOpensTheOnesAlreadyReached) {
    constexpr int levelGifts = 30013;
    startGame({"cup 1500"});
    ASSERT_TRUE(game().tap("MainView/botomlist/0"));
    game().run(2);
    // Orders directly instead of tapping through the shop. The cups given before have already
    // reached some of the levels, so their rewards must be offered at once.
    ShopSys::inst().RechargeBuy(levelGifts, E_OrderFrom::NONE);
    ASSERT_NO_FATAL_FAILURE(closeRewards());
    EXPECT_TRUE(showsSoon("AchieveView"));
}

// ---- The season pass

class SeasonPass : public PaidOffers {
  protected:
    void openPass(std::initializer_list<std::string> commands) {
        startGame(commands);
        ASSERT_TRUE(game().tap("BattleMainView/labyrinth"));
        game().run(1);
        ASSERT_TRUE(game().shows("MazePassView"));
    }
    // Asks the server through a second connection as the same player. This differs from
    // gameDataPorx, which holds only what the client believes.
    int gems() { return connectAsSamePlayer(game()).data().gem; }
    // `step` is the position among the list's current children. It equals the season's step while
    // the list is at its top; after scrolling, callers convert it with itemIndexToChildIndex.
    static std::string rewardPath(int step, const char* side) {
        return "MazePassView/mazeList/mazeList/" + std::to_string(step) + "/" + side;
    }
    // Returns the steps with rays behind their lantern.
    std::vector<int> stepsWithRays() {
        std::vector<int> steps;
        // Steps count from 1. A row that doesn't exist at the moment gives a null pointer here and
        // is skipped, so only rows now in the list are reported.
        for (int step = 1; step <= static_cast<int>(season().rankList.size()); ++step)
            if (auto* rays = dynamic_cast<ui::Graph*>(game().find(rewardPath(step, "centreVfx"))))
                if (rays->hasSceneObject()) steps.push_back(step);
        return steps;
    }
};

TEST_F(SeasonPass, GivesReachedRewardsAndContinuesWithTheNextSeason) {
    ASSERT_NO_FATAL_FAILURE(openPass({"cup 90", "season 9"}));
    EXPECT_EQ(game().text("MazePassView/progress"), "9/11");
    EXPECT_EQ(stepsWithRays(), std::vector{6});
    EXPECT_EQ(season().awardTire, 0);
    const int gold = gameDataPorx::inst()._data.coin;
    // Two taps in a row: awardTire must go from 0 to 1, and the coins must grow by 200 once, not
    // twice.
    ASSERT_TRUE(game().tap(rewardPath(1, "freeItem")));
    game().tap(rewardPath(1, "freeItem"));
    ASSERT_TRUE(happensSoon([] { return season().awardTire == 1; }));
    game().run(2);
    EXPECT_EQ(gameDataPorx::inst()._data.coin, gold + 200);
    // The reward on this side needs the pass. The client must know that itself and explain it, so
    // the number of requests to the server must stay the same.
    const int asked = game().server().requestCount(CG_Season_Reward_Rqst::wCmd);
    ASSERT_TRUE(game().tap(rewardPath(2, "vipItem")));
    EXPECT_TRUE(FloatTipsController::inst().IsTipShowing()) << "the player must be told what is missing";
    game().run(1);
    EXPECT_EQ(game().server().requestCount(CG_Season_Reward_Rqst::wCmd), asked);

    // The season ends while its window is open.
    const int number = season().passport->seasonId;
    // Jumps to three seconds before the end. The client's remaining time is set to match, so it
    // asks for the next season when its own countdown runs out.
    engine::Clock::setUtcMilliseconds(engine::Clock::utcMilliseconds() +
                                      (season().passport->seasonRemainTime - 3) * int64_t{1000});
    season().passport->seasonRemainTime = 3;
    EXPECT_TRUE(happensSoon([&] { return season().passport->seasonId == number + 1; }));
    game().run(1);
    // The window must stay open and show the new season: no progress yet, and the rays at a
    // different step.
    EXPECT_TRUE(game().shows("MazePassView"));
    EXPECT_EQ(game().text("MazePassView/progress"), "0/3");
    EXPECT_EQ(stepsWithRays(), std::vector{2});
    ASSERT_TRUE(game().tap(rewardPath(1, "freeItem"))) << "the new season must begin with a free reward";
    EXPECT_TRUE(happensSoon([] { return season().awardTire == -1; }));
}

TEST_F(SeasonPass, GivesTheRewardsOfPastStepsWhenBoughtLater) {
    ASSERT_NO_FATAL_FAILURE(openPass({"cup 90", "season 9"}));
    ASSERT_TRUE(game().tap("MazePassView/BuyBtn"));
    game().run(1);
    ASSERT_TRUE(game().tap("MazePassInfoView/buyBtn"));
    ASSERT_TRUE(showsSoon("OpenBoxView")) << "the pass must bring a chest";
    ASSERT_NO_FATAL_FAILURE(closeRewards());
    ASSERT_TRUE(game().shows("MazePassView"));
    EXPECT_FALSE(game().shows("MazePassInfoView") || game().shows("MazePassView/BuyBtn"));
    // Read only now, because the chest that came with the pass could have changed the gems.
    const int gems = gameDataPorx::inst()._data.gems;
    constexpr int stepWithFortyGems = 2;
    ASSERT_TRUE(game().tap(rewardPath(stepWithFortyGems, "vipItem")));
    EXPECT_TRUE(happensSoon([&] { return gameDataPorx::inst()._data.gems == gems + 40; }));
}

// A late reply can close the window under the question.
TEST_F(SeasonPass, OpensALanternForGemsAlthoughItsWindowHasClosed) {
    ASSERT_NO_FATAL_FAILURE(openPass({"gem 1000", "cup 90", "season 150"}));
    // `lockTire` is the next lantern to open. It is remembered because it changes with the
    // purchase, which is how success is recognised.
    const int lantern = season().lockTire, before = gems();
    auto* list = dynamic_cast<ui::List*>(game().find("MazePassView/mazeList/mazeList"));
    // The row has to be scrolled into view before it can be tapped, and its child index is
    // calculated only afterwards.
    list->scrollToView(lantern);
    game().run(1);
    ASSERT_TRUE(game().tap(rewardPath(list->itemIndexToChildIndex(lantern), "gemBuybtn")));
    // The question stays open while the window that asked it is gone. Its answer must work without
    // that window.
    uiWindowManager::inst().ForceClose<MazePassView>();
    ASSERT_TRUE(game().tap("MsgBoxView/double_okBtn"));
    EXPECT_TRUE(happensSoon([&] { return season().lockTire != lantern; }));
    // The gems are read from the server, so the lantern must really have been paid for.
    EXPECT_LT(gems(), before);
}

class SeasonPassWithReplyFaults : public SeasonPass, public testing::WithParamInterface<ReplyFault> {};

// Runs once for each kind of disturbed reply. Whatever happens to the replies, the reward must
// arrive in the end, and only once.
TEST_P(SeasonPassWithReplyFaults, GivesEachRewardOnce) {
    ASSERT_NO_FATAL_FAILURE(openPass({"cup 90", "season 9"}));
    auto* list = dynamic_cast<ui::List*>(game().find("MazePassView/mazeList/mazeList"));
    list->scrollToView(4);
    game().run(1);
    const int before = gems();
    server::InjectedFaults faults = GetParam().faults;
    // Limits the faults to the request for rewards; the rest of the traffic works normally.
    faults.command = CG_Season_Reward_Rqst::wCmd;
    game().server().injectFaults(faults);
    constexpr int stepWithTenGems = 5;
    // Calculated again for each tap, as the list may move or be filled anew between them. The list
    // counts the steps from 1, whereas rankList starts at 0, hence the -1 further down.
    const auto row = [&] { return rewardPath(list->itemIndexToChildIndex(stepWithTenGems), "freeItem"); };
    ASSERT_TRUE(game().tap(row()));
    // An impatient second tap while the first reply is still disturbed.
    game().tap(row());
    game().run(GetParam().seconds);
    game().server().injectFaults({});
    const auto isTaken = [] { return season().rankList.at(stepWithTenGems - 1).freeRewardIsReward == 1; };
    // Taps again only if the reward hasn't shown up, as a player would, at most three times and
    // now without faults.
    for (int tries = 0; tries < 3 && !happensSoon(isTaken); ++tries) game().tap(row());
    EXPECT_TRUE(isTaken());
    // Ten gems by the server's count: a reward given for several of the taps would show here, even
    // if the client displayed it once.
    EXPECT_EQ(gems(), before + 10);
}
INSTANTIATE_TEST_SUITE_P(Replies, SeasonPassWithReplyFaults, replyFaults(), replyFaultName);

TEST_F(PaidOffers, UpgradeTheHeroWhoWasTappedLast) {
    startGame({"cup 1400"});
    // A reference to the live data, so the loop below sees the offer as soon as it arrives.
    const std::optional<HeroFlashUpgradeData>& offer = activities().rareHeroFlash;
    // The offer isn't there every day, so up to 28 days are tried, one at a time. At least three
    // heroes are needed, as the indexes 1 and 2 are chosen below.
    for (int day = 0; day < 28 && !(offer && offer->isOpen); ++day) {
        game().runDebugCommands({"time 86400"});
        game().run(1);
    }
    ASSERT_TRUE(offer && offer->isOpen && offer->heroList.size() > 2);
    // Only the first choice is delayed. Its reply is due after about 1 s, while the second choice
    // is made at 0.3 s and answered without delay, so the replies come in the wrong order. The
    // hero tapped last, index 2, must be the one selected.
    game().server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1, .command = CG_Activity_SelectHero_Rqst::wCmd, .times = 1});
    for (const int hero : {1, 2}) {
        ActivityProxy::inst().ActivitySelectHero(offer->id, offer->heroList[static_cast<size_t>(hero)].heroId);
        game().run(0.3);
    }
    EXPECT_TRUE(happensSoon([&] { return offer->currHeroIndex == 2; }));
}

}  // namespace
