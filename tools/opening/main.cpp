#include <cstdio>
#include <filesystem>
#include <string>
#include <vector>

#include "client/battle/board/game_play_controller.h"
#include "tests/play/newcomer.h"
#include "tools/opening/sheet.h"

// opening <folder> [language] [size] [packaged]: a new player does what he is shown, off screen, from the icon into his
// first real fight. Leaves a picture of each step and all of them in sheet.jpg.
int main(int count, char** arguments) {
    const std::filesystem::path folder = count > 1 ? arguments[1] : "pictures";
    std::filesystem::create_directories(folder);
    int width = 360, height = 640;
    if (count > 3 && std::sscanf(arguments[3], "%dx%d", &width, &height) != 2) return 2;
    Practice game({.language = count > 2 ? arguments[2] : "English",
                   .width = width,
                   .height = height,
                   .opening = true,
                   .packaged = count > 4 ? std::filesystem::absolute(arguments[4]).string() : ""});
    game.picturesFolder = std::filesystem::absolute(folder).string();
    std::vector<std::string> pictures;
    std::string last;
    const auto keep = [&](const std::string& step) {
        // One card out of a chest is like the next.
        if (step == last && step == "OpenBoxView/mask") return;
        last = step;
        const std::string number = std::to_string(pictures.size() + 1);
        pictures.push_back(game.picture((number.size() < 2 ? "0" : "") + number));
        std::printf("%s  %s\n", pictures.back().c_str(), step.c_str());
        std::fflush(stdout);
    };
    Newcomer player(game);
    player.onStep = keep;
    const bool arrived = player.playUntil([&] { return game.shows("MatchingBattleView"); }) &&
                         player.playUntil([] { return GamePlayController::isInBattle; });
    game.run(3);
    keep(arrived ? "the first real fight" : player.stuck);
    constexpr int columns = 6;
    return arrived && writeSheet(pictures, columns, (folder / "sheet.jpg").string()) ? 0 : 1;
}
