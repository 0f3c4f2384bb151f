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
        // Start all new behaviours before any is updated. Null entries are destroyed behaviours.
        for (size_t i = 0; i < m_all.size() && m_unstartedCount > 0; ++i) {
            Behaviour* one = m_all[i];
            if (!one || one->m_isStarted || !one->m_isRunning) continue;
            one->m_isStarted = true;
            --m_unstartedCount;
            tryOrLog("start", [one] { one->start(); });
        }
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
        if (!m_hasGaps) return;
        std::erase(m_all, nullptr);
        for (size_t i = 0; i < m_all.size(); ++i) m_all[i]->m_index = i;
        m_hasGaps = false;
    }

    void remove(Behaviour* behaviour) {
        m_all[behaviour->m_index] = nullptr;
        m_hasGaps = true;
        if (!behaviour->m_isStarted) --m_unstartedCount;
    }

    void add(Behaviour* behaviour) {
        behaviour->m_index = m_all.size();
        m_all.push_back(behaviour);
        ++m_unstartedCount;
    }

  private:
    std::vector<Behaviour*> m_all;
    int m_unstartedCount = 0;
    bool m_hasGaps = false;
};

bool Behaviour::canRun() const {
    return m_enabled && m_node && !isDestroyed() && m_node->isActiveInScene();
}

void Behaviour::runAwake() {
    m_isAwake = true;
    BehaviourList::inst().add(this);
    tryOrLog("awake", [this] { awake(); });
}

void Behaviour::updateActivity() {
    if (!m_isAwake && m_node->isActiveInScene()) runAwake();
    const bool now = m_isAwake && canRun();
    if (now == m_isRunning) return;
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
    if (m_isAwake) BehaviourList::inst().remove(this);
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
