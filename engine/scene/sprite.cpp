/*
 * Draws one picture with its centre at the node's origin, multiplying its tint into the canvas's
 * current material.
 */
#include "engine/scene/sprite.h"

#include "engine/render/canvas.h"
#include "engine/render/picture.h"

namespace engine {

void Sprite::draw(Canvas& canvas, const Affine& toPixels) {
    if (!picture) return;
    Material material = canvas.material();
    material.tint = material.tint * tint;
    canvas.setMaterial(material);
    canvas.setTransform(toPixels * Affine::scaling(0.01f, -0.01f));
    const bool natural = size == Vec2{};
    // A size of (0.5, 0.12) becomes 50 by 12 here, which the 0.01 scaling undoes.
    const float width = natural ? picture->width : size.x * 100, height = natural ? picture->height : size.y * 100;
    canvas.picture(*picture, {-width / 2, -height / 2, width, height});
}

}  // namespace engine
