/*
 * Converts packed atlas pages, picture files and raw RGBA bytes into Pixels. Picture files and raw
 * bytes have their colours multiplied by alpha here, while pages are taken as they were packed.
 * Both readers check their input before they hand out a buffer, because its memory starts
 * uninitialized.
 */
#include "engine/render/pixels.h"

#include <lz4.h>
#include <SDL_image.h>

#include <algorithm>
#include <cstring>
#include <string_view>

#include "engine/render/page.h"

namespace engine {

// Adding 127 rounds to the nearest value: colour 200 with alpha 128 gives (25600 + 127) / 255 =
// 100. Opaque pixels would not change, so they are skipped.
static void multiplyAlpha(uint8_t* rgba, size_t pixels) {
    for (size_t i = 0; i < pixels; ++i, rgba += 4) {
        const unsigned a = rgba[3];
        if (a == 255) continue;
        for (int k = 0; k < 3; ++k) rgba[k] = static_cast<uint8_t>((rgba[k] * a + 127) / 255);
    }
}

// Leaves the bytes uninitialized, because all callers fill them.
static Pixels allocateRgba(int width, int height, size_t size) {
    return {width, height, 4, 1, std::make_unique_for_overwrite<uint8_t[]>(size)};
}

// The single byte is a placeholder that makes operator bool return true. Zero levels mean that
// there is nothing to upload yet.
Pixels Pixels::withoutData(int width, int height) {
    return {width, height, 1, 0, std::make_unique<uint8_t[]>(1)};
}

Pixels Pixels::fromRgba(int width, int height, const uint8_t* rgba) {
    const size_t count = static_cast<size_t>(width) * static_cast<size_t>(height);
    Pixels made = allocateRgba(width, height, count * 4);
    std::copy_n(rgba, count * 4, made.bytes.get());
    multiplyAlpha(made.bytes.get(), count);
    return made;
}

Pixels Pixels::readPage(const std::string& file) {
    AtlasPageHeader header;
    if (file.size() < sizeof header) return {};
    std::memcpy(&header, file.data(), sizeof header);
    const bool known = std::memcmp(header.magic, AtlasPageHeader{}.magic, sizeof header.magic) == 0;
    // A side may have up to 8192 pixels. The compressed size must match the rest of the file
    // exactly, which rejects shortened files and extra bytes at the end.
    if (!known || header.width - 1 >= 8192 || header.height - 1 >= 8192 ||
        header.compressedSize != file.size() - sizeof header)
        return {};
    const size_t size = header.pixelCount() * 4;
    Pixels read = allocateRgba(static_cast<int>(header.width), static_cast<int>(header.height), size);
    read.levels = AtlasPageHeader::levels;
    // LZ4 stops at the given size and returns a negative number for malformed data. A smaller
    // result is refused too, because the rest of the buffer would be uninitialized.
    const int got = LZ4_decompress_safe(file.data() + sizeof header, reinterpret_cast<char*>(read.bytes.get()),
                                        static_cast<int>(header.compressedSize), static_cast<int>(size));
    return got == static_cast<int>(size) ? std::move(read) : Pixels{};
}

// Returns whether a JPEG file is incomplete. The decoder would accept it and fill the missing part with grey.
static bool isTruncatedJpeg(std::string_view file) {
    if (!file.starts_with("\xff\xd8")) return false;
    constexpr int mark = 0xff, end = 0xd9, scan = 0xda;
    // Reading past the end gives 0, which is no mark, so the loops below stop at the end of a
    // shortened file.
    const auto byte = [&](size_t at) { return at < file.size() ? static_cast<uint8_t>(file[at]) : 0; };
    // Within compressed pixels, 0xff followed by 0 is an ordinary byte, and 0xff followed by 0xd0
    // to 0xd7 is a restart mark. Other marks end the scan.
    const auto isInPixels = [&](size_t at) {
        return byte(at) != mark || byte(at + 1) == 0 || (byte(at + 1) & 0xf8) == 0xd0;
    };
    size_t at = 2;
    while (byte(at) == mark && byte(at + 1) != end) {
        const int part = byte(at + 1);
        // A repeated 0xff is padding, so skip one byte. Otherwise skip the mark and its part,
        // whose length includes the two length bytes: 0x00 0x10 moves on by 2 + 16 = 18.
        at += part == mark ? 1 : 2 + static_cast<size_t>(byte(at + 2) << 8 | byte(at + 3));
        while (part == scan && at < file.size() && isInPixels(at)) ++at;
    }
    return byte(at) != mark;
}

Pixels Pixels::readPicture(const std::string& file) {
    Pixels read;
    if (isTruncatedJpeg(file)) return read;
    SDL_Surface* loaded = IMG_Load_RW(SDL_RWFromConstMem(file.data(), static_cast<int>(file.size())), 1);
    SDL_Surface* surface = loaded ? SDL_ConvertSurfaceFormat(loaded, SDL_PIXELFORMAT_RGBA32, 0) : nullptr;
    if (surface && surface->w > 0 && surface->h > 0) {
        const size_t row = static_cast<size_t>(surface->w) * 4, rows = static_cast<size_t>(surface->h);
        read = allocateRgba(surface->w, surface->h, row * rows);
        // Copy row by row, because SDL may pad the rows of a surface.
        for (size_t y = 0; y < rows; ++y)
            std::copy_n(static_cast<const uint8_t*>(surface->pixels) + y * static_cast<size_t>(surface->pitch), row,
                        read.bytes.get() + y * row);
        multiplyAlpha(read.bytes.get(), row * rows / 4);
    }
    SDL_FreeSurface(surface);
    SDL_FreeSurface(loaded);
    return read;
}

}  // namespace engine
