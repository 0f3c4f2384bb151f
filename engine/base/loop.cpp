#include "engine/base/loop.h"

#include <array>

#include "engine/base/clock.h"
#include "engine/base/log.h"

namespace engine {

static bool quitting = false;

Event<>& Loop::at(Phase phase) {
    static std::array<Event<>, static_cast<size_t>(Phase::Count)> phases;
    return phases[static_cast<size_t>(phase)];
}

void Loop::frame() {
    Clock::nextFrame();
    for (int i = 0; i < static_cast<int>(Phase::Count); ++i)
        guarded("frame", [&] { at(static_cast<Phase>(i)).raise(); });
    Object::releaseDestroyed();
}

void Loop::runFor(double seconds) {
    for (double end = Clock::sinceStart() + seconds; Clock::sinceStart() < end;) frame();
}

void Loop::quit() { quitting = true; }
bool Loop::isQuitting() { return quitting; }

}  // namespace engine
