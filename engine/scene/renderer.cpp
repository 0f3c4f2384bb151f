#include "engine/scene/renderer.h"

#include <algorithm>
#include <vector>

#include "engine/base/log.h"
#include "engine/render/canvas.h"
#include "engine/scene/node.h"

namespace engine {

namespace {

struct Seen {
    Renderer* renderer;
    float depth;
    Affine toPixels;
};

void collect(Node* node, const Matrix& parent, const Affine& toPixels, std::vector<Seen>& seen) {
    if (!node->active() || node->isDestroyed()) return;
    const Matrix m = parent * node->localMatrix();
    for (Behaviour* one : node->behaviours()) {
        auto* renderer = dynamic_cast<Renderer*>(one);
        if (renderer && renderer->enabled() && !renderer->isDestroyed())
            seen.push_back({renderer, m.m[14], toPixels * Affine{m.m[0], m.m[1], m.m[4], m.m[5], m.m[12], m.m[13]}});
    }
    for (Node* child : node->children()) collect(child, m, toPixels, seen);
}

}  // namespace

void drawNode(Node* node, Canvas& canvas, const Affine& unitsToPixels) {
    if (!node) return;
    std::vector<Seen> seen;
    collect(node, {}, unitsToPixels, seen);
    // The camera looks along +z: what is further away comes first.
    std::stable_sort(seen.begin(), seen.end(), [](const Seen& a, const Seen& b) {
        return a.renderer->sortingOrder != b.renderer->sortingOrder
                   ? a.renderer->sortingOrder < b.renderer->sortingOrder
                   : a.depth > b.depth;
    });
    for (const Seen& one : seen) {
        canvas.setTransform(one.toPixels);
        guarded("drawing in the scene", [&] { one.renderer->draw(canvas, one.toPixels); });
    }
}

}  // namespace engine
