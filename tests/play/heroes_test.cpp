// The heroes page: levelling up, the team, trials and talents.
#include <algorithm>

#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/play_logic.h"
#include "client/config/hero_config.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/heroes/talent_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "common/messages/shop.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/root.h"
#include "engine/toolkit/scroll_pane.h"
#include "tests/play/fight_bot.h"
#include "tests/play/play_test.h"
#include "tests/server/test_client.h"

namespace {

constexpr int pip = 20002, oona = 20006;  // Both are green, so only one of them can be in the team.

// Taps go through the game's screen, while levels, gold and gems are read from the client's own
// data. Those change only once a reply has been handled, so each test must wait between a tap and
// its check.
class Heroes : public PlayTest {
  protected:
    // Starts the game, runs debug commands and opens the heroes page.
    void startGame(std::initializer_list<std::string> commands) {
        start({.seed = 1});
        ASSERT_TRUE(game().enterGame());
        runCommandsAndReload(commands);
        game().closePopups();
        ASSERT_TRUE(game().tap("MainView/botomlist/1"));
        game().run(1);
    }

    // Runs debug commands over another connection, then reloads the player's data.
    void runCommandsAndReload(std::initializer_list<std::string> commands) {
        // The game doesn't make these changes itself, so its copy of the data is out of date until
        // the requests below are answered.
        TestClient sameAccount = connectAsSamePlayer(game());
        for (const std::string& command : commands) sameAccount.runDebugCommand(command);
        // Read the count before sending, or an earlier item request would already satisfy the
        // wait.
        const int answers = game().server().requestCount(CG_Item_Data_Rqst::wCmd);
        gameDataPorx::inst().SendGetUserDataRsst();
        CG_Item_Data_Rqst().Send(0);
        ASSERT_TRUE(
            game().waitFor([&] { return game().server().requestCount(CG_Item_Data_Rqst::wCmd) > answers; }, 10));
        // The count is kept by the server, so the client still needs a moment to handle the reply.
        game().run(0.5);
    }
    void runCommandsAndReload(const std::string& command) { runCommandsAndReload({command}); }

    // The player must have an entry for this hero, as the pointer is used without a check.
    int level(int hero) { return ItemProxy::inst().GetItemData(hero)->level; }
    int gold() { return gameDataPorx::inst()._data.coin; }

    // The tests count on Pip standing in this first place of the team, and read Pip's level after
    // using it.
    void openFirstTeamHero() {
        ASSERT_TRUE(game().tap("HeroView/ui_box/0/topherolist/0"));
        ASSERT_TRUE(showsSoon("HeroInfoView"));
        game().run(0.5);
    }
    // Needs a player with at least one unspent talent point, otherwise the wait for the talents'
    // data fails.
    void openTalents() {
        ASSERT_TRUE(game().tap("HeroView/ui_box/0/talentBtn"));
        ASSERT_TRUE(happensSoon([] { return TalentProxy::inst().data.TalentPoint > 0; }));
        game().run(1);
        // The guide can have several steps and lies over the page, so tap through it until it is
        // gone.
        while (game().shows("GuideView")) {
            game().tap("GuideView/n12");
            game().run(0.5);
        }
    }
    // Draws the longest line that the game's own hint finds.
    void drawLongestLine() {
        std::vector<int> best;
        for (int colour = 1; colour <= 4; ++colour) {
            const std::vector<int> line = LocalplayLogic::inst().FindPieceLine(colour);
            // A later colour must be strictly longer to win, so the first one is kept when two are
            // equal.
            if (line.size() > best.size()) best = line;
        }
        std::string cells;
        // The board has five columns and drawLine wants column_row: cell 13 becomes "3_2", as 13 %
        // 5 is 3 and 13 / 5 is 2. Without any line, the text stays empty.
        for (const int cell : best)
            cells += (cells.empty() ? "" : ",") + std::to_string(cell % 5) + "_" + std::to_string(cell / 5);
        game().drawLine(cells);
    }
};

}  // namespace

// Follows one change through the whole game: Pip's level up must be paid once, and Oona, who then
// takes Pip's place, must also be the hero who fights.
TEST_F(Heroes, LevelUpJoinTheTeamAndFight) {
    startGame({"hero 20006", "cards 20002", "cup 5"});
    const int before = gold();
    openFirstTeamHero();
    engine::ui::Root::inst().tap(game().find("HeroInfoView/levelupBtn"));  // a second, impatient tap must not pay again
    ASSERT_TRUE(game().tap("HeroInfoView/levelupBtn"));
    ASSERT_TRUE(showsSoon("HeroLevelUpView"));
    EXPECT_TRUE(game().tap("HeroLevelUpView")) << "the window must accept a second quick tap";
    game().run(4);
    EXPECT_EQ(level(pip), 2);
    // The level costs 20 gold. If both taps had paid, 40 would be gone.
    EXPECT_EQ(gold(), before - 20);
    EXPECT_EQ(HeroSys::inst().GetCurCombat(), 5) << "the team's power must include the new level";
    EXPECT_EQ(game().text("HeroLevelUpView/hero_lvup_atk/atkLastText"), "2");
    const OneItem& cards = *ItemProxy::inst().GetItemData(pip);
    // With no cards left, the next check could not tell spending the price from spending
    // everything.
    EXPECT_GT(cards.count, 0);
    // The 4 is the number of cards that the step from level 2 to 3 needs.
    EXPECT_EQ(game().text("HeroLevelUpView/barText"), std::to_string(cards.count) + "/4")
        << "the other cards must be left";
    ASSERT_TRUE(game().tap("HeroLevelUpView"));
    game().run(0.5);
    // Closing the level-up window must close the hero's window beneath it too, as the next tap is
    // on the page's list.
    EXPECT_FALSE(game().shows("HeroInfoView"));

    ASSERT_TRUE(game().tap("HeroView/ui_box/0/herolist/4"));
    game().run(0.5);
    // Makes sure that the fifth card is Oona's, so that a different order of the list fails here
    // and not in a confusing way later.
    ASSERT_EQ(game().text("HeroInfoView/tiptitle"), "Oona");
    ASSERT_TRUE(game().tap("HeroInfoView/addBtn"));
    ASSERT_TRUE(happensSoon([] { return heroProxy::inst().CheckInTeam(oona); }));
    EXPECT_FALSE(heroProxy::inst().CheckInTeam(pip));
    game().run(0.5);
    EXPECT_EQ(game().text("HeroView/ui_box/0/topherolist/0/name"), "Oona");

    // The first pass follows the hint back to the heroes and the second one returns to the battle
    // page. The empty name ends the loop while the hint is still open, so that its other button
    // can be tapped below.
    for (const char* tappedButton : {"HeroUpTipsView/ToHeroBtn", ""}) {
        ASSERT_TRUE(game().tap("MainView/botomlist/2"));
        game().run(1);
        ASSERT_TRUE(game().tap("BattleMainView/battleBtn"));
        ASSERT_TRUE(showsSoon("HeroUpTipsView")) << "the game must show that other heroes can level up";
        game().run(0.5);
        if (*tappedButton == 0) break;
        ASSERT_TRUE(game().tap(tappedButton));
        game().run(1);
    }
    ASSERT_TRUE(game().tap("HeroUpTipsView/ToBattleBtn"));
    ASSERT_TRUE(game().waitFor([] { return GamePlayController::isInBattle; }, 60));
    // Ask the battle's own data, because a team that changed only on the heroes page would pass
    // the checks above.
    const OneHero* green = PvpDataProxy::inst().GetSelfBattleHeroByColor(static_cast<int>(E_HeroColor::GREEN));
    ASSERT_TRUE(green);
    EXPECT_EQ(green->heroId, oona);
}

TEST_F(Heroes, LevelUpWithGemsForMissingGoldAndRunes) {
    // The "hero" command raises a hero that the player already has by one level. Two of them bring
    // Pip from 1 to 3, so the next step is the one to level 4.
    startGame({"hero 20002", "hero 20002", "cards 20002", "gem 500"});  // level 4 costs runes
    // Taking away exactly the present gold leaves none, so gold has to be offered before runes.
    runCommandsAndReload({"runes -20", "coin -" + std::to_string(gold())});
    openFirstTeamHero();
    ASSERT_TRUE(game().tap("HeroInfoView/levelupBtn"));
    ASSERT_TRUE(showsSoon("MsgBoxView/okBtn")) << "the game must first offer gold for gems";
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    // Both offers use the same window, so its being visible proves nothing. Only together with the
    // new gold does it mean the second offer.
    ASSERT_TRUE(happensSoon([&] { return gold() >= 120 && game().shows("MsgBoxView/okBtn"); }))
        << "the game must then offer runes for gems";
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    ASSERT_TRUE(happensSoon([&] { return level(pip) == 4; }));
    // Nothing may be left over: the bought runes must be just what the level needed.
    EXPECT_EQ(gameDataPorx::inst()._data.runeData.spriteGreen, 0);
}

TEST_F(Heroes, LevelUpForGemsThatArePaidOnce) {
    startGame({"cards 20002", "gem 500"});
    // Without gold, the level-up button opens the offer of gold for gems.
    runCommandsAndReload("coin -" + std::to_string(gold()));
    const int gems = gameDataPorx::inst()._data.gems;
    openFirstTeamHero();
    ASSERT_TRUE(game().tap("HeroInfoView/levelupBtn"));
    ASSERT_TRUE(showsSoon("MsgBoxView/okBtn"));
    game().run(0.5);
    // Only the purchase of gold is late. The level up that follows it is answered at normal speed.
    game().server().injectFaults({.delayShare = 1, .delaySeconds = 1, .command = CG_Item_GemBuyCoin_Rqst::wCmd});
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    ASSERT_TRUE(game().tap("HeroInfoView/levelupBtn")) << "the player taps again before the reply";
    EXPECT_FALSE(game().shows("MsgBoxView")) << "the same offer must not open twice";
    ASSERT_TRUE(happensSoon([&] { return level(pip) == 2; }));
    // The missing gold costs one gem, so a second purchase would show as two gems less.
    EXPECT_EQ(gameDataPorx::inst()._data.gems, gems - 1);
}

// Two heroes level up one after the other, and the second request is made while the first reply is
// still on its way.
TEST_F(Heroes, LevelUpAlthoughTheLastLevelStillWaits) {
    startGame({"cards 20002", "cards 20003", "coin 500"});
    // Only the first level up is late. The second is tapped about 0.7 seconds after it, well
    // within the delay of 1.5 seconds.
    game().server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1.5, .command = CG_Hero_LevelUp_Rqst::wCmd, .times = 1});
    for (const char* place : {"0", "1"}) {
        ASSERT_TRUE(game().tap("HeroView/ui_box/0/topherolist/" + std::string(place)));
        game().run(0.6);
        ASSERT_TRUE(game().tap("HeroInfoView/levelupBtn"));
        game().run(0.1);
        // Close only the first hero's window, to reach the second hero's card. The second window
        // stays open for the result.
        if (*place == '0') {
            ASSERT_TRUE(game().tap("HeroInfoView/closetipbtn"));
        }
    }
    // Look up who holds the red place instead of relying on a fixed hero.
    const int second = heroProxy::inst().HeroData.battleTeam.heroes.at(E_HeroColor::RED)->ID;
    EXPECT_TRUE(happensSoon([&] { return level(pip) == 2 && level(second) == 2; }));
    game().run(1);
    // The late reply for Pip must not leave Pip's name in the window, since the second hero was
    // levelled last.
    EXPECT_EQ(game().text("HeroLevelUpView/Name"), heroProxy::inst().GetHeroById(second)->name);
}

TEST_F(Heroes, StayOpenWhenALateReplyConcernsTheirLastWindow) {
    startGame({"hero 20006", "cards 20002"});
    const std::string team = "HeroView/ui_box/0/topherolist/0", oonasCard = "HeroView/ui_box/0/herolist/4";
    // Each row holds the delayed request, the card that opens the window, the button that sends
    // the request and the test for its success.
    const struct {
        int command;
        std::string card, button;
        std::function<bool()> isDone;
    } actions[] = {{CG_Hero_LevelUp_Rqst::wCmd, team, "HeroInfoView/levelupBtn", [&] { return level(pip) == 2; }},
                   {CG_Hero_AddTeam_Rqst::wCmd, oonasCard, "HeroInfoView/addBtn",
                    [] { return heroProxy::inst().CheckInTeam(oona); }}};
    for (const auto& [command, card, button, isDone] : actions) {
        game().server().injectFaults({.delayShare = 1, .delaySeconds = 1, .command = command, .times = 1});
        ASSERT_TRUE(game().tap(card));
        game().run(0.3);
        // The window is closed and opened again before the reply comes, so the reply belongs to a
        // window that is already gone.
        ASSERT_TRUE(game().tap(button) && game().tap("HeroInfoView/closetipbtn") && game().tap(card));
        // If the action were done by now, the reply wouldn't have been late and the rest would
        // prove nothing.
        ASSERT_FALSE(isDone());
        ASSERT_TRUE(happensSoon(isDone));
        game().run(0.5);
        EXPECT_TRUE(game().shows("HeroInfoView")) << button;
        // The next row starts by tapping a card on the page, which this window must not cover.
        ASSERT_TRUE(game().tap("HeroInfoView/closetipbtn"));
    }
}

TEST_F(Heroes, DoNotLevelUpWithoutCardsOrGold) {
    startGame({});
    // Gems must go as well, because with gems left the game would offer to buy the missing gold.
    runCommandsAndReload(
        {"gem -" + std::to_string(gameDataPorx::inst()._data.gems), "coin -" + std::to_string(gold())});
    openFirstTeamHero();
    ASSERT_TRUE(game().tap("HeroInfoView/levelupBtn"));
    game().run(1);
    EXPECT_EQ(level(pip), 1);
    EXPECT_TRUE(game().shows("ShopView")) << "the shop must open, as it sells gold";
    EXPECT_FALSE(game().shows("HeroInfoView")) << "the hero's window would cover the shop";
    ASSERT_TRUE(game().tap("MainView/botomlist/1"));
    game().run(1);

    runCommandsAndReload({"hero 20002", "coin 100"});
    openFirstTeamHero();
    EXPECT_TRUE(game().shows("HeroInfoView/levelupBtn/noCards")) << "two of four cards are missing";
    ASSERT_TRUE(game().tap("HeroInfoView/levelupBtn"));
    game().run(1);
    EXPECT_FALSE(game().shows("HeroView")) << "the heroes' page must close, as cards are found elsewhere";
    // Level 2 comes from the debug command, so the tap itself must have added nothing.
    EXPECT_EQ(level(pip), 2);
}

TEST_F(Heroes, CanLoseATrialAndThenWinIt) {
    startGame({"cup 200", "exp 2000"});
    // Each pass repeats the command that raises Pip by one level, and waits for the new data.
    for (int rise = 0; rise < 14; ++rise) runCommandsAndReload("hero 20002");
    openFirstTeamHero();
    // A failed assertion in here leaves only this lambda, so callers wrap it in
    // ASSERT_NO_FATAL_FAILURE to stop the test too.
    const auto startTrial = [&] {
        game().run(1);
        ASSERT_TRUE(game().tap("HeroTrialView/startBtn"));
        ASSERT_TRUE(game().waitFor(canDraw, 90));
    };
    ASSERT_TRUE(game().tap("HeroInfoView/trialBtn"));
    ASSERT_NO_FATAL_FAILURE(startTrial());
    // The server accepts giving up only in the player's turn, and not in the first round.
    const auto isBack = [&] { return game().shows("HeroTrialView"); };
    // Every try waits up to three seconds for the list of trials, and asks to give up again if it
    // is the player's turn.
    for (int tries = 0; tries < 60 && !game().waitFor(isBack, 3); ++tries)
        if (canDraw()) PvpDataProxy::inst().GiveUpToFight();
    ASSERT_TRUE(isBack());
    // A lost trial must not count as progress.
    EXPECT_EQ(heroProxy::inst().GetHeroById(pip)->heroTrialLevel, 0);

    ASSERT_NO_FATAL_FAILURE(startTrial());
    const int before = gold();
    // The wait ends for the player's turn and for the end of the fight, so isOver is checked again
    // before drawing. After a timeout the loop ends too, and the wait for the win window decides.
    while (game().waitFor([&] { return canDraw() || PvpDataProxy::inst().isOver; }, 200) &&
           !PvpDataProxy::inst().isOver) {
        drawLongestLine();
        // Wait until the turn is over, or the loop would draw again in the same turn.
        ASSERT_TRUE(game().waitFor([] { return !canDraw(); }, 5)) << "the server didn't accept the line";
    }
    ASSERT_TRUE(game().waitFor("HeroTrialWinView", 60));
    EXPECT_EQ(gold(), before + 200);
    game().run(1);
    ASSERT_TRUE(game().tap("HeroTrialWinView/okBtn"));
    ASSERT_TRUE(showsSoon("HeroTrialView")) << "the list of trials must open again";
    EXPECT_EQ(heroProxy::inst().GetHeroById(pip)->heroTrialLevel, 1);
}

TEST_F(Heroes, LeadToTalentsThatCanBeLearnedAndReset) {
    startGame({"gem 500"});
    ASSERT_NO_FATAL_FAILURE(openTalents());
    const auto reset = [&] {
        if (!game().tap("TalentView/ResetBtn") || !showsSoon("MsgBoxView/double_okBtn")) return false;
        game().run(0.5);
        return game().tap("MsgBoxView/double_okBtn");
    };
    // Having no points left is the sign of success, so this works only with exactly one unspent
    // point. The talent is the one that the page has selected.
    const auto learn = [&] {
        return game().tap("TalentView/upgradeBtn") &&
               happensSoon([] { return TalentProxy::inst().data.TalentPoint == 0; });
    };
    ASSERT_TRUE(learn());
    EXPECT_EQ(game().text("TalentView/list/6/level"), "1/5");
    ASSERT_TRUE(reset());
    ASSERT_TRUE(happensSoon([&] { return game().text("TalentView/list/6/level") == "0/5"; }))
        << "the first reset must be free";

    ASSERT_TRUE(learn());
    // Read after the free reset, so that the difference is the price of the second reset alone.
    const int gems = gameDataPorx::inst()._data.gems;
    ASSERT_TRUE(reset());
    ASSERT_TRUE(happensSoon([] { return TalentProxy::inst().data.TalentPoint == 1; }));
    EXPECT_EQ(gameDataPorx::inst()._data.gems, gems - 100);
    ASSERT_TRUE(game().tap("TalentView/backBtn"));
    ASSERT_TRUE(happensSoon([&] { return !game().shows("TalentView") && game().shows("HeroView"); }));
}

TEST_F(Heroes, LearnTwoTalentsWhileTheFirstReplyIsLate) {
    startGame({"exp 20"});  // a second talent point
    ASSERT_NO_FATAL_FAILURE(openTalents());
    game().server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1, .command = CG_Talent_LevelUp_Rqst::wCmd, .times = 1});
    for (const char* talent : {"TalentView/list/6", "TalentView/list/7"})
        ASSERT_TRUE(game().tap(talent) && game().tap("TalentView/upgradeBtn"));
    // Both points are still unspent on the client, so the second talent was requested before the
    // first was confirmed.
    EXPECT_EQ(TalentProxy::inst().data.TalentPoint, 2) << "the first reply must be late";
    EXPECT_TRUE(happensSoon([&] {
        return game().text("TalentView/list/6/level") == "1/5" && game().text("TalentView/list/7/level") == "1/5";
    }));
}

TEST_F(Heroes, AChestShowsWhatTalentsAddToIt) {
    constexpr int firstWinChest = 10113;  // always contains 100 gold and 20 cards
    startGame({"exp 5000", "gem 500", "chest " + std::to_string(firstWinChest)});
    // One talent at a time: the next is requested only when the client knows that the last one is
    // learned.
    for (const int talent : {60031, 60021, 62031, 62021}) {  // 3 % more gold in chests, and 3 % more cards
        TalentProxy::inst().TalentLevelUp(talent);
        ASSERT_TRUE(happensSoon([&] { return TalentProxy::inst().LevelOf(talent) == 1; }));
    }
    // Adds up the cards of all heroes, since the check is about their number and not about whose
    // cards they are.
    const auto cards = [] {
        int sum = 0;
        for (const Heroconfig* hero : HeroconfigManager::Instance().GetAllConfig())
            sum += ItemProxy::inst().GetItemCount(hero->ID);
        return sum;
    };
    const int goldBefore = gold(), cardsBefore = cards();
    // Ask for the chest's contents first, and allow a second for them to arrive before the window
    // opens.
    BattleMainSys::inst().GetBattleChestInfo(0);
    game().run(1);
    BattleMainSys::inst().ShowBattleInfoView(1);
    ASSERT_TRUE(showsSoon("ChestInfoView"));
    // 100 gold and 3 % more make 103. For the cards, 20 and 3 % make 20.6, which must be shown as
    // 21.
    EXPECT_EQ(game().text("ChestInfoView/goldCountText"), "103");
    EXPECT_EQ(game().text("ChestInfoView/cardCountText"), "21");
    ASSERT_TRUE(game().tap("ChestInfoView/keyUlockBtn"));
    ASSERT_TRUE(happensSoon([&] { return gold() > goldBefore; }));
    // What the player receives must equal what the window promised, bonus included.
    EXPECT_EQ(gold(), goldBefore + 103);
    EXPECT_EQ(cards(), cardsBefore + 21);
}

namespace {
// Runs the same steps once for each kind of disturbed reply.
class HeroesWithReplyFaults : public Heroes, public testing::WithParamInterface<ReplyFault> {
  protected:
    // Limits the parameter's faults to one command, keeps them on for the time that the parameter
    // gives, and then clears them so that later steps run undisturbed.
    void tapWithFaults(const std::string& button, int command) {
        server::InjectedFaults faults = GetParam().faults;
        faults.command = command;
        game().server().injectFaults(faults);
        ASSERT_TRUE(game().tap(button));
        game().run(GetParam().seconds);
        game().server().injectFaults({});
    }
    void close(const std::string& window, const std::string& button) {
        game().run(1);
        // Depending on the fault, the window may be closed already, so its absence is fine. With
        // an empty button, the tap goes to the window itself.
        if (game().shows(window)) {
            EXPECT_TRUE(game().tap(window + button));
        }
        game().run(0.5);
    }
};
}  // namespace

TEST_P(HeroesWithReplyFaults, ArePaidAndUpgradedOnce) {
    startGame({"hero 20006", "cards 20002"});
    const int before = gold();
    openFirstTeamHero();
    ASSERT_NO_FATAL_FAILURE(tapWithFaults("HeroInfoView/levelupBtn", CG_Hero_LevelUp_Rqst::wCmd));
    // Checks level and gold together: a request that was carried out twice would miss one of them.
    ASSERT_TRUE(happensSoon([&] { return level(pip) == 2 && gold() == before - 20; })) << level(pip) << ", " << gold();
    close("HeroLevelUpView", "");
    close("HeroInfoView", "/closetipbtn");

    ASSERT_TRUE(game().tap("HeroView/ui_box/0/herolist/4"));
    game().run(0.5);
    ASSERT_NO_FATAL_FAILURE(tapWithFaults("HeroInfoView/addBtn", CG_Hero_AddTeam_Rqst::wCmd));
    ASSERT_TRUE(happensSoon([] { return heroProxy::inst().CheckInTeam(oona); }));
    close("HeroInfoView", "/closetipbtn");

    ASSERT_NO_FATAL_FAILURE(openTalents());
    ASSERT_NO_FATAL_FAILURE(tapWithFaults("TalentView/upgradeBtn", CG_Talent_LevelUp_Rqst::wCmd));
    ASSERT_TRUE(happensSoon([&] { return game().text("TalentView/list/6/level") == "1/5"; }));
    game().run(1);
    ASSERT_TRUE(game().tap("TalentView/ResetBtn"));
    game().run(0.5);
    ASSERT_NO_FATAL_FAILURE(tapWithFaults("MsgBoxView/double_okBtn", CG_Talent_Reset_Rqst::wCmd));
    ASSERT_TRUE(happensSoon([&] { return game().text("TalentView/list/6/level") == "0/5"; }));
    // The reset must return the one point that was spent, no more and no less.
    EXPECT_EQ(TalentProxy::inst().data.TalentPoint, 1);
    // Checked again at the end, so that a level up repeated during the later steps is noticed as
    // well.
    EXPECT_EQ(level(pip), 2);
}

INSTANTIATE_TEST_SUITE_P(Replies, HeroesWithReplyFaults, replyFaults(), replyFaultName);
