// Kills the server's process while players log in for the first time, buy and fight. HALFBOARD_KILLS=200 does it 200
// times.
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
#include <utility>

#include "common/messages/player.h"
#include "common/messages/shop.h"
#include "tests/server/fighter.h"

using namespace std::chrono_literals;

// Carries the path of the database from KillableServer to the process it starts, which inherits
// the environment. It must be set before the disabled test below runs.
static const char* const databaseVariable = "HALFBOARD_KILLED_SERVER";

// Isn't a test, but the server that the tests below start in a process of its own.
TEST(KilledServer, DISABLED_Server) {
    server::Options options = TestServer::options();
    options.database = std::getenv(databaseVariable);
    server::Server server(options);
    ASSERT_TRUE(server.start());
    // The stream is a temporary, so the file is written and closed at the end of this statement.
    // Renaming it afterwards means that a reader finds either no port file or a complete number,
    // not the first digits of one.
    std::ofstream(options.database + ".port.new") << server.port();
    std::filesystem::rename(options.database + ".port.new", options.database + ".port");
    // pause returns after a handled signal, so it is repeated. The server runs until its process
    // is killed.
    for (;;) pause();
}

namespace {
// Runs the disabled test above as a child process and owns both that process and its database. The
// database outlives each kill, so a restarted server finds what the last one had stored. The port
// can differ after each start, so clients have to read it anew. The destructor ends the process
// before the database's member is destroyed.
class KillableServer {
  public:
    KillableServer() {
        setenv(databaseVariable, m_file.path.c_str(), 1);
        // Several processes share these tests. The one that is started here must not leave its only test to the others.
        for (const char* const variable : {"GTEST_TOTAL_SHARDS", "GTEST_SHARD_INDEX"}) unsetenv(variable);
        start();
    }
    ~KillableServer() { kill(); }
    void kill() {
        // Forgets the process first, so that a second call does nothing. This matters because a
        // signal to process 0 would go to the whole process group, including the tests.
        const pid_t process = std::exchange(m_process, 0);
        if (process == 0) return;
        ::kill(process, SIGKILL);
        // Waits until the process is really gone, so that the next server doesn't meet the old one
        // at the database. It also clears away the ended child.
        waitpid(process, nullptr, 0);
    }
    // The previous process must have ended, because its id is overwritten here. A failed assertion
    // leaves this method but not its caller.
    void start() {
        // Otherwise the loop below could read the port of the server that was killed.
        std::filesystem::remove(m_file.path + ".port");
        // The program starts itself again, with a filter that picks the disabled test. These are
        // variables because the argument list needs writable characters.
        std::string program = "/proc/self/exe", filter = "--gtest_filter=KilledServer.DISABLED_Server",
                    runDisabled = "--gtest_also_run_disabled_tests", brief = "--gtest_brief=1";
        char* const arguments[] = {program.data(), filter.data(), runDisabled.data(), brief.data(), nullptr};
        ASSERT_EQ(posix_spawn(&m_process, program.c_str(), nullptr, nullptr, arguments, environ), 0);
        int newPort = 0;
        // Waits up to 3000 times 10 ms, which is 30 seconds. As long as the file is missing,
        // reading fails and newPort stays 0.
        for (int tries = 0; newPort == 0 && tries < 3000; ++tries) {
            std::this_thread::sleep_for(10ms);
            std::ifstream(m_file.path + ".port") >> newPort;
        }
        ASSERT_NE(newPort, 0) << "the server's process doesn't start";
        port = newPort;
    }
    // Atomic because the devices' threads read it while the main thread restarts the server.
    std::atomic<int> port = 0;
    const std::string& file() const { return m_file.path; }

  private:
    const TemporaryDatabase m_file{"killed_server"};
    pid_t m_process = 0;
};

// What a device was told about its player before a kill. The test compares it with what the last
// server knows.
struct CreatedPlayer {
    std::string loginData, id;
    int gems = 0;
};
}  // namespace

// A player starts the game twice. The second game's server waits, and takes over the port and the players when the
// first one ends.
TEST(KilledServer, ASecondServerWaitsUntilTheFirstHasEnded) {
    KillableServer first;
    TestClient player(first.port);
    player.logIn("one");
    player.runDebugCommand("gem 7");
    const int gems = player.data().gem;
    server::Options options = TestServer::options();
    options.database = first.file();
    options.port = first.port;
    server::Server next(options);
    EXPECT_FALSE(next.reservePort());

    // The database stays the same, but port 0 lets the system choose a free one, so this server is
    // held up by the database alone.
    options.port = 0;
    server::Server waiting(options);
    std::atomic<bool> isOver = false;
    // Runs beside start, which blocks until the first server is gone. A jthread joins by itself if
    // an assertion leaves the test early.
    std::jthread end([&] {
        std::this_thread::sleep_for(200ms);
        // Set before the kill. The other way round, start could return in between and the check
        // below would fail for no reason.
        isOver = true;
        first.kill();
    });
    ASSERT_TRUE(waiting.start());
    EXPECT_TRUE(isOver) << "two servers had the same database open";
    // After this, the first process has been waited for, so its port must be free for the other
    // server.
    end.join();
    EXPECT_TRUE(next.reservePort());
    TestClient again(waiting);
    again.token = player.token;
    EXPECT_EQ(again.data().gem, gems);
}

TEST(KilledServer, NoPlayerOrPurchaseIsLostOrDoubled) {
    const char* const killsSetting = std::getenv("HALFBOARD_KILLS");
    const int kills = killsSetting ? std::atoi(killsSetting) : 5;
    KillableServer server;
    std::atomic<bool> isOver = false;
    // Each thread appends to its own inner list and the outer one doesn't grow, so no lock is
    // needed. The main thread reads them after the threads have ended.
    std::vector<std::vector<CreatedPlayer>> createdPlayers(6);
    std::vector<std::thread> devices;
    for (size_t device = 0; device < createdPlayers.size(); ++device)
        devices.emplace_back([&, device] {
            while (!isOver) {
                TestClient player(server.port);
                // Device 2 logs in as "2 0", then "2 1" and so on, so no two players share their
                // login data.
                CreatedPlayer created{std::to_string(device) + " " + std::to_string(createdPlayers[device].size())};
                player.logIn(created.loginData);
                ASSERT_TRUE(player.received<GC_User_Data_Rspd>());
                created.id = player.id;
                created.gems = player.received<GC_User_Data_Rspd>()->gem;
                // Each confirmed purchase lowers the expected gems by 1. A player who started with
                // 50 must have 47 at the end, whatever happened to the server in between.
                for (int i = 0; i < 3; ++i, --created.gems) {
                    CG_Item_GemBuyCoin_Rqst purchase;
                    purchase.gem = 1;
                    ASSERT_EQ(player.ask<GC_Item_GemBuyCoin_Rspd>(purchase).errorCode, 0);
                }
                createdPlayers[device].push_back(created);
            }
        });
    for (int i = 0; i < kills; ++i) {
        // Varies the moment of the kill without random numbers: the first five pauses are 20, 57,
        // 94, 51 and 88 ms.
        std::this_thread::sleep_for(std::chrono::milliseconds(20 + i * 37 % 80));
        server.kill();
        server.start();
    }
    isOver = true;
    for (std::thread& device : devices) device.join();

    std::set<std::string> ids;
    for (const std::vector<CreatedPlayer>& onDevice : createdPlayers)
        for (const CreatedPlayer& created : onDevice) {
            TestClient player(server.port);
            player.logIn(created.loginData);
            EXPECT_EQ(player.id, created.id);
            EXPECT_TRUE(ids.insert(created.id).second) << "two logins got the same player";
            const GC_User_Data_Rspd* data = player.received<GC_User_Data_Rspd>();
            ASSERT_TRUE(data);
            // Fewer gems would mean that a purchase was charged twice, more that a confirmed one
            // was lost.
            EXPECT_EQ(data->gem, created.gems);
            EXPECT_FALSE(data->nickName.empty());
        }
    EXPECT_GT(ids.size(), 5u);
    std::printf("%d kills, %zu players\n", kills, ids.size());
}

// Players fight in pairs until one gives up. Their cups must change by exactly what the results say.
TEST(KilledServer, FightsContinueAndArePaidOnce) {
    const char* const killsSetting = std::getenv("HALFBOARD_KILLS");
    const int kills = killsSetting ? std::atoi(killsSetting) : 5;
    KillableServer server;
    std::atomic<bool> isOver = false;
    std::atomic<int> fights = 0, wins = 0, lines = 0, missing = 0;
    std::vector<std::thread> devices;
    for (int device = 0; device < 4; ++device)
        devices.emplace_back([&, device] {
            Fighter player(server.port, "fighter " + std::to_string(device));
            player.runDebugCommand("cup 1000");
            int cups = player.data().cup;
            while (!isOver) {
                player.startSearch();
                bool hasRival = false;
                // Asks every 10 ms until a rival is found or the test is over. The assignment in
                // the condition keeps the answer for the check after the loop.
                for (; !isOver && !(hasRival = player.fetchRival()); std::this_thread::sleep_for(10ms))
                    if (player.searchResult.matchResult == 1)
                        player.startSearch();                                  // the search was lost with the server
                if (!hasRival || player.loadBoard().errorCode != 0) continue;  // the rival's thread has ended
                int news = 0, turns = 0;
                // Doesn't look at isOver, so a fight that has begun is still finished and its
                // result checked.
                for (; !player.end && news == 0; std::this_thread::sleep_for(5ms)) {
                    news = player.pollEvents().errorCode;
                    // The limit differs by device: the first gives up at its third chance to draw,
                    // the last at its sixth.
                    if (player.canDraw() && ++turns > 2 + device) {
                        player.ask<GC_Fight_GiveUp_Rspd>(player.roomRequest<CG_Fight_GiveUp_Rqst>());
                        break;
                    }
                    if (player.canDraw() && player.playLine(player.findLine()).errorCode == 0) ++lines;
                    player.confirmPlayback();
                }
                // An end that was left here would stop the loop of the next fight at once.
                player.end.reset();
                player.round = {};
                const GC_Fight_Result_Rspd result = player.result();
                const int now = player.data().cup;
                if (result.errorCode == 0) {
                    ++fights;
                    wins += result.isWin;
                    // The cups of the result are added to the old number, so a fight that was paid
                    // twice or not at all shows up as a wrong difference.
                    EXPECT_EQ(now - cups, result.cup) << (result.isWin ? "won" : "lost");
                } else {
                    ++missing;
                    EXPECT_EQ(now, cups) << "cups changed without a fight";
                }
                // The next fight is measured from here, so one wrong payment isn't reported again.
                cups = now;
            }
        });
    for (int i = 0; i < kills; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(100 + i * 37 % 300));
        server.kill();
        server.start();
    }
    // Gives the players up to 90 seconds after the last restart to reach four results.
    for (int tries = 0; tries < 900 && fights < 4; ++tries) std::this_thread::sleep_for(100ms);  // on a busy machine
    isOver = true;
    for (std::thread& device : devices) device.join();
    EXPECT_GT(fights, 0);
    std::printf("%d kills, %d results of fights, %d wins, %d lines, %d fights without a result\n", kills, fights.load(),
                wins.load(), lines.load(), missing.load());
}
