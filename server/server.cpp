#include "server/server.h"

#include <httplib.h>

#include <algorithm>
#include <atomic>
#include <chrono>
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

namespace server {

struct Server::Impl {
    explicit Impl(Options given) : world(std::move(given)), bad(world.options.misbehaviour), chance(bad.seed) {}

    World world;
    httplib::Server http;
    std::thread thread;
    std::mutex mutex;  // one request at a time touches the world
    Misbehaviour bad;
    std::mt19937 chance;
    std::map<int, int> counts;
    std::vector<std::string> files;
    std::atomic<int> total = 0;
    int port = 0;

    bool goesWrong = false;  // the answer that is being made may
    bool happens(double share) { return goesWrong && share > 0 && std::uniform_real_distribution<>()(chance) < share; }
    void post(const httplib::Request& request, httplib::Response& response);
    void sendFile(const httplib::Request& request, httplib::Response& response);
    void send(std::string body, const char* type, httplib::Response& response);
    void decideWhetherItGoesWrong(bool meant);
    std::string answer(const httplib::Request& request, int command);
    void listen();
    void close();
    void misbehave(std::string& body, httplib::Response& response);
};

static std::string envelope(const HttpMsgRspdBase& reply) {
    return MsgHelper::EncodeMsg(reply.GetCMD(), Codec::EncodeReply(reply));
}

// An error reply of whatever class belongs to the request.
static void refuse(Visit& visit, int command, EServerError code, const std::string& why) {
    visit.log("request " + std::to_string(command) + ": " + why);
    if (!MsgObjectFactory::ContainsCMD(command + 1)) return;
    visit.answers.push_back(MsgObjectFactory::createRspdMsgObjectByCommand(command + 1));
    visit.answers.back()->errorCode = static_cast<int>(code);
    visit.answers.back()->message = visit.tables.translate(why, visit.player ? visit.player->lang : 0);
}

static void carryOut(Visit& visit, int command, const std::string& content, bool hasToken) {
    AsTimePasses::run(visit);
    const HandlerEntry* handler = HandlerEntry::find(command);
    if (!handler) return refuse(visit, command, EServerError::Refused, "This server doesn't answer it yet");
    if (handler->who == Who::Players && !visit.player) {
        // Each login ends the one before it.
        if (hasToken) return refuse(visit, command, EServerError::LoggedInElsewhere, "You play on another device now");
        return refuse(visit, command, EServerError::NotLoggedIn, "Nobody is logged in");
    }
    std::string fault;
    const JsonData json = JsonData::parse(content, fault);
    const auto request = MsgObjectFactory::createRqstMsgObjectByCommand(command);
    if (!fault.empty() || !Codec::DecodeRequest(json, *request))
        return refuse(visit, command, EServerError::Refused, "The request can't be read");
    handler->run(visit, *request);
}

static std::string written(const Answers& answers, int now) {
    std::string body = "[";
    for (const auto& reply : answers) {
        reply->timestamp = now;
        body += (body.size() > 1 ? "," : "") + envelope(*reply);
    }
    return body + "]";
}

namespace {
// The last request of a player that changed something, and what he was told. By it a server that starts anew knows what
// has been done already.
struct KeptAnswer {
    int command = 0;
    std::string content;
    FIELDS(KeptAnswer, command, content)
};
struct LastChange {
    std::string request;
    std::vector<KeptAnswer> answers;
    FIELDS(LastChange, request, answers)
};
}  // namespace

static Answers toldBefore(Visit& visit) {
    Answers answers;
    const LastChange& last = visit.book<LastChange>();
    if (last.request != visit.request) return answers;
    for (const KeptAnswer& one : last.answers) answers.push_back(MsgHelper::DecodeMsg(one.command, one.content));
    return answers;
}

static void keepAnswers(Visit& visit) {
    LastChange& last = visit.book<LastChange>();
    last = {visit.request, {}};
    for (const auto& one : visit.answers) last.answers.push_back({one->GetCMD(), Codec::EncodeReply(*one)});
}

std::string Server::Impl::answer(const httplib::Request& http, int command) {
    constexpr size_t kept = 16;
    const std::string token = http.get_header_value("x-user-token");
    const std::string content = MsgHelper::DecodeBase64String(http.get_param_value("r"));
    const std::string playerId = world.players.byToken(token);
    Visit visit(world);
    visit.request = engine::md5(token + content);
    if (!playerId.empty()) {
        for (const World::Answered& earlier : world.answered[playerId])
            if (earlier.request == visit.request) return written(earlier.answers, visit.seconds());
        visit.enter(playerId);
        if (world.answered[playerId].empty())
            if (const Answers told = toldBefore(visit); !told.empty()) return written(told, visit.seconds());
    }
    carryOut(visit, command, content, !token.empty());
    if (!playerId.empty() && visit.hasChanges()) keepAnswers(visit);
    visit.save();
    if (visit.player) {
        Answers& waiting = world.waiting[visit.player->id];
        visit.answers.insert(visit.answers.begin(), std::make_move_iterator(waiting.begin()),
                             std::make_move_iterator(waiting.end()));
        waiting.clear();
    }
    const std::string body = written(visit.answers, visit.seconds());
    if (!playerId.empty()) {
        std::deque<World::Answered>& answered = world.answered[playerId];
        answered.push_back({visit.request, std::move(visit.answers)});
        if (answered.size() > kept) answered.pop_front();
    }
    return body;
}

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

// What `publish` made. It doesn't know where it will be served.
void Server::Impl::sendFile(const httplib::Request& request, httplib::Response& response) {
    const std::string name = request.matches[1];
    double delay = 0;
    {
        const std::lock_guard lock(mutex);
        files.push_back(name);
        decideWhetherItGoesWrong(!bad.file.empty() && name.find(bad.file) != std::string::npos);
        std::optional<std::string> body;
        if (engine::staysInside(name)) body = engine::Files::read(world.options.resources + "/" + name);
        if (!body) {
            response.status = 404;
            return;
        }
        if (name.ends_with("/channel.txt"))
            for (size_t at = 0; (at = body->find("{server}", at)) != body->npos;)
                body->replace(at, 8, world.url + "/res/");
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
            body = answer(request, command);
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

bool Server::start() {
    Impl& impl = *m_impl;
    if (!impl.world.players.open(impl.world.options.database)) {
        std::clog << "server: the players' file " << impl.world.options.database << " can't be opened" << std::endl;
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
    impl.http.set_mount_point("/", impl.world.options.data + "/pages");
    // Late answers each keep a thread, and the others mustn't wait for them.
    impl.http.new_task_queue = [] { return new httplib::ThreadPool(16); };
    // A test that starts many servers in a row gets its port back at once.
    impl.http.set_keep_alive_timeout(1);
    // Else the end of each answer waits for the client's acknowledgement.
    impl.http.set_tcp_nodelay(true);
    if (impl.world.options.port == 0)
        impl.port = impl.http.bind_to_any_port("127.0.0.1");
    else if (impl.http.bind_to_port("127.0.0.1", impl.world.options.port))
        impl.port = impl.world.options.port;
    if (impl.port <= 0) {
        std::clog << "server: port " << impl.world.options.port << " is taken" << std::endl;
        return false;
    }
    impl.world.url = "http://127.0.0.1:" + std::to_string(impl.port);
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
