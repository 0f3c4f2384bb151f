#pragma once

#include <map>
#include <vector>

#include "client/core/singleton.h"
#include "engine/base/action.h"

// A timer that calls back every `delayed` seconds, `times` times or without end (-1). It calls at most once a frame,
// and carries surplus time over to the next call.
class TimerItem {
  public:
    TimerItem(int id, float delayed, engine::Action<> callBack, int times)
        : m_Id(id), m_Delayed(delayed), m_Times(times), m_CallBack(std::move(callBack)) {}

    int Id() const { return m_Id; }
    void Open() { m_Open = true; }
    // Pauses the timer.
    void Close() { m_Open = false; }
    // Restarts the timer, also its number of calls so far. Keeps the old delay if `delayed` is 0, and the old callback
    // if the new one is empty.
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

// Runs the client's timers. Their owners choose the ids. AddTimer() returns false if the id is in use.
class GameTimerManager : public SingletonMono<GameTimerManager> {
  public:
    float GameStartTime = 0;

    bool AddTimer(const TimerItem& timer);
    // If the id is in use, restarts that timer with the new delay and callback. `times` stays as it was.
    void AddOrResetTimer(const TimerItem& timer);
    // Takes effect after this frame's callbacks.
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
