#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

namespace engine {

// Pixels as the graphics card takes them, from the top left. Colours are kept multiplied by alpha: edges stay clean
// when a picture is scaled, and glowing things mix with plain ones in one draw call.
struct Pixels {
    int width = 0, height = 0;
    int channels = 4;
    int copies = 1;  // sizes that follow each other, each half of the one before
    std::unique_ptr<uint8_t[]> bytes;

    // Out of the bytes of a file; empty when it isn't whole.
    static Pixels readPage(const std::string& file);  // as `pack` writes them
    static Pixels readPicture(const std::string& file);
    // From four bytes a pixel, colours as they are.
    static Pixels fromColors(int width, int height, const uint8_t* rgba);
    // One byte a pixel, and none to send.
    static Pixels none(int width, int height);

    explicit operator bool() const { return bytes != nullptr; }
    int widthOf(int copy) const { return width >> copy ? width >> copy : 1; }
    int heightOf(int copy) const { return height >> copy ? height >> copy : 1; }
};

}  // namespace engine
