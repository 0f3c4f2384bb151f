/*
 * Computes polygons for shapes as lists of points: arcs, rounded rectangles, and outlines moved by
 * a distance. roundedRectangle() joins four arcs from appendArc(), whose step count
 * segmentsPerQuarterCircle() can supply.
 */
#include "engine/render/outline.h"

#include <algorithm>
#include <cmath>

namespace engine {

std::vector<Vec2> offsetOutline(const std::vector<Vec2>& outline, float distance) {
    // Twice the signed area. Its sign tells the direction in which the points run, so that a
    // positive distance moves outwards in both.
    float area = 0;
    const size_t count = outline.size();
    for (size_t i = 0; i < count; ++i) {
        const Vec2 a = outline[i], b = outline[(i + 1) % count];
        area += a.x * b.y - b.x * a.y;
    }
    const float side = area > 0 ? distance : -distance;
    std::vector<Vec2> result(count);
    for (size_t i = 0; i < count; ++i) {
        const Vec2 before = outline[i] - outline[(i + count - 1) % count],
                   after = outline[(i + 1) % count] - outline[i];
        const float first = before.length(), second = after.length();
        // Both neighbours coincide with this point, so there is no edge to take a direction from.
        if (first < 1e-4f && second < 1e-4f) {
            result[i] = outline[i];
            continue;
        }
        const Vec2 a =
            first < 1e-4f ? Vec2{after.y / second, -after.x / second} : Vec2{before.y / first, -before.x / first};
        const Vec2 b = second < 1e-4f ? a : Vec2{after.y / second, -after.x / second};
        const Vec2 sum = a + b;
        // Move sharp corners by at most four times `side`.
        const float length = std::max(sum.x * sum.x + sum.y * sum.y, 0.25f);
        // At a square's corner, the normals (0, -1) and (1, 0) add up to (1, -1) with a squared
        // length of 2, so the point moves by (side, -side) and both edges by `side`.
        result[i] = outline[i] + sum * (2 * side / length);
    }
    return result;
}

void appendArc(std::vector<Vec2>& outline, const Affine& m, Vec2 middle, Vec2 radius, float from, float to, int steps) {
    // Both ends are included, and `steps` must be at least 1, because it divides.
    for (int i = 0; i <= steps; ++i) {
        const float angle = from + (to - from) * static_cast<float>(i) / static_cast<float>(steps);
        outline.push_back(m * Vec2{middle.x + radius.x * std::cos(angle), middle.y + radius.y * std::sin(angle)});
    }
}

int segmentsPerQuarterCircle(float pixels) {
    // A radius of 100 gives 10 * 1.6 + 2 = 18.
    return std::clamp(static_cast<int>(std::sqrt(std::max(pixels, 0.f)) * 1.6f) + 2, 3, 40);
}

std::vector<Vec2> roundedRectangle(const Affine& m, const Rect& area, float radius, int steps) {
    const float right = area.x + area.width, bottom = area.y + area.height;
    if (steps == 0)
        return {m * Vec2{area.x, area.y}, m * Vec2{right, area.y}, m * Vec2{right, bottom}, m * Vec2{area.x, bottom}};
    std::vector<Vec2> outline;
    outline.reserve(static_cast<size_t>(steps + 1) * 4);
    const Vec2 r{radius, radius};
    appendArc(outline, m, {area.x + radius, area.y + radius}, r, pi, 1.5f * pi, steps);
    appendArc(outline, m, {right - radius, area.y + radius}, r, 1.5f * pi, 2 * pi, steps);
    appendArc(outline, m, {right - radius, bottom - radius}, r, 0, 0.5f * pi, steps);
    appendArc(outline, m, {area.x + radius, bottom - radius}, r, 0.5f * pi, pi, steps);
    return outline;
}

}  // namespace engine
