#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/base/json.h"

namespace engine {

// The phone maker's services: login, payment, adverts, store prices. On the desktop this stand-in plays their part with
// plain dialogs that are marked as tests. Calls give nothing back; answers come on a later frame as messages to the
// scene object "SDKManager". Arguments hold passwords and tokens, so only names are ever logged.
class NativeSdk {
  public:
    static void call(std::string_view name, std::vector<Json> arguments = {});
    // Sends the start message; the entry object's scene must stand.
    static void start();

    // The dialogs for practice runs: what the player would choose.
    struct Choices {
        bool payTest = true;         // confirms the test payment
        bool watchAdvert = true;     // to its end
        bool advertLoaded = true;
        bool loginFails = false;
        bool hasStoredLogin = false;
        bool logoutFails = false;
        std::string verification = "2";
    };
    static Choices& choices();
    // Names of all calls, newest last.
    static const std::vector<std::string>& calls();
    static void reset();
};

}  // namespace engine
