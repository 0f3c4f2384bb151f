// The guild's team battle: its map, its fights and its prizes.
#include <cstdio>

#include "client/account/sdk_manager.h"
#include "client/battle/board/game_play_controller.h"
#include "client/guild/guild_proxy.h"
#include "client/guild/guild_sys.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/social/mail_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"
#include "engine/sdk/simulated_sdk.h"
#include "engine/toolkit/progress_bar.h"
#include "server/guild/team_battle.h"
#include "server/job.h"
#include "tests/play/fight_bot.h"
#include "tests/play/play_test.h"
#include "tests/server/test_client.h"
#include "tests/server/test_guild.h"

namespace {

// Returns a reference to the proxy's own copy, so a later call sees what newer replies have stored
// there. The checks below compare this copy with the widgets and with the server.
const GC_Guild_TeamBattleData_Rspd& battleData() {
    return GuildProxy::inst().m_GuildTeamBattleData;
}
// Maps 0 to 3 to level1 to level4, in the same order as the first four rows of spotsList. The
// castle, levelFinal, has row 4 there but no entry here, so an index of 4 would read past the
// array.
int percentOfCamp(int index) {
    const GuildTeamBattleLevel* const all[] = {&battleData().level1, &battleData().level2, &battleData().level3,
                                               &battleData().level4};
    return all[index]->percent;
}

// In seconds, as startGame() adds it to a time in seconds.
constexpr int battleLength = 3 * server::day;

class TeamBattles : public PlayTest {
  protected:
    // Opens the map early in a team battle, in a guild with residents. The player owns `heroes` heroes of each colour.
    void startGame(int heroes = 1, int64_t day = engine::Clock::utcMilliseconds() / 1000) {
        start({.seed = 1, .residents = 40});
        // One battleLength after the start of the current period is the start of the next one. The
        // clock then goes 60 seconds further, so nearly three days of the battle remain whatever
        // `day` is.
        const int64_t battle = server::periodStart(battleLength, static_cast<int>(day)) + battleLength;
        // The clock counts milliseconds. It is set before the player enters, so that the login
        // already happens within the new battle.
        engine::Clock::setUtcMilliseconds(1000 * (battle + 60));
        ASSERT_TRUE(game().enterGame());
        // A row holds one hero of each of the four colours. There are three rows, so `heroes` must
        // not exceed 3.
        static constexpr int all[][4] = {
            {20002, 20003, 20010, 20016}, {20005, 20007, 20011, 20020}, {20006, 20008, 20014, 20021}};
        // The command is repeated 14 times per hero: one row takes 4 * 14 = 56 commands, three
        // rows take 168.
        for (int row = 0; row < heroes; ++row)
            for (const int hero : all[row])
                for (int level = 0; level < 14; ++level) game().runDebugCommands({"hero " + std::to_string(hero)});
        game().closePopups();
        game().runDebugCommands({"band 13"});
        game().run(1);
        // This must stay the last step: a failed ASSERT in openMap() leaves just that function.
        // The callers wrap startGame() in ASSERT_NO_FATAL_FAILURE, which then stops the test.
        openMap();
    }
    void openMap() {
        GuildProxy::inst().GetGuild_TeamBattleDataRqst();  // as the button of the guild's page does
        // Row 4 is the last of the five spots, so its appearance means that the list has been
        // filled, not just that the window is open.
        ASSERT_TRUE(showsSoon("GuildTeamWorkView/spotsList/4"));
        game().run(1);
    }
    // Reads the bar on the screen, where percentOfCamp() reads the received data. The cast drops
    // fractions, so 59.9 counts as 59. A missing bar gives -1, which can't be mistaken for an
    // empty camp.
    int shownPercentOfCamp(int index) {
        const std::string bar = "GuildTeamWorkView/spotsList/" + std::to_string(index) + "/yazhibar";
        const auto* shown = dynamic_cast<engine::ui::ProgressBar*>(game().find(bar));
        return shown ? static_cast<int>(shown->value()) : -1;
    }

    // Chooses the strongest heroes who can still fight, for a fight at this camp.
    void chooseStrongestTeam(int spot) {
        ASSERT_TRUE(game().tap("GuildTeamWorkView/spotsList/" + std::to_string(spot)));
        ASSERT_TRUE(showsSoon("GuildTeamBattleView"));
        game().run(1);
        ASSERT_TRUE(game().tap("GuildTeamBattleView/hero1"));
        ASSERT_TRUE(showsSoon("GuildTeamChooseHeroView"));
        game().run(1);
        // The list has four columns, one for each colour, so colour 2 in row 1 is cell 4 * 1 + 2 =
        // 6. For each colour the first usable hero from the top is taken.
        for (int colour = 0; colour < 4; ++colour)
            for (int row = 0; row < 3; ++row) {
                const std::string cell = "GuildTeamChooseHeroView/herolist/" + std::to_string(4 * row + colour);
                // A count that begins with a bracket marks a hero who can't fight any more, so the
                // next row of the same colour is tried. If all three rows are marked, the team
                // goes without this colour. A missing cell has an empty text and fails at the tap.
                if (game().text(cell + "/usecount").starts_with("[")) continue;
                ASSERT_TRUE(game().tap(cell));
                break;
            }
        ASSERT_TRUE(game().tap("GuildTeamChooseHeroView/sureBtn"));
        game().run(0.5);
    }
    void playFightToMap() {
        ASSERT_NO_FATAL_FAILURE(playToEndOfFight());
        ASSERT_TRUE(game().waitFor("GuildTeamWorkView"));
        // The map first shows the data from before the fight.
        ASSERT_TRUE(happensSoon([] { return !NetManager::inst().isQueued(CG_Guild_TeamBattleData_Rqst::wCmd); }));
        game().run(2);
    }
    // Works for a new fight and for one that continues after a login, as it just waits until the
    // client is in a battle. It doesn't expect a certain window afterwards, so tests whose fight
    // doesn't end on the map call it directly.
    void playToEndOfFight() {
        FightBot player(game());
        ASSERT_TRUE(game().waitFor([] { return GamePlayController::isInBattle; }, 90));
        while (GamePlayController::isInBattle) {
            // The wait also ends when the fight does, for no further turn comes then. That is why
            // canDraw() is asked again before the line is drawn.
            ASSERT_TRUE(game().waitFor([] { return canDraw() || !GamePlayController::isInBattle; }, 90));
            if (canDraw()) game().drawLine(player.longestLine());
            game().run(0.2);
        }
    }
    void fightAtCamp(int spot) {
        ASSERT_NO_FATAL_FAILURE(chooseStrongestTeam(spot));
        ASSERT_TRUE(game().tap("GuildTeamBattleView/battleBtn"));
        ASSERT_NO_FATAL_FAILURE(playFightToMap());
    }
};

// Two members fight at the same camp, while replies get lost and the server restarts.
TEST_F(TeamBattles, ShowTwoMembersTheSameCamp) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    TestClient other(game().server(), "a friend");
    other.runDebugCommand("band 0");
    // Asks the server through the second member's connection, without the game's client. level2 is
    // the camp that percentOfCamp(1) reads.
    const auto percentForFriend = [&] {
        return other.ask<GC_Guild_TeamBattleData_Rspd>(CG_Guild_TeamBattleData_Rqst()).level2.percent;
    };
    const int before = percentOfCamp(1);
    game().server().injectFaults({.dropShare = 0.2, .garbleShare = 0.1});
    ASSERT_NO_FATAL_FAILURE(chooseStrongestTeam(1));
    game().restartServer();
    // The restart replaced the server object, and the faults set on the old one went with it.
    game().server().injectFaults({.dropShare = 0.2, .garbleShare = 0.1});
    ASSERT_TRUE(game().tap("GuildTeamBattleView/battleBtn"));
    ASSERT_NO_FATAL_FAILURE(playFightToMap());
    // The camp must grow by exactly the player's own share: from 12 with a share of 5 to 17. A
    // result that is sent again after a lost reply must not be added to one of the two numbers
    // alone.
    ASSERT_TRUE(happensSoon([&] { return percentOfCamp(1) == before + battleData().personPercent; }));
    // The equation above would also hold if the fight had brought nothing, with a share of 0.
    EXPECT_GT(percentOfCamp(1), before);
    EXPECT_EQ(shownPercentOfCamp(1), percentOfCamp(1));
    // The comparison needs a plain answer, so the faults end before the friend asks.
    game().server().injectFaults({});
    EXPECT_EQ(percentForFriend(), percentOfCamp(1));

    // The friend changes the camps while the player's map stays open. Nothing is tapped before the
    // next check, so the map has to fetch the new number by itself.
    other.runDebugCommand("camps 60");
    EXPECT_TRUE(happensSoon([&] { return shownPercentOfCamp(1) == 60; }))
        << "the map must show what other members achieve";
    // The 60 percent must come back from the database. Closing and opening the map makes the
    // client ask the restarted server.
    game().restartServer();
    game().pressBack();
    ASSERT_FALSE(game().shows("GuildTeamWorkView"));
    ASSERT_NO_FATAL_FAILURE(openMap());
    EXPECT_EQ(percentOfCamp(1), 60);
    EXPECT_EQ(percentForFriend(), 60);

    // The camp is conquered while the player chooses heroes for it.
    ASSERT_TRUE(game().tap("GuildTeamWorkView/spotsList/1"));
    game().run(1);
    ASSERT_TRUE(game().tap("GuildTeamBattleView/hero1"));
    ASSERT_TRUE(showsSoon("GuildTeamChooseHeroView"));
    // Camps count from 1 on the server, so 2 is the spot with index 1, which the player has just
    // opened. A result of 100 percent conquers it.
    other.runOnServer([](server::Context& context) {
        const std::string& id = context.player->id;
        server::addBattleResult(context, id, server::joinCurrentBattle(context, id).battle, 2, 100, {});
    });
    EXPECT_TRUE(
        happensSoon([&] { return !game().shows("GuildTeamChooseHeroView") && !game().shows("GuildTeamBattleView"); }));
    EXPECT_TRUE(game().shows("GuildTeamWorkView"));
}

TEST_F(TeamBattles, TheChosenTeamCanBeChanged) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    ASSERT_NO_FATAL_FAILURE(chooseStrongestTeam(0));
    // The shown power stands for the team in these checks: equal texts mean the same heroes, a
    // different one means that the choice has changed.
    const std::string power = game().text("GuildTeamBattleView/powerTXt");
    ASSERT_TRUE(game().tap("GuildTeamBattleView/hero1"));
    game().run(1);
    EXPECT_EQ(game().text("GuildTeamChooseHeroView/powerTXt"), power);
    // The first hero is already selected, so this tap takes him out of the team.
    ASSERT_TRUE(game().tap("GuildTeamChooseHeroView/herolist/0"));
    ASSERT_TRUE(game().tap("GuildTeamChooseHeroView/sureBtn"));
    game().run(0.5);
    EXPECT_FALSE(game().text("GuildTeamBattleView/powerTXt") == power) << "the green hero must leave the team";
}

// The player logs out during a fight, another player logs in, and then the first one returns.
TEST_F(TeamBattles, ContinueAfterALogOut) {
    using Login = engine::SimulatedSdk::Login;
    ASSERT_NO_FATAL_FAILURE(startGame());
    const int before = percentOfCamp(0);
    ASSERT_NO_FATAL_FAILURE(chooseStrongestTeam(0));
    ASSERT_TRUE(game().tap("GuildTeamBattleView/battleBtn"));
    // Waits for the player's turn, so that the log out falls into a running fight and not into its
    // loading.
    ASSERT_TRUE(game().waitFor(canDraw, 90));
    // The kind of login is chosen first, as the next login uses it. Entering begins after the main
    // view and the fight are gone, so that enterGame() can't take the last player's screen for the
    // new one. Returns false if either step fails.
    const auto changePlayer = [&](Login login) {
        engine::SimulatedSdk::choices().login = login;
        SDKManager::inst().SDKLogOut();
        return happensSoon([&] { return !game().shows("MainView") && !GamePlayController::isInBattle; }) &&
               game().enterGame();
    };
    ASSERT_TRUE(changePlayer(Login::ChatAccount));
    game().run(5);
    EXPECT_FALSE(GamePlayController::isInBattle) << "the next player must not get into the last one's fight";
    // What the proxy knew about the first player's guild and battle must be gone, or the second
    // player would see it.
    EXPECT_TRUE(GuildProxy::inst().mData.guildId.empty());
    EXPECT_EQ(battleData().guildBattleId, 0);
    // The guest login leads back to the first account, whose fight has to continue without a tap
    // on a camp. playFightToMap() therefore starts by waiting for the battle.
    ASSERT_TRUE(changePlayer(Login::Guest));
    ASSERT_NO_FATAL_FAILURE(playFightToMap());
    EXPECT_TRUE(happensSoon(
        [&] { return battleData().personPercent > 0 && percentOfCamp(0) == before + battleData().personPercent; }));
}

TEST_F(TeamBattles, EndOnTheGuildTabForARemovedMember) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    TestClient other(game().server(), "a friend");
    other.runDebugCommand("band 0");
    ASSERT_NO_FATAL_FAILURE(chooseStrongestTeam(0));
    ASSERT_TRUE(game().tap("GuildTeamBattleView/battleBtn"));
    ASSERT_TRUE(game().waitFor(canDraw, 90));
    // The id is read here, when the lambda is made, and names the game's player. Inside the
    // lambda, the context belongs to the friend who sends the call.
    other.runOnServer(
        [id = AccountProx::inst().getUId()](server::Context& context) { server::leaveGuild(context, id); });
    // The map can't be awaited here, since the player has no guild when the fight ends.
    ASSERT_NO_FATAL_FAILURE(playToEndOfFight());
    ASSERT_TRUE(showsSoon("GuildLockView"))
        << "the guild tab must be locked, as the player's rank is too low to join a guild";
    // Leaves time for a late reply to open a guild window over the main view.
    game().run(5);
    EXPECT_TRUE(uiWindowManager::inst().IsOnTop("MainView"));
}

// For three days a player fights in the evenings, in a guild of residents. The castle opens, and the prizes arrive.
TEST_F(TeamBattles, CanBeWonByASingleActivePlayer) {
    // Four evenings at intervals of 13 hours end 52 hours into the battle, which lasts 72. The
    // fights themselves add some minutes.
    constexpr int evenings = 4, fightsEach = 2, mostFights = 9, hoursBetween = 13;
    constexpr int64_t fixedDay = 2'000'000'000;  // what residents do depends on the time
    ASSERT_NO_FATAL_FAILURE(startGame(3, fixedDay));
    const auto isLocked = [] { return battleData().levelFinal.state == EGuildTeamBattleLevelState::Locked; };
    int fights = 0;
    for (int evening = 1; evening <= evenings; ++evening) {
        for (int hour = 0; hour < hoursBetween; ++hour) game().runDebugCommands({"time 3600"});
        // The data from before the jump in time is old. Opening the map again loads what the
        // residents have done since.
        ASSERT_NO_FATAL_FAILURE(openMap());
        // The limit is 2, 4 and 6 fights in total on the first three evenings, and 9 on the last,
        // which leaves three for it. The loop stops earlier if the castle opens.
        const int tonight = evening < evenings ? fights + fightsEach : mostFights;
        for (; fights < tonight && isLocked(); ++fights) {
            // Picks the camp closest to its conquest, but not a conquered one. With 100, 40, 70
            // and 70 percent the choice moves from 0 to 1 and then to 2. It stays there, as an
            // equal camp doesn't replace it.
            int nearest = 0;
            for (int one = 1; one < 4; ++one)
                if (percentOfCamp(nearest) == 100 ||
                    (percentOfCamp(one) < 100 && percentOfCamp(one) > percentOfCamp(nearest)))
                    nearest = one;
            ASSERT_NO_FATAL_FAILURE(fightAtCamp(nearest));
        }
        std::printf("after %d hours and %d fights: %d%% %d%% %d%% %d%%, %d%% of it his\n", hoursBetween * evening,
                    fights, percentOfCamp(0), percentOfCamp(1), percentOfCamp(2), percentOfCamp(3),
                    battleData().personPercent);
    }
    ASSERT_FALSE(isLocked());
    // Counted before the last jump in time, since other mail may be unread already.
    const int mailBefore = MailProxy::inst().UnreadCount();
    for (int hour = 0; hour < 9; ++hour) game().runDebugCommands({"time 3600"});
    EXPECT_TRUE(happensSoon([&] { return MailProxy::inst().UnreadCount() > mailBefore; }))
        << "the rewards of the guild must come by mail";
}

// The player opens the list of heroes again, to exchange one.
TEST_F(TeamBattles, KeepTheChosenTeamUntilTheCampCloses) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    ASSERT_NO_FATAL_FAILURE(chooseStrongestTeam(1));
    const std::string power = game().text("GuildTeamBattleView/powerTXt");
    // An empty team shows 0, and the comparisons below would prove nothing with it.
    ASSERT_NE(power, "0");
    // Opens the list from the team's window and returns the power it shows. The list stays open
    // for the caller.
    const auto powerInNewList = [&] {
        game().tap("GuildTeamBattleView/hero1");
        game().run(0.5);
        return game().text("GuildTeamChooseHeroView/powerTXt");
    };
    EXPECT_EQ(powerInNewList(), power);
    // Both rounds tap the same hero and close the list without confirming. The first tap removes
    // him, so the power differs, and the second brings him back, so it is the old one again.
    for (const bool isSame : {false, true}) {
        ASSERT_TRUE(game().tap("GuildTeamChooseHeroView/herolist/0") && game().tap("GuildTeamChooseHeroView/close"));
        game().run(0.5);
        EXPECT_EQ(powerInNewList() == power, isSame) << "heroes must stay selected when the list closes";
    }
    ASSERT_TRUE(game().tap("GuildTeamChooseHeroView/sureBtn"));
    EXPECT_EQ(game().text("GuildTeamBattleView/powerTXt"), power);
    game().run(0.5);
    ASSERT_TRUE(game().tap("GuildTeamBattleView/exitBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("GuildTeamWorkView/spotsList/2"));
    game().run(0.5);
    // Another camp starts with an empty team: the choice made for camp 1 must not appear at camp
    // 2.
    EXPECT_EQ(powerInNewList(), "0");
}

TEST_F(TeamBattles, ShowTheirRankingsAtTheSecondTap) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    // Holds the answer to the first tap back while the player opens and closes the info window.
    // The second tap on the button must still lead to the rankings.
    NetManager::inst().SleepHttp(1);
    for (const char* button : {"GuildTeamWorkView/rankBtn", "GuildTeamWorkView/info_btn", "GuildTeamTipView/closetipbg",
                               "GuildTeamWorkView/rankBtn"}) {
        ASSERT_TRUE(game().tap(button));
        game().run(0.3);
    }
    EXPECT_TRUE(showsSoon("GuildTeamRankView"));
}

TEST_F(TeamBattles, PayPrizesOnceAndEndOnTheOpenMap) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    game().runDebugCommands({"camps 100"});
    // The map is closed and opened again to load the conquered camps, which unlock the castle in
    // row 4.
    game().pressBack();
    ASSERT_NO_FATAL_FAILURE(openMap());
    ASSERT_TRUE(game().tap("GuildTeamWorkView/spotsList/4"));
    ASSERT_TRUE(showsSoon("GuildTeamFinalView"));
    game().run(1);
    ASSERT_TRUE(game().tap("GuildTeamFinalView/battleBtn"));
    // Stops at the end of the fight instead of waiting for the map, because the tip is checked
    // right after it.
    ASSERT_NO_FATAL_FAILURE(playToEndOfFight());
    EXPECT_TRUE(happensSoon([] { return FloatTipsController::inst().IsTipShowing(); }))
        << "a tip must show the result of the fight";
    ASSERT_TRUE(happensSoon([] { return battleData().levelFinal.damage > 0; }));
    game().run(2);
    EXPECT_TRUE(game().shows("GuildTeamWorkView/n43")) << "the map must show the unclaimed rewards";
    EXPECT_EQ(battleData().finalChallengeTicket, 0);

    const int before = gameDataPorx::inst()._data.guildCoin;
    // The first claim gets lost once, so the client has to send it again. Together with the double
    // tap below, this gives two chances to pay the prize twice.
    game().server().injectFaults({.dropShare = 1, .command = CG_Guild_TeamBattleRewardClaimed_Rqst::wCmd, .times = 1});
    ASSERT_TRUE(game().tap("GuildTeamWorkView/rewardBtn"));
    ASSERT_TRUE(showsSoon("GuildTeamRewardView/rankList/0/GetRewardBtn"));
    game().run(1);
    game().tap("GuildTeamRewardView/rankList/0/GetRewardBtn");
    // The result isn't checked, as the button may have gone after the first tap.
    game().tap("GuildTeamRewardView/rankList/0/GetRewardBtn");
    ASSERT_TRUE(happensSoon([&] { return !game().shows("GuildTeamRewardView/rankList/0/GetRewardBtn"); }));
    game().run(3);
    // The prize is 20 coins: a second payment would make it 40. The three seconds before give such
    // a payment time to arrive.
    EXPECT_EQ(gameDataPorx::inst()._data.guildCoin, before + 20);
    // The list of rewards must not open again when its reply arrives after the player has closed it.
    game().server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1, .command = CG_Guild_TeamBattleRewardList_Rqst::wCmd, .times = 1});
    ASSERT_TRUE(game().tap("GuildTeamRewardView/rankList/1/GetRewardBtn"));
    // Claiming is followed by a request for the new list. The window may close once that request
    // is on its way, otherwise there would be no late reply to test.
    ASSERT_TRUE(happensSoon([] { return NetManager::inst().isQueued(CG_Guild_TeamBattleRewardList_Rqst::wCmd); }));
    game().pressBack();
    game().run(5);
    EXPECT_FALSE(game().shows("GuildTeamRewardView"));
    // The player opens another window while the reply is late, and then taps the button again.
    NetManager::inst().SleepHttp(60);
    ASSERT_TRUE(game().tap("GuildTeamWorkView/rankBtn") && game().tap("GuildTeamWorkView/info_btn"));
    game().pressBack();
    ASSERT_TRUE(game().tap("GuildTeamWorkView/rankBtn"));
    NetManager::inst().ResetQueueMsg();
    ASSERT_TRUE(showsSoon("GuildTeamRankView/rankList/0"));
    game().run(1);
    ASSERT_TRUE(game().tap("GuildTeamRankView/selfRakingBtn"));
    // A fourth row shows that the list has changed to the ranking of the members.
    ASSERT_TRUE(showsSoon("GuildTeamRankView/rankList/3"));
    EXPECT_EQ(game().text("GuildTeamRankView/personcupNum"), std::to_string(battleData().personPercent) + "%");
    game().pressBack();
    game().run(0.5);

    // The time for fights ends while the map is open.
    game().runDebugCommands({"time " + std::to_string(battleData().rewardTime - 20)});
    ASSERT_NO_FATAL_FAILURE(openMap());
    ASSERT_FALSE(game().shows("GuildTeamWorkView/rewardindTxt"));
    ASSERT_TRUE(game().tap("GuildTeamWorkView/spotsList/1"));
    ASSERT_TRUE(game().shows("GuildTeamBattleView"));
    EXPECT_TRUE(game().waitFor("GuildTeamWorkView/rewardindTxt"));
    EXPECT_FALSE(game().shows("GuildTeamBattleView")) << "the window must close, as no more fights can begin";
    // Claims the remaining prizes without the list. The comma makes the run part of the loop, so
    // that one claim is answered before the next is sent.
    for (const int prize : {3, 4}) GuildProxy::inst().GetGuild_TeamBattleRewardClaimedRqst(prize), game().run(2);
    EXPECT_TRUE(game().shows("GuildTeamWorkView/waitingTxt")) << "the map must show that all rewards are claimed";
    EXPECT_FALSE(game().shows("GuildTeamWorkView/n43"));
}

}  // namespace
