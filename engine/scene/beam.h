#pragma once

#include <memory>
#include <vector>

#include "engine/scene/renderer.h"

namespace engine {

struct Picture;

// A line through points in world coordinates, wherever its node is. The picture, which lies along x, is stretched from
// each point to the next. With fewer than two points, nothing is drawn.
class Beam : public Renderer {
  public:
    std::vector<Vec3> points;
    std::shared_ptr<const Picture> picture;
    float width = 0.5f;  // in scene units
    Color color;
    float glow = 0;  // 0: normal blending, 1: additive

    void draw(Canvas& canvas, const Affine& toPixels) override;

  protected:
    Behaviour* copy() const override;
};

}  // namespace engine
