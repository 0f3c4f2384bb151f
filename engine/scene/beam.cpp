/*
 * Draws a polyline as one stretched sprite per pair of neighbouring points, projected by the main
 * camera.
 */
#include "engine/scene/beam.h"

#include "engine/render/canvas.h"
#include "engine/scene/camera.h"

namespace engine {

void Beam::draw(Canvas& canvas, const Affine&) {
    const Camera* camera = Camera::main();
    if (!picture || !camera) return;
    canvas.setTransform({});
    // worldToScreen() counts y from the bottom and the canvas from the top.
    const auto pixel = [&](Vec3 point) {
        const Vec3 relative = camera->worldToScreen(point);
        return Vec2{relative.x, static_cast<float>(canvas.height()) - relative.y};
    };
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        const Vec2 from = pixel(points[i]), to = pixel(points[i + 1]), line = to - from;
        if (line.length() == 0) continue;
        // Relative to the line's length: 8 pixels of width on a 40-pixel line give 0.2.
        const float thick = (pixel(points[i] + Vec3{width, 0, 0}) - from).length() / line.length();
        canvas.sprite(*picture,
                      {line.x, line.y, -line.y * thick, line.x * thick, (from.x + to.x) / 2, (from.y + to.y) / 2},
                      color, glow);
    }
}

}  // namespace engine
