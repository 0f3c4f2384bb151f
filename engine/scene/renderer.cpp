#include "engine/scene/renderer.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/base/log.h"
#include "engine/render/canvas.h"
#include "engine/scene/node.h"

namespace engine {

namespace {

constexpr float minDistance = 0.1f;  // smallest distance from a camera at which something is drawn

Vec3 matrixColumn(const Matrix& m, int i) {
    return {m.m[4 * i], m.m[4 * i + 1], m.m[4 * i + 2]};
}

// Converts a transform to 2D by dropping the depth. `heading` is the +z axis of a node with a HeadingBillboard, or
// null.
Affine flatten(const Matrix& m, const Vec3* heading) {
    const float length = heading ? std::hypot(heading->x, heading->y) : 0;
    if (length < 1e-4f) return {m.m[0], m.m[1], m.m[4], m.m[5], m.m[12], m.m[13]};
    const Vec2 along = Vec2{heading->x, heading->y} * (1 / length);
    const float width = matrixColumn(m, 0).length(), height = matrixColumn(m, 1).length();
    return {along.x * width, along.y * width, -along.y * height, along.x * height, m.m[12], m.m[13]};
}

struct DrawItem {
    Renderer* renderer;
    int order;
    float depth;
    long height;  // in hundredths of a unit, so that tiny differences don't change the order
    Affine toPixels;
};

// A list that reuses the memory of the last one. If a renderer calls drawNode() while drawing, that call gets a new
// list.
class ReusedDrawList {
  public:
    ReusedDrawList() : list(std::move(spareList())) { list.clear(); }
    ~ReusedDrawList() { spareList() = std::move(list); }
    ReusedDrawList(const ReusedDrawList&) = delete;
    ReusedDrawList& operator=(const ReusedDrawList&) = delete;
    std::vector<DrawItem> list;

  private:
    static std::vector<DrawItem>& spareList() {
        static std::vector<DrawItem> one;
        return one;
    }
};

struct RendererCollector {
    const Affine& toPixels;
    const bool perspective;
    const std::function<bool(const Renderer&)>& filter;
    std::vector<DrawItem>& items;

    Affine toScreen(const Matrix& m, const Vec3* heading) const {
        if (!perspective) return toPixels * flatten(m, heading);
        const float scale = 1 / m.m[14];
        return toPixels * Affine::scaling(scale, scale) * flatten(m, heading);
    }

    void addRenderersOf(Node* node, const Matrix& parent, const Vec3* heading) {
        if (!node->active() || node->isDestroyed()) return;
        const Matrix m = parent * node->localMatrix();
        Vec3 own;
        if (!heading && node->getBehaviour<HeadingBillboard>()) {
            own = matrixColumn(m, 2);
            heading = &own;
        }
        const bool visible = !perspective || m.m[14] > minDistance;
        for (Behaviour* one : node->behaviours()) {
            auto* renderer = visible ? dynamic_cast<Renderer*>(one) : nullptr;
            if (renderer && renderer->enabled() && !renderer->isDestroyed() && (!filter || filter(*renderer)))
                items.push_back(
                    {renderer, renderer->sortingOrder, m.m[14], std::lround(m.m[13] * 100), toScreen(m, heading)});
        }
        for (Node* child : node->children()) addRenderersOf(child, m, heading);
    }
};

void sortItems(std::vector<DrawItem>& items) {
    std::ranges::stable_sort(items, [](const DrawItem& a, const DrawItem& b) {
        return a.order != b.order ? a.order < b.order : a.depth > b.depth;
    });
    // Among renderers of the same order and distance, draw the ones that are higher on the screen first.
    for (auto from = items.begin(); from != items.end();) {
        auto to = from + 1;
        while (to != items.end() && to->order == from->order && from->depth - to->depth < 0.01f) ++to;
        std::stable_sort(from, to, [](const DrawItem& a, const DrawItem& b) { return a.height > b.height; });
        from = to;
    }
}

void drawItems(std::vector<DrawItem>& items, Canvas& canvas) {
    sortItems(items);
    const Material material = canvas.material();
    for (const DrawItem& one : items) {
        canvas.setTransform(one.toPixels);
        canvas.setMaterial(material);
        tryOrLog("drawing in the scene", [&] { one.renderer->draw(canvas, one.toPixels); });
    }
}

}  // namespace

Affine flatWorldTransform(Node* node) {
    for (Node* one = node; one; one = one->parent()) {
        if (!one->getBehaviour<HeadingBillboard>()) continue;
        const Vec3 heading = matrixColumn(one->worldMatrix(), 2);
        return flatten(node->worldMatrix(), &heading);
    }
    return flatten(node->worldMatrix(), nullptr);
}

void setSortingOrder(Node* below, int order) {
    for (Node* node : below->withDescendants())
        for (Behaviour* one : node->behaviours())
            if (auto* renderer = dynamic_cast<Renderer*>(one)) renderer->sortingOrder = order;
}

void drawNode(Node* node, Canvas& canvas, const Affine& unitsToPixels) {
    if (!node) return;
    ReusedDrawList items;
    RendererCollector{unitsToPixels, false, nullptr, items.list}.addRenderersOf(node, {}, nullptr);
    drawItems(items.list, canvas);
}

void drawWithPerspective(Node* node, Canvas& canvas, const Affine& unitsToPixels, const Matrix& toCamera,
                         const std::function<bool(const Renderer&)>& filter) {
    ReusedDrawList items;
    RendererCollector{unitsToPixels, true, filter, items.list}.addRenderersOf(node, toCamera, nullptr);
    drawItems(items.list, canvas);
}

}  // namespace engine
