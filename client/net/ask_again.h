#pragma once

#include <functional>

#include "engine/scene/routine.h"

// A request that the game can't go on without. The queue may give it up, or its answer may be an error or unreadable:
// it is sent again every few seconds until somebody calls stop().
class AskAgain {
  public:
    template <class Request>
    void start(const Request& request) {
        start(Request::wCmd, [request] { request.Send(0); });
    }
    void stop() { m_asking.stop(); }

  private:
    void start(int command, std::function<void()> send);
    engine::RoutineHandle m_asking;
};
