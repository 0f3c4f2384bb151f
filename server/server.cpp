#include "server/server.h"

#include <httplib.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <deque>
#include <functional>
#include <iostream>
#include <map>
#include <mutex>
#include <random>
#include <thread>

#include "common/messages/player.h"
#include "common/messages/server.h"
#include "common/wire/codec.h"
#include "engine/base/hash.h"
#include "engine/files/archive.h"
#include "engine/files/files.h"
#include "server/handler.h"
#include "server/match/room.h"
#include "server/requests.h"

namespace server {

// The threads of the web server. Each open connection needs its own thread, even while no request comes in. Threads are
// reused, and new ones start only when all are busy.
namespace {
class ConnectionThreads : public httplib::TaskQueue {
    using Accepted =
        decltype(std::declval<httplib::TaskQueue&>().enqueue({}));  // void before version 0.15 of the library

  public:
    Accepted enqueue(std::function<void()> connection) override {
        constexpr size_t maxCount = 1000;
        const std::lock_guard lock(m_mutex);
        m_waiting.push_back(std::move(connection));
        if (m_idle < m_waiting.size() && m_threads.size() < maxCount)
            m_threads.emplace_back([this] { runConnections(); });
        m_wakeUp.notify_one();
        return Accepted(true);
    }
    void shutdown() override {
        {
            const std::lock_guard lock(m_mutex);
            m_isOver = true;
        }
        m_wakeUp.notify_all();
        for (std::thread& thread : m_threads) thread.join();
    }

  private:
    void runConnections() {
        std::unique_lock lock(m_mutex);
        for (;;) {
            ++m_idle;
            m_wakeUp.wait(lock, [this] { return m_isOver || !m_waiting.empty(); });
            --m_idle;
            if (m_waiting.empty()) return;
            const std::function<void()> connection = std::move(m_waiting.front());
            m_waiting.pop_front();
            lock.unlock();
            connection();
            lock.lock();
        }
    }
    std::mutex m_mutex;
    std::condition_variable m_wakeUp;
    std::deque<std::function<void()>> m_waiting;
    std::vector<std::thread> m_threads;
    size_t m_idle = 0;
    bool m_isOver = false;
};
}  // namespace

struct Server::Impl {
    explicit Impl(Options given)
        : serverState(std::move(given)), faults(serverState.options.injectedFaults), randomNumbers(faults.seed) {}

    ServerState serverState;
    httplib::Server http;
    std::thread thread;
    std::jthread clock;  // runs scheduled jobs, even if no request comes in
    std::mutex mutex;    // locked while a request or a job uses `serverState`
    InjectedFaults faults;
    std::mt19937 randomNumbers;
    std::map<int, int> requestCounts;
    std::vector<std::string> requestedFiles;
    std::atomic<int> requestTotal = 0;
    int port = 0;
    int socket = -1;  // the listening socket

    std::mutex timeMutex;  // locked for the members below, and while a test sets the time
    std::condition_variable timeIsSet;
    std::map<int, int64_t> lateReplies;  // by the client's port: when the reply is due
    bool isClosing = false;

    bool areFaultsActive = false;  // whether the current request may get faults
    bool shouldInjectFault(double share) {
        return areFaultsActive && share > 0 && std::uniform_real_distribution<>()(randomNumbers) < share;
    }
    void handlePost(const httplib::Request& request, httplib::Response& response);
    void sendFile(const httplib::Request& request, httplib::Response& response);
    void send(std::string body, const char* type, httplib::Response& response);
    void waitBeforeReply(double seconds, int clientPort);
    void activateFaults(bool isAffected);
    void listen();
    void close();
    void runJobsUntil(std::stop_token end);
    void injectFaults(std::string& body, httplib::Response& response);
};

// Activates the injected faults for the current request, if `isAffected` is true and faults are left.
void Server::Impl::activateFaults(bool isAffected) {
    areFaultsActive = isAffected && faults.times != 0;
    if (areFaultsActive && faults.times > 0) --faults.times;
}

void Server::Impl::send(std::string body, const char* type, httplib::Response& response) {
    if (shouldInjectFault(faults.dropShare)) {
        // Announce more bytes than are sent, so that the connection closes before the end.
        response.set_content_provider(body.size() + 1, type, [](size_t, size_t, httplib::DataSink&) { return false; });
    } else {
        response.set_content(std::move(body), type);
    }
}

// Delays a reply. If a test sets the server's time, the reply waits for that time, or until the server closes.
void Server::Impl::waitBeforeReply(double seconds, int clientPort) {
    if (seconds <= 0) return;
    std::unique_lock lock(timeMutex);
    if (serverState.fixedTime == 0) {
        lock.unlock();
        return std::this_thread::sleep_for(std::chrono::duration<double>(seconds));
    }
    const int64_t end = serverState.fixedTime + std::llround(seconds * 1000);
    lateReplies[clientPort] = end;
    timeIsSet.wait(lock, [&] { return isClosing || serverState.fixedTime == 0 || serverState.fixedTime >= end; });
    lateReplies.erase(clientPort);
}

// Sends a file of the updates that the tool `publish` made.
void Server::Impl::sendFile(const httplib::Request& request, httplib::Response& response) {
    const std::string name = request.matches[1];
    double delay = 0;
    {
        const std::lock_guard lock(mutex);
        constexpr size_t maxCount = 10'000;
        if (requestedFiles.size() < maxCount) requestedFiles.push_back(name);
        activateFaults(!faults.file.empty() && name.find(faults.file) != std::string::npos);
        std::optional<std::string> body;
        const std::string& folder = serverState.options.resources;
        if (!folder.empty() && engine::isSafeRelativePath(name)) body = engine::Files::read(folder + "/" + name);
        if (!body) {
            response.status = 404;
            return;
        }
        if (shouldInjectFault(faults.cutShare)) body->resize(body->size() / 2);
        if (shouldInjectFault(faults.garbleShare))
            for (size_t i = body->size() / 2; i < body->size(); i += 1000) (*body)[i] = static_cast<char>(~(*body)[i]);
        if (shouldInjectFault(faults.emptyShare)) body->clear();
        if (shouldInjectFault(faults.httpErrorShare)) response.status = 500;
        if (shouldInjectFault(faults.delayShare)) delay = faults.delaySeconds;
        send(std::move(*body), "application/octet-stream", response);
    }
    waitBeforeReply(delay, request.remote_port);
}

// Changes the text before it is encoded where possible, so that the faults reach every layer of the client.
void Server::Impl::injectFaults(std::string& body, httplib::Response& response) {
    const auto first = [&](const std::string& message) { body.insert(1, body.size() > 2 ? message + "," : message); };
    if (shouldInjectFault(faults.unknownShare)) first(MsgHelper::EncodeMsg(77777, "{}"));
    if (shouldInjectFault(faults.strayPushShare)) {
        GC_User_DataChange_Rspd push;
        push.dataType = Amount{99};
        first(encodeMessage(push));
    }
    if (shouldInjectFault(faults.repeatShare) && body.size() > 2)
        body = "[" + body.substr(1, body.size() - 2) + "," + body.substr(1);
    if (shouldInjectFault(faults.cutShare)) body.resize(body.size() / 2);
    body = MsgHelper::EncodeBase64String(body);
    if (shouldInjectFault(faults.garbleShare)) {
        // Use another generator, so that the next faults don't depend on the length of the body.
        std::mt19937 noise(randomNumbers());
        for (size_t i = 0; i < body.size(); i += 7) body[i] = static_cast<char>('!' + noise() % 90);
    }
    if (shouldInjectFault(faults.emptyShare)) body.clear();
    if (shouldInjectFault(faults.httpErrorShare)) response.status = 500;
}

void Server::Impl::handlePost(const httplib::Request& request, httplib::Response& response) {
    ++requestTotal;
    double delay = 0;
    {
        const std::lock_guard lock(mutex);
        const int command = std::atoi(request.get_param_value("c").c_str());
        ++requestCounts[command];
        activateFaults(faults.file.empty() && (faults.command == 0 || faults.command == command));
        std::string body;
        try {
            body = answerRequest(serverState, command, request.get_header_value("x-user-token"),
                                 MsgHelper::DecodeBase64String(request.get_param_value("r")),
                                 std::atoll(request.get_param_value("t").c_str()));
        } catch (const std::exception& fault) {
            if (!serverState.options.quiet)
                std::clog << "server: request " << command << " failed: " << fault.what() << std::endl;
            GC_Server_Error_Rspd reply;
            reply.errorInfo = "The server failed at request " + std::to_string(command);
            body = "[" + encodeMessage(reply) + "]";
        }
        if (shouldInjectFault(faults.refuseShare) && MsgObjectFactory::ContainsCMD(command + 1)) {
            const auto refusal = MsgObjectFactory::createRspdMsgObjectByCommand(command + 1);
            refusal->errorCode = static_cast<int>(EServerError::Refused);
            refusal->message = "refused by an injected fault";
            body = "[" + encodeMessage(*refusal) + "]";
        }
        injectFaults(body, response);
        if (shouldInjectFault(faults.delayShare)) delay = faults.delaySeconds;
        send(std::move(body), "text/plain", response);
    }
    waitBeforeReply(delay, request.remote_port);
}

Server::Server(Options options) : m_impl(std::make_unique<Impl>(std::move(options))) {}

Server::~Server() {
    stop();
}

bool Server::reservePort() {
    Impl& impl = *m_impl;
    if (impl.port > 0) return true;
    impl.http.stop();  // newer versions of the library need this before they bind a port again
    // Otherwise the end of each reply would wait until the client has confirmed the beginning.
    impl.http.set_tcp_nodelay(true);
    // Allow the port to be used again as soon as the server ends. No two processes can use it at the same time.
    impl.http.set_socket_options([&impl](int socket) {
        const int yes = 1;
        setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
        impl.socket = socket;
    });
    if (impl.serverState.options.port == 0)
        impl.port = impl.http.bind_to_any_port("127.0.0.1");
    else if (impl.http.bind_to_port("127.0.0.1", impl.serverState.options.port))
        impl.port = impl.serverState.options.port;
    impl.serverState.url = "http://127.0.0.1:" + std::to_string(impl.port);
    return impl.port > 0;
}

bool Server::start() {
    Impl& impl = *m_impl;
    if (!reservePort()) {
        std::clog << "server: port " << impl.serverState.options.port
                  << " is in use; stop the program that uses it, or choose another port" << std::endl;
        return false;
    }
    if (!openServerState(impl.serverState)) {
        std::clog << "server: can't open the players' file " << impl.serverState.options.database
                  << "; check that it is writable and that no other server uses it" << std::endl;
        return false;
    }
    const auto handlePost = [&impl](const httplib::Request& request, httplib::Response& response) {
        impl.handlePost(request, response);
    };
    impl.http.Post("/gate", handlePost);
    impl.http.Post("/game", handlePost);
    impl.http.Get("/res/(.+)", [&impl](const httplib::Request& request, httplib::Response& response) {
        impl.sendFile(request, response);
    });
    // Refuse requests for several ranges of a file, as each range could be a copy of the whole file.
    impl.http.set_pre_routing_handler([](const httplib::Request& request, httplib::Response& response) {
        if (request.ranges.size() < 2) return httplib::Server::HandlerResponse::Unhandled;
        response.status = 416;
        return httplib::Server::HandlerResponse::Handled;
    });
    impl.http.set_mount_point("/", impl.serverState.options.data + "/pages");
    impl.http.new_task_queue = [] { return new ConnectionThreads; };
    // No client sends larger requests. A compressed body can grow to a thousand times this size.
    impl.http.set_payload_max_length(64 * 1024);
    // Otherwise tests that start many servers in a row would wait for their port.
    impl.http.set_keep_alive_timeout(1);
    impl.http.set_keep_alive_max_count(1'000'000);
    impl.listen();
    impl.clock = std::jthread([&impl](std::stop_token end) { impl.runJobsUntil(end); });
    return true;
}

void Server::Impl::runJobsUntil(std::stop_token end) {
    constexpr std::chrono::milliseconds shortPause(5), longPause(100);
    std::mutex waiting;
    std::condition_variable_any wakes;
    std::unique_lock lock(waiting);
    bool hasMoreJobs = true;
    while (!wakes.wait_for(lock, end, hasMoreJobs ? shortPause : longPause, [&] { return end.stop_requested(); })) {
        const std::lock_guard turn(mutex);
        // While a test sets the time, only requests run jobs, so that the order doesn't depend on the machine's load.
        const bool isDue = serverState.fixedTime == 0 || serverState.scheduler.isBehind();
        hasMoreJobs = isDue && runJobs(serverState);
    }
}

void Server::Impl::listen() {
    isClosing = false;
    // How many new connections can wait. The library's default is 5, and a client that isn't accepted waits a second.
    ::listen(socket, 500);
    thread = std::thread([this] { http.listen_after_bind(); });
    while (!http.is_running()) std::this_thread::yield();
}

void Server::Impl::close() {
    {
        const std::lock_guard lock(timeMutex);
        isClosing = true;
    }
    timeIsSet.notify_all();
    http.stop();
    if (thread.joinable()) thread.join();
}

void Server::stop() {
    m_impl->clock = {};
    m_impl->close();
}

int Server::port() const {
    return m_impl->port;
}
std::string Server::gateUrl() const {
    return m_impl->serverState.url + "/gate";
}
int Server::requestCount() const {
    return m_impl->requestTotal;
}
int Server::requestCount(int command) const {
    const std::lock_guard lock(m_impl->mutex);
    const auto found = m_impl->requestCounts.find(command);
    return found == m_impl->requestCounts.end() ? 0 : found->second;
}
int Server::fileRequestCount(std::string_view part) const {
    const std::lock_guard lock(m_impl->mutex);
    return static_cast<int>(std::ranges::count_if(
        m_impl->requestedFiles, [&](const std::string& name) { return name.find(part) != std::string::npos; }));
}
void Server::injectFaults(const InjectedFaults& injectedFaults) {
    const std::lock_guard lock(m_impl->mutex);
    m_impl->faults = injectedFaults;
    m_impl->randomNumbers.seed(injectedFaults.seed);
}
void Server::setTime(int64_t milliseconds) {
    {
        const std::lock_guard lock(m_impl->timeMutex);
        m_impl->serverState.fixedTime = milliseconds;
    }
    m_impl->timeIsSet.notify_all();
}
bool Server::isDelaying(int clientPort) const {
    const std::lock_guard lock(m_impl->timeMutex);
    const auto found = m_impl->lateReplies.find(clientPort);
    return found != m_impl->lateReplies.end() && found->second > m_impl->serverState.fixedTime;
}
void Server::setReachable(bool reachable) {
    if (reachable == m_impl->http.is_running()) return;
    if (!reachable) return m_impl->close();
    m_impl->http.bind_to_port("127.0.0.1", m_impl->port);
    m_impl->listen();
}

Server::Board Server::boardSeenBy(const std::string& playerId) {
    const std::scoped_lock lock(m_impl->mutex);
    Board board;
    for (const auto& room : m_impl->serverState.temporaryData<Rooms>().rooms) {
        const int seat = room->seatOf(playerId);
        if (seat < 0 || !room->fight || room->isOver()) continue;
        board.slots = room->fight->slots(seat);
        board.ownHp = room->fight->baseHp(seat);
        board.rivalHp = room->fight->baseHp(1 - seat);
        board.batch = room->fight->roundData().roundEventId;
    }
    return board;
}

}  // namespace server
