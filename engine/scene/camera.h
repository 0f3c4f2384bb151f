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

// Shows the tree in which it stands, from its node's place, looking along its +z. The screen's design area is 1080 by
// 1920 units of 1/68 at a distance of 24; a taller or wider screen shows more on both sides.
// One with a target texture draws there instead, each frame and as large as the texture is.
class Camera : public Behaviour {
  public:
    // The first one that is enabled and active, those that draw on the screen before others, or null. It draws the
    // scene, below the UI.
    static Camera* main();

    Camera();
    ~Camera() override;

    // The part of the screen that it fills, 0 to 1 each way; moving it shakes the picture.
    Rect viewport{0, 0, 1, 1};
    std::shared_ptr<RenderTexture> targetTexture;
    // What it shows of the scene; all, without this.
    std::function<bool(const Renderer&)> sees;
    // It shows the UI instead, which is on the screen without any camera.
    bool ofUi = false;

    // From the world to pixels, y UP from the lower left corner, and the distance before the camera as z.
    Vec3 worldToScreen(Vec3 point) const;
    // And back: the point that is seen there at the distance `point.z`.
    Vec3 screenToWorld(Vec3 point) const;

    // Onto the screen: nothing, when it has a texture.
    void draw(Canvas& canvas, int firstOrder = INT_MIN, int lastOrder = INT_MAX) const;

  protected:
    Behaviour* copy() const override;

  private:
    static void drawAll();
    bool isOn() const;
    void show(Canvas& canvas, const Affine& toTarget, int firstOrder, int lastOrder) const;
    float focus() const;  // pixels of a unit at a distance of 1
    Vec2 middle() const;
};

}  // namespace engine
