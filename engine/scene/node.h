#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

#include "engine/base/math.h"
#include "engine/base/ref.h"

namespace engine {

class Behaviour;

// A named place in the scene: it has a parent, ordered children and behaviours, and stands somewhere in the world
// (x right, y up, the camera looks along +z). Nodes without a parent are the scene's roots. A node owns its children
// and behaviours.
class Node : public Object {
  public:
    static Node* create(std::string name, Node* parent = nullptr);

    // Search in the whole scene by name, inactive nodes left out; null when there is none.
    static Node* find(std::string_view name);
    static const std::vector<Node*>& roots();
    // Ends the whole scene, before the program does.
    static void destroyAll();

    const std::string& name() const { return m_name; }
    void setName(std::string name) { m_name = std::move(name); }

    Node* parent() const { return m_parent; }
    // Keeps the place in the world, or the one relative to the parent.
    void setParent(Node* parent, bool keepWorldPlace = true);
    const std::vector<Node*>& children() const { return m_children; }
    // By direct name, or by a path of names with '/'.
    Node* child(std::string_view path) const;
    // All below this node, inactive ones too, parents before their children; the node itself is the first.
    std::vector<Node*> withDescendants();

    // A copy of the node with everything below it, active flags included.
    Node* copy(Node* parent) const;
    void destroyAfter(double seconds);

    bool active() const { return m_active; }
    // Whether the node and all its parents are active.
    bool activeInScene() const;
    void setActive(bool active);

    Vec3 localPosition() const { return m_position; }
    Vec3 localEuler() const { return m_euler; }
    Vec3 localScale() const { return m_scale; }
    void setLocalPosition(Vec3 position) { m_position = position; }
    void setLocalEuler(Vec3 degrees) { m_euler = degrees; }
    void setLocalScale(Vec3 scale) { m_scale = scale; }
    Vec3 position() const;
    void setPosition(Vec3 position);
    // Moves along its own axes.
    void moveLocal(Vec3 offset);
    void lookAt(Vec3 point);
    Matrix localMatrix() const;
    Matrix worldMatrix() const;

    // Behaviours are woken when the node is first active in the scene.
    template <class T, class... Args>
    T* add(Args&&... args) {
        T* behaviour = new T(std::forward<Args>(args)...);
        attach(behaviour);
        return behaviour;
    }
    // The first of a kind, or null.
    template <class T>
    T* get() const {
        for (Behaviour* one : m_behaviours)
            if (T* found = dynamic_cast<T*>(one)) return found;
        return nullptr;
    }
    // The first of a kind here or below, in the order of withDescendants().
    template <class T>
    T* getInChildren(bool inactiveToo = false) {
        for (Node* node : withDescendants())
            if (inactiveToo || node->activeInScene())
                if (T* found = node->get<T>()) return found;
        return nullptr;
    }
    const std::vector<Behaviour*>& behaviours() const { return m_behaviours; }

    // Calls Behaviour::onMessage of all behaviours here; without a receiver nothing happens.
    void sendMessage(std::string_view method, std::string_view text = {});

  protected:
    void onDestroy() override;

  private:
    friend class Behaviour;
    explicit Node(std::string name) : m_name(std::move(name)) {}
    void attach(Behaviour* behaviour);
    void activeChanged(bool now);

    std::string m_name;
    Node* m_parent = nullptr;
    std::vector<Node*> m_children;
    std::vector<Behaviour*> m_behaviours;
    Vec3 m_position, m_euler, m_scale{1, 1, 1};
    bool m_active = true;
};

}  // namespace engine
