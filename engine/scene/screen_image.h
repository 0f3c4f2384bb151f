#pragma once

#include <memory>

#include "engine/scene/renderer.h"

namespace engine {

class RenderTexture;

// Shows a texture, usually the target of another camera, centred on its node. It is equally large at any distance.
class ScreenImage : public Renderer {
  public:
    std::shared_ptr<RenderTexture> texture;
    Vec2 size;  // pixels
    Color tint;
    // Width of the outline in design units. If it is 0, the texture itself is drawn, otherwise only its outline.
    float outline = 0;

    void draw(Canvas& canvas, const Affine& toPixels) override;
};

}  // namespace engine
