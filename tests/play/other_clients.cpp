/*
 * Runs further players as forked processes and keeps their clocks close to that of the test's own
 * game, the host. All of them share one block of anonymous memory with the clocks, the flags and
 * the server's address. Players are added first, each waiting in its process; start() then
 * publishes the address and the time and releases them. From then on, both sides publish their
 * time at each frame and wait while they are too far ahead. A player that waits for another one
 * joins when that one has ended.
 */
#include "tests/play/other_clients.h"

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <new>
#include <utility>

#include "engine/base/clock.h"

using engine::Clock;

static constexpr int
    maxPlayers = 4,
    maxLead = 40;  // maxLead: how many milliseconds a game may be ahead of the others, a little more than a frame

struct OtherClients::Shared {
    struct PlayerState {
        std::atomic<int64_t> time = 0;
        std::atomic<bool> hasEnded = false;
    };
    std::atomic<int64_t> time = 0;  // of the test's own game
    std::atomic<bool> hasStarted = false;
    char gateUrl[200] = {};
    PlayerState players[maxPlayers];
};

template <class Condition>
static void waitUntil(Condition condition) {
    while (!condition()) usleep(50);
}

OtherClients::OtherClients() {
    // MAP_SHARED lets the processes forked later see each other's writes; with private memory each
    // would wait on its own copy.
    void* memory = mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) throw std::bad_alloc();
    m_shared = new (memory) Shared;
}

OtherClients::~OtherClients() {
    for (const pid_t process : m_processes)
        if (process > 0) kill(process, SIGKILL), waitpid(process, nullptr, 0);
    munmap(m_shared, sizeof(Shared));
}

int OtherClients::add(Player player) {
    const int number = static_cast<int>(m_processes.size());
    m_startAfter.push_back(player.startAfter);
    // Text still buffered would be copied by the fork and printed twice.
    std::fflush(nullptr);
    const pid_t process = fork();
    // Never returns in the new process, which leaves through _exit.
    if (process == 0) runPlayer(number, player);
    m_processes.push_back(process);
    return number;
}

void OtherClients::runPlayer(int index, const Player& player) {
    Shared::PlayerState& state = m_shared->players[index];
    waitUntil([&] {
        return m_shared->hasStarted && (player.startAfter < 0 || m_shared->players[player.startAfter].hasEnded);
    });
    auto* game = new TestGame(
        {.folder = player.folder, .gateUrl = m_shared->gateUrl, .onFrame = [this, index] { waitForHost(index); }});
    // Takes over the host's current time, which matters for a player who starts late.
    Clock::setUtcMilliseconds(m_shared->time);
    const bool good = player.play(*game);
    if (!good) std::printf("another player's screen at the end: %s\n", game->saveScreenshot("failed-player").c_str());
    // _exit flushes no buffers, and it also skips the destructors of the test's objects that the
    // fork copied.
    std::fflush(nullptr);
    state.hasEnded = true;
    _exit(good ? 0 : 1);
}

TestGame::Options OtherClients::hostOptions(TestGame::Options options) {
    options.onFrame = [this] { waitForPlayers(); };
    return options;
}

void OtherClients::start(TestGame& game) {
    // One byte less than the buffer, so the terminating zero stays even if the address is cut.
    std::strncpy(m_shared->gateUrl, game.server().gateUrl().c_str(), sizeof m_shared->gateUrl - 1);
    m_shared->time = Clock::utcMilliseconds();
    // Set last, as the players read the address and the time as soon as they see it.
    m_shared->hasStarted = true;
}

void OtherClients::waitForPlayers() {
    m_shared->time = Clock::utcMilliseconds();
    for (int index = 0; index < static_cast<int>(m_processes.size()); ++index) {
        const int previous = m_startAfter[static_cast<size_t>(index)];
        // This player hasn't begun, and its time is still 0. Waiting for it would stop the host,
        // and with it the player it waits for.
        if (previous >= 0 && !hasEnded(previous)) continue;
        const Shared::PlayerState& state = m_shared->players[index];
        // With the host at 1000 ms, a player at 950 holds it up until it reaches 961. A player who
        // has ended is no longer waited for.
        waitUntil([&] { return state.time + maxLead > m_shared->time || hasEnded(index); });
    }
}

void OtherClients::waitForHost(int index) {
    m_shared->players[index].time = Clock::utcMilliseconds();
    waitUntil([&] { return m_shared->time + maxLead > m_shared->players[index].time; });
}

bool OtherClients::hasEnded(int index) const {
    // Check the process, too: a game that crashed hasn't set its flag.
    siginfo_t ended{};
    const pid_t process = m_processes[static_cast<size_t>(index)];
    // WNOWAIT leaves the ended process to be collected by hasSucceeded. If it still runs, waitid
    // also returns 0, but si_pid stays 0.
    return m_shared->players[index].hasEnded || process <= 0 ||
           (waitid(P_PID, static_cast<id_t>(process), &ended, WEXITED | WNOHANG | WNOWAIT) == 0 && ended.si_pid != 0);
}

bool OtherClients::hasSucceeded(int index) {
    int status = 0;
    // The 0 marks the process as collected: the destructor won't kill that number, and a second
    // call returns false.
    const pid_t process = std::exchange(m_processes[static_cast<size_t>(index)], 0);
    return process > 0 && waitpid(process, &status, 0) == process && status == 0;
}
