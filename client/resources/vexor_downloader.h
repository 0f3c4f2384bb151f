#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <string>

#include "client/core/singleton.h"
#include "engine/http/http_client.h"
#include "engine/scene/routine.h"

namespace engine {
class Archive;
class AudioClip;
class Texture;
}  // namespace engine

enum class E_DOWNLOAD_TYPE { Bytes, Texture, Assetbundle, Text, Audio, SelfAssetBundle, NUM };

// What arrived, as the item's type asks for it.
struct Download {
    std::string bytes;                         // Bytes, Text
    std::shared_ptr<engine::Texture> texture;  // Texture
    std::shared_ptr<engine::Archive> bundle;   // Assetbundle
    std::shared_ptr<engine::AudioClip> audio;  // Audio
    int64_t size = 0;                          // of the file
};

// One file to fetch: into memory, or, with a `save_path`, into a file that takes that place once it is whole. What
// isn't of the type counts as failed. An Assetbundle that stands there with the right md5 isn't fetched again.
struct DownloadItem {
    std::string path;  // its address
    std::string save_path;
    E_DOWNLOAD_TYPE download_type = E_DOWNLOAD_TYPE::Bytes;
    std::string md5;     // of a saved file, in the short form; one that differs counts as failed
    int size = 4 << 20;  // more bytes than these aren't taken
    double stall = 10;   // seconds in which nothing arrives, and it counts as failed; for a text in twice as many
    std::function<void(const DownloadItem&, const Download& got)> callback;
    std::function<void(const DownloadItem&, const std::string& error)> failedCallback;

    int retry = 0;
    int status = 0;  // HTTP's, of the last try
};

// Fetches files one after another, each with up to three more tries. What callbacks add is fetched in the same run.
class VexorDownloader : public Singleton<VexorDownloader> {
  public:
    static constexpr int MAX_RETRY = 3;

    void addLoadTask(DownloadItem item);
    // While a run is going on, only an end callback is taken, when it has none yet.
    void downloadStart(std::function<void()> completeCallback);
    int64_t GetCurrentUWRBytes() const;
    // Ends the run without a word to anybody; not from inside a callback.
    void Stop();

  private:
    engine::Routine downloadProcess();
    engine::Routine fetch(DownloadItem& item);
    bool isOver(const DownloadItem& item) const;
    std::string faultOf(const DownloadItem& item, const engine::HttpRequest& done, Download& got);
    void downloadEnd();

    std::deque<DownloadItem> m_loadItems;
    std::unique_ptr<engine::HttpRequest> curuwr;
    double m_since = 0;  // when the present request began
    std::function<void()> m_completeCallback;
    engine::RoutineHandle m_run;
};
