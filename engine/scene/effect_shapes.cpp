/*
 * Computes the built-in particle pictures from formulas. Each shade function gives the brightness
 * and opacity at one point, and drawShapes() samples them into cells of a shared texture. The
 * first call of effectShape() draws all shapes and keeps them until the program ends; later calls
 * only look up a name. preloadEffectShapes() makes that first call on another thread.
 */
#include <algorithm>
#include <cmath>
#include <future>
#include <map>
#include <string>
#include <vector>

#include "engine/render/picture.h"
#include "engine/scene/effect_file.h"

namespace engine {

namespace {

struct Shade {
    float brightness = 1, opacity = 0;
};

// Rises smoothly from 0 at `from` to 1 at `to`, which must differ. If `from` is the larger one, it
// falls instead: smoothStep(0.96, 0.9, r) is 1 up to r = 0.9, 0.5 at 0.93 and 0 from 0.96 on.
float smoothStep(float from, float to, float value) {
    const float t = std::clamp((value - from) / (to - from), 0.f, 1.f);
    return t * t * (3 - 2 * t);
}

// Each function below defines a shape by its brightness and opacity at a point. x and y go from -1 to 1, with y up.
Shade dotShade(float x, float y) {
    // This is the squared distance. Without the limit, the square below would grow again outside
    // the circle.
    const float r = std::min(x * x + y * y, 1.f);
    return {1, (1 - r) * (1 - r)};
}
Shade discShade(float x, float y) {
    return {1, smoothStep(0.96f, 0.9f, std::hypot(x, y))};
}
Shade ringShade(float x, float y) {
    // Opacity peaks at a radius of 0.8 and fades faster outwards (0.07) than inwards (0.16). The
    // smoothStep() below brings it to 0 at the cell's edge.
    const float r = std::hypot(x, y), away = (r - 0.8f) / (r > 0.8f ? 0.07f : 0.16f);
    return {1, std::exp(-away * away) * smoothStep(1, 0.95f, r)};
}
Shade starShade(float x, float y) {
    // All ten parts of the star are equal, so compute only one. Its edge is a line from the tip to the inner corner.
    const float turn = 2 * 3.14159265f / 5, r = std::hypot(x, y);
    // atan2(x, y) measures from the upward axis. The remainder lies between -36 and 36 degrees,
    // and fabs() folds the two halves of a point together.
    const float angle = std::fabs(std::remainder(std::atan2(x, y), turn));
    const float px = r * std::sin(angle), py = r * std::cos(angle);
    const float dentX = 0.48f * std::sin(turn / 2), dentY = 0.48f * std::cos(turn / 2), tipY = 0.96f;
    const float ex = dentX, ey = dentY - tipY, length = std::hypot(ex, ey);
    // Signed distance from the edge, by a cross product: positive inside, about 0.42 in the star's
    // middle, and negative outside.
    const float inside = -(ex * (py - tipY) - ey * px) / length;
    return {smoothStep(-0.1f, 0.3f, inside) * 0.15f + 0.85f, smoothStep(-0.02f, 0.03f, inside)};
}
Shade sparkleShade(float x, float y) {
    // Positive within a four-pointed shape whose sides curve inwards. The point (0.25, 0.25) lies
    // just on its edge, as 0.5 + 0.5 = 1.
    const float beams = 1 - (std::sqrt(std::fabs(x)) + std::sqrt(std::fabs(y)));
    const float r = std::min(x * x + y * y, 1.f), halo = 0.35f * std::pow(1 - r, 4.f);
    return {1, std::clamp(smoothStep(-0.03f, 0.22f, beams) + halo, 0.f, 1.f)};
}
Shade squareShade(float x, float y) {
    return {1, smoothStep(0.95f, 0.88f, std::max(std::fabs(x), std::fabs(y)))};
}
// A beam that starts in the middle and points up. It gets wider and fainter towards its end.
Shade rayShade(float x, float y) {
    if (y <= 0) return {1, 0};
    // The half-width grows from 0.03 in the middle to 0.3 at the top, so `across` is 1 at the
    // beam's edge.
    const float across = std::fabs(x) / (0.03f + 0.27f * y);
    return {1, smoothStep(1, 0.55f, across) * smoothStep(0, 0.04f, y) * (1 - y) * (1 - y)};
}
Shade streakShade(float x, float y) {
    return {1, std::exp(-x * x * 9) * smoothStep(1, 0.9f, std::fabs(x)) * smoothStep(1, 0.5f, std::fabs(y))};
}
Shade coinShade(float x, float y) {
    const float r = std::hypot(x, y);
    float brightness = r > 0.74f ? 1.f : 0.8f;
    // This dark groove overrides part of the bright rim, which therefore shows only from 0.76
    // outwards.
    if (r > 0.68f && r < 0.76f) brightness = 0.62f;
    const float mark = std::max(std::fabs(x) * 1.3f, std::fabs(y));
    if (std::fabs(x) + std::fabs(y) < 0.42f) brightness = mark < 0.42f ? 1.f : 0.62f;
    // Lightens the upper left, where y - x is largest.
    brightness += 0.12f * smoothStep(0.2f, 0.9f, (y - x) * 0.7f);
    return {std::min(brightness, 1.f), smoothStep(0.97f, 0.92f, r)};
}

constexpr std::pair<const char*, Shade (*)(float, float)> shapes[] = {
    {"dot", dotShade},   {"disc", discShade},       {"ring", ringShade},
    {"star", starShade}, {"sparkle", sparkleShade}, {"square", squareShade},
    {"ray", rayShade},   {"streak", streakShade},   {"coin", coinShade}};

// Draws all shapes into one texture, so that effects of different shapes share a draw call.
std::map<std::string, std::shared_ptr<const Picture>, std::less<>> drawShapes() {
    // Each cell takes 128 + 2 * 4 = 136 pixels, so three columns and three rows fill 408 of 512. A
    // fourth row would end at 540, beyond the buffer, so more than nine shapes need other sizes
    // here. Shape number 4 starts at 4 + 136 = 140 in both directions.
    constexpr int cell = 128, gap = 4, perRow = 3, width = 512, height = 512;
    std::vector<uint8_t> pixels(static_cast<size_t>(width) * height * 4);
    std::vector<std::pair<std::string, Rect>> areas;
    int number = 0;
    for (const auto& [name, shadeAt] : shapes) {
        const int left = gap + number % perRow * (cell + 2 * gap), top = gap + number / perRow * (cell + 2 * gap);
        ++number;
        for (int py = 0; py < cell; ++py) {
            for (int px = 0; px < cell; ++px) {
                float brightness = 0, opacity = 0;
                for (int sample = 0; sample < 4; ++sample) {
                    // Four samples per pixel, at 0.25 and 0.75 of its width and height, smooth the
                    // edges.
                    const float x = (static_cast<float>(px) + 0.25f + 0.5f * static_cast<float>(sample % 2)) / cell;
                    const float y = (static_cast<float>(py) + 0.25f + 0.5f * static_cast<float>(sample / 2)) / cell;
                    // Rows run downwards, but the shade functions expect y up.
                    const Shade one = shadeAt(2 * x - 1, 1 - 2 * y);
                    // Weighted by opacity, so that transparent samples don't affect the tint of a
                    // pixel on the edge.
                    brightness += one.brightness * one.opacity;
                    opacity += one.opacity;
                }
                uint8_t* pixel =
                    pixels.data() + (static_cast<size_t>(top + py) * width + static_cast<size_t>(left + px)) * 4;
                const float tint = opacity > 0 ? brightness / opacity : 1;
                pixel[0] = pixel[1] = pixel[2] = static_cast<uint8_t>(std::min(tint, 1.f) * 255);
                pixel[3] = static_cast<uint8_t>(std::min(opacity / 4, 1.f) * 255 + 0.5f);
            }
        }
        areas.push_back({name, {static_cast<float>(left), static_cast<float>(top), cell, cell}});
    }
    const std::shared_ptr<Texture> texture = Texture::fromPixels(width, height, pixels.data());
    std::map<std::string, std::shared_ptr<const Picture>, std::less<>> result;
    for (const auto& [name, area] : areas) {
        Picture picture;
        picture.texture = texture;
        picture.pixels = area;
        picture.width = picture.height = cell;
        result[name] = std::make_shared<const Picture>(picture);
    }
    return result;
}

}  // namespace

std::shared_ptr<const Picture> effectShape(std::string_view name) {
    // If two threads come here first, one draws the shapes and the other waits until the map is
    // complete.
    static const auto* all = new std::map(drawShapes());
    const auto found = all->find(name);
    return found == all->end() ? nullptr : found->second;
}

void preloadEffectShapes() {
    // The future must be kept: the destructor of a future from std::async waits for the work, so a
    // temporary one would block the caller. Any name would do, since the first lookup draws all
    // shapes.
    static const std::future<void> work = std::async(std::launch::async, [] { effectShape("dot"); });
}

}  // namespace engine
