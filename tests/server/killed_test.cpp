// The server is killed while players log in for the first time, buy and fight. HALFBOARD_KILLS=200 does it longer.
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

// Runs a real server in a child process and kills it again and again, while threads of the test
// play against it as clients. Each test keeps what the replies promised and compares it with what
// a later server on the same database answers. The child is this same test program, started with a
// filter that picks the disabled test below. It gets the path of its database from an environment
// variable and hands back its port in a file next to that database.
static const char* const place = "HALFBOARD_KILLED_SERVER";

// It runs in a process of its own, which has nothing else to do.
TEST(Killed, DISABLED_Server) {
    // The variable must be set, which MortalServer does before it starts this process.
    server::Options options = TestServer::options();
    options.database = std::getenv(place);
    server::Server server(options);
    ASSERT_TRUE(server.start());
    // The port is written under another name and then renamed, so a waiting reader finds either no
    // file or the whole number, never its first digits.
    std::ofstream(options.database + ".port.new") << server.port();
    std::filesystem::rename(options.database + ".port.new", options.database + ".port");
    // Returning would end the server in an orderly way, but it must only end by being killed.
    for (;;) pause();
}

namespace {
// Owns one server process at a time and the database file that outlives it. After kill(), start()
// puts a new process on the same file.
class MortalServer {
  public:
    MortalServer() {
        // Must come before start(), since the child gets a copy of the environment as it is then.
        setenv(place, m_file.path.c_str(), 1);
        start();
    }
    // The process ends before m_file is destroyed, because members go after this body.
    ~MortalServer() { kill(); }
    void kill() {
        // Makes a second call harmless. Without it, the destructor would signal a process that is
        // already gone.
        const pid_t process = std::exchange(m_process, 0);
        if (process == 0) return;
        ::kill(process, SIGKILL);
        // SIGKILL works with a delay. After this wait the process has ended, and its port and
        // files are free for the next one.
        waitpid(process, nullptr, 0);
    }
    // A method of its own, since ASSERT macros return and so can't stand in a constructor.
    void start() {
        // Otherwise the loop below would read the port of the killed server at once.
        std::filesystem::remove(m_file.path + ".port");
        std::string program = "/proc/self/exe", which = "--gtest_filter=Killed.DISABLED_Server",
                    also = "--gtest_also_run_disabled_tests", quietly = "--gtest_brief=1";
        char* const arguments[] = {program.data(), which.data(), also.data(), quietly.data(), nullptr};
        ASSERT_EQ(posix_spawn(&m_process, program.c_str(), nullptr, nullptr, arguments, environ), 0);
        // Waits up to 3000 times 10 ms, which is 30 seconds. While the file is missing, reading
        // leaves 0.
        int found = 0;
        for (int tries = 0; found == 0 && tries < 3000; ++tries) {
            std::this_thread::sleep_for(10ms);
            std::ifstream(m_file.path + ".port") >> found;
        }
        ASSERT_NE(found, 0) << "it doesn't start";
        port = found;
    }
    // Atomic because the test's thread changes it while the devices read it.
    std::atomic<int> port = 0;
    const std::string& file() const { return m_file.path; }

  private:
    const PlayersFile m_file{"killed_server"};
    pid_t m_process = 0;
};

// What a player must still be and have after all the kills.
struct Life {
    std::string loginData, id;
    int gems = 0;
};
}  // namespace

// One player starts the game twice: the second one's server waits, and goes on where the first one's ends.
TEST(Killed, AnotherServerTakesItsPlaceAndNeverJoinsIt) {
    MortalServer first;
    Caller player(first.port);
    player.logIn("one");
    player.debug("gem 7");
    const int gems = player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).gem;
    server::Options options = TestServer::options();
    options.database = first.file();
    options.port = first.port;
    server::Server next(options);
    EXPECT_FALSE(next.takePort());

    // Port 0 asks for any free one, so now only the database is contested.
    options.port = 0;
    server::Server beside(options);
    std::atomic<bool> isOver = false;
    std::jthread end([&] {
        std::this_thread::sleep_for(200ms);
        // Set before the kill. The other way round, the waiting server could start in between and
        // find it still false.
        isOver = true;
        first.kill();
    });
    ASSERT_TRUE(beside.start());
    EXPECT_TRUE(isOver) << "both had the same players";
    // Only now has kill() surely returned, so the port can be taken.
    end.join();
    EXPECT_TRUE(next.takePort());
    Caller again(beside);
    // There is no new login: the second server must know the first one's token from the database.
    again.token = player.token;
    EXPECT_EQ(again.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).gem, gems);
}

TEST(Killed, NothingIsLostOrDoubledAndNobodyIsBroken) {
    const char* const wish = std::getenv("HALFBOARD_KILLS");
    const int kills = wish ? std::atoi(wish) : 5;
    MortalServer server;
    std::atomic<bool> isOver = false;
    // Each device writes only to its own list, so no lock is needed. The lists are read after the
    // threads are joined.
    std::vector<std::vector<Life>> lives(6);
    std::vector<std::thread> devices;
    for (size_t device = 0; device < lives.size(); ++device)
        devices.emplace_back([&, device] {
            while (!isOver) {
                Caller player(server.port);
                // Device 2 uses "2 0", then "2 1" and so on, so each round makes a new player.
                Life life{std::to_string(device) + " " + std::to_string(lives[device].size())};
                player.logIn(life.loginData);
                ASSERT_TRUE(player.last<GC_User_Data_Rspd>());
                life.id = player.id;
                life.gems = player.last<GC_User_Data_Rspd>()->gem;
                // A gem is subtracted only after its purchase was answered without an error: 50 at
                // the login must be 47 at the end.
                for (int i = 0; i < 3; ++i, --life.gems) {
                    CG_Item_GemBuyCoin_Rqst purchase;
                    purchase.gem = 1;
                    ASSERT_EQ(player.ask<GC_Item_GemBuyCoin_Rspd>(purchase).errorCode, 0);
                }
                lives[device].push_back(life);
            }
        });
    for (int i = 0; i < kills; ++i) {
        // The delays are 20, 57, 94, 51 and 88 ms, so the kills hit different moments.
        std::this_thread::sleep_for(std::chrono::milliseconds(20 + i * 37 % 80));
        server.kill();
        server.start();
    }
    // Set after the last start, since each device first finishes its current life and needs a
    // running server for that.
    isOver = true;
    for (std::thread& device : devices) device.join();

    std::set<std::string> ids;
    for (const std::vector<Life>& some : lives)
        for (const Life& life : some) {
            Caller player(server.port);
            player.logIn(life.loginData);
            EXPECT_EQ(player.id, life.id);
            EXPECT_TRUE(ids.insert(life.id).second) << "two are one";
            const GC_User_Data_Rspd* data = player.last<GC_User_Data_Rspd>();
            ASSERT_TRUE(data);
            // More gems mean a lost purchase, fewer mean one that was paid twice.
            EXPECT_EQ(data->gem, life.gems);
            EXPECT_FALSE(data->nickName.empty());
        }
    EXPECT_GT(ids.size(), 5u);
    std::printf("%d kills, %zu players\n", kills, ids.size());
}

// Two at a time meet, draw some lines, and one gives up: both agree on who won, and cups change by just that.
TEST(Killed, FightsGoOnAndArePaidOnce) {
    const char* const wish = std::getenv("HALFBOARD_KILLS");
    const int kills = wish ? std::atoi(wish) : 5;
    MortalServer server;
    std::atomic<bool> isOver = false;
    std::atomic<int> fights = 0, wins = 0, lines = 0, unseen = 0;
    std::vector<std::thread> devices;
    for (int device = 0; device < 4; ++device)
        devices.emplace_back([&, device] {
            Fighter player(server.port, "fighter " + std::to_string(device));
            player.debug("cup 1000");
            int cups = player.data().cup;
            while (!isOver) {
                player.match();
                bool hasRival = false;
                for (; !isOver && !(hasRival = player.findsRival()); std::this_thread::sleep_for(10ms))
                    if (player.found.matchResult == 1) player.match();    // the search fell with the server
                if (!hasRival || player.load().errorCode != 0) continue;  // the other one has stopped
                int news = 0, drawn = 0;
                for (; !player.end && news == 0; std::this_thread::sleep_for(5ms)) {
                    news = player.poll().errorCode;
                    // Device 0 gives up at its third chance to draw, device 3 at its sixth, so
                    // rivals have different limits.
                    if (player.mayDraw() && ++drawn > 2 + device) {
                        player.ask<GC_Fight_GiveUp_Rspd>(player.about<CG_Fight_GiveUp_Rqst>());
                        break;
                    }
                    if (player.mayDraw() && player.draw(player.anyLine()).errorCode == 0) ++lines;
                    player.played();
                }
                // Otherwise the loop above would end at once in the next fight.
                player.end.reset();
                player.round = {};
                const GC_Fight_Result_Rspd result = player.result();
                const int now = player.data().cup;
                if (result.errorCode == 0) {
                    ++fights;
                    wins += result.isWin;
                    // If 1000 cups become 1030, the result must say 30. A fight paid twice would
                    // show a difference of 60.
                    EXPECT_EQ(now - cups, result.cup) << (result.isWin ? "won" : "lost");
                } else {
                    ++unseen;
                    EXPECT_EQ(now, cups) << "paid for a fight that was none";
                }
                cups = now;
            }
        });
    for (int i = 0; i < kills; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(100 + i * 37 % 300));
        server.kill();
        server.start();
    }
    // Gives the devices up to 90 seconds to see four results, before they are told to stop.
    for (int tries = 0; tries < 900 && fights < 4; ++tries) std::this_thread::sleep_for(100ms);  // on a busy machine
    isOver = true;
    for (std::thread& device : devices) device.join();
    EXPECT_GT(fights, 0);
    std::printf("%d kills, %d fights seen to their end, %d won, %d lines, %d without a fight\n", kills, fights.load(),
                wins.load(), lines.load(), unseen.load());
}
