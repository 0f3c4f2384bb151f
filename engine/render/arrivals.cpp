#include "engine/render/arrivals.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "engine/base/clock.h"
#include "engine/render/gpu.h"
#include "engine/render/picture.h"

namespace engine {

Pixels& PictureFile::read() {
    std::call_once(m_once, [this] {
        const std::optional<std::string> file = m_source();
        if (file) m_pixels = m_path.ends_with(".page") ? Pixels::readPage(*file) : Pixels::readPicture(*file);
        m_isRead = true;
    });
    return m_pixels;
}

Arrivals& Arrivals::inst() {
    // Textures may go after main().
    static auto* one = new Arrivals;
    return *one;
}

void Arrivals::ask(Texture& texture, bool isMissed) {
    (isMissed ? m_missed : m_prepared).push_back(texture.weak_from_this());
}

bool Arrivals::step() {
    if (!Gpu::context()) return false;
    const DriverWork work;
    const bool sent = send();
    begin();
    release();
    return sent;
}

std::shared_ptr<Texture> Arrivals::next() {
    for (auto* waiting : {&m_missed, &m_prepared}) {
        while (!waiting->empty()) {
            const std::shared_ptr<Texture> one = waiting->front().lock();
            waiting->pop_front();
            if (one && !one->m_file && !one->isThere()) return one;
        }
    }
    return nullptr;
}

void Arrivals::begin() {
    // So many at a time, since their pixels stay in memory until they are sent.
    constexpr size_t most = 6;
    while (m_underway.size() < most) {
        const std::shared_ptr<Texture> one = next();
        if (!one) return;
        // One that was prepared and is missed now may be read already, and partly sent.
        if (!one->m_pixels) {
            one->m_file = std::make_shared<PictureFile>(one->m_path, one->m_source);
            m_reader.add([file = one->m_file] { file->read(); });
        }
        m_underway.push_back(one);
    }
}

bool Arrivals::send() {
    bool sent = false;
    const auto until = std::chrono::steady_clock::now() + std::chrono::milliseconds(3);
    std::erase_if(m_underway, [&](const std::weak_ptr<Texture>& waiting) {
        const std::shared_ptr<Texture> one = waiting.lock();
        if (!one || one->isThere()) return true;
        if (one->m_file && !one->m_file->isRead()) return false;
        if (std::chrono::steady_clock::now() >= until) return false;
        sent = true;
        if (!one->send(until)) return false;
        // To give much memory back takes time, too.
        m_reader.add([gone = std::make_shared<Pixels>(std::exchange(one->m_pixels, {}))] {});
        return true;
    });
    return sent;
}

void Arrivals::release() {
    // While there is room, whoever comes back to a window finds its pictures.
    constexpr size_t room = 96 << 20;
    const double now = Clock::sinceStart();
    const auto lastSeen = [&](const Texture* one) { return one->isThere() ? one->m_seenAt : now; };
    while (!m_all.empty()) {
        Texture& oldest = **std::ranges::min_element(m_all, {}, lastSeen);
        if (now - lastSeen(&oldest) <= (Gpu::bytes() > room ? 2 : 60)) return;
        oldest.release();
    }
}

void Arrivals::stop() {
    m_reader.stop();
    m_missed.clear();
    m_prepared.clear();
    m_underway.clear();
    // The next graphics context has none of them.
    for (Texture* one : m_all) {
        one->m_asked = Texture::Asked::No;
        one->m_file = nullptr;
        one->m_isWhole = false;
    }
}

}  // namespace engine
