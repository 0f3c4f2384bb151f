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

// The frame loop. Engine modules register for their phase; the main loop calls frame().
class Loop {
  public:
    static Event<>& at(Phase phase);
    // Advances the clock, runs all phases, then frees destroyed objects. An exception ends its phase, not the frame.
    static void frame();
    // Runs frames without pause until `seconds` have passed on the clock. For a clock that is stepped by hand.
    static void runFor(double seconds);
    // Draws only one in so many frames, to save time when nobody is watching: the others skip Draw and DrawUi.
    static void drawOneIn(int frames);

    static void quit();
    static bool isQuitting();
};

}  // namespace engine
