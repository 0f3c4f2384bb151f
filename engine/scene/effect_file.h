#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/math.h"

namespace engine {

struct Picture;

// A piecewise linear function of a particle's age, from 0 (birth) to 1 (death).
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

// The settings of one emitter. Lengths are in the effect file's units, and y points up.
struct EmitterSettings {
    std::string name;
    std::shared_ptr<const Picture> picture;
    float glow = 0;  // 0: normal blending, 1: additive

    double duration = 1, delay = 0;
    bool looping = false;
    float rate = 0;   // particles a second
    float trail = 0;  // particles for each scene unit that the effect moves
    struct Burst {
        float at;
        int count;
    };
    std::vector<Burst> bursts;
    size_t maxParticles = 300;

    enum Shape { Point, Circle, Ring, Box, Frame } shape = Point;
    Vec2 position, extent;
    Range direction{0, 360};  // degrees, counterclockwise from the right
    bool outward = false;     // particles fly away from the shape's middle; `direction` is ignored
    Range speed;
    Vec2 gravity;
    float drag = 0;

    Range life{1, 1}, size{20, 20}, angle;
    Range spin;                          // degrees a second
    Range flip;                          // turns a second, like a coin
    float aspect = 1;                    // width / height
    bool alignsToFlight = false;         // particles point in the direction of their flight
    bool spreadsEvenly = false;          // directions and angles are spread evenly, not at random
    bool staysBehind = false;            // particles stay behind when the effect moves
    std::vector<Color> colors{Color{}};  // each particle takes one at random
    Curve sizeByAge, alphaByAge;
};

struct EffectSettings {
    float unit = 1;        // the file's units per scene unit
    bool heading = false;  // the effect's right side points in the direction of flight
    std::vector<std::shared_ptr<const EmitterSettings>> emitters;
};

// Returns null and logs a warning if the file is missing. Unreadable lines are logged and skipped.
std::shared_ptr<const EffectSettings> readEffect(std::string_view name);

// Returns a built-in picture for particles, such as "dot" or "star", or null for an unknown name.
std::shared_ptr<const Picture> effectShape(std::string_view name);
// Computes the built-in pictures on another thread, so that the first effect doesn't have to wait for them.
void preloadEffectShapes();

}  // namespace engine
