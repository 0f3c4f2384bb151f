// What a player sees of an evening: evening 10 goes from the first picture to the end of the tenth fight, each frame
// drawn, 60 a second, then opens each window for the first time. It prints what the frames of each stage took of the
// main thread, and the memory: the program's own, and what lies on the graphics card. Exits with 1 when a frame took
// longer than 8 ms, or when memory went over 200 MB. The driver draws nothing unless GALLIUM_NOOP=false.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>

#include "client/battle/board/game_play_controller.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/base/random.h"
#include "engine/render/canvas.h"
#include "engine/render/gpu.h"
#include "tests/play/fight_player.h"

namespace {

// Draw calls so far. The driver that draws nothing never forgets what a draw call was told: half a kilobyte.
long drawCalls = 0;

// Resident memory without shared libraries.
double ownMegabytes() {
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;) {
        double kilobytes = 0;
        if (word == "RssAnon:" && status >> kilobytes) return (kilobytes - static_cast<double>(drawCalls) / 2) / 1024;
    }
    return 0;
}

class Evening {
  public:
    explicit Evening(Practice& game) : m_game(game) {}

    void fights(int count) {
        FightPlayer player(m_game, 1);
        const EMatchType kinds[] = {EMatchType::Fight, EMatchType::MysteryHero, EMatchType::Mirror,
                                    EMatchType::FreeBattle};
        for (int i = 0; i < count; ++i) {
            const std::string number = "fight " + std::to_string(i + 1);
            if (!player.findRival(kinds[i % 4])) return fault(number + " doesn't begin");
            m_game.run(3);
            stage(number + ": search, first seconds");
            if (!player.playToEnd()) return fault(number + " stands still");
            stage(number + ": to its end");
            leaveFight(m_game);
            m_game.run(5);
            stage(number + ": result, lobby");
        }
    }

    void windows() {
        for (const std::string& name : uiWindowManager::BuiltWindows()) {
            if (uiWindowManager::inst().IsAlreadyShowed(name)) continue;
            uiWindowManager::inst().ShowWindow(name);
            m_game.run(1);
            uiWindowManager::inst().HideWindow(name);
            m_game.run(0.3);
            stage(name);
        }
    }

    void stage(const std::string& name) {
        const Practice::Work work = std::exchange(m_game.work, {});
        const double own = ownMegabytes(), pictures = static_cast<double>(engine::Gpu::bytes()) / (1 << 20);
        m_most = std::max(m_most, own + pictures);
        m_long += work.longFrames;
        std::printf("%-34s %6d frames %6.2f ms each %6.1f the longest %3d over %g ms  %4.0f + %.0f MB\n", name.c_str(),
                    work.frames, 1000 * work.all / std::max(work.frames, 1), 1000 * work.longestFrame, work.longFrames,
                    1000 * Practice::Work::limit, own, pictures);
        std::fflush(stdout);
    }

    void fault(const std::string& text) {
        std::puts(text.c_str());
        m_failed = true;
    }

    int result() const {
        std::printf("%d frames over %g ms, %.0f MB at most\n", m_long, 1000 * Practice::Work::limit, m_most);
        constexpr double mostMemory = 200;
        return m_failed || m_long > 0 || m_most > mostMemory ? 1 : 0;
    }

  private:
    Practice& m_game;
    double m_most = 0;
    int m_long = 0;
    bool m_failed = false;
};

}  // namespace

int main(int count, char** arguments) {
    const int fights = count > 1 ? std::atoi(arguments[1]) : 10;
    int width = 1080, height = 1920;
    if (count > 2) std::sscanf(arguments[2], "%dx%d", &width, &height);
    setenv("GALLIUM_NOOP", "true", 0);
    engine::Log::setQuiet(true);
    engine::seedRandom(1);
    Practice game({.width = width,
                   .height = height,
                   .server = [](server::Options& options) { options.seed = 1; },
                   .drawn = true});
    engine::Loop::at(engine::Phase::Present).add([] { drawCalls += engine::Canvas::inst().drawCalls(); });
    Evening evening(game);
    // Up to the first picture nothing can stand still.
    game.run(Practice::Work::limit);
    game.work = {};
    if (!game.enterGame()) return std::puts("the game doesn't start"), 1;
    evening.stage("to the lobby");
    game.run(5);
    evening.stage("the lobby's first seconds");
    evening.fights(fights);
    evening.windows();
    return evening.result();
}
