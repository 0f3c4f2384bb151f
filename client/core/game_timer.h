#pragma once

#include <map>
#include <vector>

#include "client/core/singleton.h"
#include "engine/base/action.h"

// One timer: calls back after a delay, a number of times or for ever (-1). Time beyond the delay is carried over; it
// fires at most once a frame.
class TimerItem {
  public:
    TimerItem(int id, float delayed, engine::Action<> callBack, int times)
        : m_Id(id), m_Delayed(delayed), m_Times(times), m_CallBack(std::move(callBack)) {}

    int Id() const { return m_Id; }
    bool IsOpen() const { return m_Open; }
    void Open() { m_Open = true; }
    // Paused: no time gathers.
    void Close() { m_Open = false; }
    // Starts over with another delay (above 0) and callback (when given); the count stays.
    void Reset(float delayed, const engine::Action<>& callBack);
    void Reset(const TimerItem& item) { Reset(item.m_Delayed, item.m_CallBack); }
    void AddTime(float time);

  private:
    int m_Id;
    bool m_Open = true;
    float m_Delayed;
    int m_Times;
    engine::Action<> m_CallBack;
    float m_CurrTime = 0;
    int m_CurrTimes = 0;
};

// Runs the timers of the client, each under an id that its owner chose. An id in use refuses a second timer.
class GameTimerManager : public SingletonMono<GameTimerManager> {
  public:
    float GameStartTime = 0;

    bool AddTimer(const TimerItem& timer);
    // On an id in use: that timer starts over with the new one's delay and callback, keeping its count.
    void AddOrResetTimer(const TimerItem& timer);
    // Takes effect at the end of the step.
    void RemoveTimer(int id);
    void CloseTimer(int id);
    void OpenTimer(int id);
    bool HasTimer(int id) const { return timers.contains(id); }

  protected:
    void update() override;

  private:
    std::map<int, TimerItem> timers;
    std::vector<int> removeIds;
};
