/*
 * Decides when the hooks of behaviours run. Node calls updateActivity() whenever a behaviour's
 * activity may have changed, and the first call in an active node puts the behaviour into
 * BehaviourList. The list then runs once in each Behaviours phase, with all pending start() calls
 * before the first update().
 */
#include "engine/scene/behaviour.h"

#include <vector>

#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/scene/node.h"

namespace engine {

// Updates all behaviours each frame, in the order in which their awake() was called.
class BehaviourList {
  public:
    static BehaviourList& inst() {
        static BehaviourList* one = new BehaviourList;
        return *one;
    }

    BehaviourList() { Loop::at(Phase::Behaviours).add({this, &BehaviourList::updateAll}); }

    void updateAll() {
        // Start all new behaviours before any is updated.
        for (size_t i = 0; i < m_all.size(); ++i) {
            // The loop reads size() anew, so a behaviour that is added by a start() here is
            // started in the same pass.
            Behaviour* one = m_all[i];
            if (!one || one->m_isStarted || !one->m_isRunning) continue;
            one->m_isStarted = true;
            tryOrLog("start", [one] { one->start(); });
        }
        // Behaviours added during an update() wait for the next frame, because they haven't been
        // started yet.
        const size_t count = m_all.size();
        for (size_t i = 0; i < count; ++i) {
            Behaviour* one = m_all[i];
            if (!one || !one->m_isRunning || !one->m_isStarted) continue;
            // An exception ends only this behaviour's update.
            try {
                one->update();
            } catch (...) {
                logCurrentException("update");
            }
        }
        // Null entries are removed only after both loops, so that the indexes stay valid.
        std::erase_if(m_all, [](const Ref<Behaviour>& one) { return !one; });
    }

    void add(Behaviour* behaviour) { m_all.emplace_back(behaviour); }

  private:
    std::vector<Ref<Behaviour>> m_all;
};

void Behaviour::updateActivity() {
    if (!m_isAwake && m_node->isActiveInScene()) {
        m_isAwake = true;
        BehaviourList::inst().add(this);
        tryOrLog("awake", [this] { awake(); });
    }
    // Computed after awake(), which may itself disable or destroy the behaviour.
    const bool now = m_isAwake && m_enabled && !isDestroyed() && m_node->isActiveInScene();
    if (now == m_isRunning) return;
    // Set before the hook runs, so that a nested call from the hook sees the new state and doesn't
    // repeat it.
    m_isRunning = now;
    tryOrLog(now ? "onEnable" : "onDisable", [this, now] { now ? onEnable() : onDisable(); });
}

void Behaviour::setEnabled(bool enabled) {
    if (enabled == m_enabled) return;
    m_enabled = enabled;
    if (m_node) updateActivity();
}

void Behaviour::onDestroy() {
    if (m_isRunning) {
        m_isRunning = false;
        tryOrLog("onDisable", [this] { onDisable(); });
    }
    if (m_node) std::erase(m_node->m_behaviours, this);
}

RoutineHandle Behaviour::startRoutine(Routine routine, std::string name) {
    return engine::startRoutine(m_node, std::move(routine), std::move(name));
}
void Behaviour::stopRoutine(std::string_view name) {
    stopRoutines(m_node, name);
}
void Behaviour::stopAllRoutines() {
    stopRoutines(m_node);
}

}  // namespace engine
