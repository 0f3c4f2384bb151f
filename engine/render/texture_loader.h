#pragma once

#include <atomic>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "engine/base/worker.h"
#include "engine/render/pixels.h"

namespace engine {

class Texture;

// A picture file that is read only once, by the loader's thread or by a caller that can't wait for the thread.
class PictureFile {
  public:
    using Source = std::function<std::optional<std::string>()>;
    PictureFile(std::string path, Source source) : m_path(std::move(path)), m_source(std::move(source)) {}
    bool isRead() const { return m_isRead; }
    // Reads the file, or waits while another thread reads it. Returns empty pixels if the file is missing or broken.
    Pixels& read();

  private:
    std::string m_path;
    Source m_source;
    std::once_flag m_once;
    std::atomic<bool> m_isRead = false;
    Pixels m_pixels;
};

// Loads textures while the game runs: a thread reads the files, and each frame uploads some of them. Textures that were
// not drawn for a minute are released, or after 2 seconds if memory is short. They are loaded again when needed.
class TextureLoader {
  public:
    static TextureLoader& inst();
    // Textures that are missing on the screen are loaded before those that are only preloaded.
    void request(Texture& texture, bool isUrgent);
    // Runs once for each shown frame. Returns true if it uploaded something.
    bool update();
    bool isBusy() const { return !m_loading.empty() || !m_urgent.empty() || !m_preloads.empty(); }
    void stop();

  private:
    friend class Texture;
    std::shared_ptr<Texture> nextRequest();
    void startReading();
    bool upload();
    void releaseUnused();

    std::deque<std::weak_ptr<Texture>> m_urgent, m_preloads;
    std::vector<std::weak_ptr<Texture>> m_loading;
    std::vector<Texture*> m_reloadable;  // all that come from a file, so that they can be loaded again
    Worker m_worker;
};

}  // namespace engine
