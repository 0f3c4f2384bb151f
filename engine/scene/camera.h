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

// Shows the node tree that it belongs to. The camera is at its node's position and looks along the node's +z axis. At a
// distance of 24, a scene unit is 68 design units long. The screen has 1080 by 1920 design units. A taller or wider
// screen shows more of the scene. A camera with a target texture draws into the texture, not on the screen.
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
    // Returns whether the camera shows a renderer. An empty function shows all.
    std::function<bool(const Renderer&)> sees;
    // Shows the UI instead of the scene. Only for target textures: the UI on the screen needs no camera.
    bool ofUi = false;

    // Returns pixels from the lower left corner (y UP) as x and y, and the distance from the camera as z.
    Vec3 worldToScreen(Vec3 point) const;
    // Returns the world position for x and y in pixels and a distance from the camera as z.
    Vec3 screenToWorld(Vec3 point) const;

    // Draws the renderers with these sorting orders on the screen. Does nothing if there is a target texture.
    void draw(Canvas& canvas, int firstOrder = INT_MIN, int lastOrder = INT_MAX) const;

  protected:
    Behaviour* copy() const override;

  private:
    static void drawAll();
    bool isOn() const;
    void show(Canvas& canvas, const Affine& toTarget, int firstOrder, int lastOrder) const;
    float focus() const;  // pixels per scene unit at a distance of 1
    Vec2 middle() const;
};

}  // namespace engine
