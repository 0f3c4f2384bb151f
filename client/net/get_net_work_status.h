#pragma once

#include <optional>
#include <string>

#include "client/core/singleton.h"
#include "engine/toolkit/text_field.h"

// How the device is connected, for scripts.
class GetNetWorkStatus : public Singleton<GetNetWorkStatus> {
  public:
    static constexpr int INTERNET_CONNECTION_MODEM = 1, INTERNET_CONNECTION_LAN = 2;
    engine::Ref<ui::TextField> text;  // shows the verdict of btnJudge_Click

    // The kinds of connection that are up, added; none without any.
    static std::optional<int> InternetGetConnectedState();
    // One ping to the game's own server or to the host that everybody knows; what scripts could ask for by another name
    // would tell its owner whatever stands in that name. The game stands still until it is answered, for three seconds
    // at most.
    static bool PingNetAddress(const std::string& host);
    // 1 without a connection, 2 and 3 by modem and by network when the host answers, 4 and 5 when it doesn't.
    static int GetNetConnectedState(const std::string& host);
    // Asks for a well-known host and writes how it went.
    void btnJudge_Click();
};
