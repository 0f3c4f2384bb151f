// Friendly battles: inviting a friend, accepting or declining, and fighting each other.
#include "client/account/account_prox.h"
#include "client/activities/activity_proxy.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/social/friend_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "tests/play/fight_bot.h"
#include "tests/play/other_clients.h"
#include "tests/play/play_test.h"
#include "tests/server/test_client.h"

namespace {

const FriendlyBattleData& invitation() {
    return FriendProxy::inst().data.friendlyBattleData;
}

// Opens the menu of fights with the first friend who is online.
bool openFriendlyBattleMenu(TestGame& game) {
    // Only the tap on friendsBtn decides whether this goes on; the result of the tap on otherBtn
    // is ignored.
    game.tap("BattleMainView/otherBtn");
    game.run(0.5);
    if (!game.tap("BattleMainView/friendsBtn")) return false;
    const auto isThere = [] { return !FriendProxy::inst().GetOnlineFriends().empty(); };
    // The friend may come online later than the player gets here. This waits up to 20 times 3
    // seconds, a minute of game time, and asks for the friends anew after each wait. If nobody has
    // come by then, the loop just ends and the taps below decide the result.
    for (int i = 0; i < 20 && !isThere(); ++i) {
        game.run(3);
        FriendProxy::inst().FriendDataRqst();
    }
    game.run(0.5);
    // Each comma expression lets half a second pass and then yields its right side. So a view gets
    // time before its button is tapped, and the chain still stops at the first step that fails.
    return game.tap("FriendView/friendList/1") && game.waitFor("FriendMenuView", 5) &&
           (game.run(0.5), game.tap("FriendMenuView/friendlyBattleBtn")) && game.waitFor("FriendlyBattleView", 5) &&
           (game.run(0.5), true);
}
// True only when the invitation is open and this player is its owner. An invitation received from
// a friend also sets `opening`, but not `owner`.
bool inviteFriend(TestGame& game) {
    return openFriendlyBattleMenu(game) && game.tap("FriendlyBattleView/contentList/battle_1v1") &&
           game.waitFor([] { return invitation().opening && invitation().owner; }, 10);
}

// Both sides run this: the inviting player in the test itself, the friend at the end of
// acceptInvitation. The bot must play to the end, or the result window never comes.
bool playFriendlyBattle(TestGame& game) {
    if (!game.waitFor([] { return GamePlayController::isInBattle; }, 30) || !FightBot(game).playToEnd()) return false;
    if (!game.waitFor("FriendlyBattleOverView/okBtn", 30)) return false;
    game.run(1);
    // Both players set nine cups with "cup 9" before the battle, so a win or a defeat that changed
    // the cups makes this false.
    return game.tap("FriendlyBattleOverView/okBtn") &&
           game.waitFor([&] { return game.shows("BattleMainView") && !game.shows("FriendlyBattleOverView"); }, 5) &&
           gameDataPorx::inst()._data.cup == 9;
}

// The friend's whole part, run as his `play` function. He waits up to 120 seconds because the
// other player may first spend a minute looking for him in the list of friends.
bool acceptInvitation(TestGame& game) {
    if (!game.enterGame()) return false;
    game.runDebugCommands({"cup 9"});
    if (!game.waitFor([] { return invitation().opening && !invitation().owner; }, 120)) return false;
    game.run(2.5);
    return game.tap("BattleMainView/invitationBtn") && game.waitFor("FriendView", 5) &&
           (game.run(0.5), game.tap("FriendView/friendBattleCom/acceptBtn")) && playFriendlyBattle(game);
}

// The parameter says what goes wrong with the server's replies during the invitation and the
// battle.
class FriendlyBattle : public PlayTest, public testing::WithParamInterface<ReplyFault> {};

}  // namespace

TEST_P(FriendlyBattle, CostsNoCups) {
    OtherClients others;
    const int guest = others.add({.folder = folder() + "/friend", .play = &acceptInvitation});
    TestGame& game = start(others.hostOptions());
    others.start(game);
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"cup 9"});
    // Injected only now, so that entering the game and setting the cups go undisturbed.
    game.server().injectFaults(GetParam().faults);
    ASSERT_TRUE(inviteFriend(game));
    game.tap("FriendView/closeBtn");
    EXPECT_TRUE(game.shows("FriendView")) << "the inviting player must wait for the reply";
    // The invitation may have used up a limited fault, such as the two times of "Lost". Injecting
    // it again gives the battle its own.
    game.server().injectFaults(GetParam().faults);
    EXPECT_TRUE(playFriendlyBattle(game));
    ASSERT_TRUE(game.waitFor([&] { return others.hasEnded(guest); }, 600));
    // The friend's own checks, his nine cups among them, reach the test only through this result.
    EXPECT_TRUE(others.hasSucceeded(guest));
}
// "InTime" has no faults at all and shows that the test passes with a good network.
INSTANTIATE_TEST_SUITE_P(Replies, FriendlyBattle,
                         testing::Values(ReplyFault{"InTime", {}, 0},
                                         ReplyFault{"Lost", {.dropShare = 1, .times = 2}, 1},
                                         ReplyFault{"Twice", {.repeatShare = 0.5}, 1}),
                         replyFaultName);

// The counterpart of the test above, in which the same closeBtn must leave the FriendView open as
// long as the invitation waits.
TEST_F(PlayTest, AfterACancelledInvitationTheFriendListCanBeClosed) {
    TestGame& game = start({.residents = 60});
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(inviteFriend(game));
    EXPECT_TRUE(game.tap("FriendView/friendBattleCom/cancelInviteBtn"));
    // The tap on closeBtn counts only after this, since an open invitation holds the view.
    ASSERT_TRUE(game.waitFor([] { return !invitation().opening; }, 5));
    EXPECT_TRUE(game.tap("FriendView/closeBtn"));
    game.run(0.5);
    EXPECT_FALSE(game.shows("FriendView"));
}

// The test acts for the friend by sending requests.
TEST_F(PlayTest, APlayerIsToldWhyAnInvitationFailed) {
    // Three invitations end in three ways, one after the other in the same game: the friend
    // refuses, he cancels his own, he doesn't answer. Each part must leave no open invitation and
    // no view behind for the next.
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    TestClient other(game.server(), "a friend");
    // Addresses the request to the player and returns the error code of the reply, whose command
    // is the request's plus one, or -1 if there is none. It takes the first match among all
    // replies so far, which is right only because the test sends each type of request once.
    const auto sendAsFriend = [&]<class Request>(Request request) {
        request.userId = AccountProx::inst().getUId();
        other.post(Request::wCmd, Codec::EncodeRequest(request));
        const auto isReply = [](const auto& one) { return one->GetCMD() == Request::wCmd + 1; };
        const auto reply = std::ranges::find_if(other.replies, isReply);
        return reply == other.replies.end() ? -1 : (*reply)->errorCode;
    };
    // Also waits until the tip has gone. Otherwise the next call could take the same tip for a new
    // one.
    const auto waitForTip = [&](double seconds) {
        return game.waitFor([] { return FloatTipsController::inst().IsTipShowing(); }, seconds) &&
               game.waitFor([] { return !FloatTipsController::inst().IsTipShowing(); }, 10);
    };

    ASSERT_TRUE(inviteFriend(game));
    EXPECT_EQ(sendAsFriend(CG_Friend_FightReject_Rqst()), 0);
    EXPECT_TRUE(waitForTip(10)) << "the player must be told that the friend has refused";
    EXPECT_FALSE(invitation().opening);
    EXPECT_TRUE(game.tap("FriendView/closeBtn"));

    // The player and the friend invite each other at the same time. Then the friend cancels.
    ASSERT_TRUE(openFriendlyBattleMenu(game));
    ASSERT_EQ(sendAsFriend(CG_Friend_FightRequest_Rqst()), 0);
    // The friend's request is at the server before this tap, so the player must end up with the
    // friend's invitation, of which he isn't the owner.
    ASSERT_TRUE(game.tap("FriendlyBattleView/contentList/battle_1v1"));
    ASSERT_TRUE(game.waitFor([] { return invitation().opening && !invitation().owner; }, 1.5));
    EXPECT_TRUE(waitForTip(1)) << "the player must be told that the friend has sent an invitation, too";
    EXPECT_FALSE(game.shows("FriendlyBattleView")) << "the buttons to answer the invitation must be free";
    ASSERT_EQ(sendAsFriend(CG_Friend_FightCancel_Rqst()), 0);
    // The news of the cancellation may or may not have arrived yet. If not, the player accepts an
    // invitation that no longer exists; in both cases he must get the tip.
    if (invitation().opening) {
        ASSERT_TRUE(game.tap("FriendView/friendBattleCom/acceptBtn"));
    }
    EXPECT_TRUE(waitForTip(2)) << "the player must be told that the invitation is over";
    EXPECT_TRUE(game.waitFor([&] { return !game.shows("FriendView/friendBattleCom/acceptBtn"); }, 5));
    EXPECT_TRUE(game.tap("FriendView/closeBtn"));

    ASSERT_TRUE(inviteFriend(game));
    // Nobody answers or cancels here, so the invitation has to run out by itself within these 70
    // seconds.
    EXPECT_TRUE(waitForTip(70)) << "the player must be told that the friend hasn't answered";
    EXPECT_FALSE(invitation().opening);
    EXPECT_TRUE(game.tap("FriendView/closeBtn"));
    game.run(0.5);
    EXPECT_FALSE(game.shows("FriendView"));
}

// The player taps "Fight" while the reply to the accepted invitation is still on its way.
TEST_F(PlayTest, ASearchDoesNotCancelAnAcceptedInvitation) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    TestClient other(game.server(), "a friend");
    const CG_Friend_FightRequest_Rqst request{.userId = AccountProx::inst().getUId()};
    ASSERT_EQ(other.ask<GC_Friend_FightRequest_Rspd>(request).errorCode, 0);
    ASSERT_TRUE(game.waitFor([] { return invitation().opening; }, 60));
    // Only one accepting request is hit. The search starts 0.3 seconds after it, so about 0.7
    // seconds remain until the delayed reply.
    game.server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1, .command = CG_Friend_FightAccept_Rqst::wCmd, .times = 1});
    FriendProxy::inst().FriendFightAcceptRqst(invitation().friendData->uid);
    game.run(0.3);
    BattleMainSys::inst().ShowBattleMatchingView();
    ASSERT_TRUE(game.waitFor([] { return GamePlayController::isInBattle; }, 20));
    // Being in a battle proves nothing yet, as a search can lead to one, too.
    EXPECT_TRUE(PvpDataProxy::inst().m_isFriendlyBattle);
}
