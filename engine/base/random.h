#pragma once

#include <cstdint>

namespace engine {

// Random numbers for the game. Each thread has its own generator. Tests seed it to get repeatable results.
void seedRandom(uint64_t seed);
int randomInt(int from, int below);  // at least `from` and less than `below`; `from` if no number fits
float randomFloat(float from, float to);

}  // namespace engine
