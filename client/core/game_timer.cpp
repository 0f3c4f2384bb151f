/*
 * Adds up frame time for each timer and calls back when its delay has passed. update() first gives
 * the frame's time to the timers in the order of their ids, then erases those queued for removal.
 * Callbacks run inside that loop, which is why RemoveTimer() only queues an id.
 */
#include "client/core/game_timer.h"

#include <algorithm>

#include "engine/base/clock.h"
#include "engine/base/log.h"

// Leaves m_Open and m_Times alone, so a paused timer stays paused after a reset.
void TimerItem::Reset(float delayed, const engine::Action<>& callBack) {
    m_CurrTime = 0;
    m_CurrTimes = 0;
    if (delayed > 0) m_Delayed = delayed;
    if (callBack) m_CallBack = callBack;
}

void TimerItem::AddTime(float time) {
    if (!m_Open) return;
    m_CurrTime += time;
    if (m_CurrTime < m_Delayed) return;
    if (m_Times != -1 && m_CurrTimes >= m_Times) return;
    // Call a copy, because the callback may reset this timer.
    const engine::Action<> callBack = m_CallBack;
    engine::tryOrLog("timer " + std::to_string(m_Id), callBack);
    // Subtracts one delay instead of setting 0, so that surplus time counts: with a delay of 0.5
    // and a frame of 1.2 seconds, 0.7 remains, and the next frame calls again.
    m_CurrTime -= m_Delayed;
    ++m_CurrTimes;
    if (m_Times != -1 && m_CurrTimes >= m_Times) GameTimerManager::inst().RemoveTimer(m_Id);
}

bool GameTimerManager::AddTimer(const TimerItem& timer) {
    return timers.emplace(timer.Id(), timer).second;
}

void GameTimerManager::AddOrResetTimer(const TimerItem& timer) {
    const auto known = timers.find(timer.Id());
    if (known == timers.end())
        timers.emplace(timer.Id(), timer);
    else
        known->second.Reset(timer);
}

// Until update() erases the timer, HasTimer() still finds the id and AddTimer() refuses it.
void GameTimerManager::RemoveTimer(int id) {
    if (timers.contains(id) && std::find(removeIds.begin(), removeIds.end(), id) == removeIds.end())
        removeIds.push_back(id);
}

void GameTimerManager::CloseTimer(int id) {
    if (const auto known = timers.find(id); known != timers.end()) known->second.Close();
}

void GameTimerManager::OpenTimer(int id) {
    if (const auto known = timers.find(id); known != timers.end()) known->second.Open();
}

void GameTimerManager::update() {
    const float time = static_cast<float>(engine::Clock::deltaTime());
    GameStartTime += time;
    // Callbacks may add timers here, since inserting into a std::map keeps its iterators valid.
    // Erasing the current timer would break the loop, so that waits until the loop is done.
    for (auto& [id, timer] : timers) timer.AddTime(time);
    for (const int id : removeIds) timers.erase(id);
    removeIds.clear();
}

OFFER_METHOD("GameTimerManager::AddTimer",
             [](GameTimerManager& timers, int id, float delay, engine::Action<> callBack, int times) {
                 return timers.AddTimer(TimerItem(id, delay, std::move(callBack), times));
             });
OFFER(GameTimerManager::RemoveTimer);
OFFER(GameTimerManager::CloseTimer);
OFFER(GameTimerManager::OpenTimer);
