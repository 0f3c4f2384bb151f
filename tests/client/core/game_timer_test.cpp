/*
 * Runs the timer manager through frames of chosen length and checks which callbacks fire. The
 * callbacks append their names to one string, which is emptied before a frame runs, so it shows
 * both who fired and in what order. AddTimer() takes the id, the delay in seconds, the callback
 * and the number of callbacks.
 */
#include "client/core/game_timer.h"

#include "tests/client/client_test.h"

namespace {

class Timers : public ClientTest {
  protected:
    engine::Action<> recordAs(const std::string& name) {
        return engine::Action<>([this, name] { fired += name; });
    }
    // Runs a frame of so many seconds. Returns the names of the timers that fired in it.
    std::string firedInFrame(double seconds) {
        fired.clear();
        runFrame(seconds);
        return fired;
    }

    GameTimerManager& timers = GameTimerManager::inst();
    std::string fired;
};

TEST_F(Timers, ATimerIsRemovedAfterItsLastCallback) {
    bool refused = false;
    timers.AddTimer({7, 1, engine::Action<>([&] {
                         fired += "x";
                         // The id is refused here because a timer still counts as present while
                         // its last callback runs.
                         refused = !timers.AddTimer({7, 1, recordAs("again"), 1});
                     }),
                     1});
    EXPECT_EQ(firedInFrame(0.4), "");
    EXPECT_EQ(firedInFrame(0.4), "");
    EXPECT_EQ(firedInFrame(0.4), "x");
    EXPECT_TRUE(refused);
    EXPECT_FALSE(timers.HasTimer(7));
    EXPECT_EQ(firedInFrame(5), "");
}

TEST_F(Timers, TimeBeyondTheDelayCountsForTheNextCallback) {
    timers.AddTimer({1, 1, recordAs("x"), -1});
    // One delay is used up and 1.5 seconds remain, so the tiny next frame fires at 1.51. The 0.51
    // left over grows to 0.91 and then to 1.01.
    EXPECT_EQ(firedInFrame(2.5), "x") << "a timer may run only once a frame";
    EXPECT_EQ(firedInFrame(0.01), "x");
    EXPECT_EQ(firedInFrame(0.4), "");
    EXPECT_EQ(firedInFrame(0.1), "x");
}

TEST_F(Timers, APausedTimerGainsNoTime) {
    timers.AddTimer({1, 1, recordAs("x"), -1});
    EXPECT_EQ(firedInFrame(0.8), "");
    timers.CloseTimer(1);
    EXPECT_EQ(firedInFrame(5), "");
    timers.OpenTimer(1);
    EXPECT_EQ(firedInFrame(0.1), "");
    // 0.8 + 0.1 + 0.15 passes 1 without the 5 seconds of the pause.
    EXPECT_EQ(firedInFrame(0.15), "x");
}

// The retry of a payment uses this: it begins again whenever the store reports.
TEST_F(Timers, ResetKeepsTheOldNumberOfCallbacks) {
    timers.AddTimer({1, 1, recordAs("old"), 3});
    EXPECT_EQ(firedInFrame(1), "old");
    EXPECT_FALSE(timers.AddTimer({1, 1, recordAs("refused"), 10}));
    // The new delay and callback are taken over, but the count is 3 again: not 10, and not the 2
    // that were left.
    timers.AddOrResetTimer({1, 2, recordAs("new"), 10});
    EXPECT_EQ(firedInFrame(1), "");
    for (int i = 0; i < 3; ++i) EXPECT_EQ(firedInFrame(i == 0 ? 1 : 2), "new");
    EXPECT_FALSE(timers.HasTimer(1));
}

TEST_F(Timers, ACallbackMayResetAndRemoveTimers) {
    timers.AddTimer({1, 1, engine::Action<>([this] {
                         fired += "a";
                         timers.AddOrResetTimer({1, 1, recordAs("b"), 5});
                         timers.RemoveTimer(2);
                     }),
                     5});
    timers.AddTimer({2, 1, recordAs("last"), -1});
    EXPECT_EQ(firedInFrame(1), "alast") << "a removed timer must still run in this frame";
    EXPECT_EQ(firedInFrame(1), "");
    EXPECT_EQ(firedInFrame(1), "b") << "a reset timer must wait one delay longer";
}

}  // namespace
