/*
 * Turns the system's clocks, or a fixed step, into one consistent time per frame. nextFrame()
 * writes the deltas and sums into the shared `state`, and the frame getters only read them, so
 * their values stay the same until the next frame. realSeconds() and utcMilliseconds() ask the
 * system directly, unless the clock is stepped by hand; then they follow the frames too.
 */
#include "engine/base/clock.h"

#include <algorithm>
#include <chrono>

namespace engine {

namespace {

struct ClockState {
    bool byHand = false;
    double step = 1.0 / 60;
    double scale = 1;
    double delta = 0;
    double scaledDelta = 0;
    double time = 0;
    double sinceStart = 0;
    int64_t frame = 0;
    // What utcMilliseconds() adds to the system's time or, while tests step the clock, to sinceStart.
    double wallOffset = 0;
    std::chrono::steady_clock::time_point lastFrameAt = std::chrono::steady_clock::now();
};
ClockState state;

int64_t systemMilliseconds() {
    using namespace std::chrono;
    return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
}

double secondsSinceBoot() {
#ifdef CLOCK_BOOTTIME
    // Unlike the steady clock on Linux, CLOCK_BOOTTIME goes on counting while the device is
    // suspended.
    std::timespec now{};
    clock_gettime(CLOCK_BOOTTIME, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) / 1e9;
#else
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
#endif
}

}  // namespace

void Clock::nextFrame() {
    if (state.byHand) {
        state.delta = state.step;
    } else {
        auto now = std::chrono::steady_clock::now();
        // The rest of a stall is dropped, not carried over, because lastFrameAt moves to `now`:
        // after 2 s, time advances by 0.25 s once.
        state.delta = std::min(0.25, std::chrono::duration<double>(now - state.lastFrameAt).count());
        state.lastFrameAt = now;
    }
    state.scaledDelta = state.delta * state.scale;
    state.sinceStart += state.delta;
    state.time += state.scaledDelta;
    ++state.frame;
}

void Clock::stepByHand(double step) {
    // Lets the date go on from the system's current time. At 1,000,000 ms and sinceStart 20 s, the
    // offset is 980,000, so utcMilliseconds() still gives 1,000,000. A further call changes only
    // the step.
    if (!state.byHand) state.wallOffset = static_cast<double>(systemMilliseconds()) - state.sinceStart * 1000;
    state.byHand = true;
    state.step = step;
}

void Clock::followRealTime() {
    // The offset of a stepped clock holds a whole date. Added to the system's time, it would count
    // the date twice.
    if (state.byHand) state.wallOffset = 0;
    state.byHand = false;
    // Otherwise the first real frame would include the time spent stepping by hand.
    state.lastFrameAt = std::chrono::steady_clock::now();
}

bool Clock::isSteppedByHand() {
    return state.byHand;
}
double Clock::deltaTime() {
    return state.scaledDelta;
}
double Clock::unscaledDeltaTime() {
    return state.delta;
}
double Clock::time() {
    return state.time;
}
double Clock::sinceStart() {
    return state.sinceStart;
}
double Clock::realSeconds() {
    if (state.byHand) return state.sinceStart;
    static const double start = secondsSinceBoot();
    return secondsSinceBoot() - start;
}
int64_t Clock::frame() {
    return state.frame;
}
double Clock::timeScale() {
    return state.scale;
}
void Clock::setTimeScale(double scale) {
    // A negative scale would make time() run backwards. With 0, time() stands still while
    // sinceStart() goes on.
    state.scale = std::max(0.0, scale);
}

int64_t Clock::utcMilliseconds() {
    if (state.byHand) return static_cast<int64_t>(state.wallOffset + state.sinceStart * 1000);
    return systemMilliseconds() + static_cast<int64_t>(state.wallOffset);
}

std::tm Clock::localTime(int64_t utcMilliseconds) {
    std::time_t seconds = static_cast<std::time_t>(utcMilliseconds / 1000);
    std::tm local{};
    localtime_r(&seconds, &local);
    return local;
}

void Clock::setUtcMilliseconds(int64_t milliseconds) {
    // Adds only the difference, because utcMilliseconds() already includes the old offset. So this
    // works in both modes.
    state.wallOffset += static_cast<double>(milliseconds - utcMilliseconds());
}

}  // namespace engine
