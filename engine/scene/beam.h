#pragma once

#include <memory>
#include <vector>

#include "engine/scene/renderer.h"

namespace engine {

struct Picture;

// A line through points of the world, wherever its node stands: one picture, lying along x, stretched from each point
// to the next. Fewer than two points show nothing.
class Beam : public Renderer {
  public:
    std::vector<Vec3> points;
    std::shared_ptr<const Picture> picture;
    float width = 0.5f;  // in the scene's units
    Color color;
    float glow = 0;  // 0 covers what lies below, 1 only adds light

    void draw(Canvas& canvas, const Affine& toPixels) override;

  protected:
    Behaviour* copy() const override;
};

}  // namespace engine
