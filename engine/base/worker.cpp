/*
 * Runs queued jobs on one thread, with a mutex around the queue and the flags. A single condition
 * variable tells the thread about new jobs and a stop, and tells finish() that a job has ended.
 */
#include "engine/base/worker.h"

#include <utility>

namespace engine {

void Worker::add(std::function<void()> job) {
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        m_jobs.push_back(std::move(job));
    }
    // finish() may wait on the same condition, so waking just one waiter could miss the thread.
    m_changed.notify_all();
    if (!m_thread.joinable()) m_thread = std::thread(&Worker::run, this);
}

void Worker::run() {
    std::unique_lock<std::mutex> lock(m_mutex);
    for (;;) {
        m_changed.wait(lock, [this] { return m_stopping || !m_jobs.empty(); });
        if (m_stopping) return;
        m_busy = true;
        std::function<void()> job = std::move(m_jobs.front());
        m_jobs.pop_front();
        lock.unlock();
        job();
        job = nullptr;  // destroys what the job has captured, before the lock is taken and the job counts as done
        lock.lock();
        m_busy = false;
        m_changed.notify_all();
    }
}

void Worker::finish() {
    std::unique_lock<std::mutex> lock(m_mutex);
    // The running job has already left the queue, so an empty queue alone isn't enough.
    m_changed.wait(lock, [this] { return !m_busy && m_jobs.empty(); });
}

void Worker::stop() {
    if (!m_thread.joinable()) return;
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        m_stopping = true;
    }
    m_changed.notify_all();
    m_thread.join();
    m_jobs.clear();
    m_stopping = false;
}

}  // namespace engine
