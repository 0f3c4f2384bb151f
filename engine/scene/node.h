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

// A node of the scene graph. It owns its children and behaviours. Nodes without a parent are the roots of the scene.
// The x axis points right, y up, and z away from the viewer.
class Node : public Object {
  public:
    static Node* create(std::string name, Node* parent = nullptr);

    // Returns the first active node of that name in the whole scene, or null.
    static Node* find(std::string_view name);
    static const std::vector<Node*>& roots();
    // Destroys the whole scene. Call it before the program exits.
    static void destroyAll();

    const std::string& name() const { return m_name; }
    void setName(std::string name) { m_name = std::move(name); }

    Node* parent() const { return m_parent; }
    // Moves the node below another parent, or makes it a root if `parent` is null. The node stays where it is in the
    // world. If `keepWorldTransform` is false, it keeps its local transform instead.
    void setParent(Node* parent, bool keepWorldTransform = true);
    const std::vector<Node*>& children() const { return m_children; }
    // Returns a child by its name, or a deeper descendant by its path, such as "body/head". Null if there is none.
    Node* child(std::string_view path) const;
    // Returns this node and all its descendants, including inactive ones. Parents come before their children.
    std::vector<Node*> withDescendants();

    void destroyAfter(double seconds);

    bool active() const { return m_active; }
    // Whether the node and all its ancestors are active.
    bool isActiveInScene() const;
    void setActive(bool active);

    Vec3 localPosition() const { return m_position; }
    Vec3 localEuler() const { return m_euler; }
    Vec3 localScale() const { return m_scale; }
    void setLocalPosition(Vec3 position) { m_position = position; }
    void setLocalEuler(Vec3 degrees) { m_euler = degrees; }
    void setLocalScale(Vec3 scale) { m_scale = scale; }
    Vec3 position() const;
    void setPosition(Vec3 position);
    // Moves the node by an offset along its own axes.
    void moveLocal(Vec3 offset);
    void lookAt(Vec3 point);
    Matrix localMatrix() const;
    Matrix worldMatrix() const;

    // Creates a behaviour and adds it to the node. Its awake() runs when the node is first active in the scene.
    template <class T, class... Args>
    T* addBehaviour(Args&&... args) {
        T* behaviour = new T(std::forward<Args>(args)...);
        attach(behaviour);
        return behaviour;
    }
    // Returns the node's first behaviour of type T, or null.
    template <class T>
    T* getBehaviour() const {
        for (Behaviour* one : m_behaviours)
            if (T* found = dynamic_cast<T*>(one)) return found;
        return nullptr;
    }
    // Returns the first behaviour of type T on this node or its descendants, or null. Skips inactive nodes by default.
    template <class T>
    T* findInTree(bool includeInactive = false) {
        for (Node* node : withDescendants())
            if (includeInactive || node->isActiveInScene())
                if (T* found = node->getBehaviour<T>()) return found;
        return nullptr;
    }
    const std::vector<Behaviour*>& behaviours() const { return m_behaviours; }

    // Calls onMessage() of each behaviour of this node.
    void sendMessage(std::string_view method, std::string_view text = {});

  protected:
    void onDestroy() override;

  private:
    friend class Behaviour;
    explicit Node(std::string name) : m_name(std::move(name)) {}
    void attach(Behaviour* behaviour);
    void applyActivity(bool now);

    std::string m_name;
    Node* m_parent = nullptr;
    std::vector<Node*> m_children;
    std::vector<Behaviour*> m_behaviours;
    Vec3 m_position, m_euler, m_scale{1, 1, 1};
    bool m_active = true;
};

}  // namespace engine
