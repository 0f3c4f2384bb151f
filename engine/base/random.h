#pragma once

#include <cstdint>

namespace engine {

// Random numbers for the game. Each thread has its own generator; tests seed theirs to get repeatable results.
void seedRandom(uint64_t seed);
int randomInt(int from, int below);  // less than `below`; `from` if the range is empty
float randomFloat(float from, float to);

}  // namespace engine
