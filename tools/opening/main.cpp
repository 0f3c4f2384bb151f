#include <cstdio>
#include <filesystem>
#include <string>
#include <vector>

#include "client/battle/board/game_play_controller.h"
#include "tests/play/tutorial_bot.h"
#include "tools/opening/sheet.h"

// opening <folder> [language] [size] [packaged folder]: plays the tutorial off screen, from the first start into the
// first real fight. Saves a screenshot of each step, and all of them in sheet.jpg.
int main(int count, char** arguments) {
    const std::filesystem::path folder = count > 1 ? arguments[1] : "pictures";
    std::filesystem::create_directories(folder);
    int width = 360, height = 640;
    if (count > 3 && std::sscanf(arguments[3], "%dx%d", &width, &height) != 2) return 2;
    TestGame game({.language = count > 2 ? arguments[2] : "English",
                   .width = width,
                   .height = height,
                   .isNewPlayer = true,
                   .publishedFolder = count > 4 ? std::filesystem::absolute(arguments[4]).string() : ""});
    game.screenshotsFolder = std::filesystem::absolute(folder).string();
    std::vector<std::string> pictures;
    std::string lastStep;
    const auto saveStep = [&](const std::string& step) {
        // A chest shows its cards one by one: keep only the first screenshot.
        if (step == lastStep && step == "OpenBoxView/mask") return;
        lastStep = step;
        const std::string number = std::to_string(pictures.size() + 1);
        pictures.push_back(game.saveScreenshot((number.size() < 2 ? "0" : "") + number));
        std::printf("%s  %s\n", pictures.back().c_str(), step.c_str());
        std::fflush(stdout);
    };
    TutorialBot player(game);
    player.onStep = saveStep;
    const bool arrived = player.playUntil([&] { return game.shows("MatchingBattleView"); }) &&
                         player.playUntil([] { return GamePlayController::isInBattle; });
    game.run(3);
    saveStep(arrived ? "the first real fight" : player.stuckReason);
    constexpr int columns = 6;
    return arrived && writeSheet(pictures, columns, (folder / "sheet.jpg").string()) ? 0 : 1;
}
