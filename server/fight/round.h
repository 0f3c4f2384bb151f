#pragma once

#include <string>
#include <vector>

#include "common/round/round_events.h"
#include "common/wire/codec.h"
#include "server/fight/lines.h"
#include "server/fight/match.h"
#include "server/fight/state.h"

namespace fight {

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
    using Blows = std::vector<std::pair<int, Blow>>;  // with the cells that they hit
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
    void afterBlows(const Blows& blows);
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
        m_events->push_back({record.eventType, Codec::Encode(record)});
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
