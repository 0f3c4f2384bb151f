/*
 * Downloads a queue of files in one routine, one request at a time. downloadStart() starts
 * downloadProcess(), which passes the front item to fetch() until the queue is empty and then
 * calls the completion callback. fetch() waits on isOver(), lets faultOf() check, decode and store
 * the result, and repeats failed tries. Files for the disk are written under a temporary name
 * first. The queue, the current request and the routine handle are shared state that Stop() clears
 * together.
 */
#include "client/resources/vexor_downloader.h"

#include <utility>

#include "client/core/file_utils.h"
#include "client/core/logger.h"
#include "engine/audio/audio.h"
#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/files/archive.h"
#include "engine/files/files.h"
#include "engine/render/picture.h"

using engine::Archive;
using engine::HttpRequest;

// Returns the path of an unfinished download, or an empty text if it goes into memory.
static std::string partFilePath(const DownloadItem& item) {
    return item.save_path.empty() ? "" : item.save_path + ".part";
}

// Decodes the downloaded file or bytes as the item's type requires. Returns an error message, or an empty text.
static std::string decode(const DownloadItem& item, const std::string& file, Download& got) {
    std::string fault;
    // The bytes are read only for the types that ask for them. An unreadable file gives an empty
    // text, which the decoders then have to reject.
    const auto bytes = [&] { return file.empty() ? got.bytes : engine::Files::read(file).value_or(""); };
    switch (item.download_type) {
        case E_DOWNLOAD_TYPE::Texture:
            got.texture = engine::Texture::decode(bytes());
            return got.texture ? "" : "the downloaded file isn't a complete picture";
        case E_DOWNLOAD_TYPE::Audio:
            got.audio = engine::AudioClip::decode(item.path, bytes());
            return got.audio ? "" : "the downloaded file isn't a complete sound";
        case E_DOWNLOAD_TYPE::Assetbundle:
            // A saved bundle is opened by its path, so its bytes aren't read into a string here.
            got.bundle = file.empty() ? Archive::fromBytes(got.bytes, fault) : Archive::open(file, fault);
            return got.bundle ? "" : "the downloaded file isn't a complete bundle: " + fault;
        case E_DOWNLOAD_TYPE::Text:
            if (got.bytes.starts_with("\xef\xbb\xbf")) got.bytes.erase(0, 3);  // a byte-order mark
            return "";
        default:
            return "";
    }
}

static bool isAlreadySaved(const DownloadItem& item) {
    // Without an expected hash there is no way to tell whether the saved bundle is current, so it
    // is downloaded again. The hash comes last because it is computed from the file.
    return item.download_type == E_DOWNLOAD_TYPE::Assetbundle && !item.md5.empty() &&
           FileUtils::checkFile(item.save_path) && FileUtils::GetFileHash(item.save_path) == item.md5;
}

void VexorDownloader::addLoadTask(DownloadItem item) {
    if (item.path.empty()) return engine::Log::error("addLoadTask invalid download item");
    m_loadItems.push_back(std::move(item));
}

void VexorDownloader::downloadStart(std::function<void()> completeCallback) {
    const bool running = m_run.isRunning();
    // A run in progress keeps the callback it has. When idle, the new one replaces whatever is
    // stored.
    if (!running || !m_completeCallback) m_completeCallback = std::move(completeCallback);
    if (!running) m_run = engine::startRoutine(downloadProcess());
}

int64_t VexorDownloader::GetCurrentUWRBytes() const {
    return curuwr ? curuwr->bytesReceived() : 0;
}

engine::Routine VexorDownloader::downloadProcess() {
    engine::Log::info("Download count = " + std::to_string(m_loadItems.size()));
    // Waiting a frame lets files added later in this frame join the run. It also ensures that
    // downloadStart() has stored m_run before downloadEnd() can clear it, even with an empty
    // queue.
    co_await engine::NextFrame();
    while (!m_loadItems.empty()) {
        // The item stays in the queue during the fetch, because fetch() holds a reference to it.
        // Callbacks may append items, since adding at the end of a deque doesn't invalidate
        // references.
        co_await fetch(m_loadItems.front());
        m_loadItems.pop_front();
    }
    downloadEnd();
}

// Returns whether the request has ended, or should be given up because it is too slow or too large.
bool VexorDownloader::isOver(const DownloadItem& item) const {
    // Only downloads into memory have a limit on their total time. With the default stall of 10,
    // they are given up after 20 seconds, even if data still arrives. Saved files may take longer
    // as long as data keeps coming.
    const bool isTooLate = item.save_path.empty() && engine::Clock::sinceStart() > m_since + 2 * item.stall;
    // A file of exactly `size` bytes is accepted. With the default, 4194304 bytes pass and one
    // more ends the request.
    return curuwr->state() != HttpRequest::State::Running || curuwr->bytesReceived() > item.size || isTooLate;
}

engine::Routine VexorDownloader::fetch(DownloadItem& item) {
    Download saved;
    // A saved bundle that can't be opened falls through to a new download. If it opens, an
    // exception from the callback is only logged, as loading the same file again wouldn't help.
    if (isAlreadySaved(item) && decode(item, item.save_path, saved).empty()) {
        if (item.callback) engine::tryOrLog(item.path, [&] { item.callback(item, saved); });
        co_return;
    }
    for (;;) {
        Logger::info("userdata uri :" + item.path);
        if (!item.save_path.empty()) FileUtils::checkAndCreateFileDirectory(item.save_path);
        curuwr = HttpRequest::get(item.path, item.stall, partFilePath(item));
        m_since = engine::Clock::sinceStart();
        co_await engine::Until([this, &item] { return isOver(item); });
        // Take the request out of the member, so that GetCurrentUWRBytes() returns 0 while
        // callbacks run and the request is released at the end of this try.
        const std::unique_ptr<HttpRequest> done = std::move(curuwr);
        item.status = done->status();
        Download got{.bytes = done->body(), .size = done->bytesReceived()};
        std::string fault = faultOf(item, *done, got);
        try {
            // An exception from the callback becomes the fault of this try. The callback can
            // therefore run more than once for an item and must tolerate that.
            if (fault.empty() && item.callback) item.callback(item, got);
        } catch (const std::exception& error) {
            fault = error.what();
        }
        if (fault.empty()) co_return;
        // The old value is compared, so `retry` values 0, 1 and 2 lead to another try and 3 gives
        // up: four tries in all. The next one starts without a pause.
        if (item.retry++ < MAX_RETRY) continue;
        if (item.failedCallback) engine::tryOrLog(item.path, [&] { item.failedCallback(item, fault); });
        co_return;
    }
}

// Returns an error message, or an empty text if the download is complete. Moves a saved file to its final path.
std::string VexorDownloader::faultOf(const DownloadItem& item, const HttpRequest& done, Download& got) {
    // The request's own error is returned before the .part file is looked at or removed here.
    if (done.state() == HttpRequest::State::HttpError || done.state() == HttpRequest::State::NetworkError)
        return done.error();
    const std::string file = partFilePath(item);
    // Test the size again, because the request may have ended by itself after receiving too much.
    const bool isTooMuch = done.bytesReceived() > item.size;
    // isOver() ends the wait for three reasons. If the request still runs and isn't too large,
    // only the time limit is left.
    if (done.state() == HttpRequest::State::Running && !isTooMuch) return "the download is too slow and was stopped";
    std::string fault;
    if (isTooMuch)
        fault = "the download is larger than expected";
    else if (!item.md5.empty() && FileUtils::GetFileHash(file) != item.md5)
        fault = "the downloaded file is damaged: its MD5 isn't that of the list";
    else
        fault = decode(item, file, got);
    if (file.empty()) return fault;
    // Rename last, so that `save_path` receives a file only after its size, hash and contents have
    // passed. After a fault, the .part file is deleted.
    if (fault.empty() && !engine::Files::rename(file, item.save_path)) fault = "can't write " + item.save_path;
    if (!fault.empty()) engine::Files::remove(file);
    return fault;
}

void VexorDownloader::Stop() {
    // Stop the routine first: it may be suspended in fetch() with a reference to the front item,
    // which clear() destroys.
    m_run.stop();
    m_loadItems.clear();
    curuwr.reset();
    m_completeCallback = nullptr;
}

// Reset the state first, because the callback may start the next run.
void VexorDownloader::downloadEnd() {
    m_run = {};
    if (const auto end = std::exchange(m_completeCallback, nullptr)) engine::tryOrLog("the end of the downloads", end);
}
