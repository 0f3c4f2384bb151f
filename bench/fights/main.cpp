/*
 * Plays fights between bots, simulates new players on server states of their own, and turns both
 * into statistics and checks with limits. The rules are read once and shared, unchanged, by the
 * threads that play the bots' fights. Threads write to separate elements and are joined before
 * anyone reads the results, so the report needs no locks. The report adds up the bots' fights when
 * it is constructed, but computes the new players' figures only while printing. Each missed limit
 * is remembered, and the exit code is 1 if there was one.
 */
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <iterator>
#include <map>
#include <ranges>
#include <set>
#include <string>
#include <thread>
#include <utility>

#include "bench/fights/newcomer.h"
#include "server/fight/bot.h"
#include "server/fight/round.h"
#include "server/requests.h"
#include "tools/source_dir.h"

// fights 1000 [--seed 7]: checks the balance of the design tables by fights between bots, equally many at each rank,
// with typical teams. Then new players are simulated on the real server. Prints statistics, and at the end the checks
// that failed.
using namespace fight;

namespace {

// Indexed by a hero's quality, which runs from 1 to 3 in the report, so the first entry is only a
// placeholder.
const char* const qualities[] = {"", "general", "rare", "legend"};

// An average player: sees lines of up to six pieces and takes the strongest, without planning.
constexpr BotStrength averagePlayer{.longestLine = 6, .simulatedLines = 1};
// An experienced player, who also tries to pull the rival's heroes over the fence, so that they change sides.
constexpr BotStrength experienced{.longestLine = 9, .errorShare = 0.1f, .simulatedLines = 8};
// This error share is 10,000 times that of the experienced player, so that chance rather than
// strength decides which line is taken.
constexpr BotStrength randomPlayer{.longestLine = 3, .errorShare = 1e3, .simulatedLines = 1};
constexpr BotStrength hastyPlayer{.longestLine = 4, .errorShare = 1e3, .simulatedLines = 1};
constexpr Newcomer newcomers[] = {
    {"levels up all heroes", Newcomer::LevelUps::AllHeroes, averagePlayer},
    {"levels up one hero at each rank", Newcomer::LevelUps::OneHeroPerRank, averagePlayer},
    {"buys half of the cards", Newcomer::LevelUps::WithBoughtCards, averagePlayer},
    {"also pulls heroes over the fence", Newcomer::LevelUps::AllHeroes, experienced},
    {"draws any three pieces", Newcomer::LevelUps::AllHeroes, randomPlayer},
    {"levels up only the team", Newcomer::LevelUps::TeamOnly, averagePlayer},
    {"draws any three or four pieces, and levels up nobody", Newcomer::LevelUps::None, hastyPlayer}};
// Positions in newcomers. Whoever inserts or moves an entry there must adapt these numbers, or
// printNewcomers applies its limits to the wrong players.
constexpr size_t levelsAll = 0, levelsOnePerRank = 1, buysCards = 2, pullsHeroes = 3, drawsRandomly = 4, levelsTeam = 5,
                 levelsNone = 6;
// The simulation gets this as its last rank, and the tables and checks of new players end with it,
// too.
constexpr int lastNewcomerRank = 8;

// The fights of several new players, one list for each.
using Players = std::vector<std::vector<NewcomerFight>>;

// New players of the table "first evenings": each way to draw lines is combined with each way to level up heroes. The
// one who levels up least comes first.
constexpr std::pair<const char*, Newcomer::LevelUps> levelUpHabits[] = {{"nobody", Newcomer::LevelUps::None},
                                                                        {"the team", Newcomer::LevelUps::TeamOnly},
                                                                        {"all", Newcomer::LevelUps::AllHeroes}};
constexpr std::pair<const char*, BotStrength> drawingHabits[] = {
    {"lines of six", averagePlayer}, {"any three or four pieces", hastyPlayer}, {"any three pieces", randomPlayer}};
// The level-up habit changes fastest, and printFirstEvenings relies on this order to find the
// habits of an entry: with three of each, entry 5 has drawing habit 5 / 3 = 1 and level-up habit 5
// % 3 = 2, so it draws any three or four pieces and levels up all heroes.
std::vector<Newcomer> firstEveningPlayers() {
    std::vector<Newcomer> all;
    for (const auto& [name, strength] : drawingHabits)
        for (const auto& [who, levelUps] : levelUpHabits) all.push_back({name, levelUps, strength});
    return all;
}

// What the report needs to know about one fight. Players are numbered 0 and 1, in winner, first
// and stronger as well as in the arrays. If both bots are equally strong, stronger stays -1, which
// matches neither player.
struct Result {
    int rank = 1, rounds = 0, skillCasts = 0, winner = 0, first = 0, stronger = -1;
    std::vector<OneHero> heroes[2];
    std::set<int> skills[2], events, buffs;
};

// Counts how many of all cases were won, or met another condition. Without cases the percentage is
// 0 instead of a division by zero, so a check of an empty share sees 0.
struct Share {
    int won = 0, all = 0;
    void add(bool isWon) {
        won += isWon;
        ++all;
    }
    double percent() const { return all ? 100.0 * won / all : 0; }
};

// The rulebook calls this function with the name of a table and gets the file's text, which is
// empty if the file can't be opened. The rules are const, because several threads use them at
// once.
std::shared_ptr<const Rulebook> readRules() {
    return std::make_shared<const Rulebook>([](const std::string& table) {
        std::ifstream file(sourceDir() + "/content/tables/" + table + ".csv");
        return std::string(std::istreambuf_iterator<char>(file), {});
    });
}

// To be called after each move. Events and skills are taken from the fight's event list, but buffs
// from the state after the move, so a buff that appears and ends within the same move isn't
// recorded.
void recordEvents(const Fight& fight, int mover, Result& result) {
    for (const RoundEvent& event : fight.events()) {
        result.events.insert(static_cast<int>(event.eventType));
        // A new object of this type already carries its event type, which is compared first, so
        // only matching events are read. The skill is credited to the player who moved.
        RoundEvent_ReleaseSkill release;
        if (event.eventType == release.eventType && ReadRoundEvent(event, release))
            ++result.skillCasts, result.skills[mover].insert(release.skillId);
    }
    // The condition on the hero is part of the loop, so cells without a hero are skipped entirely.
    for (const Cell& cell : fight.state().cells)
        for (int buff = firstBuff; cell.hero && buff <= lastBuff; ++buff)
            if (cell.buffs[buff]) result.buffs.insert(buff);
    for (const Side& side : fight.state().sides)
        for (int buff = firstBuff; buff <= lastBuff; ++buff)
            if (side.buffs[buff]) result.buffs.insert(buff);
}

// Plays one fight, which depends only on the rules and these arguments: the dice, the setup and
// both participants get their seeds from the given one.
Result playOne(const std::shared_ptr<const Rulebook>& rules, uint64_t seed, bool isUnequal) {
    Dice dice(seed);
    const int ranks = static_cast<int>(rules->ranks.size());
    // An unequal fight leaves out the two highest ranks, because the stronger bot chooses its
    // moves as if it were two ranks higher. With 10 ranks, it takes place at ranks 1 to 8, so the
    // stronger bot plays at most like rank 10.
    Result result{.rank = 1 + dice.roll(isUnequal ? ranks - 2 : ranks)};
    if (isUnequal) result.stronger = dice.roll(2);
    FightSetup setup{.seed = seed};
    for (FightParticipant& participant : setup.participants) {
        // Both participants are created for the same rank, even in an unequal fight, where only
        // the choice of moves differs. Their seeds differ from each other and from those of
        // neighbouring fights: seed 5 gives 11 and 10, seed 6 gives 13 and 12.
        participant = createBotPlayer(*rules, result.rank, seed * 2 + (&participant == setup.participants)).participant;
    }
    Fight fight(rules, setup);
    result.first = fight.mover();
    while (!fight.isOver()) {
        const int mover = fight.mover();
        // Between equal bots, stronger is -1 and never equals the mover, so nobody gets the two
        // extra ranks.
        fight.play(mover, chooseBotMove(fight, result.rank + (mover == result.stronger ? 2 : 0)));
        recordEvents(fight, mover, result);
    }
    result.rounds = fight.roundId();
    result.winner = fight.winner();
    for (const int player : {0, 1}) result.heroes[player] = fight.heroes(player);
    return result;
}

// Plays this many fights between equal bots, and as many against a stronger bot.
std::vector<Result> playAll(const std::shared_ptr<const Rulebook>& rules, int fights, uint64_t seed) {
    std::vector<Result> results(static_cast<size_t>(fights) * 2);
    // Hands out the numbers of the fights. Each number goes to exactly one thread, which writes
    // only that element of the results, so they need no lock.
    std::atomic<int> next = 0;
    const auto work = [&] {
        // The seed depends on the fight's number and not on the thread, so a run can be repeated
        // whatever the order of the threads. With --seed 1, fight 5 gets 1000008. For 1000 fights,
        // the numbers 0 to 999 are equal fights and 1000 to 1999 unequal ones.
        for (int i = next++; i < fights * 2; i = next++)
            results[static_cast<size_t>(i)] = playOne(rules, seed * 1000003 + static_cast<uint64_t>(i), i >= fights);
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) threads.emplace_back(work);
    for (std::thread& thread : threads) thread.join();
    return results;
}

// Simulates several new players of each kind, one after another. Each kind has its own server, with its own residents.
std::vector<Players> playNewcomers(const std::vector<Newcomer>& kinds, int players, int mostFights, uint64_t seed) {
    // Gets its full size first, so that each thread can append to the list of its own kind without
    // moving the others.
    std::vector<Players> all(kinds.size());
    std::vector<std::thread> threads;
    for (size_t kind = 0; kind < all.size(); ++kind)
        threads.emplace_back([&, kind] {
            constexpr int64_t startOnMonday = 1'799'625'600'000;
            // Gives each kind a different seed within a call: with seed 1 and seven kinds, these
            // are 8 to 14, and seed 2 continues with 15 to 21.
            server::ServerState serverState({.content = sourceDir() + "/content",
                                             .data = sourceDir() + "/server/data",
                                             .quiet = true,
                                             .residents = 300,
                                             .seed = static_cast<unsigned>(seed * kinds.size() + kind + 1)});
            // With a fixed time, the simulation doesn't depend on when the program runs.
            serverState.fixedTime = startOnMonday;
            // If the state can't be opened, this kind's list stays empty, and the report treats it
            // like a kind without fights.
            if (!server::openServerState(serverState)) return;
            while (server::runJobs(serverState)) continue;
            for (int i = 0; i < players; ++i)
                all[kind].push_back(playNewcomer(serverState, kinds[kind], lastNewcomerRank, mostFights));
        });
    for (std::thread& thread : threads) thread.join();
    return all;
}

// Keeps references to the rules and to both lists of new players, so these must outlive the
// report. The bots' results are only read by the constructor. The ranks get one more element than
// needed, so that a rank can serve as an index from 1 on.
class Report {
  public:
    Report(const Rulebook& rules, const std::vector<Result>& results, const std::vector<Players>& newcomers,
           const std::vector<Players>& firstEvenings)
        : m_rules(rules), m_newcomers(newcomers), m_firstEvenings(firstEvenings), m_ranks(rules.ranks.size() + 1) {
        for (const Result& result : results) add(result);
    }

    // Returns the program's exit code. The failures have to be printed last, because the sections
    // before add to them while they print.
    int print() {
        printLengths();
        check("fights won by the player who begins, percent", m_first.percent(), 47, 53);
        check("fights won by a bot two ranks stronger, percent", m_stronger.percent(), 65, 80);
        printNewcomers();
        printFirstEvenings();
        printHeroes();
        printSkills();
        printMissing();
        for (const std::string& fault : m_faults) std::printf("FAILED: %s\n", fault.c_str());
        return m_faults.empty() ? 0 : 1;
    }

  private:
    struct Rank {
        int fights = 0, rounds = 0, skillCasts = 0, usualLength = 0;
        Share first, stronger;
    };

    void add(const Result& result) {
        Rank& rank = m_ranks[static_cast<size_t>(result.rank)];
        // Only unequal fights count here, but those below count fights of both sorts.
        if (result.stronger >= 0) {
            m_stronger.add(result.winner == result.stronger);
            rank.stronger.add(result.winner == result.stronger);
        }
        rank.fights += 1;
        rank.rounds += result.rounds;
        rank.skillCasts += result.skillCasts;
        rank.usualLength += result.rounds >= 8 && result.rounds <= 20;
        rank.first.add(result.winner == result.first);
        constexpr int playsToWin = 3;  // below this rank, bots choose bad lines, so the first turn matters more
        if (result.rank >= playsToWin) m_first.add(result.winner == result.first);
        for (const int player : {0, 1}) {
            for (const OneHero& hero : result.heroes[player]) {
                // If both players own the same hero, a decided fight adds a win and a loss to it,
                // which pulls its share towards 50 percent.
                m_heroes[hero.heroId].add(result.winner == player);
                m_qualities[m_rules.heroes.at(hero.heroId).quality].add(result.winner == player);
            }
            // The skills are a set, so a skill counts once for a player in a fight, however often
            // it was cast.
            for (const int skill : result.skills[player]) m_skills[skill].add(result.winner == player);
        }
        m_events.insert(result.events.begin(), result.events.end());
        m_buffs.insert(result.buffs.begin(), result.buffs.end());
    }

    // Prints a value with its allowed range and remembers the line as a failure if the value lies
    // outside. Both ends are allowed. The exact value is compared, not the printed one: with a
    // limit of 53, a value of 53.04 fails although it is shown as 53.0.
    void check(const std::string& what, double value, double least, double most) {
        char text[160];
        std::snprintf(text, sizeof text, "%s: %.1f (allowed: %g to %g)", what.c_str(), value, least, most);
        std::puts(text);
        if (value < least || value > most) m_faults.push_back(text);
    }

    void printLengths() {
        std::puts("rank  rounds  8 to 20  skills  first to move wins  stronger bot wins");
        int rounds = 0, usualLength = 0, fights = 0;
        for (size_t i = 1; i < m_ranks.size(); ++i) {
            const Rank& rank = m_ranks[i];
            rounds += rank.rounds;
            usualLength += rank.usualLength;
            fights += rank.fights;
            // Also prevents a division by zero in the row. The two highest ranks have no unequal
            // fights, so their last column shows 0%.
            if (rank.fights == 0) continue;
            std::printf("%4zu  %6.1f  %6d%%  %6.1f  %17.0f%%  %16.0f%%\n", i, 1.0 * rank.rounds / rank.fights,
                        100 * rank.usualLength / rank.fights, 1.0 * rank.skillCasts / rank.fights, rank.first.percent(),
                        rank.stronger.percent());
        }
        check("rounds of a fight, average", 1.0 * rounds / std::max(fights, 1), 8, 20);
        check("fights with 8 to 20 rounds, percent", 100.0 * usualLength / std::max(fights, 1), 75, 100);
    }

    // Statistics of one kind of new players in these ranks.
    struct Statistics {
        // wins.all is also the number of fights that were selected. The levels are sums, which the
        // caller divides by it.
        Share wins, longFights;
        std::vector<int> rounds;
        int levels = 0, heroLevels = 0, rivalsHeroLevels = 0;
    };
    Statistics statisticsAt(size_t kind, int from, int to) const { return statisticsAt(m_newcomers[kind], from, to); }
    // Takes the fights of all these players together, whoever fought them, if their rank lies
    // between from and to, including both.
    static Statistics statisticsAt(const Players& players, int from, int to) {
        Statistics all;
        for (const NewcomerFight& fight : std::views::join(players)) {
            if (fight.rank < from || fight.rank > to) continue;
            all.wins.add(fight.isWon);
            all.longFights.add(fight.rounds >= 8);
            all.rounds.push_back(fight.rounds);
            all.levels += fight.level;
            all.heroLevels += fight.heroLevels;
            all.rivalsHeroLevels += fight.rivalsHeroLevels;
        }
        // Sorted so that printNewcomer can take the median from the middle.
        std::ranges::sort(all.rounds);
        return all;
    }

    void printNewcomer(size_t kind) const {
        std::printf(
            "\nnew player who %s\nrank  fights  wins  rounds  8 or more  level  hero levels  rivals' hero levels\n",
            newcomers[kind].name);
        constexpr int enoughFights = 50;
        for (int rank = 1; rank <= lastNewcomerRank; ++rank) {
            const Statistics statistics = statisticsAt(kind, rank, rank);
            const double fights = statistics.wins.all;
            // Leaves out ranks with too few fights for a meaningful average. This also guarantees
            // that rounds isn't empty when its middle element is read: with 50 fights, that is
            // element 25.
            if (fights < enoughFights) continue;
            std::printf("%4d  %6.0f  %3.0f%%  %6d  %8.0f%%  %5.1f  %11.1f  %19.1f\n", rank, fights,
                        statistics.wins.percent(), statistics.rounds[statistics.rounds.size() / 2],
                        statistics.longFights.percent(), statistics.levels / fights, statistics.heroLevels / fights,
                        statistics.rivalsHeroLevels / fights);
        }
    }

    void printNewcomers() {
        for (size_t kind = 0; kind < m_newcomers.size(); ++kind) printNewcomer(kind);
        std::puts("\nfights of new players, percent");
        check("  won at rank 1", statisticsAt(levelsAll, 1, 1).wins.percent(), 90, 100);
        for (int rank = 3; rank <= lastNewcomerRank; ++rank) {
            const Statistics statistics = statisticsAt(levelsAll, rank, rank);
            const std::string place = " at rank " + std::to_string(rank);
            check("  won" + place, statistics.wins.percent(), 55, 88);
            check("  8 rounds or longer" + place, statistics.longFights.percent(), 50, 100);
        }
        // The result of the player who levels up all heroes serves as a limit for the others:
        // those who do more must win at least as often, and those who do less at most as often. It
        // is rounded, so 77.6 becomes a limit of 78.
        const double usual = std::round(statisticsAt(levelsAll, 3, 7).wins.percent());
        check("  won at ranks 3 to 7", usual, 70, 85);
        check("  won at ranks 3 to 7 with bought cards", statisticsAt(buysCards, 3, 7).wins.percent(), usual, 95);
        check("  won at ranks 3 to 7 by pulling heroes over the fence", statisticsAt(pullsHeroes, 3, 7).wins.percent(),
              usual, 92);
        check("  won at ranks 3 to 7 with one hero level at each rank",
              statisticsAt(levelsOnePerRank, 3, 7).wins.percent(), 45, usual);
        check("  won at ranks 3 to 7 with lines of any three pieces", statisticsAt(drawsRandomly, 3, 7).wins.percent(),
              30, 60);
        check("  won at ranks 3 to 7 with level-ups of the team only", statisticsAt(levelsTeam, 3, 7).wins.percent(),
              55, usual);
        check("  won at rank 1 with lines of any pieces and no level-ups",
              statisticsAt(levelsNone, 1, 1).wins.percent(), 90, 100);
    }

    // Returns the percentage of players who lose all of their first three fights.
    static double lostFirstThree(const Players& players) {
        // Here, "won" counts the players who lost. Someone with fewer than three fights is judged
        // by those, and someone without fights counts as a loser, too, as none of their fights was
        // won.
        Share all;
        for (const auto& fights : players)
            all.add(std::ranges::none_of(fights | std::views::take(3), &NewcomerFight::isWon));
        return all.percent();
    }

    // Returns by how many percentage points the wins rise if players level up more heroes: the smallest such difference
    // in the first ranks.
    static double gainFromLevelUps(const Players& few, const Players& more) {
        constexpr int enoughFights = 100, earlyRanks = 3;
        // Starts at the highest possible difference. If each rank has too few fights on one side,
        // 100 is returned, which doesn't affect the minimum in printFirstEvenings. Gains of 10, 3
        // and -2 points at the three ranks give -2.
        double least = 100;
        for (int rank = 1; rank <= earlyRanks; ++rank) {
            const Share before = statisticsAt(few, rank, rank).wins, after = statisticsAt(more, rank, rank).wins;
            if (std::min(before.all, after.all) >= enoughFights)
                least = std::min(least, after.percent() - before.percent());
        }
        return least;
    }

    void printFirstEvenings() {
        std::puts("\nfirst evening: lines     levels up      wins at rank 1    2    3  lost the first three");
        double mostBeaten = 0, leastGain = 100;
        for (size_t i = 0; i < m_firstEvenings.size(); ++i) {
            const Players& players = m_firstEvenings[i];
            const size_t rising = i % std::size(levelUpHabits);
            const auto wins = [&](int rank) { return statisticsAt(players, rank, rank).wins.percent(); };
            std::printf("%-24s %-14s %13.0f%% %3.0f%% %3.0f%% %20.1f%%\n",
                        drawingHabits[i / std::size(levelUpHabits)].first, levelUpHabits[rising].first, wins(1),
                        wins(2), wins(3), lostFirstThree(players));
            mostBeaten = std::max(mostBeaten, lostFirstThree(players));
            // The entry before has the same drawing habit and the next lower level-up habit. Entry
            // 4 is compared with entry 3, but entry 3 with none, because entry 2 draws its lines
            // differently.
            if (rising > 0) leastGain = std::min(leastGain, gainFromLevelUps(m_firstEvenings[i - 1], players));
        }
        std::puts("new players of any kind");
        check("  lose all of their first three fights, at most so many percent", mostBeaten, 0, 1);
        // The lower limit is negative, so more level-ups may reduce the wins by up to six points
        // before this fails.
        check("  win more if they level up more heroes, at least so many percentage points", leastGain, -6, 100);
    }

    void printHeroes() {
        // Goes through the heroes once for each quality to group them. Only heroes that occurred
        // in a fight have an entry, so the others are neither listed nor checked.
        for (int quality = 1; quality <= 3; ++quality) {
            std::printf("\n%s heroes win %.1f %% of their fights; each hero, percent\n", qualities[quality],
                        m_qualities[quality].percent());
            for (const auto& [id, share] : m_heroes)
                if (m_rules.heroes.at(id).quality == quality)
                    check("  " + m_rules.heroes.at(id).name, share.percent(), 42, 58);
        }
    }

    void printSkills() {
        std::puts("\nfights won by players who cast a skill, percent, and the number of these fights");
        for (const auto& [id, share] : m_skills)
            std::printf("  %-20s %5.1f  %d\n", m_rules.skills.at(id).name.c_str(), share.percent(), share.all);
    }

    void printMissing() {
        std::puts("\nnever occurred in these fights");
        // A skill that some hero has must have been cast at least once, otherwise the run fails;
        // with few fights, this can happen by chance. A skill that no hero has is only mentioned.
        for (const auto& [id, skill] : m_rules.skills) {
            const auto hasIt = [&, skillId = id](const auto& hero) { return hero.second.skill == skillId; };
            if (m_skills.contains(id)) continue;
            const bool isOwned = std::any_of(m_rules.heroes.begin(), m_rules.heroes.end(), hasIt);
            std::printf("  %s%s\n", skill.name.c_str(), isOwned ? "" : ": no hero has it");
            if (isOwned) m_faults.push_back("no bot ever cast " + skill.name);
        }
        for (const auto& [id, buff] : m_rules.buffs)
            if (!m_buffs.contains(id)) std::printf("  buff %s\n", buff.name.c_str());
        // Tries all numbers in this range, as not each of them is an event: those without a name
        // are skipped. An event with a number above 99 would need a higher end here.
        for (int event = 1; event <= 99; ++event)
            if (const std::string name(RoundEventName(ERoundEventType{event}));
                !name.empty() && !m_events.contains(event))
                std::printf("  event %s\n", name.c_str());
    }

    const Rulebook& m_rules;
    const std::vector<Players>& m_newcomers;
    const std::vector<Players>& m_firstEvenings;
    std::vector<Rank> m_ranks;
    // m_first leaves out the lowest ranks, unlike the shares in m_ranks. m_qualities is indexed by
    // quality, so its element 0 stays unused.
    Share m_first, m_stronger, m_qualities[4];
    std::map<int, Share> m_heroes, m_skills;
    std::set<int> m_events, m_buffs;
    std::vector<std::string> m_faults;
};

}  // namespace

int main(int count, char** arguments) {
    int fights = 1000;
    uint64_t seed = 1;
    // An option without its value reaches the last branch, where atoi turns its text into 0, so
    // the usage is printed.
    for (int i = 1; i < count; ++i) {
        if (std::strcmp(arguments[i], "--seed") == 0 && i + 1 < count)
            seed = std::strtoull(arguments[++i], nullptr, 10);
        else
            fights = std::atoi(arguments[i]);
    }
    if (fights < 1) {
        std::puts("usage: fights [number of fights] [--seed number]");
        return 2;
    }
    const auto start = std::chrono::steady_clock::now();
    const std::shared_ptr<const Rulebook> rules = readRules();
    const std::vector<Result> results = playAll(rules, fights, seed);
    // The most fights that one new player plays. With 1000 fights, there are 50 players of each
    // kind for the long series and 200 for the first evenings; small numbers still give at least
    // one player.
    constexpr int manyEvenings = 50, oneEvening = 12;
    const std::vector<Players> players =
        playNewcomers({std::begin(newcomers), std::end(newcomers)}, std::max(fights / 20, 1), manyEvenings, seed);
    const std::vector<Players> firstEvenings =
        playNewcomers(firstEveningPlayers(), std::max(fights / 5, 1), oneEvening, seed);
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    std::printf("%d fights between equals and as many against a rival two ranks up, in %.1f s\n\n", fights,
                time.count());
    return Report(*rules, results, players, firstEvenings).print();
}
