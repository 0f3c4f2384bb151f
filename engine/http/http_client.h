#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace engine {

// A web request that runs beside the game: start it, look at it each frame, read its outcome. Destroying it aborts it.
// Time-outs count in the engine's time, so a practice run needn't wait for them. Certificates are checked; redirects
// stay within http and https.
class HttpRequest {
  public:
    enum class State { Running, Done, HttpError, NetworkError };
    using Pairs = std::vector<std::pair<std::string, std::string>>;

    // A URL-encoded form in one piece (no chunks, no expect-continue).
    static std::unique_ptr<HttpRequest> post(const std::string& url, const Pairs& form, const Pairs& headers,
                                             double timeoutSeconds);
    // Into memory, or streamed into a file that is deleted when the request fails or is aborted. Ends when nothing
    // arrives for `stallSeconds`.
    static std::unique_ptr<HttpRequest> get(const std::string& url, double stallSeconds = 30,
                                            const std::string& intoFile = {});
    ~HttpRequest();

    State state() const;
    int status() const;
    const std::string& body() const;
    const std::string& error() const;
    int64_t bytesReceived() const;

    // Waits in real time until one of the running requests has ended, but not longer. With the clock by hand frames take
    // no time, while answers do.
    static void waitForAny(int milliseconds);

    struct Transfer;

  private:
    HttpRequest();
    std::unique_ptr<Transfer> m_transfer;
};

}  // namespace engine
