// What goes on in town reaches whoever logs in, changes with the day, and is gone when it is over.
#include "client/account/account_prox.h"
#include "client/activities/activity_proxy.h"
#include "client/core/time_utils.h"
#include "client/player/game_data_porx.h"
#include "engine/sdk/native_sdk.h"
#include "server/handlers/activities.h"
#include "tests/play/play_test.h"

namespace {

// An offer of the test's own, until this Unix second.
int bonusEnds = 0;
// Leaves the reply alone while no end is set, so the other tests see no offer. With an end 8
// seconds ahead it reports 8 and open; from the end on, the remaining time is 0 or less and the
// offer is closed.
void addBonus(server::Context& context, GC_Activity_Data_Rspd& reply) {
    if (bonusEnds == 0) return;
    reply.extraGem.remainTime = bonusEnds - context.seconds();
    reply.extraGem.opening = reply.extraGem.remainTime > 0 ? 1 : 0;
}
// Nothing refers to this object again: constructing it is what brings addBonus() into the server's
// replies.
const server::ActivityPart bonus{&addBonus, 1000};

class Town : public PlayTest {
  protected:
    void begin() {
        m_play = &start();
        ASSERT_TRUE(game().enterGame());
        ASSERT_TRUE(soon([] { return gift().opening; }));
    }
    Practice& game() { return *m_play; }
    bool soon(const std::function<bool()>& condition) { return game().waitFor(condition, 15); }
    // Gives an empty gift while there is no data, so conditions can ask for it before the login
    // and after the logout.
    static WeekDailyGiftData gift() {
        return ActivityProxy::inst().data.weekDailyGiftData.value_or(WeekDailyGiftData());
    }
    int asked() { return game().server().requestCount(CG_Activity_Data_Rqst::wCmd); }
    // Goes through the whole box, because later taps in the lobby need it closed. Contains
    // assertions, so callers wrap it to stop the test too.
    void takeGift() {
        game().run(0.5);
        ASSERT_TRUE(game().tap("BattleMainView/weekGift"));
        ASSERT_TRUE(soon([&] { return game().shows("OpenBoxView"); }));
        game().run(1);
        ASSERT_TRUE(game().tap("OpenBoxView/skipBtn"));
        game().run(0.5);
        ASSERT_TRUE(game().tap("OpenBoxView/okBtn"));
        ASSERT_TRUE(soon([&] { return !game().shows("OpenBoxView"); }));
    }

  private:
    Practice* m_play = nullptr;
};

TEST_F(Town, GivesEachPlayerAGiftADay) {
    ASSERT_NO_FATAL_FAILURE(begin());
    EXPECT_EQ(asked(), 0) << "it comes with the login";
    ASSERT_NO_FATAL_FAILURE(takeGift());
    // A time above 0 marks the gift as taken; below 1 it can be taken again.
    EXPECT_GT(gift().time, 0);
    EXPECT_FALSE(game().shows("BattleMainView/weekGift/redPoint"));
    ASSERT_TRUE(game().tap("BattleMainView/weekGift"));
    game().run(1);
    EXPECT_FALSE(game().shows("OpenBoxView"));

    engine::NativeSdk::choices().login = engine::NativeSdk::Login::NewGuest;
    ASSERT_TRUE(game().openSettings() && game().tap("SettingView/loginOutBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/double_okBtn"));
    ASSERT_TRUE(soon([&] { return !game().shows("MainView"); }));
    EXPECT_FALSE(gift().opening) << "nobody is here";
    // Three seconds without a player, in which the client must not ask for anybody's activities.
    game().run(3);
    EXPECT_EQ(asked(), 0);
    ASSERT_TRUE(game().enterGame());
    EXPECT_TRUE(soon([] { return gift().opening && gift().time < 1; })) << "the next player has his own";
}

TEST_F(Town, BeginsANewDayForWhoeverPlays) {
    ASSERT_NO_FATAL_FAILURE(begin());
    ASSERT_NO_FATAL_FAILURE(takeGift());
    // A copy to compare with after midnight, when the data has been replaced.
    const OneItem announced = gift().rewarad;
    const int64_t second = TimeUtils::ServerTime() % 86400;
    // Moves the clock to three seconds before midnight: at second 50000 of the day it skips 36397.
    // One second later the gift must still count as taken.
    game().debug({"time " + std::to_string(86400 - second - 3)});
    game().run(1);
    EXPECT_GT(gift().time, 0);
    EXPECT_TRUE(soon([] { return gift().time < 1; }));
    game().run(3);
    EXPECT_EQ(gift().rewarad.itemId, announced.itemId);
    EXPECT_LE(asked(), 2) << "at midnight, and not again and again";
    ASSERT_NO_FATAL_FAILURE(takeGift());
}

TEST_F(Town, ClosesWhatIsOver) {
    ASSERT_NO_FATAL_FAILURE(begin());
    // Far enough ahead for the icon to appear, and short enough to end within the 12 seconds in
    // which each request fails.
    bonusEnds = static_cast<int>(TimeUtils::ServerTime()) + 8;
    ActivityProxy::inst().ActivityDataRqst();
    ASSERT_TRUE(soon([&] { return game().shows("BattleMainView/ExtraGemIcon"); }));
    // The first question is lost, and some time later the town is heard again.
    game().server().misbehave({.httpErrorShare = 1, .command = CG_Activity_Data_Rqst::wCmd});
    game().run(12);
    game().server().misbehave({});
    // The client has to ask again by itself after the failures; the long wait leaves room for its
    // pauses.
    EXPECT_TRUE(game().waitFor([&] { return !game().shows("BattleMainView/ExtraGemIcon"); }, 60));
    const int before = asked();
    game().run(10);
    EXPECT_EQ(asked(), before) << "an offer that is over asks no more";
    // The variable is shared by all tests of the process, so the offer is withdrawn.
    bonusEnds = 0;
}

}  // namespace
