/*
 * Runs other players' games in forked processes and keeps their clocks close to the host's. The
 * constructor maps shared memory before any fork, so that all processes see the same times and
 * flags. A forked guest waits there until open() has stored the gate and, if he follows another
 * guest, until that one has gone. From then on host and guests publish their time at each frame
 * and wait for whoever is behind.
 */
#include "tests/play/guests.h"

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

static constexpr int seats = 4, lead = 40;  // milliseconds: a good frame

struct Guests::Shared {
    struct Seat {
        std::atomic<int64_t> time = 0;
        std::atomic<bool> hasLeft = false;
    };
    std::atomic<int64_t> time = 0;  // of the host
    std::atomic<bool> isOpen = false;
    char gate[200] = {};
    Seat seat[seats];
};

template <class Condition>
static void waitUntil(Condition condition) {
    while (!condition()) usleep(50);
}

Guests::Guests() {
    void* memory = mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED) throw std::bad_alloc();
    m_shared = new (memory) Shared;
}

Guests::~Guests() {
    for (const pid_t process : m_processes)
        if (process > 0) kill(process, SIGKILL), waitpid(process, nullptr, 0);
    munmap(m_shared, sizeof(Shared));
}

int Guests::invite(Guest guest) {
    const int number = static_cast<int>(m_processes.size());
    m_after.push_back(guest.after);
    // The child inherits what is still buffered, and it would be printed twice.
    std::fflush(nullptr);
    const pid_t process = fork();
    // Never returns in the child, which ends with _exit. So only the parent goes on, and no guest
    // runs the destructor that kills the others.
    if (process == 0) sit(number, guest);
    m_processes.push_back(process);
    return number;
}

void Guests::sit(int guest, const Guest& who) {
    Shared::Seat& seat = m_shared->seat[guest];
    waitUntil([&] { return m_shared->isOpen && (who.after < 0 || m_shared->seat[who.after].hasLeft); });
    auto* game = new Practice(
        {.folder = who.folder, .gate = m_shared->gate, .everyFrame = [this, guest] { guestFrame(guest); }});
    Clock::setUtcMilliseconds(m_shared->time);
    const bool good = who.play(*game);
    if (!good) std::printf("a guest's screen at the end: %s\n", game->picture("failed-guest").c_str());
    std::fflush(nullptr);
    seat.hasLeft = true;
    _exit(good ? 0 : 1);
}

Practice::Options Guests::host(Practice::Options options) {
    options.everyFrame = [this] { hostFrame(); };
    return options;
}

void Guests::open(Practice& game) {
    std::strncpy(m_shared->gate, game.server().gateUrl().c_str(), sizeof m_shared->gate - 1);
    m_shared->time = Clock::utcMilliseconds();
    // Must come last: it lets the guests read the gate and the time.
    m_shared->isOpen = true;
}

void Guests::hostFrame() {
    m_shared->time = Clock::utcMilliseconds();
    for (int guest = 0; guest < static_cast<int>(m_processes.size()); ++guest) {
        const int before = m_after[static_cast<size_t>(guest)];
        // This guest hasn't started and publishes no time, so waiting for him would never end.
        if (before >= 0 && !hasLeft(before)) continue;
        const Shared::Seat& seat = m_shared->seat[guest];
        // With the host at 1000, a guest must have passed 960.
        waitUntil([&] { return seat.time + lead > m_shared->time || hasLeft(guest); });
    }
}

void Guests::guestFrame(int guest) {
    m_shared->seat[guest].time = Clock::utcMilliseconds();
    waitUntil([&] { return m_shared->time + lead > m_shared->seat[guest].time; });
}

bool Guests::hasLeft(int guest) const {
    // One that crashed says nothing.
    siginfo_t ended{};
    // WNOWAIT leaves the ended process for wentWell to collect; si_pid stays 0 while it runs.
    const pid_t process = m_processes[static_cast<size_t>(guest)];
    return m_shared->seat[guest].hasLeft || process <= 0 ||
           (waitid(P_PID, static_cast<id_t>(process), &ended, WEXITED | WNOHANG | WNOWAIT) == 0 && ended.si_pid != 0);
}

bool Guests::wentWell(int guest) {
    int status = 0;
    // The 0 keeps the destructor from killing a process that has already been collected. It also
    // makes a second call return false.
    const pid_t process = std::exchange(m_processes[static_cast<size_t>(guest)], 0);
    return process > 0 && waitpid(process, &status, 0) == process && status == 0;
}
