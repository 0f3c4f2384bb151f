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

    BehaviourList() { Loop::at(Phase::Behaviours).add({this, &BehaviourList::step}); }

    void step() {
        // Start all new behaviours before any is updated. Null entries are destroyed behaviours.
        for (size_t i = 0; i < m_all.size() && m_toStart > 0; ++i) {
            Behaviour* one = m_all[i];
            if (!one || one->m_started || !one->m_live) continue;
            one->m_started = true;
            --m_toStart;
            guarded("start", [one] { one->start(); });
        }
        const size_t count = m_all.size();
        for (size_t i = 0; i < count; ++i) {
            Behaviour* one = m_all[i];
            if (!one || !one->m_live || !one->m_started) continue;
            // An exception ends only this behaviour's update.
            try {
                one->update();
            } catch (...) {
                reportCurrentException("update");
            }
        }
        if (!m_holes) return;
        std::erase(m_all, nullptr);
        for (size_t i = 0; i < m_all.size(); ++i) m_all[i]->m_place = i;
        m_holes = false;
    }

    void remove(Behaviour* behaviour) {
        m_all[behaviour->m_place] = nullptr;
        m_holes = true;
        if (!behaviour->m_started) --m_toStart;
    }

    void add(Behaviour* behaviour) {
        behaviour->m_place = m_all.size();
        m_all.push_back(behaviour);
        ++m_toStart;
    }

  private:
    std::vector<Behaviour*> m_all;
    int m_toStart = 0;
    bool m_holes = false;
};

bool Behaviour::running() const {
    return m_enabled && m_node && !isDestroyed() && m_node->activeInScene();
}

void Behaviour::wake() {
    m_woken = true;
    BehaviourList::inst().add(this);
    guarded("awake", [this] { awake(); });
}

void Behaviour::refresh() {
    if (!m_woken && m_node->activeInScene()) wake();
    const bool now = m_woken && running();
    if (now == m_live) return;
    m_live = now;
    guarded(now ? "onEnable" : "onDisable", [this, now] { now ? onEnable() : onDisable(); });
}

void Behaviour::setEnabled(bool enabled) {
    if (enabled == m_enabled) return;
    m_enabled = enabled;
    if (m_node) refresh();
}

void Behaviour::onDestroy() {
    if (m_live) {
        m_live = false;
        guarded("onDisable", [this] { onDisable(); });
    }
    if (m_woken) BehaviourList::inst().remove(this);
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
