// battle_strips <folder> [360x640] [name...]: plays moments of a fight in the real game and saves each as a row of
// frames. docs/battle.md shows them.
#include <SDL_image.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <set>

#include "client/battle/board/game_play_controller.h"
#include "client/core/logger.h"
#include "engine/base/log.h"
#include "engine/base/loop.h"
#include "engine/files/files.h"
#include "engine/render/canvas.h"
#include "tests/play/scripted_fight.h"
#include "tests/server/fight/random_line.h"

namespace {

// main() may replace these before it creates the game. Strip reckons with them when it copies
// pixels, so they must stay equal to the canvas's size from then on.
int width = 360, height = 640;
constexpr int gap = 6;

struct Moment {
    const char* name;
    int hero;              // the player's lines go through pieces of this hero's colour
    const char* event;     // the frames begin with this event; "": while the line is drawn
    int skill;             // that this turn must release; 0: any turn will do
    double frameInterval;  // seconds between two frames
    int frames = 7;
    uint64_t seed = 11;
    // Least length of the line. If set, the line may have any colour, and the frames show it being drawn, too.
    long minLength = 0;
    bool isRivalsTurn = false;  // shows the rival's turn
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
    // Each capture runs the game one frame further before it copies the canvas, so the time
    // between two pictures is slightly longer than the moment's interval.
    void captureFrame() {
        GamePlayController::inst().OpenBattleShadow();  // Devices with 60 frames a second show this shadow.
        engine::Loop::frame();
        m_frames.push_back(engine::Canvas::inst().pixels());
    }
    void save(const std::string& path) const {
        if (m_frames.empty()) return void(std::printf("%s isn't written, because no frame was taken\n", path.c_str()));
        // The gap lies only between frames, so the last one has none: 7 frames of 360 pixels give
        // 7 * 366 - 6 = 2556.
        const int count = static_cast<int>(m_frames.size()), totalWidth = count * (width + gap) - gap;
        // Zeros are transparent black in RGBA, so the gaps stay transparent.
        std::vector<uint8_t> all(static_cast<size_t>(totalWidth) * height * 4, 0);
        // Copies row by row, because a row of the strip holds one row of each frame. With 7 frames
        // of 360 pixels, row y of frame i starts at pixel y * 2556 + i * 366, and each pixel takes
        // 4 bytes.
        for (int i = 0; i < count; ++i)
            for (int y = 0; y < height; ++y)
                std::copy_n(m_frames[static_cast<size_t>(i)].begin() + y * width * 4, width * 4,
                            all.begin() + (y * totalWidth + i * (width + gap)) * 4);
        // The surface borrows the pixels of `all` and doesn't own them. The vector must live until
        // the picture is saved, and SDL_FreeSurface() leaves it alone.
        SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(all.data(), totalWidth, height, 32, totalWidth * 4,
                                                                  SDL_PIXELFORMAT_RGBA32);
        if (!surface || IMG_SavePNG(surface, path.c_str()) != 0) std::printf("%s can't be written\n", path.c_str());
        SDL_FreeSurface(surface);
    }

  private:
    std::vector<std::vector<uint8_t>> m_frames;
};

// Notices when the playback of a fight's events reaches an event, which it then writes to the log.
class LogWatcher {
  public:
    // The log keeps this object's address until the destructor removes it, so a watcher must stay
    // where it was created. It notices only lines that are logged during its life.
    explicit LogWatcher(std::string event) : m_event(std::move(event)) {
        engine::Log::lines().add({this, &LogWatcher::checkLine});
    }
    ~LogWatcher() { engine::Log::lines().remove({this, &LogWatcher::checkLine}); }
    bool wasLogged = false;

  private:
    void checkLine(const engine::LogLine& line) { wasLogged |= line.text.find(m_event) != std::string::npos; }
    std::string m_event;
};

// Returns a long line through pieces of this colour, preferably with a skill piece.
std::string bestLine(const fight::Fight& fight, fight::Dice& dice, int colour) {
    std::string best;
    size_t most = 0;
    // Tries random lines and keeps the one with the greatest worth. One piece of the wanted colour
    // is enough for a line to fit.
    for (int tries = 0; tries < 600; ++tries) {
        const std::string line = randomLine(fight, dice);
        size_t worth = 0;
        bool fits = false;
        const std::vector<BoardCell> cells = BoardCell::ParseList(line).value_or(std::vector<BoardCell>());
        for (const BoardCell& cell : cells) {
            // The board is 5 cells wide and stored row by row: x = 2, y = 3 is cell 17.
            const fight::Cell& piece = fight.state().cells[static_cast<size_t>(cell.x + 5 * cell.y)];
            fits |= piece.colour == colour;
            // A skill piece outweighs a long plain line: one skill piece and three plain ones are
            // worth 13, nine plain ones only 9. Heroes add nothing.
            worth += piece.skill ? 10 : piece.hero ? 0 : 1;
        }
        if (fits && worth > most) {
            most = worth;
            best = line;
        }
    }
    // No line may have fitted. The turn must be played all the same, so any random line will do
    // then.
    return best.empty() ? randomLine(fight, dice) : best;
}

bool hasWantedEvents(const fight::Fight& fight, const Moment& moment) {
    const auto has = [&](ERoundEventType type, const std::string& text) {
        return std::ranges::any_of(fight.events(), [&](const RoundEvent& event) {
            return event.eventType == type && event.eventDataStr.find(text) != std::string::npos;
        });
    };
    // A moment with a skill needs this turn's events to release it. The number is searched as text
    // in the event's data.
    if (moment.skill > 0) return has(ERoundEventType::ReleaseSkill, std::to_string(moment.skill));
    // Other moments accept any turn here, except normal attacks, which need an attack whose data
    // contains "c" with its quotes.
    return std::string(moment.event) != "RoundEvent_NormalAtk" || has(ERoundEventType::NormalAtk, "\"c\"");
}

// Plays a whole fight of its own for one picture. Each turn either yields the strip and ends the
// method, or is played to its end so that the next turn can try.
void recordMoment(TestGame& game, const Moment& moment, const std::string& folder) {
    auto rules = std::make_shared<fight::Rulebook>(readRules());
    rules->skillLine = 4;
    const int colour = static_cast<int>(rules->heroes[moment.hero].colour);
    fight::FightSetup setup{.seed = moment.seed};
    for (fight::FightParticipant& participant : setup.participants) {
        participant.baseHp = 600;
        for (const int hero : {20002, 20003, 20010, 20016}) participant.heroes.push_back({.heroId = hero, .level = 4});
    }
    // Colours count from 1, so the hero takes the place of its own colour: colour 3 replaces
    // 20010. The list has four heroes, so the colour must be from 1 to 4.
    setup.participants[0].heroes[static_cast<size_t>(colour - 1)] = {.heroId = moment.hero, .level = 5};
    ScriptedFight fight(game, rules, setup);
    fight::Dice dice(5);
    for (int turn = 0; turn < 40 && !fight.fight().isOver(); ++turn) {
        const bool isOwn = fight.isOwnTurn();
        const bool longest = isOwn && moment.minLength > 0;
        const std::string line = longest ? FightBot(game).longestLine()
                                 : isOwn ? bestLine(fight.fight(), dice, colour)
                                         : randomLine(fight.fight(), dice);
        // The line is text, and the number of its '_' serves as its length.
        const long length = std::ranges::count(line, '_');
        Strip strip;
        // A moment without an event needs no playback. It is taken from the first own turn, with a
        // frame at each step of the drawing.
        if (isOwn && !*moment.event) {
            game.run(1);
            game.drawLine(line, [&] { strip.captureFrame(); });
            return strip.save(folder + "/battle-" + moment.name + ".png");
        }
        // The watcher must exist before the line is played, because the event may be logged while
        // playLine() still runs.
        LogWatcher watcher(moment.event);
        if (moment.isRivalsTurn) game.run(2);  // until the announcement of the turn has gone
        int drawn = 0;
        fight.playLine(line, [&] {
            // Takes every third step, counted back from the end, so that the complete line is
            // always among them: a line of length 8 gives steps 2, 5 and 8. If the turn turns out
            // unfit, these frames vanish with the strip.
            if (longest && (length - ++drawn) % 3 == 0) strip.captureFrame();
        });
        // The first two turns are never shown. The wait comes last, so that a turn without the
        // wanted events goes straight on to waitForPlayback().
        if (isOwn != moment.isRivalsTurn && turn > 1 && length >= moment.minLength &&
            hasWantedEvents(fight.fight(), moment) && game.waitFor([&] { return watcher.wasLogged; }, 30)) {
            // The first frame is taken at once, so 7 frames at 0.14 seconds span six intervals,
            // about 0.84 seconds.
            for (int i = 0; i < moment.frames; ++i) {
                strip.captureFrame();
                game.run(moment.frameInterval);
            }
            return strip.save(folder + "/battle-" + moment.name + ".png");
        }
        fight.waitForPlayback();
    }
    std::printf("%s: the fight never reached this moment, so there is no picture\n", moment.name);
}

}  // namespace

int main(int count, char** arguments) {
    const std::string folder = count > 1 ? arguments[1] : "pictures";
    // The size is optional. In "battle_strips out birth cry" the second argument doesn't parse as
    // a size, so the names begin there.
    const bool hasSize = count > 2 && std::sscanf(arguments[2], "%dx%d", &width, &height) == 2;
    // std::min() keeps the range valid if there are fewer arguments: without any, both ends are
    // equal and the set is empty, which selects all moments.
    const std::set<std::string> wanted(arguments + std::min(count, hasSize ? 3 : 2), arguments + count);
    std::filesystem::create_directories(folder);
    engine::Log::setQuiet(true);
    TestGame game({.width = width, .height = height});
    if (!game.enterGame()) return 1;
    // Mark the rules as explained. Their texts would cover the players' bars.
    for (const char* rule :
         {"toldOfFirstRound", "toldOfTheFence", "toldOfSkillPieces", "toldOfWildPieces", "toldOfHeroesInLines"})
        engine::Preferences::setInt(rule, 1);
    engine::Loop::setDrawInterval(1);
    // LogWatcher needs the playback's log lines.
    Logger::ENABLED = true;
    for (const Moment& moment : moments)
        if (wanted.empty() || wanted.contains(moment.name)) recordMoment(game, moment, folder);
    return 0;
}
