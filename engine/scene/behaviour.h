#pragma once

#include <string_view>

#include "engine/base/ref.h"
#include "engine/scene/routine.h"

namespace engine {

class Node;

// Base class of a node's components. Override what you need: awake() runs once, when the node is first active in the
// scene; start() once, in the next update phase, before any behaviour is updated; update() each frame while the
// behaviour is enabled and its node active. An exception in one of them is logged and ends that call alone.
class Behaviour : public Object {
  public:
    Node* node() const { return m_node; }

    bool enabled() const { return m_enabled; }
    void setEnabled(bool enabled);

    // Starts a routine that ends when the node is destroyed or deactivated. stopRoutine() finds it by its name.
    RoutineHandle startRoutine(Routine routine, std::string name = {});
    void stopRoutine(std::string_view name);
    void stopAllRoutines();

  protected:
    Behaviour() = default;

    virtual void awake() {}
    virtual void start() {}
    virtual void update() {}
    virtual void onEnable() {}
    virtual void onDisable() {}
    // Receives messages from Node::sendMessage(). Compare `method` and ignore unknown ones.
    virtual void onMessage(std::string_view method, std::string_view text) {}
    // Makes a copy for Node::copy(). If this returns null, the node is copied without the behaviour, with a log line.
    virtual Behaviour* copy() const { return nullptr; }

    void onDestroy() override;

  private:
    friend class Node;
    friend class BehaviourList;
    void wake();
    void refresh();
    bool running() const;

    Node* m_node = nullptr;
    size_t m_place = 0;  // index in BehaviourList
    bool m_enabled = true;
    bool m_woken = false;
    bool m_started = false;
    bool m_live = false;  // between onEnable and onDisable
};

}  // namespace engine
