#pragma once

#include <string>
#include <string_view>

namespace engine {

// The accounts of the simulated login service: names with a password, and phone numbers. They are stored on this
// device. Each account has a login, a secret id by which the game server knows the player.
class SimulatedAccounts {
  public:
    struct Result {
        std::string login;         // empty if the service refuses
        const char* refusal = "";  // reason of the refusal, for the player
    };
    static Result signUp(const std::string& name, const std::string& password);
    static Result logInByName(const std::string& name, const std::string& password);
    // Creates the account if there is none. The caller has already checked the code that was sent to the phone.
    static Result logInByPhone(const std::string& number);

    // 32 random hexadecimal digits
    static std::string randomId();
};

}  // namespace engine
