#pragma once

#include "engine/base/action.h"

namespace engine {

// What happens in a frame, in this order.
enum class Phase {
    Input,       // touches, keys, UI events
    Requests,    // finished loads and web requests
    Behaviours,  // scene behaviours in order of creation
    Routines,
    Tweens,  // tweens and transitions
    Layout,
    Draw,     // the scene
    DrawUi,   // above it
    Present,  // the finished picture goes to the screen
    Count
};

// The frame loop. The modules of the engine hook themselves into their phase; whoever owns main() calls frame().
class Loop {
  public:
    static Event<>& at(Phase phase);
    // Moves the clock and runs all phases, then frees what was destroyed. An error ends its phase, not the frame.
    static void frame();
    // Frames with the clock by hand, without waiting: at least `seconds` of game time.
    static void runFor(double seconds);
    // Where nobody looks on, one picture in so many frames is enough; in the others the phases that draw are left out.
    static void drawOneIn(int frames);

    static void quit();
    static bool isQuitting();
};

}  // namespace engine
