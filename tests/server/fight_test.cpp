// Searches for a rival and fights, including invalid, late and repeated requests.
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <numeric>
#include <optional>

#include "common/enums.h"
#include "common/messages/activities.h"
#include "common/messages/fight.h"
#include "common/messages/guide.h"
#include "common/messages/lobby.h"
#include "common/messages/player.h"
#include "common/messages/ranking.h"
#include "common/messages/social.h"
#include "common/messages/tasks.h"
#include "common/round/round_events.h"
#include "server/match/room.h"
#include "server/requests.h"
#include "tests/server/fighter.h"
#include "tests/server/test_guild.h"

namespace {

// Replies carry their error as a plain int. The tests expect "refused" for a request that the
// player may not make now, and "reload" for a line that doesn't fit the board.
constexpr int refused = static_cast<int>(EFightError::No), reload = static_cast<int>(EFightError::Reload),
              nobodyCame = static_cast<int>(EFightError::NobodyCame);

// Two players who have found each other and loaded the board.
struct Pair {
    // Ann asks first, before Ben has asked at all. Ben's request then finds her, and she learns of
    // him only by asking again, so the order within the second check matters.
    explicit Pair(TestServer& server, EMatchType type = EMatchType::Fight) : server(server) {
        for (Fighter* one : {&ann, &ben}) one->startSearch(type);
        EXPECT_FALSE(ann.fetchRival() && ben.room == ann.room);
        EXPECT_TRUE(ben.fetchRival() && ann.fetchRival());
        // Both boards are loaded before anybody polls, because a fight begins only when both
        // players are there. The polls then bring both clients the state of the first turn.
        for (Fighter* one : {&ann, &ben}) one->loadBoard();
        for (Fighter* one : {&ann, &ben}) one->pollEvents();
    }
    // Works out the mover anew on each call, from what Ann's client last heard. After a turn it
    // therefore names the other player; a test that means one person throughout must keep the
    // reference.
    Fighter& mover() { return ann.isMover() ? ann : ben; }
    Fighter& other() { return ann.isMover() ? ben : ann; }
    // Plays one turn: the mover draws a line, and both clients confirm that they have shown its events.
    void turn() {
        // Both references are taken before the line is drawn, since the roles change during the
        // turn.
        Fighter &mover = this->mover(), &other = this->other();
        ASSERT_EQ(mover.playLine(mover.findLine()).errorCode, 0);
        // The rival must receive the events before confirming that they were shown. The last polls
        // give both clients the next turn, so turns can follow each other directly.
        other.pollEvents();
        for (Fighter* one : {&ann, &ben}) one->confirmPlayback();
        for (Fighter* one : {&ann, &ben}) one->pollEvents();
    }
    // Must stay above the two fighters: members are initialised in the order of their declaration,
    // and both fighters need the server.
    TestServer& server;
    Fighter ann{server, "ann"}, ben{server, "ben"};
};

}  // namespace

TEST(Match, TwoWaitingPlayersMeetAndSeeTheBoardFromOppositeSides) {
    TestServer server;
    // This has to happen before the pair exists, as its constructor already searches. The pair's
    // Ben logs in under the same name and so has what the command changed.
    TestClient(server, "ben").runDebugCommand("band 0");
    Pair pair(server);
    EXPECT_EQ(pair.ann.room, pair.ben.room);
    EXPECT_EQ(pair.ann.searchResult.matchUserId, pair.ben.id);
    EXPECT_EQ(pair.ben.searchResult.matchUserId, pair.ann.id);
    EXPECT_EQ(pair.ann.searchResult.matchUserHeroList.size(), 4u);
    EXPECT_EQ(pair.ann.searchResult.matchUserGuildName, "Four Kettles");
    const GC_Fight_Data_Rspd ann = pair.ann.loadBoard(), ben = pair.ben.loadBoard();
    ASSERT_EQ(ann.slotList.size(), 50u);
    // Each player sees their own half at the bottom. A cell of Ann's board must therefore have the
    // colour that Ben sees on the opposite cell, turned by the mirroring.
    std::map<std::string, int> seenByBen;
    for (const FightSlot& slot : ben.slotList) seenByBen[slot.xy] = slot.colour;
    for (const FightSlot& slot : ann.slotList) {
        const BoardCell turned = BoardCell::Parse(slot.xy)->mirrored();
        EXPECT_EQ(seenByBen[std::to_string(turned.x) + "_" + std::to_string(turned.y)], slot.colour) << slot.xy;
    }
}

TEST(Match, APlayerWhoWaitsAloneMeetsABot) {
    TestServer server;
    Fighter ann(server, "ann");
    ann.startSearch();
    EXPECT_FALSE(ann.fetchRival());
    // The bot must come neither at once nor after 3 seconds, but after 6. That leaves real players
    // a moment to find each other.
    server.advanceTime(3);
    EXPECT_FALSE(ann.fetchRival());
    server.advanceTime(3);
    ASSERT_TRUE(ann.fetchRival());
    EXPECT_FALSE(ann.searchResult.matchUserNickName.empty());
    EXPECT_EQ(ann.searchResult.matchUserHeroList.size(), 4u);
}

TEST(Match, PlayersWhoLeftOrCancelledArentMatched) {
    TestServer server;
    Fighter ann(server, "ann"), ben(server, "ben"), cem(server, "cem");
    ann.startSearch();
    ben.startSearch();
    CG_Match_Cancel_Rqst cancel;
    cancel.matchKey = ben.matchKey;
    ben.ask<GC_Match_Cancel_Rspd>(cancel);
    // Ann sent no request in these 30 seconds, so she counts as having left, while Ben cancelled
    // explicitly. Cem must meet neither of them.
    server.advanceTime(30);
    cem.startSearch();
    EXPECT_FALSE(cem.fetchRival()) << cem.searchResult.matchUserId;
    // Ben's client may still ask once after cancelling. It needs an answer that ends the search,
    // which is a result of 1 with no rival's id.
    ben.fetchRival();
    EXPECT_TRUE(ben.searchResult.matchResult == 1 && ben.searchResult.matchUserId.empty())
        << "a cancelled search must end without a rival";
}

TEST(Match, PlayersWithSimilarCupsMeet) {
    TestServer server;
    Fighter newcomer(server, "newcomer"), champion(server, "champion"), neighbour(server, "neighbour");
    champion.runDebugCommand("cup 5000");
    // The champion waits first, so a search that went by waiting time alone would give the
    // newcomer the wrong rival.
    for (Fighter* one : {&champion, &newcomer, &neighbour}) one->startSearch();
    // A match can be made by a later request of another player, so the newcomer asks a second time
    // below.
    for (Fighter* one : {&champion, &newcomer, &neighbour}) one->fetchRival();
    ASSERT_TRUE(newcomer.fetchRival());
    EXPECT_EQ(newcomer.searchResult.matchUserId, neighbour.id);
}

// A player may cancel just after a rival was found. The rival's search must go on, and the rival loses neither time nor
// cups.
TEST(Match, CancellingBeforeTheBoardIsLoadedPreventsTheFight) {
    TestServer server;
    Fighter ann(server, "ann"), ben(server, "ben"), cem(server, "cem");
    // Reads Ben's key when it is called, so it cancels the search that he has started by then.
    const auto cancelSearch = [&] {
        CG_Match_Cancel_Rqst cancel;
        cancel.matchKey = ben.matchKey;
        ben.ask<GC_Match_Cancel_Rspd>(cancel);
    };
    ann.startSearch();
    ben.startSearch();
    ann.fetchRival();
    ASSERT_TRUE(ben.fetchRival());
    cancelSearch();
    // Ben was told of the match, but Ann wasn't. For her nothing may have happened, so she simply
    // hasn't found anyone yet.
    EXPECT_FALSE(ann.fetchRival()) << "Ben cancelled before Ann learned of him";
    cem.startSearch();
    cem.fetchRival();
    ASSERT_TRUE(ann.fetchRival() && cem.fetchRival()) << "Ann's search must go on";
    EXPECT_EQ(ann.searchResult.matchUserId, cem.id);
    ann.loadBoard();
    ann.pollEvents();
    // This request has no match key, unlike the one above. The server must find Cem's match
    // through the player alone.
    cem.ask<GC_Match_Cancel_Rspd>(CG_Match_Cancel_Rqst());
    EXPECT_EQ(ann.pollEvents().errorCode, nobodyCame) << "Ann has already loaded the board";
    EXPECT_EQ(ann.loadBoard().errorCode, nobodyCame);
    // The fight that never began must not hold Ann: a new search starts from nothing instead of
    // returning to it.
    ann.startSearch();
    EXPECT_FALSE(ann.fetchRival());
}

TEST(Match, AFightCantBeCancelledAfterItHasBegun) {
    TestServer server;
    Fighter ann(server, "ann");
    ann.startFightWithBot();
    // The first poll after loading the board lets the fight begin; from then on the match key of
    // the search must no longer cancel anything.
    ann.pollEvents();
    server.advanceTime(60);  // Ann misses a turn, and doesn't poll
    CG_Match_Cancel_Rqst cancel;
    cancel.matchKey = ann.matchKey;
    ann.ask<GC_Match_Cancel_Rspd>(cancel);
    EXPECT_EQ(ann.loadBoard().errorCode, 0);
}

// A modified client could load the board again and again without ever polling.
TEST(Match, AFightCantBeCancelledAfterLoadingTheBoardTwice) {
    TestServer server;
    Fighter ann(server, "ann");
    ann.startSearch();
    // Asks at most 20 times, one second apart, which is longer than the wait for a bot. The loop
    // stops without a further delay once a rival is found.
    for (int i = 0; i < 20 && !ann.fetchRival(); ++i) server.advanceTime(1);
    for (int load = 0; load < 2; ++load) ann.loadBoard();
    // Neither load was followed by a poll, so loading twice must itself be enough to protect the
    // fight from this request.
    ann.ask<GC_Match_Cancel_Rspd>(CG_Match_Cancel_Rqst());
    EXPECT_EQ(ann.loadBoard().errorCode, 0);
}

TEST(Match, ASearchReturnsToAFightThatStillRuns) {
    TestServer server;
    Pair pair(server);
    pair.turn();
    const std::string room = pair.ann.room;
    const int batch = pair.ann.round.roundEventId;
    // Asks for another fight type on purpose. The running fight wins: the reply names its room and
    // its own type, not the requested one.
    pair.ann.startSearch(EMatchType::GuildTeamBattle);
    ASSERT_TRUE(pair.ann.fetchRival());
    EXPECT_EQ(pair.ann.room, room);
    EXPECT_EQ(pair.ann.searchResult.matchType, EMatchType::Fight);
    // The same batch number as before shows that the board continues after the first turn and
    // wasn't dealt again.
    EXPECT_EQ(pair.ann.loadBoard().roundData.roundEventId, batch);
    pair.turn();
    EXPECT_FALSE(pair.ben.end);
}

// Ben's game ends after the search has found a rival, or after it has loaded the board.
TEST(Match, AFightEndsWhenTheRivalNeverComes) {
    for (const bool benLoadsBoard : {false, true}) {
        TestServer server;
        Fighter ann(server, "ann"), ben(server, "ben");
        // With 500 cups each, a player could lose some as well as win some, so a wrong payment in
        // either direction can be noticed.
        for (Fighter* one : {&ann, &ben}) one->runDebugCommand("cup 500"), one->startSearch();
        ann.fetchRival();
        ASSERT_TRUE(ben.fetchRival() && ann.fetchRival());
        ann.loadBoard();
        if (benLoadsBoard) ben.loadBoard();
        int seconds = 0;
        // Ann polls each second until the server gives up on Ben. That must happen after 9 to 12
        // seconds, and the limit of 60 only keeps a failing test from running on.
        for (; ann.pollEvents().errorCode == 0 && seconds < 60; ++seconds) server.advanceTime(1);
        EXPECT_TRUE(seconds > 8 && seconds < 13) << seconds;
        EXPECT_EQ(ben.loadBoard().errorCode, nobodyCame) << "Ben loads the board too late";
        // Leaves time for a late payment, and the new logins would bring one that was still
        // waiting. A win paid to Ann alone would lift the sum above 1000.
        server.advanceTime(300);
        ann.logIn("ann");
        ben.logIn("ben");
        EXPECT_EQ(ann.data().cup + ben.data().cup, 1000);
    }
}

TEST(Match, ATeamHasOneHeroOfEachColourWhateverTheRequestSays) {
    TestServer server;
    Fighter ann(server, "ann");
    CG_Match_Register_Rqst request;
    request.matchType = EMatchType::GuildTeamBattle;
    const GC_Match_Register_Rspd refusal = ann.ask<GC_Match_Register_Rspd>(request);
    EXPECT_EQ(refusal.errorCode, refused) << "no team battle is open to the player";
    EXPECT_FALSE(refusal.message.empty());
    ann.runDebugCommand("enter 12");
    // Names the same heroes a hundred times, mixed with an id that belongs to a buff, a negative
    // number and a letter. The team must still have exactly four heroes.
    for (int i = 0; i < 100; ++i) request.params2 += "20003_20007_40001_-5_x_";
    ann.matchKey = ann.ask<GC_Match_Register_Rspd>(request).matchKey;
    server.advanceTime(5);
    ASSERT_TRUE(ann.fetchRival());
    EXPECT_EQ(ann.searchResult.selfHeroList.size(), 4u);
}

namespace {
// A fight type for this test alone, registered as a feature does it. The game has no type 9.
constexpr EMatchType testFightType = static_cast<EMatchType>(9);
// The hooks below are plain functions without data of their own, so they record their calls here.
// The test empties both lists before it begins.
std::vector<server::FightOutcome> endedTestFights, paidTestFights;
// An empty text admits the player, any other text refuses the request. The spot comes from the
// request's first parameter, so a request without it has spot 0 and is refused. The stage set here
// is read again when the room is prepared.
std::string checkTestEntry(server::Context& context, server::FightEntry& entry) {
    if (entry.spot < 1 || entry.spot > 100) return "There is no such match";
    entry.stage = entry.spot;
    return "";
}
// Three rounds keep the fight short. Seat 1 is the rival, whose base gets 7000 + 5 = 7005 hit
// points for spot 5; the test finds this number in the board's data and so knows that the hook ran
// in time.
void prepareTestRoom(server::Context&, server::Room& room) {
    room.rounds = 3;
    room.seats[1].participant.baseHp = 7000 + room.seats[0].entry.stage;
}
void noteTestFightEnd(server::Context&, server::Player&, const server::FightOutcome& fight) {
    endedTestFights.push_back(fight);
}
// Changes the result as a real reward would. The test must see the 77 in the reply, which shows
// that the hook runs before the reply is written.
void payTestFight(server::Context&, server::Player&, server::FightOutcome& fight) {
    paidTestFights.push_back(fight);
    fight.result.winHp = 77;
}
// Registers itself when the test program starts, before any test, and stays registered for all of
// them.
const server::RegisterFightType<testFightType> testFightTypeEntry{{.checkEntry = &checkTestEntry,
                                                                   .prepareRoom = &prepareTestRoom,
                                                                   .onEnd = &noteTestFightEnd,
                                                                   .payReward = &payTestFight}};
}  // namespace

TEST(Match, AFightTypeControlsEntryRoomAndReward) {
    endedTestFights.clear(), paidTestFights.clear();
    TestServer server;
    Fighter ann(server, "ann");
    CG_Match_Register_Rqst request;
    request.matchType = testFightType;
    EXPECT_EQ(ann.ask<GC_Match_Register_Rspd>(request).errorCode, refused);
    request.params1 = 5;
    ann.matchKey = ann.ask<GC_Match_Register_Rspd>(request).matchKey;
    ann.fetchRival();
    server.advanceTime(6);
    ASSERT_TRUE(ann.fetchRival());
    const GC_Fight_Data_Rspd data = ann.loadBoard();
    EXPECT_EQ(data.userList[1].maxHp, 7005);

    // What the server should have counted: the length of each line that Ann draws. Her client must
    // draw lines of exactly three pieces for this to match.
    std::vector<int> lines;
    for (int second = 0; !ann.end && second < 600; ++second) {
        server.advanceTime(1);
        // Events arrive with the reply to Ann's own line or with a poll. Comparing the count
        // before and after covers both, and she confirms only when something new has come.
        const int batchCount = ann.batchCount;
        if (ann.canDraw()) {
            ASSERT_EQ(ann.playLine(ann.findLine()).errorCode, 0);
            lines.push_back(3);
        } else {
            ann.pollEvents();
        }
        if (ann.batchCount > batchCount) ann.confirmPlayback();
    }
    ASSERT_EQ(endedTestFights.size(), 1U) << "onEnd must run with the last attack";
    EXPECT_TRUE(paidTestFights.empty()) << "payReward must run only when the player asks for the result";
    const server::FightOutcome& fight = endedTestFights[0];
    EXPECT_EQ(fight.tally.rounds, 3);
    EXPECT_EQ(fight.tally.lines, lines);
    // Each line calls exactly one hero, so the calls of all colours together equal the number of
    // lines.
    EXPECT_EQ(std::accumulate(fight.tally.called.begin(), fight.tally.called.end(), 0), static_cast<int>(lines.size()));
    EXPECT_EQ(fight.spot, 5);
    EXPECT_EQ(fight.rival.nickName, ann.searchResult.matchUserNickName);
    EXPECT_EQ(fight.rival.heroes.size(), 4U);
    // The second request must repeat the stored result. The count of payments after it shows that
    // the hook wasn't run again.
    EXPECT_EQ(ann.result().winHp, 77);
    EXPECT_EQ(ann.result().winHp, 77);
    EXPECT_EQ(paidTestFights.size(), 1U);
}

// Calls the server's functions directly. See friends_test.cpp for invitations sent by clients.
TEST(Match, InvitedFriendsMeetInOneRoom) {
    server::ServerState serverState(TestServer::options());
    ASSERT_TRUE(server::openServerState(serverState));
    std::string ids[2], key;
    for (std::string& id : ids) {
        // Every step uses a context of its own, as separate requests would, so only what was saved
        // reaches the next step.
        server::Context context(serverState);
        id = context.players.createId("");
        context.editBook<server::Player>(id).id = id;
        context.save();
    }
    {
        server::Context context(serverState);
        key = server::createFriendlyFight(context, ids[0], ids[1]);
    }
    // Does what the server does for a request: sets the player, finds the handler by the request's
    // command and runs it. The last reply is moved out because the context that owns it ends with
    // this function.
    const auto ask = [&](const std::string& id, const HttpMsgRqstBase& request) {
        server::Context context(serverState);
        context.setPlayer(id);
        server::HandlerEntry::find(request.GetCMD())->run(context, request);
        return std::move(context.replies.back());
    };
    CG_Match_Result_Rqst search;
    search.matchKey = key;
    std::string room;
    // Both friends search with the same key, and each must be given the other one as rival.
    for (int i = 0; i < 2; ++i) {
        const auto answer = ask(ids[i], search);
        const auto& found = static_cast<const GC_Match_Result_Rspd&>(*answer);
        EXPECT_EQ(found.matchUserId, ids[1 - i]);
        room = found.roomKey;
    }
    CG_Fight_Data_Rqst board;
    board.roomKey = room;
    const auto answer = ask(ids[0], board);
    EXPECT_EQ(static_cast<const GC_Fight_Data_Rspd&>(*answer).friendFight, 1);
}

TEST(Fight, TurnsAlternateAndBothPlayersReceiveTheirEvents) {
    TestServer server;
    Pair pair(server);
    for (int turn = 0; turn < 6; ++turn) {
        ASSERT_TRUE(pair.mover().canDraw()) << turn;
        // A copy of the id, not a reference to the fighter, because the turn changes who the mover
        // is.
        const std::string mover = pair.mover().id;
        pair.turn();
        EXPECT_NE(pair.mover().id, mover);
        // The batch number grows by one with each turn. As both clients have counted just as many
        // batches, neither has missed one or received one twice.
        EXPECT_EQ(pair.ann.round.roundEventId, turn + 1);
        EXPECT_EQ(pair.ann.batchCount, turn + 1);
        EXPECT_EQ(pair.ben.batchCount, turn + 1);
    }
}

TEST(Fight, InvalidMovesAreRefusedAndChangeNothing) {
    TestServer server;
    Pair pair(server);
    Fighter &mover = pair.mover(), &other = pair.other();
    const std::string line = mover.findLine();
    const std::string before = Codec::EncodeReply(mover.loadBoard());
    // Loading the board also refreshes the client's round. Batch 0 means that no turn has been
    // played yet.
    const auto unchanged = [&] {
        mover.loadBoard();
        return mover.round.roundEventId == 0;
    };
    EXPECT_EQ(other.playLine(other.findLine()).errorCode, refused) << "it isn't this player's turn";
    // In order: nothing, one piece, two pieces, the same cell three times, cells that don't touch,
    // a line in the rival's last row, cells outside the board, and text that isn't a cell.
    const char* const invalidLines[] = {
        "", "0_0", "0_0,1_0", "0_0,0_0,0_0", "0_0,2_0,4_0", "0_9,1_9,2_9", "7_7,8_8,9_9", "x"};
    for (const char* invalid : invalidLines) EXPECT_EQ(mover.playLine(invalid).errorCode, reload) << invalid;
    EXPECT_TRUE(unchanged());

    Fighter stranger(server, "stranger");
    // The stranger knows the room and the round, so the requests look like those of a participant.
    // Only the player's identity can give them away.
    stranger.room = mover.room;
    stranger.round = mover.round;
    EXPECT_EQ(stranger.playLine(line).errorCode, refused);
    for (const FightUser& seen : stranger.loadBoard().userList)
        EXPECT_NE(seen.userId, mover.id) << "a stranger must not see the board";
    // Loading the board has replaced the copied round, so it is set again before the poll.
    stranger.round = mover.round;
    EXPECT_EQ(stranger.pollEvents().roundEventList.back().eventType, ERoundEventType::GameOver);
    EXPECT_EQ(stranger.ask<GC_Fight_GiveUp_Rspd>(stranger.roomRequest<CG_Fight_GiveUp_Rqst>()).errorCode, refused);
    EXPECT_TRUE(unchanged());

    ASSERT_EQ(mover.playLine(line).errorCode, 0);
    // Sets the number of the turn that was just played. The refusal must then come from the line
    // already drawn, not from a wrong round.
    mover.round.roundId = 1;
    EXPECT_EQ(mover.playLine(line).errorCode, refused) << "a player can draw only one line in a turn";
    mover.round.roundId = 2;
    EXPECT_EQ(mover.playLine(line).errorCode, refused) << "a player can't draw in the rival's turn";
}

TEST(Fight, ARepeatedMoveGetsTheSameReply) {
    TestServer server;
    Pair pair(server);
    CG_Fight_RoundMove_Rqst request = pair.mover().roomRequest<CG_Fight_RoundMove_Rqst>();
    request.moveList = pair.mover().findLine();
    request.roundId = 1;
    // Encoded once and sent twice, so the server receives the same bytes, as when a client repeats
    // a request whose reply was lost.
    const std::string content = Codec::EncodeRequest(request);
    pair.mover().post(request.GetCMD(), content);
    // The number is copied before the second request, which brings a new reply of the same type.
    const size_t events = pair.mover().received<GC_Fight_RoundMove_Rspd>()->roundEventList.size();
    pair.mover().post(request.GetCMD(), content);
    const auto* again = pair.mover().received<GC_Fight_RoundMove_Rspd>();
    EXPECT_EQ(again->errorCode, 0);
    EXPECT_EQ(again->roundEventList.size(), events);
    // Still the first batch: the repeated request was answered, but not played as another line.
    EXPECT_EQ(again->roundData.roundEventId, 1);
}

TEST(Fight, TheNextTurnBeginsWhenBothHaveSeenTheLastOneOrAfterAWhile) {
    TestServer server;
    Pair pair(server);
    Fighter &first = pair.mover(), &second = pair.other();
    ASSERT_EQ(first.playLine(first.findLine()).errorCode, 0);
    second.pollEvents();
    // Only the rival confirms here. One confirmation isn't enough, and 5 more seconds don't start
    // the turn either.
    second.confirmPlayback();
    EXPECT_EQ(second.pollEvents().roundData.roundState, ERoundState::RoundPrepare)
        << "the rival is still watching the last turn";
    server.advanceTime(5);
    EXPECT_EQ(second.pollEvents().roundData.roundState, ERoundState::RoundPrepare);
    first.confirmPlayback();
    EXPECT_EQ(second.pollEvents().roundData.roundState, ERoundState::Rounding);
    // The clock starts with the turn and not with the rival's line, so the 5 seconds of waiting
    // aren't taken off. After 20 more seconds, 45 - 20 = 25 remain.
    EXPECT_EQ(second.round.roundRemainTime, 45) << "the player must have the whole time of the turn";
    server.advanceTime(20);
    EXPECT_EQ(second.pollEvents().roundData.roundRemainTime, 25);

    // A client that never confirms doesn't hold up the fight.
    ASSERT_EQ(second.playLine(second.findLine()).errorCode, 0);
    first.pollEvents();
    first.confirmPlayback();
    // A whole minute passes in which only the first player polls. By then the third round must be
    // running, or the fight must have gone beyond it.
    for (int i = 0; i < 12; ++i) server.advanceTime(5), first.pollEvents();
    EXPECT_TRUE(first.round.roundState == ERoundState::Rounding || first.round.roundId > 3);
}

TEST(Fight, ADisconnectedRivalIsShownAndHasLessTime) {
    TestServer server;
    Pair pair(server);
    Fighter &absent = pair.mover(), &waiting = pair.other();
    // Only the waiting player polls, once each second. The mover's silence is what makes them look
    // disconnected.
    const auto wait = [&](int seconds) {
        for (int i = 0; i < seconds; ++i) server.advanceTime(1), waiting.pollEvents();
    };
    // The limit lies between 13 and 17 seconds without a sign of the mover. After it, at most 10
    // seconds remain of the turn.
    wait(13);
    EXPECT_FALSE(waiting.isRivalDisconnected);
    wait(4);
    EXPECT_TRUE(waiting.isRivalDisconnected);
    EXPECT_LE(waiting.round.roundRemainTime, 10);
    // A single poll is enough to count as connected again.
    absent.pollEvents();
    wait(1);
    EXPECT_FALSE(waiting.isRivalDisconnected) << "the rival is connected again";
    // 18 seconds have passed, so the usual 45 would leave 27. The shortened time of the
    // disconnection must not stay.
    EXPECT_GT(waiting.round.roundRemainTime, 20) << "and must have the usual time again";
    EXPECT_EQ(waiting.batchCount, 0);
    // Longer than what is left of the turn. It ends without a line, which still makes one batch of
    // events and hands the turn to the rival.
    wait(30);
    EXPECT_EQ(waiting.batchCount, 1);
    EXPECT_TRUE(waiting.isMover());
}

TEST(Fight, ALineAfterTheEndOfTheTurnIsRefused) {
    TestServer server;
    Pair pair(server);
    Fighter& late = pair.mover();
    const std::string line = late.findLine();
    // A turn lasts 45 seconds, so this line comes too late. It was found while it was still valid,
    // so only its time can be wrong.
    server.advanceTime(50);
    EXPECT_EQ(late.playLine(line).errorCode, refused);
    EXPECT_EQ(late.pollEvents().roundEventList.size() > 0, true) << "the next poll must report the end of the turn";
    EXPECT_FALSE(late.isMover());
}

TEST(Fight, ARestartedClientCanContinueTheFight) {
    TestServer server;
    Pair pair(server);
    pair.turn();
    pair.turn();
    const std::string room = pair.ann.room;
    // Logs in to the same account with a new client that knows nothing of the fight but its room.
    Fighter restarted(server, "ann");  // Ann's game after a restart
    restarted.room = room;
    EXPECT_EQ(restarted.ask<GC_Fight_Query_Rspd>(restarted.roomRequest<CG_Fight_Query_Rqst>()).isFighting, 1);
    // The board already contains both turns. The poll after it must therefore bring no events, or
    // the client would show them a second time.
    EXPECT_EQ(restarted.loadBoard().roundData.roundEventId, 2);
    EXPECT_EQ(restarted.pollEvents().roundEventList.size(), 0u);
    if (restarted.isMover()) {
        EXPECT_EQ(restarted.playLine(restarted.findLine()).errorCode, 0);
    }
}

TEST(Fight, AFightWithoutPlayersEndsByItself) {
    TestServer server;
    Pair pair(server);
    // Nobody polls or draws for ten minutes, so the server alone has to bring the fight to its
    // end.
    server.advanceTime(10 * 60);
    const auto canReturn = [&] {
        pair.ann.ask<GC_Fight_Query_Rspd>(pair.ann.roomRequest<CG_Fight_Query_Rqst>());
        return pair.ann.received<GC_Fight_Query_Rspd>()->isFighting;
    };
    EXPECT_EQ(canReturn(), 1) << "Ann hasn't seen the end yet";
    // A client that loads the board after the end learns of the end with its next poll.
    pair.ann.loadBoard();
    ASSERT_EQ(pair.ann.pollEvents().roundEventList.size(), 1u);
    EXPECT_TRUE(pair.ann.end);
    EXPECT_EQ(pair.ann.pollEvents().roundEventList.size(), 0u) << "the end must be reported only once";
    // Asking for the result closes the fight for Ann. Only after that does the server say that
    // there is nothing to return to.
    pair.ann.ask<GC_Fight_Result_Rspd>(pair.ann.roomRequest<CG_Fight_Result_Rqst>());
    EXPECT_EQ(canReturn(), 0);
}

TEST(Fight, RewardsArePaidOnce) {
    TestServer server;
    Pair pair(server);
    pair.turn();  // players can give up from round 2 on
    // The references keep naming the same people after the fight has ended. The mover gives up, so
    // the other one wins.
    Fighter &loser = pair.mover(), &winner = pair.other();
    // Comes before the snapshot, so that the comparison below contains only what the fight
    // changed. With full runes the fight must pay none and say why.
    winner.runDebugCommand("runes 200");
    const GC_User_Data_Rspd before = winner.data();
    ASSERT_EQ(loser.ask<GC_Fight_GiveUp_Rspd>(loser.roomRequest<CG_Fight_GiveUp_Rqst>()).errorCode, 0);
    winner.pollEvents();
    ASSERT_TRUE(winner.end);
    EXPECT_EQ(winner.end->winnerUserId, winner.id);
    EXPECT_EQ(winner.end->targetGiveUp, EForfeit::GaveUp);

    const GC_Fight_Result_Rspd result = winner.result();
    EXPECT_EQ(result.isWin, 1);
    EXPECT_EQ(result.cup, 30);
    EXPECT_EQ(result.coin, 20) << "10, doubled for new players";
    EXPECT_EQ(result.coinDetail, "1_20") << "nothing may come from a subscription that the player doesn't have";
    EXPECT_EQ(result.spriteCountLimit, 1) << "the player has as many runes as possible";
    EXPECT_EQ(result.spriteGreen + result.spriteRed + result.spriteBlue + result.spriteYellow, 0);
    EXPECT_NE(result.chestId, 0);
    EXPECT_EQ(winner.replies.back()->GetCMD(), GC_Fight_Result_Rspd::wCmd)
        << "the result must come after the pushes, as its window shows the changed data";
    // The gold of chests that were opened on the way belongs to the same total, so it is added to
    // the expected sum below.
    const int chestGold = winner.goldInOpenedChests();
    // Asks a second time. The same fight must be reported, and the data read after it must contain
    // one payment only.
    EXPECT_EQ(winner.result().fightId, result.fightId);
    const GC_User_Data_Rspd after = winner.data();
    EXPECT_EQ(after.cup, before.cup + 30);
    EXPECT_EQ(after.rank, 2);
    EXPECT_EQ(after.coin, before.coin + 20 + 50 + chestGold)
        << "20 from the fight, 50 for the new rank, and the gold of its chest";
    EXPECT_EQ(after.fightRewardCount, 1);
    EXPECT_EQ(winner.ask<GC_Chest_Info_Rspd>(CG_Chest_Info_Rqst()).chestList[1].chestId, result.chestId);

    EXPECT_EQ(loser.result().isWin, 0);
    EXPECT_EQ(loser.result().cup, 0) << "new players lose no cups";
}

TEST(Fight, TalentsRaiseTheGoldAndTheResultShowsHowMuch) {
    TestServer server;
    Pair pair(server);
    pair.turn();
    CG_Talent_LevelUp_Rqst sharpEye;
    sharpEye.talentId = 60031;
    ASSERT_EQ(pair.other().ask<GC_Talent_LevelUp_Rspd>(sharpEye).errorCode, 0);
    pair.mover().ask<GC_Fight_GiveUp_Rspd>(pair.mover().roomRequest<CG_Fight_GiveUp_Rqst>());
    const GC_Fight_Result_Rspd result = pair.other().result();
    // 2% of 20 is 0.4, which alone would add nothing in whole coins. The detail lists the parts as
    // source and amount, and 20 + 1 gives the total.
    EXPECT_EQ(result.coin, 21) << "2% more than 20, but at least one more";
    EXPECT_EQ(result.coinDetail, "1_20,4_1");
}

TEST(Fight, SubscribersGetMoreGoldAndTheResultShowsHowMuch) {
    TestServer server;
    Pair pair(server);
    pair.turn();
    Fighter& winner = pair.other();
    winner.runDebugCommand("favours 30010");
    pair.mover().ask<GC_Fight_GiveUp_Rspd>(pair.mover().roomRequest<CG_Fight_GiveUp_Rqst>());
    const GC_Fight_Result_Rspd result = winner.result();
    // 10 doubled is 20, and 20% more is 24. For subscribers the detail leaves 10 to the fight and
    // counts the doubling with the subscription: 10 + 4 = 14. The card's own reward list shows the
    // same 14.
    EXPECT_EQ(result.coin, 24) << "10 doubled, and 20% more";
    EXPECT_EQ(result.coinDetail, "1_10,2_14");
    const MonthCardStatus card = winner.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()).monthCardStatus;
    EXPECT_EQ(card.fightWinCount, 1);
    ASSERT_EQ(card.rewardList.size(), 2u);
    EXPECT_EQ(card.rewardList[0].count, 14);
}

TEST(Fight, RewardsArePaidThoughThePlayerNeverRequestsTheResult) {
    TestServer server;
    Pair pair(server);
    pair.turn();
    Fighter &loser = pair.mover(), &winner = pair.other();
    loser.ask<GC_Fight_GiveUp_Rspd>(loser.roomRequest<CG_Fight_GiveUp_Rqst>());
    // The winner sends nothing in these 300 seconds. The cups must be there before the result is
    // asked for, and asking for it must not add them again.
    server.advanceTime(300);
    EXPECT_EQ(winner.data().cup, 30);
    EXPECT_EQ(winner.result().cup, 30);
    EXPECT_EQ(winner.data().cup, 30);
}

// A feature that fails once, when a fight of this player is paid.
static std::string failingPlayer;
// Runs for every paid fight of the whole test program, so it does nothing unless a test has named
// a player. The name is cleared before the exception is thrown; the next attempt to pay then
// succeeds, and the test can see that the failure took place.
static void failForOnePlayer(server::Context&, const server::RewardedFight& end) {
    if (end.player.id != failingPlayer) return;
    failingPlayer.clear();
    throw std::runtime_error("a trial");
}
// Registers the function when the program starts.
static const server::AtFightRewarded failingPayment{&failForOnePlayer};

TEST(Fight, AFightIsPaidThoughAnotherPaymentFails) {
    TestServer server;
    Fighter ann(server, "ann"), ben(server, "ben");
    for (Fighter* one : {&ann, &ben}) {
        one->startFightWithBot();
        one->pollEvents();
    }
    server.advanceTime(20);  // Ben's turn has begun
    for (Fighter* one : {&ann, &ben}) one->pollEvents();
    ben.forceOutcome("win");
    // Set only after both fights have begun, and for Ben alone. His payment fails first, and it
    // must neither stop Ann's nor be lost itself.
    failingPlayer = ben.id;
    server.advanceTime(5 * 3600);  // enough for the bot to beat Ann, and for both fights to be paid
    ann.data();
    EXPECT_EQ(failingPlayer, "") << "the payment of Ben's win must have failed once";
    // A number above 0 means that a finished fight was found, so both players have a result.
    EXPECT_GT(ann.result().fightId, 0);
    EXPECT_GT(ben.result().fightId, 0);
}

// The server restarts after the loser has given up, before the winner knows it.
TEST(Fight, RewardsSurviveAServerRestart) {
    RestartableServer server;
    Pair pair(*server);
    pair.turn();
    Fighter &loser = pair.mover(), &winner = pair.other();
    loser.ask<GC_Fight_GiveUp_Rspd>(loser.roomRequest<CG_Fight_GiveUp_Rqst>());
    // The winner hasn't polled since the surrender. The end must therefore come from what the
    // server has stored, not from its memory.
    server.restart();
    winner.pollEvents();
    ASSERT_TRUE(winner.end);
    EXPECT_EQ(winner.end->winnerUserId, winner.id);
    const GC_Fight_Result_Rspd result = winner.result();
    EXPECT_EQ(result.isWin, 1);
    EXPECT_EQ(result.cup, 30);
    EXPECT_EQ(loser.result().fightId, 1);
    // The first restart tested the surrender, these test the payment: the server must still know
    // that it has paid, and return the same result.
    for (int i = 0; i < 2; ++i) {
        server.restart();
        EXPECT_EQ(winner.result().coin, result.coin);
        EXPECT_EQ(winner.data().cup, 30) << "cups must be paid only once";
    }
}

TEST(Fight, ASurrenderAfterThePlayersLineWaitsUntilTheLineWasShown) {
    RestartableServer server;
    Pair pair(*server);
    pair.turn();
    Fighter &loser = pair.mover(), &winner = pair.other();
    ASSERT_EQ(loser.playLine(loser.findLine()).errorCode, 0);
    ASSERT_EQ(loser.ask<GC_Fight_GiveUp_Rspd>(loser.roomRequest<CG_Fight_GiveUp_Rqst>()).errorCode, 0);
    // This poll brings the line, but not yet the end, because neither client has confirmed that it
    // has shown the line.
    winner.pollEvents();
    EXPECT_FALSE(winner.end);
    // The surrender is still waiting at this moment, so it has to be stored with the fight.
    server.restart();
    for (Fighter* one : {&loser, &winner}) one->confirmPlayback();
    winner.pollEvents();
    ASSERT_TRUE(winner.end);
    EXPECT_EQ(winner.end->winnerUserId, winner.id);
}

// Clients don't notice the restart: rounds, remaining times and bots go on.
TEST(Fight, FightsContinueAfterAServerRestart) {
    RestartableServer server;
    Pair pair(*server);
    for (int i = 0; i < 3; ++i) pair.turn();
    // 12 seconds of the turn are used up, so 45 - 12 = 33 remain. The same number after the
    // restart shows that the turn neither began again nor lost time.
    server->advanceTime(12);
    EXPECT_EQ(pair.mover().pollEvents().roundData.roundRemainTime, 33);
    const std::string before = pair.ann.boardText();
    server.restart();
    EXPECT_EQ(pair.mover().pollEvents().roundData.roundRemainTime, 33);
    EXPECT_EQ(pair.ann.boardText(), before);
    // A full turn after the restart, the fourth in all, shows that lines, confirmations and polls
    // still work together.
    pair.turn();
    EXPECT_EQ(pair.ben.batchCount, 4);

    Fighter cem(*server, "cem");
    cem.startFightWithBot();
    cem.pollEvents();
    // Restarts just as the fight with the bot begins. Three batches need at least one turn of the
    // bot, so the loop can't finish unless the bot goes on playing.
    server.restart();
    for (int second = 0; cem.batchCount < 3 && second < 200; ++second) {
        server->advanceTime(1);
        const int batchCount = cem.batchCount;
        if (cem.canDraw()) {
            EXPECT_EQ(cem.playLine(cem.findLine()).errorCode, 0);
        } else {
            cem.pollEvents();
        }
        if (cem.batchCount > batchCount) cem.confirmPlayback();
    }
    EXPECT_EQ(cem.batchCount, 3);
}

TEST(Fight, ALoginAfterAServerRestartPaysTheWin) {
    RestartableServer server;
    Pair pair(*server);
    pair.turn();
    Fighter &loser = pair.mover(), &winner = pair.other();
    loser.ask<GC_Fight_GiveUp_Rspd>(loser.roomRequest<CG_Fight_GiveUp_Rqst>());
    server.restart();
    // Reading the player's data isn't a return after the restart. Only the login below brings the
    // payment.
    EXPECT_EQ(winner.data().cup, 0) << "the win isn't paid before the player returns";
    // The winner may be either of the two, depending on who began, so the name of the account is
    // looked up.
    winner.logIn(&winner == &pair.ann ? "ann" : "ben");
    EXPECT_EQ(winner.data().cup, 30);
}

TEST(Fight, AWinnerWhoLeavesBeforeTheResultGetsTheRankChestByMail) {
    TestServer server;
    Pair pair(server);
    pair.turn();
    Fighter &loser = pair.mover(), &winner = pair.other();
    loser.ask<GC_Fight_GiveUp_Rspd>(loser.roomRequest<CG_Fight_GiveUp_Rqst>());
    // The winner logs in again without having asked for the result, so the window that would have
    // shown the chest never opened.
    winner.logIn(&winner == &pair.ann ? "ann" : "ben");
    int chests = 0;
    // Adds up the chest over all letters. A second letter with it, or a count above one, would
    // fail as well as a missing chest.
    for (const OneMail& letter : winner.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList)
        for (const OneItem& gift : letter.itemList) chests += gift.itemId == 10109 ? gift.count : 0;
    EXPECT_EQ(chests, 1) << "the chest of the new rank must come by mail";
}

TEST(Fight, AnEmojiReachesTheRivalOnce) {
    TestServer server;
    Pair pair(server);
    const auto sendEmoji = [&](int emoji) {
        CG_Fight_Chat_Rqst request = pair.ann.roomRequest<CG_Fight_Chat_Rqst>();
        request.emoji = emoji;
        return pair.ann.ask<GC_Fight_Chat_Rspd>(request).errorCode;
    };
    EXPECT_EQ(sendEmoji(2), 0);
    EXPECT_EQ(sendEmoji(3), refused) << "the next emoji must wait";
    server.advanceTime(1.5);  // the client waits three seconds, but the first request may arrive late
    // The wait is over, so this emoji is refused for its number. The refusal must not start a new
    // wait, since the next request comes at once and is accepted.
    EXPECT_EQ(sendEmoji(77), refused);
    EXPECT_EQ(sendEmoji(2), 0);
    const GC_Fight_Refresh_Rspd refresh = pair.ben.pollEvents();
    EXPECT_EQ(refresh.chatUserId, pair.ann.id);
    EXPECT_EQ(refresh.emoji, 2);
    EXPECT_EQ(pair.ben.pollEvents().chatUserId, "");
    EXPECT_EQ(pair.ann.pollEvents().chatUserId, "") << "players must not receive their own emojis";
}

TEST(Fight, InADraftEachPlayerChoosesTwoHeroesAndTheRivalGetsTheOthers) {
    TestServer server;
    Pair pair(server, EMatchType::ChooseHero);
    const ChooseHeroData draft = pair.ann.loadBoard().chooseHeroData;
    EXPECT_EQ(draft.isChoosing, 1);
    // The fields are put in the order of their colours, so colour 1 is at index 0.
    const ChooseHero slots[] = {draft.heroColour1, draft.heroColour2, draft.heroColour3, draft.heroColour4};
    const auto choose = [&](Fighter& client, int colour, int heroId) {
        CG_Fight_ChooseHero_Rqst request = client.roomRequest<CG_Fight_ChooseHero_Rqst>();
        request.colour = colour;
        request.heroId = heroId;
        return client.ask<GC_Fight_ChooseHero_Rspd>(request).errorCode;
    };
    // Both boards are loaded, which would start another fight, but here the first turn also waits
    // for the choices.
    EXPECT_EQ(pair.ann.pollEvents().roundData.roundState, ERoundState::RoundPrepare);
    for (int colour = 1; colour <= 4; ++colour) {
        const ChooseHero& slot = slots[colour - 1];
        // Each colour belongs to one player, who chooses for both: the hero not taken goes to the
        // rival. Which of the two it is depends on the draft, so it is read from the slot.
        Fighter &owner = slot.userId == pair.ann.id ? pair.ann : pair.ben,
                &other = &owner == &pair.ann ? pair.ben : pair.ann;
        // Tries the wrong player, then a hero that wasn't offered, then the second offer, then
        // another choice. Only the third may succeed, and the refusals before it must not use up
        // the choice.
        EXPECT_EQ(choose(other, colour, slot.heroId1), refused);
        EXPECT_EQ(choose(owner, colour, 20099), refused);
        EXPECT_EQ(choose(owner, colour, slot.heroId2), 0);
        EXPECT_EQ(choose(owner, colour, slot.heroId1), refused) << "a player can't choose twice for one colour";
    }
    EXPECT_EQ(pair.ann.pollEvents().roundData.roundState, ERoundState::RoundPrepare)
        << "the first turn must wait until both players see their heroes";
    // Loading the board again tells the server that this player sees the final teams. Ann's load
    // alone isn't enough; the turn starts after Ben's.
    const GC_Fight_Data_Rspd data = pair.ann.loadBoard();
    EXPECT_EQ(data.chooseHeroData.isChoosing, 0);
    pair.ben.loadBoard();
    EXPECT_EQ(pair.ann.pollEvents().roundData.roundState, ERoundState::Rounding);
    // The list of users needn't begin with the owner of the first colour, so the seat is looked
    // up. The owner chose the second hero, and the first one must be in the rival's team.
    const int firstOwner = slots[0].userId == data.userList[0].userId ? 0 : 1;
    EXPECT_EQ(data.userList[static_cast<size_t>(firstOwner)].heroList[0].heroId, slots[0].heroId2);
    EXPECT_EQ(data.userList[static_cast<size_t>(1 - firstOwner)].heroList[0].heroId, slots[0].heroId1);
}

TEST(Fight, TheTutorialsFirstFightNeedsNoRival) {
    TestServer server;
    Fighter ann(server, "ann");
    // Ann has no room and never searched, but a new player gets a full board of 50 cells for the
    // tutorial.
    EXPECT_EQ(ann.loadBoard().slotList.size(), 50u);
    CG_User_SetGuide_Rqst guide;
    guide.guideId = 10;
    guide.guideGroup = 1;
    const int runes = ann.data().runeData.spriteRed;
    ann.ask<GC_User_SetGuide_Rspd>(guide);
    // Sends the same step again. The runes must grow by 5 and not by 10.
    ann.ask<GC_User_SetGuide_Rspd>(CG_User_SetGuide_Rqst(guide));
    EXPECT_EQ(ann.data().runeData.spriteRed, runes + 5) << "the tutorial's reward must be given only once";
    const auto achievements = ann.ask<GC_Achievement_Data_Rspd>(CG_Achievement_Data_Rqst()).achievementList;
    const auto wins = std::ranges::find(achievements, 101, &AchievementItem::achievementId);
    ASSERT_NE(wins, achievements.end());
    EXPECT_EQ(wins->state, EAchievementState::Achieved) << "the tutorial's fight must count as a win";
    // The step has ended the tutorial's fight, so a request without a room no longer gets a board.
    EXPECT_NE(ann.loadBoard().errorCode, 0);
}

TEST(Fight, AnAdvertRestoresLostCupsOnce) {
    TestServer server;
    Pair pair(server);
    // New players lose no cups, so both get enough to have something to lose.
    for (Fighter* one : {&pair.ann, &pair.ben}) one->runDebugCommand("cup 500");
    pair.turn();
    Fighter& loser = pair.mover();
    loser.ask<GC_Fight_GiveUp_Rspd>(loser.roomRequest<CG_Fight_GiveUp_Rqst>());
    const GC_Fight_Result_Rspd result = loser.result();
    EXPECT_LT(result.cup, 0);
    ASSERT_EQ(result.cupRankProtect.cupRankProtectType, ECupRankProtectType::AdCupProtect);
    CG_Fight_Protect_Rqst protect;
    protect.cupRankProtectType = ECupRankProtectType::GemCupProtect;
    EXPECT_EQ(loser.ask<GC_Fight_Protect_Rspd>(protect).errorCode, refused) << "only an advert was offered";

    const auto watchAdvert = [&] {
        CG_Ad_Start_Rqst start;
        CG_Ad_End_Rqst end;
        start.adType = end.adType = EAdType::AdCupProtect;
        // The start of an advert returns an id, and the end must carry it. Cups are restored by
        // the finished advert, without a request of their own.
        end.adId = loser.ask<GC_Ad_Start_Rspd>(start).adId;
        loser.ask<GC_Ad_End_Rspd>(end);
    };
    const auto cupsInHistory = [&] {
        return loser.ask<GC_Fight_History_Rspd>(CG_Fight_History_Rqst()).historyList.at(0).cup;
    };
    // The result is negative here, so adding it gives what is left of the 500.
    EXPECT_EQ(loser.data().cup, 500 + result.cup);
    EXPECT_EQ(cupsInHistory(), result.cup);
    watchAdvert();
    EXPECT_EQ(loser.data().cup, 500);
    EXPECT_EQ(cupsInHistory(), 0) << "the history must not show a loss that was returned";
    // A second advert for the same loss must change nothing, or players could gain cups from a
    // defeat.
    watchAdvert();
    EXPECT_EQ(loser.data().cup, 500);
}

TEST(Fight, GemsRestoreLostCupsTwiceADay) {
    TestServer server;
    Fighter ann(server, "ann");
    ann.runDebugCommand("cup 500"), ann.runDebugCommand("gem 100");
    int paid = 0;
    bool isOffered = true;
    // Loses one fight after another until no protection is offered. The limit of 20 keeps the test
    // finite if the offers never stop.
    for (int fight = 0; isOffered && fight < 20; ++fight) {
        ann.startFightWithBot();
        ann.pollEvents();
        ann.pollEvents();
        ann.forceOutcome("lose");
        isOffered = ann.result().cupRankProtect.cupRankProtectType != ECupRankProtectType::None;
        // Tries both ways after each loss, because the test doesn't fix which one is offered. Only
        // gem payments that succeed are counted, and whichever way was offered must bring the cups
        // back to 500.
        CG_Ad_Start_Rqst start;
        CG_Ad_End_Rqst end;
        start.adType = end.adType = EAdType::AdCupProtect;
        end.adId = ann.ask<GC_Ad_Start_Rspd>(start).adId;
        ann.ask<GC_Ad_End_Rspd>(end);
        CG_Fight_Protect_Rqst protect;
        protect.cupRankProtectType = ECupRankProtectType::GemCupProtect;
        paid += ann.ask<GC_Fight_Protect_Rspd>(protect).errorCode == 0;
        if (isOffered) {
            EXPECT_EQ(ann.data().cup, 500);
        }
    }
    EXPECT_EQ(paid, 2);
    // The last loss had no offer, so its cups stay lost.
    EXPECT_LT(ann.data().cup, 500);
}

// Training is there to learn, and a player may have a high rank for the first time.
TEST(Fight, TheTrainingPartnerIsNoStronger) {
    TestServer server;
    Fighter ann(server, "ann");
    // Many cups give a high rank, which would let a rival chosen by rank be stronger than a player
    // who has just arrived there.
    ann.runDebugCommand("cup 2000");
    ann.startFightWithBot(EMatchType::Training);
    const GC_Fight_Data_Rspd fight = ann.loadBoard();
    ASSERT_EQ(fight.userList.size(), 2u);
    EXPECT_EQ(fight.userList[0].maxHp, fight.userList[1].maxHp);
}

// All fight types that a client can ask for, against a bot.
struct FightTypeCase {
    EMatchType type;
    // Only the hero trial needs a hero; 0 stands for none and also skips the preparations for it.
    int heroId = 0;
    // GoogleTest uses this to print a case. Failures then name the number of the fight type
    // instead of the bytes of the struct.
    friend void PrintTo(const FightTypeCase& one, std::ostream* out) { *out << static_cast<int>(one.type); }
};
class FightTypes : public testing::TestWithParam<FightTypeCase> {};

TEST_P(FightTypes, CanBePlayedToTheEnd) {
    TestServer server;
    Fighter ann(server, "ann");

    // Runs the command twice for the hero on trial and not at all for the other types.
    for (int level = 1; GetParam().heroId && level < 3; ++level)
        ann.runDebugCommand("hero " + std::to_string(GetParam().heroId));
    ann.startFightWithBot(GetParam().type, GetParam().heroId);
    ASSERT_FALSE(ann.room.empty());
    EXPECT_EQ(ann.searchResult.matchType, GetParam().type);
    EXPECT_EQ(ann.searchResult.selfHeroList.size(), 4u);
    // At most an hour of the server's time, one second per step. Ann draws whenever she can and
    // polls otherwise, so her side never waits for a turn to run out.
    for (int second = 0; !ann.end && second < 3600; ++second) {
        server.advanceTime(1);
        const int batchCount = ann.batchCount;
        if (ann.canDraw())
            ASSERT_EQ(ann.playLine(ann.findLine()).errorCode, 0);
        else
            ann.pollEvents();
        if (ann.batchCount > batchCount) ann.confirmPlayback();
    }
    ASSERT_TRUE(ann.end) << "round " << ann.round.roundId;
    const GC_Fight_Result_Rspd result = ann.result();
    EXPECT_EQ(result.errorCode, 0);
    // The result and the final event are made for different requests, so they must agree about the
    // winner.
    EXPECT_EQ(result.isWin, ann.end->winnerUserId == ann.id);
    // Ordinary fights are left out, as a win in them brings cups. In all other types neither a win
    // nor a defeat may change them.
    if (GetParam().type != EMatchType::Fight) {
        EXPECT_EQ(result.cup, 0);
    }
    EXPECT_EQ(result.fightUserInfo.heroTrialId, GetParam().heroId);
    // In a trial the level is 1 after a win and 0 after a defeat, since this is the player's first
    // one. Elsewhere it stays 0.
    EXPECT_EQ(result.fightUserInfo.heroTrialLv, GetParam().heroId ? result.isWin : 0);
}

INSTANTIATE_TEST_SUITE_P(All, FightTypes,
                         testing::Values(FightTypeCase{EMatchType::Fight}, FightTypeCase{EMatchType::Training},
                                         FightTypeCase{EMatchType::Challenge}, FightTypeCase{EMatchType::Mirror},
                                         FightTypeCase{EMatchType::MysteryHero}, FightTypeCase{EMatchType::ChooseHero},
                                         FightTypeCase{EMatchType::ExtraTime},
                                         FightTypeCase{EMatchType::HeroTrial, 20002},
                                         FightTypeCase{EMatchType::FreeBattle},
                                         FightTypeCase{EMatchType::GuildTeamBattle},
                                         FightTypeCase{EMatchType::Activity1}));

TEST(Fight, RandomTeamsShareNoHero) {
    TestServer server;
    for (int i = 0; i < 10; ++i) {
        // A new account each time, because a search by the same player would return to the fight
        // that still runs. Teams are drawn at random, so one fight could pass by luck.
        Fighter ann(server, "ann" + std::to_string(i));
        ann.startFightWithBot(EMatchType::MysteryHero);
        const std::vector<OneHero>&own = ann.searchResult.selfHeroList, &rivals = ann.searchResult.matchUserHeroList;
        ASSERT_EQ(own.size(), 4u);
        ASSERT_EQ(rivals.size(), 4u);
        for (const OneHero& hero : own) EXPECT_EQ(std::ranges::count(rivals, hero.heroId, &OneHero::heroId), 0);
    }
}
