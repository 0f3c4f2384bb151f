#include "server/server.h"

#include <httplib.h>

#include <algorithm>
#include <atomic>
#include <chrono>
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
#include "server/answer.h"
#include "server/handler.h"
#include "server/match/room.h"

namespace server {

// An open connection keeps a thread, also while it is silent, so there are as many as there have been connections at
// once.
namespace {
class Threads : public httplib::TaskQueue {
    using Accepted = decltype(std::declval<httplib::TaskQueue&>().enqueue({}));  // nothing, before its version 0.15

  public:
    Accepted enqueue(std::function<void()> connection) override {
        constexpr size_t most = 1000;
        const std::lock_guard lock(m_mutex);
        m_waiting.push_back(std::move(connection));
        if (m_idle < m_waiting.size() && m_threads.size() < most) m_threads.emplace_back([this] { work(); });
        m_wakes.notify_one();
        return Accepted(true);
    }
    void shutdown() override {
        {
            const std::lock_guard lock(m_mutex);
            m_isOver = true;
        }
        m_wakes.notify_all();
        for (std::thread& thread : m_threads) thread.join();
    }

  private:
    void work() {
        std::unique_lock lock(m_mutex);
        for (;;) {
            ++m_idle;
            m_wakes.wait(lock, [this] { return m_isOver || !m_waiting.empty(); });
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
    std::condition_variable m_wakes;
    std::deque<std::function<void()>> m_waiting;
    std::vector<std::thread> m_threads;
    size_t m_idle = 0;
    bool m_isOver = false;
};
}  // namespace

struct Server::Impl {
    explicit Impl(Options given) : world(std::move(given)), bad(world.options.misbehaviour), chance(bad.seed) {}

    World world;
    httplib::Server http;
    std::thread thread;
    std::jthread clock;  // runs scheduled jobs while no request comes in
    std::mutex mutex;    // one request at a time touches the world
    Misbehaviour bad;
    std::mt19937 chance;
    std::map<int, int> counts;
    std::vector<std::string> files;
    std::atomic<int> total = 0;
    int port = 0;
    int socket = -1;  // that it listens at

    bool goesWrong = false;  // the answer that is being made may
    bool happens(double share) { return goesWrong && share > 0 && std::uniform_real_distribution<>()(chance) < share; }
    void post(const httplib::Request& request, httplib::Response& response);
    void sendFile(const httplib::Request& request, httplib::Response& response);
    void send(std::string body, const char* type, httplib::Response& response);
    void decideWhetherItGoesWrong(bool meant);
    void listen();
    void close();
    void watchTheClock(std::stop_token end);
    void misbehave(std::string& body, httplib::Response& response);
};

// `meant` is whether the present misbehaviour is about this request.
void Server::Impl::decideWhetherItGoesWrong(bool meant) {
    goesWrong = meant && bad.times != 0;
    if (goesWrong && bad.times > 0) --bad.times;
}

void Server::Impl::send(std::string body, const char* type, httplib::Response& response) {
    if (happens(bad.dropShare)) {
        // A length that never comes: the connection closes in the middle.
        response.set_content_provider(body.size() + 1, type, [](size_t, size_t, httplib::DataSink&) { return false; });
    } else {
        response.set_content(std::move(body), type);
    }
}

// What `publish` made.
void Server::Impl::sendFile(const httplib::Request& request, httplib::Response& response) {
    const std::string name = request.matches[1];
    double delay = 0;
    {
        const std::lock_guard lock(mutex);
        constexpr size_t most = 10'000;
        if (files.size() < most) files.push_back(name);
        decideWhetherItGoesWrong(!bad.file.empty() && name.find(bad.file) != std::string::npos);
        std::optional<std::string> body;
        const std::string& folder = world.options.resources;
        if (!folder.empty() && engine::staysInside(name)) body = engine::Files::read(folder + "/" + name);
        if (!body) {
            response.status = 404;
            return;
        }
        if (happens(bad.cutShare)) body->resize(body->size() / 2);
        if (happens(bad.garbleShare))
            for (size_t i = body->size() / 2; i < body->size(); i += 1000) (*body)[i] = static_cast<char>(~(*body)[i]);
        if (happens(bad.emptyShare)) body->clear();
        if (happens(bad.httpErrorShare)) response.status = 500;
        if (happens(bad.delayShare)) delay = bad.delaySeconds;
        send(std::move(*body), "application/octet-stream", response);
    }
    if (delay > 0) std::this_thread::sleep_for(std::chrono::duration<double>(delay));
}

// Works on the plain text, so that what goes wrong reaches every layer of the client.
void Server::Impl::misbehave(std::string& body, httplib::Response& response) {
    const auto first = [&](const std::string& message) { body.insert(1, body.size() > 2 ? message + "," : message); };
    if (happens(bad.unknownShare)) first(MsgHelper::EncodeMsg(77777, "{}"));
    if (happens(bad.strayPushShare)) {
        GC_User_DataChange_Rspd push;
        push.dataType = Amount{99};
        first(envelope(push));
    }
    if (happens(bad.repeatShare) && body.size() > 2)
        body = "[" + body.substr(1, body.size() - 2) + "," + body.substr(1);
    if (happens(bad.cutShare)) body.resize(body.size() / 2);
    body = MsgHelper::EncodeBase64String(body);
    if (happens(bad.garbleShare))
        for (size_t i = 0; i < body.size(); i += 7) body[i] = static_cast<char>('!' + chance() % 90);
    if (happens(bad.emptyShare)) body.clear();
    if (happens(bad.httpErrorShare)) response.status = 500;
}

void Server::Impl::post(const httplib::Request& request, httplib::Response& response) {
    ++total;
    double delay = 0;
    {
        const std::lock_guard lock(mutex);
        const int command = std::atoi(request.get_param_value("c").c_str());
        ++counts[command];
        decideWhetherItGoesWrong(bad.file.empty() && (bad.command == 0 || bad.command == command));
        std::string body;
        try {
            body = answer(world, command, request.get_header_value("x-user-token"),
                          MsgHelper::DecodeBase64String(request.get_param_value("r")),
                          std::atoll(request.get_param_value("t").c_str()));
        } catch (const std::exception& fault) {
            if (!world.options.quiet) std::clog << "server: request " << command << ": " << fault.what() << std::endl;
            GC_Server_Error_Rspd reply;
            reply.errorInfo = "The server failed at request " + std::to_string(command);
            body = "[" + envelope(reply) + "]";
        }
        if (happens(bad.refuseShare) && MsgObjectFactory::ContainsCMD(command + 1)) {
            const auto refusal = MsgObjectFactory::createRspdMsgObjectByCommand(command + 1);
            refusal->errorCode = static_cast<int>(EServerError::Refused);
            body = "[" + envelope(*refusal) + "]";
        }
        misbehave(body, response);
        if (happens(bad.delayShare)) delay = bad.delaySeconds;
        send(std::move(body), "text/plain", response);
    }
    if (delay > 0) std::this_thread::sleep_for(std::chrono::duration<double>(delay));
}

Server::Server(Options options) : m_impl(std::make_unique<Impl>(std::move(options))) {}

Server::~Server() {
    stop();
}

bool Server::takePort() {
    Impl& impl = *m_impl;
    if (impl.port > 0) return true;
    impl.http.stop();  // else newer versions of the library don't try again after a port that was taken
    // Else the end of each answer waits for the client's acknowledgement.
    impl.http.set_tcp_nodelay(true);
    // It is this server's alone, but free again as soon as it ends.
    impl.http.set_socket_options([&impl](int socket) {
        const int yes = 1;
        setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
        impl.socket = socket;
    });
    if (impl.world.options.port == 0)
        impl.port = impl.http.bind_to_any_port("127.0.0.1");
    else if (impl.http.bind_to_port("127.0.0.1", impl.world.options.port))
        impl.port = impl.world.options.port;
    impl.world.url = "http://127.0.0.1:" + std::to_string(impl.port);
    return impl.port > 0;
}

bool Server::start() {
    Impl& impl = *m_impl;
    if (!takePort()) {
        std::clog << "server: port " << impl.world.options.port << " is taken" << std::endl;
        return false;
    }
    if (!openWorld(impl.world)) {
        std::clog << "server: the players' file " << impl.world.options.database
                  << " can't be used, or another server has it" << std::endl;
        return false;
    }
    const auto post = [&impl](const httplib::Request& request, httplib::Response& response) {
        impl.post(request, response);
    };
    impl.http.Post("/gate", post);
    impl.http.Post("/game", post);
    impl.http.Get("/res/(.+)", [&impl](const httplib::Request& request, httplib::Response& response) {
        impl.sendFile(request, response);
    });
    // Each part that is asked for would be a copy of the answer.
    impl.http.set_pre_routing_handler([](const httplib::Request& request, httplib::Response& response) {
        if (request.ranges.size() < 2) return httplib::Server::HandlerResponse::Unhandled;
        response.status = 416;
        return httplib::Server::HandlerResponse::Handled;
    });
    impl.http.set_mount_point("/", impl.world.options.data + "/pages");
    impl.http.new_task_queue = [] { return new Threads; };
    // No client sends more at once, and what is packed may be a thousand times as long.
    impl.http.set_payload_max_length(64 * 1024);
    // A test that starts many servers in a row gets its port back at once.
    impl.http.set_keep_alive_timeout(1);
    impl.http.set_keep_alive_max_count(1'000'000);
    impl.listen();
    impl.clock = std::jthread([&impl](std::stop_token end) { impl.watchTheClock(end); });
    return true;
}

void Server::Impl::watchTheClock(std::stop_token end) {
    constexpr std::chrono::milliseconds aMoment(5), aWhile(100);
    std::mutex waiting;
    std::condition_variable_any wakes;
    std::unique_lock lock(waiting);
    bool isMore = true;
    while (!wakes.wait_for(lock, end, isMore ? aMoment : aWhile, [&] { return end.stop_requested(); })) {
        const std::lock_guard turn(mutex);
        isMore = runDue(world);
    }
}

void Server::Impl::listen() {
    // So many may knock at once. The library lets in five, and each other one tries again after a second.
    ::listen(socket, 500);
    thread = std::thread([this] { http.listen_after_bind(); });
    while (!http.is_running()) std::this_thread::yield();
}

void Server::Impl::close() {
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
    return m_impl->world.url + "/gate";
}
int Server::requestCount() const {
    return m_impl->total;
}
int Server::requestCount(int command) const {
    const std::lock_guard lock(m_impl->mutex);
    const auto found = m_impl->counts.find(command);
    return found == m_impl->counts.end() ? 0 : found->second;
}
int Server::fileCount(std::string_view part) const {
    const std::lock_guard lock(m_impl->mutex);
    return static_cast<int>(std::ranges::count_if(
        m_impl->files, [&](const std::string& name) { return name.find(part) != std::string::npos; }));
}
void Server::misbehave(const Misbehaviour& misbehaviour) {
    const std::lock_guard lock(m_impl->mutex);
    m_impl->bad = misbehaviour;
    m_impl->chance.seed(misbehaviour.seed);
}
void Server::setTime(int64_t milliseconds) {
    m_impl->world.setTime = milliseconds;
}
void Server::setReachable(bool reachable) {
    if (reachable == m_impl->http.is_running()) return;
    if (!reachable) return m_impl->close();
    m_impl->http.bind_to_port("127.0.0.1", m_impl->port);
    m_impl->listen();
}

Server::Board Server::boardOf(const std::string& playerId) {
    const std::scoped_lock lock(m_impl->mutex);
    Board board;
    for (const auto& room : m_impl->world.running<Rooms>().rooms) {
        const int seat = room->seatOf(playerId);
        if (seat < 0 || !room->fight || room->isOver()) continue;
        board.slots = room->fight->slots(seat);
        board.ownHp = room->fight->baseHp(seat);
        board.rivalHp = room->fight->baseHp(1 - seat);
        board.batch = room->fight->record().roundEventId;
    }
    return board;
}

}  // namespace server
