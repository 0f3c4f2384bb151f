#include <GLES3/gl3.h>
#include <SDL_image.h>

#include "engine/base/log.h"
#include "engine/render/gpu.h"
#include "engine/render/picture.h"

namespace engine {

// Colours are kept multiplied by alpha: edges stay clean when a picture is scaled, and glowing things mix with plain
// ones in one draw call.
static void multiplyAlpha(uint8_t* rgba, size_t pixels) {
    for (size_t i = 0; i < pixels; ++i, rgba += 4) {
        const unsigned a = rgba[3];
        if (a == 255) continue;
        for (int k = 0; k < 3; ++k) rgba[k] = static_cast<uint8_t>((rgba[k] * a + 127) / 255);
    }
}

std::shared_ptr<Texture> Texture::fromPixels(int width, int height, const uint8_t* rgba, bool smooth) {
    std::shared_ptr<Texture> made(new Texture);
    made->m_width = width;
    made->m_height = height;
    made->m_smooth = smooth;
    const size_t pixels = static_cast<size_t>(width) * static_cast<size_t>(height);
    made->m_pixels.assign(rgba, rgba + pixels * 4);
    multiplyAlpha(made->m_pixels.data(), pixels);
    return made;
}

std::shared_ptr<Texture> Texture::fromBytes(int width, int height, const uint8_t* bytes) {
    std::shared_ptr<Texture> made(new Texture);
    made->m_width = width;
    made->m_height = height;
    made->m_channels = 1;
    made->m_pixels.assign(bytes, bytes + static_cast<size_t>(width) * static_cast<size_t>(height));
    return made;
}

std::shared_ptr<Texture> Texture::fromFileLater(const std::string& path) {
    std::shared_ptr<Texture> made(new Texture);
    made->m_path = path;
    return made;
}

std::shared_ptr<Texture> Texture::fromFile(const std::string& path) {
    std::shared_ptr<Texture> made = fromFileLater(path);
    made->load();
    return made->m_width > 0 ? made : nullptr;
}

void Texture::load() {
    if (m_path.empty()) return;
    const std::string path = std::move(m_path);
    m_path.clear();
    SDL_Surface* read = IMG_Load(path.c_str());
    SDL_Surface* surface = read ? SDL_ConvertSurfaceFormat(read, SDL_PIXELFORMAT_RGBA32, 0) : nullptr;
    if (surface && surface->w > 0 && surface->h > 0) {
        m_width = surface->w;
        m_height = surface->h;
        const size_t row = static_cast<size_t>(m_width) * 4;
        m_pixels.resize(row * static_cast<size_t>(m_height));
        for (int y = 0; y < m_height; ++y) {
            const auto* from = static_cast<const uint8_t*>(surface->pixels) + y * surface->pitch;
            std::copy(from, from + row, m_pixels.data() + row * static_cast<size_t>(y));
        }
        multiplyAlpha(m_pixels.data(), static_cast<size_t>(m_width) * static_cast<size_t>(m_height));
    } else {
        Log::warningOnce("Picture file missing or broken: " + path);
    }
    SDL_FreeSurface(surface);
    SDL_FreeSurface(read);
}

Texture::~Texture() {
    if (m_id && m_context == Gpu::context()) glDeleteTextures(1, &m_id);
}

int Texture::width() {
    load();
    return m_width;
}

int Texture::height() {
    load();
    return m_height;
}

unsigned Texture::id() {
    const int context = Gpu::context();
    if (!context) return 0;
    load();
    if (!m_pixels.empty()) {
        glGenTextures(1, &m_id);
        m_context = context;
        glBindTexture(GL_TEXTURE_2D, m_id);
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        const bool color = m_channels == 4;
        glTexImage2D(GL_TEXTURE_2D, 0, color ? GL_RGBA8 : GL_R8, m_width, m_height, 0, color ? GL_RGBA : GL_RED,
                     GL_UNSIGNED_BYTE, m_pixels.data());
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, m_smooth ? GL_LINEAR : GL_NEAREST);
        if (m_smooth && color) {
            // Two smaller copies are enough for what a phone screen shows; more would mix neighbours in an atlas.
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 2);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);
            glGenerateMipmap(GL_TEXTURE_2D);
        } else {
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, m_smooth ? GL_LINEAR : GL_NEAREST);
        }
        std::vector<uint8_t>().swap(m_pixels);
    }
    return m_context == context ? m_id : 0;
}

void Texture::update(int x, int y, int width, int height, const uint8_t* pixels) {
    if (!id() || x < 0 || y < 0 || x + width > m_width || y + height > m_height) return;
    std::vector<uint8_t> multiplied;
    if (m_channels == 4) {
        const size_t count = static_cast<size_t>(width) * static_cast<size_t>(height);
        multiplied.assign(pixels, pixels + count * 4);
        multiplyAlpha(multiplied.data(), count);
        pixels = multiplied.data();
    }
    glBindTexture(GL_TEXTURE_2D, m_id);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, width, height, m_channels == 4 ? GL_RGBA : GL_RED, GL_UNSIGNED_BYTE,
                    pixels);
    if (m_smooth && m_channels == 4) glGenerateMipmap(GL_TEXTURE_2D);
}

}  // namespace engine
