#pragma once

#include <cstdint>
#include <ctime>

namespace engine {

// The only source of time. It advances once a frame, normally by the real time that has passed. After a test has called
// stepByHand(), each frame advances the clock by a fixed time instead.
class Clock {
  public:
    // Starts a new frame and advances the time. Only the frame loop calls it. In real time, a frame counts as 0.25 s at
    // most, so that the game doesn't jump after a stall.
    static void nextFrame();
    static void stepByHand(double step);
    static void followRealTime();
    static bool isSteppedByHand();

    // Duration of the current frame in seconds, multiplied by timeScale(). For animations and routines.
    static double deltaTime();
    static double unscaledDeltaTime();
    static double time();        // the sum of deltaTime() so far
    static double sinceStart();  // the sum of unscaledDeltaTime() so far; use it for timeouts
    // Real seconds since the first call, including all stalls and the time while the device sleeps. While tests step
    // the clock, this is the same as sinceStart().
    static double realSeconds();
    static int64_t frame();

    static double timeScale();
    static void setTimeScale(double scale);

    // The date and time, in milliseconds since 1970. While tests step the clock, it advances with the frames.
    static int64_t utcMilliseconds();
    static std::tm localTime(int64_t utcMilliseconds);
    static void setUtcMilliseconds(int64_t milliseconds);
};

}  // namespace engine
