// Whatever happens on the way through a fight: the player always gets to its end, and can fight again.
#include <fstream>
#include <map>
#include <sstream>

#include "client/account/account_prox.h"
#include "client/account/account_sys.h"
#include "client/battle/board/battle_assets.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/piecesprite.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_sys.h"
#include "client/social/friend_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "common/messages/rewards.h"
#include "common/messages/server.h"
#include "common/round/round_events.h"
#include "engine/base/clock.h"
#include "engine/scene/node.h"
#include "tests/play/fight_player.h"
#include "tests/play/guests.h"
#include "tests/play/play_test.h"
#include "tests/play/rehearsal.h"
#include "tests/server/caller.h"
#include "tests/server/fight/arena.h"

namespace {

const PvpDataProxy& fight() {
    return PvpDataProxy::inst();
}
// To the result, and home from there.
testing::AssertionResult getsHome(Practice& game) {
    // The lobby counts as well, because a fight can be over for the client without a result to
    // show.
    const auto ends = [&] { return game.shows("GameOverView/sureBtn") || game.shows("BattleMainView"); };
    if (!game.waitFor(ends, 120)) return testing::AssertionFailure() << "there is no way out of the fight";
    // The result may still open over the lobby in this time, so it is looked for again afterwards
    // and closed if it is there.
    game.run(3);
    if (game.shows("GameOverView") && !game.tap("GameOverView/sureBtn"))
        return testing::AssertionFailure() << "the result doesn't close";
    if (!game.waitFor([&] { return game.shows("BattleMainView"); }, 5))
        return testing::AssertionFailure() << "the lobby isn't there";
    game.run(1);
    return testing::AssertionSuccess();
}
// Stops as soon as the new board is open and leaves the player in that fight, so it belongs at the
// end of a test.
testing::AssertionResult fightsAgain(Practice& game) {
    if (FightPlayer(game).findRival()) return testing::AssertionSuccess();
    return testing::AssertionFailure() << "no other fight begins";
}

// "win" or "lose": the server ends it so.
void endFight(const char* how) {
    // Sending doesn't wait for the end of the fight. Callers have to wait for the result
    // themselves.
    CG_Fight_GmCmd_Rqst order;
    order.cmd = how;
    order.Send(0);
}
// Before he has seen the result.
bool winsAndLeaves(Practice& game) {
    if (!FightPlayer(game).findRival() || !game.waitFor(mayDraw, 120)) return false;
    // The order gets a tenth of a second to go out before he logs out. Much longer, and the result
    // could open while he is still there.
    endFight("win");
    game.run(0.1);
    AccountSys::inst().LogOut();
    return true;
}

// ---- The connection goes for a while, or for the rest of the fight

struct Moment {
    const char* name;
    // Asked again and again until it holds, so it must describe a state that lasts longer than the
    // pause between two looks, and must not change anything.
    std::function<bool()> comes;
    double outage;       // seconds
    bool draws = false;  // a line into the void
    friend void PrintTo(const Moment& one, std::ostream* out) { *out << one.name; }
};
class LostInAFight : public PlayTest, public testing::WithParamInterface<Moment> {};

TEST_P(LostInAFight, ThePlayerGetsToTheEndAndFightsAgain) {
    Practice& game = start({.server = [](server::Options& options) { options.seed = 3; }});
    ASSERT_TRUE(game.enterGame());
    // The search is opened directly, not through findRival: that one returns when the board is
    // there, and the moments in the search and before the rival would have passed by then.
    BattleMainSys::inst().ShowBattleMatchingView();
    FightPlayer player(game);
    const Moment& moment = GetParam();
    const auto ended = [] { return fight().isOver; };
    // Between two looks at the moment the fight has to go on, so a line is drawn whenever the
    // board takes one. In the rival's turn the loop just waits.
    while (!game.waitFor(moment.comes, 0.2)) {
        ASSERT_TRUE(!mayDraw() || player.playRound());
        // The moment is asked once more because the fight may have ended since the last look. For
        // AtTheEnd that is the very moment waited for, and no failure.
        ASSERT_FALSE(ended() && !moment.comes()) << "the moment didn't come";
    }
    game.server().setReachable(false);
    // With the server out of reach the client can still draw, so this line is made on the board
    // but can't arrive until the connection is back.
    EXPECT_TRUE(!moment.draws || player.playRound());
    game.run(moment.outage);
    game.server().setReachable(true);
    // The answer is ignored on purpose. After a short outage the client is on the board, or gets
    // there; after a long one the fight may be over, and then getsHome alone has to find the way
    // out.
    game.waitFor([] { return GamePlayController::isInBattle; }, 20);
    if (GamePlayController::isInBattle) {
        EXPECT_TRUE(player.playToEnd()) << "it stands still in round " << player.rounds;
    }
    for (const std::string& one : player.differences) ADD_FAILURE() << one;
    ASSERT_TRUE(getsHome(game));
    EXPECT_TRUE(fightsAgain(game));
}

bool isSearching() {
    return fight().matchKey.has_value();
}
// The short stretch between two screens: the search key is gone and the room is known, but the
// board isn't open yet.
bool meetsTheRival() {
    return !fight().matchKey && !fight().MatchResultData.roomKey.empty() && !GamePlayController::isInBattle;
}
// Events still in the list are those that the board has yet to play, so the outage falls into the
// middle of a round.
bool watchesARound() {
    return GamePlayController::isInBattle && !fight().RefreshData.roundEventList.empty();
}
bool hasEnded() {
    return fight().isOver;
}

// The last two begin at the same point and differ in length alone: after 12 seconds there should
// be a fight to return to, while 900 seconds are meant to outlast it. The names become part of the
// test names, so they must be unique and free of spaces.
INSTANTIATE_TEST_SUITE_P(Moments, LostInAFight,
                         testing::Values(Moment{"InTheSearch", isSearching, 12},
                                         Moment{"BeforeTheRival", meetsTheRival, 12},
                                         Moment{"InTheOwnTurn", mayDraw, 12}, Moment{"WithALine", mayDraw, 12, true},
                                         Moment{"WhileARoundPlays", watchesARound, 12},
                                         Moment{"AtTheEnd", hasEnded, 12}, Moment{"ForTheRest", watchesARound, 900}),
                         [](const auto& info) { return std::string(info.param.name); });

// The board comes again while the finger is on it: nothing of the line may be left on the new one.
TEST_F(PlayTest, ALineThatIsCutOffLeavesNoMarks) {
    Practice& game = start({.server = [](server::Options& options) { options.seed = 2; }});
    ASSERT_TRUE(game.enterGame());
    FightPlayer player(game);
    ASSERT_TRUE(player.findRival() && game.waitFor(mayDraw, 120));
    int drawn = 0;
    // The reload comes from within the drawing, at the third call, while the line is still
    // unfinished. The test for equality makes it happen once, however long the line gets.
    game.draw(player.longestLine(), [&] {
        if (++drawn == 3) PvpDataProxy::inst().Reload();
    });
    // With fewer calls there would have been no reload, and the search for marks below would prove
    // nothing.
    ASSERT_GE(drawn, 3);
    ASSERT_TRUE(game.waitFor(mayDraw, 120));
    // All 50 cells, 5 columns by 10 rows, not just the half in which the line was drawn.
    for (int cell = 0; cell < 50; ++cell) {
        const engine::Node* view = GameBoardService::inst().GetPiecesprite(cell)->node();
        EXPECT_FALSE(view->child(HerosInfo::inst().lineFx)) << cell;
    }
    // The new board must also take a line, not merely look right.
    EXPECT_TRUE(player.playRound());
}

TEST_F(PlayTest, NewsThatComeLateAreNotPlayedAgain) {
    Practice& game = start({.width = 270, .height = 480});
    ASSERT_TRUE(game.enterGame());
    fight::Setup setup{.seed = 4};
    // Both fighters get the same four heroes at level 1, and the seeds are fixed, so that the
    // rehearsal runs the same way each time.
    for (fight::Fighter& fighter : setup.fighters)
        for (const int hero : {20002, 20003, 20010, 20016}) fighter.heroes.push_back({.heroId = hero, .level = 1});
    Rehearsal rehearsal(game, std::make_shared<fight::Rulebook>(readRules()), setup);
    fight::Dice dice(4);
    for (int turn = 0; turn < 2; ++turn) {
        ASSERT_TRUE(rehearsal.draw(anyLine(rehearsal.fight(), dice)) && rehearsal.watch());
        // The round has been watched to its end by now. Playing its events a second time would
        // move the board away from the fight, and differences would show it.
        rehearsal.tellNews();
        ASSERT_TRUE(rehearsal.watch());
        EXPECT_EQ(rehearsal.differences(), std::vector<std::string>());
    }
}

// His line would stand behind all that the lobby asks when a device wakes up.
TEST_F(PlayTest, WhatTheLobbyWantsToKnowWaitsUntilTheFightIsOver) {
    Practice& game = start({.server = [](server::Options& options) { options.seed = 3; }});
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(FightPlayer(game).findRival() && game.waitFor(mayDraw, 120));
    // Counts requests at the server, so it sees what really arrived and not what the client meant
    // to send.
    const auto asked = [&] { return game.server().requestCount(CG_Item_Data_Rqst::wCmd); };
    const int before = asked();
    // Stands for the wake-up of the device. Two seconds in the fight must pass without the
    // request.
    NetManager::inst().CatchUpHandler.raise();
    game.run(2);
    EXPECT_EQ(asked(), before);
    endFight("win");
    ASSERT_TRUE(getsHome(game));
    // Exactly one more: the request that was held back isn't lost, and it isn't sent twice either.
    EXPECT_EQ(asked(), before + 1);
}

TEST_F(PlayTest, WhoNeverDrawsLosesByTime) {
    Practice& game = start({.server = [](server::Options& options) { options.seed = 5; }});
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(FightPlayer(game).findRival());
    ASSERT_TRUE(game.waitFor(mayDraw, 120));
    // The board is closed when the time is over, not when the server says so.
    ASSERT_TRUE(game.waitFor([] { return fight().m_RefreshTime > 3; }, 60));
    // Waiting for 0 alone could succeed before the countdown has begun. Having seen more than 3
    // first, this 0 is the end of a turn that really ran.
    ASSERT_TRUE(game.waitFor([] { return fight().m_RefreshTime == 0; }, 60));
    game.run(0.1);
    EXPECT_FALSE(mayDraw());
    const auto asked = [&] { return game.server().requestCount(CG_Fight_Refresh_Rqst::wCmd); };
    const int before = asked();
    game.run(1);
    // The client may ask what comes next when its time is up, but not with every frame: a second
    // of asking per frame would be far above 2.
    EXPECT_LE(asked() - before, 2) << "the server knows what comes next, and when";
    int warned = 0;  // frames
    // The condition does two jobs: it counts the frames with the warning on screen, and it ends
    // the wait. The count times the length of a frame gives seconds, and more than 30 of them are
    // expected. The screen may be null, hence the check before its view is used.
    ASSERT_TRUE(game.waitFor(
        [&] {
            const playui* screen = GamePlayController::inst().ui;
            warned += screen && screen->mView->m_lastChanceTxt->onScreen();
            return hasEnded();
        },
        1500));
    EXPECT_GT(warned * Practice::frameTime, 30) << "all through the turn that may be his last";
    EXPECT_FALSE(fight().isWin);
    // The result opens below a question that is open already; the back key speaks to the question.
    game.back();
    // The fight has ended, but its result isn't up yet, so the back key still brings the question
    // whether to leave.
    ASSERT_TRUE(game.shows("MsgBoxView"));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("GameOverView/lost_title"); }, 30));
    EXPECT_EQ(game.text("GameOverView/reason"), "You missed too many turns in a row");
    game.back();
    // One press closes the question and must not reach the result beneath it.
    EXPECT_TRUE(!game.shows("MsgBoxView") && game.shows("GameOverView"));
    EXPECT_TRUE(getsHome(game));
}

TEST_F(PlayTest, ASearchThatIsCalledOffCostsNothing) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    // Before the server has answered, and while it looks.
    for (const double seconds : {0.0, 2.0}) {
        // Two ways out are tried at two times: the button at once, and the back key after two
        // seconds.
        BattleMainSys::inst().ShowBattleMatchingView();
        game.run(seconds);
        if (seconds > 0)
            game.back();
        else
            ASSERT_TRUE(game.tap("MatchingBattleView/cancelBtn"));
        // Long enough for a late answer or a rival to turn up. Neither may pull him into a fight
        // that he has called off.
        game.run(20);
        EXPECT_FALSE(GamePlayController::isInBattle || fight().matchKey || game.shows("MatchingBattleView"));
        EXPECT_EQ(storedRoom.get(), "");
    }
    EXPECT_TRUE(fightsAgain(game));
}

TEST_F(PlayTest, WhoLeavesAFightSeesItsResultWhenHeComesBack) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(winsAndLeaves(game));
    // Twenty minutes, so that he doesn't come back to a fight that is still warm but to a result
    // that was kept for him.
    game.run(1200);
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(game.waitFor([&] { return game.shows("GameOverView/result_title"); }, 20));
    game.run(3);
    CG_Friend_FightRequest_Rqst invitation;
    invitation.userId = AccountProx::inst().getUId();
    Caller other(game.server(), "a friend");
    // The invitation comes from a second caller at the same server while the result is open. An
    // error here would make the missing notice below meaningless.
    ASSERT_EQ(other.ask<GC_Friend_FightRequest_Rspd>(invitation).errorCode, 0);
    // First the client must know of the invitation. Only then does the absence of the notice show
    // that it was held back, and not that it was still on its way.
    ASSERT_TRUE(game.waitFor([] { return FriendProxy::inst().data.friendlyBattleData.opening; }, 30));
    EXPECT_FALSE(game.shows("FriendNoticeBarView")) << "it would lie on the result";
    game.back();
    // The result was shown once, and a minute in the lobby must not bring it back.
    game.run(60);
    EXPECT_TRUE(game.shows("BattleMainView/battleBtn") && !game.shows("GameOverView")) << "he sees it once";
}

TEST_F(PlayTest, WhoComesBackSeesTheResultBeforeTheRankThatItBrought) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    game.debug({"cup 170"});
    // Whatever the new cups set off in the lobby has to be over before the fight, or a
    // RankInfoView at the end could come from the order and not from the win.
    game.settle();
    ASSERT_TRUE(winsAndLeaves(game));
    game.run(5);
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(game.waitFor([&] { return game.shows("GameOverView/result_title"); }, 20));
    game.run(3);
    EXPECT_TRUE(game.shows("GameOverView/content/rankRisen"));
    game.back();
    ASSERT_TRUE(game.waitFor([&] { return game.shows("RankInfoView"); }, 20)) << "with the rank that it brought";
}

// What a fight brings ends where the player finds it: the chest is opened, and the new rank shows what it opens.
TEST_F(PlayTest, AfterAWonFightEverythingLandsInTheLobby) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    game.debug({"cup 170", "chest 10201", "chest 10201", "chest 10201"});
    game.run(5);
    ASSERT_TRUE(FightPlayer(game).findRival());
    ASSERT_TRUE(game.waitFor(mayDraw, 120));
    endFight("win");
    ASSERT_TRUE(game.waitFor([&] { return game.shows("GameOverView/adBtn"); }, 60));
    game.run(3);
    EXPECT_TRUE(game.shows("GameOverView/content/rankRisen"));
    ASSERT_TRUE(game.tap("GameOverView/adBtn"));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("OpenBoxView"); }, 10)) << "all places were taken";
    game.run(1);
    EXPECT_FALSE(game.shows("GameOverView"));
    // The condition acts as well as looks: each time it finds a chest open it presses back, until
    // the rank shows. A plain wait would be stuck at the first chest.
    const auto isOnTheRoad = [&] {
        if (game.shows("OpenBoxView")) game.back();
        return game.shows("RankInfoView");
    };
    ASSERT_TRUE(game.waitFor(isOnTheRoad, 20));
    game.run(1);
    ASSERT_TRUE(game.tap("RankInfoView/closeBtn"));
    // The chest that opens now is another one than before: it comes after the rank has been
    // closed, and before the new mode is announced.
    ASSERT_TRUE(game.waitFor([&] { return game.shows("OpenBoxView"); }, 20)) << "his gifts come first";
    game.settle();
    game.openChests();
    EXPECT_TRUE(game.waitFor([&] { return game.shows("UnlockNewModeView"); }, 20)) << "nothing new came before";
}

TEST_F(PlayTest, CupsThatAreSavedAreNoNewRank) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    game.debug({"cup 185"});
    game.settle();
    ASSERT_TRUE(FightPlayer(game).findRival() && game.waitFor(mayDraw, 120));
    endFight("lose");
    ASSERT_TRUE(game.waitFor([&] { return game.shows("GameOverView/adBtn"); }, 60));
    game.run(3);
    ASSERT_LT(gameDataPorx::inst()._data.rank, 4);
    ASSERT_TRUE(game.tap("GameOverView/adBtn"));
    // The loss had taken him below rank 4, and the button gives the cups back. He is where he was
    // before the fight, so there is nothing to announce.
    ASSERT_TRUE(game.waitFor([] { return gameDataPorx::inst()._data.rank == 4; }, 10));
    game.run(3);
    game.back();
    // Passes when the wait runs out, so it takes the full 10 seconds: a view that opens late
    // counts as a failure too.
    EXPECT_FALSE(game.waitFor([&] { return game.shows("RankInfoView"); }, 10));
}

// A line of text held the lobby's news up, and he was in the next fight before it could tell him.
TEST_F(PlayTest, ARankThatIsSavedBeforeHeSawItIsStillNew) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    game.debug({"cup 170"});
    game.settle();
    ASSERT_TRUE(FightPlayer(game).findRival());
    // Two fights in a row: the win brings the rank, the loss takes it away. The first pass ends by
    // starting the second fight, the second one stops with its result still open, since the button
    // for the cups is on it.
    for (const char* end : {"win", "lose"}) {
        ASSERT_TRUE(game.waitFor(mayDraw, 120));
        endFight(end);
        ASSERT_TRUE(game.waitFor([&] { return game.shows("GameOverView/sureBtn"); }, 60));
        game.run(3);
        // Compared as text: two plain pointers would be compared by address.
        if (std::string_view(end) == "lose") break;
        // The tip is put up before the result closes, so the lobby has no chance to show the rank
        // before the next fight is entered.
        FloatTipsController::inst().ShowTips("Not now");
        ASSERT_TRUE(game.tap("GameOverView/sureBtn"));
        ASSERT_TRUE(game.tap("BattleMainView/rankBattleBtn") && game.tap("HeroUpTipsView/ToBattleBtn"));
    }
    ASSERT_LT(gameDataPorx::inst()._data.rank, 4);
    ASSERT_TRUE(game.tap("GameOverView/adBtn"));
    ASSERT_TRUE(game.waitFor([] { return gameDataPorx::inst()._data.rank == 4; }, 10));
    game.run(3);
    game.back();
    // The opposite of CupsThatAreSavedAreNoNewRank with the same steps at the end: here the rank
    // comes back too, but he hasn't been told of it yet.
    EXPECT_TRUE(game.waitFor([&] { return game.shows("RankInfoView"); }, 10));
}

// ---- The server goes, and comes back

class ServerRestarts : public PlayTest, public testing::WithParamInterface<Moment> {};

TEST_P(ServerRestarts, TheFightGoesOn) {
    Practice& game = start({.server = [](server::Options& options) { options.seed = 3; }});
    ASSERT_TRUE(game.enterGame());
    FightPlayer player(game);
    const bool drafts = std::string(GetParam().name) == "InTheDraft";
    if (drafts) game.debug({"enter 5"});
    BattleMainSys::inst().ShowChallengeMatchingView(drafts ? EMatchType::ChooseHero : EMatchType::Fight);
    while (!game.waitFor(GetParam().comes, 0.2)) ASSERT_TRUE(!mayDraw() || player.playRound());
    // A copy taken before the restart. It tells whether there was a room at all, and later whether
    // the fight is still the same one.
    const std::string room = fight().MatchResultData.roomKey;
    game.restartServer();
    // Without a room there is no fight to go back to. The search has to close by itself, not hang,
    // and a new one must work.
    if (room.empty()) {
        ASSERT_TRUE(game.waitFor([&] { return !game.shows("MatchingBattleView"); }, 30)) << "the search ends";
        EXPECT_TRUE(fightsAgain(game));
        return;
    }
    ASSERT_TRUE(game.waitFor([] { return GamePlayController::isInBattle; }, 20));
    ASSERT_TRUE(player.playToEnd()) << "it stands still in round " << player.rounds;
    // Getting to an end isn't enough: a new fight in place of the old one would do that too. The
    // same key shows that the server took the old one up again.
    EXPECT_EQ(fight().MatchResultData.roomKey, room);
    EXPECT_THAT(player.differences, testing::IsEmpty());
    EXPECT_TRUE(getsHome(game));
}

bool drafting() {
    return fight().m_IsChooseHeroChallenge && GamePlayController::isInBattle;
}
// The outage is 0 throughout because this suite doesn't read it; the restart takes its place.
INSTANTIATE_TEST_SUITE_P(Moments, ServerRestarts,
                         testing::Values(Moment{"InTheSearch", isSearching, 0},
                                         Moment{"BeforeTheRival", meetsTheRival, 0}, Moment{"InTheDraft", drafting, 0},
                                         Moment{"InTheOwnTurn", mayDraw, 0},
                                         Moment{"WhileARoundPlays", watchesARound, 0}),
                         [](const auto& info) { return std::string(info.param.name); });

// ---- Several devices

// What the board shows, as the host sees it.
std::string shownBoard(bool asHost) {
    const PvpData& data = fight().currPvpData;
    std::ostringstream text;
    // Each client sees itself as "self", so the guest's numbers are swapped to put the host first
    // in both texts.
    const int own = data.mSelfInfo.hp, rival = data.mEnemyInfo.hp;
    text << (asHost ? own : rival) << ' ' << (asHost ? rival : own);
    for (size_t y = 0; y < 10; ++y)
        for (size_t x = 0; x < 5; ++x) {
            // The two see the board turned by half a circle. For the place (1, 2) the host reads
            // [1][2] and the guest [3][7], and both should find the same piece there.
            const auto& cell = asHost ? data.board[x][y] : data.board[4 - x][9 - y];
            text << ' ' << (cell ? static_cast<int>(cell->colorType) : -1);
            if (cell && cell->heros) text << '/' << cell->heros->UID << ':' << cell->heros->hp;
        }
    return text.str();
}

// The board after each batch of events, from the search to the end.
std::map<int, std::string> playAndWatch(Practice& game, bool asHost) {
    std::map<int, std::string> seen;
    FightPlayer player(game);
    // An empty map tells the caller that no fight began.
    if (!player.findRival()) return seen;
    const auto rests = [] { return fight().RefreshData.roundEventList.empty() && !fight().m_IsResetBoard; };
    // A reference, so each look gets the batch that the client is at now.
    const int& batch = fight().RefreshData.roundData.roundEventId;
    for (int step = 0; step < 20'000 && !hasEnded(); ++step) {
        game.run(0.1);
        // A board can be at rest for a moment between two events, so it must still be so a tenth
        // of a second later. A batch is noted once, and later looks at it change nothing.
        if (rests() && !seen.contains(batch)) {
            game.run(0.1);
            if (rests()) seen.emplace(batch, shownBoard(asHost));
        }
        if (mayDraw()) game.draw(player.longestLine());
    }
    return seen;
}

TEST_F(PlayTest, TwoPlayersMeetAndSeeTheSameFight) {
    const std::string notes = folder() + "/rival.txt";
    Guests guests;
    const int rival = guests.invite({.folder = folder() + "/rival", .play = [&](Practice& game) {
                                         if (!game.enterGame()) return false;
                                         std::ofstream file(notes);
                                         // One line for each batch, its number first, then the
                                         // outcome as a single word at the end. The host reads the
                                         // file in this order.
                                         for (const auto& [batch, board] : playAndWatch(game, false))
                                             file << batch << ' ' << board << '\n';
                                         // Flushed at once, so that the notes are whole even while
                                         // the game still waits for its result.
                                         file << (fight().isWin ? "won" : "lost") << std::flush;
                                         return game.waitFor([&] { return game.shows("GameOverView"); }, 60);
                                     }});
    Practice& game = start(guests.host());
    guests.open(game);
    ASSERT_TRUE(game.enterGame());
    const std::map<int, std::string> seen = playAndWatch(game, true);
    ASSERT_GT(seen.size(), 2U);
    EXPECT_NE(fight().currPvpData.mEnemyInfo.name, "");
    // The guest must have left before his notes are read, or they could be cut short.
    EXPECT_TRUE(game.waitFor([&] { return guests.hasLeft(rival); }, 120));
    EXPECT_TRUE(guests.wentWell(rival));

    std::ifstream file(notes);
    int batch = 0, compared = 0;
    // The loop ends at the outcome, which can't be read as a number. That leaves the stream in a
    // failed state, and it has to be cleared before the word itself can be read.
    for (std::string board; file >> batch && std::getline(file >> std::ws, board);) {
        // A client may pass a batch without coming to rest, so just those that both have noted are
        // compared. The count below makes sure that there were enough of them.
        if (!seen.contains(batch)) continue;
        ++compared;
        EXPECT_EQ(board, seen.at(batch)) << "after batch " << batch;
    }
    file.clear();
    std::string outcome;
    file >> outcome;
    EXPECT_GT(compared, 2);
    EXPECT_EQ(outcome, fight().isWin ? "lost" : "won");
}

// Two people look for a fight at the same time, and something happens to one of them.
struct Accident {
    const char* name;
    std::function<bool()> comes;
    double outage;  // seconds without a connection; 0: his game is killed, and he starts it again
    bool hadBegun;  // the fight counts, also for him who left it
    friend void PrintTo(const Accident& one, std::ostream* out) { *out << one.name; }
};
class TwoPlayers : public PlayTest, public testing::WithParamInterface<Accident> {};

// Past the first round, so the fight has really begun when his game is killed.
bool isRivalsTurn() {
    return GamePlayController::isInBattle && fight().RefreshData.roundData.roundId > 1 && !fight().isSelfCamp();
}

// Whatever it costs by the rules of a fight, and nothing without one.
void expectFairCups(bool hadBegun, bool won, int cups) {
    // The 500 is what lookForAFight gives to both before the search. How many cups a fight moves
    // is left open; the direction alone counts.
    if (!hadBegun) {
        EXPECT_EQ(cups, 500);
    } else if (won) {
        EXPECT_GT(cups, 500);
    } else {
        EXPECT_LT(cups, 500);
    }
}

// Into the same fight as the other one.
void lookForAFight(Practice& game) {
    // Both start from the same cups, which expectFairCups relies on. The loop then waits for a
    // full minute of the clock, so that games which are ready at different times search together:
    // one at 20 seconds past and one at 45 both begin at the next minute.
    game.debug({"cup 500"});
    while (engine::Clock::utcMilliseconds() / 1000 % 60 != 0) game.run(0.03);
    BattleMainSys::inst().ShowBattleMatchingView();
}

bool meetAnAccident(Practice& game, const Accident& accident) {
    if (!game.enterGame()) return false;
    lookForAFight(game);
    FightPlayer player(game);
    for (int i = 0; !accident.comes(); ++i) {
        // The limit keeps a moment that doesn't come from holding up the guest forever; he then
        // leaves with a failure.
        if (i > 10'000 || (mayDraw() && !player.playRound())) return false;
        game.run(0.03);
    }
    // Leaving here is the accident: the game ends in the middle of things, and comeBack goes on
    // from the same folder.
    if (accident.outage == 0) return true;
    // Just this client loses the server, through its own address. Making the server unreachable,
    // as in LostInAFight, would cut off the other player as well. The old address is kept and put
    // back after the outage.
    const std::string server = std::exchange(NetManager::inst().httpServerURL, "http://127.0.0.1:9/?");
    game.run(accident.outage);
    NetManager::inst().httpServerURL = server;
    game.waitFor([] { return GamePlayController::isInBattle; }, 30);
    if (GamePlayController::isInBattle && !player.playToEnd()) return false;
    return bool(getsHome(game)) && bool(fightsAgain(game));
}

bool comeBack(Practice& game, const Accident& accident) {
    if (!accident.hadBegun) game.run(15);  // else he would find his seat
    if (!game.enterGame()) return false;
    // No failure if it doesn't come: the fight may have ended without him, or there was none.
    // getsHome then deals with what is on the screen.
    game.waitFor([] { return GamePlayController::isInBattle; }, 5);
    if (GamePlayController::isInBattle && !FightPlayer(game).playToEnd()) return false;
    if (!getsHome(game)) return false;
    expectFairCups(accident.hadBegun, fight().isWin, gameDataPorx::inst()._data.cup);
    // expectFairCups returns nothing and merely records its failures, so they are asked for here.
    // Otherwise the host would hear that all went well.
    return !testing::Test::HasFailure() && bool(fightsAgain(game));
}

TEST_P(TwoPlayers, GetOnAndPayOnlyForAFight) {
    const Accident& accident = GetParam();
    const std::string kept = folder() + "/rival";
    Guests guests;
    int last = guests.invite({.folder = kept, .play = [&](Practice& game) { return meetAnAccident(game, accident); }});
    // A killed game needs a second visit. It uses the same folder, so it finds what the first one
    // stored, and it starts after that one has left. The host then waits for this last guest.
    if (accident.outage == 0)
        last = guests.invite(
            {.folder = kept, .play = [&](Practice& game) { return comeBack(game, accident); }, .after = last});
    Practice& game = start(guests.host());
    guests.open(game);
    ASSERT_TRUE(game.enterGame());
    lookForAFight(game);
    ASSERT_TRUE(game.waitFor([] { return GamePlayController::isInBattle; }, 40));
    const std::string first = fight().MatchResultData.roomKey;
    FightPlayer player(game);
    // A new room key means that the host was taken out of the first fight and given another one.
    const auto isElsewhere = [&] { return fight().MatchResultData.roomKey != first; };
    // Runs until the first fight is over or has been replaced. Meanwhile the host plays his turns,
    // so that it isn't he who loses by time.
    while (!isElsewhere() && !hasEnded()) {
        ASSERT_TRUE(!mayDraw() || player.playRound());
        game.run(0.1);
    }
    if (accident.hadBegun) {
        // A fight that had begun counts for both, so the host's cups are judged by his own result.
        ASSERT_TRUE(getsHome(game));
        expectFairCups(true, fight().isWin, gameDataPorx::inst()._data.cup);
    } else {
        // If the rival was gone before the board opened, the host must not be left waiting for
        // him. He gets another room, and his cups stay at 500.
        EXPECT_TRUE(isElsewhere()) << "he sits before an empty seat";
        EXPECT_EQ(gameDataPorx::inst()._data.cup, 500);
    }
    ASSERT_TRUE(game.waitFor([&] { return guests.hasLeft(last); }, 3000));
    EXPECT_TRUE(guests.wentWell(last));
}

// The first falls before the board opens and is the one case in which nobody may lose or win cups.
// In the other two the fight has begun and counts.
INSTANTIATE_TEST_SUITE_P(Accidents, TwoPlayers,
                         testing::Values(Accident{"KilledBeforeTheRival", meetsTheRival, 0, false},
                                         Accident{"KilledOnTheBoard", isRivalsTurn, 0, true},
                                         Accident{"CutOffInTheOwnTurn", mayDraw, 40, true}),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_F(PlayTest, AGameThatWasClosedGoesBackToItsBoard) {
    const std::string kept = folder() + "/player";
    Guests guests;
    // Two rounds are played and then the game closes. The last condition makes sure that it does
    // so in the middle of the fight, since otherwise there would be no board to go back to.
    const int first = guests.invite({.folder = kept, .play = [](Practice& game) {
                                         FightPlayer player(game);
                                         return game.enterGame() && player.findRival() && player.playRound() &&
                                                player.playRound() && !fight().isOver;
                                     }});
    // Starts in the folder of the first one and goes through the login step by step. After the
    // button he must land on the board without a search, finish that fight and be able to begin
    // another.
    const int second = guests.invite({.folder = kept,
                                      .play =
                                          [](Practice& game) {
                                              game.waitFor([&] { return game.shows("NoticeView"); });
                                              game.tap("NoticeView/cover");
                                              game.waitFor([&] { return game.shows("PolicyLoginView"); });
                                              if (!game.tap("PolicyLoginView/loginBtn")) return false;
                                              FightPlayer player(game);
                                              const auto isBack = [] { return GamePlayController::isInBattle; };
                                              return game.waitFor(isBack, 20) && player.playToEnd() &&
                                                     bool(getsHome(game)) && bool(fightsAgain(game));
                                          },
                                      .after = first});
    // This game doesn't enter a fight itself: it keeps the server running for the two guests and
    // waits for one after the other.
    Practice& game = start(guests.host());
    guests.open(game);
    ASSERT_TRUE(game.waitFor([&] { return guests.hasLeft(first); }, 600));
    ASSERT_TRUE(guests.wentWell(first));
    ASSERT_TRUE(game.waitFor([&] { return guests.hasLeft(second); }, 3000));
    EXPECT_TRUE(guests.wentWell(second));
}

}  // namespace
