// Activities of the lobby: the daily gift and offers that end.
#include "server/handlers/activities.h"
#include "client/account/account_prox.h"
#include "client/activities/activity_proxy.h"
#include "client/core/time_utils.h"
#include "client/player/game_data_porx.h"
#include "engine/sdk/simulated_sdk.h"
#include "tests/play/play_test.h"

namespace {

// The Unix second at which the test's own offer ends. 0: there is no such offer.
int bonusEnds = 0;
// Adds the test's offer to the server's reply. With an end at 1008, the offer has 8 seconds left
// at 1000 and is open; at 1008 the rest is 0 and it is closed.
void addBonus(server::Context& context, GC_Activity_Data_Rspd& reply) {
    if (bonusEnds == 0) return;
    reply.extraGem.remainTime = bonusEnds - context.seconds();
    reply.extraGem.opening = reply.extraGem.remainTime > 0 ? 1 : 0;
}
// Nothing else here refers to this object, so creating it is what makes the server call addBonus.
const server::ActivityPart bonus{&addBonus, 1000};

class Activities : public PlayTest {
  protected:
    // A failed ASSERT leaves only this function. Callers must therefore wrap the call in
    // ASSERT_NO_FATAL_FAILURE, or the test would go on without a running game.
    void startGame() {
        start();
        ASSERT_TRUE(game().enterGame());
        ASSERT_TRUE(happensSoon([] { return gift().opening; }));
    }
    // Without data from the server this returns a default gift, so callers needn't tell "no data"
    // from "no gift".
    static WeekDailyGiftData gift() {
        return ActivityProxy::inst().data.weekDailyGiftData.value_or(WeekDailyGiftData());
    }
    int countRequests() { return game().server().requestCount(CG_Activity_Data_Rqst::wCmd); }
    // Opens the gift, skips the animation and confirms. It returns only when the window has
    // closed, so the next tap reaches the lobby again.
    void collectGift() {
        game().run(0.5);
        ASSERT_TRUE(game().tap("BattleMainView/weekGift"));
        ASSERT_TRUE(showsSoon("OpenBoxView"));
        game().run(1);
        ASSERT_TRUE(game().tap("OpenBoxView/skipBtn"));
        game().run(0.5);
        ASSERT_TRUE(game().tap("OpenBoxView/okBtn"));
        ASSERT_TRUE(happensSoon([&] { return !game().shows("OpenBoxView"); }));
    }
};

TEST_F(Activities, GiveEachPlayerADailyGift) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    EXPECT_EQ(countRequests(), 0) << "a login must bring this data without a request";
    ASSERT_NO_FATAL_FAILURE(collectGift());
    EXPECT_GT(gift().time, 0);
    EXPECT_FALSE(game().shows("BattleMainView/weekGift/redPoint"));
    // The gift has been collected, so a second tap must not open the box again.
    ASSERT_TRUE(game().tap("BattleMainView/weekGift"));
    game().run(1);
    EXPECT_FALSE(game().shows("OpenBoxView"));

    // The choice must be made before the log-out, so that the next login creates another player
    // instead of returning to this one.
    engine::SimulatedSdk::choices().login = engine::SimulatedSdk::Login::NewGuest;
    ASSERT_TRUE(game().openSettings() && game().tap("SettingView/loginOutBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/double_okBtn"));
    ASSERT_TRUE(happensSoon([&] { return !game().shows("MainView"); }));
    EXPECT_FALSE(gift().opening) << "after a log-out no gift may be left";
    game().run(3);
    EXPECT_EQ(countRequests(), 0);
    ASSERT_TRUE(game().enterGame());
    EXPECT_TRUE(happensSoon([] { return gift().opening && gift().time < 1; })) << "the next player must get a new gift";
}

TEST_F(Activities, RenewTheDailyGiftAtMidnight) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    ASSERT_NO_FATAL_FAILURE(collectGift());
    const OneItem announced = gift().rewarad;
    const int64_t second = TimeUtils::ServerTime() % 86400;
    // Moves the time to three seconds before midnight UTC: at second 86000 of the day, the command
    // is "time 397". The gift must still count as collected one second later.
    game().runDebugCommands({"time " + std::to_string(86400 - second - 3)});
    game().run(1);
    EXPECT_GT(gift().time, 0);
    EXPECT_TRUE(happensSoon([] { return gift().time < 1; }));
    game().run(3);
    // The reward shown before midnight is a promise for the next day, so the renewed gift must
    // contain the same item.
    EXPECT_EQ(gift().rewarad.itemId, announced.itemId);
    EXPECT_LE(countRequests(), 2) << "the client must ask only at midnight, not repeatedly";
    ASSERT_NO_FATAL_FAILURE(collectGift());
}

TEST_F(Activities, RemoveAnExpiredOffer) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    // The offer ends in eight seconds. The twelve seconds with failing requests below go past this
    // end, so the client can't learn of it at once.
    bonusEnds = static_cast<int>(TimeUtils::ServerTime()) + 8;
    ActivityProxy::inst().ActivityDataRqst();
    ASSERT_TRUE(showsSoon("BattleMainView/ExtraGemIcon"));
    // The requests fail at first. The client must ask again later.
    game().server().injectFaults({.httpErrorShare = 1, .command = CG_Activity_Data_Rqst::wCmd});
    game().run(12);
    game().server().injectFaults({});
    EXPECT_TRUE(game().waitFor([&] { return !game().shows("BattleMainView/ExtraGemIcon"); }, 60));
    const int before = countRequests();
    game().run(10);
    EXPECT_EQ(countRequests(), before) << "an expired offer must not cause more requests";
    // The variable outlives the test, and other tests expect no offer.
    bonusEnds = 0;
}

}  // namespace
