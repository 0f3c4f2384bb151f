#include <algorithm>

#include "common/tables/skill_names.h"
#include "server/fight/round.h"

// What each skill does. Its numbers and targets stand in the skill table; the event that plays it decides the rest.
namespace fight {

using Skill = Match::Skill;

static constexpr int rivalHeroes = 2, ownBase = 3, rivalBase = 4;                          // targets
static constexpr int strongestOnes = 1, weakestOnes = 2, byChance = 3, besideTheHero = 5;  // ranges

std::string Round::casterText() const {
    return cellText(m_caster);
}

void Round::cast(int id) {
    const Skill& skill = m_match.skill(id);
    m_skill = id;
    m_strength = std::max(1, share(at(m_caster).hp, skill.percent));
    m_state.own().deeds.skills += 1;
    tell([&] { return RoundEvent_ReleaseSkill{.skillId = id, .genHeroXy = casterText()}; });
    if (m_state.rival().buffs[BuffId::notToday]) {
        m_state.rival().buffs[BuffId::notToday] = 0;
        tell([&] { return RoundEvent_SkillOffset{.bySkillId = id, .heroXy = casterText(), .skillId = id}; });
        tellTakenOffBase(false, BuffId::notToday);
        return;
    }
    run(skill);
}

void Round::run(const Skill& skill) {
    switch (skill.event) {
        case ERoundEventType::AddBuff:
            return addBuff(skill);
        case ERoundEventType::AddBuffList:
            return addBuffs(skill);
        case ERoundEventType::ChangeToHero:
            return callHelpers(skill);
        case ERoundEventType::ChangePosition:
            return changePlaces(skill);
        case ERoundEventType::AddHp:
            return strengthen(skill);
        case ERoundEventType::SecKill:
            return bite(skill);
        case ERoundEventType::Confusion:
            return confuse();
        case ERoundEventType::AtkBase:
            return throwAtBase();
        case ERoundEventType::AddBaseHp:
            return mendBase(skill);
        case ERoundEventType::AtkAll:
            return strikeAll(skill);
        case ERoundEventType::AtkRandom:
            return strikeByChance(skill);
        case ERoundEventType::NormalAtk:
            return strikeAgain();
        case ERoundEventType::Snipe:
            return snipe();
        case ERoundEventType::Cleavage:
            return swing();
        case ERoundEventType::DestroySkill:
            return putOut();
        case ERoundEventType::Destruction:
            return setOff();
        case ERoundEventType::SacrificeForBase:
            return goHome();
        case ERoundEventType::SacrificeForAtk:
            return jumpAtBase();
        case ERoundEventType::ShockWave:
            return washAway(skill);
        case ERoundEventType::AddHeroHp:
            return drain();
        case ERoundEventType::DelHp:
            return storm(skill);
        case ERoundEventType::CrossRoad:
            return sweep();
        case ERoundEventType::HeroDisappear:
            return sendHome(skill);
        case ERoundEventType::Revive:
            return bringBack();
        case ERoundEventType::ChangeToCommonSprite:
            return makeWild(skill);
        default:
            return;
    }
}

Cells Round::targets(const Skill& skill) {
    Cells all;
    if (skill.target == 0) {
        all.add(m_caster);
        return all;
    }
    for (const int cell : heroes(skill.target == rivalHeroes ? half : 0))
        if (skill.range != besideTheHero || beside(m_caster).has(cell)) all.add(cell);
    if (skill.range == byChance) {
        keepByChance(all, skill.count);
        return all;
    }
    if (skill.range == strongestOnes || skill.range == weakestOnes)
        std::stable_sort(all.begin(), all.end(), [&](int a, int b) {
            return skill.range == strongestOnes ? at(a).hp > at(b).hp : at(a).hp < at(b).hp;
        });
    all.cut(skill.count);
    return all;
}

Cells Round::ownPieces(const Skill& skill) {
    Cells own;
    for (int cell = 0; cell < half; ++cell) own.add(cell);
    Cells pieces = plainPieces(skill.range == besideTheHero ? beside(m_caster) : own);
    keepByChance(pieces, skill.count);
    return pieces;
}

Cells Round::skillPieces() const {
    Cells all;
    for (int cell = half; cell < columns * rows; ++cell)
        if (at(cell).skill) all.add(cell);
    return all;
}

void Round::addBuff(const Skill& skill) {
    if (skill.target == ownBase || skill.target == rivalBase) {
        const bool isOwn = skill.target == ownBase;
        uint8_t& turns = (isOwn ? m_state.own() : m_state.rival()).buffs[skill.buff];
        const bool isNew = turns == 0;
        turns = static_cast<uint8_t>(m_match.buff(skill.buff).turns);
        if (isNew)
            tell([&] {
                return RoundEvent_AddBuff{.bySkillId = m_skill,
                                          .heroXy = casterText(),
                                          .addTarget = isOwn ? Bearer::MoversBase : Bearer::RivalsBase,
                                          .buffId = skill.buff};
            });
        return;
    }
    for (const int cell : targets(skill))
        if (putOn(cell, skill.buff))
            tell([&] {
                return RoundEvent_AddBuff{
                    .bySkillId = m_skill, .heroXy = casterText(), .xy = cellText(cell), .buffId = skill.buff};
            });
}

void Round::addBuffs(const Skill& skill) {
    std::vector<AddBuffListItem> items;
    for (const int cell : targets(skill))
        if (putOn(cell, skill.buff)) items.push_back({.xy = cellText(cell), .buffId = skill.buff});
    if (items.empty()) return;
    tell([&] { return RoundEvent_AddBuffList{.bySkillId = m_skill, .heroXy = casterText(), .addBuffList = items}; });
}

void Round::callHelpers(const Skill& skill) {
    // With a buff, the helper is the likeness of the rival's strongest hero.
    const int model = skill.buff ? strongest(half) : m_caster;
    if (model < 0) return;
    const int hp = std::max(1, share(at(model).hp, skill.percent));
    std::vector<FightSlot> slots;
    for (const int cell : ownPieces(skill)) {
        at(cell) = {.colour = at(model).colour, .hero = at(model).hero, .hp = hp};
        slots.push_back(pieceSlot(cell, at(cell)));
    }
    if (slots.empty()) return;
    tell([&] {
        return RoundEvent_ChangeToHero{
            .bySkillId = m_skill, .heroXy = casterText(), .buffId = skill.buff, .slotList = slots};
    });
}

// A hero goes one cell away from the middle, or is lured toward it. Both ways lead down the board.
void Round::changePlaces(const Skill& skill) {
    const bool isLured = skill.target == rivalHeroes;
    int mover = -1;
    for (const int cell : heroes(isLured ? half : 0)) {
        if (cell < columns || at(cell - columns).hero) continue;
        const bool isBetter = mover < 0 || (isLured ? at(cell).hp > at(mover).hp : cell / columns > mover / columns);
        if (isBetter) mover = cell;
    }
    if (mover < 0) return;
    const int to = mover - columns;
    at(mover).buffs = {};
    at(mover).tonic = 0;
    std::swap(at(mover), at(to));
    if (m_caster == mover) m_caster = to;
    tell([&] {
        return RoundEvent_ChangePosition{.bySkillId = m_skill,
                                         .changeList = {{.fromXY = cellText(mover), .toXY = cellText(to)}}};
    });
}

void Round::strengthen(const Skill& skill) {
    std::vector<HeroAddHp> gains;
    for (const int cell : targets(skill)) {
        at(cell).hp += m_strength;
        gains.push_back({.xy = cellText(cell), .addHp = m_strength});
    }
    if (gains.empty()) return;
    tell([&] { return RoundEvent_AddHp{.bySkillId = m_skill, .heroXy = casterText(), .addHpList = gains}; });
}

void Round::bite(const Skill& skill) {
    for (const int cell : targets(skill)) {
        // Without a strength it sends anybody home.
        Blow blow;
        if (skill.percent > 0)
            blow = strike(cell, m_strength, false);
        else
            blow = {.taken = at(cell).hp, .kills = takeHp(cell, at(cell).hp)};
        tell([&] {
            return RoundEvent_SecKill{.bySkillId = m_skill,
                                      .heroXy = casterText(),
                                      .atkHeroXy = cellText(cell),
                                      .atkHeroHp = blow.taken,
                                      .atkHeroIsDie = blow.kills};
        });
        afterBlow(blow, cell);
    }
}

void Round::confuse() {
    const int attacker = strongest(half);
    int target = -1;
    for (const int cell : heroes(half))
        if (cell != attacker && (target < 0 || at(cell).hp < at(target).hp)) target = cell;
    if (target < 0) return;
    const Blow blow = strike(target, at(attacker).hp, false);
    tell([&] {
        return RoundEvent_Confusion{.bySkillId = m_skill,
                                    .heroXy = cellText(attacker),
                                    .atkHeroXy = cellText(target),
                                    .atkHeroHp = blow.taken,
                                    .atkHeroIsDie = blow.kills};
    });
    afterBlow(blow, target);
}

void Round::throwAtBase() {
    const BaseBlow blow = strikeBase(m_strength);
    tell([&] {
        return RoundEvent_AtkBase{
            .bySkillId = m_skill, .heroXy = casterText(), .atkBaseHp = blow.taken, .atkBaseBuff = blow.isShielded};
    });
    afterBaseBlow(blow);
}

void Round::mendBase(const Skill& skill) {
    m_state.own().hp += m_strength;
    tell([&] { return RoundEvent_AddBaseHp{.bySkillId = m_skill, .byBuffId = skill.buff, .addBaseHp = m_strength}; });
}

void Round::strikeAll(const Skill& skill) {
    Blows blows;
    for (const int cell : targets(skill)) blows.emplace_back(cell, strike(cell, m_strength, true));
    if (blows.empty()) return;
    tell([&] {
        RoundEvent_AtkAll all{.bySkillId = m_skill, .heroXy = casterText()};
        for (const auto& [cell, blow] : blows) all.atkHeroList.push_back(blowRecord(m_caster, cell, blow));
        return all;
    });
    afterBlows(blows);
}

void Round::strikeByChance(const Skill& skill) {
    Blows blows;
    for (int i = 0; i < skill.count; ++i) {
        Cells alive = heroes(half);
        if (alive.isEmpty()) break;
        keepByChance(alive, 1);
        blows.emplace_back(alive[0], strike(alive[0], m_strength, true));
    }
    if (blows.empty()) return;
    tell([&] {
        RoundEvent_AtkRandom all{.bySkillId = m_skill, .heroXy = casterText()};
        for (const auto& [cell, blow] : blows) all.atkList.push_back(blowRecord(m_caster, cell, blow));
        return all;
    });
    afterBlows(blows);
}

void Round::strikeAgain() {
    const int target = strongest(half);
    const Blow blow = target >= 0 ? strike(target, m_strength, true) : Blow();
    const BaseBlow base = target >= 0 ? BaseBlow() : strikeBase(m_strength);
    tell([&] {
        RoundEvent_NormalAtk attack = blowRecord(m_caster, target, blow);
        attack.atkBaseHp = base.taken;
        attack.atkBaseBuff = base.isShielded;
        return attack;
    });
    if (target >= 0) afterBlow(blow, target);
    afterBaseBlow(base);
    payBack(m_caster, blow.back);
}

void Round::snipe() {
    const int target = strongest(half);
    const BaseBlow base = target >= 0 ? BaseBlow() : strikeBase(m_strength);
    Blow blow;
    if (target >= 0) {
        blow.taken = std::min(m_strength, at(target).hp);
        blow.kills = takeHp(target, blow.taken);
    }
    tell([&] {
        RoundEvent_Snipe shot{.bySkillId = m_skill, .heroXy = casterText()};
        if (target >= 0) shot.atkHeroXy = cellText(target);
        shot.atkHeroHp = blow.taken;
        shot.atkHeroIsDie = blow.kills;
        shot.atkBaseHp = base.taken;
        shot.atkBaseBuff = base.isShielded;
        return shot;
    });
    afterBaseBlow(base);
}

void Round::swing() {
    const int target = strongest(half);
    if (target < 0) return;
    const Blow blow = strike(target, at(m_caster).hp, true);
    RoundEvent_Cleavage event{.bySkillId = m_skill, .heroXy = casterText()};
    event.atkTarget = blowRecord(m_caster, target, blow);
    for (const int cell : beside(target)) {
        if (!at(cell).hero) continue;
        const HeroDelHp loss = lose(cell, m_strength);
        event.cleavageList.push_back(
            {.heroXy = casterText(), .atkHeroXy = loss.xy, .atkHeroHp = loss.delHp, .atkHeroIsDie = loss.delIsDie});
    }
    tell([&] { return event; });
    afterBlow(blow, target);
    payBack(m_caster, blow.back);
}

void Round::putOut() {
    Cells pieces = skillPieces();
    if (pieces.isEmpty()) return;
    keepByChance(pieces, 1);
    clear(pieces[0]);
    tell([&] {
        return RoundEvent_DestroySkill{.bySkillId = m_skill, .heroXy = casterText(), .xy = cellText(pieces[0])};
    });
}

void Round::setOff() {
    std::vector<DestructionSkill> pieces;
    for (const int piece : skillPieces()) {
        DestructionSkill& bang = pieces.emplace_back();
        bang.skillXy = cellText(piece);
        for (const int cell : beside(piece)) {
            if (!at(cell).hero) continue;
            const HeroDelHp loss = lose(cell, m_strength);
            bang.atkList.push_back({loss.xy, loss.delHp, loss.delIsDie});
        }
        clear(piece);
    }
    if (pieces.empty()) return;
    tell([&] {
        return RoundEvent_Destruction{.bySkillId = m_skill, .heroXy = casterText(), .destructionSkillList = pieces};
    });
}

void Round::goHome() {
    m_state.own().hp += m_strength;
    tell([&] {
        return RoundEvent_SacrificeForBase{
            .bySkillId = m_skill, .heroXy = casterText(), .xy = casterText(), .addBaseHp = m_strength};
    });
    clear(m_caster);
    m_caster = -1;
}

void Round::jumpAtBase() {
    const BaseBlow blow = strikeBase(m_strength);
    tell([&] {
        return RoundEvent_SacrificeForAtk{
            .bySkillId = m_skill, .xy = casterText(), .atkBaseHp = blow.taken, .atkBaseBuff = blow.isShielded};
    });
    clear(m_caster);
    m_caster = -1;
    afterBaseBlow(blow);
}

void Round::washAway(const Skill& skill) {
    Cells cells;
    for (int i = 0; i < skill.count; ++i) cells.add(half + i * columns + m_caster % columns);
    tell([&] {
        return RoundEvent_ShockWave{.bySkillId = m_skill, .heroXy = casterText(), .removeList = cellTexts(cells)};
    });
    for (const int cell : cells) {
        if (at(cell).hero)
            fall(cell);
        else
            clear(cell);
    }
}

void Round::drain() {
    const int target = strongest(half);
    if (target < 0) return;
    const HeroDelHp loss = lose(target, m_strength);
    at(m_caster).hp += loss.delHp;
    tell([&] { return RoundEvent_DelHp{.bySkillId = m_skill, .heroXy = casterText(), .delHpList = {loss}}; });
    tell([&] { return RoundEvent_AddHeroHp{.bySkillId = m_skill, .heroXy = casterText(), .addHp = loss.delHp}; });
}

void Round::storm(const Skill& skill) {
    std::vector<HeroDelHp> losses;
    for (const int cell : targets(skill)) losses.push_back(lose(cell, m_strength));
    if (losses.empty()) return;
    tell([&] { return RoundEvent_DelHp{.bySkillId = m_skill, .heroXy = casterText(), .delHpList = losses}; });
}

void Round::sweep() {
    const int target = strongest(half);
    if (target < 0) return;
    Cells gone;
    for (const int cell : heroes(half)) {
        const bool isInTheWay = cell % columns == target % columns || cell / columns == target / columns;
        if (isInTheWay && at(cell).hp < m_strength) gone.add(cell);
    }
    tell([&] {
        return RoundEvent_CrossRoad{
            .bySkillId = m_skill, .heroXy = casterText(), .atkHeroXy = cellText(target), .killList = cellTexts(gone)};
    });
    for (const int cell : gone) fall(cell);
}

void Round::sendHome(const Skill& skill) {
    Cells gone;
    for (const int cell : targets(skill))
        if (at(cell).hp < m_strength) gone.add(cell);
    if (gone.isEmpty()) return;
    tell([&] {
        return RoundEvent_HeroDisappear{.bySkillId = m_skill, .heroXy = casterText(), .heroList = cellTexts(gone)};
    });
    for (const int cell : gone) fall(cell);
}

void Round::bringBack() {
    const Side& side = m_state.own();
    const Cells pieces = ownPieces({.count = 1});
    if (!side.lostHero || pieces.isEmpty()) return;
    const int cell = pieces[0];
    at(cell) = {.colour = side.lostColour, .hero = side.lostHero, .hp = m_strength};
    tell([&] { return RoundEvent_DestroySprite{.xy = cellText(cell)}; });
    tell([&] { return RoundEvent_Revive{.bySkillId = m_skill, .slot = pieceSlot(cell, at(cell))}; });
}

void Round::makeWild(const Skill& skill) {
    Cells coloured;
    for (int cell = 0; cell < half; ++cell)
        if (at(cell).isPlain() && at(cell).colour != wild) coloured.add(cell);
    keepByChance(coloured, skill.count);
    std::vector<FightSlot> slots;
    for (const int cell : coloured) slots.push_back(turnWild(cell));
    if (slots.empty()) return;
    tell([&] {
        return RoundEvent_ChangeToCommonSprite{.bySkillId = m_skill, .heroXy = casterText(), .slotList = slots};
    });
}

}  // namespace fight
