// Runs of challenges over the wire: begun once, counted by each fight, paid once.
#include <gtest/gtest.h>

#include <algorithm>
#include <map>

#include "common/messages/activities.h"
#include "common/messages/challenges.h"
#include "common/messages/fight.h"
#include "common/messages/player.h"
#include "common/messages/social.h"
#include "tests/server/caller.h"

namespace {

constexpr int oneDay = 86400;
const EMatchType modes[] = {EMatchType::Mirror, EMatchType::MysteryHero, EMatchType::ChooseHero};

// Fights by orders: "win" and "lose" end one as soon as somebody draws.
class Challenger : public Caller {
  public:
    explicit Challenger(TestServer& server, const std::string& login = "ann")
        : Caller(server, login), m_server(&server) {
        debug("cup 1200");
        debug("coin 5000");
        debug("gem 500");
    }
    void moveTo(TestServer& server) { m_server = &server; }

    // False when he may not.
    bool findRival(EMatchType type) {
        CG_Match_Register_Rqst search;
        search.matchType = type;
        const std::string key = ask<GC_Match_Register_Rspd>(search).matchKey;
        if (key.empty()) return false;
        room.clear();
        for (int i = 0; i < 20 && room.empty(); ++i) {
            m_server->pass(1);
            CG_Match_Result_Rqst result;
            result.matchKey = key;
            room = ask<GC_Match_Result_Rspd>(result).roomKey;
        }
        ask<GC_Fight_Data_Rspd>(about<CG_Fight_Data_Rqst>());
        refresh();
        return !room.empty();
    }
    void refresh() {
        CG_Fight_Refresh_Rqst request = about<CG_Fight_Refresh_Rqst>();
        request.roundEventId = m_batch;
        m_batch = ask<GC_Fight_Refresh_Rspd>(request).roundData.roundEventId;
    }
    GC_Fight_Result_Rspd end(const char* order) {
        GC_Fight_Result_Rspd result;
        for (int second = 0; result.fightCount == 0 && second < 200; ++second) {
            m_server->pass(1);
            refresh();
            CG_Fight_GmCmd_Rqst command;
            command.cmd = order;
            post(command.GetCMD(), Codec::EncodeRequest(command));
            result = ask<GC_Fight_Result_Rspd>(about<CG_Fight_Result_Rqst>());
        }
        return result;
    }
    // In the last answer.
    template <class First, class Then>
    bool heardBefore() const {
        const auto place = [&](int command) {
            return std::ranges::find(answers, command, [](const auto& one) { return one->GetCMD(); });
        };
        return place(First::wCmd) < place(Then::wCmd) && place(Then::wCmd) != answers.end();
    }
    bool fight(EMatchType type, bool wins) { return findRival(type) && end(wins ? "win" : "lose").isWin == wins; }

    GC_Activity_ChallengeStart_Rspd start(EChallengeType type) {
        CG_Activity_ChallengeStart_Rqst request;
        request.challengeType = type;
        return ask<GC_Activity_ChallengeStart_Rspd>(request);
    }
    GC_Activity_ChallengeReward_Rspd open(EChallengeType type) {
        CG_Activity_ChallengeReward_Rqst request;
        request.challengeType = type;
        return ask<GC_Activity_ChallengeReward_Rspd>(request);
    }
    GC_Activity_GlobalChallengeStart_Rspd start(EMatchType type) {
        CG_Activity_GlobalChallengeStart_Rqst request;
        request.matchType = type;
        return ask<GC_Activity_GlobalChallengeStart_Rspd>(request);
    }
    GC_Activity_GlobalChallengeReward_Rspd claim(EMatchType type, int step) {
        CG_Activity_GlobalChallengeReward_Rqst request;
        request.matchType = type;
        request.rewardId = step;
        return ask<GC_Activity_GlobalChallengeReward_Rspd>(request);
    }
    GC_Activity_Data_Rspd activities() { return ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()); }
    GlobalChallengeActivity mode(EMatchType type) {
        for (const GlobalChallengeActivity& one : activities().globalChallengeActivityList)
            if (one.matchType == type) return one;
        return {};
    }
    GC_User_Data_Rspd data() { return ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()); }
    std::vector<OneMail> mails() { return ask<GC_Mail_List_Rspd>(CG_Mail_List_Rqst()).mailList; }

    std::string room;

  private:
    template <class Request>
    Request about() const {
        Request request;
        request.roomKey = room;
        return request;
    }
    TestServer* m_server;
    int m_batch = 0;
};

struct RunToTheEnd {
    EChallengeType type;
    int wins, losses, fee, chest;
    friend void PrintTo(const RunToTheEnd& one, std::ostream* out) { *out << one.chest; }
};
class ChallengeRun : public testing::TestWithParam<RunToTheEnd> {};

TEST_P(ChallengeRun, EndsWithTheChestOfItsWins) {
    const RunToTheEnd& run = GetParam();
    TestServer server;
    Challenger ann(server);
    EXPECT_FALSE(ann.findRival(EMatchType::Challenge)) << "nothing has begun";
    const int before = ann.data().coin;
    ASSERT_EQ(ann.start(run.type).errorCode, 0);
    EXPECT_EQ(ann.data().coin, before - run.fee);
    for (int fight = 0; fight < run.wins + run.losses; ++fight) {
        EXPECT_NE(ann.open(run.type).errorCode, 0) << "the run goes on";
        const int early = run.losses == 3 ? 2 : run.losses;  // the third loss would end it
        const bool wins = fight >= early && fight < early + run.wins;
        ASSERT_TRUE(ann.fight(EMatchType::Challenge, wins)) << fight;
        EXPECT_TRUE((ann.heardBefore<GC_Activity_ChallengeData_Rspd, GC_Fight_Result_Rspd>())) << "its windows need it";
    }
    EXPECT_FALSE(ann.findRival(EMatchType::Challenge));
    const int gold = ann.data().coin;
    const GC_Activity_ChallengeReward_Rspd reward = ann.open(run.type);
    EXPECT_EQ(reward.chestId, run.chest);
    EXPECT_EQ(reward.challengeList.commonChallenge.challengeState, EChallengeState::NoChallenge);
    EXPECT_EQ(reward.challengeList.finalChallenge.challengeState, EChallengeState::NoChallenge);
    int cards = 0;
    for (const OneItem& item : reward.itemList)
        if (item.itemId > 20000) cards += item.count;
    EXPECT_GT(cards, 0);
    const int richer = ann.data().coin;
    EXPECT_GT(richer, gold);
    EXPECT_NE(ann.open(run.type).errorCode, 0);
    EXPECT_EQ(ann.data().coin, richer);
}

INSTANTIATE_TEST_SUITE_P(Runs, ChallengeRun,
                         testing::Values(RunToTheEnd{EChallengeType::Common, 0, 3, 200, 19100},
                                         RunToTheEnd{EChallengeType::Common, 9, 2, 200, 19109},
                                         RunToTheEnd{EChallengeType::Final, 4, 3, 1000, 19204}));

TEST(Challenges, AreBegunOneAtATimeAndTwiceADay) {
    TestServer server;
    Challenger ann(server);
    const auto begunToday = [&] { return ann.activities().challengeList.commonChallenge.challengeCount; };
    for (int run = 0; run < 2; ++run) {
        EXPECT_EQ(begunToday(), run);
        ASSERT_EQ(ann.start(EChallengeType::Common).errorCode, 0);
        const int gold = ann.data().coin;
        EXPECT_NE(ann.start(EChallengeType::Common).errorCode, 0);
        EXPECT_NE(ann.start(EChallengeType::Final).errorCode, 0);
        EXPECT_EQ(ann.data().coin, gold);
        ann.debug("losses 3");
        EXPECT_NE(ann.start(EChallengeType::Final).errorCode, 0) << "its chest waits";
        ASSERT_EQ(ann.open(EChallengeType::Common).errorCode, 0);
    }
    EXPECT_NE(ann.start(EChallengeType::Common).errorCode, 0) << "twice a day";
    EXPECT_EQ(ann.start(EChallengeType::Final).errorCode, 0);
    ann.debug("losses 3");
    ann.open(EChallengeType::Final);
    EXPECT_EQ(begunToday(), 2);
    server.pass(oneDay);
    EXPECT_EQ(begunToday(), 0);
    EXPECT_EQ(ann.start(EChallengeType::Common).errorCode, 0);

    Caller poor(server, "poor");
    CG_Activity_ChallengeStart_Rqst request;
    request.challengeType = EChallengeType::Common;
    EXPECT_NE(poor.ask<GC_Activity_ChallengeStart_Rspd>(request).errorCode, 0) << "his rank is too low";
    request.challengeType = static_cast<EChallengeType>(7);
    EXPECT_NE(poor.ask<GC_Activity_ChallengeStart_Rspd>(request).errorCode, 0);
}

TEST(Challenges, WhoLeavesAFightHasLostIt) {
    TestServer server;
    Challenger ann(server);
    ann.start(EChallengeType::Common);
    ASSERT_TRUE(ann.findRival(EMatchType::Challenge));
    for (int minute = 0; minute < 60; ++minute) server.pass(60);
    ann.logIn("ann");
    const GC_Activity_Data_Rspd* told = ann.last<GC_Activity_Data_Rspd>();
    ASSERT_TRUE(told) << "the login brings it";
    EXPECT_EQ(told->challengeList.commonChallenge.loseCount, 1);
    EXPECT_EQ(told->challengeList.commonChallenge.winCount, 0);
}

TEST(Challenges, OutliveTheServer) {
    KeptServer server;
    Challenger ann(*server);
    ann.start(EChallengeType::Common);
    ASSERT_TRUE(ann.fight(EMatchType::Challenge, true));
    ASSERT_TRUE(ann.findRival(EMatchType::Challenge));
    server.restart();
    ann.moveTo(*server);
    const GC_Fight_Result_Rspd second = ann.end("win");
    EXPECT_TRUE(second.isWin);
    EXPECT_EQ(second.winCount, 0) << "only ranked fights make a streak";
    EXPECT_EQ(ann.activities().challengeList.commonChallenge.winCount, 2);
}

TEST(TimedModes, TakeTurnsByTheDate) {
    TestServer server;
    Challenger ann(server);
    std::map<EMatchType, int> days;
    for (int hour = 0; hour < 12 * 24; ++hour) {
        int open = 0;
        for (const GlobalChallengeActivity& mode : ann.activities().globalChallengeActivityList) {
            if (mode.opening == 0) continue;
            ++open;
            ++days[mode.matchType];
            EXPECT_GT(mode.remainTime, 0);
        }
        EXPECT_LE(open, 1);
        server.pass(3600);
    }
    ASSERT_EQ(days.size(), 3U);
    for (const auto& [mode, hours] : days) EXPECT_EQ(hours, 48);
}

TEST(TimedModes, EachWinHasAPrizeOnce) {
    TestServer server;
    Challenger ann(server);
    constexpr EMatchType mirror = EMatchType::Mirror;
    ann.debug("mode 3");
    EXPECT_NE(ann.start(EMatchType::ChooseHero).errorCode, 0) << "that one is closed";
    EXPECT_NE(ann.start(EMatchType::Activity1).errorCode, 0);
    EXPECT_FALSE(ann.findRival(mirror));
    const int gems = ann.data().gem;
    ASSERT_EQ(ann.start(mirror).errorCode, 0);
    ASSERT_TRUE(ann.fight(mirror, true));
    EXPECT_TRUE((ann.heardBefore<GC_Activity_GlobalChallengeData_Rspd, GC_Fight_Result_Rspd>()));
    const int before = ann.data().coin;
    EXPECT_EQ(ann.claim(mirror, 1).chestId, 0);
    EXPECT_EQ(ann.data().coin, before + 100);
    EXPECT_NE(ann.claim(mirror, 1).errorCode, 0);
    for (const int never : {-1, 0, 2}) EXPECT_NE(ann.claim(mirror, never).errorCode, 0) << never;
    EXPECT_EQ(ann.data().coin, before + 100);

    for (int win = 2; win <= 4; ++win) ASSERT_TRUE(ann.fight(mirror, true));
    for (int loss = 1; loss <= 3; ++loss) ASSERT_TRUE(ann.fight(mirror, false));
    EXPECT_FALSE(ann.findRival(mirror));
    EXPECT_NE(ann.start(mirror).errorCode, 0) << "prizes wait";
    EXPECT_EQ(ann.claim(mirror, 4).chestId, 10105) << "this one is a chest";
    ann.claim(mirror, 2), ann.claim(mirror, 3);
    const int richer = ann.data().gem;
    ASSERT_EQ(ann.start(mirror).errorCode, 0);
    EXPECT_EQ(ann.data().gem, richer - 60) << "new mallets cost gems";
    EXPECT_GE(richer, gems);
    EXPECT_EQ(ann.mode(mirror).winCount, 4) << "wins stay";
    EXPECT_EQ(ann.mode(mirror).loseCount, 0);
    ann.debug("wins 9");
    EXPECT_EQ(ann.mode(mirror).challengeState, EChallengeState::EndChallenge);
    for (int step = 5; step <= 9; ++step) EXPECT_EQ(ann.claim(mirror, step).errorCode, 0);
    EXPECT_NE(ann.start(mirror).errorCode, 0) << "there is nothing left to win";
}

TEST(TimedModes, WhatNobodyTookComesByLetter) {
    TestServer server;
    Challenger ann(server);
    constexpr EMatchType draft = EMatchType::ChooseHero;
    ann.debug("mode 5");
    ann.start(draft);
    for (int win = 0; win < 2; ++win) ASSERT_TRUE(ann.fight(draft, true));
    ann.claim(draft, 1);
    const auto hasLetterWith = [&](int item, int count) {
        return std::ranges::any_of(ann.mails(), [&](const OneMail& mail) {
            return mail.itemList.size() == 1 && mail.itemList[0].itemId == item && mail.itemList[0].count == count;
        });
    };
    server.pass(ann.mode(draft).remainTime - 30);
    ASSERT_TRUE(ann.findRival(draft)) << "this fight lasts longer than the mode";
    EXPECT_FALSE(hasLetterWith(16, 20));
    server.pass(30);
    EXPECT_TRUE(hasLetterWith(16, 20)) << "the second prize alone: the first one was taken";
    EXPECT_NE(ann.claim(draft, 2).errorCode, 0);
    EXPECT_EQ(ann.mode(draft).opening, 0);
    ASSERT_TRUE(ann.end("win").isWin);
    EXPECT_TRUE(hasLetterWith(3, 10)) << "the last win counts";
    EXPECT_FALSE(ann.findRival(draft));
    ann.debug("mode 5");
    EXPECT_EQ(ann.mode(draft).winCount, 0) << "all begins anew";
    EXPECT_EQ(ann.start(draft).errorCode, 0);
}

}  // namespace
