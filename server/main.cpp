/*
 * Starts the game server from the command line and keeps it running until SIGINT or SIGTERM.
 * Options overwrite the defaults, then the tables are checked, the port is reserved and the server
 * starts, each step only after the one before has succeeded. The exit code is 2 for wrong
 * arguments, 1 if the check or the start fails, and 0 after a signal.
 */
#include <charconv>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <string>

#include "engine/files/files.h"
#include "engine/sdk/store_ledger.h"
#include "server/server.h"
#include "server/tables.h"

// The whole text must be a number from 0 to 65535, so "80x" and "70000" both fail. `port` may have
// changed even if this returns false.
static bool parsePort(const char* text, int& port) {
    const char* end = text + std::strlen(text);
    const auto [rest, fault] = std::from_chars(text, end, port);
    return fault == std::errc() && rest == end && port >= 0 && port <= 65535;
}

// halfboard-server [--port N] [--database FILE] [--content FOLDER] [--data FOLDER] [--ledger FILE]
// [--resources FOLDER|URL] [--debug] [--test-logins]
int main(int count, char** arguments) {
    server::Options options;
    options.residents = 300;
    options.database = engine::Files::persistentFolder() + "/server.db";
    options.ledger = engine::StoreLedger().file();
    for (int i = 1; i < count; ++i) {
        const std::string name = arguments[i];
        // Null for the last argument, so an option that lacks its value ends in the usage message.
        const char* value = i + 1 < count ? arguments[i + 1] : nullptr;
        if (name == "--debug") {
            options.debug = true;
        } else if (name == "--test-logins") {
            options.testLogins = true;
        } else if (name == "--port" && value && parsePort(value, options.port)) {
            ++i;
        } else if (name == "--database" && value) {
            options.database = arguments[++i];
        } else if (name == "--content" && value) {
            options.content = arguments[++i];
        } else if (name == "--data" && value) {
            options.data = arguments[++i];
        } else if (name == "--ledger" && value) {
            options.ledger = arguments[++i];
        } else if (name == "--resources" && value) {
            options.resources = arguments[++i];
        } else {
            std::fprintf(stderr,
                         "usage: halfboard-server [--port N] [--database FILE] [--content FOLDER] [--data FOLDER] "
                         "[--ledger FILE] [--resources FOLDER|URL] [--debug] [--test-logins]\n");
            return 2;
        }
    }
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGINT);
    sigaddset(&signals, SIGTERM);
    // Blocked signals stay pending until `sigtimedwait` or `sigwait` takes them, instead of ending
    // the process. New threads inherit this mask, so it must be set before any are started.
    sigprocmask(SIG_BLOCK, &signals, nullptr);

    if (!server::Tables({options.content + "/tables", options.content + "/texts", options.data}).checkAll()) return 1;
    server::Server server(options);
    // If the game was started twice, this server takes over when the first game ends.
    for (bool isAnnounced = false; !server.reservePort(); isAnnounced = true) {
        if (!isAnnounced) std::fprintf(stderr, "Port %d is in use. Waiting until it is free.\n", options.port);
        constexpr timespec retryInterval{0, 200'000'000};
        // Doubles as the pause between two attempts: without a signal, it returns -1 after 0.2
        // seconds.
        if (sigtimedwait(&signals, nullptr, &retryInterval) > 0) return 0;
    }
    if (!server.start()) return 1;
    std::printf("The game server listens at %s\n", server.gateUrl().c_str());
    // Output to a pipe or file is buffered, so the line might otherwise not arrive while the
    // server runs.
    std::fflush(stdout);
    int signal = 0;
    sigwait(&signals, &signal);
    return 0;
}
