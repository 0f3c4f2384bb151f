#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <string>

#include "client/core/singleton.h"
#include "engine/http/http_client.h"
#include "engine/scene/routine.h"

// One file to fetch: into memory, or, with a `save_path`, into a file that takes that place once it is whole.
struct DownloadItem {
    std::string path;  // its address
    std::string save_path;
    std::string md5;  // of a saved file, in the short form; one that differs counts as failed
    int size = 0;     // as the list of bundles says
    std::function<void(const DownloadItem&, const std::string& body)> callback;
    std::function<void(const DownloadItem&, const std::string& error)> failedCallback;

    int retry = 0;
};

// Fetches files one after another, each with up to three more tries. What callbacks add is fetched in the same run.
class VexorDownloader : public Singleton<VexorDownloader> {
  public:
    static constexpr int MAX_RETRY = 3;
    static constexpr double TIME_OUT = 10;  // seconds in which nothing arrives

    void addLoadTask(DownloadItem item);
    // While a run is going on, only an end callback is taken, when it has none yet.
    void downloadStart(std::function<void()> completeCallback);
    int64_t GetCurrentUWRBytes() const;

  private:
    engine::Routine downloadProcess();
    engine::Routine fetch(DownloadItem& item);
    std::string faultOf(const DownloadItem& item);
    void downloadEnd();

    std::deque<DownloadItem> m_loadItems;
    std::unique_ptr<engine::HttpRequest> curuwr;
    std::function<void()> m_completeCallback;
    engine::RoutineHandle m_run;
};
