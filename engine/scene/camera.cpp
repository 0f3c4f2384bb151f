/*
 * Projects the scene with perspective and draws it in the loop's Draw phase. Cameras with target
 * textures are drawn first, then main() draws on the screen. Screen positions are in pixels with y
 * up, while the canvas has y down, so render() flips the axis. All sizes derive from the scale of
 * ui::Root and the camera's viewport.
 */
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

// At a distance of 24 this gives 1632 / 24 = 68 design units per scene unit.
static constexpr float designFocalLength = 68 * 24;  // design units per scene unit at a distance of 1

static std::vector<Camera*>& cameras() {
    static std::vector<Camera*> all;
    return all;
}

void Camera::drawAll() {
    if (Device::screenWidth() <= 0) return;
    Canvas& canvas = Canvas::inst();
    for (const Camera* one : cameras()) {
        if (!one->targetTexture || !one->isActive()) continue;
        const ui::Root& root = ui::Root::inst();
        canvas.beginTexture(one->targetTexture);
        // render() works in screen pixels, so they are scaled to the texture: a screen 1080 pixels
        // wide and a texture 540 wide give 0.5.
        one->render(canvas,
                    Affine::scaling(static_cast<float>(one->targetTexture->width()) / (root.width() * root.scale()),
                                    static_cast<float>(one->targetTexture->height()) / (root.height() * root.scale())),
                    INT_MIN, INT_MAX);
        canvas.endTexture();
    }
    // While a ui::Panel is on the screen, it draws the renderers with higher orders itself, above its own content.
    if (const Camera* camera = main())
        camera->draw(canvas, INT_MIN, ui::Panel::isAnyShowing() ? Renderer::abovePanels - 1 : INT_MAX);
}

Camera::Camera() {
    // The static variable is initialised only by the first camera, so drawAll() is registered
    // once.
    [[maybe_unused]] static const bool isRegistered = (Loop::at(Phase::Draw).add(&drawAll), true);
    cameras().push_back(this);
}

Camera::~Camera() {
    std::erase(cameras(), this);
}

Camera* Camera::main() {
    Camera* found = nullptr;
    for (Camera* one : cameras())
        if (!one->showsUi && one->isActive() && (!found || (found->targetTexture && !one->targetTexture))) found = one;
    return found;
}

bool Camera::isActive() const {
    return enabled() && !isDestroyed() && node() && node()->isActiveInScene();
}

float Camera::focalLength() const {
    // Design units become pixels through the root's scale. A viewport of half the height also
    // halves the size of all objects.
    return designFocalLength * ui::Root::inst().scale() * viewport.height;
}

Vec2 Camera::center() const {
    const ui::Root& root = ui::Root::inst();
    return {root.width() * root.scale() * (viewport.x + viewport.width / 2),
            root.height() * root.scale() * (viewport.y + viewport.height / 2)};
}

Vec3 Camera::worldToScreen(Vec3 point) const {
    const Vec3 relative = node()->worldMatrix().inverse() * point;
    // The limit avoids a division by zero and keeps points behind the camera from being mirrored.
    // The returned z isn't limited, so callers can recognise such points by a negative z.
    const float pixelsPerUnit = focalLength() / std::max(relative.z, 0.01f);
    return {center().x + relative.x * pixelsPerUnit, center().y + relative.y * pixelsPerUnit, relative.z};
}

Vec3 Camera::screenToWorld(Vec3 point) const {
    // Inverse of worldToScreen() for distances of at least 0.01. With a focal length of 1632 and z
    // = 24, 68 pixels from the centre become 1 scene unit.
    const float unitsPerPixel = point.z / focalLength();
    return node()->worldMatrix() *
           Vec3{(point.x - center().x) * unitsPerPixel, (point.y - center().y) * unitsPerPixel, point.z};
}

void Camera::draw(Canvas& canvas, int firstOrder, int lastOrder) const {
    if (!targetTexture) render(canvas, {}, firstOrder, lastOrder);
}

void Camera::render(Canvas& canvas, const Affine& toTarget, int firstOrder, int lastOrder) const {
    ui::Root& root = ui::Root::inst();
    // The sorting orders and the renderer filter have no effect on the UI.
    if (showsUi) return ui::Root::drawWidget(&root, canvas, toTarget * Affine::scaling(root.scale(), root.scale()));
    // Draw only the tree that the camera belongs to. The other trees belong to windows, in which ui::Graph draws them.
    Node* tree = node();
    while (tree->parent()) tree = tree->parent();
    canvas.setMaterial({});
    const float top = root.height() * root.scale();
    // The negative vertical scale and `top - center().y` turn y up into the canvas's y down.
    drawWithPerspective(tree, canvas,
                        toTarget * Affine{focalLength(), 0, 0, -focalLength(), center().x, top - center().y},
                        node()->worldMatrix().inverse(), [&](const Renderer& one) {
                            return one.sortingOrder >= firstOrder && one.sortingOrder <= lastOrder &&
                                   (!rendererFilter || rendererFilter(one));
                        });
}

}  // namespace engine
