/*
 * Collects the renderers below a node, sorts them and draws them on a canvas, with or without
 * perspective. RendererCollector walks the tree once, passes the matrices down and stores a flat
 * 2D transform for each renderer to be drawn; drawItems() then draws them from back to front. Both
 * drawing functions share this path and differ in the starting matrix, the filter and the division
 * by distance.
 */
#include "engine/scene/renderer.h"

#include <algorithm>
#include <cmath>
#include <tuple>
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
    // A heading that points straight at the viewer or away has no direction on the screen, so the
    // node is flattened as if it had none.
    if (length < 1e-4f) return {m.m[0], m.m[1], m.m[4], m.m[5], m.m[12], m.m[13]};
    const Vec2 along = Vec2{heading->x, heading->y} * (1 / length);
    const float width = matrixColumn(m, 0).length(), height = matrixColumn(m, 1).length();
    return {along.x * width, along.y * width, -along.y * height, along.x * height, m.m[12], m.m[13]};
}

struct DrawItem {
    Renderer* renderer;
    int order;
    long depth, height;  // in hundredths of a unit, so that tiny differences don't change the order
    Affine toPixels;
};

struct RendererCollector {
    const Affine& toPixels;
    const bool perspective;
    const std::function<bool(const Renderer&)>& filter;
    std::vector<DrawItem>& items;

    Affine toScreen(const Matrix& m, const Vec3* heading) const {
        if (!perspective) return toPixels * flatten(m, heading);
        // At a distance of 2, both the size and the offset from the centre are halved. The caller
        // has to rule out distances near 0 first.
        const float scale = 1 / m.m[14];
        return toPixels * Affine::scaling(scale, scale) * flatten(m, heading);
    }

    void addRenderersOf(Node* node, const Matrix& parent, const Vec3* heading) {
        if (!node->active() || node->isDestroyed()) return;
        const Matrix m = parent * node->localMatrix();
        Vec3 own;
        if (!heading && node->getBehaviour<HeadingBillboard>()) {
            // `heading` may point to this local variable, because the recursion below ends before
            // it goes out of scope.
            own = matrixColumn(m, 2);
            heading = &own;
        }
        // A node behind the camera or too close to it hides just its own renderers; its children
        // are still visited.
        const bool visible = !perspective || m.m[14] > minDistance;
        for (Behaviour* one : node->behaviours()) {
            auto* renderer = visible ? dynamic_cast<Renderer*>(one) : nullptr;
            if (renderer && renderer->enabled() && !renderer->isDestroyed() && (!filter || filter(*renderer)))
                items.push_back({renderer, renderer->sortingOrder, std::lround(m.m[14] * 100),
                                 std::lround(m.m[13] * 100), toScreen(m, heading)});
        }
        for (Node* child : node->children()) addRenderersOf(child, m, heading);
    }
};

void drawItems(std::vector<DrawItem>& items, Canvas& canvas) {
    // Later items cover earlier ones. Among equal orders, a depth of 500 has the key -500 and is
    // drawn before 300; full ties keep the order of the tree walk.
    std::ranges::stable_sort(items, {},
                             [](const DrawItem& one) { return std::tuple(one.order, -one.depth, -one.height); });
    const Material material = canvas.material();
    for (const DrawItem& one : items) {
        canvas.setTransform(one.toPixels);
        // A renderer may have changed the material, so each one starts with the one that the
        // caller set.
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
    std::vector<DrawItem> items;
    RendererCollector{unitsToPixels, false, nullptr, items}.addRenderersOf(node, {}, nullptr);
    drawItems(items, canvas);
}

void drawWithPerspective(Node* node, Canvas& canvas, const Affine& unitsToPixels, const Matrix& toCamera,
                         const std::function<bool(const Renderer&)>& filter) {
    std::vector<DrawItem> items;
    RendererCollector{unitsToPixels, true, filter, items}.addRenderersOf(node, toCamera, nullptr);
    drawItems(items, canvas);
}

}  // namespace engine
