// Whole fights against the server. After each turn the client's board must equal the server's.
#include <cstdlib>

#include "client/account/account_prox.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "common/messages/player.h"
#include "engine/toolkit/widget.h"
#include "tests/play/fight_bot.h"
#include "tests/play/play_test.h"

#include <gmock/gmock.h>

namespace {

// Raises four heroes by 11 levels each, with one command per level, which makes 44 commands.
void strengthenHeroes(TestGame& game) {
    for (const int hero : {20002, 20003, 20010, 20016})
        for (int level = 1; level < 12; ++level) game.runDebugCommands({"hero " + std::to_string(hero)});
}

// Finds a rival, plays to the end and leaves the game at the result window, where the callers go
// on. Callers must have entered the game before.
void playAndCompareBoards(TestGame& game) {
    FightBot player(game);
    ASSERT_TRUE(player.findRival()) << "no rival was found";
    ASSERT_TRUE(player.playToEnd()) << "the fight makes no progress in round " << player.rounds;
    // An empty list of differences means nothing if no boards were compared, so this is checked
    // first.
    EXPECT_GT(player.comparedBoards, 0);
    EXPECT_THAT(player.differences, testing::IsEmpty());
    ASSERT_TRUE(game.waitFor("GameOverView/sureBtn", 60));
}

}  // namespace

// Played with a new player's heroes, and with 2500 cups, where all skills occur.
class RankedFight : public PlayTest, public testing::WithParamInterface<int> {};

// RANKED_SEED=7 plays the fight of that seed.
TEST_P(RankedFight, ShowsTheBoardOfTheServerUntilTheEnd) {
    // Without the variable the seed is 1, so ordinary runs repeat the same fight.
    const char* chosen = std::getenv("RANKED_SEED");
    const auto seed = static_cast<unsigned>(chosen ? std::atoi(chosen) : 1);
    TestGame& game = start({.seed = seed});
    ASSERT_TRUE(game.enterGame());
    // With 0 the new player stays as created. With 2500 the player gets 2500 cups, 5000 experience
    // and stronger heroes.
    if (GetParam() > 0) {
        game.runDebugCommands({"cup " + std::to_string(GetParam()), "exp " + std::to_string(GetParam() * 2)});
        strengthenHeroes(game);
    }
    // Read after the debug commands, which change the cups, and copied, as the fight changes them
    // again. The result holds the change, not the new total.
    const int cups = gameDataPorx::inst()._data.cup;
    playAndCompareBoards(game);
    EXPECT_EQ(gameDataPorx::inst()._data.cup, cups + PvpDataProxy::inst().GameOverResult.cup);
}

INSTANTIATE_TEST_SUITE_P(Cups, RankedFight, testing::Values(0, 2500));

TEST_F(PlayTest, TwentyFightsCanBeFinishedOverABadNetwork) {
    TestGame& game = start({.width = 270, .height = 480, .seed = 3});
    ASSERT_TRUE(game.enterGame());
    // Set after entering, so the login still runs over a good network.
    game.server().injectFaults(FightBot::badNetwork(3));
    // Each mode uses other heroes.
    const EMatchType kinds[] = {EMatchType::Fight, EMatchType::MysteryHero, EMatchType::Mirror, EMatchType::FreeBattle};
    // One bot plays all the fights, so its list of differences covers all twenty.
    FightBot player(game);
    // The remainder goes through the four modes in turn, so each is played five times: fights 0,
    // 4, 8, 12 and 16 are of the first kind.
    for (int fight = 0; fight < 20; ++fight)
        ASSERT_TRUE(player.playFight(kinds[fight % 4])) << "fight " << fight << " makes no progress";
    EXPECT_THAT(player.differences, testing::IsEmpty());
}

TEST_F(PlayTest, APlayerWhoGivesUpCanSaveTheirCupsAndFightAgain) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // A large base and weak heroes, so that the fight doesn't end before the player gives up.
    game.runDebugCommands({"cup 500", "exp 20000"});
    // A reference, so the later checks see the current number of cups without reading it anew.
    const int& cups = gameDataPorx::inst()._data.cup;
    ASSERT_EQ(cups, 500);
    ASSERT_TRUE(FightBot(game).findRival());
    // The button may not exist yet, and it is greyed while giving up isn't allowed. Both count as
    // "no".
    const auto mayGiveUp = [&game] {
        const ui::Widget* button = game.find("GiveUpView/giveupBtn");
        return button && !button->greyed();
    };
    // Giving up is possible after the first round. The player's turn ends when its time is up.
    ASSERT_TRUE(game.waitFor(mayGiveUp, 200));
    // Opens the question but leaves it unanswered, so that the turn runs out while it is on the
    // screen.
    ASSERT_TRUE(game.tap("GiveUpView/settingBtn") && game.tap("GiveUpView/giveupBtn"));
    // If the turn ends before the player confirms, the fight goes on.
    ASSERT_TRUE(game.waitFor([] { return !PvpDataProxy::inst().isSelfCamp(); }, 60));
    EXPECT_TRUE(FloatTipsController::inst().IsTipShowing()) << "a tip must say that it's too late to give up";
    // Counted before the late confirmation. The number must be the same afterwards, as no request
    // may be sent in the rival's turn.
    const int surrenders = game.server().requestCount(CG_Fight_GiveUp_Rqst::wCmd);
    ASSERT_TRUE(game.tap("MsgBoxView/double_okBtn"));
    EXPECT_EQ(game.server().requestCount(CG_Fight_GiveUp_Rqst::wCmd), surrenders);
    ASSERT_TRUE(game.waitFor(mayGiveUp, 200));
    // Now the player confirms at once, within the own turn, and the fight is lost.
    ASSERT_TRUE(game.tap("GiveUpView/settingBtn") && game.tap("GiveUpView/giveupBtn") &&
                game.tap("MsgBoxView/double_okBtn"));
    ASSERT_TRUE(game.waitFor("GameOverView/lost_title", 60));
    game.run(2);
    EXPECT_LT(cups, 500);
    ASSERT_TRUE(game.tap("GameOverView/adBtn"));
    // The advert brings back the cups lost by giving up, so the number returns to 500.
    ASSERT_TRUE(game.waitFor([&] { return cups == 500; }));
    game.run(3);
    EXPECT_EQ(game.text("GameOverView/content/jb_total"), "500");
    ASSERT_TRUE(game.tap("GameOverView/sureBtn"));
    EXPECT_TRUE(game.shows("MainView"));
    // Starts another match to show that the abandoned fight doesn't block the next one.
    BattleMainSys::inst().ShowBattleMatchingView();
    EXPECT_TRUE(game.waitFor([] { return GamePlayController::isInBattle; }, 60));
}

TEST_F(PlayTest, AnAdvertMultipliesTheGoldOfAWonFight) {
    TestGame& game = start({.seed = 1});
    ASSERT_TRUE(game.enterGame());
    strengthenHeroes(game);
    playAndCompareBoards(game);
    // The rest of the test needs a won fight. The fixed seed and the strengthened heroes are there
    // to bring it about.
    ASSERT_TRUE(PvpDataProxy::inst().isWin);
    const PvpDataProxy& fight = PvpDataProxy::inst();
    // Read after the fight, so it already contains the plain reward. The advert therefore adds the
    // reward `Multiple - 1` times: a reward of 20 tripled adds 40.
    const int gold = gameDataPorx::inst()._data.coin;
    game.run(3);
    EXPECT_TRUE(game.shows("GameOverView/content/newcomerTitleTxt"))
        << "the result must show how long wins bring more gold";
    PvpDataProxy::inst().FightChestKeyRqst();
    game.run(1);
    ASSERT_TRUE(game.shows("GameOverView/adBtn")) << "the offer must stay after the player has taken a key";
    ASSERT_TRUE(game.tap("GameOverView/adBtn"));
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("GameOverView/adBtn"); }));
    EXPECT_EQ(gameDataPorx::inst()._data.coin, gold + fight.GameOverResult.coin * (fight.Multiple - 1));

    // The chest of the fight is in the second slot.
    ASSERT_TRUE(game.tap("GameOverView/sureBtn"));
    const BattleMainProxy& lobby = BattleMainProxy::inst();
    // Positions count from 0, and a chest id of 0 means that the slot is empty.
    EXPECT_TRUE(game.waitFor([&] { return lobby.GetBattleChestByPosition(1)->chestId != 0; }, 10));
}

TEST_F(PlayTest, HeroesAreDraftedBeforeSomeFights) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"enter 5"});
    BattleMainSys::inst().ShowChallengeMatchingView(EMatchType::ChooseHero);
    ASSERT_TRUE(game.waitFor("ChooseHeroView"));
    int picks = 0;
    // Waits for the next choice or for the end of the draft, whichever comes first. The second
    // condition tells the two apart, so the loop ends when the window has closed.
    while (game.waitFor([&] { return game.shows("ChooseHeroView/leftHero") || !game.shows("ChooseHeroView"); }) &&
           game.shows("ChooseHeroView")) {
        ASSERT_TRUE(game.tap("ChooseHeroView/leftHero"));
        ++picks;
        game.run(3);
    }
    EXPECT_EQ(picks, 2);
    EXPECT_TRUE(game.waitFor(canDraw, 60));
    // The client's team must consist of the drafted heroes.
    const ChooseHeroData& draft = PvpDataProxy::inst().m_CurChooseHeroData;
    std::vector<int> team, chosen;
    for (const OneHero& hero : PvpDataProxy::inst().currPvpData.mSelfInfo.heroList) team.push_back(hero.heroId);
    for (const ChooseHero& pair : {draft.heroColour1, draft.heroColour2, draft.heroColour3, draft.heroColour4}) {
        // Each pair gives one hero to either player, but only the choosing player's pick is
        // stored. If the player chose, the pick is theirs; if the rival chose, the other hero is.
        // When the rival takes `heroId1`, the comparison is true == false, so `heroId2` goes to
        // the player.
        const bool isOwn = pair.userId == AccountProx::inst().getUId();
        chosen.push_back((pair.choseHeroId == pair.heroId1) == isOwn ? pair.heroId1 : pair.heroId2);
    }
    // Compares the order as well: the team must list the heroes by colour, from the first to the
    // fourth.
    EXPECT_EQ(team, chosen);
}
