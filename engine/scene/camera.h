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

// Shows the node tree that it belongs to, from its node's position along the node's +z. At a distance of 24, a scene
// unit is 68 design units, of which the screen has 1080 by 1920; a taller or wider screen shows more on both sides.
// With a target texture, the camera draws the whole view into that each frame, instead of on the screen.
class Camera : public Behaviour {
  public:
    // The camera that shows the scene on the screen, below the UI: the first active one without a target texture. If
    // each has one, returns the first active camera; null if there is none.
    static Camera* main();

    Camera();
    ~Camera() override;

    // The part of the screen that the camera fills, from 0 to 1 each way. Effects move it to shake the picture.
    Rect viewport{0, 0, 1, 1};
    std::shared_ptr<RenderTexture> targetTexture;
    // Selects what the camera shows; everything if empty.
    std::function<bool(const Renderer&)> sees;
    // Shows the UI instead of the scene. Only for target textures: the screen shows the UI without a camera.
    bool ofUi = false;

    // Converts a world position to pixels, y UP from the lower left corner, with the distance from the camera as z.
    Vec3 worldToScreen(Vec3 point) const;
    // The reverse: the world position that is seen at a pixel, at the distance `point.z`.
    Vec3 screenToWorld(Vec3 point) const;

    // Draws the renderers within a range of sorting orders on the screen. Does nothing if there is a target texture.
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
