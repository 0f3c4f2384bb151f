#pragma once

#include <gtest/gtest.h>
#include <httplib.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "common/messages/account.h"
#include "common/messages/lobby.h"
#include "common/messages/server.h"
#include "common/wire/codec.h"
#include "engine/base/hash.h"
#include "server/server.h"
#include "tools/source_dir.h"

// A place for a server's players, empty before and after.
struct PlayersFile {
    explicit PlayersFile(const std::string& name)
        : path(testing::TempDir() + "/" + name + "_" + std::to_string(getpid()) + ".db") {
        clear();
    }
    ~PlayersFile() { clear(); }
    const std::string path;

  private:
    void clear() const {
        for (const char* end : {"", "-wal", "-shm", ".port"}) std::filesystem::remove(path + end);
    }
};

// A server with the game's own tables, whose clock stands until a test moves it.
struct TestServer : server::Server {
    static server::Options options() {
        server::Options options;
        options.port = 0;
        options.quiet = !std::getenv("SERVER_LOG");
        options.content = sourceDir() + "/content";
        options.data = sourceDir() + "/server/data";
        options.debug = true;
        options.seed = 1;
        return options;
    }
    explicit TestServer(const server::Options& settings = options()) : Server(settings) {
        pass(0);
        start();
    }
    void pass(double seconds) { setTime(m_now += static_cast<int64_t>(seconds * 1000)); }
    double passed() const { return static_cast<double>(m_now - begin) / 1000; }

  private:
    static constexpr int64_t begin = 1'800'000'000'000;
    int64_t m_now = begin;
};

// The same with a file of players: it can start anew, at the port and the time where it stood.
class KeptServer {
  public:
    explicit KeptServer(const std::string& ledger = "") {
        m_options.ledger = ledger;
        m_options.database = m_file.path;
        start();
    }
    TestServer& operator*() { return *m_server; }
    TestServer* operator->() { return &*m_server; }
    void restart() {
        m_options.port = m_server->port();
        m_server.reset();
        start();
    }

  private:
    void start() { m_server.emplace(m_options); }
    const PlayersFile m_file{"kept_server"};
    server::Options m_options = TestServer::options();
    std::optional<TestServer> m_server;
};

// One player's device: asks over the wire, and keeps all that came with the last answer.
class Caller {
  public:
    explicit Caller(int port) : m_http(std::in_place, "127.0.0.1", port) {}
    // Asks letter for letter the same until somebody answers, wherever that is by then.
    explicit Caller(const std::atomic<int>& port) : m_movingPort(&port) {}
    explicit Caller(const server::Server& server) : Caller(server.port()) {}
    Caller(const server::Server& server, const std::string& loginData) : Caller(server) { logIn(loginData); }

    void logIn(const std::string& loginData, int lang = 10002) {
        CG_User_Login_Rqst request;
        request.loginData = engine::toBase64(loginData);
        request.lang = lang;
        const GC_User_Login_Rspd reply = ask<GC_User_Login_Rspd>(request);
        id = reply.userId;
        token = reply.userToken;
    }
    // The reply of the class, or one with error code -1 when none came.
    template <class Reply>
    Reply ask(const HttpMsgRqstBase& request) {
        post(request.GetCMD(), Codec::EncodeRequest(request));
        const Reply* reply = last<Reply>();
        if (reply) return *reply;
        Reply none;
        none.errorCode = -1;
        return none;
    }
    void debug(const std::string& command) {
        CG_GM_Cmd_Rqst request;
        request.command = command;
        EXPECT_EQ(ask<GC_GM_Cmd_Rspd>(request).errorCode, 0) << command;
    }
    template <class Reply>
    const Reply* last() const {
        for (const auto& one : answers)
            if (one->GetCMD() == Reply::wCmd) return static_cast<const Reply*>(one.get());
        return nullptr;
    }
    template <class Push>
    std::vector<Push> all() const {
        std::vector<Push> found;
        for (const auto& one : answers)
            if (one->GetCMD() == Push::wCmd) found.push_back(static_cast<const Push&>(*one));
        return found;
    }
    // In those that opened unasked, such as the chest of a new rank.
    int goldInChests() const {
        int gold = 0;
        for (const GC_Chest_RewardList_Rspd& chest : all<GC_Chest_RewardList_Rspd>())
            for (const OneItem& item : chest.itemList) gold += item.itemId == 2 ? item.count : 0;
        return gold;
    }
    // The text of a request as it travels; the same text again is what the client sends when an answer was lost.
    void post(int command, const std::string& content) {
        answers.clear();
        if (!m_movingPort) return postOnce(command, content);
        while (answers.empty()) {
            m_http.emplace("127.0.0.1", *m_movingPort);
            postOnce(command, content);
            if (answers.empty()) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    }

    std::string id, token;
    int64_t clock = 0;  // of his device, Unix milliseconds
    std::vector<std::unique_ptr<HttpMsgRspdBase>> answers;

  private:
    void postOnce(int command, const std::string& content) {
        const httplib::Params form = {{"c", std::to_string(command)}, {"r", MsgHelper::EncodeBase64String(content)}};
        const auto response = m_http->Post("/game?t=" + std::to_string(clock), {{"x-user-token", token}}, form);
        if (!response) return;
        std::string fault, payload;
        int answered = 0;
        const JsonData messages = JsonData::parse(MsgHelper::DecodeBase64String(response->body), fault);
        for (const JsonData& message : messages.items())
            if (MsgHelper::PeekMsg(message, answered, payload))
                answers.push_back(MsgHelper::DecodeMsg(answered, payload));
    }
    std::optional<httplib::Client> m_http;
    const std::atomic<int>* m_movingPort = nullptr;
};
