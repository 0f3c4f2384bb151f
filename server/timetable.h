#pragma once

#include <chrono>
#include <functional>
#include <string>

namespace server {

class Visit;
struct World;

// The table of what is due; due.h tells how to use it.
class Timetable {
  public:
    explicit Timetable(World& world) : m_world(world) {}
    void open();
    // Adds what comes by itself.
    void begin();
    // Does what is due, in order of time, for a few milliseconds. False when nothing is left; else others come first
    // for as long.
    bool run();

  private:
    bool runNext();
    // `tickOff` writes down that it is done, in the same visit.
    void run(const std::string& what, const std::string& owner, int at, const std::function<void(Visit&)>& tickOff);
    World& m_world;
    std::chrono::steady_clock::time_point m_restsUntil;
};

}  // namespace server
