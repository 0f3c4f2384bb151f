// The server is killed while players log in for the first time and buy. HALFBOARD_KILLS=200 does it longer.
#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <fstream>
#include <set>
#include <thread>

#include "common/messages/player.h"
#include "common/messages/shop.h"
#include "tests/server/caller.h"

using namespace std::chrono_literals;

static const char* const place = "HALFBOARD_KILLED_SERVER";

// It runs in a process of its own, which has nothing else to do.
TEST(Killed, DISABLED_Server) {
    server::Options options = TestServer::options();
    options.database = std::getenv(place);
    server::Server server(options);
    ASSERT_TRUE(server.start());
    std::ofstream(options.database + ".port.new") << server.port();
    std::filesystem::rename(options.database + ".port.new", options.database + ".port");
    for (;;) pause();
}

namespace {
class MortalServer {
  public:
    MortalServer() {
        for (const char* end : {"", "-wal", "-shm"}) std::filesystem::remove(m_file + end);
        setenv(place, m_file.c_str(), 1);
        start();
    }
    ~MortalServer() { kill(); }
    void kill() {
        ::kill(m_process, SIGKILL);
        waitpid(m_process, nullptr, 0);
    }
    void start() {
        std::filesystem::remove(m_file + ".port");
        std::string program = "/proc/self/exe", which = "--gtest_filter=Killed.DISABLED_Server",
                    also = "--gtest_also_run_disabled_tests", quietly = "--gtest_brief=1";
        char* const arguments[] = {program.data(), which.data(), also.data(), quietly.data(), nullptr};
        ASSERT_EQ(posix_spawn(&m_process, program.c_str(), nullptr, nullptr, arguments, environ), 0);
        int found = 0;
        for (int tries = 0; found == 0 && tries < 3000; ++tries) {
            std::this_thread::sleep_for(10ms);
            std::ifstream(m_file + ".port") >> found;
        }
        ASSERT_NE(found, 0) << "it doesn't start";
        port = found;
    }
    std::atomic<int> port = 0;

  private:
    const std::string m_file = testing::TempDir() + "/killed_server_" + std::to_string(getpid()) + ".db";
    pid_t m_process = 0;
};

// Asks, letter for letter the same, until somebody answers, as the client does.
void insist(const MortalServer& server, Caller& player, const HttpMsgRqstBase& request) {
    const std::string content = Codec::EncodeRequest(request);
    for (;;) {
        Caller attempt(server.port);
        attempt.token = player.token;
        attempt.post(request.GetCMD(), content);
        player.answers = std::move(attempt.answers);
        if (!player.answers.empty()) return;
        std::this_thread::sleep_for(5ms);
    }
}

void logIn(const MortalServer& server, Caller& player, const std::string& loginData) {
    CG_User_Login_Rqst login;
    login.loginData = engine::toBase64(loginData);
    insist(server, player, login);
    ASSERT_TRUE(player.last<GC_User_Login_Rspd>()) << loginData;
    player.id = player.last<GC_User_Login_Rspd>()->userId;
    player.token = player.last<GC_User_Login_Rspd>()->userToken;
}

struct Life {
    std::string loginData, id;
    int gems = 0;
};
}  // namespace

TEST(Killed, NothingIsLostOrDoubledAndNobodyIsBroken) {
    const char* const wish = std::getenv("HALFBOARD_KILLS");
    const int kills = wish ? std::atoi(wish) : 5;
    MortalServer server;
    std::atomic<bool> isOver = false;
    std::vector<std::vector<Life>> lives(6);
    std::vector<std::thread> devices;
    for (size_t device = 0; device < lives.size(); ++device)
        devices.emplace_back([&, device] {
            while (!isOver) {
                Caller player(server.port);
                Life life{std::to_string(device) + " " + std::to_string(lives[device].size())};
                logIn(server, player, life.loginData);
                ASSERT_TRUE(player.last<GC_User_Data_Rspd>());
                life.id = player.id;
                life.gems = player.last<GC_User_Data_Rspd>()->gem;
                for (int i = 0; i < 3; ++i, --life.gems) {
                    CG_Item_GemBuyCoin_Rqst purchase;
                    purchase.gem = 1;
                    insist(server, player, purchase);
                    ASSERT_EQ(player.last<GC_Item_GemBuyCoin_Rspd>()->errorCode, 0);
                }
                lives[device].push_back(life);
            }
        });
    for (int i = 0; i < kills; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(20 + i * 37 % 80));
        server.kill();
        server.start();
    }
    isOver = true;
    for (std::thread& device : devices) device.join();

    std::set<std::string> ids;
    for (const std::vector<Life>& some : lives)
        for (const Life& life : some) {
            Caller player(server.port);
            logIn(server, player, life.loginData);
            EXPECT_EQ(player.id, life.id);
            EXPECT_TRUE(ids.insert(life.id).second) << "two are one";
            const GC_User_Data_Rspd* data = player.last<GC_User_Data_Rspd>();
            ASSERT_TRUE(data);
            EXPECT_EQ(data->gem, life.gems);
            EXPECT_FALSE(data->nickName.empty());
        }
    EXPECT_GT(ids.size(), 5u);
    std::printf("%d kills, %zu players\n", kills, ids.size());
}
