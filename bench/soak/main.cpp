// soak 1000 [--bad] [--seed 2]: plays fights with the real client and server, all in one process. Exits with 1 if a
// fight stops making progress, if the client's board ever differs from the server's, or if memory grows. --bad
// simulates a network that drops, delays, repeats and damages messages. --seed changes rivals, boards, moves and
// network faults.
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>

#include "engine/base/random.h"
#include "tests/play/fight_bot.h"

static long megabytes() {
    long pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    return resident * 4 / 1024;
}

int main(int argc, char** argv) {
    int fights = 100;
    unsigned seed = 1;
    bool hasBadNetwork = false;
    for (int i = 1; i < argc; ++i) {
        if (!std::strcmp(argv[i], "--bad"))
            hasBadNetwork = true;
        else if (!std::strcmp(argv[i], "--seed") && i + 1 < argc)
            seed = static_cast<unsigned>(std::atoi(argv[++i]));
        else
            fights = std::atoi(argv[i]);
    }
    engine::seedRandom(seed);
    TestGame game({.width = 270, .height = 480, .seed = seed});
    if (!game.enterGame()) return std::puts("the game doesn't start"), 1;
    if (hasBadNetwork) game.server().injectFaults(FightBot::badNetwork(seed));

    // Each type of fight has other heroes.
    const EMatchType kinds[] = {EMatchType::Fight, EMatchType::MysteryHero, EMatchType::Mirror, EMatchType::FreeBattle};
    FightBot player(game, seed);
    std::map<std::string, int> differences;
    long memoryAtFirst = 0, largestMemory = 0;
    int played = 0, stuckFights = 0;
    for (int i = 0; i < fights; ++i) {
        if (!player.playFight(kinds[i % 4])) {
            std::printf("fight %d (type %d) makes no progress in round %d, screenshot: %s\n", i,
                        static_cast<int>(kinds[i % 4]), player.rounds,
                        game.saveScreenshot("soak-" + std::to_string(i)).c_str());
            if (++stuckFights > 5) break;
        }
        ++played;
        for (const std::string& one : player.differences) {
            if (differences.size() < 40 && ++differences[one] == 1)
                std::printf("fight %d (type %d), board differs from the server's: %s\n", i,
                            static_cast<int>(kinds[i % 4]), one.c_str());
            else
                ++differences["more"];
        }
        player.differences.clear();
        largestMemory = std::max(largestMemory, megabytes());
        if (i == std::min(fights / 4, 50)) memoryAtFirst = megabytes();
    }
    std::printf(
        "%d fights, %d rounds, %d boards compared, %d reloads, %zu differences, %d fights without progress, "
        "memory: %ld MB after the first fights, %ld MB at most\n",
        played, player.rounds, player.comparedBoards, player.countBoardReloads(), differences.size(), stuckFights,
        memoryAtFirst, largestMemory);
    const bool hasGrown = largestMemory > memoryAtFirst + 40;
    return stuckFights > 0 || !differences.empty() || hasGrown ? 1 : 0;
}
