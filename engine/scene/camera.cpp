#include "engine/scene/camera.h"

#include <algorithm>

#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/render/canvas.h"
#include "engine/scene/node.h"
#include "engine/scene/renderer.h"
#include "engine/toolkit/panel.h"
#include "engine/toolkit/root.h"

namespace engine {

static constexpr float designFocus = 68 * 24;  // design units of a scene's unit at a distance of 1

// In the order in which they were made.
static std::vector<Camera*>& cameras() {
    static std::vector<Camera*> all;
    return all;
}

static void drawScene() {
    const Camera* camera = Device::screenWidth() > 0 ? Camera::main() : nullptr;
    // A panel shows the rest above itself.
    if (camera) camera->draw(Canvas::inst(), INT_MIN, ui::Panel::isShowing() ? Renderer::abovePanels - 1 : INT_MAX);
}

Camera::Camera() {
    [[maybe_unused]] static const bool hooked = (Loop::at(Phase::Draw).add(&drawScene), true);
    cameras().push_back(this);
}

Camera::~Camera() {
    std::erase(cameras(), this);
}

Camera* Camera::main() {
    for (Camera* one : cameras())
        if (one->enabled() && !one->isDestroyed() && one->node() && one->node()->activeInScene()) return one;
    return nullptr;
}

float Camera::focus() const {
    return designFocus * ui::Root::inst().scale() * viewport.height;
}

Vec2 Camera::middle() const {
    const ui::Root& root = ui::Root::inst();
    return {root.width() * root.scale() * (viewport.x + viewport.width / 2),
            root.height() * root.scale() * (viewport.y + viewport.height / 2)};
}

Vec3 Camera::worldToScreen(Vec3 point) const {
    const Vec3 seen = node()->worldMatrix().inverse() * point;
    const float closer = focus() / std::max(seen.z, 0.01f);
    return {middle().x + seen.x * closer, middle().y + seen.y * closer, seen.z};
}

Vec3 Camera::screenToWorld(Vec3 point) const {
    const float wider = point.z / focus();
    return node()->worldMatrix() * Vec3{(point.x - middle().x) * wider, (point.y - middle().y) * wider, point.z};
}

void Camera::draw(Canvas& canvas, int firstOrder, int lastOrder) const {
    // Other trees of nodes belong to the UI.
    Node* tree = node();
    while (tree->parent()) tree = tree->parent();
    const ui::Root& root = ui::Root::inst();
    canvas.setMaterial({});
    drawSeen(tree, canvas, Affine{focus(), 0, 0, -focus(), middle().x, root.height() * root.scale() - middle().y},
             node()->worldMatrix().inverse(), firstOrder, lastOrder);
}

Behaviour* Camera::copy() const {
    auto* made = new Camera;
    made->viewport = viewport;
    return made;
}

}  // namespace engine
