/*
 * Checks that a stall of 0.3 seconds moves the frame time by at most a quarter of a second but the
 * real time by all of it, and that steps by hand move both without waiting.
 */
#include "engine/base/clock.h"

#include <chrono>
#include <thread>

#include <gtest/gtest.h>

using engine::Clock;

TEST(ClockTest, RealSecondsIncludeStallsThatFrameTimeLeavesOut) {
    Clock::followRealTime();
    Clock::nextFrame();
    const double frameTime = Clock::sinceStart(), real = Clock::realSeconds();
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    Clock::nextFrame();
    EXPECT_LE(Clock::sinceStart() - frameTime, 0.2501);
    EXPECT_GE(Clock::realSeconds() - real, 0.299);
    Clock::stepByHand(1);
    const double byHand = Clock::realSeconds();
    Clock::nextFrame();
    EXPECT_NEAR(Clock::realSeconds() - byHand, 1, 1e-6);
}
