#include <algorithm>

#include "server/fight/round.h"

// What stays on heroes and bases for some turns.
namespace fight {

bool Round::putOn(int cell, int buff) {
    Cell& hero = at(cell);
    const bool isNew = hero.buffs[buff] == 0;
    hero.buffs[buff] = static_cast<uint8_t>(m_match.buff(buff).turns);
    if (isNew && buff == 40020) {
        hero.tonic = (hero.hp * m_match.buff(buff).percent + 99) / 100;
        hero.hp += hero.tonic;
    }
    return isNew;
}

void Round::forget(Cell& hero, int buff) {
    hero.buffs[buff] = 0;
    // Clients take the leaf shield off together with the bubble.
    if (buff == 40007) hero.buffs[40035] = 0;
}

void Round::takeOff(int cell, int buff) {
    forget(at(cell), buff);
    tellTakenOff(cell, buff);
    if (buff != 40020) return;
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
            if (buff == 40027) wither(burnt, m_match.buff(buff).percent, 0, buff);
            if (buff == 40038) wither(burnt, m_match.buff(buff).percent, 30038, buff);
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
        if (at(cell).buffs[40017]) nettled.add(cell);
    wither(nettled, m_match.buff(40017).percent, 0, 40017);
    // Without its number, which would leave its look on the heroes.
    if (m_state.own().buffs[40036]) wither(heroes(0), m_match.buff(40036).percent, 0, 0);

    countOnHeroes(0, {40001, 40041, 40014, 40026, 40042, 40033, 40017, 40027, 40038});
    countOnHeroes(half, {40007, 40035, 40021, 40023, 40020});
    countOnBase(true, 40036);
    countOnBase(false, 40029);
    countOnBase(false, 40031);

    Side& side = m_state.own();
    const int mended = std::min(share(side.maxHp, team().talent(Talent::BaseMends)), side.maxHp - side.hp);
    if (mended <= 0) return;
    side.hp += mended;
    tell([&] { return RoundEvent_AddBaseHp{.byBuffId = 40009, .addBaseHp = mended}; });
}

}  // namespace fight
