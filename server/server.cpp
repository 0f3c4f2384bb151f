#include "server/server.h"

#include <httplib.h>

#include <atomic>
#include <chrono>
#include <ctime>
#include <iostream>
#include <map>
#include <mutex>
#include <random>
#include <thread>

#include "common/messages/player.h"
#include "common/messages/server.h"
#include "common/wire/codec.h"
#include "server/handler.h"

namespace server {

HandlerEntry* HandlerEntry::first = nullptr;

bool Visit::change(Amount kind, int by, int reason) {
    int* const amounts[] = {nullptr,      &player->exp, &player->level, &player->rank,
                            &player->coin, &player->gem, &player->cup};
    int& amount = *amounts[static_cast<int>(kind)];
    if (amount + by < 0) return false;
    if (by == 0) return true;
    GC_User_DataChange_Rspd& push = answer<GC_User_DataChange_Rspd>();
    push.dataType = static_cast<int>(kind);
    push.oldValue = amount;
    push.changeValue = by;
    push.newValue = amount += by;
    push.changeReason = reason;
    return true;
}

void Visit::log(const std::string& text) const {
    if (!options.quiet) std::clog << "server: " << text << std::endl;
}

struct Server::Impl {
    explicit Impl(Options given)
        : options(std::move(given)),
          tables({options.content + "/tables", options.content + "/texts", options.data}),
          chance(options.misbehaviour.seed) {}

    Options options;
    Tables tables;
    Players players;
    httplib::Server http;
    std::thread thread;
    std::mutex mutex;  // one request at a time touches players and tables
    std::mt19937 chance;
    std::map<int, int> counts;
    std::atomic<int> total = 0;
    int port = 0;

    std::string url() const { return "http://127.0.0.1:" + std::to_string(port); }
    bool happens(double share) { return share > 0 && std::uniform_real_distribution<>()(chance) < share; }
    void post(const httplib::Request& request, httplib::Response& response);
    std::string answer(const httplib::Request& request, int command);
    void listen();
    void close();
    void misbehave(std::string& body, httplib::Response& response);
};

static std::string envelope(const HttpMsgRspdBase& reply) {
    return MsgHelper::EncodeMsg(reply.GetCMD(), Codec::EncodeReply(reply));
}

// An error reply of whatever class belongs to the request.
static void refuse(Visit& visit, int command, const std::string& why) {
    visit.log("request " + std::to_string(command) + ": " + why);
    if (!MsgObjectFactory::ContainsCMD(command + 1)) return;
    visit.answers.push_back(MsgObjectFactory::createRspdMsgObjectByCommand(command + 1));
    visit.answers.back()->errorCode = 1;
    visit.answers.back()->message = why;
}

std::string Server::Impl::answer(const httplib::Request& http, int command) {
    std::optional<Player> player = players.byToken(http.get_header_value("x-user-token"));
    const std::string before = player ? Codec::Encode(*player) : std::string();
    Visit visit{options, tables, players, url(), player ? &*player : nullptr, {}};

    const HandlerEntry* handler = HandlerEntry::find(command);
    std::string fault;
    const JsonData json = JsonData::parse(MsgHelper::DecodeBase64String(http.get_param_value("r")), fault);
    if (!handler) {
        refuse(visit, command, "This server doesn't answer it yet");
    } else if (handler->who == Who::Players && !player) {
        refuse(visit, command, "Nobody is logged in");
    } else {
        const auto request = MsgObjectFactory::createRqstMsgObjectByCommand(command);
        if (!fault.empty() || !Codec::DecodeRequest(json, *request)) {
            refuse(visit, command, "The request can't be read");
        } else {
            handler->run(visit, *request);
            if (player && Codec::Encode(*player) != before) players.save(*player);
        }
    }
    std::string body = "[";
    const int now = static_cast<int>(std::time(nullptr));
    for (const auto& reply : visit.answers) {
        reply->timestamp = now;
        body += (body.size() > 1 ? "," : "") + envelope(*reply);
    }
    return body + "]";
}

// Works on the plain text, so that what goes wrong reaches every layer of the client.
void Server::Impl::misbehave(std::string& body, httplib::Response& response) {
    const Misbehaviour& bad = options.misbehaviour;
    const auto first = [&](const std::string& message) {
        body.insert(1, body.size() > 2 ? message + "," : message);
    };
    if (happens(bad.unknownShare)) first(MsgHelper::EncodeMsg(77777, "{}"));
    if (happens(bad.strayPushShare)) {
        GC_User_DataChange_Rspd push;
        push.dataType = 99;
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
        std::string body;
        try {
            body = answer(request, command);
        } catch (const std::exception& fault) {
            if (!options.quiet) std::clog << "server: request " << command << ": " << fault.what() << std::endl;
            GC_Server_Error_Rspd reply;
            reply.errorInfo = "The server failed at request " + std::to_string(command);
            body = "[" + envelope(reply) + "]";
        }
        misbehave(body, response);
        if (happens(options.misbehaviour.delayShare)) delay = options.misbehaviour.delaySeconds;
        if (happens(options.misbehaviour.dropShare)) {
            // A length that never comes: the connection closes in the middle.
            response.set_content_provider(body.size() + 1, "text/plain",
                                          [](size_t, size_t, httplib::DataSink&) { return false; });
        } else {
            response.set_content(body, "text/plain");
        }
    }
    if (delay > 0) std::this_thread::sleep_for(std::chrono::duration<double>(delay));
}

Server::Server(Options options) : m_impl(std::make_unique<Impl>(std::move(options))) {}

Server::~Server() {
    stop();
}

bool Server::start() {
    Impl& impl = *m_impl;
    if (!impl.players.open(impl.options.database)) {
        std::clog << "server: the players' file " << impl.options.database << " can't be opened" << std::endl;
        return false;
    }
    const auto post = [&impl](const httplib::Request& request, httplib::Response& response) {
        impl.post(request, response);
    };
    impl.http.Post("/gate", post);
    impl.http.Post("/game", post);
    impl.http.set_mount_point("/", impl.options.data + "/pages");
    impl.http.new_task_queue = [] { return new httplib::ThreadPool(4); };
    // A test that starts many servers in a row gets its port back at once.
    impl.http.set_keep_alive_timeout(1);
    // Else the end of each answer waits for the client's acknowledgement.
    impl.http.set_tcp_nodelay(true);
    if (impl.options.port == 0)
        impl.port = impl.http.bind_to_any_port("127.0.0.1");
    else if (impl.http.bind_to_port("127.0.0.1", impl.options.port))
        impl.port = impl.options.port;
    if (impl.port <= 0) {
        std::clog << "server: port " << impl.options.port << " is taken" << std::endl;
        return false;
    }
    impl.listen();
    return true;
}

void Server::Impl::listen() {
    thread = std::thread([this] { http.listen_after_bind(); });
    while (!http.is_running()) std::this_thread::yield();
}

void Server::Impl::close() {
    http.stop();
    if (thread.joinable()) thread.join();
}

void Server::stop() {
    m_impl->close();
}

int Server::port() const {
    return m_impl->port;
}
std::string Server::gateUrl() const {
    return m_impl->url() + "/gate";
}
int Server::requestCount() const {
    return m_impl->total;
}
int Server::requestCount(int command) const {
    const std::lock_guard lock(m_impl->mutex);
    const auto found = m_impl->counts.find(command);
    return found == m_impl->counts.end() ? 0 : found->second;
}
void Server::misbehave(const Misbehaviour& misbehaviour) {
    const std::lock_guard lock(m_impl->mutex);
    m_impl->options.misbehaviour = misbehaviour;
    m_impl->chance.seed(misbehaviour.seed);
}
void Server::setReachable(bool reachable) {
    if (reachable == m_impl->http.is_running()) return;
    if (!reachable) return m_impl->close();
    m_impl->http.bind_to_port("127.0.0.1", m_impl->port);
    m_impl->listen();
}

}  // namespace server
