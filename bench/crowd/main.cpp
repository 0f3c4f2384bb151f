// Many players at once: bench/crowd 200 [--stored 100000] [--seconds 20]. Each asks for something about twice a second.
// In the middle a season ends, and everybody who is stored gets a prize. Tells how long answers took, before and then.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <random>
#include <thread>

#include "common/messages/player.h"
#include "server/answer.h"
#include "server/handlers/rewards.h"
#include "server/job.h"
#include "tests/server/caller.h"

using namespace std::chrono;
using Clock = steady_clock;

namespace {
struct PrizeBook {
    int prizes = 0;
    FIELDS(PrizeBook, prizes)
};
std::atomic<int> paid = 0;
void payPrize(server::Context& context, const std::string& playerId) {
    server::Player* player = context.find(playerId);
    if (!player) return;
    ++context.book<PrizeBook>(playerId).prizes;
    server::reward(context, *player, 3, 20);
    ++paid;
}
const server::Job<&payPrize> prizes{"prize of the crowd"};

void endSeason(server::Context& context, const std::string& name, int, bool& known) {
    if (name != "season") return;
    context.scheduleForAll("prize of the crowd", context.seconds(), "cups");
    known = true;
}
const server::DebugCommand season{&endSeason};

void store(const server::Options& options, int count) {
    server::World world(options);
    server::openWorld(world);
    for (int i = 0; i < count;) {
        server::Context context(world);
        for (const int end = std::min(i + 1000, count); i < end; ++i) {
            const std::string id = context.players.create("stored " + std::to_string(i));
            server::Player& player = context.book<server::Player>(id);
            player.id = id;
            player.nickName = "Player" + std::to_string(i);
            player.cup = i * 7919 % 5000;
            context.lists.set("cups", id, player.cup);
            context.lists.name("cups", id, player.nickName);
        }
        context.save();
    }
}

struct Answer {
    Clock::time_point at;
    double milliseconds;
};

std::vector<Answer> play(const server::Server& server, int number, Clock::time_point end) {
    std::vector<Answer> answers;
    std::mt19937 dice(static_cast<unsigned>(number));
    Caller player(server, "crowd " + std::to_string(number));
    int beats = 0;
    while (Clock::now() < end) {
        std::this_thread::sleep_for(milliseconds(200 + dice() % 600));
        const Clock::time_point start = Clock::now();
        const int kind = static_cast<int>(dice() % 4);
        if (kind == 0)
            player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst());
        else if (kind == 1)
            player.debug("coin 1");
        else
            beats = player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst{.heartbeat = beats}).heartbeat;
        answers.push_back({start, duration<double, std::milli>(Clock::now() - start).count()});
    }
    return answers;
}

void tell(const char* when, std::vector<double> times) {
    if (times.empty()) return;
    std::ranges::sort(times);
    const auto share = [&](double part) {
        return times[static_cast<size_t>(part * static_cast<double>(times.size() - 1))];
    };
    std::printf("%-24s %6zu answers, half within %.1f ms, 99 of 100 within %.1f ms, the slowest %.1f ms\n", when,
                times.size(), share(0.5), share(0.99), times.back());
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
    const PlayersFile file("crowd");
    options.database = file.path;
    Clock::time_point from = Clock::now();
    store(options, stored);
    std::printf("%d players stored in %.1f s\n", stored, duration<double>(Clock::now() - from).count());

    options.residents = 300;  // who move in while the first ones play
    server::Server server(options);
    from = Clock::now();
    if (!server.start()) return 1;
    std::printf("started in %.2f s\n", duration<double>(Clock::now() - from).count());
    const Clock::time_point end = Clock::now() + std::chrono::seconds(seconds);
    std::vector<std::vector<Answer>> all(static_cast<size_t>(players));
    std::vector<std::thread> threads;
    for (int i = 0; i < players; ++i)
        threads.emplace_back([&, i] { all[static_cast<size_t>(i)] = play(server, i, end); });

    std::this_thread::sleep_until(end - std::chrono::seconds(seconds / 2));
    const Clock::time_point seasonEnds = Clock::now();
    Caller(server, "a designer").debug("season 1");
    const int awaited = stored + options.residents + players + 1;
    while (paid < awaited && Clock::now() < end) std::this_thread::sleep_for(milliseconds(10));
    const Clock::time_point allPaid = Clock::now();
    std::printf("%d of %d prizes in %.1f s\n", paid.load(), awaited, duration<double>(allPaid - seasonEnds).count());
    for (std::thread& thread : threads) thread.join();

    std::vector<double> usual, meanwhile;
    for (const std::vector<Answer>& one : all)
        for (const Answer& answer : one)
            (answer.at >= seasonEnds && answer.at < allPaid ? meanwhile : usual).push_back(answer.milliseconds);
    tell("usually", std::move(usual));
    tell("while prizes are paid", std::move(meanwhile));
    return paid == awaited ? 0 : 1;
}
