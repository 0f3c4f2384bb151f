/*
 * Runs HTTP requests side by side on one curl multi handle, without threads of its own. post() and
 * get() set up a curl handle and pass it to a shared pump, whose update() runs in the Requests
 * phase of the loop. There curl moves the data, receiveData() stores it, and ended or overdue
 * transfers get their final state. The request object owns the transfer, while the pump and curl
 * hold plain pointers to it, so a running one must be taken out of the pump before it is
 * destroyed.
 */
#include "engine/http/http_client.h"

#include <curl/curl.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include "engine/base/clock.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"

namespace engine {

// curl keeps the address of this object for its callbacks, so it must not move while the request
// exists.
struct HttpRequest::Transfer {
    CURL* handle = nullptr;
    // curl doesn't copy this list. It is freed after the handle.
    curl_slist* headers = nullptr;
    // `form` is sent straight from this string, so it must not change once the request has
    // started.
    std::string form, body, error, filePath;
    std::FILE* file = nullptr;
    State state = State::Running;
    int status = 0;
    int64_t received = 0;
    double deadline = 0;  // time on the engine's clock at which the request fails; 0 for no deadline
    double stall = 0;     // seconds without data after which the request fails; 0 for no limit
    double lastByteAt = 0;
};

// Runs all transfers and updates their states once a frame.
class HttpTransfers {
  public:
    // The object is never deleted, so requests that are destroyed late during exit still find it.
    static HttpTransfers& inst() {
        static HttpTransfers* one = new HttpTransfers;
        return *one;
    }

    // curl_global_init() has to run before other curl functions. That is why post() and get() call
    // inst() before they create a handle.
    HttpTransfers() {
        curl_global_init(CURL_GLOBAL_DEFAULT);
        m_multi = curl_multi_init();
        Loop::at(Phase::Requests).add({this, &HttpTransfers::update});
    }

    void add(HttpRequest::Transfer* transfer) {
        m_running.push_back(transfer);
        curl_multi_add_handle(m_multi, transfer->handle);
    }

    // Each started transfer ends here, whether it succeeded, failed or was aborted. The easy
    // handle is only detached; the destructor of the request frees it.
    void finish(HttpRequest::Transfer* transfer, HttpRequest::State state, const std::string& error) {
        transfer->state = state;
        transfer->error = error;
        curl_multi_remove_handle(m_multi, transfer->handle);
        std::erase(m_running, transfer);
        if (!transfer->file) return;
        // fclose() writes the last buffered bytes, so it may be the first call that fails on a full disk.
        if (std::fclose(transfer->file) != 0 && state == HttpRequest::State::Done) {
            transfer->state = HttpRequest::State::NetworkError;
            transfer->error = "can't write " + transfer->filePath;
        }
        transfer->file = nullptr;
        // A partial file must not be mistaken for a complete download.
        if (transfer->state != HttpRequest::State::Done) std::remove(transfer->filePath.c_str());
    }

    // Returns once curl reports another number of running transfers than at the start. This moves
    // data but changes no states; the next update() does that. A transfer that curl has already
    // finished ends the wait at the first pass.
    void wait(int milliseconds) {
        const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
        int running = static_cast<int>(m_running.size());
        const int before = running;
        while (running == before && running > 0 && std::chrono::steady_clock::now() < end) {
            curl_multi_poll(m_multi, nullptr, 0, 2, nullptr);
            curl_multi_perform(m_multi, &running);
        }
    }

    void waitForAll(const std::function<bool(int)>& isDelayed) {
        const auto isAwaited = [&](const HttpRequest::Transfer* transfer) {
            long port = 0;  // stays 0 until the request has a connection
            curl_easy_getinfo(transfer->handle, CURLINFO_LOCAL_PORT, &port);
            // A request without a connection asks with port 0, so the callback must be ready for
            // this number.
            return !isDelayed(static_cast<int>(port));
        };
        // update() runs before the first check and after each short poll, so ended requests leave
        // the list and timeouts still apply while this blocks.
        for (update(); std::ranges::any_of(m_running, isAwaited); update())
            curl_multi_poll(m_multi, nullptr, 0, 2, nullptr);
    }

  private:
    void update() {
        if (m_running.empty()) return;
        int running = 0;
        curl_multi_perform(m_multi, &running);
        int left = 0;
        while (CURLMsg* message = curl_multi_info_read(m_multi, &left)) {
            if (message->msg != CURLMSG_DONE) continue;
            HttpRequest::Transfer* transfer = nullptr;
            curl_easy_getinfo(message->easy_handle, CURLINFO_PRIVATE, &transfer);
            // Copy the result before finish(), because the message becomes invalid when its handle
            // is removed.
            const CURLcode result = message->data.result;
            long status = 0;
            curl_easy_getinfo(message->easy_handle, CURLINFO_RESPONSE_CODE, &status);
            // Stays 0 if the server sent no answer at all.
            transfer->status = static_cast<int>(status);
            // A failed transfer counts as a network error even if a status has arrived. Statuses
            // below 400 are Done, so a 302 in reply to post() is Done, too, since only get()
            // follows redirects.
            if (result != CURLE_OK)
                finish(transfer, HttpRequest::State::NetworkError, curl_easy_strerror(result));
            else if (status >= 400)
                finish(transfer, HttpRequest::State::HttpError, "HTTP status " + std::to_string(status));
            else
                finish(transfer, HttpRequest::State::Done, "");
        }
        const double now = Clock::sinceStart();
        // Work on a copy, because finish() erases from m_running. Ended transfers are gone
        // already, so an answer that arrived in this frame wins over its deadline.
        const std::vector<HttpRequest::Transfer*> all = m_running;
        for (HttpRequest::Transfer* transfer : all) {
            if (transfer->deadline > 0 && now >= transfer->deadline)
                finish(transfer, HttpRequest::State::NetworkError, "no answer in time");
            else if (transfer->stall > 0 && now >= transfer->lastByteAt + transfer->stall)
                finish(transfer, HttpRequest::State::NetworkError, "nothing arrives any more");
        }
    }

    CURLM* m_multi;
    std::vector<HttpRequest::Transfer*> m_running;
};

void HttpRequest::waitForAny(int milliseconds) {
    HttpTransfers::inst().wait(milliseconds);
}

void HttpRequest::waitForAll(const std::function<bool(int)>& isDelayed) {
    HttpTransfers::inst().waitForAll(isDelayed);
}

HttpRequest::HttpRequest() : m_transfer(std::make_unique<Transfer>()) {}

HttpRequest::~HttpRequest() {
    // There is no handle if get() couldn't open its file. Such a request was never added to the
    // pump.
    if (!m_transfer->handle) return;
    if (m_transfer->state == State::Running)
        HttpTransfers::inst().finish(m_transfer.get(), State::NetworkError, "aborted");
    // The handle must have left the multi handle before it is freed, which finish() has done by
    // now.
    curl_easy_cleanup(m_transfer->handle);
    curl_slist_free_all(m_transfer->headers);
}

static void setCommonOptions(CURL* handle, const std::string& url) {
    curl_easy_setopt(handle, CURLOPT_URL, url.c_str());
    curl_easy_setopt(handle, CURLOPT_PROTOCOLS_STR, "http,https");
    curl_easy_setopt(handle, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
    // Without this, curl may use signals for timeouts of name lookups, which doesn't go together
    // with threads.
    curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT, 10L);
    // Bypass the proxy for local servers, because the proxy would look for them on its own machine.
    const std::string host = url.substr(0, url.find_first_of(":/", std::string_view("http://").size()));
    if (host == "http://127.0.0.1" || host == "http://localhost") curl_easy_setopt(handle, CURLOPT_PROXY, "");
}

// Seconds added to curl's own timeouts, because these count real time and would end too early when the game stalls.
constexpr double extraSeconds = 20;

static size_t receiveData(char* bytes, size_t size, size_t count, void* target) {
    auto* transfer = static_cast<HttpRequest::Transfer*>(target);
    const size_t length = size * count;
    // `length` may be any part of the answer, as curl calls this for each piece that arrives.
    transfer->received += static_cast<int64_t>(length);
    transfer->lastByteAt = Clock::sinceStart();
    // If fewer bytes are returned than were passed, curl ends the transfer with a write error. A
    // full disk and a body over the limit below both fail that way. Files have no such limit.
    if (transfer->file) return std::fwrite(bytes, 1, length, transfer->file);
    constexpr size_t maxBytes = 256u << 20;
    if (transfer->body.size() + length > maxBytes) return 0;
    transfer->body.append(bytes, length);
    return length;
}

static std::string urlEncode(CURL* handle, const std::string& text) {
    char* escaped = curl_easy_escape(handle, text.c_str(), static_cast<int>(text.size()));
    const std::string result = escaped ? escaped : "";
    // curl_free() accepts null, which curl_easy_escape() returns on failure.
    curl_free(escaped);
    return result;
}

std::unique_ptr<HttpRequest> HttpRequest::post(const std::string& url, const Pairs& form, const Pairs& headers,
                                               double timeoutSeconds) {
    std::unique_ptr<HttpRequest> request(new HttpRequest);
    Transfer& transfer = *request->m_transfer;
    HttpTransfers& pump = HttpTransfers::inst();
    transfer.handle = curl_easy_init();
    setCommonOptions(transfer.handle, url);
    for (const auto& [name, value] : form) {
        if (!transfer.form.empty()) transfer.form += '&';
        transfer.form += urlEncode(transfer.handle, name) + "=" + urlEncode(transfer.handle, value);
    }
    // A name with a colon but no value makes curl leave out a header that it would otherwise add
    // by itself.
    transfer.headers = curl_slist_append(nullptr, "Expect:");
    for (const auto& [name, value] : headers) {
        // Skip headers with line breaks, because these could inject further headers.
        if ((name + value).find_first_of("\r\n") != std::string::npos) continue;
        transfer.headers = curl_slist_append(transfer.headers, (name + ": " + value).c_str());
    }
    curl_easy_setopt(transfer.handle, CURLOPT_HTTPHEADER, transfer.headers);
    // curl stores only the pointer, so the form has to be complete here.
    curl_easy_setopt(transfer.handle, CURLOPT_POSTFIELDS, transfer.form.c_str());
    curl_easy_setopt(transfer.handle, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(transfer.form.size()));
    curl_easy_setopt(transfer.handle, CURLOPT_WRITEFUNCTION, receiveData);
    curl_easy_setopt(transfer.handle, CURLOPT_WRITEDATA, &transfer);
    curl_easy_setopt(transfer.handle, CURLOPT_PRIVATE, &transfer);
    transfer.deadline = Clock::sinceStart() + timeoutSeconds;
    // With a timeout of 30 seconds, the deadline on the engine's clock is 30 seconds away and
    // curl's own limit is 50000 milliseconds.
    curl_easy_setopt(transfer.handle, CURLOPT_TIMEOUT_MS, static_cast<long>((timeoutSeconds + extraSeconds) * 1000));
    pump.add(&transfer);
    return request;
}

std::unique_ptr<HttpRequest> HttpRequest::get(const std::string& url, double stallSeconds,
                                              const std::string& intoFile) {
    std::unique_ptr<HttpRequest> request(new HttpRequest);
    Transfer& transfer = *request->m_transfer;
    HttpTransfers& pump = HttpTransfers::inst();
    if (!intoFile.empty()) {
        transfer.filePath = intoFile;
        transfer.file = std::fopen(intoFile.c_str(), "wb");
        if (!transfer.file) {
            // The failure shows in state() like any other. The request has no handle and never
            // runs.
            transfer.state = State::NetworkError;
            transfer.error = "can't write " + intoFile;
            return request;
        }
    }
    transfer.handle = curl_easy_init();
    setCommonOptions(transfer.handle, url);
    curl_easy_setopt(transfer.handle, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(transfer.handle, CURLOPT_MAXREDIRS, 5L);
    curl_easy_setopt(transfer.handle, CURLOPT_WRITEFUNCTION, receiveData);
    curl_easy_setopt(transfer.handle, CURLOPT_WRITEDATA, &transfer);
    curl_easy_setopt(transfer.handle, CURLOPT_PRIVATE, &transfer);
    transfer.stall = stallSeconds;
    curl_easy_setopt(transfer.handle, CURLOPT_LOW_SPEED_LIMIT, 1L);
    // curl gives up when less than 1 byte per second arrives for this long, which is 50 seconds
    // with the default.
    curl_easy_setopt(transfer.handle, CURLOPT_LOW_SPEED_TIME, static_cast<long>(stallSeconds + extraSeconds));
    // The count starts now, so a server that never answers fails after `stallSeconds`, too.
    transfer.lastByteAt = Clock::sinceStart();
    pump.add(&transfer);
    return request;
}

HttpRequest::State HttpRequest::state() const {
    return m_transfer->state;
}
int HttpRequest::status() const {
    return m_transfer->status;
}
const std::string& HttpRequest::body() const {
    return m_transfer->body;
}
const std::string& HttpRequest::error() const {
    return m_transfer->error;
}
int64_t HttpRequest::bytesReceived() const {
    return m_transfer->received;
}

}  // namespace engine
