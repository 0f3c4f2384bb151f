// Whole fights of the real client against the real server, one after another in one process: soak 1000. Exits with 1
// when a fight stands still, when the two boards ever differ, or when memory grows. --bad lets the network drop, delay,
// repeat and garble. Another --seed brings other rivals, boards, lines and, with --bad, other trouble.
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <map>

#include "engine/base/random.h"
#include "tests/play/fight_player.h"

static long megabytes() {
    long pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    return resident * 4 / 1024;
}

int main(int argc, char** argv) {
    int fights = 100;
    unsigned seed = 1;
    bool bad = false;
    for (int i = 1; i < argc; ++i) {
        if (!std::strcmp(argv[i], "--bad"))
            bad = true;
        else if (!std::strcmp(argv[i], "--seed") && i + 1 < argc)
            seed = static_cast<unsigned>(std::atoi(argv[++i]));
        else
            fights = std::atoi(argv[i]);
    }
    engine::seedRandom(seed);
    Practice game({.width = 270, .height = 480, .server = [&](server::Options& options) { options.seed = seed; }});
    if (!game.enterGame()) return std::puts("the game doesn't start"), 1;
    if (bad) game.server().misbehave(FightPlayer::badNetwork(seed));

    // Each kind brings other heroes to the board.
    const EMatchType kinds[] = {EMatchType::Fight, EMatchType::MysteryHero, EMatchType::Mirror, EMatchType::FreeBattle};
    FightPlayer player(game, seed);
    std::map<std::string, int> differences;
    long memoryAtFirst = 0, most = 0;
    int played = 0, stood = 0;
    for (int i = 0; i < fights; ++i) {
        if (!player.playFight(kinds[i % 4])) {
            std::printf("fight %d (kind %d) stands still in round %d: %s\n", i, static_cast<int>(kinds[i % 4]),
                        player.rounds, game.picture("soak-" + std::to_string(i)).c_str());
            if (++stood > 5) break;
        }
        ++played;
        for (const std::string& one : player.differences) {
            if (differences.size() < 40 && ++differences[one] == 1)
                std::printf("fight %d (kind %d), %s\n", i, static_cast<int>(kinds[i % 4]), one.c_str());
            else
                ++differences["more"];
        }
        player.differences.clear();
        most = std::max(most, megabytes());
        if (i == std::min(fights / 4, 50)) memoryAtFirst = megabytes();
    }
    std::printf(
        "%d fights, %d rounds, %d boards compared, %d reloads, %zu differences, %d stood still, %ld MB at first, %ld "
        "MB "
        "at most\n",
        played, player.rounds, player.compared, player.reloads(), differences.size(), stood, memoryAtFirst, most);
    const bool grew = most > memoryAtFirst + 40;
    return stood > 0 || !differences.empty() || grew ? 1 : 0;
}
