#pragma once

#include <functional>
#include <string>

namespace server {

class Context;
struct World;

// Runs the scheduled jobs (job.h), which it keeps in the database.
class Scheduler {
  public:
    explicit Scheduler(World& world) : m_world(world) {}
    void createTable();
    // Moves the world's clock forward by whole weeks if it is days behind the time that the world had reached.
    void correctClock(Context& context);
    // Schedules the jobs that have a period.
    void schedulePeriodicJobs();
    // Runs the jobs whose time has come, in order of time, for a few milliseconds.
    void run();
    // Returns true if the last run() left jobs behind. Requests are then answered without waiting for them.
    bool isBehind() const { return m_isBehind; }

  private:
    // Returns false if no job's time has come.
    bool runNext();
    // `markDone` removes the job from the table, or moves it on. It runs in the job's own context.
    void run(const std::string& name, const std::string& owner, int at, const std::function<void(Context&)>& markDone);
    World& m_world;
    bool m_isBehind = false;
};

}  // namespace server
