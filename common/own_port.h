#pragma once

#include <unistd.h>

// Returns the port of the local game server. Each user account of this machine has its own server, so that it has its
// own players.
inline int ownPort() {
    constexpr unsigned first = 8620, count = 20'000;
    return static_cast<int>(first + getuid() % count);
}
