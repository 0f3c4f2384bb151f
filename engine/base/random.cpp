/*
 * Draws integers and floats from a generator that each thread seeds from the system on first use.
 */
#include "engine/base/random.h"

#include <random>

namespace engine {

static std::mt19937_64& generator() {
    thread_local std::mt19937_64 one{std::random_device{}()};
    return one;
}

void seedRandom(uint64_t seed) {
    generator().seed(seed);
}

int randomInt(int from, int below) {
    return below <= from ? from : std::uniform_int_distribution<int>(from, below - 1)(generator());
}

float randomFloat(float from, float to) {
    // The shift keeps 24 of 64 bits, which a float holds exactly.
    return from + (to - from) * static_cast<float>(generator()() >> 40) / static_cast<float>(1 << 24);
}

}  // namespace engine
