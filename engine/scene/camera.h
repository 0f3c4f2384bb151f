#pragma once

#include <climits>
#include <functional>
#include <memory>

#include "engine/base/math.h"
#include "engine/scene/behaviour.h"

namespace engine {

class Canvas;
class Renderer;
class RenderTexture;

// Shows the node tree that it belongs to, seen from its node along the node's +z axis. The screen has 1080 by 1920
// design units, and taller or wider screens show more of the scene. Objects at a distance of 24 are drawn with 68
// design units for each scene unit. A camera with a target texture draws into the texture, not on the screen.
class Camera : public Behaviour {
  public:
    // Returns the camera that shows the scene on the screen: the first active one without a target texture. If all
    // active cameras have target textures, returns the first of them. Returns null if no camera is active.
    static Camera* main();

    Camera();
    ~Camera() override;

    // The part of the screen that the camera fills, by default all of it. Effects move it to shake the picture.
    Rect viewport{0, 0, 1, 1};
    std::shared_ptr<RenderTexture> targetTexture;
    // Selects the renderers that the camera shows. An empty function selects all.
    std::function<bool(const Renderer&)> rendererFilter;
    // Shows the UI instead of the scene. Only for target textures: the UI on the screen needs no camera.
    bool showsUi = false;

    // Converts a point of the scene to screen pixels, counted from the lower left corner (y UP). The result's z is the
    // point's distance from the camera.
    Vec3 worldToScreen(Vec3 point) const;
    // Converts pixels (x, y) and a distance from the camera (z) back to a point of the scene.
    Vec3 screenToWorld(Vec3 point) const;

    // Draws the renderers with these sorting orders on the screen. Does nothing if there is a target texture.
    void draw(Canvas& canvas, int firstOrder = INT_MIN, int lastOrder = INT_MAX) const;

  private:
    static void drawAll();
    bool isActive() const;
    void render(Canvas& canvas, const Affine& toTarget, int firstOrder, int lastOrder) const;
    float focalLength() const;  // pixels per scene unit at a distance of 1
    Vec2 center() const;
};

}  // namespace engine
