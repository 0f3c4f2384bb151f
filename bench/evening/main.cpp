// What a player sees of an evening: evening 10 goes from the first picture to the end of the tenth fight, each frame
// drawn, 60 a second, then opens every window, moves its lists and closes it, and does all of that once more. It prints
// what the frames of each stage took of the main thread, and the memory: the program's own, with a server and its town,
// and what lies on the graphics card. Exits with 1 when a frame took longer than 8 ms, or when memory went over 200 MB.
// With a name, evening 0 1080x1920 rankings, only the windows that have it in theirs. The driver draws nothing unless
// GALLIUM_NOOP=false.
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
#include "tests/play/fight_player.h"
#include "tools/windows/windows.h"

static std::atomic<size_t> held = 0;  // bytes

void* operator new(size_t size) {
    void* room = std::malloc(std::max<size_t>(size, 1));
    if (!room) throw std::bad_alloc();
    held += malloc_usable_size(room);
    return room;
}
void operator delete(void* room) noexcept {
    held -= malloc_usable_size(room);
    std::free(room);
}
void operator delete(void* room, size_t) noexcept {
    operator delete(room);
}

namespace {

// What the program holds itself. The driver that draws nothing keeps something of each frame, and C libraries take what
// they need at the start: so it is what was resident then, and what has come since.
double ownMegabytes() {
    constexpr double megabyte = 1 << 20;
    static const double atFirst = [] {
        std::ifstream status("/proc/self/status");
        double kilobytes = 0;
        for (std::string word; status >> word && word != "RssAnon:";) continue;
        status >> kilobytes;
        return kilobytes * 1024 - static_cast<double>(held);
    }();
    return (atFirst + static_cast<double>(held)) / megabyte;
}

// Several stages, for the table at the end.
struct Part {
    std::string name;
    Practice::Work work;
    double own = 0, pictures = 0, most = 0;
};

class Evening {
  public:
    explicit Evening(Practice& game) : m_game(game) {}

    void fights(int count) {
        m_game.settle();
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

    void windows(const std::string& wanted) {
        const std::vector<Windows::Window> windows = Windows::prepare(m_game);
        stage("gifts, and what they bring");
        for (const Windows::Window& one : windows)
            if (one.name.find(wanted) != std::string::npos) context(one);
    }

    void part(const std::string& name) { m_parts.push_back({name, {}}); }

    void stage(const std::string& name) {
        const Practice::Work work = std::exchange(m_game.work, {});
        Part& part = m_parts.back();
        part.own = ownMegabytes();
        part.pictures = static_cast<double>(engine::Gpu::bytes()) / (1 << 20);
        part.most = std::max(part.most, part.own + part.pictures);
        part.work.all += work.all;
        part.work.frames += work.frames;
        part.work.longFrames += work.longFrames;
        part.work.longestFrame = std::max(part.work.longestFrame, work.longestFrame);
        print(name, work, part);
    }

    void fault(const std::string& text) {
        std::puts(text.c_str());
        m_failed = true;
    }

    // Whether all went well.
    bool sum() const {
        std::puts("");
        bool good = !m_failed;
        for (const Part& part : m_parts) {
            print(part.name, part.work, part);
            constexpr double mostMemory = 200;
            good = good && part.work.longFrames == 0 && part.most <= mostMemory;
        }
        return good;
    }

  private:
    void context(const Windows::Window& one) {
        one.open(m_game);
        m_game.run(one.settles);
        moveLists(ui::Root::inst());
        Windows::closeAll(m_game);
        stage(one.name);
    }

    // What the finger can move on the screen: to its end and back, as fast as a quick finger.
    void moveLists(ui::Component& where) {
        std::vector<engine::Ref<ui::Component>> inside;
        for (ui::Widget* child : where.children())
            if (auto* component = dynamic_cast<ui::Component*>(child)) inside.emplace_back(component);
        ui::ScrollPane* pane = where.scrollPane();
        if (pane && pane->scrolls() && where.onScreen() && where.touchable()) move(&where);
        for (const engine::Ref<ui::Component>& component : inside)
            if (component && component->visible()) moveLists(*component);
    }

    void move(engine::Ref<ui::Component> list) {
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

    static void print(const std::string& name, const Practice::Work& work, const Part& memory) {
        std::printf("%-34s %6d frames %6.2f ms each %6.1f the longest %3d over %g ms  %4.0f + %.0f MB\n", name.c_str(),
                    work.frames, 1000 * work.all / std::max(work.frames, 1), 1000 * work.longestFrame, work.longFrames,
                    1000 * Practice::Work::limit, memory.own, memory.pictures);
        std::fflush(stdout);
    }

    Practice& m_game;
    std::vector<Part> m_parts;
    bool m_failed = false;
};

}  // namespace

int main(int count, char** arguments) {
    const int fights = count > 1 ? std::atoi(arguments[1]) : 10;
    int width = 1080, height = 1920;
    if (count > 2) std::sscanf(arguments[2], "%dx%d", &width, &height);
    const std::string wanted = count > 3 ? arguments[3] : "";
    setenv("GALLIUM_NOOP", "true", 0);
    // It asks for each frame's buffers anew. Where they come from the system, their pages cost more than the frame.
    mallopt(M_MMAP_THRESHOLD, 2 << 20);
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    engine::Log::setQuiet(true);
    engine::seedRandom(1);
    Practice game({.width = width,
                   .height = height,
                   .server = [](server::Options& options) { options.seed = 1, options.residents = 300; },
                   .drawn = true});
    Evening evening(game);
    evening.part("to the lobby");
    // Up to the first picture nothing can stand still.
    game.run(Practice::Work::limit);
    game.work = {};
    if (!game.enterGame()) return std::puts("the game doesn't start"), 1;
    evening.stage("to the lobby");
    game.run(5);
    evening.stage("the lobby's first seconds");
    for (const std::string again : {"", ", again"}) {
        evening.part("fights" + again);
        evening.fights(fights);
        evening.part("windows" + again);
        evening.windows(wanted);
    }
    return evening.sum() ? 0 : 1;
}
