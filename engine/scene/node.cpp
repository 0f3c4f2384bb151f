/*
 * Maintains the trees of nodes, their transforms and their activity. A node is listed in its
 * parent's m_children or, without a parent, in rootNodes(), and creating, moving and destroying
 * keep list and m_parent in step. When a node's activity in the scene changes, applyActivity()
 * passes this on to the behaviours of its subtree. World transforms aren't stored but computed up
 * through the parents on each call.
 */
#include "engine/scene/node.h"

#include <algorithm>

#include "engine/base/log.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/routine.h"

namespace engine {

static std::vector<Node*>& rootNodes() {
    static std::vector<Node*> nodes;
    return nodes;
}

Node* Node::create(std::string name, Node* parent) {
    Node* node = new Node(std::move(name));
    // A node created below a destroyed parent is destroyed at once.
    const bool isParentDestroyed = parent && parent->isDestroyed();
    // The node is listed as a root in this case, where onDestroy() then finds and removes it.
    node->m_parent = isParentDestroyed ? nullptr : parent;
    (node->m_parent ? parent->m_children : rootNodes()).push_back(node);
    if (isParentDestroyed) node->destroy();
    return node;
}

const std::vector<Node*>& Node::roots() {
    return rootNodes();
}

// Inactive nodes are passed over, even if their name matches. Among several matches, the first in
// depth-first order wins.
Node* Node::find(std::string_view name) {
    for (Node* root : rootNodes())
        for (Node* node : root->withDescendants())
            if (node->m_name == name && node->isActiveInScene()) return node;
    return nullptr;
}

void Node::destroyAll() {
    while (!rootNodes().empty()) rootNodes().back()->destroy();
}

void Node::onDestroy() {
    // Leaving the list here is what lets the loops in destroyAll() and in the parent's onDestroy()
    // come to an end. Behaviours likewise remove themselves from m_behaviours.
    std::erase(m_parent ? m_parent->m_children : rootNodes(), this);
    m_parent = nullptr;
    stopRoutines(this);
    while (!m_behaviours.empty()) m_behaviours.back()->destroy();
    while (!m_children.empty()) m_children.back()->destroy();
}

void Node::setParent(Node* parent, bool keepWorldTransform) {
    if (parent == m_parent || isDestroyed()) return;
    if (parent && parent->isDestroyed()) return destroy();
    // The walk starts at the new parent itself, so it also catches a node that is to become its
    // own parent. Such a cycle would make every walk up the parents endless.
    for (Node* above = parent; above; above = above->m_parent) {
        if (above != this) continue;
        Log::warning("node " + m_name + " can't be moved below itself or one of its descendants");
        return;
    }
    // Both values depend on the old parent, so they are read before the move.
    const Matrix worldTransform = worldMatrix();
    const bool wasActive = isActiveInScene();
    std::erase(m_parent ? m_parent->m_children : rootNodes(), this);
    m_parent = parent;
    (parent ? parent->m_children : rootNodes()).push_back(this);
    if (keepWorldTransform) {
        const Matrix local = parent ? parent->worldMatrix().inverse() * worldTransform : worldTransform;
        // `column` is the index of the column's first element: 0, 4 or 8 for the x, y and z axes.
        const auto length = [&](int column) {
            return Vec3{local.m[column], local.m[column + 1], local.m[column + 2]}.length();
        };
        const Vec3 x{local.m[0], local.m[1], local.m[2]}, y{local.m[4], local.m[5], local.m[6]};
        const Vec3 normal{x.y * y.z - x.z * y.y, x.z * y.x - x.x * y.z, x.x * y.y - x.y * y.x};
        // A negative product of the three axes means a mirrored transform. Lengths can't show
        // which axis was mirrored, so x takes the sign: a scale of (1, -1, 1) comes back as (-1,
        // 1, 1) with a turn of 180 degrees around z, which is the same matrix.
        const bool mirrored = normal.x * local.m[8] + normal.y * local.m[9] + normal.z * local.m[10] < 0;
        m_position = {local.m[12], local.m[13], local.m[14]};
        m_scale = {mirrored ? -length(0) : length(0), length(4), length(8)};
        // With a scale of zero the rotation can't be recovered, so the old angles stay.
        if (m_scale.x != 0 && m_scale.y != 0 && m_scale.z != 0) {
            const float k = 57.29578f;
            // Rounding can push the quotient slightly past 1, for which asin() would return NaN.
            const float sinX = std::clamp(-local.m[9] / m_scale.z, -1.f, 1.f);
            m_euler = {std::asin(sinX) * k, std::atan2(local.m[8], local.m[10]) * k,
                       std::atan2(local.m[1] / m_scale.x, local.m[5] / m_scale.y) * k};
        }
    }
    if (isActiveInScene() != wasActive) applyActivity(!wasActive);
}

Node* Node::child(std::string_view path) const {
    const size_t slash = path.find('/');
    const std::string_view first = path.substr(0, slash);
    for (Node* one : m_children) {
        // Only the first child with this name is followed. If the rest of the path is missing
        // below it, the result is null, even if a later sibling has the same name.
        if (one->m_name != first) continue;
        return slash == std::string_view::npos ? one : one->child(path.substr(slash + 1));
    }
    return nullptr;
}

std::vector<Node*> Node::withDescendants() {
    std::vector<Node*> all{this};
    for (size_t i = 0; i < all.size(); ++i) {
        // Insert children right behind their parent, which gives depth-first order.
        const std::vector<Node*>& below = all[i]->m_children;
        // If A has the children B and C, and B has D, the list grows from A to A, B, C and then to
        // A, B, D, C.
        all.insert(all.begin() + static_cast<std::ptrdiff_t>(i) + 1, below.begin(), below.end());
    }
    return all;
}

void Node::destroyAfter(double seconds) {
    // The Ref covers the case that the node is destroyed before the time is up.
    runAfter(seconds, [self = Ref<Node>(this)] {
        if (self) self->destroy();
    });
}

bool Node::isActiveInScene() const {
    for (const Node* node = this; node; node = node->m_parent)
        if (!node->m_active || node->isDestroyed()) return false;
    return true;
}

void Node::setActive(bool active) {
    if (active == m_active || isDestroyed()) return;
    const bool wasActive = isActiveInScene();
    m_active = active;
    // Below an inactive parent only the flag changes, and no hooks run.
    if (isActiveInScene() != wasActive) applyActivity(active);
}

void Node::applyActivity(bool now) {
    // Iterate over copies of the lists, because the behaviours' hooks may add or destroy nodes and behaviours.
    std::vector<Ref<Node>> all;
    for (Node* node : withDescendants()) all.emplace_back(node);
    for (const Ref<Node>& node : all) {
        // Skips nodes that don't follow the change, such as a child that is switched off itself,
        // and those that an earlier hook has switched back.
        if (!node || node->isActiveInScene() != now) continue;
        if (!now) stopRoutines(node.get());
        std::vector<Ref<Behaviour>> behaviours(node->m_behaviours.begin(), node->m_behaviours.end());
        for (const Ref<Behaviour>& behaviour : behaviours)
            if (behaviour) behaviour->updateActivity();
    }
}

void Node::attach(Behaviour* behaviour) {
    behaviour->m_node = this;
    m_behaviours.push_back(behaviour);
    // The behaviour is attached first even to a destroyed node, because its onDestroy() uses
    // m_node to leave the list.
    if (isDestroyed()) return behaviour->destroy();
    behaviour->updateActivity();
}

void Node::sendMessage(std::string_view method, std::string_view text) {
    // A copy, because a receiver may add or destroy behaviours of this node.
    std::vector<Ref<Behaviour>> receivers(m_behaviours.begin(), m_behaviours.end());
    for (const Ref<Behaviour>& one : receivers)
        if (one) tryOrLog(method, [&] { one->onMessage(method, text); });
}

Matrix Node::localMatrix() const {
    return Matrix::composeTransform(m_position, m_euler, m_scale);
}

Matrix Node::worldMatrix() const {
    return m_parent ? m_parent->worldMatrix() * localMatrix() : localMatrix();
}

Vec3 Node::position() const {
    return m_parent ? m_parent->worldMatrix() * m_position : m_position;
}

void Node::setPosition(Vec3 position) {
    m_position = m_parent ? m_parent->worldMatrix().inverse() * position : position;
}

void Node::moveLocal(Vec3 offset) {
    // The offset follows the node's own axes but ignores its scale.
    m_position = m_position + Matrix::composeTransform({}, m_euler, {1, 1, 1}) * offset;
}

void Node::lookAt(Vec3 point) {
    // Computed in the parent's space, in which m_euler applies. The +z axis is turned to the
    // point: the direction (1, 0, 0) gives (0, 90, 0), and (0, 1, 1) gives (-45, 0, 0).
    const Vec3 direction = m_parent ? m_parent->worldMatrix().inverse() * point - m_position : point - m_position;
    if (direction.length() == 0) return;
    const float k = 57.29578f;
    m_euler = {-std::atan2(direction.y, std::hypot(direction.x, direction.z)) * k,
               std::atan2(direction.x, direction.z) * k, 0};
}

}  // namespace engine
