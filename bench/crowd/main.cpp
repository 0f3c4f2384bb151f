// crowd 200 [--stored 100000] [--seconds 20]: measures the server's response times with 200 players, who each send
// about two requests a second.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <random>
#include <thread>

#include "common/messages/player.h"
#include "server/requests.h"
#include "tests/server/test_client.h"

using namespace std::chrono;
using Clock = steady_clock;

namespace {
// Fills the database through a server state of its own, which is gone when this function returns,
// before the measured server opens the same file. Players are saved in blocks of up to 1000, each
// with a new context: 2500 players take three blocks, of 1000, 1000 and 500.
void storePlayers(const server::Options& options, int count) {
    server::ServerState serverState(options);
    server::openServerState(serverState);
    for (int i = 0; i < count;) {
        server::Context context(serverState);
        // The inner loop advances the outer loop's i, which is why the outer one has no step of
        // its own.
        for (const int end = std::min(i + 1000, count); i < end; ++i) {
            const std::string id = context.players.createId("stored " + std::to_string(i));
            server::Player& player = context.editBook<server::Player>(id);
            player.id = id;
            player.nickName = "Player" + std::to_string(i);
            // Spreads the cups over 0 to 4999 without sorting them by number: player 1 gets 2919,
            // player 2 gets 838. As 7919 and 5000 have no common factor, 5000 players in a row all
            // get different values.
            player.cup = i * 7919 % 5000;
            context.lists.set("cups", id, player.cup);
            context.lists.setName("cups", id, player.nickName);
        }
        context.save();
    }
}

// Returns how many milliseconds each response took.
std::vector<double> sendRequests(const server::Server& server, int number, Clock::time_point end) {
    std::vector<double> responses;
    // Each player has dice of their own, seeded with their number, so the threads share no
    // generator and each player repeats the same choices in every run.
    std::mt19937 dice(static_cast<unsigned>(number));
    TestClient player(server, "crowd " + std::to_string(number));
    // The number from the last heartbeat response, which the next heartbeat request sends back.
    int beats = 0;
    while (Clock::now() < end) {
        // Waits 200 to 799 ms, on average about half a second, which gives the two requests a
        // second. The time is taken after the pause, so it covers the request alone.
        std::this_thread::sleep_for(milliseconds(200 + dice() % 600));
        const Clock::time_point start = Clock::now();
        // A quarter of the requests ask for the user data, a quarter run a debug command, and half
        // are heartbeats.
        const int kind = static_cast<int>(dice() % 4);
        if (kind == 0)
            player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst());
        else if (kind == 1)
            player.runDebugCommand("coin 1");
        else
            beats = player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst{.heartbeat = beats}).heartbeat;
        responses.push_back(duration<double, std::milli>(Clock::now() - start).count());
    }
    return responses;
}
}  // namespace

int main(int count, char** arguments) {
    int players = 200, stored = 0, seconds = 20;
    for (int i = 1; i < count; ++i) {
        if (std::strcmp(arguments[i], "--stored") == 0 && i + 1 < count)
            stored = std::atoi(arguments[++i]);
        else if (std::strcmp(arguments[i], "--seconds") == 0 && i + 1 < count)
            seconds = std::atoi(arguments[++i]);
        else
            players = std::atoi(arguments[i]);
    }
    server::Options options = TestServer::options();
    // Declared before the server and therefore destroyed after it, so the file exists as long as
    // the server uses it.
    const TemporaryDatabase file("crowd");
    options.database = file.path;
    Clock::time_point from = Clock::now();
    storePlayers(options, stored);
    std::printf("stored %d players in %.1f s\n", stored, duration<double>(Clock::now() - from).count());

    options.residents = 300;  // these are created while the first players play
    server::Server server(options);
    from = Clock::now();
    if (!server.start()) return 1;
    std::printf("server started in %.2f s\n", duration<double>(Clock::now() - from).count());
    // All players stop at the same moment. A request that was started before it is still completed
    // and counted, so the run can last slightly longer.
    const Clock::time_point end = Clock::now() + std::chrono::seconds(seconds);
    // Has its full size before the threads start, and each thread assigns only the element with
    // its own number, so no lock is needed.
    std::vector<std::vector<double>> all(static_cast<size_t>(players));
    std::vector<std::thread> threads;
    for (int i = 0; i < players; ++i)
        threads.emplace_back([&, i] { all[static_cast<size_t>(i)] = sendRequests(server, i, end); });

    for (std::thread& thread : threads) thread.join();

    std::vector<double> times;
    for (const std::vector<double>& one : all) times.insert(times.end(), one.begin(), one.end());
    // Without responses there is no median and no last element to read. Otherwise the positions
    // below are valid: 1000 responses give the positions 500 and 990.
    if (times.empty()) return 1;
    std::ranges::sort(times);
    std::printf("%zu responses: median %.1f ms, 99th percentile %.1f ms, slowest %.1f ms\n", times.size(),
                times[times.size() / 2], times[times.size() * 99 / 100], times.back());
}
