#pragma once

#include <unistd.h>

// Where the game finds its server on this machine. Each account of the machine has players of its own, so also a server
// and a port.
inline int ownPort() {
    constexpr unsigned first = 8620, count = 20'000;
    return static_cast<int>(first + getuid() % count);
}
