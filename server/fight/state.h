#pragma once

#include <array>
#include <cstdint>
#include <utility>

#include "common/round/board_size.h"

// Everything that changes during a fight, small enough to be copied for each line that a bot considers.
namespace fight {

// Chance that is the same on every machine (splitmix64).
class Dice {
  public:
    explicit Dice(uint64_t seed = 0) : m_state(seed) {}
    // 0 to below - 1.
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

constexpr int wild = 0, empty = -1, unknown = 5;  // beside the colours 1 to 4
constexpr int firstBuff = 40001, lastBuff = 40042;

// How many turns each buff still counts.
class Buffs {
  public:
    uint8_t& operator[](int buff) { return m_turns[static_cast<size_t>(buff - firstBuff)]; }
    int operator[](int buff) const { return m_turns[static_cast<size_t>(buff - firstBuff)]; }

  private:
    std::array<uint8_t, lastBuff - firstBuff + 1> m_turns{};
};

struct Cell {
    int colour = empty;
    int skill = 0;  // of a skill piece
    int hero = 0, hp = 0;
    int tonic = 0;  // hit points that go when a strong tonic ends
    Buffs buffs;

    bool isPlain() const { return colour != empty && !skill && !hero; }
};

using board::columns;
using board::rows;
constexpr int half = columns * board::half;  // cells

// What a player has done so far; the rules don't ask for it.
struct Deeds {
    int skills = 0, baseDamage = 0;
    std::array<int, 5> called{}, beaten{};  // his own heroes who stood up and the rival's who fell, by colour
};

struct Side {
    int hp = 0, maxHp = 0;
    Buffs buffs;
    Deeds deeds;
    int lostHero = 0, lostColour = 0;  // the last one that fell
    bool hadHero = false;
};

struct State {
    // As the mover sees them, x + 5y: his half is the first one. The other player's cell i is cell 49 - i.
    std::array<Cell, columns * rows> cells;
    Side sides[2];
    int mover = 0, round = 1;
    Dice dice;
    bool isImagined = false;  // new pieces are unknown

    Side& own() { return sides[mover]; }
    Side& rival() { return sides[1 - mover]; }
    const Side& own() const { return sides[mover]; }
    const Side& rival() const { return sides[1 - mover]; }
};

}  // namespace fight
