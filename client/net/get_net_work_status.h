#pragma once

#include <optional>
#include <string>

#include "client/core/singleton.h"
#include "engine/toolkit/text_field.h"

// Tests the device's internet connection, for scripts.
class GetNetWorkStatus : public Singleton<GetNetWorkStatus> {
  public:
    static constexpr int INTERNET_CONNECTION_MODEM = 1, INTERNET_CONNECTION_LAN = 2;
    engine::Ref<ui::TextField> text;  // shows the result of btnJudge_Click()

    // Returns the sum of all kinds of connection that are up, or nullopt if there are none.
    static std::optional<int> InternetGetConnectedState();
    // Returns whether a host answers a ping. Blocks the game for up to three seconds. Only the game server and one
    // well-known host are allowed: a script could otherwise hide data in a host's name, and send it to the owner of
    // that name.
    static bool PingNetAddress(const std::string& host);
    // Returns 1 without a connection. Returns 2 (modem) or 3 (network) if the host answers, and 4 or 5 if it doesn't.
    static int GetNetConnectedState(const std::string& host);
    // Pings a well-known host, and shows the result in `text`.
    void btnJudge_Click();
};
