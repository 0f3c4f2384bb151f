#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

namespace engine {

// A thread that runs jobs one after another. It starts with the first job. The destructor stops it.
class Worker {
  public:
    Worker() = default;
    Worker(const Worker&) = delete;
    Worker& operator=(const Worker&) = delete;
    ~Worker() { stop(); }

    void add(std::function<void()> job);
    // Waits until all jobs are done.
    void finish();
    // Waits for the current job, drops the others and ends the thread. The next add() starts a new thread.
    void stop();

  private:
    void run();
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::deque<std::function<void()>> m_jobs;
    std::thread m_thread;
    bool m_busy = false, m_stopping = false;
};

}  // namespace engine
