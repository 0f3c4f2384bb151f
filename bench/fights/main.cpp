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
#include "server/answer.h"
#include "server/fight/bot.h"
#include "server/fight/round.h"
#include "tools/source_dir.h"

// Bots play whole fights, and the design tables are judged by them: `fights 1000 --seed 7`. Each rank comes up as often
// as any other, with the teams that are usual there. Then newcomers play on the real server, from their first rival on.
// The last lines say what doesn't hold, if anything.
using namespace fight;

namespace {

const char* const qualities[] = {"", "general", "rare", "legend"};

// Somebody who sees the lines of up to six pieces, takes the strongest one, and thinks of nothing else.
constexpr BotStrength person{.longestLine = 6, .tries = 1};
// He has learnt what the fence is good for.
constexpr BotStrength experienced{.longestLine = 9, .misjudges = 0.1f, .tries = 8};
constexpr BotStrength atRandom{.longestLine = 3, .misjudges = 1e3, .tries = 1};
constexpr BotStrength inHaste{.longestLine = 4, .misjudges = 1e3, .tries = 1};
constexpr Newcomer newcomers[] = {{"lets all heroes rise", Newcomer::Raises::WhatHeCan, person},
                                  {"lets one hero rise at each rank", Newcomer::Raises::OneHeroARank, person},
                                  {"buys half of his cards", Newcomer::Raises::WithBoughtCards, person},
                                  {"also pulls heroes over", Newcomer::Raises::WhatHeCan, experienced},
                                  {"draws any three pieces", Newcomer::Raises::WhatHeCan, atRandom},
                                  {"lets only the four rise who fight", Newcomer::Raises::HisTeam, person},
                                  {"draws in haste, and lets nobody rise", Newcomer::Raises::Nothing, inHaste}};
constexpr size_t raisesAll = 0, raisesFew = 1, buysCards = 2, pullsHeroes = 3, drawsAnything = 4, raisesTeam = 5,
                 raisesNobody = 6;
constexpr int newcomersRanks = 8;

// The fights of each who came.
using Lives = std::vector<std::vector<NewcomersFight>>;

// For their first evenings: each way to draw, with each way to let heroes rise, the least first.
constexpr std::pair<const char*, Newcomer::Raises> risings[] = {{"nobody", Newcomer::Raises::Nothing},
                                                                {"his team", Newcomer::Raises::HisTeam},
                                                                {"all", Newcomer::Raises::WhatHeCan}};
constexpr std::pair<const char*, BotStrength> drawings[] = {
    {"lines of six", person}, {"any three or four pieces", inHaste}, {"any three pieces", atRandom}};
std::vector<Newcomer> beginners() {
    std::vector<Newcomer> all;
    for (const auto& [name, draws] : drawings)
        for (const auto& [who, raises] : risings) all.push_back({name, raises, draws});
    return all;
}

struct Result {
    int rank = 1, rounds = 0, casts = 0, winner = 0, first = 0, stronger = -1;
    std::vector<OneHero> heroes[2];
    std::set<int> skills[2], events, buffs;
};

struct Share {
    int won = 0, all = 0;
    void add(bool isWon) {
        won += isWon;
        ++all;
    }
    double percent() const { return all ? 100.0 * won / all : 0; }
};

std::shared_ptr<const Rulebook> readRules() {
    return std::make_shared<const Rulebook>([](const std::string& table) {
        std::ifstream file(sourceDir() + "/content/tables/" + table + ".csv");
        return std::string(std::istreambuf_iterator<char>(file), {});
    });
}

void note(const Fight& fight, int mover, Result& result) {
    for (const RoundEvent& event : fight.events()) {
        result.events.insert(static_cast<int>(event.eventType));
        RoundEvent_ReleaseSkill release;
        if (event.eventType == release.eventType && ReadRoundEvent(event, release))
            ++result.casts, result.skills[mover].insert(release.skillId);
    }
    for (const Cell& cell : fight.state().cells)
        for (int buff = firstBuff; cell.hero && buff <= lastBuff; ++buff)
            if (cell.buffs[buff]) result.buffs.insert(buff);
    for (const Side& side : fight.state().sides)
        for (int buff = firstBuff; buff <= lastBuff; ++buff)
            if (side.buffs[buff]) result.buffs.insert(buff);
}

Result playOne(const std::shared_ptr<const Rulebook>& rules, uint64_t seed, bool isUnequal) {
    Dice dice(seed);
    const int ranks = static_cast<int>(rules->ranks.size());
    Result result{.rank = 1 + dice.roll(isUnequal ? ranks - 2 : ranks)};
    if (isUnequal) result.stronger = dice.roll(2);
    Setup setup{.seed = seed};
    for (Fighter& fighter : setup.fighters) {
        fighter = botPlayer(*rules, result.rank, seed * 2 + (&fighter == setup.fighters)).fighter;
    }
    Fight fight(rules, setup);
    result.first = fight.mover();
    while (!fight.isOver()) {
        const int mover = fight.mover();
        fight.play(mover, botMove(fight, result.rank + (mover == result.stronger ? 2 : 0)));
        note(fight, mover, result);
    }
    result.rounds = fight.roundId();
    result.winner = fight.winner();
    for (const int player : {0, 1}) result.heroes[player] = fight.heroes(player);
    return result;
}

// So many of each pairing.
std::vector<Result> playAll(const std::shared_ptr<const Rulebook>& rules, int fights, uint64_t seed) {
    std::vector<Result> results(static_cast<size_t>(fights) * 2);
    std::atomic<int> next = 0;
    const auto work = [&] {
        for (int i = next++; i < fights * 2; i = next++)
            results[static_cast<size_t>(i)] = playOne(rules, seed * 1000003 + static_cast<uint64_t>(i), i >= fights);
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; ++i) threads.emplace_back(work);
    for (std::thread& thread : threads) thread.join();
    return results;
}

// Each kind has a town of its own, to which so many come one after the other.
std::vector<Lives> playNewcomers(const std::vector<Newcomer>& kinds, int lives, int mostFights, uint64_t seed) {
    std::vector<Lives> all(kinds.size());
    std::vector<std::thread> threads;
    for (size_t kind = 0; kind < all.size(); ++kind)
        threads.emplace_back([&, kind] {
            constexpr int64_t aMonday = 1'799'625'600'000;
            server::World world({.content = sourceDir() + "/content",
                                 .data = sourceDir() + "/server/data",
                                 .quiet = true,
                                 .residents = 300,
                                 .seed = static_cast<unsigned>(seed * kinds.size() + kind + 1)});
            world.setTime = aMonday;
            if (!server::openWorld(world)) return;
            while (server::runDue(world)) continue;
            for (int i = 0; i < lives; ++i) all[kind].push_back(play(world, kinds[kind], newcomersRanks, mostFights));
        });
    for (std::thread& thread : threads) thread.join();
    return all;
}

class Report {
  public:
    Report(const Rulebook& rules, const std::vector<Result>& results, const std::vector<Lives>& newcomers,
           const std::vector<Lives>& firstEvenings)
        : m_rules(rules), m_newcomers(newcomers), m_firstEvenings(firstEvenings), m_ranks(rules.ranks.size() + 1) {
        for (const Result& result : results) add(result);
    }

    int print() {
        printLengths();
        check("who moves first wins", m_first.percent(), 47, 53);
        check("a rival two ranks up wins", m_stronger.percent(), 65, 80);
        printNewcomers();
        printFirstEvenings();
        printHeroes();
        printSkills();
        printMissing();
        for (const std::string& fault : m_faults) std::printf("NOT SO: %s\n", fault.c_str());
        return m_faults.empty() ? 0 : 1;
    }

  private:
    struct Rank {
        int fights = 0, rounds = 0, casts = 0, inTime = 0;
        Share first, stronger;
    };

    void add(const Result& result) {
        Rank& rank = m_ranks[static_cast<size_t>(result.rank)];
        if (result.stronger >= 0) {
            m_stronger.add(result.winner == result.stronger);
            rank.stronger.add(result.winner == result.stronger);
        }
        rank.fights += 1;
        rank.rounds += result.rounds;
        rank.casts += result.casts;
        rank.inTime += result.rounds >= 8 && result.rounds <= 20;
        rank.first.add(result.winner == result.first);
        constexpr int playsToWin = 3;  // those below take bad lines, and whoever begins takes one more
        if (result.rank >= playsToWin) m_first.add(result.winner == result.first);
        for (const int player : {0, 1}) {
            for (const OneHero& hero : result.heroes[player]) {
                m_heroes[hero.heroId].add(result.winner == player);
                m_qualities[m_rules.heroes.at(hero.heroId).quality].add(result.winner == player);
            }
            for (const int skill : result.skills[player]) m_skills[skill].add(result.winner == player);
        }
        m_events.insert(result.events.begin(), result.events.end());
        m_buffs.insert(result.buffs.begin(), result.buffs.end());
    }

    void check(const std::string& what, double value, double least, double most) {
        char text[160];
        std::snprintf(text, sizeof text, "%s: %.1f (%g to %g)", what.c_str(), value, least, most);
        std::puts(text);
        if (value < least || value > most) m_faults.push_back(text);
    }

    void printLengths() {
        std::puts("rank  rounds  8 to 20  skills  first wins  two ranks up wins");
        int rounds = 0, inTime = 0, fights = 0;
        for (size_t i = 1; i < m_ranks.size(); ++i) {
            const Rank& rank = m_ranks[i];
            rounds += rank.rounds;
            inTime += rank.inTime;
            fights += rank.fights;
            if (rank.fights == 0) continue;
            std::printf("%4zu  %6.1f  %6d%%  %6.1f  %9.0f%%  %9.0f%%\n", i, 1.0 * rank.rounds / rank.fights,
                        100 * rank.inTime / rank.fights, 1.0 * rank.casts / rank.fights, rank.first.percent(),
                        rank.stronger.percent());
        }
        check("rounds of a fight", 1.0 * rounds / std::max(fights, 1), 8, 20);
        check("of 100 fights, so many take 8 to 20 rounds", 100.0 * inTime / std::max(fights, 1), 75, 100);
    }

    // What a kind of newcomers met at these ranks.
    struct Met {
        Share wins, unfolds;
        std::vector<int> rounds;
        int levels = 0, heroLevels = 0, rivalsHeroLevels = 0;
    };
    Met met(size_t kind, int from, int to) const { return met(m_newcomers[kind], from, to); }
    static Met met(const Lives& lives, int from, int to) {
        Met all;
        for (const NewcomersFight& fight : std::views::join(lives)) {
            if (fight.rank < from || fight.rank > to) continue;
            all.wins.add(fight.isWon);
            all.unfolds.add(fight.rounds >= 8);
            all.rounds.push_back(fight.rounds);
            all.levels += fight.level;
            all.heroLevels += fight.heroLevels;
            all.rivalsHeroLevels += fight.rivalsHeroLevels;
        }
        std::ranges::sort(all.rounds);
        return all;
    }

    void printNewcomer(size_t kind) const {
        std::printf("\na newcomer who %s\nrank  fights  wins  rounds  8 or more  level  hero levels  his rivals'\n",
                    newcomers[kind].name);
        constexpr int tellSomething = 50;
        for (int rank = 1; rank <= newcomersRanks; ++rank) {
            const Met here = met(kind, rank, rank);
            const double fights = here.wins.all;
            if (fights < tellSomething) continue;
            std::printf("%4d  %6.0f  %3.0f%%  %6d  %8.0f%%  %5.1f  %11.1f  %11.1f\n", rank, fights, here.wins.percent(),
                        here.rounds[here.rounds.size() / 2], here.unfolds.percent(), here.levels / fights,
                        here.heroLevels / fights, here.rivalsHeroLevels / fights);
        }
    }

    void printNewcomers() {
        for (size_t kind = 0; kind < m_newcomers.size(); ++kind) printNewcomer(kind);
        std::puts("\nof 100 fights a newcomer");
        check("  wins at rank 1", met(raisesAll, 1, 1).wins.percent(), 90, 100);
        for (int rank = 3; rank <= newcomersRanks; ++rank) {
            const Met here = met(raisesAll, rank, rank);
            const std::string place = " at rank " + std::to_string(rank);
            check("  wins" + place, here.wins.percent(), 55, 88);
            check("  needs 8 rounds or more" + place, here.unfolds.percent(), 50, 100);
        }
        const double usual = std::round(met(raisesAll, 3, 7).wins.percent());
        check("  wins at ranks 3 to 7", usual, 70, 85);
        check("  wins there with bought cards", met(buysCards, 3, 7).wins.percent(), usual, 95);
        check("  wins there who also pulls heroes over", met(pullsHeroes, 3, 7).wins.percent(), usual, 92);
        check("  wins there with heroes who hardly rise", met(raisesFew, 3, 7).wins.percent(), 45, usual);
        check("  wins there with any three pieces", met(drawsAnything, 3, 7).wins.percent(), 30, 60);
        check("  wins there with only his team rising", met(raisesTeam, 3, 7).wins.percent(), 55, usual);
        check("  wins at rank 1 in haste, with nobody rising", met(raisesNobody, 1, 1).wins.percent(), 90, 100);
    }

    // Of 100, so many lose all of their first three fights.
    static double beaten(const Lives& lives) {
        Share all;
        for (const auto& fights : lives)
            all.add(std::ranges::none_of(fights | std::views::take(3), &NewcomersFight::isWon));
        return all.percent();
    }

    // Whether more wins come of letting more heroes rise, at each of the first ranks.
    static double gain(const Lives& few, const Lives& more) {
        constexpr int tellSomething = 100, earlyRanks = 3;
        double least = 100;
        for (int rank = 1; rank <= earlyRanks; ++rank) {
            const Share before = met(few, rank, rank).wins, after = met(more, rank, rank).wins;
            if (std::min(before.all, after.all) >= tellSomething)
                least = std::min(least, after.percent() - before.percent());
        }
        return least;
    }

    void printFirstEvenings() {
        std::puts("\nfirst evenings         heroes who rise  wins at rank 1    2    3  lost the first three");
        double mostBeaten = 0, leastGain = 100;
        for (size_t i = 0; i < m_firstEvenings.size(); ++i) {
            const Lives& lives = m_firstEvenings[i];
            const size_t rising = i % std::size(risings);
            const auto wins = [&](int rank) { return met(lives, rank, rank).wins.percent(); };
            std::printf("%-24s %-14s %13.0f%% %3.0f%% %3.0f%% %20.1f%%\n", drawings[i / std::size(risings)].first,
                        risings[rising].first, wins(1), wins(2), wins(3), beaten(lives));
            mostBeaten = std::max(mostBeaten, beaten(lives));
            if (rising > 0) leastGain = std::min(leastGain, gain(m_firstEvenings[i - 1], lives));
        }
        std::puts("of 100 newcomers of any kind");
        check("  lose all of their first three fights, at most", mostBeaten, 0, 1);
        check("  win more at a rank for letting more heroes rise, at least", leastGain, -6, 100);
    }

    void printHeroes() {
        for (int quality = 1; quality <= 3; ++quality) {
            std::printf("\n%s heroes win %.1f of 100\n", qualities[quality], m_qualities[quality].percent());
            for (const auto& [id, share] : m_heroes)
                if (m_rules.heroes.at(id).quality == quality)
                    check("  " + m_rules.heroes.at(id).name, share.percent(), 42, 58);
        }
    }

    void printSkills() {
        std::puts("\nwho casts a skill wins, of 100 (and in how many fights)");
        for (const auto& [id, share] : m_skills)
            std::printf("  %-20s %5.1f  %d\n", m_rules.skills.at(id).name.c_str(), share.percent(), share.all);
    }

    void printMissing() {
        std::puts("\nnever happened");
        for (const auto& [id, skill] : m_rules.skills) {
            const auto hasIt = [&, skillId = id](const auto& hero) { return hero.second.skill == skillId; };
            if (m_skills.contains(id)) continue;
            const bool isOwned = std::any_of(m_rules.heroes.begin(), m_rules.heroes.end(), hasIt);
            std::printf("  %s%s\n", skill.name.c_str(), isOwned ? "" : ": no hero has it");
            if (isOwned) m_faults.push_back("nobody ever cast " + skill.name);
        }
        for (const auto& [id, buff] : m_rules.buffs)
            if (!m_buffs.contains(id)) std::printf("  buff %s\n", buff.name.c_str());
        for (int event = 1; event <= 99; ++event)
            if (const std::string name(RoundEventName(ERoundEventType{event}));
                !name.empty() && !m_events.contains(event))
                std::printf("  event %s\n", name.c_str());
    }

    const Rulebook& m_rules;
    const std::vector<Lives>& m_newcomers;
    const std::vector<Lives>& m_firstEvenings;
    std::vector<Rank> m_ranks;
    Share m_first, m_stronger, m_qualities[4];
    std::map<int, Share> m_heroes, m_skills;
    std::set<int> m_events, m_buffs;
    std::vector<std::string> m_faults;
};

}  // namespace

int main(int count, char** arguments) {
    int fights = 1000;
    uint64_t seed = 1;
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
    constexpr int manyEvenings = 50, oneEvening = 12;
    const std::vector<Lives> lives =
        playNewcomers({std::begin(newcomers), std::end(newcomers)}, std::max(fights / 20, 1), manyEvenings, seed);
    const std::vector<Lives> firstEvenings = playNewcomers(beginners(), std::max(fights / 5, 1), oneEvening, seed);
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    std::printf("%d fights between equals and as many against a rival two ranks up, in %.1f s\n\n", fights,
                time.count());
    return Report(*rules, results, lives, firstEvenings).print();
}
