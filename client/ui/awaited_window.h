#pragma once

#include <utility>

#include "client/ui/ui_window_manager.h"
#include "engine/base/clock.h"

// A window that opens as soon as its data arrive, unless the player has opened or closed another window by then. Call
// await() when the player taps, and mayOpen() when the data arrive.
class AwaitedWindow {
  public:
    void await() { m_since = engine::Clock::sinceStart(); }
    void cancel() { m_since = never; }
    // Returns whether to open the window now. Also ends the waiting.
    bool mayOpen() {
        const double since = std::exchange(m_since, never);
        return since != never && !uiWindowManager::inst().HasPlayerMovedOn(since);
    }

  private:
    static constexpr double never = -1;
    double m_since = never;
};
