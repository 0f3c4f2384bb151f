#pragma once

#include <memory>

#include "engine/scene/renderer.h"

namespace engine {

struct Picture;

// A picture in the scene, centred on its node. A picture that is 100 units wide takes 1 scene unit.
class Sprite : public Renderer {
  public:
    explicit Sprite(std::shared_ptr<const Picture> picture = {}, int order = 0) : picture(std::move(picture)) {
        sortingOrder = order;
    }

    std::shared_ptr<const Picture> picture;  // null draws nothing
    Color tint;
    Vec2 size;  // in scene units; (0, 0) for the picture's own size

    void draw(Canvas& canvas, const Affine& toPixels) override;
};

}  // namespace engine
