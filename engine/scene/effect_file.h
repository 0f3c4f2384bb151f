#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/math.h"

namespace engine {

struct Picture;

// Points between which a value goes in straight lines over a particle's life, 0 to 1.
struct Curve {
    struct Point {
        float at, value;
    };
    std::vector<Point> points;
    float operator()(float at) const;
};

struct Range {
    float from = 0, to = 0;
};

// What one emitter does, in the file's own units, y up.
struct EmitterPlan {
    std::string name;
    std::shared_ptr<const Picture> picture;
    float glow = 0;

    double duration = 1, delay = 0;
    bool looping = false;
    float rate = 0;   // a second
    float trail = 0;  // for each unit of the scene that the effect moves
    struct Burst {
        float at;
        int count;
    };
    std::vector<Burst> bursts;
    size_t most = 300;

    enum Shape { Point, Circle, Ring, Box, Frame } shape = Point;
    Vec2 at, extent;
    Range direction{0, 360};  // degrees, counterclockwise from the right
    bool outward = false;     // away from the middle of the shape instead
    Range speed;
    Vec2 gravity;
    float drag = 0;

    Range life{1, 1}, size{20, 20}, angle, spin, flip;
    float aspect = 1;  // width for a height of 1
    bool aligned = false;
    bool even = false;                   // directions and angles go round evenly instead of by chance
    bool staying = false;                // particles stay where they were born while the effect moves on
    std::vector<Color> colors{Color{}};  // one is drawn for each particle
    Curve sizes, alpha;
};

struct EffectPlan {
    float unit = 1;        // how many of the file's units are one unit of the scene
    bool heading = false;  // its right is where it flies
    std::vector<std::shared_ptr<const EmitterPlan>> emitters;
};

// Null, with a line in the log, when the file is missing. A line that can't be read is logged and left out.
std::shared_ptr<const EffectPlan> readEffect(std::string_view name);

// The drawn-in shapes that effects use without a picture of their own; null for an unknown name.
std::shared_ptr<const Picture> effectShape(std::string_view name);
// Has them computed on another thread, before the first effect asks.
void prepareEffectShapes();

}  // namespace engine
