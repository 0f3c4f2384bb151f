#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/json.h"

namespace engine {

// The phone maker's services: login, payment, adverts, store prices. On the desktop this stand-in plays their part.
// Calls give nothing back; answers come on a later frame as messages to the scene object "SDKManager". Arguments hold
// passwords and tokens, so only names are ever logged.
class NativeSdk {
  public:
    static void call(std::string_view name, std::vector<Json> arguments = {});
    // Sends the start message; the scene object must stand.
    static void start();

    enum class Login { Guest, NewGuest, Account };
    // What happens at the store's counter: the player says no; or the store never answers, and has taken his money or
    // hasn't; or it reports a payment twice.
    enum class Payment { Done, Refused, Hanging, Unheard, Doubled };
    // What the player would choose where nobody can be asked: off screen.
    struct Choices {
        Login login = Login::Guest;
        bool asksWhoPlays = false;  // a guest chooses among all three, where he can be asked
        Payment payment = Payment::Done;
        bool watchAdvert = true;  // to its end
        bool advertLoaded = true;
        bool loginFails = false;
        bool logoutFails = false;
        std::string verification = "2";
        std::string phoneCode = "1234";  // that a text message brings
    };
    static Choices& choices();
    // In hundredths, as whoever sells has told the store; 0 for what it doesn't sell.
    static void setPrices(std::function<int(const std::string& product)> prices);
    // Names of all calls, newest last.
    static const std::vector<std::string>& calls();
    // As after a new start of the app. What is stored in the persistent folder stays.
    static void reset();
};

}  // namespace engine
