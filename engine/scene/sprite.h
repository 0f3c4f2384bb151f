#pragma once

#include <memory>

#include "engine/scene/renderer.h"

namespace engine {

struct Picture;

// One picture in the scene, its middle at the node's place. 100 picture units are 1 of the scene.
class Sprite : public Renderer {
  public:
    explicit Sprite(std::shared_ptr<const Picture> picture = {}, int order = 0) : picture(std::move(picture)) {
        sortingOrder = order;
    }

    std::shared_ptr<const Picture> picture;  // without one it shows nothing
    Color tint;
    Vec2 size;  // in the scene's units; (0, 0): the picture's own

    void draw(Canvas& canvas, const Affine& toPixels) override;

  protected:
    Behaviour* copy() const override;
};

}  // namespace engine
