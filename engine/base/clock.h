#pragma once

#include <cstdint>
#include <ctime>

namespace engine {

// The one source of time. In a window it follows real time; tests and practice runs step it by hand, as fast as the
// machine goes. Only the frame loop moves it.
class Clock {
  public:
    // Starts a new frame. Real time: the time since the last frame, at most 0.25 s, so that a stalled machine doesn't
    // make the game jump. By hand: exactly `step` seconds.
    static void nextFrame();
    static void stepByHand(double step);
    static void followRealTime();
    static bool isByHand();

    // Seconds of the current frame, scaled by timeScale (animations, routines) and not.
    static double deltaTime();
    static double unscaledDeltaTime();
    // Scaled game time and unscaled time since the start. The latter never goes back: time-outs and limits use it.
    static double time();
    static double sinceStart();
    // Real time since the start, that of stalls and of a sleeping device too. By hand it goes with the frames.
    static double withPauses();
    static int64_t frame();

    static double timeScale();
    static void setTimeScale(double scale);

    // The wall clock; by hand it runs with the frames from where it stood.
    static int64_t utcMilliseconds();
    static std::tm localTime();
    static std::tm localTime(int64_t utcMilliseconds);
    static void setUtcMilliseconds(int64_t milliseconds);
};

}  // namespace engine
