// Matches and fights over the wire, with what players do wrong or unluckily.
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
#include "common/messages/social.h"
#include "common/messages/tasks.h"
#include "common/round/round_events.h"
#include "server/answer.h"
#include "server/match/room.h"
#include "tests/server/band.h"
#include "tests/server/fighter.h"

namespace {

constexpr int refused = static_cast<int>(EFightError::No), reload = static_cast<int>(EFightError::Reload),
              nobodyCame = static_cast<int>(EFightError::NobodyCame);

// Two players who found each other, the one whose turn it is first.
struct Pair {
    explicit Pair(TestServer& server, EMatchType type = EMatchType::Fight) : server(server) {
        for (Fighter* one : {&ann, &ben}) one->match(type);
        EXPECT_FALSE(ann.findsRival() && ben.room == ann.room);
        EXPECT_TRUE(ben.findsRival() && ann.findsRival());
        for (Fighter* one : {&ann, &ben}) one->load();
        for (Fighter* one : {&ann, &ben}) one->poll();
    }
    Fighter& mover() { return ann.isMover() ? ann : ben; }
    Fighter& other() { return ann.isMover() ? ben : ann; }
    // One whole turn, as two good clients play it.
    void turn() {
        Fighter &mover = this->mover(), &other = this->other();
        ASSERT_EQ(mover.draw(mover.anyLine()).errorCode, 0);
        other.poll();
        for (Fighter* one : {&ann, &ben}) one->played();
        for (Fighter* one : {&ann, &ben}) one->poll();
    }
    TestServer& server;
    Fighter ann{server, "ann"}, ben{server, "ben"};
};

}  // namespace

TEST(Match, TwoWhoWaitMeetAndEachSeesHisOwnHalf) {
    TestServer server;
    Caller(server, "ben").debug("band 0");
    Pair pair(server);
    EXPECT_EQ(pair.ann.room, pair.ben.room);
    EXPECT_EQ(pair.ann.found.matchUserId, pair.ben.id);
    EXPECT_EQ(pair.ben.found.matchUserId, pair.ann.id);
    EXPECT_EQ(pair.ann.found.matchUserHeroList.size(), 4u);
    EXPECT_EQ(pair.ann.found.matchUserGuildName, "Four Kettles");
    const GC_Fight_Data_Rspd ann = pair.ann.load(), ben = pair.ben.load();
    ASSERT_EQ(ann.slotList.size(), 50u);
    std::map<std::string, int> seenByBen;
    for (const FightSlot& slot : ben.slotList) seenByBen[slot.xy] = slot.colour;
    for (const FightSlot& slot : ann.slotList) {
        const BoardCell turned = BoardCell::Parse(slot.xy)->mirrored();
        EXPECT_EQ(seenByBen[std::to_string(turned.x) + "_" + std::to_string(turned.y)], slot.colour) << slot.xy;
    }
}

TEST(Match, ABotComesToWhoWaitsAlone) {
    TestServer server;
    Fighter ann(server, "ann");
    ann.match();
    EXPECT_FALSE(ann.findsRival());
    server.pass(3);
    EXPECT_FALSE(ann.findsRival());
    server.pass(3);
    ASSERT_TRUE(ann.findsRival());
    EXPECT_FALSE(ann.found.matchUserNickName.empty());
    EXPECT_EQ(ann.found.matchUserHeroList.size(), 4u);
}

TEST(Match, WhoHasGoneOrCancelledIsntMet) {
    TestServer server;
    Fighter ann(server, "ann"), ben(server, "ben"), cem(server, "cem");
    ann.match();
    ben.match();
    CG_Match_Cancel_Rqst cancel;
    cancel.matchKey = ben.matchKey;
    ben.ask<GC_Match_Cancel_Rspd>(cancel);
    server.pass(30);
    cem.match();
    EXPECT_FALSE(cem.findsRival()) << cem.found.matchUserId;
    ben.findsRival();
    EXPECT_TRUE(ben.found.matchResult == 1 && ben.found.matchUserId.empty()) << "his search has ended";
}

// Whoever calls off in the moment of success takes neither the other one's search along, nor his time, nor his cups.
TEST(Match, WhoCallsOffBeforeHeSawTheBoardFightsNobody) {
    TestServer server;
    Fighter ann(server, "ann"), ben(server, "ben"), cem(server, "cem");
    const auto callOff = [&] {
        CG_Match_Cancel_Rqst cancel;
        cancel.matchKey = ben.matchKey;
        ben.ask<GC_Match_Cancel_Rspd>(cancel);
    };
    ann.match();
    ben.match();
    ann.findsRival();
    ASSERT_TRUE(ben.findsRival());
    callOff();
    EXPECT_FALSE(ann.findsRival()) << "she hasn't heard of him";
    cem.match();
    cem.findsRival();
    ASSERT_TRUE(ann.findsRival() && cem.findsRival()) << "her search goes on";
    EXPECT_EQ(ann.found.matchUserId, cem.id);
    ann.load();
    ann.poll();
    cem.ask<GC_Match_Cancel_Rspd>(CG_Match_Cancel_Rqst());
    EXPECT_EQ(ann.poll().errorCode, nobodyCame) << "she stands on her board";
    EXPECT_EQ(ann.load().errorCode, nobodyCame);
    ann.match();
    EXPECT_FALSE(ann.findsRival());
}

TEST(Match, WhoHasSeenTheBoardCantCallItOff) {
    TestServer server;
    Fighter ann(server, "ann");
    ann.meetBot();
    ann.poll();
    server.pass(60);  // a turn goes by, and she doesn't ask for it
    CG_Match_Cancel_Rqst cancel;
    cancel.matchKey = ann.matchKey;
    ann.ask<GC_Match_Cancel_Rspd>(cancel);
    EXPECT_EQ(ann.load().errorCode, 0);
}

// A client of his own making fetches boards and never asks for news.
TEST(Match, WhoLooksAtTheBoardAgainCantCallItOff) {
    TestServer server;
    Fighter ann(server, "ann");
    ann.match();
    for (int i = 0; i < 20 && !ann.findsRival(); ++i) server.pass(1);
    for (int looks = 0; looks < 2; ++looks) ann.load();
    ann.ask<GC_Match_Cancel_Rspd>(CG_Match_Cancel_Rqst());
    EXPECT_EQ(ann.load().errorCode, 0);
}

TEST(Match, ASearchLeadsBackToTheFightThatStillRuns) {
    TestServer server;
    Pair pair(server);
    pair.turn();
    const std::string room = pair.ann.room;
    const int batch = pair.ann.round.roundEventId;
    pair.ann.match(EMatchType::GuildTeamBattle);
    ASSERT_TRUE(pair.ann.findsRival());
    EXPECT_EQ(pair.ann.room, room);
    EXPECT_EQ(pair.ann.found.matchType, EMatchType::Fight);
    EXPECT_EQ(pair.ann.load().roundData.roundEventId, batch);
    pair.turn();
    EXPECT_FALSE(pair.ben.end);
}

// Somebody hears of his rival, or even fetches the board, and is never heard again.
TEST(Match, NobodySitsBeforeAnEmptySeat) {
    for (const bool loads : {false, true}) {
        TestServer server;
        Fighter ann(server, "ann"), ben(server, "ben");
        for (Fighter* one : {&ann, &ben}) one->debug("cup 500"), one->match();
        ann.findsRival();
        ASSERT_TRUE(ben.findsRival() && ann.findsRival());
        ann.load();
        if (loads) ben.load();
        int seconds = 0;
        for (; ann.poll().errorCode == 0 && seconds < 60; ++seconds) server.pass(1);
        EXPECT_TRUE(seconds > 8 && seconds < 13) << seconds;
        EXPECT_EQ(ben.load().errorCode, nobodyCame) << "he comes too late";
        server.pass(300);
        ann.logIn("ann");
        ben.logIn("ben");
        EXPECT_EQ(ann.data().cup + ben.data().cup, 1000);
    }
}

TEST(Match, ATeamHasOneHeroOfEachColourWhateverIsAskedFor) {
    TestServer server;
    Fighter ann(server, "ann");
    CG_Match_Register_Rqst request;
    request.matchType = EMatchType::GuildTeamBattle;
    const GC_Match_Register_Rspd refusal = ann.ask<GC_Match_Register_Rspd>(request);
    EXPECT_EQ(refusal.errorCode, refused) << "there is none";
    EXPECT_FALSE(refusal.message.empty());
    ann.debug("enter 12");
    for (int i = 0; i < 100; ++i) request.params2 += "20003_20007_40001_-5_x_";
    ann.matchKey = ann.ask<GC_Match_Register_Rspd>(request).matchKey;
    server.pass(5);
    ASSERT_TRUE(ann.findsRival());
    EXPECT_EQ(ann.found.selfHeroList.size(), 4u);
}

namespace {
// As a feature would add it: 9 is no kind of the game's.
constexpr EMatchType ownKind = static_cast<EMatchType>(9);
std::vector<server::FightOutcome> endedOwn, paidOwn;
std::string mayFightOwn(server::Context& context, server::Entry& entry) {
    if (entry.spot < 1 || entry.spot > 100) return "There is no such match";
    entry.stage = entry.spot;
    return "";
}
void prepareOwn(server::Context&, server::Room& room) {
    room.rounds = 3;
    room.seats[1].fighter.baseHp = 7000 + room.seats[0].entry.stage;
}
void endOwn(server::Context&, server::Player&, const server::FightOutcome& fight) {
    endedOwn.push_back(fight);
}
void payOwn(server::Context&, server::Player&, server::FightOutcome& fight) {
    paidOwn.push_back(fight);
    fight.result.winHp = 77;
}
const server::FightKind<ownKind> own{
    {.mayEnter = &mayFightOwn, .prepare = &prepareOwn, .ended = &endOwn, .pay = &payOwn}};
}  // namespace

TEST(Match, AKindOfFightDecidesWhoEntersWithWhatAndWhatItBrings) {
    endedOwn.clear(), paidOwn.clear();
    TestServer server;
    Fighter ann(server, "ann");
    CG_Match_Register_Rqst request;
    request.matchType = ownKind;
    EXPECT_EQ(ann.ask<GC_Match_Register_Rspd>(request).errorCode, refused);
    request.params1 = 5;
    ann.matchKey = ann.ask<GC_Match_Register_Rspd>(request).matchKey;
    ann.findsRival();
    server.pass(6);
    ASSERT_TRUE(ann.findsRival());
    const GC_Fight_Data_Rspd data = ann.load();
    EXPECT_EQ(data.userList[1].maxHp, 7005);

    std::vector<int> lines;
    for (int second = 0; !ann.end && second < 600; ++second) {
        server.pass(1);
        const int batches = ann.batches;
        if (ann.mayDraw()) {
            ASSERT_EQ(ann.draw(ann.anyLine()).errorCode, 0);
            lines.push_back(3);
        } else {
            ann.poll();
        }
        if (ann.batches > batches) ann.played();
    }
    ASSERT_EQ(endedOwn.size(), 1U) << "with the last blow";
    EXPECT_TRUE(paidOwn.empty()) << "when he has seen it";
    const server::FightOutcome& fight = endedOwn[0];
    EXPECT_EQ(fight.tally.rounds, 3);
    EXPECT_EQ(fight.tally.lines, lines);
    EXPECT_EQ(std::accumulate(fight.tally.called.begin(), fight.tally.called.end(), 0), static_cast<int>(lines.size()));
    EXPECT_EQ(fight.spot, 5);
    EXPECT_EQ(fight.rival.nickName, ann.found.matchUserNickName);
    EXPECT_EQ(fight.rival.heroes.size(), 4U);
    EXPECT_EQ(ann.result().winHp, 77);
    EXPECT_EQ(ann.result().winHp, 77);
    EXPECT_EQ(paidOwn.size(), 1U);
}

// Nobody can invite over the wire yet, so the handlers are called as the server does it.
TEST(Match, FriendsMeetWithOneKey) {
    server::World world(TestServer::options());
    ASSERT_TRUE(server::openWorld(world));
    std::string ids[2], key;
    for (std::string& id : ids) {
        server::Context context(world);
        id = context.players.create("");
        context.book<server::Player>(id).id = id;
        context.save();
    }
    {
        server::Context context(world);
        key = server::inviteToFight(context, ids[0], ids[1]);
    }
    const auto ask = [&](const std::string& id, const HttpMsgRqstBase& request) {
        server::Context context(world);
        context.enter(id);
        server::HandlerEntry::find(request.GetCMD())->run(context, request);
        return std::move(context.replies.back());
    };
    CG_Match_Result_Rqst search;
    search.matchKey = key;
    std::string room;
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

TEST(Fight, TurnsChangeAndBothHearTheSame) {
    TestServer server;
    Pair pair(server);
    for (int turn = 0; turn < 6; ++turn) {
        ASSERT_TRUE(pair.mover().mayDraw()) << turn;
        const std::string mover = pair.mover().id;
        pair.turn();
        EXPECT_NE(pair.mover().id, mover);
        EXPECT_EQ(pair.ann.round.roundEventId, turn + 1);
        EXPECT_EQ(pair.ann.batches, turn + 1);
        EXPECT_EQ(pair.ben.batches, turn + 1);
    }
}

TEST(Fight, ForbiddenLinesChangeNothing) {
    TestServer server;
    Pair pair(server);
    Fighter &mover = pair.mover(), &other = pair.other();
    const std::string line = mover.anyLine();
    const std::string before = Codec::EncodeReply(mover.load());
    const auto unchanged = [&] {
        mover.load();
        return mover.round.roundEventId == 0;
    };
    EXPECT_EQ(other.draw(other.anyLine()).errorCode, refused) << "out of turn";
    const char* const noLines[] = {"", "0_0", "0_0,1_0", "0_0,0_0,0_0", "0_0,2_0,4_0", "0_9,1_9,2_9", "7_7,8_8,9_9",
                                   "x"};
    for (const char* no : noLines) EXPECT_EQ(mover.draw(no).errorCode, reload) << no;
    EXPECT_TRUE(unchanged());

    Fighter stranger(server, "stranger");
    stranger.room = mover.room;
    stranger.round = mover.round;
    EXPECT_EQ(stranger.draw(line).errorCode, refused);
    for (const FightUser& seen : stranger.load().userList) EXPECT_NE(seen.userId, mover.id) << "another's board";
    stranger.round = mover.round;
    EXPECT_EQ(stranger.poll().roundEventList.back().eventType, ERoundEventType::GameOver);
    EXPECT_EQ(stranger.ask<GC_Fight_GiveUp_Rspd>(stranger.about<CG_Fight_GiveUp_Rqst>()).errorCode, refused);
    EXPECT_TRUE(unchanged());

    ASSERT_EQ(mover.draw(line).errorCode, 0);
    mover.round.roundId = 1;
    EXPECT_EQ(mover.draw(line).errorCode, refused) << "twice in one turn";
    mover.round.roundId = 2;
    EXPECT_EQ(mover.draw(line).errorCode, refused) << "for the rival";
}

TEST(Fight, ALostAnswerComesAgainWhole) {
    TestServer server;
    Pair pair(server);
    CG_Fight_RoundMove_Rqst request = pair.mover().about<CG_Fight_RoundMove_Rqst>();
    request.moveList = pair.mover().anyLine();
    request.roundId = 1;
    const std::string content = Codec::EncodeRequest(request);
    pair.mover().post(request.GetCMD(), content);
    const size_t events = pair.mover().last<GC_Fight_RoundMove_Rspd>()->roundEventList.size();
    pair.mover().post(request.GetCMD(), content);
    const auto* again = pair.mover().last<GC_Fight_RoundMove_Rspd>();
    EXPECT_EQ(again->errorCode, 0);
    EXPECT_EQ(again->roundEventList.size(), events);
    EXPECT_EQ(again->roundData.roundEventId, 1);
}

TEST(Fight, TheTurnBeginsWhenBothHavePlayedOrAfterAWhile) {
    TestServer server;
    Pair pair(server);
    Fighter &first = pair.mover(), &second = pair.other();
    ASSERT_EQ(first.draw(first.anyLine()).errorCode, 0);
    second.poll();
    second.played();
    EXPECT_EQ(second.poll().roundData.roundState, ERoundState::RoundPrepare) << "his rival still watches";
    server.pass(5);
    EXPECT_EQ(second.poll().roundData.roundState, ERoundState::RoundPrepare);
    first.played();
    EXPECT_EQ(second.poll().roundData.roundState, ERoundState::Rounding);
    EXPECT_EQ(second.round.roundRemainTime, 45) << "nothing of his time was lost";
    server.pass(20);
    EXPECT_EQ(second.poll().roundData.roundRemainTime, 25);

    // Whoever never says that he has played holds nobody up.
    ASSERT_EQ(second.draw(second.anyLine()).errorCode, 0);
    first.poll();
    first.played();
    for (int i = 0; i < 12; ++i) server.pass(5), first.poll();
    EXPECT_TRUE(first.round.roundState == ERoundState::Rounding || first.round.roundId > 3);
}

TEST(Fight, WhoHasGoneIsAnnouncedAndHasLessTime) {
    TestServer server;
    Pair pair(server);
    Fighter &gone = pair.mover(), &waiting = pair.other();
    const auto wait = [&](int seconds) {
        for (int i = 0; i < seconds; ++i) server.pass(1), waiting.poll();
    };
    wait(13);
    EXPECT_FALSE(waiting.missesRival);
    wait(4);
    EXPECT_TRUE(waiting.missesRival);
    EXPECT_LE(waiting.round.roundRemainTime, 10);
    gone.poll();
    wait(1);
    EXPECT_FALSE(waiting.missesRival) << "he is back";
    EXPECT_GT(waiting.round.roundRemainTime, 20) << "and has his time";
    EXPECT_EQ(waiting.batches, 0);
    wait(30);
    EXPECT_EQ(waiting.batches, 1);
    EXPECT_TRUE(waiting.isMover());
}

TEST(Fight, LateLinesAreTooLate) {
    TestServer server;
    Pair pair(server);
    Fighter& late = pair.mover();
    const std::string line = late.anyLine();
    server.pass(50);
    EXPECT_EQ(late.draw(line).errorCode, refused);
    EXPECT_EQ(late.poll().roundEventList.size() > 0, true) << "he hears that his turn is over";
    EXPECT_FALSE(late.isMover());
}

TEST(Fight, WhoComesBackFindsItAsItStands) {
    TestServer server;
    Pair pair(server);
    pair.turn();
    pair.turn();
    const std::string room = pair.ann.room;
    Fighter back(server, "ann");  // another start of her game
    back.room = room;
    EXPECT_EQ(back.ask<GC_Fight_Query_Rspd>(back.about<CG_Fight_Query_Rqst>()).isFighting, 1);
    EXPECT_EQ(back.load().roundData.roundEventId, 2);
    EXPECT_EQ(back.poll().roundEventList.size(), 0u);
    if (back.isMover()) {
        EXPECT_EQ(back.draw(back.anyLine()).errorCode, 0);
    }
}

TEST(Fight, EndsByItselfWhenBothHaveLeft) {
    TestServer server;
    Pair pair(server);
    server.pass(10 * 60);
    const auto mayGoBack = [&] {
        pair.ann.ask<GC_Fight_Query_Rspd>(pair.ann.about<CG_Fight_Query_Rqst>());
        return pair.ann.last<GC_Fight_Query_Rspd>()->isFighting;
    };
    EXPECT_EQ(mayGoBack(), 1) << "she hasn't seen how it ended";
    // A board that was loaded after the end says so with the next question.
    pair.ann.load();
    ASSERT_EQ(pair.ann.poll().roundEventList.size(), 1u);
    EXPECT_TRUE(pair.ann.end);
    EXPECT_EQ(pair.ann.poll().roundEventList.size(), 0u) << "once";
    pair.ann.ask<GC_Fight_Result_Rspd>(pair.ann.about<CG_Fight_Result_Rqst>());
    EXPECT_EQ(mayGoBack(), 0);
}

TEST(Fight, RewardsComeOnce) {
    TestServer server;
    Pair pair(server);
    pair.turn();  // giving up is possible from round 2 on
    Fighter &loser = pair.mover(), &winner = pair.other();
    winner.debug("runes 200");
    const GC_User_Data_Rspd before = winner.data();
    ASSERT_EQ(loser.ask<GC_Fight_GiveUp_Rspd>(loser.about<CG_Fight_GiveUp_Rqst>()).errorCode, 0);
    winner.poll();
    ASSERT_TRUE(winner.end);
    EXPECT_EQ(winner.end->winnerUserId, winner.id);
    EXPECT_EQ(winner.end->targetGiveUp, EForfeit::GaveUp);

    const GC_Fight_Result_Rspd result = winner.result();
    EXPECT_EQ(result.isWin, 1);
    EXPECT_EQ(result.cup, 30);
    EXPECT_EQ(result.coin, 20) << "twice 10 for a beginner";
    EXPECT_EQ(result.coinDetail, "1_20") << "and nothing from a subscription that he doesn't have";
    EXPECT_EQ(result.spriteCountLimit, 1) << "his pouch is full";
    EXPECT_EQ(result.spriteGreen + result.spriteRed + result.spriteBlue + result.spriteYellow, 0);
    EXPECT_NE(result.chestId, 0);
    EXPECT_EQ(winner.answers.back()->GetCMD(), GC_Fight_Result_Rspd::wCmd)
        << "the window shows what the pushes changed";
    const int inChest = winner.goldInChests();
    EXPECT_EQ(winner.result().fightId, result.fightId);
    const GC_User_Data_Rspd after = winner.data();
    EXPECT_EQ(after.cup, before.cup + 30);
    EXPECT_EQ(after.rank, 2);
    EXPECT_EQ(after.coin, before.coin + 20 + 50 + inChest) << "and 50 for the new rank";
    EXPECT_EQ(after.fightRewardCount, 1);
    EXPECT_EQ(winner.ask<GC_Chest_Info_Rspd>(CG_Chest_Info_Rqst()).chestList[1].chestId, result.chestId);

    EXPECT_EQ(loser.result().isWin, 0);
    EXPECT_EQ(loser.result().cup, 0) << "beginners lose none";
}

TEST(Fight, TalentsBringMoreGoldAndTellOfIt) {
    TestServer server;
    Pair pair(server);
    pair.turn();
    CG_Talent_LevelUp_Rqst sharpEye;
    sharpEye.talentId = 60031;
    ASSERT_EQ(pair.other().ask<GC_Talent_LevelUp_Rspd>(sharpEye).errorCode, 0);
    pair.mover().ask<GC_Fight_GiveUp_Rspd>(pair.mover().about<CG_Fight_GiveUp_Rqst>());
    const GC_Fight_Result_Rspd result = pair.other().result();
    EXPECT_EQ(result.coin, 21) << "2% of 20, and at least one";
    EXPECT_EQ(result.coinDetail, "1_20,4_1");
}

TEST(Fight, SubscribersGetMoreAndSeeHowMuch) {
    TestServer server;
    Pair pair(server);
    pair.turn();
    Fighter& winner = pair.other();
    winner.debug("favours 30010");
    pair.mover().ask<GC_Fight_GiveUp_Rspd>(pair.mover().about<CG_Fight_GiveUp_Rqst>());
    const GC_Fight_Result_Rspd result = winner.result();
    EXPECT_EQ(result.coin, 24) << "twice 10, and 20% on top";
    EXPECT_EQ(result.coinDetail, "1_10,2_14");
    const MonthCardStatus card = winner.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()).monthCardStatus;
    EXPECT_EQ(card.fightWinCount, 1);
    ASSERT_EQ(card.rewardList.size(), 2u);
    EXPECT_EQ(card.rewardList[0].count, 14);
}

TEST(Fight, WhoNeverAsksIsCountedAllTheSame) {
    TestServer server;
    Pair pair(server);
    pair.turn();
    Fighter &loser = pair.mover(), &winner = pair.other();
    loser.ask<GC_Fight_GiveUp_Rspd>(loser.about<CG_Fight_GiveUp_Rqst>());
    server.pass(300);
    EXPECT_EQ(winner.data().cup, 30);
    EXPECT_EQ(winner.result().cup, 30);
    EXPECT_EQ(winner.data().cup, 30);
}

// A feature that fails for one player when his fight is counted.
static std::string stumblerInAFight;
static void stumbleInAFight(server::Context&, const server::FightEnd& end) {
    if (end.player.id != stumblerInAFight) return;
    stumblerInAFight.clear();
    throw std::runtime_error("a trial");
}
static const server::AtFightEnd stumblingFights{&stumbleInAFight};

TEST(Fight, IsCountedThoughAnotherCantBe) {
    TestServer server;
    Fighter ann(server, "ann"), ben(server, "ben");
    for (Fighter* one : {&ann, &ben}) {
        one->meetBot();
        one->poll();
    }
    CG_Fight_GmCmd_Rqst win;
    win.cmd = "win";
    server.pass(20);  // his turn has begun
    for (Fighter* one : {&ann, &ben}) one->poll();
    ben.post(win.GetCMD(), Codec::EncodeRequest(win));
    stumblerInAFight = ben.id;
    server.pass(5 * 3600);  // the bot has beaten Ann, and Ben's win is due
    ann.data();
    EXPECT_EQ(stumblerInAFight, "") << "his win was due";
    EXPECT_GT(ann.result().fightId, 0);
    EXPECT_GT(ben.result().fightId, 0);
}

// One has played the last blow and asks what he won; the other hears of the end from the next server.
TEST(Fight, WhatWasWonOutlivesTheServer) {
    KeptServer server;
    Pair pair(*server);
    pair.turn();
    Fighter &loser = pair.mover(), &winner = pair.other();
    loser.ask<GC_Fight_GiveUp_Rspd>(loser.about<CG_Fight_GiveUp_Rqst>());
    server.restart();
    winner.poll();
    ASSERT_TRUE(winner.end);
    EXPECT_EQ(winner.end->winnerUserId, winner.id);
    const GC_Fight_Result_Rspd result = winner.result();
    EXPECT_EQ(result.isWin, 1);
    EXPECT_EQ(result.cup, 30);
    EXPECT_EQ(loser.result().fightId, 1);
    for (int i = 0; i < 2; ++i) {
        server.restart();
        EXPECT_EQ(winner.result().coin, result.coin);
        EXPECT_EQ(winner.data().cup, 30) << "once";
    }
}

// Also those whose clients noticed nothing: rounds, clocks and the rival's bot go on.
TEST(Fight, GoesOnWhenTheServerStartsAnew) {
    KeptServer server;
    Pair pair(*server);
    for (int i = 0; i < 3; ++i) pair.turn();
    server->pass(12);
    EXPECT_EQ(pair.mover().poll().roundData.roundRemainTime, 33);
    const std::string before = pair.ann.board();
    server.restart();
    EXPECT_EQ(pair.mover().poll().roundData.roundRemainTime, 33);
    EXPECT_EQ(pair.ann.board(), before);
    pair.turn();
    EXPECT_EQ(pair.ben.batches, 4);

    Fighter cem(*server, "cem");
    cem.meetBot();
    cem.poll();
    server.restart();
    for (int second = 0; cem.batches < 3 && second < 200; ++second) {
        server->pass(1);
        const int batches = cem.batches;
        if (cem.mayDraw()) {
            EXPECT_EQ(cem.draw(cem.anyLine()).errorCode, 0);
        } else {
            cem.poll();
        }
        if (cem.batches > batches) cem.played();
    }
    EXPECT_EQ(cem.batches, 3);
}

TEST(Fight, WhoComesBackToAnotherServerHasWhatHeWon) {
    KeptServer server;
    Pair pair(*server);
    pair.turn();
    Fighter &loser = pair.mover(), &winner = pair.other();
    loser.ask<GC_Fight_GiveUp_Rspd>(loser.about<CG_Fight_GiveUp_Rqst>());
    server.restart();
    EXPECT_EQ(winner.data().cup, 0) << "nobody has seen it yet";
    winner.logIn(&winner == &pair.ann ? "ann" : "ben");
    EXPECT_EQ(winner.data().cup, 30);
}

TEST(Fight, WhoLeavesBeforeTheResultFindsTheChestOfHisNewRank) {
    TestServer server;
    Pair pair(server);
    pair.turn();
    Fighter &loser = pair.mover(), &winner = pair.other();
    loser.ask<GC_Fight_GiveUp_Rspd>(loser.about<CG_Fight_GiveUp_Rqst>());
    winner.logIn(&winner == &pair.ann ? "ann" : "ben");
    int chests = 0;
    for (const OneMail& letter : winner.ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList)
        for (const OneItem& gift : letter.itemList) chests += gift.itemId == 10109 ? gift.count : 0;
    EXPECT_EQ(chests, 1) << "of his new rank";
}

TEST(Fight, ChatReachesTheOtherOnce) {
    TestServer server;
    Pair pair(server);
    const auto say = [&](int emoji) {
        CG_Fight_Chat_Rqst request = pair.ann.about<CG_Fight_Chat_Rqst>();
        request.emoji = emoji;
        return pair.ann.ask<GC_Fight_Chat_Rspd>(request).errorCode;
    };
    EXPECT_EQ(say(2), 0);
    EXPECT_EQ(say(3), refused) << "too soon";
    server.pass(4);
    EXPECT_EQ(say(77), refused);
    const GC_Fight_Refresh_Rspd heard = pair.ben.poll();
    EXPECT_EQ(heard.chatUserId, pair.ann.id);
    EXPECT_EQ(heard.emoji, 2);
    EXPECT_EQ(pair.ben.poll().chatUserId, "");
    EXPECT_EQ(pair.ann.poll().chatUserId, "") << "her own";
}

TEST(Fight, EachChoosesForTwoColoursAndTheOtherGetsTheRest) {
    TestServer server;
    Pair pair(server, EMatchType::ChooseHero);
    const ChooseHeroData draft = pair.ann.load().chooseHeroData;
    EXPECT_EQ(draft.isChoosing, 1);
    const ChooseHero slots[] = {draft.heroColour1, draft.heroColour2, draft.heroColour3, draft.heroColour4};
    const auto choose = [&](Fighter& who, int colour, int heroId) {
        CG_Fight_ChooseHero_Rqst request = who.about<CG_Fight_ChooseHero_Rqst>();
        request.colour = colour;
        request.heroId = heroId;
        return who.ask<GC_Fight_ChooseHero_Rspd>(request).errorCode;
    };
    EXPECT_EQ(pair.ann.poll().roundData.roundState, ERoundState::RoundPrepare);
    for (int colour = 1; colour <= 4; ++colour) {
        const ChooseHero& slot = slots[colour - 1];
        Fighter &mine = slot.userId == pair.ann.id ? pair.ann : pair.ben,
                &other = &mine == &pair.ann ? pair.ben : pair.ann;
        EXPECT_EQ(choose(other, colour, slot.heroId1), refused);
        EXPECT_EQ(choose(mine, colour, 20099), refused);
        EXPECT_EQ(choose(mine, colour, slot.heroId2), 0);
        EXPECT_EQ(choose(mine, colour, slot.heroId1), refused) << "twice";
    }
    EXPECT_EQ(pair.ann.poll().roundData.roundState, ERoundState::Rounding);
    const GC_Fight_Data_Rspd data = pair.ann.load();
    EXPECT_EQ(data.chooseHeroData.isChoosing, 0);
    const int firstOwner = slots[0].userId == data.userList[0].userId ? 0 : 1;
    EXPECT_EQ(data.userList[static_cast<size_t>(firstOwner)].heroList[0].heroId, slots[0].heroId2);
    EXPECT_EQ(data.userList[static_cast<size_t>(1 - firstOwner)].heroList[0].heroId, slots[0].heroId1);
}

TEST(Fight, TheOpeningNeedsNoRival) {
    TestServer server;
    Fighter ann(server, "ann");
    EXPECT_EQ(ann.load().slotList.size(), 50u);
    CG_User_SetGuide_Rqst guide;
    guide.guideId = 10;
    guide.guideGroup = 1;
    const int runes = ann.data().runeData.spriteRed;
    ann.ask<GC_User_SetGuide_Rspd>(guide);
    ann.ask<GC_User_SetGuide_Rspd>(CG_User_SetGuide_Rqst(guide));
    EXPECT_EQ(ann.data().runeData.spriteRed, runes + 5) << "once";
    const auto deeds = ann.ask<GC_Achievement_Data_Rspd>(CG_Achievement_Data_Rqst()).achievementList;
    const auto wins = std::ranges::find(deeds, 101, &AchievementItem::achievementId);
    ASSERT_NE(wins, deeds.end());
    EXPECT_EQ(wins->state, EAchievementState::Achieved) << "it was his first fight, and he has won it";
    EXPECT_NE(ann.load().errorCode, 0);
}

TEST(Fight, LostCupsComeBackForGemsOnce) {
    TestServer server;
    Pair pair(server);
    for (Fighter* one : {&pair.ann, &pair.ben}) one->debug("cup 500");
    pair.turn();
    Fighter& loser = pair.mover();
    loser.ask<GC_Fight_GiveUp_Rspd>(loser.about<CG_Fight_GiveUp_Rqst>());
    const GC_Fight_Result_Rspd result = loser.result();
    EXPECT_LT(result.cup, 0);
    ASSERT_EQ(result.cupRankProtect.cupRankProtectType, ECupRankProtectType::AdCupProtect);
    CG_Fight_Protect_Rqst protect;
    protect.cupRankProtectType = ECupRankProtectType::GemCupProtect;
    EXPECT_EQ(loser.ask<GC_Fight_Protect_Rspd>(protect).errorCode, refused) << "that wasn't offered";

    const auto watch = [&] {
        CG_Ad_Start_Rqst start;
        CG_Ad_End_Rqst end;
        start.adType = end.adType = EAdType::AdCupProtect;
        end.adId = loser.ask<GC_Ad_Start_Rspd>(start).adId;
        loser.ask<GC_Ad_End_Rspd>(end);
    };
    EXPECT_EQ(loser.data().cup, 500 + result.cup);
    watch();
    EXPECT_EQ(loser.data().cup, 500);
    watch();
    EXPECT_EQ(loser.data().cup, 500);
}

TEST(Fight, GemsBringCupsBackTwiceADay) {
    TestServer server;
    Fighter ann(server, "ann");
    ann.debug("cup 500"), ann.debug("gem 100");
    int paid = 0;
    bool isOffered = true;
    for (int fight = 0; isOffered && fight < 20; ++fight) {
        ann.meetBot();
        ann.poll();
        ann.poll();
        CG_Fight_GmCmd_Rqst lose;
        lose.cmd = "lose";
        ann.post(lose.GetCMD(), Codec::EncodeRequest(lose));
        isOffered = ann.result().cupRankProtect.cupRankProtectType != ECupRankProtectType::None;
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
    EXPECT_LT(ann.data().cup, 500);
}

// A high rank may be new to him, and practice is there to learn.
TEST(Fight, PracticesWithAPartnerWhoIsNoStronger) {
    TestServer server;
    Fighter ann(server, "ann");
    ann.debug("cup 2000");
    ann.meetBot(EMatchType::Training);
    const GC_Fight_Data_Rspd fight = ann.load();
    ASSERT_EQ(fight.userList.size(), 2u);
    EXPECT_EQ(fight.userList[0].maxHp, fight.userList[1].maxHp);
}

// Every kind that the client can ask for is played to its end against a bot.
struct Kind {
    EMatchType type;
    int heroId = 0;
    friend void PrintTo(const Kind& one, std::ostream* out) { *out << static_cast<int>(one.type); }
};
class EachKind : public testing::TestWithParam<Kind> {};

TEST_P(EachKind, IsPlayedToItsEnd) {
    TestServer server;
    Fighter ann(server, "ann");

    for (int level = 1; GetParam().heroId && level < 3; ++level) ann.debug("hero " + std::to_string(GetParam().heroId));
    ann.meetBot(GetParam().type, GetParam().heroId);
    ASSERT_FALSE(ann.room.empty());
    EXPECT_EQ(ann.found.matchType, GetParam().type);
    EXPECT_EQ(ann.found.selfHeroList.size(), 4u);
    for (int second = 0; !ann.end && second < 3600; ++second) {
        server.pass(1);
        const int batches = ann.batches;
        if (ann.mayDraw())
            ASSERT_EQ(ann.draw(ann.anyLine()).errorCode, 0);
        else
            ann.poll();
        if (ann.batches > batches) ann.played();
    }
    ASSERT_TRUE(ann.end) << "round " << ann.round.roundId;
    const GC_Fight_Result_Rspd result = ann.result();
    EXPECT_EQ(result.errorCode, 0);
    EXPECT_EQ(result.isWin, ann.end->winnerUserId == ann.id);
    if (GetParam().type != EMatchType::Fight) {
        EXPECT_EQ(result.cup, 0);
    }
    EXPECT_EQ(result.fightUserInfo.heroTrialId, GetParam().heroId);
    EXPECT_EQ(result.fightUserInfo.heroTrialLv, GetParam().heroId ? result.isWin : 0);
}

INSTANTIATE_TEST_SUITE_P(Kinds, EachKind,
                         testing::Values(Kind{EMatchType::Fight}, Kind{EMatchType::Training},
                                         Kind{EMatchType::Challenge}, Kind{EMatchType::Mirror},
                                         Kind{EMatchType::MysteryHero}, Kind{EMatchType::ChooseHero},
                                         Kind{EMatchType::ExtraTime}, Kind{EMatchType::HeroTrial, 20002},
                                         Kind{EMatchType::FreeBattle}, Kind{EMatchType::GuildTeamBattle},
                                         Kind{EMatchType::Activity1}));
