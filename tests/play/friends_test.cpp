// Two people on two devices: one invites, the other is at the door, and both sit before the same board.
#include "client/account/account_prox.h"
#include "client/activities/activity_proxy.h"
#include "client/battle/board/game_play_controller.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/player/game_data_porx.h"
#include "client/social/friend_sys.h"
#include "client/ui/float_tips_controller.h"
#include "tests/play/fight_player.h"
#include "tests/play/guests.h"
#include "tests/play/play_test.h"
#include "tests/server/caller.h"

namespace {

const FriendlyBattleData& invitation() {
    return FriendProxy::inst().data.friendlyBattleData;
}

// Through the list and the row's menu to the tents.
bool findsHisFriend(Practice& game) {
    game.tap("BattleMainView/otherBtn");
    game.run(0.5);
    if (!game.tap("BattleMainView/friendsBtn")) return false;
    const auto isThere = [] { return !FriendProxy::inst().GetOnlineFriends().empty(); };
    for (int i = 0; i < 20 && !isThere(); ++i) {
        game.run(3);
        FriendProxy::inst().FriendDataRqst();
    }
    game.run(0.5);
    return game.tap("FriendView/friendList/1") && game.waitFor([&] { return game.shows("FriendMenuView"); }, 5) &&
           (game.run(0.5), game.tap("FriendMenuView/friendlyBattleBtn")) &&
           game.waitFor([&] { return game.shows("FriendlyBattleView"); }, 5) && (game.run(0.5), true);
}
bool invitesHisFriend(Practice& game) {
    return findsHisFriend(game) && game.tap("FriendlyBattleView/contentList/battle_1v1") &&
           game.waitFor([] { return invitation().opening && invitation().owner; }, 10);
}

bool fightsTillTheCake(Practice& game) {
    if (!game.waitFor([] { return GamePlayController::isInBattle; }, 30) || !FightPlayer(game).playToEnd())
        return false;
    if (!game.waitFor([&] { return game.shows("FriendlyBattleOverView/okBtn"); }, 30)) return false;
    game.run(1);
    return game.tap("FriendlyBattleOverView/okBtn") &&
           game.waitFor([&] { return game.shows("BattleMainView") && !game.shows("FriendlyBattleOverView"); }, 5) &&
           gameDataPorx::inst()._data.cup == 9;
}

bool opensTheDoor(Practice& game) {
    if (!game.enterGame()) return false;
    game.debug({"cup 9"});
    if (!game.waitFor([] { return invitation().opening && !invitation().owner; }, 120)) return false;
    game.run(2.5);
    return game.tap("BattleMainView/invitationBtn") && game.waitFor([&] { return game.shows("FriendView"); }, 5) &&
           (game.run(0.5), game.tap("FriendView/friendBattleCom/acceptBtn")) && fightsTillTheCake(game);
}

class Neighbours : public PlayTest, public testing::WithParamInterface<Mishap> {};

}  // namespace

TEST_P(Neighbours, PlayTogetherAndLoseNoCups) {
    Guests guests;
    const int guest = guests.invite({.folder = folder() + "/friend", .play = &opensTheDoor});
    Practice& game = start(guests.host());
    guests.open(game);
    ASSERT_TRUE(game.enterGame());
    game.debug({"cup 9"});
    game.server().misbehave(GetParam().kind);
    ASSERT_TRUE(invitesHisFriend(game));
    game.tap("FriendView/closeBtn");
    EXPECT_TRUE(game.shows("FriendView")) << "whoever has invited waits for the answer";
    game.server().misbehave(GetParam().kind);
    EXPECT_TRUE(fightsTillTheCake(game));
    ASSERT_TRUE(game.waitFor([&] { return guests.hasLeft(guest); }, 600));
    EXPECT_TRUE(guests.wentWell(guest));
}
INSTANTIATE_TEST_SUITE_P(Replies, Neighbours,
                         testing::Values(Mishap{"InTime", {}, 0}, Mishap{"Lost", {.dropShare = 1, .times = 2}, 1},
                                         Mishap{"Twice", {.repeatShare = 0.5}, 1}),
                         nameOfMishap);

TEST_F(PlayTest, AnInvitationEndsForBothHoweverItEnds) {
    Practice& game = start({.server = [](server::Options& options) { options.residents = 60; }});
    ASSERT_TRUE(game.enterGame());
    ASSERT_TRUE(invitesHisFriend(game));
    EXPECT_TRUE(game.tap("FriendView/friendBattleCom/cancelInviteBtn"));
    ASSERT_TRUE(game.waitFor([] { return !invitation().opening; }, 5));
    EXPECT_TRUE(game.tap("FriendView/closeBtn"));
    game.run(0.5);
    EXPECT_FALSE(game.shows("FriendView"));
}

// The friend's device does what it likes.
TEST_F(PlayTest, WhoStandsAtADoorReadsWhyItStaysShut) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    Caller other(game.server(), "a friend");
    const auto tell = [&]<class Request>(Request request) {
        request.userId = AccountProx::inst().getUId();
        other.post(Request::wCmd, Codec::EncodeRequest(request));
        const auto isReply = [](const auto& one) { return one->GetCMD() == Request::wCmd + 1; };
        const auto reply = std::ranges::find_if(other.answers, isReply);
        return reply == other.answers.end() ? -1 : (*reply)->errorCode;
    };
    const auto reads = [&](double seconds) {
        return game.waitFor([] { return FloatTipsController::inst().IsTipShowing(); }, seconds) &&
               game.waitFor([] { return !FloatTipsController::inst().IsTipShowing(); }, 10);
    };

    ASSERT_TRUE(invitesHisFriend(game));
    EXPECT_EQ(tell(CG_Friend_FightReject_Rqst()), 0);
    EXPECT_TRUE(reads(10)) << "refused";
    EXPECT_FALSE(invitation().opening);
    EXPECT_TRUE(game.tap("FriendView/closeBtn"));

    // Both knock at the same time, and then one walks home.
    ASSERT_TRUE(findsHisFriend(game));
    ASSERT_EQ(tell(CG_Friend_FightRequest_Rqst()), 0);
    ASSERT_TRUE(game.tap("FriendlyBattleView/contentList/battle_1v1"));
    ASSERT_TRUE(game.waitFor([] { return invitation().opening && !invitation().owner; }, 1.5));
    EXPECT_TRUE(reads(1)) << "his friend is at his own door";
    game.back();
    game.run(0.5);
    ASSERT_EQ(tell(CG_Friend_FightCancel_Rqst()), 0);
    if (invitation().opening) {
        ASSERT_TRUE(game.tap("FriendView/friendBattleCom/acceptBtn"));
    }
    EXPECT_TRUE(reads(2)) << "too late, whether he has answered or not";
    EXPECT_TRUE(game.waitFor([&] { return !game.shows("FriendView/friendBattleCom/acceptBtn"); }, 5));
    EXPECT_TRUE(game.tap("FriendView/closeBtn"));

    ASSERT_TRUE(invitesHisFriend(game));
    EXPECT_TRUE(reads(70)) << "nobody answered";
    EXPECT_FALSE(invitation().opening);
    EXPECT_TRUE(game.tap("FriendView/closeBtn"));
    game.run(0.5);
    EXPECT_FALSE(game.shows("FriendView"));
}
