// evening 10 [1080x1920 [rankings]]: measures each frame of a long session. It starts the game, plays ten fights, opens
// all windows and scrolls their lists, and repeats the fights and windows. A third argument selects windows by a part
// of their name. Prints for each stage the main thread's time and the memory: that of the program, including a server
// with its residents, and that of the graphics card. Exits with 1 if a frame took over 8 ms, or if memory exceeded 200
// MB. Nothing is drawn unless GALLIUM_NOOP=false.
#include <malloc.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <new>
#include <string>

#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/render/gpu.h"
#include "engine/toolkit/ui.h"
#include "tests/play/fight_bot.h"
#include "tools/windows/windows.h"

static std::atomic<size_t> allocatedBytes = 0;  // bytes that are allocated by operator new

void* operator new(size_t size) {
    void* memory = std::malloc(std::max<size_t>(size, 1));
    if (!memory) throw std::bad_alloc();
    allocatedBytes += malloc_usable_size(memory);
    return memory;
}
void operator delete(void* memory) noexcept {
    allocatedBytes -= malloc_usable_size(memory);
    std::free(memory);
}
void operator delete(void* memory, size_t) noexcept {
    operator delete(memory);
}

namespace {

// Returns the program's memory without what the graphics driver allocates later, as a driver that draws nothing keeps
// some memory for each frame. This is the memory at the first call, plus what operator new has allocated since.
double ownMegabytes() {
    constexpr double megabyte = 1 << 20;
    static const double atFirst = [] {
        std::ifstream status("/proc/self/status");
        double kilobytes = 0;
        for (std::string word; status >> word && word != "RssAnon:";) continue;
        status >> kilobytes;
        return kilobytes * 1024 - static_cast<double>(allocatedBytes);
    }();
    return (atFirst + static_cast<double>(allocatedBytes)) / megabyte;
}

// A row of the summary, which sums up several stages.
struct Summary {
    std::string name;
    TestGame::FrameCosts costs;
    double own = 0, pictures = 0, largest = 0;
};

class Evening {
  public:
    explicit Evening(TestGame& game) : m_game(game) {}

    void playFights(int count) {
        m_game.closePopups();
        FightBot player(m_game, 1);
        const EMatchType kinds[] = {EMatchType::Fight, EMatchType::MysteryHero, EMatchType::Mirror,
                                    EMatchType::FreeBattle};
        for (int i = 0; i < count; ++i) {
            const std::string number = "fight " + std::to_string(i + 1);
            if (!player.findRival(kinds[i % 4])) return fail(number + " doesn't start");
            m_game.run(3);
            endStage(number + ": search and first seconds");
            if (!player.playToEnd()) return fail(number + " makes no progress");
            endStage(number + ": to its end");
            returnToLobby(m_game);
            m_game.run(5);
            endStage(number + ": result, lobby");
        }
    }

    void openWindows(const std::string& wanted) {
        const std::vector<FeatureWindows::Window> windows = FeatureWindows::prepareAll(m_game);
        endStage("debug commands, and their windows");
        for (const FeatureWindows::Window& one : windows)
            if (one.name.find(wanted) != std::string::npos) measureWindow(one);
    }

    void beginSummary(const std::string& name) { m_summaries.push_back({name, {}}); }

    void endStage(const std::string& name) {
        const TestGame::FrameCosts costs = std::exchange(m_game.frameCosts, {});
        Summary& part = m_summaries.back();
        part.own = ownMegabytes();
        part.pictures = static_cast<double>(engine::Gpu::usedBytes()) / (1 << 20);
        part.largest = std::max(part.largest, part.own + part.pictures);
        part.costs.all += costs.all;
        part.costs.frames += costs.frames;
        part.costs.longFrames += costs.longFrames;
        part.costs.longestFrame = std::max(part.costs.longestFrame, costs.longestFrame);
        print(name, costs, part);
    }

    void fail(const std::string& text) {
        std::puts(text.c_str());
        m_failed = true;
    }

    // Prints the summary, and returns false if something failed or exceeded its limit.
    bool printSummary() const {
        std::puts("");
        bool good = !m_failed;
        for (const Summary& part : m_summaries) {
            print(part.name, part.costs, part);
            constexpr double mostMemory = 200;
            good = good && part.costs.longFrames == 0 && part.largest <= mostMemory;
        }
        return good;
    }

  private:
    void measureWindow(const FeatureWindows::Window& one) {
        one.open(m_game);
        m_game.run(one.settleSeconds);
        scrollLists(ui::Root::inst());
        FeatureWindows::closeAll(m_game);
        endStage(one.name);
    }

    // Scrolls all lists in this part of the screen, to their end and back, as fast as a quick finger.
    void scrollLists(ui::Component& where) {
        std::vector<engine::Ref<ui::Component>> inside;
        for (ui::Widget* child : where.children())
            if (auto* component = dynamic_cast<ui::Component*>(child)) inside.emplace_back(component);
        ui::ScrollPane* pane = where.scrollPane();
        if (pane && pane->canScroll() && where.onScreen() && where.touchable()) scrollList(&where);
        for (const engine::Ref<ui::Component>& component : inside)
            if (component && component->visible()) scrollLists(*component);
    }

    void scrollList(engine::Ref<ui::Component> list) {
        constexpr float step = 120;
        const ui::ScrollPane& pane = *list->scrollPane();
        const float right = pane.contentWidth() - pane.viewWidth(), down = pane.contentHeight() - pane.viewHeight();
        const engine::Vec2 from = pane.position();
        const int frames = static_cast<int>(std::max(right, down) / step) + 1;
        for (int i = 0; i <= 2 * frames && list; ++i) {
            const float share = static_cast<float>(i <= frames ? i : 2 * frames - i) / static_cast<float>(frames);
            list->scrollPane()->setPos(std::max(right, 0.F) * share, std::max(down, 0.F) * share);
            m_game.run(1.0 / 120);
        }
        if (list) list->scrollPane()->setPos(from.x, from.y);
    }

    static void print(const std::string& name, const TestGame::FrameCosts& costs, const Summary& memory) {
        std::printf(
            "%-34s %6d frames, average %6.2f ms, longest %6.1f ms, %3d over %g ms; memory %4.0f MB + graphics %.0f "
            "MB\n",
            name.c_str(), costs.frames, 1000 * costs.all / std::max(costs.frames, 1), 1000 * costs.longestFrame,
            costs.longFrames, 1000 * TestGame::FrameCosts::limit, memory.own, memory.pictures);
        std::fflush(stdout);
    }

    TestGame& m_game;
    std::vector<Summary> m_summaries;
    bool m_failed = false;
};

}  // namespace

int main(int count, char** arguments) {
    const int fights = count > 1 ? std::atoi(arguments[1]) : 10;
    int width = 1080, height = 1920;
    if (count > 2) std::sscanf(arguments[2], "%dx%d", &width, &height);
    const std::string wanted = count > 3 ? arguments[3] : "";
    setenv("GALLIUM_NOOP", "true", 0);
    // The graphics driver allocates its buffers again in each frame. Getting their pages from the system would take
    // longer than the frame, so let malloc keep them.
    mallopt(M_MMAP_THRESHOLD, 2 << 20);
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    engine::Log::setQuiet(true);
    engine::seedRandom(1);
    TestGame game({.width = width, .height = height, .seed = 1, .residents = 300, .isDrawn = true});
    Evening evening(game);
    evening.beginSummary("to the lobby");
    // Ignore the time until the first frame is shown, as no animation can stutter then.
    game.run(TestGame::FrameCosts::limit);
    game.frameCosts = {};
    if (!game.enterGame()) return std::puts("the game doesn't start"), 1;
    evening.endStage("to the lobby");
    game.run(5);
    evening.endStage("the lobby's first seconds");
    for (const std::string again : {"", ", again"}) {
        evening.beginSummary("fights" + again);
        evening.playFights(fights);
        evening.beginSummary("windows" + again);
        evening.openWindows(wanted);
    }
    return evening.printSummary() ? 0 : 1;
}
