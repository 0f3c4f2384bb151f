#include <GLES3/gl3.h>
#include <lz4.h>
#include <SDL_image.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/files/files.h"
#include "engine/render/gpu.h"
#include "engine/render/page.h"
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

std::shared_ptr<Texture> Texture::from(const std::string& path, Bytes bytes) {
    std::shared_ptr<Texture> made(new Texture);
    made->m_path = path;
    made->m_bytes = std::move(bytes);
    return made;
}

std::shared_ptr<Texture> Texture::fromAssetLater(const std::string& path) {
    return from(path, Assets::reader(path));
}

std::shared_ptr<Texture> Texture::fromFile(const std::string& path) {
    std::shared_ptr<Texture> made = from(path, [path] { return Files::read(path); });
    made->load();
    return made->m_width > 0 ? made : nullptr;
}

// A JPEG file that ends too early would come out with a grey rest.
static bool isCut(std::string_view file) {
    if (!file.starts_with("\xff\xd8")) return false;
    constexpr int mark = 0xff, end = 0xd9, scan = 0xda;
    const auto byte = [&](size_t at) { return at < file.size() ? static_cast<uint8_t>(file[at]) : 0; };
    const auto isInPixels = [&](size_t at) {
        return byte(at) != mark || byte(at + 1) == 0 || (byte(at + 1) & 0xf8) == 0xd0;
    };
    size_t at = 2;
    while (byte(at) == mark && byte(at + 1) != end) {
        const int part = byte(at + 1);
        at += part == mark ? 1 : 2 + static_cast<size_t>(byte(at + 2) << 8 | byte(at + 3));
        while (part == scan && at < file.size() && isInPixels(at)) ++at;
    }
    return byte(at) != mark;
}

struct Texture::Read {
    std::vector<uint8_t> pixels;
    int width = 0, height = 0, copies = 1;

    static Read page(const std::string& file) {
        PageHeader header;
        if (file.size() < sizeof header) return {};
        std::memcpy(&header, file.data(), sizeof header);
        const size_t size = header.pixels() * 4;
        const bool known = std::memcmp(header.mark, PageHeader{}.mark, sizeof header.mark) == 0;
        if (!known || header.width > 8192 || header.height > 8192 || header.packed != file.size() - sizeof header)
            return {};
        Read read{std::vector<uint8_t>(size), static_cast<int>(header.width), static_cast<int>(header.height),
                  PageHeader::copies};
        const int got = LZ4_decompress_safe(file.data() + sizeof header, reinterpret_cast<char*>(read.pixels.data()),
                                            static_cast<int>(header.packed), static_cast<int>(size));
        return got == static_cast<int>(size) ? std::move(read) : Read{};
    }

    static Read picture(const std::string& file) {
        Read read;
        if (isCut(file)) return read;
        SDL_Surface* loaded = IMG_Load_RW(SDL_RWFromConstMem(file.data(), static_cast<int>(file.size())), 1);
        SDL_Surface* surface = loaded ? SDL_ConvertSurfaceFormat(loaded, SDL_PIXELFORMAT_RGBA32, 0) : nullptr;
        if (surface && surface->w > 0 && surface->h > 0) {
            read.width = surface->w;
            read.height = surface->h;
            const size_t row = static_cast<size_t>(read.width) * 4;
            read.pixels.resize(row * static_cast<size_t>(read.height));
            for (int y = 0; y < read.height; ++y) {
                const auto* from = static_cast<const uint8_t*>(surface->pixels) + y * surface->pitch;
                std::copy(from, from + row, read.pixels.data() + row * static_cast<size_t>(y));
            }
            multiplyAlpha(read.pixels.data(), read.pixels.size() / 4);
        }
        SDL_FreeSurface(surface);
        SDL_FreeSurface(loaded);
        return read;
    }

    static Read from(const std::string& path, const Bytes& bytes) {
        const std::optional<std::string> file = bytes();
        if (!file) return {};
        return path.ends_with(".page") ? page(*file) : picture(*file);
    }
};

std::shared_ptr<Texture> Texture::decode(const std::string& file) {
    Read read = Read::picture(file);
    if (read.pixels.empty()) return nullptr;
    std::shared_ptr<Texture> made(new Texture(read.width, read.height));
    made->m_pixels = std::move(read.pixels);
    return made;
}

void Texture::prepare() {
    if (!m_bytes || m_reading || !Gpu::context()) return;
    m_reading = std::make_shared<std::future<Read>>(std::async(std::launch::async, &Read::from, m_path, m_bytes));
}

void Texture::load() {
    if (!m_bytes) return;
    const Bytes bytes = std::exchange(m_bytes, nullptr);
    Read read = m_reading ? m_reading->get() : Read::from(m_path, bytes);
    m_reading = nullptr;
    m_width = read.width;
    m_height = read.height;
    m_copies = read.copies;
    m_pixels = std::move(read.pixels);
    if (m_pixels.empty()) Log::warningOnce("Picture file missing or broken: " + m_path);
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
        // A picture of one or two pixels has fewer.
        const int sizes = std::min<int>(3, std::bit_width(static_cast<unsigned>(std::max(m_width, m_height))));
        // All sizes at once: asked for one by one, drivers make room and copy again and again.
        glTexStorage2D(GL_TEXTURE_2D, m_smooth && color ? sizes : 1, color ? GL_RGBA8 : GL_R8, m_width, m_height);
        const uint8_t* from = m_pixels.data();
        for (int copy = 0; copy < m_copies; ++copy) {
            const int width = std::max(m_width >> copy, 1), height = std::max(m_height >> copy, 1);
            glTexSubImage2D(GL_TEXTURE_2D, copy, 0, 0, width, height, color ? GL_RGBA : GL_RED, GL_UNSIGNED_BYTE, from);
            from += static_cast<size_t>(width) * static_cast<size_t>(height) * static_cast<size_t>(m_channels);
        }
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, m_smooth ? GL_LINEAR : GL_NEAREST);
        if (m_smooth && color) {
            // Two smaller copies are enough for what a phone screen shows; more would mix neighbours in an atlas.
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 2);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR_MIPMAP_NEAREST);
            if (m_copies == 1) glGenerateMipmap(GL_TEXTURE_2D);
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
