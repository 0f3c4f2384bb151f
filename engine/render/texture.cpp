#include <GLES3/gl3.h>

#include <algorithm>
#include <bit>
#include <utility>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/files/assets.h"
#include "engine/files/files.h"
#include "engine/render/arrivals.h"
#include "engine/render/gpu.h"
#include "engine/render/picture.h"

namespace engine {

static void warn(const std::string& path) {
    Log::warningOnce("Picture file missing or broken: " + path);
}

Texture::Texture(Pixels pixels) : m_width(pixels.width), m_height(pixels.height), m_pixels(std::move(pixels)) {}

std::shared_ptr<Texture> Texture::fromPixels(int width, int height, const uint8_t* rgba, bool smooth) {
    std::shared_ptr<Texture> made(new Texture(Pixels::fromColors(width, height, rgba)));
    made->m_smooth = smooth;
    return made;
}

const std::shared_ptr<Texture>& Texture::nothing() {
    static constexpr uint8_t clear[4] = {};
    static std::shared_ptr<Texture> one;
    // It goes with its drawing context.
    if (!one || (!one->m_pixels && !one->isThere())) one = fromPixels(1, 1, clear);
    return one;
}

std::shared_ptr<Texture> Texture::ofBytes(int width, int height) {
    return std::shared_ptr<Texture>(new Texture(Pixels::none(width, height)));
}

std::shared_ptr<Texture> Texture::decode(const std::string& file) {
    Pixels pixels = Pixels::readPicture(file);
    return pixels ? std::shared_ptr<Texture>(new Texture(std::move(pixels))) : nullptr;
}

std::shared_ptr<Texture> Texture::fromFile(const std::string& path) {
    std::shared_ptr<Texture> made = decode(Files::read(path).value_or(""));
    if (!made) warn(path);
    return made;
}

std::shared_ptr<Texture> Texture::fromAssetLater(const std::string& path) {
    std::shared_ptr<Texture> made(new Texture);
    made->m_path = path;
    made->m_source = Assets::reader(path);
    Arrivals::inst().m_all.push_back(made.get());
    return made;
}

Texture::~Texture() {
    release();
    if (m_source) std::erase(Arrivals::inst().m_all, this);
}

// ---- The way to the graphics card

bool Texture::isThere() const {
    return m_isWhole && m_context == Gpu::context();
}

void Texture::ask(Asked how) {
    // What is prepared counts as seen for as long as the search for a rival may take.
    constexpr double soon = 15;
    m_seenAt = std::max(m_seenAt, Clock::sinceStart() + (how == Asked::Prepared ? soon : 0));
    if (!m_source || isThere() || m_asked >= how) return;
    m_asked = how;
    Arrivals::inst().ask(*this, how == Asked::Missed);
}

void Texture::prepare() {
    ask(Asked::Prepared);
}

bool Texture::arrived() {
    ask(Asked::Missed);
    return isThere() || !m_source || m_isBroken || !Gpu::context();
}

unsigned Texture::idIfArrived() {
    if (arrived()) return id();
    m_isLate = true;
    m_fadesSince = 0;
    return 0;
}

float Texture::cover() {
    if (!m_isLate) return 1;
    if (!isThere()) return 0;
    constexpr double time = 0.12;
    if (m_fadesSince == 0) m_fadesSince = Clock::sinceStart();
    const double part = (Clock::sinceStart() - m_fadesSince) / time;
    m_isLate = part < 1;
    return static_cast<float>(std::min(part, 1.0));
}

void Texture::load() {
    if (m_pixels || !m_source || m_isBroken || isThere()) return;
    if (!m_file) m_file = std::make_shared<PictureFile>(m_path, m_source);
    m_pixels = std::move(m_file->read());
    m_file = nullptr;
    m_width = m_pixels.width;
    m_height = m_pixels.height;
    m_isBroken = !m_pixels;
    if (m_isBroken) warn(m_path);
}

static int sizesOf(const Pixels& pixels, bool smooth) {
    // Two smaller copies are enough for what a phone screen shows; more would mix neighbours in an atlas. A picture of
    // one or two pixels has fewer.
    const int all = std::bit_width(static_cast<unsigned>(std::max(pixels.width, pixels.height)));
    return smooth && pixels.channels == 4 ? std::min(3, all) : 1;
}

void Texture::makeRoom() {
    const bool color = m_pixels.channels == 4;
    const int sizes = sizesOf(m_pixels, m_smooth);
    m_context = Gpu::context();
    m_sent = {};
    glGenTextures(1, &m_id);
    glBindTexture(GL_TEXTURE_2D, m_id);
    // All sizes at once: asked for one by one, drivers make room and copy again and again.
    glTexStorage2D(GL_TEXTURE_2D, sizes, color ? GL_RGBA8 : GL_R8, m_width, m_height);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, m_smooth ? GL_LINEAR : GL_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, sizes - 1);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                    !m_smooth   ? GL_NEAREST
                    : sizes > 1 ? GL_LINEAR_MIPMAP_NEAREST
                                : GL_LINEAR);
    m_bytes = 0;
    for (int copy = 0; copy < sizes; ++copy)
        m_bytes += static_cast<size_t>(m_pixels.widthOf(copy)) * static_cast<size_t>(m_pixels.heightOf(copy)) *
                   static_cast<size_t>(m_pixels.channels);
    Gpu::bytes() += m_bytes;
}

// Row by row, until the time is over. True once all is there, or nothing can come.
bool Texture::send(Time until) {
    load();
    if (!m_pixels) return true;
    if (m_context != Gpu::context()) makeRoom();
    glBindTexture(GL_TEXTURE_2D, m_id);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    const int sizes = sizesOf(m_pixels, m_smooth), copies = std::min(m_pixels.copies, sizes);
    while (m_sent.copy < copies) {
        constexpr size_t atOnce = 256 * 1024;
        const int width = m_pixels.widthOf(m_sent.copy), height = m_pixels.heightOf(m_sent.copy);
        const size_t row = static_cast<size_t>(width) * static_cast<size_t>(m_pixels.channels);
        const int rows = std::min(static_cast<int>(std::max<size_t>(atOnce / row, 1)), height - m_sent.row);
        glTexSubImage2D(GL_TEXTURE_2D, m_sent.copy, 0, m_sent.row, width, rows,
                        m_pixels.channels == 4 ? GL_RGBA : GL_RED, GL_UNSIGNED_BYTE,
                        m_pixels.bytes.get() + m_sent.bytes);
        m_sent.bytes += row * static_cast<size_t>(rows);
        m_sent.row += rows;
        if (m_sent.row == height) m_sent = {m_sent.copy + 1, 0, m_sent.bytes};
        if (m_sent.copy < copies && std::chrono::steady_clock::now() >= until) return false;
    }
    if (sizes > 1 && copies < sizes) glGenerateMipmap(GL_TEXTURE_2D);
    m_isWhole = true;
    return true;
}

void Texture::release() {
    if (m_id && m_context == Gpu::context()) {
        glDeleteTextures(1, &m_id);
        Gpu::bytes() -= m_bytes;
    }
    m_id = 0;
    m_context = 0;
    m_isWhole = false;
    m_asked = Asked::No;
}

int Texture::width() {
    if (m_width == 0) load();
    return m_width;
}

int Texture::height() {
    if (m_height == 0) load();
    return m_height;
}

unsigned Texture::id() {
    if (!Gpu::context()) return 0;
    if (!isThere() && send(Time::max())) m_pixels = {};
    return isThere() ? m_id : 0;
}

void Texture::update(int firstRow, int rows, const uint8_t* pixels) {
    if (!id() || firstRow < 0 || firstRow + rows > m_height) return;
    glBindTexture(GL_TEXTURE_2D, m_id);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, firstRow, m_width, rows, GL_RED, GL_UNSIGNED_BYTE, pixels);
}

}  // namespace engine
