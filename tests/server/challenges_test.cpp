// Challenges and timed modes: each run costs its fee once, counts its fights, and gives its reward once.
#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "common/messages/activities.h"
#include "common/messages/challenges.h"
#include "common/messages/fight.h"
#include "common/messages/social.h"
#include "tests/server/fighter.h"

namespace {

// Plays challenge runs and timed modes through a client that can force the outcome of a fight, and
// checks what the server charges, counts and pays. A run or an attempt must be started before a
// rival can be searched for, and three losses end it. A challenge then gives one chest for its
// number of wins, while a timed mode has a prize for each win, claimed by its step or mailed when
// the mode closes. Nearly all checks compare the player's gold or gems before and after a request,
// so the order of the requests matters.
constexpr int oneDay = 86400;

// A player prepared for these tests: the cups lift her to a rank at which challenges may be
// started, and the gold and gems cover the fees, the highest of which is 1000 gold. Tests that
// need a refusal for a low rank use a plain TestClient instead.
class Challenger : public Fighter {
  public:
    explicit Challenger(TestServer& server) : Fighter(server, "ann"), m_server(server) {
        runDebugCommand("cup 1200");
        runDebugCommand("coin 5000");
        runDebugCommand("gem 500");
    }
    // Begins a fight. Returns false if the search is refused.
    bool startFight(EMatchType type) {
        // A refused search ends here, before any board is loaded, so tests can use the result to
        // check that no run is open.
        if (!Fighter::findRival(type)) return false;
        loadBoard();
        pollEvents();
        return true;
    }
    // Brings the current fight to the given outcome. The clock stands still by itself, so each
    // round moves it by one second, takes the events, forces the outcome again and asks for the
    // result.
    GC_Fight_Result_Rspd finish(const char* outcome) {
        GC_Fight_Result_Rspd reply;
        // A fightCount of 0 means that there is no result yet. After 200 seconds the loop gives up
        // and returns that last reply, so a stuck fight can't hang the test.
        for (int second = 0; reply.fightCount == 0 && second < 200; ++second) {
            m_server.advanceTime(1);
            pollEvents();
            forceOutcome(outcome);
            reply = result();
        }
        return reply;
    }
    // Returns whether the last response contains both replies in this order.
    template <class First, class Then>
    bool areRepliesInOrder() const {
        const auto indexOf = [&](int command) {
            return std::ranges::find(replies, command, [](const auto& one) { return one->GetCMD(); });
        };
        // A missing First gives end(), which is not less than any position, so the first
        // comparison fails. A missing Then would also give end() and pass that comparison, hence
        // the second check.
        return indexOf(First::wCmd) < indexOf(Then::wCmd) && indexOf(Then::wCmd) != replies.end();
    }
    // True only if the fight was allowed and ended as wished. When the search is refused, finish
    // isn't called, which would otherwise wait for a fight that never began.
    bool fight(EMatchType type, bool wins) { return startFight(type) && finish(wins ? "win" : "lose").isWin == wins; }

    GC_Activity_ChallengeStart_Rspd startRun(EChallengeType type) {
        CG_Activity_ChallengeStart_Rqst request;
        request.challengeType = type;
        return ask<GC_Activity_ChallengeStart_Rspd>(request);
    }
    GC_Activity_ChallengeReward_Rspd openRewardChest(EChallengeType type) {
        CG_Activity_ChallengeReward_Rqst request;
        request.challengeType = type;
        return ask<GC_Activity_ChallengeReward_Rspd>(request);
    }
    // The overload for timed modes. The enum alone decides which request is sent: EChallengeType
    // starts a challenge, EMatchType an attempt at a mode.
    GC_Activity_GlobalChallengeStart_Rspd startRun(EMatchType type) {
        CG_Activity_GlobalChallengeStart_Rqst request;
        request.matchType = type;
        return ask<GC_Activity_GlobalChallengeStart_Rspd>(request);
    }
    // Steps count from 1, and step n belongs to the nth win.
    GC_Activity_GlobalChallengeReward_Rspd claimPrize(EMatchType type, int step) {
        CG_Activity_GlobalChallengeReward_Rqst request;
        request.matchType = type;
        request.rewardId = step;
        return ask<GC_Activity_GlobalChallengeReward_Rspd>(request);
    }
    GC_Activity_Data_Rspd activities() { return ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()); }
    // Asks the server anew each time, so the state is current but the replies of the request
    // before are gone. A mode that isn't listed comes back as a default value.
    GlobalChallengeActivity mode(EMatchType type) {
        for (const GlobalChallengeActivity& one : activities().globalChallengeActivityList)
            if (one.matchType == type) return one;
        return {};
    }
    std::vector<OneMail> mails() { return ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList; }

  private:
    TestServer& m_server;
};

// One run to play: its wins and losses, the fee in gold and the chest expected at the end. The
// chest's id is a base plus the wins: 19100 + 9 = 19109 for a common run, 19200 + 4 = 19204 for a
// final one.
struct RunCase {
    EChallengeType type;
    int wins, losses, fee, chest;
    // GoogleTest finds this function by its argument's type and uses it to print the parameter.
    friend void PrintTo(const RunCase& one, std::ostream* out) { *out << one.chest; }
};
class ChallengeRun : public testing::TestWithParam<RunCase> {};

TEST_P(ChallengeRun, TheRewardChestDependsOnTheNumberOfWins) {
    const RunCase& run = GetParam();
    TestServer server;
    Challenger ann(server);
    EXPECT_FALSE(ann.startFight(EMatchType::Challenge)) << "no run has been started";
    const int before = ann.data().coin;
    ASSERT_EQ(ann.startRun(run.type).errorCode, 0);
    EXPECT_EQ(ann.data().coin, before - run.fee);
    for (int fight = 0; fight < run.wins + run.losses; ++fight) {
        // Tried before each fight, the first included, so an early request must neither pay nor
        // end the run.
        EXPECT_NE(ann.openRewardChest(run.type).errorCode, 0) << "the run isn't over yet";
        // Losses come first, but the last of three is kept for the end. With 4 wins and 3 losses,
        // fights 0 and 1 are lost, 2 to 5 won and 6 lost. With 9 wins and 2 losses, the ninth win
        // ends the run.
        const int lossesFirst = run.losses == 3 ? 2 : run.losses;  // the third loss would end the run
        const bool wins = fight >= lossesFirst && fight < lossesFirst + run.wins;
        ASSERT_TRUE(ann.fight(EMatchType::Challenge, wins)) << fight;
        // Must directly follow the fight, because any other request would replace the replies it
        // looks at.
        EXPECT_TRUE((ann.areRepliesInOrder<GC_Activity_ChallengeData_Rspd, GC_Fight_Result_Rspd>()))
            << "the result's window needs the new state of the challenge";
    }
    EXPECT_FALSE(ann.startFight(EMatchType::Challenge));
    const int gold = ann.data().coin;
    const GC_Activity_ChallengeReward_Rspd reward = ann.openRewardChest(run.type);
    EXPECT_EQ(reward.chestId, run.chest);
    EXPECT_EQ(reward.challengeList.commonChallenge.challengeState, EChallengeState::NoChallenge);
    EXPECT_EQ(reward.challengeList.finalChallenge.challengeState, EChallengeState::NoChallenge);
    // Hero cards have item ids above 20000; gold and other goods lie below and are checked by the
    // player's balance.
    int cards = 0;
    for (const OneItem& item : reward.itemList)
        if (item.itemId > 20000) cards += item.count;
    EXPECT_GT(cards, 0);
    const int afterReward = ann.data().coin;
    EXPECT_GT(afterReward, gold);
    EXPECT_NE(ann.openRewardChest(run.type).errorCode, 0);
    EXPECT_EQ(ann.data().coin, afterReward);
}

INSTANTIATE_TEST_SUITE_P(Runs, ChallengeRun,
                         testing::Values(RunCase{EChallengeType::Common, 0, 3, 200, 19100},
                                         RunCase{EChallengeType::Common, 9, 2, 200, 19109},
                                         RunCase{EChallengeType::Final, 4, 3, 1000, 19204}));

TEST(Challenges, OnlyOneRunAtATimeAndTwoCommonRunsADayAreAllowed) {
    TestServer server;
    Challenger ann(server);
    const auto runsToday = [&] { return ann.activities().challengeList.commonChallenge.challengeCount; };
    for (int run = 0; run < 2; ++run) {
        EXPECT_EQ(runsToday(), run);
        ASSERT_EQ(ann.startRun(EChallengeType::Common).errorCode, 0);
        const int gold = ann.data().coin;
        // While a run is open, both kinds are refused, and the gold below shows that a refused
        // start costs nothing.
        EXPECT_NE(ann.startRun(EChallengeType::Common).errorCode, 0);
        EXPECT_NE(ann.startRun(EChallengeType::Final).errorCode, 0);
        EXPECT_EQ(ann.data().coin, gold);
        // Ends the run without playing three fights.
        ann.runDebugCommand("losses 3");
        EXPECT_NE(ann.startRun(EChallengeType::Final).errorCode, 0) << "the reward of the last run hasn't been claimed";
        ASSERT_EQ(ann.openRewardChest(EChallengeType::Common).errorCode, 0);
    }
    EXPECT_NE(ann.startRun(EChallengeType::Common).errorCode, 0) << "only two runs a day are allowed";
    // The final challenge has no part in the daily limit of common runs, and the count stays at 2
    // after it.
    EXPECT_EQ(ann.startRun(EChallengeType::Final).errorCode, 0);
    ann.runDebugCommand("losses 3");
    ann.openRewardChest(EChallengeType::Final);
    EXPECT_EQ(runsToday(), 2);
    // A whole day crosses exactly one change of date, whatever the time at which the test began.
    server.advanceTime(oneDay);
    EXPECT_EQ(runsToday(), 0);
    EXPECT_EQ(ann.startRun(EChallengeType::Common).errorCode, 0);

    TestClient poor(server, "poor");
    CG_Activity_ChallengeStart_Rqst request;
    request.challengeType = EChallengeType::Common;
    EXPECT_NE(poor.ask<GC_Activity_ChallengeStart_Rspd>(request).errorCode, 0) << "the player's rank is too low";
    request.challengeType = static_cast<EChallengeType>(7);
    EXPECT_NE(poor.ask<GC_Activity_ChallengeStart_Rspd>(request).errorCode, 0);
}

TEST(Challenges, AnAbandonedFightCountsAsLost) {
    TestServer server;
    Challenger ann(server);
    ann.startRun(EChallengeType::Common);
    ASSERT_TRUE(ann.startFight(EMatchType::Challenge));
    // An hour passes without a request from the player, so the server has to end the fight by
    // itself.
    for (int minute = 0; minute < 60; ++minute) server.advanceTime(60);
    ann.logIn("ann");
    // Looks at the replies to the login, so it has to come before any other request.
    const GC_Activity_Data_Rspd* pushed = ann.received<GC_Activity_Data_Rspd>();
    ASSERT_TRUE(pushed) << "a login must send the activities";
    EXPECT_EQ(pushed->challengeList.commonChallenge.loseCount, 1);
    EXPECT_EQ(pushed->challengeList.commonChallenge.winCount, 0);
}

TEST(Challenges, ARunAndItsFightContinueAfterAServerRestart) {
    RestartableServer server;
    Challenger ann(*server);
    ann.startRun(EChallengeType::Common);
    ASSERT_TRUE(ann.fight(EMatchType::Challenge, true));
    ASSERT_TRUE(ann.startFight(EMatchType::Challenge));
    server.restart();
    // No new login and no new search: the client goes on with the fight it began before the
    // restart.
    const GC_Fight_Result_Rspd second = ann.finish("win");
    EXPECT_TRUE(second.isWin);
    EXPECT_EQ(second.winCount, 0) << "only ranked fights count for the series of wins";
    // One win from before the restart and one from after it.
    EXPECT_EQ(ann.activities().challengeList.commonChallenge.winCount, 2);
}

TEST(TimedModes, OneModeIsOpenAtATimeAndEachForTheSameTime) {
    TestServer server;
    Challenger ann(server);
    std::map<EMatchType, int> days;
    // Takes one sample an hour for 12 days, 288 in all. The map counts samples, so its values are
    // hours.
    for (int hour = 0; hour < 12 * 24; ++hour) {
        int openRewardChest = 0;
        for (const GlobalChallengeActivity& mode : ann.activities().globalChallengeActivityList) {
            if (mode.opening == 0) continue;
            ++openRewardChest;
            ++days[mode.matchType];
            EXPECT_GT(mode.remainTime, 0);
        }
        EXPECT_LE(openRewardChest, 1);
        server.advanceTime(3600);
    }
    ASSERT_EQ(days.size(), 3U);
    // 48 samples are two days for each mode. The three together fill 144 of the 288 hours, and no
    // mode is open in the rest.
    for (const auto& [mode, hours] : days) EXPECT_EQ(hours, 48);
}

TEST(TimedModes, EachWinHasAPrizeThatCanBeClaimedOnce) {
    TestServer server;
    Challenger ann(server);
    constexpr EMatchType mirror = EMatchType::Mirror;
    ann.runDebugCommand("mode 3");
    EXPECT_NE(ann.startRun(EMatchType::ChooseHero).errorCode, 0) << "this mode is closed now";
    EXPECT_NE(ann.startRun(EMatchType::Activity1).errorCode, 0);
    // The mode is open, but without a started attempt the search is refused.
    EXPECT_FALSE(ann.startFight(mirror));
    const int gems = ann.data().gem;
    ASSERT_EQ(ann.startRun(mirror).errorCode, 0);
    ASSERT_TRUE(ann.fight(mirror, true));
    EXPECT_TRUE((ann.areRepliesInOrder<GC_Activity_GlobalChallengeData_Rspd, GC_Fight_Result_Rspd>()));
    const int before = ann.data().coin;
    // The first prize is plain gold, so no chest is named.
    EXPECT_EQ(ann.claimPrize(mirror, 1).chestId, 0);
    EXPECT_EQ(ann.data().coin, before + 100);
    EXPECT_NE(ann.claimPrize(mirror, 1).errorCode, 0);
    // Step 2 is a real prize, but it belongs to a second win that hasn't happened yet.
    for (const int invalidStep : {-1, 0, 2}) EXPECT_NE(ann.claimPrize(mirror, invalidStep).errorCode, 0) << invalidStep;
    EXPECT_EQ(ann.data().coin, before + 100);

    for (int win = 2; win <= 4; ++win) ASSERT_TRUE(ann.fight(mirror, true));
    for (int loss = 1; loss <= 3; ++loss) ASSERT_TRUE(ann.fight(mirror, false));
    EXPECT_FALSE(ann.startFight(mirror));
    EXPECT_NE(ann.startRun(mirror).errorCode, 0) << "some prizes haven't been claimed";
    EXPECT_EQ(ann.claimPrize(mirror, 4).chestId, 10105) << "the fourth prize is a chest";
    ann.claimPrize(mirror, 2), ann.claimPrize(mirror, 3);
    // Taken after the claims, since prizes may bring gems themselves. Only the fee of 60 can then
    // lie between the two values.
    const int afterReward = ann.data().gem;
    ASSERT_EQ(ann.startRun(mirror).errorCode, 0);
    EXPECT_EQ(ann.data().gem, afterReward - 60) << "another attempt costs gems";
    EXPECT_GE(afterReward, gems);
    EXPECT_EQ(ann.mode(mirror).winCount, 4) << "a new attempt keeps the wins";
    EXPECT_EQ(ann.mode(mirror).loseCount, 0);
    // Reaching nine wins ends the attempt although no fight has been lost since it began.
    ann.runDebugCommand("wins 9");
    EXPECT_EQ(ann.mode(mirror).challengeState, EChallengeState::EndChallenge);
    for (int step = 5; step <= 9; ++step) EXPECT_EQ(ann.claimPrize(mirror, step).errorCode, 0);
    EXPECT_NE(ann.startRun(mirror).errorCode, 0) << "all prizes have been claimed";
}

TEST(TimedModes, UnclaimedPrizesAreMailedWhenTheModeEnds) {
    TestServer server;
    Challenger ann(server);
    constexpr EMatchType draftMode = EMatchType::ChooseHero;
    ann.runDebugCommand("mode 5");
    ann.startRun(draftMode);
    for (int win = 0; win < 2; ++win) ASSERT_TRUE(ann.fight(draftMode, true));
    ann.claimPrize(draftMode, 1);
    // Matches only mails that hold this one item in this count, so two prizes put together in one
    // mail would not be found.
    const auto hasMailWith = [&](int item, int count) {
        return std::ranges::any_of(ann.mails(), [&](const OneMail& mail) {
            return mail.itemList.size() == 1 && mail.itemList[0].itemId == item && mail.itemList[0].count == count;
        });
    };
    // Leaves 30 seconds, enough to begin a fight but not to end it before the mode closes.
    server.advanceTime(ann.mode(draftMode).remainTime - 30);
    ASSERT_TRUE(ann.startFight(draftMode)) << "a fight must begin before the mode ends";
    EXPECT_FALSE(hasMailWith(16, 20));
    server.advanceTime(30);
    EXPECT_TRUE(hasMailWith(16, 20)) << "only the second prize is left, as the first one was claimed";
    EXPECT_NE(ann.claimPrize(draftMode, 2).errorCode, 0);
    EXPECT_EQ(ann.mode(draftMode).opening, 0);
    // This is the third win. Its prize can't be claimed any more, so it has to come by mail as
    // well.
    ASSERT_TRUE(ann.finish("win").isWin);
    EXPECT_TRUE(hasMailWith(3, 10)) << "a fight that began in time counts after the end, too";
    EXPECT_FALSE(ann.startFight(draftMode));
    ann.runDebugCommand("mode 5");
    EXPECT_EQ(ann.mode(draftMode).winCount, 0) << "when the mode opens again, wins start from 0";
    EXPECT_EQ(ann.startRun(draftMode).errorCode, 0);
}

}  // namespace
