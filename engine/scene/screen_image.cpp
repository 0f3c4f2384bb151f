#include "engine/scene/screen_image.h"

#include "engine/render/canvas.h"
#include "engine/render/render_texture.h"
#include "engine/toolkit/root.h"

namespace engine {

void ScreenImage::draw(Canvas& canvas, const Affine& toPixels) {
    if (!texture) return;
    // Draw only the filled part of the texture. Most of it is empty, and an outline reads nine texels for each pixel.
    const float width = outline * ui::Root::inst().scale();
    Picture part{texture, texture->drawnArea()};
    if (part.pixels.width <= 0 || part.pixels.height <= 0) return;
    const Vec2 scale{size.x / static_cast<float>(texture->width()), size.y / static_cast<float>(texture->height())};
    part.pixels = {part.pixels.x - width, part.pixels.y - width, part.pixels.width + 2 * width,
                   part.pixels.height + 2 * width};
    const Rect target{part.pixels.x * scale.x - size.x / 2, part.pixels.y * scale.y - size.y / 2,
                      part.pixels.width * scale.x, part.pixels.height * scale.y};
    Material material = canvas.material();
    material.tint = material.tint * tint;
    canvas.setMaterial(material);
    canvas.setTransform(Affine::translation(toPixels.tx, toPixels.ty));
    if (outline > 0)
        canvas.outline(part, target, width);
    else
        canvas.picture(part, target);
}

}  // namespace engine
