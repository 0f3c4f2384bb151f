#pragma once

#include <memory>
#include <vector>

#include "engine/scene/renderer.h"

namespace engine {

struct Picture;

// Draws a line through points in world coordinates. The position of its node doesn't matter. The picture is stretched
// from each point to the next, with its horizontal axis along the line. Fewer than two points draw nothing.
class Beam : public Renderer {
  public:
    std::vector<Vec3> points;
    std::shared_ptr<const Picture> picture;
    float width = 0.5f;  // in scene units
    Color color;
    float glow = 0;  // 0: normal blending, 1: additive

    void draw(Canvas& canvas, const Affine& toPixels) override;
};

}  // namespace engine
