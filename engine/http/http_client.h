#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace engine {

// An asynchronous HTTP request. Start it with post() or get(), check state() each frame, then read the result.
// Destroying a running request aborts it. Timeouts are measured on the engine's clock, so tests that step the clock by
// hand don't have to wait for them. Certificates are checked. Redirects are followed only to http and https.
class HttpRequest {
  public:
    enum class State { Running, Done, HttpError, NetworkError };
    using Pairs = std::vector<std::pair<std::string, std::string>>;

    // Posts a URL-encoded form, without chunked encoding and without the header "Expect: 100-continue".
    static std::unique_ptr<HttpRequest> post(const std::string& url, const Pairs& form, const Pairs& headers,
                                             double timeoutSeconds);
    // Downloads into memory, or into the file `intoFile` if given. The file is deleted if the request fails or is
    // aborted. The request fails if no data arrives for `stallSeconds`.
    static std::unique_ptr<HttpRequest> get(const std::string& url, double stallSeconds = 30,
                                            const std::string& intoFile = {});
    ~HttpRequest();

    State state() const;
    int status() const;
    const std::string& body() const;
    const std::string& error() const;
    int64_t bytesReceived() const;

    // Blocks until a running request ends, or until this much real time has passed. Tests that step the clock by hand
    // call it, because they would otherwise run through many frames before a reply arrives.
    static void waitForAny(int milliseconds);
    // Blocks until all running requests have ended, except those for whose local port `isDelayed` returns true.
    static void waitForAll(const std::function<bool(int localPort)>& isDelayed);

    struct Transfer;

  private:
    HttpRequest();
    std::unique_ptr<Transfer> m_transfer;
};

}  // namespace engine
