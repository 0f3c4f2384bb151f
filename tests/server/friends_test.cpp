// Friends and their invitations over the wire: both sides always learn how it ended.
#include <gtest/gtest.h>

#include <algorithm>

#include "common/messages/social.h"
#include "engine/base/hash.h"
#include "server/residents.h"
#include "tests/server/fighter.h"

namespace {

class Friend : public Fighter {
  public:
    using Fighter::Fighter;
    int invite(const std::string& id, EMatchType type = EMatchType::Fight) {
        CG_Friend_FightRequest_Rqst request;
        request.userId = id;
        request.matchType = type;
        return ask<GC_Friend_FightRequest_Rspd>(request).errorCode;
    }
    template <class Request, class Reply>
    int answer(const std::string& id) {
        Request request;
        request.userId = id;
        return ask<Reply>(request).errorCode;
    }
    int accept(const std::string& id) { return answer<CG_Friend_FightAccept_Rqst, GC_Friend_FightAccept_Rspd>(id); }
    int reject(const std::string& id) { return answer<CG_Friend_FightReject_Rqst, GC_Friend_FightReject_Rspd>(id); }
    int cancel(const std::string& id) { return answer<CG_Friend_FightCancel_Rqst, GC_Friend_FightCancel_Rspd>(id); }
    // As the client does it: a heartbeat, and the next news if there is some.
    GC_Friend_FightEvent_Rspd news() {
        if (ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst()).friendEvent == 0) return {};
        CG_Friend_FightEvent_Rqst request;
        request.eventTime = heard;
        const auto event = ask<GC_Friend_FightEvent_Rspd>(request);
        heard = event.eventTime;
        return event;
    }
    std::vector<FriendInfo> friends() { return ask<GC_Friend_Data_Rspd>(CG_Friend_Data_Rqst()).friendList; }
    int heard = 0;
};

// The last one gives up on his first turn when he may.
void loseSoon(TestServer& server, std::vector<Friend*> players) {
    Friend& loser = *players.back();
    const auto givesUp = [&] {
        return loser.mayDraw() && loser.ask<GC_Fight_GiveUp_Rspd>(loser.about<CG_Fight_GiveUp_Rqst>()).errorCode == 0;
    };
    int seconds = 0;
    for (; !givesUp() && seconds < 60; ++seconds) {
        for (Friend* one : players) {
            if (one->mayDraw()) one->draw(one->anyLine());
            one->played();
        }
        server.pass(1);
        for (Friend* one : players) one->poll();
    }
    EXPECT_LT(seconds, 60);
    for (Friend* one : players) one->poll();
}

struct Street {
    explicit Street(int residents = 0) : server(options(residents)) {}
    static server::Options options(int residents) {
        server::Options options = TestServer::options();
        options.residents = residents;
        options.guideStep = 99;
        return options;
    }
    TestServer server;
    Friend ann{server, "ann"}, ben{server, "ben"};
};

}  // namespace

TEST(Friends, SeeEachOtherAndPlayWithoutPayingCups) {
    Street street;
    Friend &ann = street.ann, &ben = street.ben;
    for (Friend* one : {&ann, &ben}) one->debug("cup 500");
    ASSERT_EQ(ann.friends().size(), 1u);
    EXPECT_EQ(ann.friends()[0].userId, ben.id);
    EXPECT_EQ(ann.friends()[0].onlineTime, 0);

    ASSERT_EQ(ann.invite(ben.id), 0);
    EXPECT_EQ(ann.news().eventType, EFriendEvent::FightInvite);
    const GC_Friend_FightEvent_Rspd knock = ben.news();
    EXPECT_EQ(knock.eventType, EFriendEvent::FightBeInvite);
    EXPECT_EQ(knock.inviteFriend.userId, ann.id);
    EXPECT_EQ(ben.news().eventType, static_cast<EFriendEvent>(9)) << "told once, and the invitation stays";

    ASSERT_EQ(ben.accept(ann.id), 0);
    const auto* started = ben.last<GC_Friend_FightEvent_Rspd>();
    ASSERT_TRUE(started) << "right behind the answer";
    EXPECT_EQ(started->eventType, EFriendEvent::FightAccept);
    const GC_Friend_FightEvent_Rspd accepted = ann.news();
    EXPECT_EQ(accepted.eventType, EFriendEvent::FightAccept);
    EXPECT_EQ(accepted.matchKey, started->matchKey);

    for (Friend* one : {&ann, &ben}) {
        one->matchKey = accepted.matchKey;
        EXPECT_TRUE(one->findsRival());
        EXPECT_EQ(one->load().errorCode, 0);
    }
    EXPECT_EQ(ann.room, ben.room);
    for (Friend* one : {&ann, &ben}) one->poll();
    loseSoon(street.server, {&ann, &ben});
    EXPECT_EQ(ann.result().friendFight, 1);
    EXPECT_EQ(ann.result().isWin, 1);
    EXPECT_EQ(ben.result().isWin, 0);
    EXPECT_EQ(ann.data().cup + ben.data().cup, 1000);
    EXPECT_EQ(ann.invite(ben.id), 0) << "once more";
}

TEST(Friends, AlwaysLearnHowAnInvitationEnded) {
    const int busy = static_cast<int>(EFriendError::Busy);
    Street street;
    Friend &ann = street.ann, &ben = street.ben, cem(street.server, "cem");
    const auto invited = [&] {
        ASSERT_EQ(ann.invite(ben.id), 0);
        ann.news();
        ben.news();
    };
    invited();
    EXPECT_EQ(cem.invite(ben.id), busy);
    EXPECT_EQ(ben.invite(ann.id), busy) << "he is invited already";
    EXPECT_NE(cem.accept(ann.id), 0) << "not his";
    EXPECT_EQ(ben.reject(ann.id), 0);
    EXPECT_EQ(ann.news().eventType, EFriendEvent::FightReject);

    invited();
    EXPECT_EQ(ann.cancel(ben.id), 0);
    EXPECT_NE(ben.accept(ann.id), 0) << "too late";
    EXPECT_EQ(ben.news().eventType, EFriendEvent::None);

    invited();
    street.server.pass(61);
    for (Friend* one : {&ann, &ben}) EXPECT_EQ(one->news().eventType, EFriendEvent::None) << "forgotten";
    EXPECT_NE(ben.accept(ann.id), 0);

    invited();
    ann.match();  // she looks for somebody else meanwhile
    EXPECT_EQ(ben.accept(ann.id), busy);
    EXPECT_EQ(ann.news().eventType, EFriendEvent::None);
    EXPECT_EQ(cem.invite(ann.id), busy) << "she still searches";

    street.server.pass(300);
    ben.data();
    EXPECT_EQ(ben.invite(ann.id), static_cast<int>(EServerError::Refused)) << "she has gone";
    EXPECT_NE(ben.invite(ann.id, EMatchType::ExtraTime), 0) << "no such mode";
}

TEST(Friends, HearOnlyOfTheNewestInvitation) {
    Street street;
    Friend &ann = street.ann, &ben = street.ben;
    for (int i = 0; i < 5; ++i) {
        ASSERT_EQ(ann.invite(ben.id), 0);
        ASSERT_EQ(ann.cancel(ben.id), 0);
    }
    ASSERT_EQ(ann.invite(ben.id), 0);
    EXPECT_EQ(ben.news().eventType, EFriendEvent::FightBeInvite);
    EXPECT_EQ(ben.news().eventType, static_cast<EFriendEvent>(9)) << "and of none that is over";
}

TEST(Friends, MeetNobodyElseWhenOneComesTooLate) {
    Street street;
    Friend &ann = street.ann, &ben = street.ben;
    ASSERT_EQ(ann.invite(ben.id), 0);
    ASSERT_EQ(ben.accept(ann.id), 0);
    street.server.pass(61);
    GC_Friend_FightEvent_Rspd event = ann.news();
    if (event.eventType == EFriendEvent::FightInvite) event = ann.news();
    ASSERT_EQ(event.eventType, EFriendEvent::FightAccept);
    ann.matchKey = event.matchKey;
    EXPECT_FALSE(ann.findsRival());
    EXPECT_EQ(ann.found.matchResult, 1) << "her search is over";
}

TEST(Friends, LeaveAloneWhoHasJustGoneElsewhere) {
    Street street;
    Friend &ann = street.ann, &ben = street.ben;
    ASSERT_EQ(ann.invite(ben.id), 0);
    ann.news();
    ASSERT_EQ(ben.accept(ann.id), 0);
    ben.matchKey = ben.last<GC_Friend_FightEvent_Rspd>()->matchKey;
    ann.match();  // before she has heard of it
    EXPECT_NE(ann.news().eventType, EFriendEvent::FightAccept) << "it would end her search";
    EXPECT_FALSE(ben.findsRival());
    EXPECT_EQ(ben.found.matchResult, 1) << "nobody comes";
}

// The server starts anew when the friend has just said yes; or the game of whoever has invited does, and he has to log
// in again.
TEST(Friends, FindTheirFightWhateverStartsAnew) {
    KeptServer server;
    Friend ann(*server, "ann"), ben(*server, "ben");
    for (Friend* one : {&ann, &ben}) {
        one->debug("guide 99");
        one->news();
    }
    for (const bool isServer : {true, false}) {
        ASSERT_EQ(ann.invite(ben.id), 0) << "nobody has to log in before others can see him";
        ASSERT_EQ(ann.news().eventType, EFriendEvent::FightInvite);
        ASSERT_EQ(ben.accept(ann.id), 0);
        if (isServer) {
            server.restart();
        } else {
            ann.logIn("ann");
            ann.heard = 0;
        }
        const GC_Friend_FightEvent_Rspd event = ann.news();
        ASSERT_EQ(event.eventType, EFriendEvent::FightAccept);
        for (Friend* one : {&ann, &ben}) {
            one->matchKey = event.matchKey;
            ASSERT_TRUE(one->findsRival());
            ASSERT_EQ(one->load().errorCode, 0);
            one->poll();
        }
        EXPECT_EQ(ann.room, ben.room);
        ann.heard = 0;
        EXPECT_NE(ann.news().eventType, EFriendEvent::FightAccept) << "he is there already";
        loseSoon(*server, {&ann, &ben});
        for (Friend* one : {&ann, &ben}) {
            EXPECT_EQ(one->result().friendFight, 1);
            one->end.reset();
            one->round = {};
        }
    }
}

TEST(Friends, ComeWithACode) {
    Street street;
    CG_User_Login_Rqst login;
    login.loginData = engine::toBase64("ann");
    const std::string url = *engine::fromBase64(street.ann.ask<GC_User_Login_Rspd>(login).inviteUrl);
    CG_Friend_Invite_Rqst request;
    request.inviteCode = url.substr(url.rfind('/') + 1);
    EXPECT_EQ(street.ben.ask<GC_Friend_Invite_Rspd>(request).errorCode, 0);
    EXPECT_EQ(street.ben.ask<GC_Friend_Invite_Rspd>(request).errorCode, 0) << "once more changes nothing";
    EXPECT_EQ(street.ben.friends().size(), 1u);
    const std::string code = request.inviteCode;
    for (const char* const odd : {"NOBODY22", "", "a", "../../../", "\xF0\x9F\x8E\x82\xF0\x9F\x8E\x82", "ANN' --%"}) {
        request.inviteCode = odd;
        EXPECT_NE(street.ben.ask<GC_Friend_Invite_Rspd>(request).errorCode, 0) << odd;
    }

    // A link that the whole world has doesn't take all places.
    request.inviteCode = code;
    int room = 1;
    const auto comes = [&](const std::string& name) {
        return Friend(street.server, name).ask<GC_Friend_Invite_Rspd>(request).errorCode == 0;
    };
    while (comes("guest " + std::to_string(room)) && room < 60) ++room;
    EXPECT_EQ(room, 30);
    EXPECT_FALSE(comes("one more"));
    street.server.pass(15 * 86400.0);
    EXPECT_TRUE(comes("one more")) << "the others haven't been seen for long";
}

TEST(Friends, WhoLiveHereAnswerAndKnock) {
    Street street(60);
    Friend& ann = street.ann;
    std::string resident;
    for (const FriendInfo& one : ann.friends())
        if (server::isResident(one.userId)) resident = one.userId;
    ASSERT_FALSE(resident.empty());
    int fights = 0;
    for (int i = 0; i < 3; ++i) {
        ASSERT_EQ(ann.invite(resident), 0);
        EXPECT_EQ(ann.news().eventType, EFriendEvent::FightInvite);
        street.server.pass(10);
        const GC_Friend_FightEvent_Rspd end = ann.news();
        if (end.eventType == EFriendEvent::FightReject) continue;
        ASSERT_EQ(end.eventType, EFriendEvent::FightAccept);
        ann.matchKey = end.matchKey;
        ASSERT_TRUE(ann.findsRival());
        EXPECT_EQ(ann.found.matchUserId, resident);
        ASSERT_EQ(ann.load().errorCode, 0);
        ann.poll();
        EXPECT_EQ(street.ben.invite(resident), static_cast<int>(EFriendError::Busy)) << "who lives here fights, too";
        loseSoon(street.server, {&ann});
        EXPECT_EQ(ann.result().friendFight, 1);
        ann.end.reset();
        ann.round = {};
        ++fights;
    }
    EXPECT_GT(fights, 0);

    street.server.pass(400);
    EXPECT_NE(ann.news().eventType, EFriendEvent::FightBeInvite) << "the guide leads her to her first rival";
    ann.debug("cup 30");
    EFriendEvent heard{};
    for (int i = 0; i < 100 && heard != EFriendEvent::FightBeInvite; ++i) {
        street.server.pass(5);
        heard = ann.news().eventType;
    }
    EXPECT_EQ(heard, EFriendEvent::FightBeInvite);
}
