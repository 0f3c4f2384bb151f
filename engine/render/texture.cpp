/*
 * Takes a picture from its source through pixels in memory to an OpenGL texture, and back to
 * nothing when it is released. A texture with m_source can be read again later; one made from
 * pixels can't, because the pixels are freed after the upload. Drawing code either calls id(),
 * which does the remaining work at once, or idIfReady(), which queues the texture at TextureLoader
 * and lets it fade in. The loader calls upload() with a time limit, and the progress is kept
 * between calls. A texture counts as uploaded only in the drawing context that it was made in.
 */
#include <GLES3/gl3.h>

#include <algorithm>
#include <bit>
#include <utility>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/files/files.h"
#include "engine/render/gpu.h"
#include "engine/render/picture.h"
#include "engine/render/texture_loader.h"

namespace engine {

static void logBrokenFile(const std::string& path) {
    Log::warningOnce("A picture file is missing or damaged: " + path);
}

Texture::Texture(Pixels pixels) : m_width(pixels.width), m_height(pixels.height), m_pixels(std::move(pixels)) {}

// `smooth` must be set before the first upload, because allocate() fixes the filters and the
// number of mipmaps.
std::shared_ptr<Texture> Texture::fromPixels(int width, int height, const uint8_t* rgba, bool smooth) {
    std::shared_ptr<Texture> made(new Texture(Pixels::fromRgba(width, height, rgba)));
    made->m_smooth = smooth;
    return made;
}

const std::shared_ptr<Texture>& Texture::transparent() {
    static constexpr uint8_t clear[4] = {};
    static std::shared_ptr<Texture> one;
    // The texture is lost with its drawing context, so create a new one.
    if (!one || (!one->m_pixels && !one->isUploaded())) one = fromPixels(1, 1, clear);
    return one;
}

std::shared_ptr<Texture> Texture::singleChannel(int width, int height) {
    return std::shared_ptr<Texture>(new Texture(Pixels::withoutData(width, height)));
}

std::shared_ptr<Texture> Texture::decode(const std::string& file) {
    Pixels pixels = Pixels::readPicture(file);
    return pixels ? std::shared_ptr<Texture>(new Texture(std::move(pixels))) : nullptr;
}

std::shared_ptr<Texture> Texture::fromFile(const std::string& path) {
    std::shared_ptr<Texture> made = decode(Files::read(path).value_or(""));
    if (!made) logBrokenFile(path);
    return made;
}

std::shared_ptr<Texture> Texture::fromAssetLazily(const std::string& path) {
    std::shared_ptr<Texture> made(new Texture);
    made->m_path = path;
    made->m_source = Assets::reader(path);
    // The loader keeps a plain pointer, which the destructor has to remove.
    TextureLoader::inst().m_reloadable.push_back(made.get());
    return made;
}

Texture::~Texture() {
    release();
    if (m_source) std::erase(TextureLoader::inst().m_reloadable, this);
}

// ---- Loading and uploading

bool Texture::isUploaded() const {
    // After release(), m_context is 0, which equals the context number while there is no context.
    // The flag is therefore needed as well.
    return m_isUploaded && m_context == Gpu::contextNumber();
}

void Texture::request(Request urgency) {
    // Preloaded textures count as drawn for 15 more seconds, because the search for an opponent may take that long.
    constexpr double soon = 15;
    // The later time wins, so drawing doesn't shorten a preload: preloaded at 100 and drawn at
    // 101, the texture still counts as needed until 115.
    m_lastNeeded = std::max(m_lastNeeded, Clock::sinceStart() + (urgency == Request::Preload ? soon : 0));
    // Queue a texture once for each urgency. A waiting preload can still move up to urgent, and
    // the loader skips the entry that is left over. release() resets m_request, so that the
    // texture can be queued again.
    if (!m_source || isUploaded() || m_request >= urgency) return;
    m_request = urgency;
    TextureLoader::inst().request(*this, urgency == Request::Urgent);
}

void Texture::preload() {
    request(Request::Preload);
}

// Also returns true if waiting is pointless: without a source, for a broken file or without a
// context. id() may then still return 0.
bool Texture::isReady() {
    request(Request::Urgent);
    return isUploaded() || !m_source || m_isBroken || !Gpu::contextNumber();
}

unsigned Texture::idIfReady() {
    if (isReady()) return id();
    m_fadesIn = true;
    m_fadeStart = 0;
    return 0;
}

float Texture::opacity() {
    if (!m_fadesIn) return 1;
    if (!isUploaded()) return 0;
    constexpr double time = 0.12;
    // The fade starts at the first call after the upload and not at the request, so that it is
    // seen in full. After 0.03 seconds the opacity is 0.25.
    if (m_fadeStart == 0) m_fadeStart = Clock::sinceStart();
    const double part = (Clock::sinceStart() - m_fadeStart) / time;
    m_fadesIn = part < 1;
    return static_cast<float>(std::min(part, 1.0));
}

// Does nothing if the pixels are there already or can't be had. If the loader's thread is reading
// the same file, read() waits for it, since the file is read only once.
void Texture::load() {
    if (m_pixels || !m_source || m_isBroken || isUploaded()) return;
    if (!m_file) m_file = std::make_shared<PictureFile>(m_path, m_source);
    m_pixels = std::move(m_file->read());
    m_file = nullptr;
    m_width = m_pixels.width;
    m_height = m_pixels.height;
    m_isBroken = !m_pixels;
    if (m_isBroken) logBrokenFile(m_path);
}

static int countLevels(const Pixels& pixels, bool smooth) {
    // Two mipmaps below the full size are enough. Smaller ones would mix neighbouring pictures of an atlas.
    const int all = std::bit_width(static_cast<unsigned>(std::max(pixels.width, pixels.height)));
    return smooth && pixels.channels == 4 ? std::min(3, all) : 1;
}

void Texture::allocate() {
    const bool color = m_pixels.channels == 4;
    const int levelCount = countLevels(m_pixels, m_smooth);
    m_context = Gpu::contextNumber();
    m_uploadProgress = {};
    glGenTextures(1, &m_id);
    glBindTexture(GL_TEXTURE_2D, m_id);
    // Allocate all mipmaps at once. Drivers would otherwise allocate and copy the texture several times.
    glTexStorage2D(GL_TEXTURE_2D, levelCount, color ? GL_RGBA8 : GL_R8, m_width, m_height);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, m_smooth ? GL_LINEAR : GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, levelCount - 1);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                    !m_smooth        ? GL_NEAREST
                    : levelCount > 1 ? GL_LINEAR_MIPMAP_NEAREST
                                     : GL_LINEAR);
    // Keep the sum, so that release() subtracts exactly what was added here.
    m_bytes = 0;
    for (int level = 0; level < levelCount; ++level)
        m_bytes += static_cast<size_t>(m_pixels.widthOf(level)) * static_cast<size_t>(m_pixels.heightOf(level)) *
                   static_cast<size_t>(m_pixels.channels);
    Gpu::usedBytes() += m_bytes;
}

// Uploads rows until the time is over. Returns true if everything is uploaded or there is nothing to upload.
bool Texture::upload(Time until) {
    load();
    if (!m_pixels) return true;
    if (m_context != Gpu::contextNumber()) allocate();
    glBindTexture(GL_TEXTURE_2D, m_id);
    // Rows follow each other without padding. The default alignment of 4 would misread
    // single-channel rows whose width isn't a multiple of 4.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    const int levelCount = countLevels(m_pixels, m_smooth), suppliedLevels = std::min(m_pixels.levels, levelCount);
    while (m_uploadProgress.level < suppliedLevels) {
        constexpr size_t atOnce = 256 * 1024;
        const int width = m_pixels.widthOf(m_uploadProgress.level), height = m_pixels.heightOf(m_uploadProgress.level);
        const size_t row = static_cast<size_t>(width) * static_cast<size_t>(m_pixels.channels);
        // Rows of 1024 pixels in colour take 4096 bytes, so 64 go at once. A row larger than the
        // limit still goes alone.
        const int rows = std::min(static_cast<int>(std::max<size_t>(atOnce / row, 1)), height - m_uploadProgress.row);
        glTexSubImage2D(GL_TEXTURE_2D, m_uploadProgress.level, 0, m_uploadProgress.row, width, rows,
                        m_pixels.channels == 4 ? GL_RGBA : GL_RED, GL_UNSIGNED_BYTE,
                        m_pixels.bytes.get() + m_uploadProgress.bytes);
        m_uploadProgress.bytes += row * static_cast<size_t>(rows);
        m_uploadProgress.row += rows;
        // The byte position runs on, because the levels lie one after another in memory.
        if (m_uploadProgress.row == height) m_uploadProgress = {m_uploadProgress.level + 1, 0, m_uploadProgress.bytes};
        // The time is checked after a slice, so each call makes some progress even if it starts
        // late.
        if (m_uploadProgress.level < suppliedLevels && std::chrono::steady_clock::now() >= until) return false;
    }
    // This computes the smaller levels from the full size and replaces those that the file
    // supplied.
    if (levelCount > 1 && suppliedLevels < levelCount) glGenerateMipmap(GL_TEXTURE_2D);
    m_isUploaded = true;
    return true;
}

void Texture::release() {
    // An id from a lost context may belong to another texture by now, so it must not be deleted.
    // Checking m_id also covers a texture that is only partly uploaded.
    if (m_id && m_context == Gpu::contextNumber()) {
        glDeleteTextures(1, &m_id);
        Gpu::usedBytes() -= m_bytes;
    }
    m_id = 0;
    m_context = 0;
    m_isUploaded = false;
    m_request = Request::None;
}

int Texture::width() {
    // 0 means that the size isn't known yet. Asking for it then reads the file on the calling
    // thread.
    if (m_width == 0) load();
    return m_width;
}

int Texture::height() {
    if (m_height == 0) load();
    return m_height;
}

unsigned Texture::id() {
    if (!Gpu::contextNumber()) return 0;
    // Continues an upload that the loader has begun, without a time limit, and then frees the
    // pixels.
    if (!isUploaded() && upload(Time::max())) m_pixels = {};
    return isUploaded() ? m_id : 0;
}

// Replaces whole rows of a single-channel texture, so `pixels` must hold `rows` times the width in
// bytes. id() creates the storage first if needed.
void Texture::update(int firstRow, int rows, const uint8_t* pixels) {
    if (!id() || firstRow < 0 || firstRow + rows > m_height) return;
    glBindTexture(GL_TEXTURE_2D, m_id);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, firstRow, m_width, rows, GL_RED, GL_UNSIGNED_BYTE, pixels);
}

}  // namespace engine
