#pragma once

#include <vector>

#include "engine/base/math.h"

namespace engine {

constexpr float pi = 3.14159265f;

// Returns the outline moved outwards by `distance`, or inwards if it is negative.
std::vector<Vec2> offsetOutline(const std::vector<Vec2>& outline, float distance);
// Appends the points of an elliptical arc, `steps` + 1 in all.
void appendArc(std::vector<Vec2>& outline, const Affine& m, Vec2 middle, Vec2 radius, float from, float to, int steps);
// Returns how many steps a quarter of a circle with this radius needs to look round.
int segmentsPerQuarterCircle(float pixels);
std::vector<Vec2> roundedRectangle(const Affine& m, const Rect& area, float radius, int steps);

}  // namespace engine
