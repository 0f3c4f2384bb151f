#pragma once

#include <cstdint>
#include <vector>

#include "engine/base/math.h"

namespace engine {

// Outlines of the canvas's shapes, in pixels.

constexpr float pi = 3.14159265f;

// Each point moved away from the shape's inside, by half a pixel or more.
std::vector<Vec2> moved(const std::vector<Vec2>& outline, float away);
// Points of an ellipse between two angles, both included.
void addArc(std::vector<Vec2>& outline, const Affine& m, Vec2 middle, Vec2 radius, float from, float to, int steps);
// How many steps make a quarter of a circle of this radius look round.
int arcSteps(float pixels);
std::vector<Vec2> roundedOutline(const Affine& m, const Rect& place, float radius, int steps);
// Triples of the outline's points; it may be bent inwards.
std::vector<uint32_t> cutIntoTriangles(const std::vector<Vec2>& outline);

}  // namespace engine
