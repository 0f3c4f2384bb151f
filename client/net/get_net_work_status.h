#pragma once

#include <string>

// How the device is connected, for scripts.
struct GetNetWorkStatus {
    // One ping; the game stands still until it is answered, for three seconds at most.
    static bool PingNetAddress(const std::string& host);
    // 1 without a connection, 2 and 3 by modem and by network when the host answers, 4 and 5 when it doesn't. Only
    // Windows tells how it is connected: on other systems this throws std::runtime_error.
    static int GetNetConnectedState(const std::string& host);
};
