#pragma once

#include <cstdint>

namespace engine {

// The header of a page file, in which the tool `pack` stores one texture of an atlas. An LZ4 block with the pixels
// follows. They are RGBA, with colours multiplied by alpha: first the full size, then two mipmaps.
struct AtlasPageHeader {
    char magic[4] = {'P', 'A', 'G', '1'};
    uint32_t width = 0, height = 0;
    uint32_t compressedSize = 0;  // size of the LZ4 block in bytes

    static constexpr int levels = 3;
    uint64_t pixelCount() const {
        uint64_t sum = 0;
        for (int i = 0; i < levels; ++i) sum += uint64_t{sizeAt(width, i)} * sizeAt(height, i);
        return sum;
    }
    static constexpr uint32_t sizeAt(uint32_t whole, int level) { return whole >> level ? whole >> level : 1; }
};

}  // namespace engine
