#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

namespace engine {

// A thread that does one job after the other. It begins with the first one, and is joined when its owner goes.
class Worker {
  public:
    Worker() = default;
    Worker(const Worker&) = delete;
    Worker& operator=(const Worker&) = delete;
    ~Worker() { stop(); }

    void add(std::function<void()> job);
    // Until all jobs are done.
    void finish();
    // Joins after the present job and forgets the others. The next one begins anew.
    void stop();

  private:
    void run();
    std::mutex m_mutex;
    std::condition_variable m_news;
    std::deque<std::function<void()>> m_jobs;
    std::thread m_thread;
    bool m_busy = false, m_stopping = false;
};

}  // namespace engine
