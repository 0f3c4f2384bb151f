#include "server/fight/bot.h"

#include <algorithm>
#include <bit>

#include "server/fight/round.h"

// A bot looks for lines, tries the promising ones on a copy of the board, and takes the best. What makes it weaker is
// what makes people weaker: it overlooks lines, and misjudges what they bring.
namespace fight {

namespace {

// Takes three pieces where they help least, so that everybody finds somebody whom he can beat.
constexpr BotStrength beginner{.longestLine = 3, .misjudges = 0.2f, .tries = 8, .takesWorst = true};

// By rank. With equal heroes, each wins about 7 of 10 fights against the one two ranks below; bench/fights tells.
constexpr BotStrength strengths[] = {
    beginner,  beginner,  {4, 2.35f}, {4, 1.6f}, {4, 1.2f}, {4, .85f}, {5, 2.3f}, {5, 1.65f}, {5, 1.15f},
    {5, .82f}, {5, .57f}, {5, .33f},  {6, .62f}, {6, .38f}, {6, .18f}, {7, .21f}, {8, .1f},   {25, 0, 8},
};

struct Line {
    Cells cells;
    uint32_t mask = 0;
    float worth = 0;
    int end() const { return cells[cells.size() - 1]; }
};

std::array<uint32_t, half> makeMasks() {
    std::array<uint32_t, half> masks{};
    for (int cell = 0; cell < half; ++cell)
        for (const int next : beside(cell)) masks[static_cast<size_t>(cell)] |= 1u << next;
    return masks;
}
const std::array<uint32_t, half> besideMasks = makeMasks();

uint32_t besideOf(int cell) {
    return besideMasks[static_cast<size_t>(cell)];
}

// The mover's pieces that fit into a line of this colour.
uint32_t fitting(const State& state, int colour) {
    uint32_t mask = 0;
    for (int cell = 0; cell < half; ++cell)
        if (const int own = state.cells[static_cast<size_t>(cell)].colour; own == colour || own == wild)
            mask |= 1u << cell;
    return mask;
}

// Narrow places first: that way lines get long. Takes the cell out of `ways`.
int takeNarrowest(uint32_t& ways, uint32_t free) {
    int narrowest = -1, fewest = 9;
    for (uint32_t left = ways; left; left &= left - 1) {
        const int cell = std::countr_zero(left);
        const int onward = std::popcount(besideOf(cell) & free);
        if (onward < fewest) {
            fewest = onward;
            narrowest = cell;
        }
    }
    ways &= ~(1u << narrowest);
    return narrowest;
}

// All lines that come to mind: from each cell on, the search stops after some steps.
class LineSearch {
  public:
    LineSearch(const Match& match, const State& state, int longest) : m_match(match), m_longest(longest) {
        m_found.reserve(1024);
        for (int colour = 1; colour <= 4; ++colour) {
            m_power = match.teams[state.mover].heroes[static_cast<size_t>(colour)].power;
            m_free = fitting(state, colour);
            for (uint32_t starts = m_free; starts; starts &= starts - 1) {
                m_steps = 60;
                go(std::countr_zero(starts));
            }
        }
    }
    std::vector<Line> take() { return std::move(m_found); }

  private:
    void go(int cell) {
        if (--m_steps < 0) return;
        m_line.cells.add(cell);
        m_line.mask |= 1u << cell;
        m_free &= ~(1u << cell);
        const int length = static_cast<int>(m_line.cells.size());
        if (length >= m_match.shortestLine) {
            m_line.worth = static_cast<float>(m_power * length);
            m_found.push_back(m_line);
        }
        uint32_t ways = length < m_longest ? besideOf(cell) & m_free : 0;
        while (ways && m_steps > 0) go(takeNarrowest(ways, m_free));
        m_free |= 1u << cell;
        m_line.mask &= ~(1u << cell);
        m_line.cells.cut(length - 1);
    }

    const Match& m_match;
    const int m_longest;
    uint32_t m_free = 0;
    int m_power = 1, m_steps = 0;
    Line m_line;
    std::vector<Line> m_found;
};

int lengthFrom(int cell, uint32_t free, int& steps) {
    free &= ~(1u << cell);
    uint32_t ways = besideOf(cell) & free;
    int longest = 0;
    while (ways && steps-- > 0) longest = std::max(longest, lengthFrom(takeNarrowest(ways, free), free, steps));
    return longest + 1;
}

// What the mover's next hero brings, seen at a glance.
float nextHero(const Match& match, const State& state) {
    int best = 0;
    for (int colour = 1; colour <= 4; ++colour) {
        const uint32_t free = fitting(state, colour);
        const int power = match.teams[state.mover].heroes[static_cast<size_t>(colour)].power;
        if (std::popcount(free) * power <= best) continue;
        for (uint32_t starts = free; starts; starts &= starts - 1) {
            int steps = 10;
            const int length = lengthFrom(std::countr_zero(starts), free, steps);
            if (length >= match.shortestLine) best = std::max(best, length * power);
        }
    }
    return static_cast<float>(best);
}

// What the heroes of a half are worth before the other player moves, or after. His refill pulls the columns toward him,
// and whoever stands at the middle goes over to him.
float heroesWorth(const State& state, bool areMovers) {
    const float atMiddle = areMovers ? 1.0f : 0.5f, nextToIt = 1.3f, behind = 1.5f;
    float worth = 0;
    for (int cell = 0; cell < half; ++cell) {
        const int hp = state.cells[static_cast<size_t>(areMovers ? cell : columns * rows - 1 - cell)].hp;
        const int row = cell / columns;
        worth += static_cast<float>(hp) * (row == 4 ? atMiddle : row == 3 ? nextToIt : behind);
    }
    return worth;
}

// What a board is worth to the one who has just moved, in hit points.
float judge(const Match& match, State state) {
    const float bases = static_cast<float>(state.rival().hp - state.own().hp);
    const float heroes = heroesWorth(state, false) - heroesWorth(state, true);
    const float hisNext = nextHero(match, state);
    std::reverse(state.cells.begin(), state.cells.end());
    state.mover = 1 - state.mover;
    const float ownNext = nextHero(match, state);
    return bases + heroes + ownNext * 0.5f - hisNext * 1.5f;
}

// Keeps the best ones, two at most through the same pieces.
void keepPromising(std::vector<Line>& lines, int count) {
    std::sort(lines.begin(), lines.end(), [](const Line& a, const Line& b) { return a.worth > b.worth; });
    std::vector<Line> kept;
    for (const Line& line : lines) {
        if (static_cast<int>(kept.size()) >= count) break;
        const auto isLike = [&](const Line& other) { return other.mask == line.mask; };
        const auto endsLike = [&](const Line& other) { return isLike(other) && other.end() == line.end(); };
        if (std::count_if(kept.begin(), kept.end(), isLike) < 2 && std::none_of(kept.begin(), kept.end(), endsLike))
            kept.push_back(line);
    }
    lines = std::move(kept);
}

constexpr float victory = 1e6f;

// What comes of a line. Nobody knows the refill, so its pieces count for nothing, nor whom a skill hits by chance.
// Those who also think of some of the rival's `answers` take the worst.
float tryOut(const Match& match, const State& now, const Line& line, int answers) {
    State state = now;
    state.isImagined = true;
    state.dice = Dice(static_cast<uint64_t>(now.round));
    Round round(match, state);
    round.play(line.cells);
    if (round.winner() >= 0) return round.winner() == now.mover ? victory : -victory;
    if (answers == 0) return judge(match, state);
    std::vector<Line> lines = LineSearch(match, state, half).take();
    keepPromising(lines, answers);
    float worst = judge(match, state);
    for (const Line& answer : lines) worst = std::min(worst, -tryOut(match, state, answer, 0));
    return worst;
}

}  // namespace

std::string botMove(const Fight& fight, const BotStrength& strength) {
    const uint64_t seed = fight.setup().seed * 31 + static_cast<uint64_t>(fight.roundId());
    Dice dice(seed);
    const int longest = std::max(strength.longestLine, fight.match().shortestLine);
    std::vector<Line> lines = LineSearch(fight.match(), fight.state(), longest).take();
    const float best = nextHero(fight.match(), fight.state());
    const auto misjudge = [&](float worth) {
        // About a bell curve.
        const int roll = dice.roll(1000) + dice.roll(1000) + dice.roll(1000) - 1500;
        return worth + best * strength.misjudges * static_cast<float>(roll) / 500;
    };
    for (Line& line : lines) line.worth = misjudge(line.worth);
    keepPromising(lines, strength.tries);
    for (Line& line : lines) line.worth = tryOut(fight.match(), fight.state(), line, 0);
    if (strength.answers > 0) {
        keepPromising(lines, strength.tries / 4);
        for (Line& line : lines) line.worth = tryOut(fight.match(), fight.state(), line, strength.answers);
    }
    for (Line& line : lines) line.worth = misjudge(line.worth);
    const auto chosen = strength.takesWorst ? std::ranges::min_element(lines, {}, &Line::worth)
                                            : std::ranges::max_element(lines, {}, &Line::worth);
    return cellTexts(chosen->cells);
}

std::string botMove(const Fight& fight, int rank) {
    return botMove(fight, strengths[std::clamp(rank, 1, static_cast<int>(std::size(strengths))) - 1]);
}

}  // namespace fight
