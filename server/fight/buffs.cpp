#include <algorithm>

#include "common/tables/skill_names.h"
#include "server/fight/round.h"

// What stays on heroes and bases for some turns.
namespace fight {

bool Round::putOn(int cell, int buff) {
    Cell& hero = at(cell);
    const bool isNew = hero.buffs[buff] == 0;
    hero.buffs[buff] = static_cast<uint8_t>(m_match.buff(buff).turns);
    if (isNew && buff == BuffId::strongTonic) {
        hero.tonic = (hero.hp * m_match.buff(buff).percent + 99) / 100;
        hero.hp += hero.tonic;
    }
    return isNew;
}

void Round::forget(Cell& hero, int buff) {
    hero.buffs[buff] = 0;
    // Clients take the leaf shield off together with the bubble.
    if (buff == BuffId::bubble) hero.buffs[BuffId::leafShield] = 0;
}

void Round::takeOff(int cell, int buff) {
    forget(at(cell), buff);
    tellTakenOff(cell, buff);
    if (buff != BuffId::strongTonic) return;
    Cell& hero = at(cell);
    hero.hp -= std::exchange(hero.tonic, 0);
    if (hero.hp < 1) {
        fall(cell);
        tell([&] { return RoundEvent_HeroDisappear{.byBuffId = buff, .heroList = cellText(cell)}; });
        return;
    }
    // A client that came in the middle of the fight doesn't know what the tonic gave.
    tell([&] { return RoundEvent_HeroAppear{.slot = pieceSlot(cell, hero)}; });
}

void Round::tellTakenOff(int cell, int buff) {
    tell([&] { return RoundEvent_DelBuff{.xy = cellText(cell), .buffId = buff}; });
}

void Round::tellTakenOffBase(bool isOwn, int buff) {
    tell([&] {
        return RoundEvent_DelBuff{.addTarget = isOwn ? Bearer::MoversBase : Bearer::RivalsBase, .buffId = buff};
    });
}

HeroDelHp Round::lose(int cell, int amount) {
    const int taken = std::min(amount, at(cell).hp);
    return {.xy = cellText(cell), .delHp = taken, .delIsDie = takeHp(cell, taken)};
}

void Round::wither(const Cells& heroes, int percent, int skill, int buff) {
    std::vector<HeroDelHp> losses;
    for (const int cell : heroes) losses.push_back(lose(cell, std::max(1, share(at(cell).hp, percent))));
    if (losses.empty()) return;
    tell([&] { return RoundEvent_DelHp{.bySkillId = skill, .byBuffId = buff, .delHpList = losses}; });
}

void Round::countOnHeroes(int from, std::initializer_list<int> buffs) {
    for (const int buff : buffs)
        for (const int cell : heroes(from)) {
            uint8_t& turns = at(cell).buffs[buff];
            if (turns == 0 || --turns > 0) continue;
            Cells burnt;
            burnt.add(cell);
            if (buff == BuffId::oldDebt) wither(burnt, m_match.buff(buff).percent, 0, buff);
            if (buff == BuffId::longFuse) wither(burnt, m_match.buff(buff).percent, longFuse, buff);
            if (at(cell).hero) takeOff(cell, buff);
        }
}

void Round::countOnBase(bool isOwn, int buff) {
    uint8_t& turns = (isOwn ? m_state.own() : m_state.rival()).buffs[buff];
    if (turns > 0 && --turns == 0) tellTakenOffBase(isOwn, buff);
}

void Round::countBuffs() {
    Cells nettled;
    for (const int cell : heroes(0))
        if (at(cell).buffs[BuffId::nettled]) nettled.add(cell);
    wither(nettled, m_match.buff(BuffId::nettled).percent, 0, BuffId::nettled);
    // Without its number, which would leave its look on the heroes.
    if (m_state.own().buffs[BuffId::slowClock]) wither(heroes(0), m_match.buff(BuffId::slowClock).percent, 0, 0);

    countOnHeroes(0, {BuffId::frozen, BuffId::stickyWeb, BuffId::noonBell, BuffId::hotIron, BuffId::luckyStrike,
                      BuffId::numb, BuffId::nettled, BuffId::oldDebt, BuffId::longFuse});
    countOnHeroes(
        half, {BuffId::bubble, BuffId::leafShield, BuffId::pricklyCoat, BuffId::brassUmbrella, BuffId::strongTonic});
    countOnBase(true, BuffId::slowClock);
    countOnBase(false, BuffId::hillHeart);
    countOnBase(false, BuffId::notToday);

    Side& side = m_state.own();
    const int mended = std::min(team().gain(Talent::BaseMends, side.maxHp), side.maxHp - side.hp);
    if (mended <= 0) return;
    side.hp += mended;
    tell([&] { return RoundEvent_AddBaseHp{.byBuffId = BuffId::freshMortar, .addBaseHp = mended}; });
}

}  // namespace fight
