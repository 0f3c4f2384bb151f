#pragma once

#include <array>
#include <cstdint>
#include <utility>

#include "common/round/board_size.h"

// The data that changes during a fight. It is small, because bots copy it for each line that they simulate.
namespace fight {

// Random numbers. The same seed gives the same numbers on every machine (splitmix64).
class Dice {
  public:
    explicit Dice(uint64_t seed = 0) : m_state(seed) {}
    // Returns a random number from 0 to `below` - 1.
    int roll(int below) { return static_cast<int>((next() >> 32) * static_cast<uint64_t>(below) >> 32); }

  private:
    uint64_t next() {
        uint64_t z = m_state += 0x9e3779b97f4a7c15;
        z = (z ^ (z >> 30)) * 0xbf58476d1ce4e5b9;
        z = (z ^ (z >> 27)) * 0x94d049bb133111eb;
        return z ^ (z >> 31);
    }
    uint64_t m_state;
};

constexpr int wild = 0, empty = -1, unknown = 5;  // special colours; 1 to 4 are the normal ones
constexpr int firstBuff = 40001, lastBuff = 40042;

// How many turns each buff still lasts.
class BuffTurns {
  public:
    uint8_t& operator[](int buff) { return m_turns[static_cast<size_t>(buff - firstBuff)]; }
    int operator[](int buff) const { return m_turns[static_cast<size_t>(buff - firstBuff)]; }

  private:
    std::array<uint8_t, lastBuff - firstBuff + 1> m_turns{};
};

struct Cell {
    int colour = empty;
    int skill = 0;  // skill id if this is a skill piece
    int hero = 0, hp = 0;
    int tonicHp = 0;  // hit points that the hero loses again when the buff "strong tonic" ends
    BuffTurns buffs;

    bool isPlain() const { return colour != empty && !skill && !hero; }
};

using board::columns;
using board::rows;
constexpr int half = columns * board::half;  // number of cells in a half

// Counts a player's actions in the fight, for tasks and statistics.
struct FightStats {
    int skills = 0, baseDamage = 0;
    std::array<int, 5> summoned{}, defeated{};  // own heroes who appeared and rival heroes who were defeated, by colour
};

struct Side {
    int hp = 0, maxHp = 0;
    BuffTurns buffs;
    FightStats stats;
    int lastLostHero = 0, lastLostColour = 0;  // id and colour of the last defeated hero
    bool hadHero = false;
};

struct FightState {
    // The cell in column x and row y has the index x + 5y, as the player whose turn it is sees the board. This player's
    // half comes first. The other player sees the cell i as 49 - i.
    std::array<Cell, columns * rows> cells;
    Side sides[2];
    int mover = 0, round = 1;
    Dice dice;
    bool isSimulated = false;  // set in the simulations of bots, which don't know the colours of new pieces

    Side& own() { return sides[mover]; }
    Side& rival() { return sides[1 - mover]; }
    const Side& own() const { return sides[mover]; }
    const Side& rival() const { return sides[1 - mover]; }
};

}  // namespace fight
