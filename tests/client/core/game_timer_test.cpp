#include "client/core/game_timer.h"

#include "tests/client/client_test.h"

namespace {

class Timers : public ClientTest {
  protected:
    engine::Action<> fire(const std::string& name) {
        return engine::Action<>([this, name] { fired += name; });
    }
    // How often anything fired in a frame of so many seconds.
    std::string after(double seconds) {
        fired.clear();
        frame(seconds);
        return fired;
    }

    GameTimerManager& timers = GameTimerManager::inst();
    std::string fired;
};

TEST_F(Timers, FiresOnceAndLeavesAfterTheStep) {
    bool refused = false;
    timers.AddTimer({7, 1, engine::Action<>([&] {
                         fired += "x";
                         refused = !timers.AddTimer({7, 1, fire("again"), 1});
                     }),
                     1});
    EXPECT_EQ(after(0.4), "");
    EXPECT_EQ(after(0.4), "");
    EXPECT_EQ(after(0.4), "x");
    EXPECT_TRUE(refused);
    EXPECT_FALSE(timers.HasTimer(7));
    EXPECT_EQ(after(5), "");
}

TEST_F(Timers, CarriesOverWhatIsBeyondTheDelay) {
    timers.AddTimer({1, 1, fire("x"), -1});
    EXPECT_EQ(after(2.5), "x") << "at most once a frame";
    EXPECT_EQ(after(0.01), "x");
    EXPECT_EQ(after(0.4), "");
    EXPECT_EQ(after(0.1), "x");
}

TEST_F(Timers, PausedGathersNoTime) {
    timers.AddTimer({1, 1, fire("x"), -1});
    EXPECT_EQ(after(0.8), "");
    timers.CloseTimer(1);
    EXPECT_EQ(after(5), "");
    timers.OpenTimer(1);
    EXPECT_EQ(after(0.1), "");
    EXPECT_EQ(after(0.15), "x");
}

// A payment retry starts over whenever the store reports again.
TEST_F(Timers, ResetStartsOverWithTheOldCount) {
    timers.AddTimer({1, 1, fire("old"), 3});
    EXPECT_EQ(after(1), "old");
    EXPECT_FALSE(timers.AddTimer({1, 1, fire("refused"), 10}));
    timers.AddOrResetTimer({1, 2, fire("new"), 10});
    EXPECT_EQ(after(1), "");
    for (int i = 0; i < 3; ++i) EXPECT_EQ(after(i == 0 ? 1 : 2), "new");
    EXPECT_FALSE(timers.HasTimer(1));
}

TEST_F(Timers, MayResetAndRemoveWhileOneFires) {
    timers.AddTimer({1, 1, engine::Action<>([this] {
                         fired += "a";
                         timers.AddOrResetTimer({1, 1, fire("b"), 5});
                         timers.RemoveTimer(2);
                     }),
                     5});
    timers.AddTimer({2, 1, fire("last"), -1});
    EXPECT_EQ(after(1), "alast") << "removal waits for the end of the step";
    EXPECT_EQ(after(1), "");
    EXPECT_EQ(after(1), "b") << "it owes the delay that had passed before it was reset";
}

}  // namespace
