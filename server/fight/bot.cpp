#include "server/fight/bot.h"

#include <algorithm>
#include <bit>

#include "server/fight/round.h"

// A bot searches for lines, simulates the promising ones on a copy of the board, and draws the best one. Weaker bots
// find only short lines and rate them with random errors.
namespace fight {

namespace {

// Draws the worst line of three pieces, so that all new players can win.
constexpr BotStrength beginner{.longestLine = 3, .errorShare = 0.2f, .simulatedLines = 8, .playsWorst = true};

// By rank. With equal heroes, each bot wins about 7 of 10 fights against the bot two ranks lower (bench/fights).
constexpr BotStrength strengths[] = {
    beginner,  beginner,  {4, 2.35f}, {4, 1.6f}, {4, 1.2f}, {4, .85f}, {5, 2.3f}, {5, 1.65f}, {5, 1.15f},
    {5, .82f}, {5, .57f}, {5, .33f},  {6, .62f}, {6, .38f}, {6, .18f}, {7, .21f}, {8, .1f},   {25, 0, 8},
};

struct RatedLine {
    CellList cells;
    uint32_t mask = 0;
    float rating = 0;
    int end() const { return cells[cells.size() - 1]; }
};

std::array<uint32_t, half> makeNeighbourMasks() {
    std::array<uint32_t, half> masks{};
    for (int cell = 0; cell < half; ++cell)
        for (const int next : neighbours(cell)) masks[static_cast<size_t>(cell)] |= 1u << next;
    return masks;
}
const std::array<uint32_t, half> neighbourMasks = makeNeighbourMasks();

uint32_t neighbourMask(int cell) {
    return neighbourMasks[static_cast<size_t>(cell)];
}

// Returns the cells that fit into a line of this colour, in the mover's half. Bit i stands for cell i.
uint32_t cellMaskForColour(const FightState& state, int colour) {
    uint32_t mask = 0;
    for (int cell = 0; cell < half; ++cell)
        if (const int own = state.cells[static_cast<size_t>(cell)].colour; own == colour || own == wild)
            mask |= 1u << cell;
    return mask;
}

// Removes the cell with the fewest free neighbours from `exits`. Lines that visit such cells early get longer.
int takeCellWithFewestExits(uint32_t& exits, uint32_t free) {
    int narrowest = -1, fewest = 9;
    for (uint32_t left = exits; left; left &= left - 1) {
        const int cell = std::countr_zero(left);
        const int exitCount = std::popcount(neighbourMask(cell) & free);
        if (exitCount < fewest) {
            fewest = exitCount;
            narrowest = cell;
        }
    }
    exits &= ~(1u << narrowest);
    return narrowest;
}

// Finds lines from every cell. The search from each cell ends after a limited number of steps.
class LineFinder {
  public:
    LineFinder(const FightConstants& constants, const FightState& state, int longest)
        : m_constants(constants), m_longest(longest) {
        m_lines.reserve(1024);
        for (int colour = 1; colour <= 4; ++colour) {
            m_power = constants.teams[state.mover].heroes[static_cast<size_t>(colour)].power;
            m_free = cellMaskForColour(state, colour);
            for (uint32_t starts = m_free; starts; starts &= starts - 1) {
                m_steps = 60;
                extendLine(std::countr_zero(starts));
            }
        }
    }
    std::vector<RatedLine> takeLines() { return std::move(m_lines); }

  private:
    void extendLine(int cell) {
        if (--m_steps < 0) return;
        m_line.cells.add(cell);
        m_line.mask |= 1u << cell;
        m_free &= ~(1u << cell);
        const int length = static_cast<int>(m_line.cells.size());
        if (length >= m_constants.shortestLine) {
            m_line.rating = static_cast<float>(m_power * length);
            m_lines.push_back(m_line);
        }
        uint32_t exits = length < m_longest ? neighbourMask(cell) & m_free : 0;
        while (exits && m_steps > 0) extendLine(takeCellWithFewestExits(exits, m_free));
        m_free |= 1u << cell;
        m_line.mask &= ~(1u << cell);
        m_line.cells.truncate(length - 1);
    }

    const FightConstants& m_constants;
    const int m_longest;
    uint32_t m_free = 0;
    int m_power = 1, m_steps = 0;
    RatedLine m_line;
    std::vector<RatedLine> m_lines;
};

int longestLineLength(int cell, uint32_t free, int& steps) {
    free &= ~(1u << cell);
    uint32_t exits = neighbourMask(cell) & free;
    int longest = 0;
    while (exits && steps-- > 0)
        longest = std::max(longest, longestLineLength(takeCellWithFewestExits(exits, free), free, steps));
    return longest + 1;
}

// Estimates the hit points of the strongest hero that the player whose turn it is could summon.
float hpOfStrongestNextHero(const FightConstants& constants, const FightState& state) {
    int best = 0;
    for (int colour = 1; colour <= 4; ++colour) {
        const uint32_t free = cellMaskForColour(state, colour);
        const int power = constants.teams[state.mover].heroes[static_cast<size_t>(colour)].power;
        if (std::popcount(free) * power <= best) continue;
        for (uint32_t starts = free; starts; starts &= starts - 1) {
            int steps = 10;
            const int length = longestLineLength(std::countr_zero(starts), free, steps);
            if (length >= constants.shortestLine) best = std::max(best, length * power);
        }
    }
    return static_cast<float>(best);
}

// Rates the heroes in one half by their hit points. When the board is refilled, columns move towards the player whose
// turn it is, so heroes near the middle may get into the other half. `isMover` selects the half of this player.
float rateHeroes(const FightState& state, bool isMover) {
    const float atMiddle = isMover ? 1.0f : 0.5f, nextToIt = 1.3f, behind = 1.5f;
    float rating = 0;
    for (int cell = 0; cell < half; ++cell) {
        const int hp = state.cells[static_cast<size_t>(isMover ? cell : columns * rows - 1 - cell)].hp;
        const int row = cell / columns;
        rating += static_cast<float>(hp) * (row == 4 ? atMiddle : row == 3 ? nextToIt : behind);
    }
    return rating;
}

// Rates a board in hit points, for the player who has just moved.
float rateBoard(const FightConstants& constants, FightState state) {
    const float bases = static_cast<float>(state.rival().hp - state.own().hp);
    const float heroes = rateHeroes(state, false) - rateHeroes(state, true);
    const float rivalNext = hpOfStrongestNextHero(constants, state);
    std::reverse(state.cells.begin(), state.cells.end());
    state.mover = 1 - state.mover;
    const float ownNext = hpOfStrongestNextHero(constants, state);
    return bases + heroes + ownNext * 0.5f - rivalNext * 1.5f;
}

// Keeps the best lines. Of the lines with the same pieces, keeps at most two, which must end at different cells.
void keepBestLines(std::vector<RatedLine>& lines, int count) {
    std::sort(lines.begin(), lines.end(), [](const RatedLine& a, const RatedLine& b) { return a.rating > b.rating; });
    std::vector<RatedLine> kept;
    for (const RatedLine& line : lines) {
        if (static_cast<int>(kept.size()) >= count) break;
        const auto isLike = [&](const RatedLine& other) { return other.mask == line.mask; };
        const auto endsLike = [&](const RatedLine& other) { return isLike(other) && other.end() == line.end(); };
        if (std::count_if(kept.begin(), kept.end(), isLike) < 2 && std::none_of(kept.begin(), kept.end(), endsLike))
            kept.push_back(line);
    }
    lines = std::move(kept);
}

constexpr float victoryRating = 1e6f;

// Rates a line by simulating it. The real fight's new pieces and random targets are unknown, so new pieces count as
// nothing. With `simulatedReplies`, returns the rating after the best of this many simulated lines of the rival.
float rateLineBySimulation(const FightConstants& constants, const FightState& now, const RatedLine& line,
                           int simulatedReplies) {
    FightState state = now;
    state.isSimulated = true;
    state.dice = Dice(static_cast<uint64_t>(now.round));
    Round round(constants, state);
    round.play(line.cells);
    if (round.winner() >= 0) return round.winner() == now.mover ? victoryRating : -victoryRating;
    if (simulatedReplies == 0) return rateBoard(constants, state);
    std::vector<RatedLine> lines = LineFinder(constants, state, half).takeLines();
    keepBestLines(lines, simulatedReplies);
    float worst = rateBoard(constants, state);
    for (const RatedLine& answer : lines) worst = std::min(worst, -rateLineBySimulation(constants, state, answer, 0));
    return worst;
}

}  // namespace

std::string chooseBotMove(const Fight& fight, const BotStrength& strength) {
    const uint64_t seed = fight.setup().seed * 31 + static_cast<uint64_t>(fight.roundId());
    Dice dice(seed);
    const int longest = std::max(strength.longestLine, fight.constants().shortestLine);
    std::vector<RatedLine> lines = LineFinder(fight.constants(), fight.state(), longest).takeLines();
    const float best = hpOfStrongestNextHero(fight.constants(), fight.state());
    const auto addError = [&](float rating) {
        // roughly a normal distribution
        const int roll = dice.roll(1000) + dice.roll(1000) + dice.roll(1000) - 1500;
        return rating + best * strength.errorShare * static_cast<float>(roll) / 500;
    };
    for (RatedLine& line : lines) line.rating = addError(line.rating);
    keepBestLines(lines, strength.simulatedLines);
    for (RatedLine& line : lines) line.rating = rateLineBySimulation(fight.constants(), fight.state(), line, 0);
    if (strength.simulatedReplies > 0) {
        keepBestLines(lines, strength.simulatedLines / 4);
        for (RatedLine& line : lines)
            line.rating = rateLineBySimulation(fight.constants(), fight.state(), line, strength.simulatedReplies);
    }
    for (RatedLine& line : lines) line.rating = addError(line.rating);
    const auto chosen = strength.playsWorst ? std::ranges::min_element(lines, {}, &RatedLine::rating)
                                            : std::ranges::max_element(lines, {}, &RatedLine::rating);
    return joinCellCoordinates(chosen->cells);
}

std::string chooseBotMove(const Fight& fight, int rank) {
    return chooseBotMove(fight, strengths[std::clamp(rank, 1, static_cast<int>(std::size(strengths))) - 1]);
}

}  // namespace fight
