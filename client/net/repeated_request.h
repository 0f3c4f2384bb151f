#pragma once

#include <functional>

#include "engine/scene/routine.h"

// Repeats a request that the game can't go on without. The queue may drop the request, or the reply may be an error. So
// it is sent every few seconds until stop() is called.
class RepeatedRequest {
  public:
    template <class Request>
    void start(const Request& request) {
        start(Request::wCmd, [request] { request.Send(0); });
    }
    void stop() { m_repeating.stop(); }

  private:
    void start(int command, std::function<void()> send);
    engine::RoutineHandle m_repeating;
};
