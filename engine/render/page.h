#pragma once

#include <cstdint>

namespace engine {

// A page of an atlas as `pack` writes it: this, then the LZ4 block of its pixels, ready for the graphics card: four
// bytes each, colours multiplied by alpha, followed by the two smaller copies that are shown from farther away.
struct PageHeader {
    char mark[4] = {'P', 'A', 'G', '1'};
    uint32_t width = 0, height = 0;
    uint32_t packed = 0;  // bytes that follow

    static constexpr int copies = 3;
    // Pixels of all copies together.
    uint64_t pixels() const {
        uint64_t sum = 0;
        for (int i = 0; i < copies; ++i) sum += uint64_t{sideOf(width, i)} * sideOf(height, i);
        return sum;
    }
    static constexpr uint32_t sideOf(uint32_t whole, int copy) { return whole >> copy ? whole >> copy : 1; }
};

}  // namespace engine
