/*
 * Drives the program by raising one event per phase. Modules subscribe through at(), and quit()
 * only sets a flag that the caller of frame() must check.
 */
#include "engine/base/loop.h"

#include <array>

#include "engine/base/clock.h"
#include "engine/base/log.h"

namespace engine {

static bool quitting = false;
static int drawInterval = 1;

Event<>& Loop::at(Phase phase) {
    // Created at the first call, so listeners can be added even during static initialization.
    static std::array<Event<>, static_cast<size_t>(Phase::Count)> phases;
    return phases[static_cast<size_t>(phase)];
}

void Loop::frame() {
    Clock::nextFrame();
    Log::nextFrame();
    static int framesSinceDrawn = 0;
    // With an interval of 3, two frames skip drawing and the third draws.
    const bool draws = ++framesSinceDrawn >= drawInterval;
    if (draws) framesSinceDrawn = 0;
    for (int i = 0; i < static_cast<int>(Phase::Count); ++i) {
        const auto phase = static_cast<Phase>(i);
        if (draws || (phase != Phase::Draw && phase != Phase::DrawUi)) tryOrLog("frame", [&] { at(phase).raise(); });
    }
    // Comes last, after all listeners of the frame have run.
    Object::freeDestroyed();
}

void Loop::setDrawInterval(int frames) {
    drawInterval = frames;
}

void Loop::runFor(double seconds) {
    for (double end = Clock::sinceStart() + seconds; Clock::sinceStart() < end;) frame();
}

void Loop::quit() {
    quitting = true;
}
bool Loop::isQuitting() {
    return quitting;
}

}  // namespace engine
