// season 60: sixty days of three players, each with his own language and habits, who tap whatever can be tapped, fight,
// buy, join, claim, forget and come back, over a network that loses, delays, doubles and damages, while the game, the
// server and the device end at random. Each evening is looked at: what a player owns is what the server gave less what
// it took, and what his screen says; every window had a way out and every red point something behind it; nothing is
// asked for ever; and memory is as on the first day. Prints what was wrong, and what evenings are worth. The folder
// named in HALFBOARD_SEASON keeps players and pictures.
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

#include "bench/season/curious.h"
#include "bench/season/journal.h"
#include "client/core/time_utils.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "common/messages/fight.h"
#include "common/messages/rewards.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "engine/device/device.h"
#include "engine/sdk/native_sdk.h"
#include "engine/sdk/store_ledger.h"

namespace {

struct Person {
    const char* name;
    const char* language;
    int fights, taps;   // of a day
    int daysAway;       // comes back after up to so many
    int daysToPayment;  // 0: never pays
};
constexpr int width = 270, height = 480;
constexpr Person people[] = {{"plays a little", "English", 3, 60, 3, 0},
                             {"plays a lot", "ChineseSimplified", 10, 120, 0, 0},
                             {"pays", "ChineseTraditional", 5, 100, 1, 4}};

double ownMegabytes() {
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;) {
        double kilobytes = 0;
        if (word == "RssAnon:" && status >> kilobytes) return kilobytes / 1024;
    }
    return 0;
}

int64_t numberIn(const std::string& file) {
    int64_t number = 0;
    std::ifstream(file) >> number;
    return number;
}

// What the screen tells him of himself.
std::map<std::string, int> shown() {
    const gameData& own = gameDataPorx::inst()._data;
    std::map<std::string, int> all = {
        {"gold", own.coin}, {"gems", own.gems},   {"cups", own.cup},      {"guild coins", own.guildCoin},
        {"rank", own.rank}, {"level", own.level}, {"experience", own.exp}};
    for (const auto& [id, item] : ItemProxy::inst().itemDatas) {
        if (item.count > 0) all["item " + std::to_string(id)] = item.count;
        if (item.level > 0) all["level of " + std::to_string(id)] = item.level;
    }
    return all;
}

// From one start of the game to its end, whatever ends it.
class Life {
  public:
    Life(const Person& person, std::string folder, int days, unsigned seed)
        : m_person(person),
          m_folder(std::move(folder)),
          m_days(days),
          m_day(static_cast<int>(numberIn(m_folder + "/day"))),
          m_dice(seed),
          m_game({.folder = m_folder,
                  .language = person.language,
                  .width = width,
                  .height = height,
                  .server = [](server::Options& options) { options.residents = 300; }}),
          m_player(m_game, seed, m_folder + "/tapped") {
        m_game.picturesFolder = m_folder + "/pictures";
        m_player.fault = [this](const std::string& what) { note(what); };
        engine::Log::lines().add([this](const engine::LogLine& line) {
            const bool ownTap = line.text.find("tap") != std::string::npos;
            if (line.type == engine::LogType::Exception ||
                (line.type == engine::LogType::Error && !ownTap && m_isQuiet))
                m_lines.push_back(line.text);
        });
    }

    void live() {
        if (!m_game.enterGame()) return note("the game doesn't start");
        const int born = m_day;
        while (m_day < m_days) {
            if (!liveADay()) return;
            if (m_day == born) m_memoryAtFirst = m_memory;
            constexpr double growth = 40;
            if (m_memory > m_memoryAtFirst + growth)
                note("memory grew from " + std::to_string(static_cast<int>(m_memoryAtFirst)) + " to " +
                     std::to_string(static_cast<int>(m_memory)) + " MB in " + std::to_string(m_day - born) + " days");
            std::ofstream(m_folder + "/day") << ++m_day;
        }
    }

  private:
    bool chance(int of) { return m_dice() % static_cast<unsigned>(of) == 0; }

    void note(const std::string& what) {
        const std::string kind = std::regex_replace(what, std::regex("[0-9]+"), "N");
        std::ofstream file(m_folder + "/faults", std::ios::app);
        const bool isNew = ++m_noted[kind] == 1;
        file << kind << '\t' << what << '\t' << m_person.name << ", day " << m_day + 1
             << (isNew ? ", " + m_game.picture("day" + std::to_string(m_day + 1) + "-" + std::to_string(m_noted.size()))
                       : "")
             << '\n';
    }

    void troubled(bool isBad) {
        m_isQuiet = !isBad;
        m_game.server().misbehave(isBad ? FightPlayer::badNetwork(m_dice()) : server::Misbehaviour{});
    }

    void sleep(int seconds) {
        m_game.debug({"time " + std::to_string(seconds)});
        NetManager::inst().CatchUpHandler.raise();
        m_game.run(2);
    }

    // False: an accident has ended the game, or the device.
    bool liveADay() {
        const int payments = static_cast<int>(engine::StoreLedger().payments().size());
        const bool mayPay = m_person.daysToPayment > 0 && payments <= m_day / m_person.daysToPayment;
        engine::NativeSdk::choices().payment =
            mayPay ? engine::NativeSdk::Payment::Done : engine::NativeSdk::Payment::Refused;
        troubled(true);
        for (int session = 0; session < 2; ++session) {
            m_player.followRedPoints();
            for (int i = 0; i < m_person.fights / 2 + (session & m_person.fights); ++i) m_player.battle();
            for (int i = 0; i < m_person.taps / 2; ++i) {
                m_player.step();
                if (chance(400)) m_game.restartServer();
                if (chance(600)) return false;
            }
            for (const std::string& line : std::exchange(m_lines, {})) note("the log: " + line);
            if (session == 0) sleep(6 * 3600);
        }
        troubled(false);
        m_player.followRedPoints();
        lookBack();
        m_player.remember();
        const int64_t now = TimeUtils::ServerTime(), day = 86400, morning = 8 * 3600;
        const int away =
            m_person.daysAway > 0 ? static_cast<int>(m_dice() % static_cast<unsigned>(m_person.daysAway + 1)) : 0;
        sleep(static_cast<int>(day - now % day + morning + away * day));
        return true;
    }

    // As a device does to whom nobody looks at: without a screen, what a picture was drawn with would stay for good.
    void takeBackPictures() {
        engine::Device::open({.title = "Halfboard", .width = width, .height = height, .offScreen = true});
    }

    void lookBack() {
        if (!m_player.goHome()) return;
        m_game.run(10);
        std::ofstream calls(m_folder + "/calls", std::ios::app);
        for (const std::string& point : Curious::redPoints()) calls << point << '\n';
        const std::map<std::string, int> before = shown();
        CG_User_Data_Rqst().Send(0);
        CG_Item_Data_Rqst().Send(0);
        m_game.run(3);
        for (const auto& [name, amount] : shown()) {
            const auto old = before.find(name);
            if (old == before.end() || old->second != amount)
                note("his screen said " + std::to_string(old == before.end() ? 0 : old->second) + " " + name +
                     ", and he has " + std::to_string(amount));
        }
        m_game.debug({"journal 1"});
        if (!wrongInJournal.empty()) note("the journal: " + wrongInJournal);

        constexpr int asLongAsAnythingIsTried = 120;
        m_game.run(asLongAsAnythingIsTried);
        std::map<int, int> asked;
        constexpr int firstCommand = 10000, lastCommand = 13000, minutes = 2;
        for (int command = firstCommand; command < lastCommand; ++command)
            asked[command] = m_game.server().requestCount(command);
        m_game.run(60 * minutes);
        for (const auto& [command, times] : asked) {
            const int now = m_game.server().requestCount(command) - times;
            // A friend may have taken him into a fight.
            const bool isPulse = command == CG_Heartbeat_Rqst::wCmd || command == CG_Fight_Refresh_Rqst::wCmd;
            if (now > 2 * minutes && !isPulse)
                note("request " + std::to_string(command) + " is asked for again and again: " + std::to_string(now));
        }
        for (const std::string& line : std::exchange(m_lines, {})) note("the log, quiet: " + line);

        takeBackPictures();
        m_memory = ownMegabytes();
        int cards = 0, heroes = 0, levels = 0;
        for (const auto& [id, item] : ItemProxy::inst().itemDatas)
            if (id > 20000 && id < 30000) heroes += item.level > 0, levels += item.level, cards += item.count;
        const gameData& own = gameDataPorx::inst()._data;
        std::ofstream(m_folder + "/evenings", std::ios::app)
            << m_day + 1 << ' ' << m_player.fights << ' ' << m_player.wins << ' ' << own.coin << ' ' << own.gems << ' '
            << own.cup << ' ' << own.rankMax << ' ' << own.level << ' ' << heroes << ' ' << levels << ' ' << cards
            << ' ' << engine::StoreLedger().payments().size() << ' ' << static_cast<int>(m_memory) << ' '
            << std::filesystem::file_size(m_folder + "/server.db") / 1024 << '\n';
        m_player.fights = m_player.wins = 0;
    }

    const Person& m_person;
    const std::string m_folder;
    const int m_days;
    int m_day;
    std::mt19937 m_dice;
    Practice m_game;
    Curious m_player;
    bool m_isQuiet = true;
    double m_memoryAtFirst = 0, m_memory = 0;  // in MB, in the evening
    std::vector<std::string> m_lines;
    std::map<std::string, int> m_noted;
};

// Life after life, each in a process of its own, until the days are over.
void playSeason(const Person& person, const std::string& folder, int days, unsigned seed) {
    std::filesystem::create_directories(folder);
    int hopeless = 0;
    for (unsigned life = 0; numberIn(folder + "/day") < days && hopeless < 10; ++life) {
        const int64_t before = numberIn(folder + "/day");
        const bool went = Practice::earlier([&] {
            engine::seedRandom(seed + life);
            // It ends as a killed game does: nothing is closed.
            (new Life(person, folder, days, seed + life))->live();
            return true;
        });
        if (!went) std::ofstream(folder + "/faults", std::ios::app) << "crash\tthe game crashed\tlife " << life << '\n';
        hopeless = numberIn(folder + "/day") == before ? hopeless + 1 : 0;
    }
    if (hopeless > 0) std::ofstream(folder + "/faults", std::ios::app) << "stuck\tno day ends any more\t\n";
}

// What still calls in the evening, when he has followed it all: something that he can't have, or doesn't want.
void tellRedPoints(const std::string& folder) {
    std::map<std::string, int> evenings;
    std::ifstream file(folder + "/calls");
    for (std::string point; std::getline(file, point);) ++evenings[point];
    std::printf("red points in the evening:");
    for (const auto& [point, times] : evenings) std::printf(" %s %d,", point.c_str(), times);
    std::puts("");
}

// False when there were any.
bool tellFaults(const std::string& folder) {
    std::map<std::string, std::pair<int, std::string>> kinds;
    std::ifstream file(folder + "/faults");
    for (std::string line; std::getline(file, line);) {
        const size_t tab = line.find('\t');
        auto& [times, first] = kinds[line.substr(0, tab)];
        if (++times == 1) first = line.substr(tab + 1);
    }
    for (const auto& [kind, fault] : kinds) std::printf("%4d x %s\n", fault.first, fault.second.c_str());
    return kinds.empty();
}

void tellEvenings(const Person& person, const std::string& folder) {
    std::printf("\n%s\n%5s %7s %5s %7s %6s %6s %5s %6s %7s %7s %6s %9s %5s %6s\n", person.name, "day", "fights", "won",
                "gold", "gems", "cups", "rank", "level", "heroes", "levels", "cards", "payments", "MB", "KB");
    std::ifstream file(folder + "/evenings");
    int fights = 0, wins = 0;
    for (std::string line; std::getline(file, line);) {
        std::istringstream words(line);
        std::vector<int> all;
        for (int number = 0; words >> number;) all.push_back(number);
        constexpr size_t columns = 14;
        if (all.size() != columns) continue;
        fights += all[1], wins += all[2];
        if (all[0] != 1 && all[0] % 5 != 0) continue;
        std::printf("%5d %7d %5d %7d %6d %6d %5d %6d %7d %7d %6d %9d %5d %6d\n", all[0], fights, wins, all[3], all[4],
                    all[5], all[6], all[7], all[8], all[9], all[10], all[11], all[12], all[13]);
    }
}

}  // namespace

int main(int count, char** arguments) {
    const int days = count > 1 ? std::atoi(arguments[1]) : 60;
    const unsigned seed = count > 2 ? static_cast<unsigned>(std::atoi(arguments[2])) : 1;
    const char* kept = std::getenv("HALFBOARD_SEASON");
    const std::string home =
        kept ? kept : std::filesystem::temp_directory_path() / ("season-" + std::to_string(getpid()));
    engine::Log::setQuiet(true);
    std::vector<pid_t> seasons;
    for (const Person& person : people) {
        const pid_t child = fork();
        if (child == 0) {
            playSeason(person, home + "/" + person.name, days, seed * 1000);
            _exit(0);
        }
        seasons.push_back(child);
    }
    for (const pid_t one : seasons) waitpid(one, nullptr, 0);
    bool isGood = true;
    for (const Person& person : people) isGood = tellFaults(home + "/" + person.name) && isGood;
    for (const Person& person : people) {
        tellEvenings(person, home + "/" + person.name);
        tellRedPoints(home + "/" + person.name);
    }
    if (!kept && isGood) std::filesystem::remove_all(home);
    return isGood ? 0 : 1;
}
