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

// A picture file that is read by who comes first: the thread, or somebody who can't wait for it.
class PictureFile {
  public:
    using Source = std::function<std::optional<std::string>()>;
    PictureFile(std::string path, Source source) : m_path(std::move(path)), m_source(std::move(source)) {}
    bool isRead() const { return m_isRead; }
    // Also waits for the thread that is at it. Empty when the file is missing or broken.
    Pixels& read();

  private:
    std::string m_path;
    Source m_source;
    std::once_flag m_once;
    std::atomic<bool> m_isRead = false;
    Pixels m_pixels;
};

// Pictures come to the graphics card while the game goes on: a thread reads and unpacks them, and each frame sends as
// much as it has time for. What nobody has seen for a minute gives its memory back, and comes again when it is seen;
// where much is there at once, what was seen last goes last.
class Arrivals {
  public:
    static Arrivals& inst();
    // What somebody misses comes before what is only prepared.
    void ask(Texture& texture, bool isMissed);
    // Once for each frame that is shown. True when it took its time.
    bool step();
    bool isBusy() const { return !m_underway.empty() || !m_missed.empty() || !m_prepared.empty(); }
    void stop();

  private:
    friend class Texture;
    std::shared_ptr<Texture> next();
    void begin();
    bool send();
    void release();

    std::deque<std::weak_ptr<Texture>> m_missed, m_prepared;
    std::vector<std::weak_ptr<Texture>> m_underway;
    std::vector<Texture*> m_all;  // that can be read again
    Worker m_reader;
};

}  // namespace engine
