#include "engine/render/texture_loader.h"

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

TextureLoader& TextureLoader::inst() {
    // Never freed, because textures may be destroyed after main().
    static auto* one = new TextureLoader;
    return *one;
}

void TextureLoader::request(Texture& texture, bool isUrgent) {
    (isUrgent ? m_urgent : m_preloads).push_back(texture.weak_from_this());
}

bool TextureLoader::update() {
    if (!Gpu::contextNumber()) return false;
    const IgnoreDriverLeaks ignoreLeaks;
    const bool sent = upload();
    startReading();
    releaseUnused();
    return sent;
}

std::shared_ptr<Texture> TextureLoader::nextRequest() {
    for (auto* waiting : {&m_urgent, &m_preloads}) {
        while (!waiting->empty()) {
            const std::shared_ptr<Texture> one = waiting->front().lock();
            waiting->pop_front();
            if (one && !one->m_file && !one->isUploaded()) return one;
        }
    }
    return nullptr;
}

void TextureLoader::startReading() {
    // Limits the memory for pixels that are not uploaded yet.
    constexpr size_t most = 6;
    while (m_loading.size() < most) {
        const std::shared_ptr<Texture> one = nextRequest();
        if (!one) return;
        // Read the file, unless its pixels are in memory already, because a preload has begun to upload them.
        if (!one->m_pixels) {
            one->m_file = std::make_shared<PictureFile>(one->m_path, one->m_source);
            m_worker.add([file = one->m_file] { file->read(); });
        }
        m_loading.push_back(one);
    }
}

bool TextureLoader::upload() {
    bool sent = false;
    const auto until = std::chrono::steady_clock::now() + std::chrono::milliseconds(3);
    std::erase_if(m_loading, [&](const std::weak_ptr<Texture>& waiting) {
        const std::shared_ptr<Texture> one = waiting.lock();
        if (!one || one->isUploaded()) return true;
        if (one->m_file && !one->m_file->isRead()) return false;
        if (std::chrono::steady_clock::now() >= until) return false;
        sent = true;
        if (!one->upload(until)) return false;
        // Free the pixels on the other thread, because freeing them would delay the frame.
        m_worker.add([gone = std::make_shared<Pixels>(std::exchange(one->m_pixels, {}))] {});
        return true;
    });
    return sent;
}

void TextureLoader::releaseUnused() {
    // While textures use less memory than this, unused ones stay for a minute, in case their window opens again.
    constexpr size_t room = 96 << 20;
    const double now = Clock::sinceStart();
    const auto lastSeen = [&](const Texture* one) { return one->isUploaded() ? one->m_lastNeeded : now; };
    while (!m_reloadable.empty()) {
        Texture& oldest = **std::ranges::min_element(m_reloadable, {}, lastSeen);
        if (now - lastSeen(&oldest) <= (Gpu::usedBytes() > room ? 2 : 60)) return;
        oldest.release();
    }
}

void TextureLoader::stop() {
    m_worker.stop();
    m_urgent.clear();
    m_preloads.clear();
    m_loading.clear();
    for (Texture* one : m_reloadable) {
        one->release();
        one->m_file = nullptr;
    }
}

}  // namespace engine
