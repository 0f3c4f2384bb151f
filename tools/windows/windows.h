#pragma once

#include <functional>
#include <string>
#include <vector>

#include "tests/play/practice.h"

// The windows of one feature, as `windows` and `evening` open them above the main frame. Each feature has a file here:
//
//     static const Windows mail({"mail 3"}, {{"mail", show("MailView")}, {"letter", tap({"MailView/mailsList/0"})}});
//
// First comes what the player needs for them, as debug commands of the server.
class Windows {
  public:
    struct Window {
        std::string name;
        std::function<void(Practice&)> open;
        double settles = 1.5;  // seconds
    };
    Windows(std::vector<std::string> gifts, std::vector<Window> windows);

    std::vector<std::string> gifts;
    std::vector<Window> windows;
    // Gives the player what all features need, looks at the news that it brings, and tells how each window is opened.
    static std::vector<Window> prepare(Practice& game);
    // All that lie above the lobby, or above the login.
    static void closeAll(Practice& game);

  private:
    static std::vector<const Windows*>& all();
};

// A hero and a chest for them to show.
constexpr int pip = 20002, goldenChest = 10221;

// Ways to open one.
std::function<void(Practice&)> show(const char* window);
std::function<void(Practice&)> tap(std::vector<const char*> places);
inline void nothing(Practice&) {}
