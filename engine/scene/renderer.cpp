#include "engine/scene/renderer.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/base/log.h"
#include "engine/render/canvas.h"
#include "engine/scene/node.h"

namespace engine {

namespace {

constexpr float nearest = 0.1f;  // smallest distance from a camera at which something is drawn

Vec3 column(const Matrix& m, int i) {
    return {m.m[4 * i], m.m[4 * i + 1], m.m[4 * i + 2]};
}

// Converts a transform to 2D, without its depth. `heading` is the +z axis of the node with a Heading, or null.
Affine flat(const Matrix& m, const Vec3* heading) {
    const float length = heading ? std::hypot(heading->x, heading->y) : 0;
    if (length < 1e-4f) return {m.m[0], m.m[1], m.m[4], m.m[5], m.m[12], m.m[13]};
    const Vec2 along = Vec2{heading->x, heading->y} * (1 / length);
    const float width = column(m, 0).length(), height = column(m, 1).length();
    return {along.x * width, along.y * width, -along.y * height, along.x * height, m.m[12], m.m[13]};
}

struct Seen {
    Renderer* renderer;
    int order;
    float depth;
    long height;  // in hundredths of a unit, so that tiny differences don't change the order
    Affine toPixels;
};

// Reuses the memory of the last list. If a renderer calls drawNode() while it is drawn, that call gets a new list.
class Kept {
  public:
    Kept() : list(std::move(last())) { list.clear(); }
    ~Kept() { last() = std::move(list); }
    Kept(const Kept&) = delete;
    Kept& operator=(const Kept&) = delete;
    std::vector<Seen> list;

  private:
    static std::vector<Seen>& last() {
        static std::vector<Seen> one;
        return one;
    }
};

struct Collector {
    const Affine& toPixels;
    const bool perspective;
    const std::function<bool(const Renderer&)>& sees;
    std::vector<Seen>& seen;

    Affine place(const Matrix& m, const Vec3* heading) const {
        if (!perspective) return toPixels * flat(m, heading);
        const float closer = 1 / m.m[14];
        return toPixels * Affine::scaling(closer, closer) * flat(m, heading);
    }

    void add(Node* node, const Matrix& parent, const Vec3* heading) {
        if (!node->active() || node->isDestroyed()) return;
        const Matrix m = parent * node->localMatrix();
        Vec3 own;
        if (!heading && node->get<Heading>()) {
            own = column(m, 2);
            heading = &own;
        }
        const bool visible = !perspective || m.m[14] > nearest;
        for (Behaviour* one : node->behaviours()) {
            auto* renderer = visible ? dynamic_cast<Renderer*>(one) : nullptr;
            if (renderer && renderer->enabled() && !renderer->isDestroyed() && (!sees || sees(*renderer)))
                seen.push_back(
                    {renderer, renderer->sortingOrder, m.m[14], std::lround(m.m[13] * 100), place(m, heading)});
        }
        for (Node* child : node->children()) add(child, m, heading);
    }
};

void sort(std::vector<Seen>& seen) {
    // With equal orders, draw what is further away first.
    std::ranges::stable_sort(
        seen, [](const Seen& a, const Seen& b) { return a.order != b.order ? a.order < b.order : a.depth > b.depth; });
    // At equal distance, draw what is higher on the screen first.
    for (auto from = seen.begin(); from != seen.end();) {
        auto to = from + 1;
        while (to != seen.end() && to->order == from->order && from->depth - to->depth < 0.01f) ++to;
        std::stable_sort(from, to, [](const Seen& a, const Seen& b) { return a.height > b.height; });
        from = to;
    }
}

void draw(std::vector<Seen>& seen, Canvas& canvas) {
    sort(seen);
    const Material material = canvas.material();
    for (const Seen& one : seen) {
        canvas.setTransform(one.toPixels);
        canvas.setMaterial(material);
        guarded("drawing in the scene", [&] { one.renderer->draw(canvas, one.toPixels); });
    }
}

}  // namespace

Affine shownPlace(Node* node) {
    for (Node* one = node; one; one = one->parent()) {
        if (!one->get<Heading>()) continue;
        const Vec3 heading = column(one->worldMatrix(), 2);
        return flat(node->worldMatrix(), &heading);
    }
    return flat(node->worldMatrix(), nullptr);
}

void setSortingOrder(Node* below, int order) {
    for (Node* node : below->withDescendants())
        for (Behaviour* one : node->behaviours())
            if (auto* renderer = dynamic_cast<Renderer*>(one)) renderer->sortingOrder = order;
}

void drawNode(Node* node, Canvas& canvas, const Affine& unitsToPixels) {
    if (!node) return;
    Kept seen;
    Collector{unitsToPixels, false, nullptr, seen.list}.add(node, {}, nullptr);
    draw(seen.list, canvas);
}

void drawSeen(Node* node, Canvas& canvas, const Affine& unitsToPixels, const Matrix& toCamera,
              const std::function<bool(const Renderer&)>& sees) {
    Kept seen;
    Collector{unitsToPixels, true, sees, seen.list}.add(node, toCamera, nullptr);
    draw(seen.list, canvas);
}

}  // namespace engine
