#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

namespace engine {

// Pixels in the format of the graphics card, beginning at the top left. Colours are multiplied by alpha. This keeps
// edges clean when a picture is scaled, and allows glowing and normal pictures in one draw call.
struct Pixels {
    int width = 0, height = 0;
    int channels = 4;
    int levels = 1;  // mipmap levels in `bytes`, each half the size of the one before
    std::unique_ptr<uint8_t[]> bytes;

    // Both read functions decode the bytes of a file. They return empty pixels if the file is broken or incomplete.
    static Pixels readPage(const std::string& file);  // as the tool `pack` writes it
    static Pixels readPicture(const std::string& file);
    static Pixels fromRgba(int width, int height, const uint8_t* rgba);
    // Describes a texture with one byte for each pixel. Texture::update() uploads the pixels later.
    static Pixels withoutData(int width, int height);

    explicit operator bool() const { return bytes != nullptr; }
    int widthOf(int level) const { return width >> level ? width >> level : 1; }
    int heightOf(int level) const { return height >> level ? height >> level : 1; }
};

}  // namespace engine
