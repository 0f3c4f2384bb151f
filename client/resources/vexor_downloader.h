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

// A finished download. The item's type decides which member is set.
struct Download {
    std::string bytes;                         // Bytes, Text
    std::shared_ptr<engine::Texture> texture;  // Texture
    std::shared_ptr<engine::Archive> bundle;   // Assetbundle
    std::shared_ptr<engine::AudioClip> audio;  // Audio
    int64_t size = 0;                          // of the file, in bytes
};

// A file to download: into memory, or to `save_path`, where it appears once it is complete. The download fails if the
// file isn't of the type. An Assetbundle that is already at `save_path` with the right md5 isn't downloaded again.
struct DownloadItem {
    std::string path;  // the URL
    std::string save_path;
    E_DOWNLOAD_TYPE download_type = E_DOWNLOAD_TYPE::Bytes;
    std::string md5;     // expected hash of a saved file, as FileUtils::GetFileHash() returns it; empty: any
    int size = 4 << 20;  // largest number of bytes to accept
    double stall = 10;   // seconds without data until it fails; in memory, twice as long in all
    std::function<void(const DownloadItem&, const Download& got)> callback;  // if it throws, the file is loaded again
    std::function<void(const DownloadItem&, const std::string& error)> failedCallback;

    int retry = 0;
    int status = 0;  // HTTP status of the last try
};

// Downloads files one after another, and retries each up to three times. Callbacks may add files to the same run.
class VexorDownloader : public Singleton<VexorDownloader> {
  public:
    static constexpr int MAX_RETRY = 3;

    void addLoadTask(DownloadItem item);
    // Downloads all added files, then calls `completeCallback`. If a download is running already, the callback is used
    // only if that download has none.
    void downloadStart(std::function<void()> completeCallback);
    int64_t GetCurrentUWRBytes() const;
    // Ends the run without calling any callback. Don't call this from a callback.
    void Stop();

  private:
    engine::Routine downloadProcess();
    engine::Routine fetch(DownloadItem& item);
    bool isOver(const DownloadItem& item) const;
    std::string faultOf(const DownloadItem& item, const engine::HttpRequest& done, Download& got);
    void downloadEnd();

    std::deque<DownloadItem> m_loadItems;
    std::unique_ptr<engine::HttpRequest> curuwr;
    double m_since = 0;  // when the current request began, in seconds
    std::function<void()> m_completeCallback;
    engine::RoutineHandle m_run;
};
