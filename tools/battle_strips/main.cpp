// battle_strips <folder> [360x640] [name...]: plays moments of a fight in the whole game and draws each as a strip of
// frames, as docs/battle.md shows them.
#include <SDL_image.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <set>

#include "client/battle/board/game_play_controller.h"
#include "client/core/logger.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/render/canvas.h"
#include "tests/play/rehearsal.h"
#include "tests/server/fight/arena.h"

namespace {

int width = 360, height = 640;
constexpr int gap = 6;

struct Moment {
    const char* name;
    int hero;           // the player draws lines of his colour only
    const char* event;  // the strip begins with it; none: with the line itself
    int skill;          // that the line has to set free; 0: none
    double step;        // seconds from frame to frame
    int frames = 7;
    uint64_t seed = 11;
    long length = 0;      // of the line, in any colour, which is seen too
    bool rivals = false;  // it is the rival's turn
};
constexpr Moment moments[] = {
    {"line", 20003, "", 0, 0.14},
    {"taken", 20018, "RoundEvent_MoveList", 0, 0.12, 8, 11, 6},
    {"rivals-turn", 20003, "RoundEvent_MoveList", 0, 0.45, 8, 11, 0, true},
    {"great-line", 20003, "RoundEvent_HeroAppear", 0, 0.15, 4, 11, 8},
    {"birth", 20018, "RoundEvent_HeroAppear", 0, 0.2},
    {"attack-throw", 20010, "RoundEvent_NormalAtk", 0, 0.14},
    {"attack-lob", 20004, "RoundEvent_NormalAtk", 0, 0.14},
    {"attack-beam", 20015, "RoundEvent_NormalAtk", 0, 0.14},
    {"cry", 20009, "RoundEvent_HeroAppear", 30017, 0.65, 6},
    {"skill-kiss", 20009, "RoundEvent_AddBuff", 30017, 0.12},
    {"skill-hail", 20012, "RoundEvent_AtkAll", 30012, 0.3},
    {"skill-bell", 20024, "RoundEvent_AddBuffList", 30014, 0.25},
    {"skill-pan", 20003, "RoundEvent_Cleavage", 30019, 0.25},
    {"skill-gift", 20021, "RoundEvent_ChangeToCommonSprite", 30037, 0.2},
    {"skill-storm", 20023, "RoundEvent_DelHp", 30043, 0.15},
};

class Strip {
  public:
    void take() {
        GamePlayController::inst().OpenBattleShadow();  // as on a device with 60 frames a second
        engine::Loop::frame();
        m_frames.push_back(engine::Canvas::inst().pixels());
    }
    void save(const std::string& path) const {
        if (m_frames.empty()) return void(std::printf("%s has no frames\n", path.c_str()));
        const int count = static_cast<int>(m_frames.size()), wide = count * (width + gap) - gap;
        std::vector<uint8_t> all(static_cast<size_t>(wide) * height * 4, 0);
        for (int i = 0; i < count; ++i)
            for (int y = 0; y < height; ++y)
                std::copy_n(m_frames[static_cast<size_t>(i)].begin() + y * width * 4, width * 4,
                            all.begin() + (y * wide + i * (width + gap)) * 4);
        SDL_Surface* surface =
            SDL_CreateRGBSurfaceWithFormatFrom(all.data(), wide, height, 32, wide * 4, SDL_PIXELFORMAT_RGBA32);
        if (!surface || IMG_SavePNG(surface, path.c_str()) != 0) std::printf("%s can't be written\n", path.c_str());
        SDL_FreeSurface(surface);
    }

  private:
    std::vector<std::vector<uint8_t>> m_frames;
};

// Hears when the playback begins an event.
class Cue {
  public:
    explicit Cue(std::string event) : m_event(std::move(event)) { engine::Log::lines().add({this, &Cue::hear}); }
    ~Cue() { engine::Log::lines().remove({this, &Cue::hear}); }
    bool came = false;

  private:
    void hear(const engine::LogLine& line) { came |= line.text.find(m_event) != std::string::npos; }
    std::string m_event;
};

// A long line of this colour, through its skill piece when there is one.
std::string bestLine(const fight::Fight& fight, fight::Dice& dice, int colour) {
    std::string best;
    size_t most = 0;
    for (int tries = 0; tries < 600; ++tries) {
        const std::string line = anyLine(fight, dice);
        size_t worth = 0;
        bool fits = false;
        const std::vector<BoardCell> cells = BoardCell::ParseList(line).value_or(std::vector<BoardCell>());
        for (const BoardCell& cell : cells) {
            const fight::Cell& piece = fight.state().cells[static_cast<size_t>(cell.x + 5 * cell.y)];
            fits |= piece.colour == colour;
            worth += piece.skill ? 10 : piece.hero ? 0 : 1;
        }
        if (fits && worth > most) {
            most = worth;
            best = line;
        }
    }
    return best.empty() ? anyLine(fight, dice) : best;
}

bool brings(const fight::Fight& fight, const Moment& moment) {
    const auto has = [&](ERoundEventType type, const std::string& text) {
        return std::ranges::any_of(fight.events(), [&](const RoundEvent& event) {
            return event.eventType == type && event.eventDataStr.find(text) != std::string::npos;
        });
    };
    if (moment.skill > 0) return has(ERoundEventType::ReleaseSkill, std::to_string(moment.skill));
    return std::string(moment.event) != "RoundEvent_NormalAtk" || has(ERoundEventType::NormalAtk, "\"c\"");
}

void show(Practice& game, const Moment& moment, const std::string& folder) {
    auto rules = std::make_shared<fight::Rulebook>(readRules());
    rules->skillLine = 4;
    const int colour = static_cast<int>(rules->heroes[moment.hero].colour);
    fight::Setup setup{.seed = moment.seed};
    for (fight::Fighter& fighter : setup.fighters) {
        fighter.baseHp = 600;
        for (const int hero : {20002, 20003, 20010, 20016}) fighter.heroes.push_back({.heroId = hero, .level = 4});
    }
    setup.fighters[0].heroes[static_cast<size_t>(colour - 1)] = {.heroId = moment.hero, .level = 5};
    Rehearsal fight(game, rules, setup);
    fight::Dice dice(5);
    for (int turn = 0; turn < 40 && !fight.fight().isOver(); ++turn) {
        const bool own = fight.isOwnTurn();
        const bool longest = own && moment.length > 0;
        const std::string line = longest ? FightPlayer(game).longestLine()
                                 : own   ? bestLine(fight.fight(), dice, colour)
                                         : anyLine(fight.fight(), dice);
        const long length = std::ranges::count(line, '_');
        Strip strip;
        if (own && !*moment.event) {
            game.run(1);
            game.draw(line, [&] { strip.take(); });
            return strip.save(folder + "/battle-" + moment.name + ".png");
        }
        Cue cue(moment.event);
        if (moment.rivals) game.run(2);  // it was announced
        int drawn = 0;
        fight.draw(line, [&] {
            if (longest && (length - ++drawn) % 3 == 0) strip.take();
        });
        if (own != moment.rivals && turn > 1 && length >= moment.length && brings(fight.fight(), moment) &&
            game.waitFor([&] { return cue.came; }, 30)) {
            for (int i = 0; i < moment.frames; ++i) {
                strip.take();
                game.run(moment.step);
            }
            return strip.save(folder + "/battle-" + moment.name + ".png");
        }
        fight.watch();
    }
    std::printf("%s never came\n", moment.name);
}

}  // namespace

int main(int count, char** arguments) {
    const std::string folder = count > 1 ? arguments[1] : "pictures";
    const bool sized = count > 2 && std::sscanf(arguments[2], "%dx%d", &width, &height) == 2;
    const std::set<std::string> wanted(arguments + std::min(count, sized ? 3 : 2), arguments + count);
    std::filesystem::create_directories(folder);
    engine::Log::setQuiet(true);
    Practice game({.width = width, .height = height});
    if (!game.enterGame()) return 1;
    engine::Loop::drawOneIn(1);
    // The playback tells the log which event it begins.
    Logger::ENABLED = true;
    for (const Moment& moment : moments)
        if (wanted.empty() || wanted.contains(moment.name)) show(game, moment, folder);
    return 0;
}
