#pragma once

#include <string_view>

#include "engine/base/ref.h"
#include "engine/scene/routine.h"

namespace engine {

class Node;

// Base class of a node's components. Override the hooks that you need. awake() runs once, when the node is first active
// in the scene. start() runs once, before the first update(). update() runs each frame while the behaviour is enabled
// and its node is active. If a hook throws, the exception is logged, and later hooks still run.
class Behaviour : public Object {
  public:
    Node* node() const { return m_node; }

    bool enabled() const { return m_enabled; }
    void setEnabled(bool enabled);

    // Starts a routine that ends when the node is destroyed or deactivated. stopRoutine(name) stops it earlier.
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
    // Receives messages from Node::sendMessage(). Ignore each `method` that you don't know.
    virtual void onMessage(std::string_view method, std::string_view text) {}

    void onDestroy() override;

  private:
    friend class Node;
    friend class BehaviourList;
    void updateActivity();

    Node* m_node = nullptr;
    bool m_enabled = true;
    bool m_isAwake = false;
    bool m_isStarted = false;
    bool m_isRunning = false;  // true between onEnable() and onDisable()
};

}  // namespace engine
