#pragma once

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/json.h"

namespace engine {

// Simulates a phone's services on the desktop: login, payment, adverts, store prices and notifications. call() returns
// nothing. The reply comes in a later frame, as a message to the scene object "SDKManager". Only the names of calls are
// logged, because the arguments contain passwords and tokens.
class SimulatedSdk {
  public:
    static void call(std::string_view name, std::vector<Json> arguments = {});
    // Sends the message that the services are ready. The scene object must exist by the next frame.
    static void start();

    enum class Login { Guest, NewGuest, ChatAccount };
    enum class Payment {
        Done,
        Canceled,      // the player declines
        Unanswered,    // the store neither charges nor replies
        Unreported,    // the store charges, but doesn't tell the game
        ReportedTwice  // the store charges once, but reports the payment twice
    };
    // What the player would choose. Used where no dialog can ask them: off screen and in tests.
    struct Choices {
        Login login = Login::Guest;
        bool asksForLogin = false;  // in a window, a dialog asks which login to use
        Payment payment = Payment::Done;
        bool watchesAdvert = true;  // false: the player closes it early
        bool isAdvertLoaded = true;
        bool loginFails = false;
        bool logoutFails = false;
        std::string verificationStatus = "2";
        std::string phoneCode = "1234";  // the code that is sent to a phone number
    };
    static Choices& choices();
    // Sets the function that returns the language of texts for the player: "CN" for simplified Chinese, "TW" for
    // traditional Chinese, or anything else for English.
    static void setLanguage(std::function<std::string()> language);
    // Sets the function that returns a product's price in cents, or 0 if the product isn't for sale.
    static void setPrices(std::function<int(const std::string& product)> prices);
    // Names of all calls since the start, oldest first.
    static const std::vector<std::string>& calls();
    // Returns the notifications that the phone will show, by type, with the delay in seconds. Each replaces the last
    // one of its type.
    static const std::map<int, int>& notifications();
    // Restores the state after a new start of the app. Files in the persistent folder stay.
    static void reset();
};

}  // namespace engine
