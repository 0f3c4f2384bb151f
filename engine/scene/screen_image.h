#pragma once

#include <memory>

#include "engine/scene/renderer.h"

namespace engine {

class RenderTexture;

// What another camera sees, laid over the scene around its node's place, in the screen's own pixels.
class ScreenImage : public Renderer {
  public:
    std::shared_ptr<RenderTexture> texture;
    Vec2 size;  // pixels
    Color tint;
    // Above 0: only a line around what the texture shows, in design units.
    float outline = 0;

    void draw(Canvas& canvas, const Affine& toPixels) override;
};

}  // namespace engine
