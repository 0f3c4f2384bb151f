#pragma once

#include "engine/base/action.h"

namespace engine {

// The phases of a frame, in this order.
enum class Phase {
    Input,       // touches, keys, UI events
    Requests,    // finished loads and web requests
    Behaviours,  // updates of the scene's behaviours
    Routines,
    Tweens,  // tweens and transitions
    Layout,
    Draw,     // the scene
    DrawUi,   // the UI, above the scene
    Present,  // the finished picture goes to the screen
    Count
};

// The frame loop. Engine modules add listeners to the phases. main() calls frame() until isQuitting() returns true.
class Loop {
  public:
    static Event<>& at(Phase phase);
    // Advances the clock, runs all phases, then frees destroyed objects. An exception ends only the current phase.
    static void frame();
    // Runs frames until the clock has advanced by `seconds`. For tests that step the clock by hand.
    static void runFor(double seconds);
    // Draws only one of every `frames` frames, to save time. The others skip the phases Draw and DrawUi.
    static void setDrawInterval(int frames);

    static void quit();
    static bool isQuitting();
};

}  // namespace engine
