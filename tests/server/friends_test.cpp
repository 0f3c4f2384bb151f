// Friends, and invitations to a fight: both players always learn how an invitation ended.
#include <gtest/gtest.h>

#include <algorithm>

#include "common/messages/social.h"
#include "engine/base/hash.h"
#include "server/residents.h"
#include "tests/server/fighter.h"

namespace {

// Adds invitations to a fighter. The requests return the server's error code, where 0 means
// success, and fetchEvent shows what became of an invitation. An accepted one brings a matchKey,
// which a test has to store itself before it calls fetchRival, since no search was started.
class Friend : public Fighter {
  public:
    using Fighter::Fighter;
    int invite(const std::string& id, EMatchType type = EMatchType::Fight) {
        CG_Friend_FightRequest_Rqst request;
        request.userId = id;
        request.matchType = type;
        return ask<GC_Friend_FightRequest_Rspd>(request).errorCode;
    }
    // The three answers differ only in their message types. The id is that of the other player:
    // the sender for accept and reject, the invited one for cancel.
    template <class Request, class Reply>
    int respond(const std::string& id) {
        Request request;
        request.userId = id;
        return ask<Reply>(request).errorCode;
    }
    int accept(const std::string& id) { return respond<CG_Friend_FightAccept_Rqst, GC_Friend_FightAccept_Rspd>(id); }
    int reject(const std::string& id) { return respond<CG_Friend_FightReject_Rqst, GC_Friend_FightReject_Rspd>(id); }
    int cancel(const std::string& id) { return respond<CG_Friend_FightCancel_Rqst, GC_Friend_FightCancel_Rspd>(id); }
    // Does the same as the client: sends a heartbeat, and loads the next event about invitations if there is one.
    GC_Friend_FightEvent_Rspd fetchEvent() {
        if (ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst()).friendEvent == 0) return {};
        CG_Friend_FightEvent_Rqst request;
        // Tells the server which event was the last one seen. A test that sets it to 0 asks like a
        // game that has seen none.
        request.eventTime = lastEventTime;
        const auto event = ask<GC_Friend_FightEvent_Rspd>(request);
        lastEventTime = event.eventTime;
        return event;
    }
    std::vector<FriendInfo> friends() { return ask<GC_Friend_Data_Rspd>(CG_Friend_Data_Rqst()).friendList; }
    int lastEventTime = 0;
};

// Plays until the last of these players may give up, and lets them do so.
void giveUpSoon(TestServer& server, std::vector<Friend*> players) {
    Friend& loser = *players.back();
    // Sends the request only in the loser's own turn, and succeeds once the server replies without
    // an error. Until then the fight has to go on.
    const auto giveUp = [&] {
        return loser.canDraw() &&
               loser.ask<GC_Fight_GiveUp_Rspd>(loser.roomRequest<CG_Fight_GiveUp_Rqst>()).errorCode == 0;
    };
    int seconds = 0;
    // Each pass tries to give up first, then lets whoever has the turn play a line, and moves the
    // time on by a second. The limit keeps a stuck fight from blocking the test.
    for (; !giveUp() && seconds < 60; ++seconds) {
        for (Friend* one : players) {
            if (one->canDraw()) one->playLine(one->findLine());
            one->confirmPlayback();
        }
        server.advanceTime(1);
        for (Friend* one : players) one->pollEvents();
    }
    EXPECT_LT(seconds, 60);
    // The loser gave up after the last poll of the loop, so everyone polls once more to learn
    // about the end.
    for (Friend* one : players) one->pollEvents();
}

// The server is declared before the players because they log in to it when they are constructed
// and keep a pointer to it. Members are destroyed in reverse order, so it also outlives them.
struct TwoFriends {
    explicit TwoFriends(int residents = 0) : server(options(residents)) {}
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

TEST(Friends, CanFightEachOtherWithoutWinningOrLosingCups) {
    TwoFriends twoFriends;
    Friend &ann = twoFriends.ann, &ben = twoFriends.ben;
    // Starting with 500 cups each makes 1000 the sum to expect after the fight.
    for (Friend* one : {&ann, &ben}) one->runDebugCommand("cup 500");
    ASSERT_EQ(ann.friends().size(), 1u);
    EXPECT_EQ(ann.friends()[0].userId, ben.id);
    EXPECT_EQ(ann.friends()[0].onlineTime, 0);

    ASSERT_EQ(ann.invite(ben.id), 0);
    // Looks at what arrived with the reply to the invitation, before any heartbeat asks for
    // events.
    EXPECT_TRUE(ann.received<GC_Friend_FightEvent_Rspd>()) << "Ann must see the open invitation at once";
    EXPECT_EQ(ann.fetchEvent().eventType, EFriendEvent::FightInvite);
    const GC_Friend_FightEvent_Rspd invitation = ben.fetchEvent();
    EXPECT_EQ(invitation.eventType, EFriendEvent::FightBeInvite);
    EXPECT_EQ(invitation.inviteFriend.userId, ann.id);
    EXPECT_EQ(ben.fetchEvent().eventType, static_cast<EFriendEvent>(9))
        << "an invitation must be reported once and stay open";

    ASSERT_EQ(ben.accept(ann.id), 0);
    const auto* started = ben.received<GC_Friend_FightEvent_Rspd>();
    ASSERT_TRUE(started) << "the event must come together with the reply";
    EXPECT_EQ(started->eventType, EFriendEvent::FightAccept);
    const GC_Friend_FightEvent_Rspd accepted = ann.fetchEvent();
    EXPECT_EQ(accepted.eventType, EFriendEvent::FightAccept);
    // Both must get the same key, since it is what leads them into the same room.
    EXPECT_EQ(accepted.matchKey, started->matchKey);

    for (Friend* one : {&ann, &ben}) {
        one->matchKey = accepted.matchKey;
        EXPECT_TRUE(one->fetchRival());
        EXPECT_EQ(one->loadBoard().errorCode, 0);
    }
    EXPECT_EQ(ann.room, ben.room);
    for (Friend* one : {&ann, &ben}) one->pollEvents();
    // The last player in the list gives up, so Ben loses and Ann wins.
    giveUpSoon(twoFriends.server, {&ann, &ben});
    EXPECT_EQ(ann.result().friendFight, 1);
    EXPECT_EQ(ann.result().isWin, 1);
    EXPECT_EQ(ben.result().isWin, 0);
    EXPECT_EQ(ann.data().cup + ben.data().cup, 1000);
    EXPECT_EQ(ann.invite(ben.id), 0) << "friends must be able to fight again";
}

// Each section ends its invitation in another way, by rejection, cancelling, expiry or a new
// search, and must leave none open, or the next sendInvitation would be refused as busy.
TEST(Friends, AlwaysLearnHowAnInvitationEnded) {
    const int busy = static_cast<int>(EFriendError::Busy);
    TwoFriends twoFriends;
    Friend &ann = twoFriends.ann, &ben = twoFriends.ben, cem(twoFriends.server, "cem");
    // Both players fetch the event of the invitation itself, so that the next fetchEvent shows
    // only what happened afterwards. A failed ASSERT in here leaves the lambda, not the test.
    const auto sendInvitation = [&] {
        ASSERT_EQ(ann.invite(ben.id), 0);
        ann.fetchEvent();
        ben.fetchEvent();
    };
    sendInvitation();
    EXPECT_EQ(cem.invite(ben.id), busy);
    EXPECT_EQ(ben.invite(ann.id), busy) << "Ben already has an invitation";
    EXPECT_NE(cem.accept(ann.id), 0) << "Cem wasn't invited";
    EXPECT_EQ(ben.reject(ann.id), 0);
    EXPECT_EQ(ann.fetchEvent().eventType, EFriendEvent::FightReject);

    sendInvitation();
    EXPECT_EQ(ann.cancel(ben.id), 0);
    EXPECT_NE(ben.accept(ann.id), 0) << "the invitation was cancelled";
    EXPECT_EQ(ben.fetchEvent().eventType, EFriendEvent::None);

    sendInvitation();
    // Nobody answers for 61 seconds, which is longer than an invitation stays open.
    twoFriends.server.advanceTime(61);
    for (Friend* one : {&ann, &ben})
        EXPECT_EQ(one->fetchEvent().eventType, EFriendEvent::None) << "the invitation has expired";
    EXPECT_NE(ben.accept(ann.id), 0);

    sendInvitation();
    ann.startSearch();  // Ann searches for another rival meanwhile
    // The search makes Ann busy, so Ben's acceptance is refused, and Ann gets no event that could
    // disturb her search.
    EXPECT_EQ(ben.accept(ann.id), busy);
    EXPECT_EQ(ann.fetchEvent().eventType, EFriendEvent::None);
    EXPECT_EQ(cem.invite(ann.id), busy) << "Ann is searching for a rival";

    // Ann sends nothing for 300 seconds and so counts as offline, while Ben makes a request after
    // that gap. The error for an offline friend differs from the one for a busy friend.
    twoFriends.server.advanceTime(300);
    ben.data();
    EXPECT_EQ(ben.invite(ann.id), static_cast<int>(EServerError::Refused)) << "Ann is offline";
    EXPECT_NE(ben.invite(ann.id, EMatchType::ExtraTime), 0) << "friends can't play this mode";
}

TEST(Friends, ReceiveOnlyTheNewestInvitation) {
    TwoFriends twoFriends;
    Friend &ann = twoFriends.ann, &ben = twoFriends.ben;
    // Ben fetches nothing during these five rounds, so all their events would be waiting for him
    // if the server kept them.
    for (int i = 0; i < 5; ++i) {
        ASSERT_EQ(ann.invite(ben.id), 0);
        ASSERT_EQ(ann.cancel(ben.id), 0);
    }
    ASSERT_EQ(ann.invite(ben.id), 0);
    EXPECT_EQ(ben.fetchEvent().eventType, EFriendEvent::FightBeInvite);
    EXPECT_EQ(ben.fetchEvent().eventType, static_cast<EFriendEvent>(9)) << "cancelled invitations must not be reported";
}

TEST(Friends, DontFightWhenOneOfThemComesTooLate) {
    TwoFriends twoFriends;
    Friend &ann = twoFriends.ann, &ben = twoFriends.ben;
    ASSERT_EQ(ann.invite(ben.id), 0);
    ASSERT_EQ(ben.accept(ann.id), 0);
    // Ben has accepted, but Ann's game doesn't ask for the event until the fight can no longer
    // begin.
    twoFriends.server.advanceTime(61);
    GC_Friend_FightEvent_Rspd event = ann.fetchEvent();
    // Ann hasn't fetched the event of her own invitation yet, so it may come before the
    // acceptance.
    if (event.eventType == EFriendEvent::FightInvite) event = ann.fetchEvent();
    ASSERT_EQ(event.eventType, EFriendEvent::FightAccept);
    ann.matchKey = event.matchKey;
    // The search is over but names no rival, the case in which fetchRival returns false with a
    // matchResult of 1.
    EXPECT_FALSE(ann.fetchRival());
    EXPECT_EQ(ann.searchResult.matchResult, 1) << "Ann's search must end without a rival";
}

TEST(Friends, AnAcceptedInvitationDoesntInterruptANewSearch) {
    TwoFriends twoFriends;
    Friend &ann = twoFriends.ann, &ben = twoFriends.ben;
    ASSERT_EQ(ann.invite(ben.id), 0);
    ann.fetchEvent();
    ASSERT_EQ(ben.accept(ann.id), 0);
    // Ben's key comes with the reply to his acceptance, so he is already waiting for the fight
    // when Ann turns to another search.
    ben.matchKey = ben.received<GC_Friend_FightEvent_Rspd>()->matchKey;
    ann.startSearch();  // Ann doesn't know yet that Ben has accepted
    EXPECT_NE(ann.fetchEvent().eventType, EFriendEvent::FightAccept) << "this event would end Ann's new search";
    EXPECT_FALSE(ben.fetchRival());
    EXPECT_EQ(ben.searchResult.matchResult, 1) << "Ben's search must end without a rival";
}

// After an invitation was accepted, either the server restarts, or the game of the player who sent it.
TEST(Friends, ReachTheirFightAfterARestartOfServerOrGame) {
    RestartableServer server;
    Friend ann(*server, "ann"), ben(*server, "ben");
    for (Friend* one : {&ann, &ben}) {
        one->runDebugCommand("guide 99");
        one->fetchEvent();
    }
    // The same two friends go through both cases in turn, so the first fight must be over, and its
    // state cleared, before the second invitation.
    for (const bool isServer : {true, false}) {
        ASSERT_EQ(ann.invite(ben.id), 0) << "Ben must be online without a new login";
        ASSERT_EQ(ann.fetchEvent().eventType, EFriendEvent::FightInvite);
        ASSERT_EQ(ben.accept(ann.id), 0);
        if (isServer) {
            server.restart();
        } else {
            // A restarted game logs in again and remembers no event, yet it must still be told of
            // the acceptance.
            ann.logIn("ann");
            ann.lastEventTime = 0;
        }
        const GC_Friend_FightEvent_Rspd event = ann.fetchEvent();
        ASSERT_EQ(event.eventType, EFriendEvent::FightAccept);
        for (Friend* one : {&ann, &ben}) {
            one->matchKey = event.matchKey;
            ASSERT_TRUE(one->fetchRival());
            ASSERT_EQ(one->loadBoard().errorCode, 0);
            one->pollEvents();
        }
        EXPECT_EQ(ann.room, ben.room);
        // Asks again as if no event had been seen. As Ann has reached the room, the acceptance
        // must not come back and lead her into the fight a second time.
        ann.lastEventTime = 0;
        EXPECT_NE(ann.fetchEvent().eventType, EFriendEvent::FightAccept) << "Ann is already in this fight";
        giveUpSoon(*server, {&ann, &ben});
        for (Friend* one : {&ann, &ben}) {
            EXPECT_EQ(one->result().friendFight, 1);
            // The clients forget this fight, so the second pass begins without its end or its
            // round.
            one->end.reset();
            one->round = {};
        }
    }
}

TEST(Friends, AnInviteCodeMakesFriends) {
    TwoFriends twoFriends;
    CG_User_Login_Rqst login;
    login.loginData = engine::toBase64("ann");
    // The login reply carries the link in Base64, so it has to be decoded before the code can be
    // cut out.
    const std::string url = *engine::fromBase64(twoFriends.ann.ask<GC_User_Login_Rspd>(login).inviteUrl);
    CG_Friend_Invite_Rqst request;
    // The code is what follows the last slash. Without a slash, rfind returns npos, and adding 1
    // wraps to 0, which takes the whole text.
    request.inviteCode = url.substr(url.rfind('/') + 1);
    EXPECT_EQ(twoFriends.ben.ask<GC_Friend_Invite_Rspd>(request).errorCode, 0);
    EXPECT_EQ(twoFriends.ben.ask<GC_Friend_Invite_Rspd>(request).errorCode, 0)
        << "using the code again must be no error";
    EXPECT_EQ(twoFriends.ben.friends().size(), 1u);
    // Kept because the loop below overwrites the request, which canJoin later uses by reference.
    const std::string code = request.inviteCode;
    // Besides an unknown code, these are empty, too short, or made of path parts, bytes beyond
    // ASCII or quotes. The server must answer each with an error.
    for (const char* const invalid :
         {"NOBODY22", "", "a", "../../../", "\xF0\x9F\x8E\x82\xF0\x9F\x8E\x82", "ANN' --%"}) {
        request.inviteCode = invalid;
        EXPECT_NE(twoFriends.ben.ask<GC_Friend_Invite_Rspd>(request).errorCode, 0) << invalid;
    }

    // A link that was published mustn't fill the player's list of friends.
    request.inviteCode = code;
    // Starts at 1 because Ben has already used the code. Guests 1 to 29 join and raise the number
    // to 30, then guest 30 is refused: Ben and 29 guests make 30 friends.
    int guests = 1;
    const auto canJoin = [&](const std::string& name) {
        // Each guest exists only for this one request and does nothing afterwards, so after the 15
        // days below they have all been away for long.
        return Friend(twoFriends.server, name).ask<GC_Friend_Invite_Rspd>(request).errorCode == 0;
    };
    while (canJoin("guest " + std::to_string(guests)) && guests < 60) ++guests;
    EXPECT_EQ(guests, 30);
    EXPECT_FALSE(canJoin("one more"));
    twoFriends.server.advanceTime(15 * 86400.0);
    EXPECT_TRUE(canJoin("one more")) << "friends who haven't played for long must make room";
}

TEST(Friends, ResidentsAnswerAndSendInvitations) {
    TwoFriends twoFriends(60);
    Friend& ann = twoFriends.ann;
    std::string resident;
    // Any resident among Ann's friends will do; the loop keeps the last one.
    for (const FriendInfo& one : ann.friends())
        if (server::isResident(one.userId)) resident = one.userId;
    ASSERT_FALSE(resident.empty());
    int fights = 0;
    // A resident may accept or reject, so there are three tries, of which at least one must lead
    // to a fight.
    for (int i = 0; i < 3; ++i) {
        ASSERT_EQ(ann.invite(resident), 0);
        EXPECT_EQ(ann.fetchEvent().eventType, EFriendEvent::FightInvite);
        // Gives the resident time to answer. By then the event must be a rejection or an
        // acceptance.
        twoFriends.server.advanceTime(10);
        const GC_Friend_FightEvent_Rspd end = ann.fetchEvent();
        if (end.eventType == EFriendEvent::FightReject) continue;
        ASSERT_EQ(end.eventType, EFriendEvent::FightAccept);
        ann.matchKey = end.matchKey;
        ASSERT_TRUE(ann.fetchRival());
        EXPECT_EQ(ann.searchResult.matchUserId, resident);
        ASSERT_EQ(ann.loadBoard().errorCode, 0);
        ann.pollEvents();
        EXPECT_EQ(twoFriends.ben.invite(resident), static_cast<int>(EFriendError::Busy))
            << "the resident is in a fight";
        // Ann is the only client here and therefore the one who gives up; the server plays the
        // resident's turns.
        giveUpSoon(twoFriends.server, {&ann});
        EXPECT_EQ(ann.result().friendFight, 1);
        ann.end.reset();
        ann.round = {};
        ++fights;
    }
    EXPECT_GT(fights, 0);

    twoFriends.server.advanceTime(400);
    EXPECT_NE(ann.fetchEvent().eventType, EFriendEvent::FightBeInvite) << "players without cups get no invitations";
    ann.runDebugCommand("cup 30");
    // Holds the type of the last event, not a time.
    EFriendEvent lastEventTime{};
    // Waits up to 500 seconds in steps of 5. The heartbeat in each fetchEvent keeps Ann online
    // meanwhile, which one long wait would not.
    for (int i = 0; i < 100 && lastEventTime != EFriendEvent::FightBeInvite; ++i) {
        twoFriends.server.advanceTime(5);
        lastEventTime = ann.fetchEvent().eventType;
    }
    EXPECT_EQ(lastEventTime, EFriendEvent::FightBeInvite);
}
