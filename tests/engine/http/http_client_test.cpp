/*
 * Runs HttpRequest against a small server on the loopback address that answers with raw bytes, so
 * broken replies can be tested as well as whole ones. The server works on its own thread, while
 * the test thread runs frames in waitFor until the request leaves State::Running. A test sets
 * reply and keepsOpen, starts a request, waits, and then checks the state, the body and the bytes
 * that reached the server. The server finishes with one connection before it accepts the next, so
 * requests are served one after the other.
 */
#include "engine/http/http_client.h"

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "tests/engine/engine_test.h"

using engine::Files;
using engine::HttpRequest;
using State = HttpRequest::State;

namespace {

// A server that sends the bytes in `reply` to each request, and then closes the connection or keeps it open.
class RawServer {
  public:
    RawServer() {
        m_socket = socket(AF_INET, SOCK_STREAM, 0);
        // The port stays 0, which lets the system pick a free one. getsockname then reads back
        // which it was, so it has to come after bind.
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        if (bind(m_socket, reinterpret_cast<sockaddr*>(&address), size) != 0 || listen(m_socket, 8) != 0 ||
            getsockname(m_socket, reinterpret_cast<sockaddr*>(&address), &size) != 0)
            throw std::runtime_error("no socket to listen on");
        port = ntohs(address.sin_port);
        // The thread starts last, because serve() uses the listening socket at once.
        m_thread = std::thread([this] { serve(); });
    }
    ~RawServer() {
        // The flag has to be set before the join, or serve() would never return. The socket is
        // closed after the join, so the thread can't poll a closed descriptor.
        m_stopping = true;
        m_thread.join();
        close(m_socket);
    }
    std::string url() const { return "http://127.0.0.1:" + std::to_string(port) + "/path"; }

    // `reply` and `keepsOpen` are set before a request begins. `request` is the last one that came in.
    std::string reply, request;
    bool keepsOpen = false;
    int port = 0;

  private:
    // Waits at most 20 ms, so that the loops in serve() look at m_stopping again soon. On the
    // listening socket it tells that a client is there, on a client that bytes or the end of the
    // connection have come.
    static bool isReadable(int socket) {
        pollfd one{socket, POLLIN, 0};
        return poll(&one, 1, 20) > 0;
    }
    void serve() {
        while (!m_stopping) {
            if (!isReadable(m_socket)) continue;
            const int client = accept(m_socket, nullptr, nullptr);
            std::string text;
            char bytes[4096];
            while (!m_stopping && !isWhole(text)) {
                if (!isReadable(client)) continue;
                const ssize_t count = recv(client, bytes, sizeof bytes, 0);
                // A count of 0 means that the client has closed its end, and a negative one that
                // reading failed. What came until then is still kept as the request.
                if (count <= 0) break;
                text.append(bytes, static_cast<size_t>(count));
            }
            // This is stored before the reply goes out, so a test that has received the reply
            // finds its own request here.
            request = text;
            // Copy these now: the test may set the next ones as soon as it has received the reply.
            const bool keepOpen = keepsOpen;
            const std::string bytesToSend = reply;
            // Without MSG_NOSIGNAL, a client that has already gone would end the whole test
            // process with SIGPIPE.
            if (send(client, bytesToSend.data(), bytesToSend.size(), MSG_NOSIGNAL) < 0) perror("send");
            while (keepOpen && !m_stopping && !isReadable(client)) continue;
            // With keepOpen this is reached when the client closes its end or sends more, or when
            // the server stops. Otherwise it follows the reply at once, and the client sees the
            // connection end.
            close(client);
        }
    }
    // The request is whole when the blank line and as many bytes as Content-Length says have come.
    // If the headers end at 200 and announce 39 bytes, that takes 200 + 4 + 39 = 243 bytes. The 16
    // is the length of "Content-Length: ", and stoul stops at the line break after the number.
    static bool isWhole(const std::string& text) {
        const size_t end = text.find("\r\n\r\n");
        if (end == std::string::npos) return false;
        const size_t length = text.find("Content-Length: ");
        return length == std::string::npos || text.size() >= end + 4 + std::stoul(text.substr(length + 16));
    }

    int m_socket;
    std::atomic<bool> m_stopping{false};
    std::thread m_thread;
};

class HttpTest : public EngineTest {
  protected:
    // Runs frames until the request ends, or until so many seconds of game time have passed. Each frame waits
    // until the request ends, or only shortly if the server keeps the connection open.
    void waitFor(const HttpRequest& request, double seconds = 60) const {
        // Running out of time isn't a failure here, so the caller has to check the state
        // afterwards.
        const double end = engine::Clock::sinceStart() + seconds;
        while (request.state() == State::Running && engine::Clock::sinceStart() < end) {
            HttpRequest::waitForAny(server.keepsOpen ? 20 : 60'000);
            runFrames(1);
        }
    }
    RawServer server;
};

TEST_F(HttpTest, PostsAUrlEncodedFormInOnePiece) {
    server.reply = "HTTP/1.1 200 OK\r\nContent-Length: 6\r\n\r\nanswer";
    // In the form, + becomes %2B, the space %20, and 中 its three UTF-8 bytes %E4%B8%AD. The value
    // of "evil" holds a line break, which must not begin a header of its own.
    const auto request = HttpRequest::post(server.url(), {{"c", "10602"}, {"r", "a+b/=&%中 "}},
                                           {{"x-user-token", "t"}, {"evil", "a\r\nx-other: b"}}, 10);
    // post() returns before the answer is there.
    EXPECT_EQ(request->state(), State::Running);
    waitFor(*request);
    EXPECT_EQ(request->state(), State::Done) << request->error();
    EXPECT_EQ(request->status(), 200);
    EXPECT_EQ(request->body(), "answer");
    EXPECT_TRUE(server.request.starts_with("POST /path HTTP/1.1\r\n"));
    EXPECT_TRUE(server.request.ends_with("\r\n\r\nc=10602&r=a%2Bb%2F%3D%26%25%E4%B8%AD%20")) << server.request;
    EXPECT_NE(server.request.find("Content-Type: application/x-www-form-urlencoded"), std::string::npos);
    EXPECT_NE(server.request.find("x-user-token: t"), std::string::npos);
    // The server counts the body by Content-Length alone, so it could neither read a chunked body
    // nor answer an Expect header first.
    for (const char* unwanted : {"Expect", "chunked", "x-other"})
        EXPECT_EQ(server.request.find(unwanted), std::string::npos) << unwanted;
}

TEST_F(HttpTest, UsesNoProxyForLocalServers) {
    server.reply = "HTTP/1.1 200 OK\r\nContent-Length: 6\r\n\r\nanswer";
    // A request that went through this proxy would not get the answer of the test server.
    setenv("http_proxy", "http://127.0.0.1:9", 1);
    const auto request = HttpRequest::post(server.url(), {}, {}, 10);
    waitFor(*request);
    // The environment belongs to the whole process, so later tests would see the variable too.
    unsetenv("http_proxy");
    EXPECT_EQ(request->state(), State::Done) << request->error();
}

TEST_F(HttpTest, ReportsEachKindOfFailure) {
    // Two of the replies announce 100 bytes and send 4. One then closes the connection, the other
    // falls silent, and both must count as network errors although the status was 200.
    const struct {
        const char *caseName, *reply;
        bool keepsOpen;
        State state;
    } cases[] = {
        {"a status of 404", "HTTP/1.1 404 Not Found\r\nContent-Length: 2\r\n\r\nno", false, State::HttpError},
        {"a status of 503 without a body", "HTTP/1.1 503 Busy\r\nContent-Length: 0\r\n\r\n", false, State::HttpError},
        {"an empty answer", "HTTP/1.1 200 OK\r\nContent-Length: 0\r\n\r\n", false, State::Done},
        {"closed without an answer", "", false, State::NetworkError},
        {"closed in the middle", "HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf", false, State::NetworkError},
        {"rubbish", "\x01\x02 rubbish\r\n\r\n", false, State::NetworkError},
        {"no word", "", true, State::NetworkError},
        {"half an answer, then no word", "HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nhalf", true,
         State::NetworkError},
    };
    for (const auto& one : cases) {
        server.reply = one.reply;
        server.keepsOpen = one.keepsOpen;
        const double begin = engine::Clock::sinceStart();
        const auto request = HttpRequest::post(server.url(), {{"a", "b"}}, {}, 3);
        waitFor(*request);
        EXPECT_EQ(request->state(), one.state) << one.caseName;
        // There is an error text exactly when the request isn't Done.
        EXPECT_EQ(request->error().empty(), one.state == State::Done) << one.caseName;
        const double passed = engine::Clock::sinceStart() - begin;
        // A server that falls silent must cost the full timeout of 3 seconds, give or take 0.15.
        // When the connection closes, the result has to be there within one second.
        EXPECT_TRUE(one.keepsOpen ? std::abs(passed - 3) < 0.15 : passed < 1) << one.caseName << ": " << passed;
    }
    const auto refused = HttpRequest::post("http://127.0.0.1:1/", {}, {}, 3);
    waitFor(*refused);
    EXPECT_EQ(refused->state(), State::NetworkError) << "a refused connection must be a network error";
}

TEST_F(HttpTest, RefusesFileUrls) {
    Files::write(folder + "/secret", "secret");
    const auto request = HttpRequest::get("file://" + folder + "/secret");
    waitFor(*request);
    EXPECT_EQ(request->state(), State::NetworkError);
    // The file must not be reached by way of a redirect either. Which failure it is stays open
    // below, but the body has to be empty.
    server.reply = "HTTP/1.1 302 Found\r\nLocation: file://" + folder + "/secret\r\nContent-Length: 0\r\n\r\n";
    const auto redirected = HttpRequest::get(server.url());
    waitFor(*redirected);
    EXPECT_NE(redirected->state(), State::Done);
    EXPECT_EQ(redirected->body(), "");
}

TEST_F(HttpTest, KeepsADownloadedFileOnlyIfItIsComplete) {
    const std::string path = folder + "/download";
    const std::string whole = "HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nbytes";
    const struct {
        const char* caseName;
        std::string reply;
        bool keepsOpen;
        State state;
    } cases[] = {
        {"whole", whole, false, State::Done},
        {"cut off", whole.substr(0, whole.size() - 2), false, State::NetworkError},
        {"stalled", whole.substr(0, whole.size() - 2), true, State::NetworkError},
        {"missing", "HTTP/1.1 404 No\r\nContent-Length: 2\r\n\r\nno", false, State::HttpError},
    };
    for (const auto& one : cases) {
        server.reply = one.reply;
        server.keepsOpen = one.keepsOpen;
        const auto request = HttpRequest::get(server.url(), 2, path);
        waitFor(*request);
        EXPECT_EQ(request->state(), one.state) << one.caseName;
        EXPECT_EQ(Files::exists(path), one.state == State::Done) << one.caseName;
        if (one.state != State::Done) continue;
        EXPECT_EQ(Files::read(path), "bytes");
        EXPECT_EQ(request->bytesReceived(), 5);
        // A file left over from this case would make the next ones, which expect none, fail.
        Files::remove(path);
    }

    server.reply = whole.substr(0, whole.size() - 2);
    server.keepsOpen = true;
    auto aborted = HttpRequest::get(server.url(), 30, path);
    // Two frames are enough for the three bytes to arrive, while the request still waits for the
    // other two. So the unfinished file is there, and giving up the request has to delete it.
    runFrames(2);
    EXPECT_TRUE(Files::exists(path));
    aborted.reset();
    EXPECT_FALSE(Files::exists(path));
    // The file can't be created because its folder is missing, and that is reported at once,
    // without a frame in between.
    EXPECT_EQ(HttpRequest::get(server.url(), 30, folder + "/missing/file")->state(), State::NetworkError);
}

}  // namespace
