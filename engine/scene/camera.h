#pragma once

#include <climits>

#include "engine/scene/behaviour.h"
#include "engine/scene/math.h"

namespace engine {

class Canvas;

// Shows the tree in which it stands, from its node's place, looking along its +z. The screen's design area is 1080 by
// 1920 units of 1/68 at a distance of 24; a taller or wider screen shows more on both sides.
class Camera : public Behaviour {
  public:
    // The first one that is enabled and active, or null. It draws the scene, below the UI.
    static Camera* main();

    Camera();
    ~Camera() override;

    // The part of the screen that it fills, 0 to 1 each way; moving it shakes the picture.
    Rect viewport{0, 0, 1, 1};

    // From the world to pixels, y UP from the lower left corner, and the distance before the camera as z.
    Vec3 worldToScreen(Vec3 point) const;
    // And back: the point that is seen there at the distance `point.z`.
    Vec3 screenToWorld(Vec3 point) const;

    void draw(Canvas& canvas, int firstOrder = INT_MIN, int lastOrder = INT_MAX) const;

  protected:
    Behaviour* copy() const override;

  private:
    float focus() const;  // pixels of a unit at a distance of 1
    Vec2 middle() const;
};

}  // namespace engine
