#pragma once

#include <cstdint>
#include <ctime>

namespace engine {

// The only source of time. It normally follows real time; tests step it by hand, as fast as the machine can. Only the
// frame loop advances it.
class Clock {
  public:
    // Starts a new frame and advances the time: by the real time since the last frame, at most 0.25 s, so that the game
    // doesn't jump after a stall; or, stepped by hand, by exactly `step` seconds.
    static void nextFrame();
    static void stepByHand(double step);
    static void followRealTime();
    static bool isByHand();

    // Duration of the current frame in seconds: scaled by timeScale(), for animations and routines, and unscaled.
    static double deltaTime();
    static double unscaledDeltaTime();
    // Seconds of all frames so far, scaled and unscaled. Use sinceStart() for timeouts.
    static double time();
    static double sinceStart();
    // Real seconds since the first call, with stalls and the device's sleep. By hand, the same as sinceStart().
    static double withPauses();
    static int64_t frame();

    static double timeScale();
    static void setTimeScale(double scale);

    // The wall clock. Stepped by hand, it starts from the real time and advances with the frames.
    static int64_t utcMilliseconds();
    static std::tm localTime();
    static std::tm localTime(int64_t utcMilliseconds);
    static void setUtcMilliseconds(int64_t milliseconds);
};

}  // namespace engine
