#include <cstdio>
#include <filesystem>
#include <string>

#include "tests/play/practice.h"

// opening <folder>: plays from the icon to the main frame by itself, off screen, and leaves a picture of each stop.
int main(int count, char** arguments) {
    const std::filesystem::path folder = count > 1 ? arguments[1] : "pictures";
    std::filesystem::create_directories(folder);
    Practice game;
    game.picturesFolder = std::filesystem::absolute(folder).string();
    const auto stop = [&](const char* name, const char* text) {
        game.run(0.6);
        std::printf("%s\n  %s\n", text, game.picture(name).c_str());
        std::fflush(stdout);
    };
    if (!game.waitFor([&] { return game.shows("LoadingView/bar"); })) return 1;
    stop("1-loading", "The game loads.");
    if (!game.waitFor([&] { return game.shows("NoticeView"); })) return 1;
    stop("2-notice", "News from the town.");
    if (!game.tap("NoticeView/cover")) return 1;
    if (!game.waitFor([&] { return game.shows("LoginView/guestBtn"); })) return 1;
    stop("3-login", "The player chooses how to come in.");
    if (!game.enterGame()) {
        stop("stuck", "The game didn't reach the main frame. This is where it stands:");
        return 1;
    }
    stop("4-main", "The main frame.");
    if (!game.openSettings()) return 1;
    stop("5-settings", "The settings.");
    return 0;
}
