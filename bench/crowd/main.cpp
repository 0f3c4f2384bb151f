// crowd 200 [--stored 100000] [--seconds 20]: measures the server's response times with 200 players, who each send
// about two requests a second. Halfway through, a season ends and all players get a prize. Prints the times before and
// during that.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <random>
#include <thread>

#include "common/messages/player.h"
#include "server/handlers/rewards.h"
#include "server/job.h"
#include "server/requests.h"
#include "tests/server/test_client.h"

using namespace std::chrono;
using Clock = steady_clock;

namespace {
struct PrizeBook {
    int prizes = 0;
    FIELDS(PrizeBook, prizes)
};
std::atomic<int> paid = 0;
void payPrize(server::Context& context, const std::string& playerId) {
    server::Player* player = context.findPlayer(playerId);
    if (!player) return;
    ++context.editBook<PrizeBook>(playerId).prizes;
    server::giveReward(context, *player, 3, 20);
    ++paid;
}
const server::Job<&payPrize> prizes{"prize of the crowd"};

void endSeason(server::Context& context, const std::string& name, int, bool& isHandled) {
    if (name != "season") return;
    for (const server::ListEntry& one : context.lists.bestEntries("cups", context.lists.count("cups")))
        context.schedule("prize of the crowd", context.seconds(), one.id);
    isHandled = true;
}
const server::DebugCommand season{&endSeason};

void storePlayers(const server::Options& options, int count) {
    server::ServerState serverState(options);
    server::openServerState(serverState);
    for (int i = 0; i < count;) {
        server::Context context(serverState);
        for (const int end = std::min(i + 1000, count); i < end; ++i) {
            const std::string id = context.players.createId("stored " + std::to_string(i));
            server::Player& player = context.editBook<server::Player>(id);
            player.id = id;
            player.nickName = "Player" + std::to_string(i);
            player.cup = i * 7919 % 5000;
            context.lists.set("cups", id, player.cup);
            context.lists.setName("cups", id, player.nickName);
        }
        context.save();
    }
}

struct Response {
    Clock::time_point at;
    double milliseconds;
};

std::vector<Response> sendRequests(const server::Server& server, int number, Clock::time_point end) {
    std::vector<Response> responses;
    std::mt19937 dice(static_cast<unsigned>(number));
    TestClient player(server, "crowd " + std::to_string(number));
    int beats = 0;
    while (Clock::now() < end) {
        std::this_thread::sleep_for(milliseconds(200 + dice() % 600));
        const Clock::time_point start = Clock::now();
        const int kind = static_cast<int>(dice() % 4);
        if (kind == 0)
            player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst());
        else if (kind == 1)
            player.runDebugCommand("coin 1");
        else
            beats = player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst{.heartbeat = beats}).heartbeat;
        responses.push_back({start, duration<double, std::milli>(Clock::now() - start).count()});
    }
    return responses;
}

void printTimes(const char* label, std::vector<double> times) {
    if (times.empty()) return;
    std::ranges::sort(times);
    const auto timeOfShare = [&](double part) {
        return times[static_cast<size_t>(part * static_cast<double>(times.size() - 1))];
    };
    std::printf("%-24s %6zu responses: median %.1f ms, 99th percentile %.1f ms, slowest %.1f ms\n", label, times.size(),
                timeOfShare(0.5), timeOfShare(0.99), times.back());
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
    const Clock::time_point end = Clock::now() + std::chrono::seconds(seconds);
    std::vector<std::vector<Response>> all(static_cast<size_t>(players));
    std::vector<std::thread> threads;
    for (int i = 0; i < players; ++i)
        threads.emplace_back([&, i] { all[static_cast<size_t>(i)] = sendRequests(server, i, end); });

    std::this_thread::sleep_until(end - std::chrono::seconds(seconds / 2));
    const Clock::time_point seasonEnds = Clock::now();
    TestClient(server, "a designer").runDebugCommand("season 1");
    const int expected = stored + options.residents + players + 1;
    while (paid < expected && Clock::now() < end) std::this_thread::sleep_for(milliseconds(10));
    const Clock::time_point allPaid = Clock::now();
    std::printf("paid %d of %d prizes in %.1f s\n", paid.load(), expected,
                duration<double>(allPaid - seasonEnds).count());
    for (std::thread& thread : threads) thread.join();

    std::vector<double> usual, duringPrizes;
    for (const std::vector<Response>& one : all)
        for (const Response& response : one)
            (response.at >= seasonEnds && response.at < allPaid ? duringPrizes : usual)
                .push_back(response.milliseconds);
    printTimes("without prizes", std::move(usual));
    printTimes("while prizes are paid", std::move(duringPrizes));
    return paid == expected ? 0 : 1;
}
