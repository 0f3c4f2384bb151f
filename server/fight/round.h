#pragma once

#include <string>
#include <vector>

#include "common/round/round_events.h"
#include "common/wire/codec.h"
#include "server/fight/fight_constants.h"
#include "server/fight/lines.h"
#include "server/fight/state.h"

namespace fight {

// Carries out one turn. Changes the state, and adds what happens to `events` unless that is null.
class Round {
  public:
    Round(const FightConstants& constants, FightState& state, std::vector<RoundEvent>* events = nullptr)
        : m_constants(constants), m_state(state), m_events(events) {}

    void createBoard();
    void play(const CellList& line);
    void skipTurn();
    int winner() const { return m_winner; }  // -1 while the fight goes on

  private:
    struct HeroHit {
        int damage = 0, reflected = 0;
        int leftover = 0;  // strength that is left after defeating the hero
        bool isFatal = false;
        int lostShield = 0;  // id of the buff that absorbed this hit and has ended with it; 0: none
    };
    using HeroHits = std::vector<std::pair<int, HeroHit>>;  // the cell of each hero, and the hit
    struct BaseHit {
        int damage = 0;
        bool isShielded = false;
    };

    // ---- Steps of a turn
    void summonHero(const CellList& line);
    void castSkills(const CellList& skills);
    void attackWithHeroes();
    void attackWithHero(int cell);
    void endTurn();
    void ensureRivalHasLine();
    void endFight(int winner);
    void endFightByBaseHp();
    bool isOver() const { return m_winner >= 0; }

    // ---- Skills, each with its own type of round event
    void castSkill(int id);
    void runSkill(const FightConstants::Skill& skill);
    void addBuff(const FightConstants::Skill& skill);
    void addBuffInOneEvent(const FightConstants::Skill& skill);
    void summonHelpers(const FightConstants::Skill& skill);
    void moveHero(const FightConstants::Skill& skill);
    void addHeroHp(const FightConstants::Skill& skill);
    void killOrHit(const FightConstants::Skill& skill);
    void makeRivalHitOwnHero();
    void attackBase();
    void repairBase(const FightConstants::Skill& skill);
    void hitAllTargets(const FightConstants::Skill& skill);
    void hitRandomHeroes(const FightConstants::Skill& skill);
    void hitStrongestOrBase();
    void snipe();
    void hitStrongestAndNeighbours();
    void destroySkillPiece();
    void explodeSkillPieces();
    void sacrificeForBase();
    void sacrificeForAttack();
    void clearColumn(const FightConstants::Skill& skill);
    void drainStrongest();
    void damageTargets(const FightConstants::Skill& skill);
    void removeWeakInCross();
    void removeWeakTargets(const FightConstants::Skill& skill);
    void reviveHero();
    void turnPiecesWild(const FightConstants::Skill& skill);

    // ---- Buffs
    bool applyBuff(int cell, int buff);  // returns false if the hero already had the buff, which now lasts longer
    void removeBuff(int cell, int buff);
    void reportBuffEnd(int cell, int buff);
    void reportBaseBuffEnd(bool isOwn, int buff);
    void countDownBuffs();
    void countDownOnHeroes(int firstCell, std::initializer_list<int> buffs);
    void countDownOnBase(bool isOwn, int buff);
    void damageHeroesByPercent(const CellList& heroes, int percent, int skill, int buff);

    // ---- Helpers
    CellList heroCells(int firstCell) const;
    CellList targetCells(const FightConstants::Skill& skill);
    CellList randomOwnPieces(const FightConstants::Skill& skill);
    CellList rivalSkillPieces() const;
    CellList plainPieces(const CellList& among) const;
    void keepRandomCells(CellList& cells, int count);
    int strongestHero(int firstCell) const;
    int findCellForSkill() const;
    int attackStrength(const Cell& hero) const;

    HeroHit hitHero(int cell, int strength, bool canReflect);
    BaseHit hitBase(int amount);
    void reportLostShield(const HeroHit& hit, int cell);
    void applyHitEffects(const HeroHits& hits);
    void applyBaseHitEffects(const BaseHit& hit);
    void reflectDamage(int cell, int amount);
    RoundEvent_NormalAtk attackEvent(int attacker, int target, const HeroHit& hit) const;
    bool subtractHp(int cell, int amount);  // returns whether the hero is defeated
    HeroDelHp damageHero(int cell, int amount);
    void defeatHero(int cell);
    void clearCell(int cell);
    void refillBoard();
    FightSlot makeWild(int cell);

    static int percentOf(int amount, int percent) {
        return static_cast<int>(static_cast<int64_t>(amount) * percent / 100);
    }
    Cell& at(int cell) { return m_state.cells[static_cast<size_t>(cell)]; }
    const Cell& at(int cell) const { return m_state.cells[static_cast<size_t>(cell)]; }
    const Team& team() const { return m_constants.teams[m_state.mover]; }
    std::string casterPosition() const;

    template <class Make>
    void addEvent(Make make) {
        if (!m_events) return;
        const auto record = make();
        m_events->push_back({record.eventType, Codec::Encode(record)});
    }

    const FightConstants& m_constants;
    FightState& m_state;
    std::vector<RoundEvent>* m_events;
    int m_winner = -1;
    bool m_hasGaps = false;
    int m_caster = -1;   // cell of the hero who casts skills; -1: none
    int m_skill = 0;     // id of the current skill
    int m_strength = 0;  // of the current skill, in hit points
};

// Returns the position of a cell as events contain it, such as "3_0".
std::string cellCoordinates(int cell);
std::string joinCellCoordinates(const CellList& cells);
FightSlot toFightSlot(int cell, const Cell& piece);

}  // namespace fight
