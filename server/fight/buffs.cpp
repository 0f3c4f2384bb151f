/*
 * Starts, counts down and ends buffs, whose remaining turns are in the `buffs` arrays of cells and
 * sides, with 0 for a buff that isn't there. applyBuff starts or renews one on a hero;
 * countDownBuffs deals the damage of lasting buffs, lowers the counters and then repairs the
 * mover's base. When a counter reaches 0, clients are told through removeBuff or
 * reportBaseBuffEnd. Cells from 0 are the mover's half, cells from `half` the rival's.
 */
#include <algorithm>

#include "common/tables/skill_names.h"
#include "server/fight/round.h"

// Buffs: effects that stay on a hero or a base for some turns.
namespace fight {

bool Round::applyBuff(int cell, int buff) {
    Cell& hero = at(cell);
    const bool isNew = hero.buffs[buff] == 0;
    hero.buffs[buff] = static_cast<uint8_t>(m_constants.buff(buff).turns);
    // Only a new tonic adds hit points, so renewing it restores its turns but doesn't stack the
    // bonus. The amount is rounded up: 101 hit points and 20 percent give 21.
    if (isNew && buff == BuffId::strongTonic) {
        hero.tonicHp = (hero.hp * m_constants.buff(buff).percent + 99) / 100;
        hero.hp += hero.tonicHp;
    }
    return isNew;
}

void Round::removeBuff(int cell, int buff) {
    Cell& hero = at(cell);
    hero.buffs[buff] = 0;
    reportBuffEnd(cell, buff);
    // Clients remove the leaf shield together with the bubble, so send it again.
    if (buff == BuffId::bubble && hero.buffs[BuffId::leafShield])
        addEvent([&] { return RoundEvent_AddBuff{.xy = cellCoordinates(cell), .buffId = BuffId::leafShield}; });
    if (buff != BuffId::strongTonic) return;
    // The exchange clears tonicHp, so the bonus is taken back only once. A hero with 15 hit points
    // and a tonicHp of 21 falls to -6 and is defeated.
    hero.hp -= std::exchange(hero.tonicHp, 0);
    if (hero.hp < 1) {
        defeatHero(cell);
        addEvent([&] { return RoundEvent_HeroDisappear{.byBuffId = buff, .heroList = cellCoordinates(cell)}; });
        return;
    }
    // Send the hero again: a client that joined during the fight doesn't know how many hit points the tonic gave.
    addEvent([&] { return RoundEvent_HeroAppear{.slot = toFightSlot(cell, hero)}; });
}

void Round::reportBuffEnd(int cell, int buff) {
    addEvent([&] { return RoundEvent_DelBuff{.xy = cellCoordinates(cell), .buffId = buff}; });
}

void Round::reportBaseBuffEnd(bool isOwn, int buff) {
    addEvent([&] {
        return RoundEvent_DelBuff{.addTarget = isOwn ? Bearer::MoversBase : Bearer::RivalsBase, .buffId = buff};
    });
}

HeroDelHp Round::damageHero(int cell, int amount) {
    const int damage = std::min(amount, at(cell).hp);
    return {.xy = cellCoordinates(cell), .delHp = damage, .delIsDie = subtractHp(cell, damage)};
}

void Round::damageHeroesByPercent(const CellList& heroes, int percent, int skill, int buff) {
    std::vector<HeroDelHp> losses;
    for (const int cell : heroes) losses.push_back(damageHero(cell, std::max(1, percentOf(at(cell).hp, percent))));
    if (losses.empty()) return;
    addEvent([&] { return RoundEvent_DelHp{.bySkillId = skill, .byBuffId = buff, .delHpList = losses}; });
}

void Round::countDownOnHeroes(int firstCell, std::initializer_list<int> buffs) {
    for (const int buff : buffs)
        for (const int cell : heroCells(firstCell)) {
            uint8_t& turns = at(cell).buffs[buff];
            // Goes on only when this step takes the counter from 1 to 0. The test for 0 comes
            // first, since lowering 0 would wrap to 255.
            if (turns == 0 || --turns > 0) continue;
            CellList burnt;
            burnt.add(cell);
            if (buff == BuffId::oldDebt) damageHeroesByPercent(burnt, m_constants.buff(buff).percent, 0, buff);
            if (buff == BuffId::longFuse) damageHeroesByPercent(burnt, m_constants.buff(buff).percent, longFuse, buff);
            // The damage above may have defeated the hero, and then there is no buff left to end.
            if (at(cell).hero) removeBuff(cell, buff);
        }
}

void Round::countDownOnBase(bool isOwn, int buff) {
    uint8_t& turns = (isOwn ? m_state.own() : m_state.rival()).buffs[buff];
    if (turns > 0 && --turns == 0) reportBaseBuffEnd(isOwn, buff);
}

void Round::countDownBuffs() {
    // Damage comes before the countdown, so a nettled hero with one turn left is still hurt in
    // this call.
    CellList nettled;
    for (const int cell : heroCells(0))
        if (at(cell).buffs[BuffId::nettled]) nettled.add(cell);
    damageHeroesByPercent(nettled, m_constants.buff(BuffId::nettled).percent, 0, BuffId::nettled);
    // Send no buff id here, or clients keep showing the effect of the slow clock on the heroes.
    if (m_state.own().buffs[BuffId::slowClock])
        damageHeroesByPercent(heroCells(0), m_constants.buff(BuffId::slowClock).percent, 0, 0);

    countDownOnHeroes(0, {BuffId::frozen, BuffId::stickyWeb, BuffId::noonBell, BuffId::hotIron, BuffId::luckyStrike,
                          BuffId::numb, BuffId::nettled, BuffId::oldDebt, BuffId::longFuse});
    // leafShield is counted before bubble: if both end in this call, its counter is already 0 and
    // removeBuff doesn't send it again.
    countDownOnHeroes(
        half, {BuffId::leafShield, BuffId::bubble, BuffId::pricklyCoat, BuffId::brassUmbrella, BuffId::strongTonic});
    countDownOnBase(true, BuffId::slowClock);
    countDownOnBase(false, BuffId::hillHeart);
    countDownOnBase(false, BuffId::notToday);

    Side& side = m_state.own();
    // With 990 of 1000 hit points and a talent of 2 percent, the bonus of 20 is cut to 10. A base
    // above maxHp makes this negative, and the check below then leaves it unchanged.
    const int mended = std::min(team().talentBonus(Talent::BaseRepair, side.maxHp), side.maxHp - side.hp);
    if (mended <= 0) return;
    side.hp += mended;
    addEvent([&] { return RoundEvent_AddBaseHp{.byBuffId = BuffId::freshMortar, .addBaseHp = mended}; });
}

}  // namespace fight
