// Offers with manners, and the season pass: what opens by itself and when, what the windows promise, and what a player
// gets for his taps.
#include <fstream>

#include "client/account/account_prox.h"
#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/core/event_ctrl.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/payment/maze_pass_view.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/fight.h"
#include "common/messages/payment.h"
#include "engine/base/clock.h"
#include "engine/toolkit/list.h"
#include "tests/play/play_test.h"
#include "tests/server/caller.h"

namespace {

constexpr const char* offerWindows[] = {"FirstChargeView",  "LimitedChargeView",    "ExtraGemView",
                                        "RemainChargeView", "HeroFlashUpgradeView", "DaillyOfferView",
                                        "MazePassInfoView"};

std::string offerOnScreen(const Practice& game) {
    std::string shown;
    for (const char* name : offerWindows)
        if (game.shows(name)) shown += (shown.empty() ? "" : " and ") + std::string(name);
    return shown;
}

void lookAtGifts(Practice& game) {
    while (game.shows("OpenBoxView")) {
        ShopSys::inst().HideOpenBoxView();
        game.run(0.5);
    }
}

// He comes back to the lobby from a fight.
void endFight(bool isWin) {
    GC_Fight_Result_Rspd result;
    result.isWin = isWin;
    EventCtrl::inst().TriggerEvent(EventCtrl::ReplyKey(GC_Fight_Result_Rspd::wCmd),
                                   static_cast<const HttpMsgRspdBase&>(result));
}

class PaidOffers : public PlayTest {
  protected:
    void begin(std::initializer_list<std::string> gifts, const Practice::Options& options = {}) {
        m_play = &start(options);
        ASSERT_TRUE(game().enterGame());
        game().debug(gifts);
        game().settle();
    }
    Practice& game() { return *m_play; }
    bool soon(const std::function<bool()>& condition) { return game().waitFor(condition, 15); }
    static ActivityModel& town() { return ActivityProxy::inst().data; }
    static MazeData& season() { return BattleMainProxy::inst().battleMainData.mazeData; }

  private:
    Practice* m_play = nullptr;
};

// ---- Manners

// One evening of the same player, in a process of its own: some fights, and a chance for each offer to open by itself.
// Writes down which ones did.
bool playEvening(const std::string& home, int evening) {
    Practice game({.folder = home});
    if (!game.enterGame()) return false;
    std::ofstream diary(home + "/diary", std::ios::app);
    const auto watch = [&](const std::string& moment) {
        for (int second = 0; second < 6; ++second) {
            game.back();  // whatever it is, he isn't interested; the next one may open at once, and counts for this
                          // moment
            game.run(1);
            if (const std::string offer = offerOnScreen(game); !offer.empty())
                diary << evening << ' ' << moment << ' ' << offer << std::endl;
        }
    };
    watch("at-the-start");
    for (int fight = 1; fight <= 4; ++fight) {
        const bool isWin = fight % 2 == 0;
        endFight(isWin);
        game.debug({isWin ? "cup 26" : "cup -6"});
        watch(isWin ? "after-a-win" : "after-a-defeat");
    }
    game.debug({"time 86400"});
    return true;
}

TEST_F(PaidOffers, ComeOncePerEveningAtMostAndAfterAWinForWhoeverBuysNothing) {
    const char* wanted = std::getenv("HALFBOARD_EVENINGS");
    const int evenings = wanted ? std::atoi(wanted) : 2;
    const std::string home = folder();
    ASSERT_TRUE(Practice::earlier([&] {
        Practice game({.folder = home});
        const bool in = game.enterGame();
        game.debug({"cup 170"});
        game.settle();
        game.openChests();
        return in;
    }));
    for (int evening = 1; evening <= evenings; ++evening)
        ASSERT_TRUE(Practice::earlier([&] { return playEvening(home, evening); }));
    std::ifstream diary(home + "/diary");
    std::map<int, int> byEvening;
    std::map<std::string, int> byOffer;
    std::string moment, offer;
    for (int evening = 0; diary >> evening >> moment && std::getline(diary, offer);) {
        std::printf("evening %d, %s:%s\n", evening, moment.c_str(), offer.c_str());
        ++byEvening[evening];
        ++byOffer[offer];
        EXPECT_EQ(moment, "after-a-win");
        EXPECT_EQ(offer.find(" and "), std::string::npos) << "two at once";
    }
    EXPECT_FALSE(byEvening.empty()) << "he never hears of any";
    for (const auto& [evening, times] : byEvening) EXPECT_EQ(times, 1) << "evening " << evening;
    for (const auto& [name, times] : byOffer) EXPECT_LE(times, evenings / 14 + 1) << name;
}

TEST_F(PaidOffers, CloseWithTheirTimeAndLeaveNoDeadButton) {
    begin({"cup 400", "gem 500"});
    ASSERT_TRUE(town().LimitedPackageData && town().LimitedPackageData->isOpen) << "a new rank brings a package";
    ActivitySys::inst().ShowLimitedChargeView(false);
    game().run(0.5);
    const int left = town().LimitedPackageData->packageList.at(0).remainTime;
    engine::Clock::setUtcMilliseconds(engine::Clock::utcMilliseconds() + (left - 3) * int64_t{1000});
    town().LimitedPackageData->packageList.at(0).remainTime = 3;
    EXPECT_TRUE(game().shows("LimitedChargeView/BuyBtn"));
    EXPECT_TRUE(soon([&] { return !game().shows("LimitedChargeView"); }));
    EXPECT_FALSE(ActivitySys::inst().ShowLimitedChargeView(false));
    EXPECT_FALSE(game().shows("BattleMainView/LimitedCharge"));
}

TEST_F(PaidOffers, SellForGameMoneyOnceATap) {
    begin({"cup 400", "gem 500"});
    if (!game().shows("BattleMainView/RemainCharge")) {  // it stands among many
        ASSERT_TRUE(game().tap("BattleMainView/offersBtn"));
        game().run(0.3);
    }
    ASSERT_TRUE(game().tap("BattleMainView/RemainCharge") && game().tap("RemainChargeView/weekTag"));
    game().run(0.5);
    const int before = gameDataPorx::inst()._data.gems;
    const GemPackage runes = town().LimitedWeekPackageData->packageList.at(0);
    ActivityProxy::inst().LimitWeekPackageButRqst(runes.packageId);
    ActivityProxy::inst().LimitWeekPackageButRqst(runes.packageId);  // he is in a hurry
    ASSERT_TRUE(soon([&] { return game().shows("OpenBoxView/okBtn"); })) << "he sees what came";
    EXPECT_EQ(gameDataPorx::inst()._data.gems, before - runes.currencyValue);
    EXPECT_EQ(town().LimitedWeekPackageData->packageList.at(0).buyCount, 1);
}

// From the window over the store to the goods, and to what comes next.
TEST_F(PaidOffers, TheBasketLeadsToItsFirstMorning) {
    begin({"cup 180"});
    ASSERT_TRUE(game().tap("BattleMainView/fristRecharge"));
    game().run(1);
    EXPECT_EQ(game().text("FirstChargeView/price"), "$0.99");
    ASSERT_TRUE(game().tap("FirstChargeView/BuyBtn"));
    ASSERT_TRUE(soon([&] { return game().shows("OpenBoxView"); })) << "the basket is opened";
    lookAtGifts(game());
    ASSERT_TRUE(game().shows("DaillyOfferView/getBtn"));
    EXPECT_FALSE(game().shows("FirstChargeView"));
    ASSERT_TRUE(game().tap("DaillyOfferView/getBtn"));
    game().tap("DaillyOfferView/getBtn");
    ASSERT_TRUE(soon([&] { return game().shows("OpenBoxView"); }));
    lookAtGifts(game());
    EXPECT_EQ(town().firstPackageData->dayRewardCount, 1);
    EXPECT_EQ(offerOnScreen(game()), "");
    EXPECT_FALSE(game().shows("BattleMainView/fristRecharge")) << "until tomorrow";
}

TEST_F(PaidOffers, LevelGiftsLeadToThoseOfPastLevels) {
    constexpr int levelGifts = 30013;
    begin({"cup 1500"});
    ASSERT_TRUE(game().tap("MainView/botomlist/0"));
    game().run(2);
    ShopSys::inst().RechargeBuy(levelGifts, E_OrderFrom::NONE);
    ASSERT_TRUE(soon([&] { return game().shows("OpenBoxView"); }));
    lookAtGifts(game());
    EXPECT_TRUE(soon([&] { return game().shows("AchieveView"); }));
}

// ---- The season pass

class Pass : public PaidOffers {
  protected:
    void openPass(std::initializer_list<std::string> gifts) {
        begin(gifts);
        ASSERT_TRUE(game().tap("BattleMainView/labyrinth"));
        game().run(1);
        ASSERT_TRUE(game().shows("MazePassView"));
    }
    int gems() {
        Caller same(game().server());
        same.token = AccountProx::inst().account.token;
        return same.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).gem;
    }
    static std::string gift(int lantern, const char* side) {
        return "MazePassView/mazeList/mazeList/" + std::to_string(lantern) + "/" + side;
    }
};

TEST_F(Pass, GivesWhatIsLitAndGoesOnWithTheNextSeason) {
    ASSERT_NO_FATAL_FAILURE(openPass({"cup 90", "season 9"}));
    EXPECT_EQ(game().text("MazePassView/progress"), "9/11");
    EXPECT_EQ(season().awardTire, 0);
    const int gold = gameDataPorx::inst()._data.coin;
    ASSERT_TRUE(game().tap(gift(1, "freeItem")));
    game().tap(gift(1, "freeItem"));
    ASSERT_TRUE(soon([] { return season().awardTire == 1; }));
    game().run(2);
    EXPECT_EQ(gameDataPorx::inst()._data.coin, gold + 200);
    const int asked = game().server().requestCount(CG_Season_Reward_Rqst::wCmd);
    ASSERT_TRUE(game().tap(gift(2, "vipItem")));
    EXPECT_TRUE(FloatTipsController::inst().IsTipShowing()) << "it says what is missing";
    game().run(1);
    EXPECT_EQ(game().server().requestCount(CG_Season_Reward_Rqst::wCmd), asked);

    // Midnight comes while he looks.
    const int number = season().passport->seasonId;
    engine::Clock::setUtcMilliseconds(engine::Clock::utcMilliseconds() +
                                      (season().passport->seasonRemainTime - 3) * int64_t{1000});
    season().passport->seasonRemainTime = 3;
    EXPECT_TRUE(soon([&] { return season().passport->seasonId == number + 1; }));
    game().run(1);
    EXPECT_TRUE(game().shows("MazePassView"));
    EXPECT_EQ(game().text("MazePassView/progress"), "0/3");
    ASSERT_TRUE(game().tap(gift(1, "freeItem"))) << "the new one begins with a gift";
    EXPECT_TRUE(soon([] { return season().awardTire == -1; }));
}

TEST_F(Pass, BoughtInTheMiddleBringsWhatItWouldHaveBrought) {
    ASSERT_NO_FATAL_FAILURE(openPass({"cup 90", "season 9"}));
    ASSERT_TRUE(game().tap("MazePassView/BuyBtn"));
    game().run(1);
    ASSERT_TRUE(game().tap("MazePassInfoView/buyBtn"));
    ASSERT_TRUE(soon([&] { return game().shows("OpenBoxView"); })) << "a chest comes with it";
    lookAtGifts(game());
    ASSERT_TRUE(game().shows("MazePassView"));
    EXPECT_FALSE(game().shows("MazePassInfoView") || game().shows("MazePassView/BuyBtn"));
    const int gems = gameDataPorx::inst()._data.gems;
    constexpr int fortyGems = 2;
    ASSERT_TRUE(game().tap(gift(fortyGems, "vipItem")));
    EXPECT_TRUE(soon([&] { return gameDataPorx::inst()._data.gems == gems + 40; }));
}

class TroubledPass : public Pass, public testing::WithParamInterface<Mishap> {};

TEST_P(TroubledPass, GivesEachGiftOnce) {
    ASSERT_NO_FATAL_FAILURE(openPass({"cup 90", "season 9"}));
    auto* list = dynamic_cast<ui::List*>(game().find("MazePassView/mazeList/mazeList"));
    list->scrollToView(4);
    game().run(1);
    const int before = gems();
    server::Misbehaviour trouble = GetParam().kind;
    trouble.command = CG_Season_Reward_Rqst::wCmd;
    game().server().misbehave(trouble);
    constexpr int tenGems = 5;
    const auto row = [&] { return gift(list->itemIndexToChildIndex(tenGems), "freeItem"); };
    ASSERT_TRUE(game().tap(row()));
    game().tap(row());
    game().run(GetParam().seconds);
    game().server().misbehave({});
    const auto isTaken = [] { return season().rankList.at(tenGems - 1).freeRewardIsReward == 1; };
    for (int tries = 0; tries < 3 && !soon(isTaken); ++tries) game().tap(row());
    EXPECT_TRUE(isTaken());
    EXPECT_EQ(gems(), before + 10);
}
INSTANTIATE_TEST_SUITE_P(Replies, TroubledPass, mishaps(), nameOfMishap);

}  // namespace
