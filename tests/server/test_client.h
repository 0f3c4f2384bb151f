#pragma once

#include <gtest/gtest.h>
#include <httplib.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "common/messages/account.h"
#include "common/messages/lobby.h"
#include "common/messages/player.h"
#include "common/messages/rewards.h"
#include "common/messages/server.h"
#include "common/wire/codec.h"
#include "engine/base/hash.h"
#include "server/hook.h"
#include "server/server.h"
#include "tools/source_dir.h"

// The path of a temporary database, which is deleted before and after the test.
struct TemporaryDatabase {
    explicit TemporaryDatabase(const std::string& name)
        : path(testing::TempDir() + "/" + name + "_" + std::to_string(getpid()) + ".db") {
        clear();
    }
    ~TemporaryDatabase() { clear(); }
    const std::string path;

  private:
    void clear() const {
        for (const char* end : {"", "-wal", "-shm", ".port"}) std::filesystem::remove(path + end);
    }
};

// A server with the game's own tables. Its time stands still until the test advances it.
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
    static server::Options optionsWithResidents(int count) {
        server::Options all = options();
        all.residents = count;
        return all;
    }
    explicit TestServer(const server::Options& settings = options()) : Server(settings) {
        advanceTime(0);
        start();
    }
    void advanceTime(double seconds) { setTime(m_now += static_cast<int64_t>(seconds * 1000)); }
    double secondsPassed() const { return static_cast<double>(m_now - begin) / 1000; }

  private:
    static constexpr int64_t begin = 1'800'000'000'000;
    int64_t m_now = begin;
};

// A TestServer with a stored database, so that it can be restarted. After a restart it has the same port, but its time
// begins anew.
class RestartableServer {
  public:
    explicit RestartableServer(const std::string& ledger = "") {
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
    const TemporaryDatabase m_file{"kept_server"};
    server::Options m_options = TestServer::options();
    std::optional<TestServer> m_server;
};

// The code that the debug command "test" runs. TestClient::runOnServer() sets it.
inline std::function<void(server::Context&)> codeForServer;
inline void runCodeForServer(server::Context& context, const std::string& name, int, bool& isHandled) {
    if (name != "test") return;
    isHandled = true;
    codeForServer(context);
}
inline const server::DebugCommand runCodeForServerHook{&runCodeForServer};

// The connection of one player's device. It sends requests and keeps all replies and pushes of the last response.
class TestClient {
  public:
    explicit TestClient(int port) : m_http(std::in_place, "127.0.0.1", port) {}
    // Repeats each request until a server answers it. The server may be restarted at another port meanwhile.
    explicit TestClient(const std::atomic<int>& port) : m_changingPort(&port) {}
    explicit TestClient(const server::Server& server) : TestClient(server.port()) {}
    TestClient(const server::Server& server, const std::string& loginData) : TestClient(server) { logIn(loginData); }

    void logIn(const std::string& loginData, int lang = 10002) {
        CG_User_Login_Rqst request;
        request.loginData = engine::toBase64(loginData);
        request.lang = lang;
        const GC_User_Login_Rspd reply = ask<GC_User_Login_Rspd>(request);
        id = reply.userId;
        token = reply.userToken;
    }
    // Sends a request and returns its reply, or one with error code -1 if none came.
    template <class Reply>
    Reply ask(const HttpMsgRqstBase& request) {
        post(request.GetCMD(), Codec::EncodeRequest(request));
        const Reply* reply = received<Reply>();
        if (reply) return *reply;
        Reply none;
        none.errorCode = -1;
        return none;
    }
    void runDebugCommand(const std::string& command) {
        CG_GM_Cmd_Rqst request;
        request.command = command;
        EXPECT_EQ(ask<GC_GM_Cmd_Rspd>(request).errorCode, 0) << command;
    }
    // Runs code on the server, as part of a request of this player.
    void runOnServer(const std::function<void(server::Context&)>& code) {
        codeForServer = code;
        runDebugCommand("test");
    }
    GC_User_Data_Rspd data() { return ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()); }
    // Returns an item or hero of the player. Its count and level are 0 if the player has none.
    OneItem item(int id) {
        for (const OneItem& one : ask<GC_Item_Data_Rspd>(CG_Item_Data_Rqst()).itemList)
            if (one.itemId == id) return one;
        return {};
    }
    template <class Reply>
    const Reply* received() const {
        for (const auto& one : replies)
            if (one->GetCMD() == Reply::wCmd) return static_cast<const Reply*>(one.get());
        return nullptr;
    }
    template <class Push>
    std::vector<Push> allReceived() const {
        std::vector<Push> found;
        for (const auto& one : replies)
            if (one->GetCMD() == Push::wCmd) found.push_back(static_cast<const Push&>(*one));
        return found;
    }
    // Returns the gold in chests that opened without a request, such as that of a new rank.
    int goldInOpenedChests() const {
        int gold = 0;
        for (const GC_Chest_RewardList_Rspd& chest : allReceived<GC_Chest_RewardList_Rspd>())
            for (const OneItem& item : chest.itemList) gold += item.itemId == 2 ? item.count : 0;
        return gold;
    }
    // Sends an encoded request. To send the same text again is what the client does after a lost reply.
    void post(int command, const std::string& content) {
        replies.clear();
        if (!m_changingPort) return postOnce(command, content);
        while (replies.empty()) {
            m_http.emplace("127.0.0.1", *m_changingPort);
            postOnce(command, content);
            if (replies.empty()) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        }
    }

    std::string id, token;
    int64_t deviceTime = 0;  // of the player's device, in Unix milliseconds
    std::vector<std::unique_ptr<HttpMsgRspdBase>> replies;

  private:
    void postOnce(int command, const std::string& content) {
        const httplib::Params form = {{"c", std::to_string(command)}, {"r", MsgHelper::EncodeBase64String(content)}};
        const auto response = m_http->Post("/game?t=" + std::to_string(deviceTime), {{"x-user-token", token}}, form);
        if (!response) return;
        std::string fault, payload;
        int answered = 0;
        const JsonData messages = JsonData::parse(MsgHelper::DecodeBase64String(response->body), fault);
        for (const JsonData& message : messages.items())
            if (MsgHelper::PeekMsg(message, answered, payload))
                replies.push_back(MsgHelper::DecodeMsg(answered, payload));
    }
    std::optional<httplib::Client> m_http;
    const std::atomic<int>* m_changingPort = nullptr;
};
