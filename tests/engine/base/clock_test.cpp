#include "engine/base/clock.h"

#include <chrono>
#include <thread>

#include <gtest/gtest.h>

using engine::Clock;

// A frame never lasts long for the game; what was promised by the clock comes in time all the same.
TEST(ClockTest, CountsPausesThatFramesLeaveOut) {
    Clock::followRealTime();
    Clock::nextFrame();
    const double frames = Clock::sinceStart(), real = Clock::withPauses();
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    Clock::nextFrame();
    EXPECT_LE(Clock::sinceStart() - frames, 0.2501);
    EXPECT_GE(Clock::withPauses() - real, 0.299);
    Clock::stepByHand(1);
    const double byHand = Clock::withPauses();
    Clock::nextFrame();
    EXPECT_DOUBLE_EQ(Clock::withPauses() - byHand, 1);
}
