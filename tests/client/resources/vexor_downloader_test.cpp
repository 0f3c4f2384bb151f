/*
 * Tests downloads end to end against a small HTTP server that the fixture runs in the same process
 * on a free local port. A test fills a map with reply bodies and fetches one by name: the item
 * goes to the singleton downloader, frames are run until the end callback fires, and the result
 * comes back as a short text to compare. The server's handlers run on other threads than the test,
 * so they work under a mutex. Requests for one special name are held back until the fixture is
 * destroyed, which plays a dead server.
 */
#include "client/resources/vexor_downloader.h"

#include <httplib.h>

#include <condition_variable>
#include <mutex>
#include <set>
#include <thread>

#include "client/core/file_utils.h"
#include "engine/audio/audio.h"
#include "engine/files/archive.h"
#include "engine/render/picture.h"
#include "tests/client/client_test.h"
#include "tools/source_dir.h"

#include <gmock/gmock.h>

using engine::Files;
using testing::HasSubstr;

namespace {

class Downloads : public ClientTest {
  protected:
    Downloads() {
        // One request per connection, so a client port stands for a single request. On connections
        // that stay open, a port noted as silent could carry other requests, too.
        http.set_keep_alive_max_count(1);
        http.Get(R"(/(\w+))", [this](const httplib::Request& request, httplib::Response& response) {
            const std::string name = request.matches[1];
            std::unique_lock lock(mutex);
            ++requestCounts[name];
            if (name == "silence") silentPorts.insert(request.remote_port);
            // The wait releases the mutex, so other requests are served while this one hangs. For
            // other names the condition holds at once.
            stops.wait(lock, [&] { return name != "silence" || isStopping; });
            // An unknown name gets an empty entry here, so the reply is an empty body and not an
            // error.
            response.set_content(files[name], "application/octet-stream");
        });
        const int port = http.bind_to_any_port("127.0.0.1");
        address = "http://127.0.0.1:" + std::to_string(port) + "/";
        // The loop below keeps the constructor from returning before the server runs, so the first
        // fetch can't come too early.
        thread = std::thread([this] { http.listen_after_bind(); });
        while (!http.is_running()) std::this_thread::yield();
    }
    ~Downloads() override {
        {
            // The flag changes under the mutex so that a handler can't miss it between its check
            // and its sleep. Held handlers must be released before the join, which would otherwise
            // wait for them without end.
            const std::lock_guard lock(mutex);
            isStopping = true;
        }
        stops.notify_all();
        http.stop();
        thread.join();
    }

    // Downloads a file. Returns a description of it, such as "picture 4x2", or "failed: " with the error.
    std::string fetch(const std::string& name, E_DOWNLOAD_TYPE type, const std::string& saved = {},
                      const std::string& md5 = {}) {
        std::string outcome;
        DownloadItem item;
        item.path = address + name;
        item.download_type = type;
        item.save_path = saved;
        item.md5 = md5;
        item.callback = [&](const DownloadItem&, const Download& got) {
            if (got.texture)
                outcome +=
                    "picture " + std::to_string(got.texture->width()) + "x" + std::to_string(got.texture->height());
            // Rounding to tenths hides small differences in the decoded length: 0.96 s and 1 s
            // both give "10/10 s".
            if (got.audio) outcome += "sound of " + std::to_string(std::lround(got.audio->length() * 10)) + "/10 s";
            if (got.bundle) outcome += "bundle with " + got.bundle->read("a.txt").value_or("nothing");
            // Text and Bytes bring no object, so nothing has been added yet and the raw bytes
            // become the outcome.
            if (outcome.empty()) outcome = got.bytes;
        };
        item.failedCallback = [&](const DownloadItem&, const std::string& error) { outcome += "failed: " + error; };
        bool over = false;
        VexorDownloader::inst().addLoadTask(std::move(item));
        VexorDownloader::inst().downloadStart([&] { over = true; });
        // The limit turns a download that hangs into a failed test. At 0.1 s per frame, 3000
        // frames are 300 game seconds.
        for (int i = 0; i < 3000 && !over; ++i) {
            // The function tells whether the server holds back the reply on a client port. It
            // locks because handlers add ports on their own threads.
            engine::HttpRequest::waitForAll([this](int port) {
                const std::lock_guard lock(mutex);
                return silentPorts.contains(port);
            });
            runFrame(frameTime);
        }
        return over ? outcome : "never over";
    }

    std::map<std::string, std::string> files;
    // Counted before a handler waits, so requests without a reply are included.
    std::map<std::string, int> requestCounts;
    std::mutex mutex;  // downloads run in parallel
    std::string address;
    double frameTime = 0.1;  // game seconds per frame

  private:
    std::set<int> silentPorts;  // ports of the client that get no reply
    std::condition_variable stops;
    bool isStopping = false;
    httplib::Server http;
    std::thread thread;
};

// HTML in place of the requested file, as a network may send before login. It must not pass as a
// picture, sound or bundle.
constexpr const char* loginPage = "<!DOCTYPE html><html>Log in to this network</html>";

// Returns a sound file with one second of silence.
std::string silentWav() {
    std::string file = "RIFF....WAVEfmt \x10";
    // Appends the lowest byte first, as WAV files need: 32000 (0x7D00) in 4 bytes becomes 00 7D 00
    // 00.
    const auto appendNumber = [&](uint32_t value, int bytes) {
        for (int i = 0; i < bytes; ++i) file += static_cast<char>(value >> 8 * i);
    };
    // Keeps the 16 characters up to "fmt " and drops the last one, because the chunk size is
    // appended as a full 4-byte number next.
    file.resize(16);
    // PCM, one channel, 32000 samples and 64000 bytes per second, 2 bytes per sample, 16 bits.
    appendNumber(16, 4), appendNumber(1, 2), appendNumber(1, 2), appendNumber(32000, 4), appendNumber(64000, 4),
        appendNumber(2, 2), appendNumber(16, 2);
    file += "data";
    appendNumber(64000, 4);
    // The header has 44 bytes. The added zeros are 32000 silent samples of 2 bytes, which is one
    // second.
    file.resize(44 + 64000);
    // The size in the header leaves out the first 8 bytes: 64044 - 8 = 64036. It replaces the four
    // dots.
    const auto size = static_cast<uint32_t>(file.size() - 8);
    for (size_t i = 0; i < 4; ++i) file[4 + i] = static_cast<char>(size >> 8 * i);
    return file;
}

TEST_F(Downloads, EachTypeArrivesCompleteOrFails) {
    const std::string pictures = sourceDir() + "/docs/pictures/", zip = folder + "/made.zip";
    engine::Archive::write(zip, {{"a.txt", "an asset"}});
    files = {{"png", Files::read(pictures + "kit.png").value()},
             {"jpg", Files::read(pictures + "game.jpg").value()},
             {"wav", silentWav()},
             {"zip", Files::read(zip).value()},
             {"text",
              "\xef\xbb\xbf"
              "hello"},
             {"page", loginPage},
             {"nothing", ""}};
    using enum E_DOWNLOAD_TYPE;
    const struct {
        const char* name;
        E_DOWNLOAD_TYPE type;
        const char* expected;
    } cases[] = {{"png", Texture, "picture "},
                 {"jpg", Texture, "picture "},
                 {"wav", Audio, "sound of 10/10 s"},
                 {"zip", Assetbundle, "bundle with an asset"},
                 {"text", Text, "hello"},
                 {"text", Bytes,
                  "\xef\xbb\xbf"
                  "hello"}};
    // The first pass keeps nothing on disk. In the second, the types share one path, so each good
    // download has to replace the file of the case before.
    for (const std::string& saved : {std::string(), folder + "/saved"}) {
        for (const auto& one : cases) {
            SCOPED_TRACE(one.name + saved);
            if (saved.empty() || one.type == Texture || one.type == Audio || one.type == Assetbundle) {
                EXPECT_THAT(fetch(one.name, one.type, saved), testing::StartsWith(one.expected));
            }
            if (one.type == Text || one.type == Bytes) continue;
            // Two thirds keep the start of the file intact, so a check of the first bytes alone
            // wouldn't notice the cut: the sound shrinks from 64044 to 42696 bytes.
            files["cut"] = files[one.name].substr(0, files[one.name].size() * 2 / 3);
            requestCounts.clear();
            for (const char* wrong : {"cut", "page", "nothing"})
                EXPECT_THAT(fetch(wrong, one.type, saved),
                            testing::StartsWith("failed: the downloaded file isn't a complete "))
                    << wrong;
            // One try and three more before the failure is reported.
            EXPECT_EQ(requestCounts["cut"], 4);
            if (!saved.empty()) {
                EXPECT_EQ(Files::read(saved), files[one.name]) << "a failed download must not change the stored file";
                EXPECT_FALSE(Files::exists(saved + ".part"));
            }
        }
    }
}

TEST_F(Downloads, AServerThatNeverRepliesIsGivenUp) {
    // With whole seconds per frame, the limit in fetch() is 3000 game seconds, which leaves time
    // for four tries to run out.
    frameTime = 1;
    EXPECT_THAT(fetch("silence", E_DOWNLOAD_TYPE::Texture), testing::StartsWith("failed: "));
    EXPECT_EQ(requestCounts["silence"], 4);
}

TEST_F(Downloads, AStoredBundleIsNotDownloadedAgain) {
    const std::string zip = folder + "/made.zip", saved = folder + "/kept.zip";
    engine::Archive::write(zip, {{"a.txt", "an asset"}});
    files["zip"] = Files::read(zip).value();
    const std::string md5 = FileUtils::GetFileHash(zip);
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(fetch("zip", E_DOWNLOAD_TYPE::Assetbundle, saved, md5), "bundle with an asset");
    // The second fetch found a stored file with the right hash and sent no request.
    EXPECT_EQ(requestCounts["zip"], 1);
    // Now the hash of the stored file no longer matches, so it has to be downloaded once more.
    Files::write(saved, "spoilt");
    EXPECT_EQ(fetch("zip", E_DOWNLOAD_TYPE::Assetbundle, saved, md5), "bundle with an asset");
    EXPECT_EQ(requestCounts["zip"], 2);
}

}  // namespace
