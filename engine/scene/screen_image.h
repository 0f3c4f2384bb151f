#pragma once

#include <memory>

#include "engine/scene/renderer.h"

namespace engine {

class RenderTexture;

// Shows a texture, usually another camera's target, around its node's position, with its size in screen pixels.
class ScreenImage : public Renderer {
  public:
    std::shared_ptr<RenderTexture> texture;
    Vec2 size;  // pixels
    Color tint;
    // Above 0, only an outline of the texture's content is drawn, this wide in design units.
    float outline = 0;

    void draw(Canvas& canvas, const Affine& toPixels) override;
};

}  // namespace engine
