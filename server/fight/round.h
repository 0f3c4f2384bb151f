#pragma once

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "common/round/round_events.h"
#include "common/wire/codec.h"
#include "server/fight/rulebook.h"
#include "server/fight/state.h"

namespace fight {

// What a talent changes in a fight, as numbered in the talent table.
enum class Talent {
    BaseHp = 11,
    BaseArmour,
    BaseMends,
    FirstHero,
    LongLine,
    VeryLongLine,
    StrikeHeroes,
    StrikeBase,
    StrikeWhenLosing
};

struct Team {
    struct Hero {
        int id = 0, power = 1, skill = 0;
    };
    std::array<Hero, 5> heroes;                       // by colour
    std::array<int, 20> talentPercent{}, talentId{};  // by Talent
    int strikePercent = 100;
    std::string userId;

    int talent(Talent one) const { return talentPercent[static_cast<size_t>(one)]; }
};

// What stays the same during a fight, laid out for the many rounds that bots try.
constexpr int firstSkill = 30001;

struct Match {
    // A row of the skill table, whose comment line tells what target and range mean.
    struct Skill {
        int colour = 0, target = 0, range = 0, count = 0, event = 0, buff = 0, percent = 0;
        bool isLate = false;  // cast after those that prepare the hero
    };
    struct Buff {
        int percent = 0, turns = 0;
    };
    Match(const Rulebook& rules, const Team& first, const Team& second);

    Team teams[2];
    std::array<Skill, 44> skills;
    std::array<Buff, lastBuff - firstBuff + 1> buffs;
    std::vector<int> idlers;  // heroes that never attack by themselves
    int extraTimeAfter, extraRounds, extraPercent, skillLine, shortestLine, wildPercent;

    const Skill& skill(int id) const { return skills[static_cast<size_t>(id - firstSkill)]; }
    const Buff& buff(int id) const { return buffs[static_cast<size_t>(id - firstBuff)]; }
};

// Some cells of the board, without memory of its own.
class Cells {
  public:
    void add(int cell) { m_cells[m_count++] = static_cast<int8_t>(cell); }
    void remove(size_t index) { m_cells[index] = m_cells[--m_count]; }
    void cut(int count) { m_count = std::min(m_count, static_cast<size_t>(count)); }
    bool has(int cell) const { return std::find(begin(), end(), cell) != end(); }
    bool isEmpty() const { return m_count == 0; }
    size_t size() const { return m_count; }
    int operator[](size_t index) const { return m_cells[index]; }
    int8_t* begin() { return m_cells.data(); }
    int8_t* end() { return m_cells.data() + m_count; }
    const int8_t* begin() const { return m_cells.data(); }
    const int8_t* end() const { return m_cells.data() + m_count; }

  private:
    std::array<int8_t, columns * rows> m_cells;
    size_t m_count = 0;
};

// The cells around one, in its own half: rows upward, then columns.
const Cells& beside(int cell);
// Whether the mover may draw this line; the player whose half begins at `from` can draw any.
bool isLine(const Match& match, const State& state, const Cells& line);
int lineColour(const State& state, const Cells& line);
bool hasLine(const Match& match, const State& state, int from);

// A new piece, as chance has it.
int newColour(const Match& match, Dice& dice);

// One turn from its first event to its last. Without `events` it only changes the state.
class Round {
  public:
    Round(const Match& match, State& state, std::vector<RoundEvent>* events = nullptr)
        : m_match(match), m_state(state), m_events(events) {}

    void start();  // lays out the board
    void play(const Cells& line);
    void miss();
    int winner() const { return m_winner; }  // -1: the other player's turn has begun

  private:
    struct Blow {
        int taken = 0, rest = 0, back = 0;
        bool kills = false;
        int shield = 0;  // the buff that took all of it
    };
    struct BaseBlow {
        int taken = 0;
        bool isShielded = false;
    };

    // The steps of a turn.
    void draw(const Cells& line);
    void castAll(const Cells& skills);
    void attackAll();
    void attack(int cell);
    void endTurn();
    void helpToLine();
    void finish(int winner);
    void finishByShare();
    bool isOver() const { return m_winner >= 0; }

    // Skills, each by the round event that plays it. `m_strength` is the skill's share of its hero's hit points.
    void cast(int id);
    void run(const Match::Skill& skill);
    void addBuff(const Match::Skill& skill);
    void addBuffs(const Match::Skill& skill);
    void callHelpers(const Match::Skill& skill);
    void changePlaces(const Match::Skill& skill);
    void strengthen(const Match::Skill& skill);
    void bite(const Match::Skill& skill);
    void confuse();
    void throwAtBase();
    void mendBase(const Match::Skill& skill);
    void strikeAll(const Match::Skill& skill);
    void strikeByChance(const Match::Skill& skill);
    void strikeAgain();
    void snipe();
    void swing();
    void putOut();
    void setOff();
    void goHome();
    void jumpAtBase();
    void washAway(const Match::Skill& skill);
    void drain();
    void storm(const Match::Skill& skill);
    void sweep();
    void sendHome(const Match::Skill& skill);
    void bringBack();
    void makeWild(const Match::Skill& skill);

    // Buffs.
    bool putOn(int cell, int buff);  // false when it was there, and only counts anew
    void forget(Cell& hero, int buff);
    void takeOff(int cell, int buff);
    void tellTakenOff(int cell, int buff);
    void tellTakenOffBase(bool isOwn, int buff);
    void countBuffs();
    void countOnHeroes(int from, std::initializer_list<int> buffs);
    void countOnBase(bool isOwn, int buff);
    void wither(const Cells& heroes, int percent, int skill, int buff);

    // What all of these are made of.
    Cells heroes(int from) const;
    Cells targets(const Match::Skill& skill);
    Cells ownPieces(const Match::Skill& skill);
    Cells skillPieces() const;
    Cells plainPieces(const Cells& among) const;
    void keepByChance(Cells& cells, int count);
    int strongest(int from) const;
    int placeForSkill() const;
    int attackStrength(const Cell& hero) const;

    Blow strike(int cell, int strength, bool pricks);
    BaseBlow strikeBase(int amount);
    void afterBlow(const Blow& blow, int cell);
    void afterBaseBlow(const BaseBlow& blow);
    void payBack(int cell, int amount);
    RoundEvent_NormalAtk blowRecord(int attacker, int target, const Blow& blow) const;
    bool takeHp(int cell, int amount);  // whether the hero falls
    HeroDelHp lose(int cell, int amount);
    void fall(int cell);
    void clear(int cell);
    void fill();
    FightSlot turnWild(int cell);

    static int share(int amount, int percent) { return static_cast<int>(static_cast<int64_t>(amount) * percent / 100); }
    Cell& at(int cell) { return m_state.cells[static_cast<size_t>(cell)]; }
    const Cell& at(int cell) const { return m_state.cells[static_cast<size_t>(cell)]; }
    const Team& team() const { return m_match.teams[m_state.mover]; }
    std::string casterText() const;

    template <class Make>
    void tell(Make make) {
        if (!m_events) return;
        const auto record = make();
        m_events->push_back({record.wCmd, Codec::Encode(record)});
    }

    const Match& m_match;
    State& m_state;
    std::vector<RoundEvent>* m_events;
    int m_winner = -1;
    bool m_hasGaps = false;
    // The hero whose skills run, the skill, and its share of his hit points.
    int m_caster = -1, m_skill = 0, m_strength = 0;
};

std::string cellText(int cell);
std::string cellTexts(const Cells& cells);
FightSlot pieceSlot(int cell, const Cell& piece);

}  // namespace fight
