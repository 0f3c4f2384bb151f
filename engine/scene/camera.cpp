#include "engine/scene/camera.h"

#include <algorithm>

#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/render/canvas.h"
#include "engine/render/render_texture.h"
#include "engine/scene/node.h"
#include "engine/scene/renderer.h"
#include "engine/toolkit/panel.h"
#include "engine/toolkit/root.h"

namespace engine {

static constexpr float designFocus = 68 * 24;  // design units per scene unit at a distance of 1

// Returns all cameras, in order of creation.
static std::vector<Camera*>& cameras() {
    static std::vector<Camera*> all;
    return all;
}

void Camera::drawAll() {
    if (Device::screenWidth() <= 0) return;
    Canvas& canvas = Canvas::inst();
    for (const Camera* one : cameras()) {
        if (!one->targetTexture || !one->isOn()) continue;
        const ui::Root& root = ui::Root::inst();
        canvas.beginTexture(one->targetTexture);
        one->show(canvas,
                  Affine::scaling(static_cast<float>(one->targetTexture->width()) / (root.width() * root.scale()),
                                  static_cast<float>(one->targetTexture->height()) / (root.height() * root.scale())),
                  INT_MIN, INT_MAX);
        canvas.endTexture();
    }
    // While a ui::Panel is on the screen, it draws the renderers with higher orders itself, above its own content.
    if (const Camera* camera = main())
        camera->draw(canvas, INT_MIN, ui::Panel::isShowing() ? Renderer::abovePanels - 1 : INT_MAX);
}

Camera::Camera() {
    [[maybe_unused]] static const bool hooked = (Loop::at(Phase::Draw).add(&drawAll), true);
    cameras().push_back(this);
}

Camera::~Camera() {
    std::erase(cameras(), this);
}

Camera* Camera::main() {
    Camera* found = nullptr;
    for (Camera* one : cameras())
        if (!one->ofUi && one->isOn() && (!found || (found->targetTexture && !one->targetTexture))) found = one;
    return found;
}

bool Camera::isOn() const {
    return enabled() && !isDestroyed() && node() && node()->activeInScene();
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
    if (!targetTexture) show(canvas, {}, firstOrder, lastOrder);
}

void Camera::show(Canvas& canvas, const Affine& toTarget, int firstOrder, int lastOrder) const {
    ui::Root& root = ui::Root::inst();
    if (ofUi) return ui::Root::drawAlone(&root, canvas, toTarget * Affine::scaling(root.scale(), root.scale()));
    // Draw only the tree that the camera belongs to. The UI draws the other trees.
    Node* tree = node();
    while (tree->parent()) tree = tree->parent();
    canvas.setMaterial({});
    const float top = root.height() * root.scale();
    drawSeen(tree, canvas, toTarget * Affine{focus(), 0, 0, -focus(), middle().x, top - middle().y},
             node()->worldMatrix().inverse(), [&](const Renderer& one) {
                 return one.sortingOrder >= firstOrder && one.sortingOrder <= lastOrder && (!sees || sees(one));
             });
}

Behaviour* Camera::copy() const {
    auto* made = new Camera;
    made->viewport = viewport;
    made->sees = sees;
    made->ofUi = ofUi;
    return made;
}

}  // namespace engine
