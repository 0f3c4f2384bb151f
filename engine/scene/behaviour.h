#pragma once

#include <string_view>

#include "engine/base/ref.h"
#include "engine/scene/routine.h"

namespace engine {

class Node;

// What a node does. Override what you need: awake() runs once when the node is first active in the scene, start() once
// before the first update and after everybody has woken, update() each frame while enabled and active. An error in one
// of them ends that step alone.
class Behaviour : public Object {
  public:
    Node* node() const { return m_node; }

    bool enabled() const { return m_enabled; }
    void setEnabled(bool enabled);

    // Routines belong to the node: they end with it, and when it is deactivated. A named one can be stopped by name.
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
    // A message sent to the node by name. Overriders compare `method` and ignore what they don't know.
    virtual void onMessage(std::string_view method, std::string_view text) {}
    // A copy for Node::copy(); behaviours that can't be copied return null and are left out, with a line in the log.
    virtual Behaviour* copy() const { return nullptr; }

    void onDestroy() override;

  private:
    friend class Node;
    friend class BehaviourList;
    void wake();
    void refresh();
    bool running() const;

    Node* m_node = nullptr;
    size_t m_place = 0;  // in the list of those that wake
    bool m_enabled = true;
    bool m_woken = false;
    bool m_started = false;
    bool m_live = false;  // between onEnable and onDisable
};

}  // namespace engine
