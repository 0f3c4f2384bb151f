#pragma once

#include <cstdint>

namespace engine {

// One source of chance for the whole program; tests give it a seed.
void seedRandom(uint64_t seed);
int randomInt(int from, int below);  // `from` when the range is empty
float randomFloat(float from, float to);

}  // namespace engine
