#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace engine {

// An asynchronous web request: start it, poll state() each frame, then read the result. Destroying it aborts it.
// Timeouts follow the engine's clock, so tests that step it by hand needn't sit them out. Certificates are checked;
// redirects stay within http and https.
class HttpRequest {
  public:
    enum class State { Running, Done, HttpError, NetworkError };
    using Pairs = std::vector<std::pair<std::string, std::string>>;

    // Posts a URL-encoded form in one piece: no chunked encoding, no "Expect: 100-continue".
    static std::unique_ptr<HttpRequest> post(const std::string& url, const Pairs& form, const Pairs& headers,
                                             double timeoutSeconds);
    // Downloads into memory or, if `intoFile` is given, into that file, which is deleted when the request fails or is
    // aborted. The request fails when no data arrives for `stallSeconds`.
    static std::unique_ptr<HttpRequest> get(const std::string& url, double stallSeconds = 30,
                                            const std::string& intoFile = {});
    ~HttpRequest();

    State state() const;
    int status() const;
    const std::string& body() const;
    const std::string& error() const;
    int64_t bytesReceived() const;

    // Blocks until one of the running requests has ended, at most for this long in real time. For tests that step the
    // clock by hand: their frames take no time, but replies do.
    static void waitForAny(int milliseconds);

    struct Transfer;

  private:
    HttpRequest();
    std::unique_ptr<Transfer> m_transfer;
};

}  // namespace engine
