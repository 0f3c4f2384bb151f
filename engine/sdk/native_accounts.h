#pragma once

#include <string>
#include <string_view>

namespace engine {

// The accounts that the stand-in's login service knows: names with a password, and phone numbers. Each has a login of
// its own, which always leads to the same game. They are kept on this device, readable for its owner only.
class NativeAccounts {
  public:
    struct Answer {
        std::string login;     // empty: refused
        const char* why = "";  // then
    };
    static Answer signUp(const std::string& name, const std::string& password);
    static Answer byName(const std::string& name, const std::string& password);
    // Whoever has the number has proven it; a number that is new here gets its account now.
    static Answer byPhone(const std::string& number);

    // 32 lower-case digits that nobody can guess.
    static std::string randomId();
};

}  // namespace engine
