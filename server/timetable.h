#pragma once

#include <functional>
#include <string>

namespace server {

class Context;
struct World;

// The table of what is due; due.h tells how to use it.
class Timetable {
  public:
    explicit Timetable(World& world) : m_world(world) {}
    void open();
    // The world's clock never falls far behind the time that was reached.
    void keepUp(Context& context);
    // Adds what comes by itself.
    void begin();
    // Does what is due, in order of time, for a few milliseconds.
    void run();
    // There is more. Who asks doesn't wait for it then.
    bool isBehind() const { return m_isBehind; }

  private:
    bool runNext();
    // `tickOff` writes down that it is done, in the same context.
    void run(const std::string& what, const std::string& owner, int at, const std::function<void(Context&)>& tickOff);
    World& m_world;
    bool m_isBehind = false;
};

}  // namespace server
