#pragma once

namespace server {

class Context;
struct ServerState;

// Runs the scheduled jobs (job.h), which are stored in the database.
class Scheduler {
  public:
    explicit Scheduler(ServerState& serverState) : m_serverState(serverState) {}
    void createTable();
    // Corrects the server's clock at the start if the machine's clock was set back by several days. See scheduler.cpp.
    void correctClock(Context& context);
    // Schedules the jobs that have a period.
    void schedulePeriodicJobs();
    // Runs the jobs whose time has come, the earliest first, but for a few milliseconds only.
    void run();
    // Returns whether the last run() left jobs undone. Requests are then answered before these jobs run.
    bool isBehind() const { return m_isBehind; }

  private:
    // Runs the job with the earliest time. Returns false if no job's time has come.
    bool runNextJob();
    ServerState& m_serverState;
    bool m_isBehind = false;
    int m_pauseEnd = 0;  // Unix second; until then no job runs, because the database can't be written
};

}  // namespace server
