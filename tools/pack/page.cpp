/*
 * Turns the pixels of an atlas page into the compressed file that the game loads. Colours are
 * first multiplied by alpha, then each smaller level is made from the one before, and all levels
 * are joined, compressed as one LZ4 block and written after a header.
 */
#include "tools/pack/page.h"

#include <lz4hc.h>

#include <array>
#include <fstream>
#include <vector>

#include "engine/render/page.h"

using engine::AtlasPageHeader;

namespace {

struct PixelBuffer {
    uint32_t width, height;
    std::vector<uint8_t> pixels;
    // Coordinates beyond the edge give the last column or row, so halved() can ask for 2 * x + 1
    // at any size: in a level 5 pixels wide, column 5 reads column 4.
    const uint8_t* at(uint32_t x, uint32_t y) const {
        return &pixels[(size_t{std::min(y, height - 1)} * width + std::min(x, width - 1)) * 4];
    }
};

PixelBuffer premultiplied(const SDL_Surface* rgba) {
    PixelBuffer result{static_cast<uint32_t>(rgba->w), static_cast<uint32_t>(rgba->h), {}};
    for (int y = 0; y < rgba->h; ++y) {
        const auto* row = static_cast<const uint8_t*>(rgba->pixels) + y * rgba->pitch;
        for (int i = 0; i < rgba->w * 4; ++i) {
            // i | 3 is the index of the alpha byte of the same pixel: 7 for i = 4 to 7. Adding 127
            // rounds to the nearest value, so 200 at alpha 128 becomes 25727 / 255 = 100.
            const unsigned alpha = row[i | 3];
            result.pixels.push_back(static_cast<uint8_t>(i % 4 == 3 ? alpha : (row[i] * alpha + 127) / 255));
        }
    }
    return result;
}

// Halves width and height. Each new pixel is the mean of four.
PixelBuffer halved(const PixelBuffer& from) {
    PixelBuffer half{AtlasPageHeader::sizeAt(from.width, 1), AtlasPageHeader::sizeAt(from.height, 1), {}};
    for (uint32_t y = 0; y < half.height; ++y)
        for (uint32_t x = 0; x < half.width; ++x)
            for (int i = 0; i < 4; ++i)
                half.pixels.push_back(
                    static_cast<uint8_t>((from.at(2 * x, 2 * y)[i] + from.at(2 * x + 1, 2 * y)[i] +
                                          from.at(2 * x, 2 * y + 1)[i] + from.at(2 * x + 1, 2 * y + 1)[i] + 2) /
                                         4));
    return half;
}

}  // namespace

bool savePage(SDL_Surface* rgba, const std::filesystem::path& file) {
    // Alpha is multiplied in before the levels are made, so that colours of transparent pixels
    // don't leak into the means.
    PixelBuffer copy = premultiplied(rgba);
    std::vector<uint8_t> all = copy.pixels;
    for (int i = 1; i < AtlasPageHeader::levels; ++i) {
        copy = halved(copy);
        all.insert(all.end(), copy.pixels.begin(), copy.pixels.end());
    }
    std::vector<char> packed(static_cast<size_t>(LZ4_compressBound(static_cast<int>(all.size()))));
    AtlasPageHeader header;
    header.width = static_cast<uint32_t>(rgba->w);
    header.height = static_cast<uint32_t>(rgba->h);
    header.compressedSize = static_cast<uint32_t>(
        LZ4_compress_HC(reinterpret_cast<const char*>(all.data()), packed.data(), static_cast<int>(all.size()),
                        static_cast<int>(packed.size()), LZ4HC_CLEVEL_DEFAULT));
    std::ofstream out(file, std::ios::binary);
    out.write(reinterpret_cast<const char*>(&header), sizeof header);
    out.write(packed.data(), header.compressedSize);
    // LZ4 returns 0 when it fails, and the flush brings out write errors that the stream's buffer
    // would hide.
    return header.compressedSize > 0 && out.flush().good();
}
