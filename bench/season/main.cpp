// season 60 [seed]: simulates three players for sixty days, each with their own language and habits. They tap anything
// that can be tapped, fight, buy, join guilds and stay away for days. Meanwhile the network loses and damages messages,
// and the game and the server are killed at random. Each evening is checked: amounts match the server's journal and the
// screen, no window is a trap, badges lead to something, no request is repeated endlessly, and memory doesn't grow.
// Prints the faults and each player's progress. Players' files and screenshots are kept if HALFBOARD_SEASON names a
// folder for them.
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <sstream>

#include "client/core/time_utils.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "common/messages/fight.h"
#include "common/messages/rewards.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/device/device.h"
#include "engine/sdk/simulated_sdk.h"
#include "engine/sdk/store_ledger.h"
#include "tests/play/amounts.h"
#include "tests/play/curious_bot.h"
#include "tests/play/journal.h"

namespace {

struct PlayerHabits {
    // Also names the player's folder, so no two players may share it.
    const char* name;
    const char* language;
    int fights, taps;   // each day
    int daysAway;       // longest time between two evenings
    int daysToPayment;  // days between payments; 0: never pays
};
constexpr int width = 270, height = 480;
constexpr PlayerHabits players[] = {{"plays a little", "English", 3, 60, 3, 0},
                                    {"plays a lot", "ChineseSimplified", 10, 120, 0, 0},
                                    {"pays", "ChineseTraditional", 5, 100, 1, 4}};

// Reads the status word by word until the label of the anonymous memory, whose number is in
// kilobytes. Returns 0 if the label isn't found.
double ownMegabytes() {
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;) {
        double kilobytes = 0;
        if (word == "RssAnon:" && status >> kilobytes) return kilobytes / 1024;
    }
    return 0;
}

// A missing or empty file gives 0, so a new folder starts at day 0.
int64_t numberIn(const std::string& file) {
    int64_t number = 0;
    std::ifstream(file) >> number;
    return number;
}

// One run of the game, from its start until the days are over or the game is killed.
class GameRun {
  public:
    // The day comes from the folder, so a new process goes on where the last one stopped. m_folder
    // must stay declared before m_day, m_game and m_player, which are built from it. The log
    // callback keeps `this`, so the object has to live as long as the log can call it.
    GameRun(const PlayerHabits& habits, std::string folder, int days, unsigned seed)
        : m_habits(habits),
          m_folder(std::move(folder)),
          m_days(days),
          m_day(static_cast<int>(numberIn(m_folder + "/day"))),
          m_random(seed),
          m_game({.folder = m_folder, .language = habits.language, .width = width, .height = height, .residents = 300}),
          m_player(m_game, seed, m_folder + "/tapped") {
        m_game.screenshotsFolder = m_folder + "/pictures";
        m_player.reportFault = [this](const std::string& what) { recordFault(what); };
        engine::Log::lines().add([this](const engine::LogLine& line) {
            const bool ownTap = line.text.find("tap") != std::string::npos;
            // Exceptions count at any time. Errors count only while the network is good, since the
            // injected faults cause errors of their own, and not if their text contains "tap".
            if (line.type == engine::LogType::Exception ||
                (line.type == engine::LogType::Error && !ownTap && m_isQuiet))
                m_lines.push_back(line.text);
        });
    }

    void playDays() {
        if (!m_game.enterGame()) return recordFault("the game doesn't start");
        const int firstDay = m_day;
        while (m_day < m_days) {
            if (!playDay()) return;
            // Each process measures against its own first evening, because a restarted game begins
            // with fresh memory. With 200 MB then, a later evening is a fault from above 240 MB.
            if (m_day == firstDay) m_memoryAtFirst = m_memory;
            constexpr double growth = 40;
            if (m_memory > m_memoryAtFirst + growth)
                recordFault("memory grew from " + std::to_string(static_cast<int>(m_memoryAtFirst)) + " to " +
                            std::to_string(static_cast<int>(m_memory)) + " MB in " + std::to_string(m_day - firstDay) +
                            " days");
            // Written only once the day is complete: a game killed during day index 3 leaves 3 in
            // the file, and the next run plays that day again from its morning routine.
            std::ofstream(m_folder + "/day") << ++m_day;
        }
    }

  private:
    bool isOneIn(int of) { return m_random() % static_cast<unsigned>(of) == 0; }

    void recordFault(const std::string& what) {
        // Numbers become N, so that faults that differ only in their numbers count as one kind:
        // "from 210 to 260 MB" and "from 215 to 270 MB" both give "from N to N MB".
        const std::string kind = std::regex_replace(what, std::regex("[0-9]+"), "N");
        std::ofstream file(m_folder + "/faults", std::ios::app);
        // Only the first fault of a kind in this run gets a screenshot. The counts live in memory,
        // so after a restart each kind may get one again. The line holds the kind, the full text
        // and the circumstances, separated by tabs, and printFaults relies on the kind being
        // first.
        const bool isNew = ++m_faultCounts[kind] == 1;
        file << kind << '\t' << what << '\t' << m_habits.name << ", day " << m_day + 1
             << (isNew ? ", " + m_game.saveScreenshot("day" + std::to_string(m_day + 1) + "-" +
                                                      std::to_string(m_faultCounts.size()))
                       : "")
             << '\n';
    }

    void setBadNetwork(bool isBad) {
        // Must follow the network's state, because the log callback uses it to decide whether
        // errors are faults.
        m_isQuiet = !isBad;
        m_game.server().injectFaults(isBad ? FightBot::badNetwork(m_random()) : server::InjectedFaults{});
    }

    void skipTime(int seconds) {
        m_game.runDebugCommands({"time " + std::to_string(seconds)});
        NetManager::inst().CatchUpHandler.raise();
        m_game.run(2);
    }

    // Returns false if the game is killed at random.
    bool playDay() {
        const int payments = static_cast<int>(engine::StoreLedger().payments().size());
        // Allows one payment at the start and one more for each full period. With 4 days between
        // payments, the first may happen from day index 0, the second from 4 and the third from 8.
        // A payment missed earlier can still be made later, as the ledger's count decides.
        const bool mayPay = m_habits.daysToPayment > 0 && payments <= m_day / m_habits.daysToPayment;
        engine::SimulatedSdk::choices().payment =
            mayPay ? engine::SimulatedSdk::Payment::Done : engine::SimulatedSdk::Payment::Canceled;
        setBadNetwork(true);
        for (int session = 0; session < 2; ++session) {
            m_player.followBadges();
            // The second session takes the odd fight that halving drops: 3 fights become 1 and 2,
            // while 10 become 5 and 5.
            for (int i = 0; i < m_habits.fights / 2 + (session & m_habits.fights); ++i) m_player.playRankedFight();
            for (int i = 0; i < m_habits.taps / 2; ++i) {
                m_player.step();
                if (isOneIn(400)) m_game.restartServer();
                // Ends the run without writing the day, so playSeason starts a new process that
                // repeats it.
                if (isOneIn(600)) return false;
            }
            // The exchange empties the list, so a line is reported once and the evening check sees
            // only what was logged later.
            for (const std::string& line : std::exchange(m_lines, {})) recordFault("the log: " + line);
            if (session == 0) skipTime(6 * 3600);
        }
        // From here on the network is good, so remaining badges, wrong amounts and logged errors
        // can't be blamed on injected faults.
        setBadNetwork(false);
        m_player.followBadges();
        checkEvening();
        m_player.saveMemory();
        const int64_t now = TimeUtils::ServerTime(), day = 86400, morning = 8 * 3600;
        const int away =
            m_habits.daysAway > 0 ? static_cast<int>(m_random() % static_cast<unsigned>(m_habits.daysAway + 1)) : 0;
        // Goes to the end of the current server day, then to eight in the morning, plus the days
        // away. At 20:00 with none away that is 4 + 8 = 12 hours, or 43200 seconds; two days away
        // add 172800.
        skipTime(static_cast<int>(day - now % day + morning + away * day));
        return true;
    }

    // Frees textures, as a device does in the background. Without a screen, the driver would keep memory for each
    // texture drawn.
    void freeTextures() {
        engine::Device::open({.title = "Halfboard", .width = width, .height = height, .offScreen = true});
    }

    void checkEvening() {
        // Without the lobby nothing is measured: the day gets no line in the evenings file, and
        // m_memory keeps its last value.
        if (!m_player.returnToLobby()) return;
        m_game.run(10);
        std::ofstream badges(m_folder + "/calls", std::ios::app);
        for (const std::string& point : CuriousBot::badgePaths()) badges << point << '\n';
        for (const std::string& fault : findWrongAmounts(m_game)) recordFault(fault);

        // Requests that the bad network left unanswered get this time to finish, so that their
        // retries don't count as endless ones below.
        constexpr int untilRetriesEnd = 120;
        m_game.run(untilRetriesEnd);
        // Holds the server's counts before the waiting time; the difference afterwards is what the
        // idle game sent. Up to 4 requests of a command in the two minutes are accepted, and the
        // fifth makes a fault.
        std::map<int, int> requestCounts;
        constexpr int firstCommand = 10000, lastCommand = 13000, minutes = 2;
        for (int command = firstCommand; command < lastCommand; ++command)
            requestCounts[command] = m_game.server().requestCount(command);
        m_game.run(60 * minutes);
        for (const auto& [command, times] : requestCounts) {
            const int now = m_game.server().requestCount(command) - times;
            // A friend may have invited the player to a fight, which sends these requests regularly.
            const bool isRegular = command == CG_Heartbeat_Rqst::wCmd || command == CG_Fight_Refresh_Rqst::wCmd;
            if (now > 2 * minutes && !isRegular)
                recordFault("request " + std::to_string(command) + " is repeated endlessly: " + std::to_string(now));
        }
        for (const std::string& line : std::exchange(m_lines, {}))
            recordFault("the log, without network faults: " + line);

        // Has to come before the measurement, or textures that the driver still holds would look
        // like growing memory.
        freeTextures();
        m_memory = ownMegabytes();
        int cards = 0, heroes = 0, levels = 0;
        // Both sums and the count of heroes depend on the one condition, as commas join them. A
        // hero counts from level 1, but cards of heroes at level 0 are added too.
        for (const auto& [id, item] : ItemProxy::inst().itemDatas)
            if (id > 20000 && id < 30000) heroes += item.level > 0, levels += item.level, cards += item.count;
        const gameData& own = gameDataPorx::inst()._data;
        // One line of 14 numbers. printEvenings reads them by position, so a new or moved value
        // has to be changed there as well, along with its number of columns.
        std::ofstream(m_folder + "/evenings", std::ios::app)
            << m_day + 1 << ' ' << m_player.fights << ' ' << m_player.wins << ' ' << own.coin << ' ' << own.gems << ' '
            << own.cup << ' ' << own.rankMax << ' ' << own.level << ' ' << heroes << ' ' << levels << ' ' << cards
            << ' ' << engine::StoreLedger().payments().size() << ' ' << static_cast<int>(m_memory) << ' '
            << std::filesystem::file_size(m_folder + "/server.db") / 1024 << '\n';
        // Each line thus holds only the fights since the evening before, and printEvenings adds
        // them up.
        m_player.fights = m_player.wins = 0;
    }

    const PlayerHabits& m_habits;
    const std::string m_folder;
    const int m_days;
    int m_day;
    std::mt19937 m_random;
    TestGame m_game;
    CuriousBot m_player;
    bool m_isQuiet = true;
    double m_memoryAtFirst = 0, m_memory = 0;  // MB, measured in the evening
    std::vector<std::string> m_lines;
    std::map<std::string, int> m_faultCounts;
};

// Starts the game again and again, each time in its own process, until the days are over.
void playSeason(const PlayerHabits& habits, const std::string& folder, int days, unsigned seed) {
    std::filesystem::create_directories(folder);
    int runsWithoutProgress = 0;
    // Gives up after ten runs in a row that finish no day; any finished day sets the count back to
    // 0.
    for (unsigned run = 0; numberIn(folder + "/day") < days && runsWithoutProgress < 10; ++run) {
        const int64_t before = numberIn(folder + "/day");
        const bool hasSucceeded = TestGame::runInOtherProcess([&] {
            // Another seed for each run, so that a repeated day takes a different course instead
            // of being killed at the same tap again.
            engine::seedRandom(seed + run);
            // The object is leaked on purpose: the process ends without closing anything, like a killed game.
            (new GameRun(habits, folder, days, seed + run))->playDays();
            return true;
        });
        if (!hasSucceeded)
            std::ofstream(folder + "/faults", std::ios::app) << "crash\tthe game crashed\trun " << run << '\n';
        runsWithoutProgress = numberIn(folder + "/day") == before ? runsWithoutProgress + 1 : 0;
    }
    // Above 0 only if the loop gave up, since a run that reaches the last day has made progress.
    if (runsWithoutProgress > 0)
        std::ofstream(folder + "/faults", std::ios::app) << "stuck\tten runs of the game finished no day\t\n";
}

// Prints the badges that remained in the evenings, after the player had followed them all.
void printBadges(const std::string& folder) {
    std::map<std::string, int> evenings;
    std::ifstream file(folder + "/calls");
    // Every evening adds one line for each remaining badge, so the number of equal lines is the
    // number of evenings.
    for (std::string point; std::getline(file, point);) ++evenings[point];
    std::printf("badges that remained, and in how many evenings:");
    for (const auto& [point, times] : evenings) std::printf(" %s %d,", point.c_str(), times);
    std::puts("");
}

// Prints the faults, and returns false if there were any.
bool printFaults(const std::string& folder) {
    std::map<std::string, std::pair<int, std::string>> kinds;
    std::ifstream file(folder + "/faults");
    for (std::string line; std::getline(file, line);) {
        // Without a tab, as when a fault's text contains a line break, tab is npos: the whole line
        // becomes the kind, and since npos + 1 wraps to 0, also the text.
        const size_t tab = line.find('\t');
        auto& [times, first] = kinds[line.substr(0, tab)];
        if (++times == 1) first = line.substr(tab + 1);
    }
    for (const auto& [kind, reportFault] : kinds)
        std::printf("%4d x %s\n", reportFault.first, reportFault.second.c_str());
    return kinds.empty();
}

void printEvenings(const PlayerHabits& habits, const std::string& folder) {
    std::printf("\n%s\n%5s %7s %5s %7s %6s %6s %5s %6s %7s %7s %6s %9s %5s %6s\n", habits.name, "day", "fights", "won",
                "gold", "gems", "cups", "rank", "level", "heroes", "levels", "cards", "payments", "MB", "KB");
    std::ifstream file(folder + "/evenings");
    int fights = 0, wins = 0;
    for (std::string line; std::getline(file, line);) {
        std::istringstream words(line);
        std::vector<int> all;
        for (int number = 0; words >> number;) all.push_back(number);
        constexpr size_t columns = 14;
        // Skips a line that is incomplete, for example one cut off when the process ended.
        if (all.size() != columns) continue;
        fights += all[1], wins += all[2];
        // Prints day 1 and every fifth day. The sums are updated before this, so the row for day 5
        // includes the fights of days 2 to 4.
        if (all[0] != 1 && all[0] % 5 != 0) continue;
        std::printf("%5d %7d %5d %7d %6d %6d %5d %6d %7d %7d %6d %9d %5d %6d\n", all[0], fights, wins, all[3], all[4],
                    all[5], all[6], all[7], all[8], all[9], all[10], all[11], all[12], all[13]);
    }
}

}  // namespace

int main(int count, char** arguments) {
    const int days = count > 1 ? std::atoi(arguments[1]) : 60;
    const unsigned seed = count > 2 ? static_cast<unsigned>(std::atoi(arguments[2])) : 1;
    // A given folder that already holds a season is continued from its saved day, and its earlier
    // faults are printed and counted again.
    const char* givenFolder = std::getenv("HALFBOARD_SEASON");
    const std::string folder =
        givenFolder ? givenFolder : std::filesystem::temp_directory_path() / ("season-" + std::to_string(getpid()));
    engine::Log::setQuiet(true);
    // Set before the fork, so that every child process inherits it.
    keepsJournal = true;
    std::vector<pid_t> seasons;
    for (const PlayerHabits& habits : players) {
        const pid_t child = fork();
        if (child == 0) {
            // The factor keeps the runs of different seeds apart: seed 1 uses 1000, 1001 and so
            // on, and seed 2 begins at 2000.
            playSeason(habits, folder + "/" + habits.name, days, seed * 1000);
            // Keeps the child from going on with this loop and forking players itself, and skips
            // the exit handlers it inherited.
            _exit(0);
        }
        seasons.push_back(child);
    }
    // The exit status isn't needed, as each player's results and crashes are in the files of his
    // folder.
    for (const pid_t one : seasons) waitpid(one, nullptr, 0);
    bool isGood = true;
    // printFaults stands before the &&, so the faults of later players are printed even after one
    // has failed.
    for (const PlayerHabits& habits : players) isGood = printFaults(folder + "/" + habits.name) && isGood;
    for (const PlayerHabits& habits : players) {
        printEvenings(habits, folder + "/" + habits.name);
        printBadges(folder + "/" + habits.name);
    }
    // With faults, the temporary folder stays, so that the screenshots named in the output can be
    // opened.
    if (!givenFolder && isGood) std::filesystem::remove_all(folder);
    return isGood ? 0 : 1;
}
