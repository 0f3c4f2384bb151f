/*
 * Carries out the skills that a new hero casts. castSkill fixes the id and strength in `m_skill`
 * and `m_strength`, and runSkill passes the table row to the function for its event type. Many of
 * these choose their cells through targetCells or randomOwnPieces, which look at the board as it
 * is at that moment. They use `m_caster` as the hero who casts, so it must be a valid cell on
 * entry. Gaps that they leave are filled by castSkills after the skill has ended.
 */
#include <algorithm>

#include "common/tables/skill_names.h"
#include "server/fight/round.h"

// The effects of skills. The type of a skill's round event selects the function; the skill table has the numbers.
namespace fight {

using Skill = FightConstants::Skill;

// Target 0 is the caster itself. In targetCells, values other than 0 and `rivalHeroes` mean the
// mover's own heroes.
static constexpr int rivalHeroes = 2, ownBase = 3, rivalBase = 4;  // values of `target` in the skill table
static constexpr int strongestHeroes = 1, weakestHeroes = 2, randomHeroes = 3,
                     neighboursOfHero = 5;  // values of `range`

std::string Round::casterPosition() const {
    return cellCoordinates(m_caster);
}

// The strength is fixed before the skill has any effect: a caster with 240 hit points and a skill
// of 50 percent give 120. It is 1 at least, even for a skill without a percentage. The skill
// counts in the statistics even if the rival's base blocks it below.
void Round::castSkill(int id) {
    const Skill& skill = m_constants.skill(id);
    m_skill = id;
    m_strength = std::max(1, percentOf(at(m_caster).hp, skill.percent));
    m_state.own().stats.skills += 1;
    addEvent([&] { return RoundEvent_ReleaseSkill{.skillId = id, .genHeroXy = casterPosition()}; });
    // This buff of the rival's base cancels one skill and is used up by it. Clients still see the
    // skill released first.
    if (m_state.rival().buffs[BuffId::notToday]) {
        m_state.rival().buffs[BuffId::notToday] = 0;
        addEvent([&] { return RoundEvent_SkillOffset{.bySkillId = id, .heroXy = casterPosition(), .skillId = id}; });
        reportBaseBuffEnd(false, BuffId::notToday);
        return;
    }
    runSkill(skill);
}

void Round::runSkill(const Skill& skill) {
    // Skills without a known event type, such as the empty rows of the table, do nothing.
    switch (skill.event) {
        case ERoundEventType::AddBuff:
            return addBuff(skill);
        case ERoundEventType::AddBuffList:
            return addBuffInOneEvent(skill);
        case ERoundEventType::ChangeToHero:
            return summonHelpers(skill);
        case ERoundEventType::ChangePosition:
            return moveHero(skill);
        case ERoundEventType::AddHp:
            return addHeroHp(skill);
        case ERoundEventType::SecKill:
            return killOrHit(skill);
        case ERoundEventType::Confusion:
            return makeRivalHitOwnHero();
        case ERoundEventType::AtkBase:
            return attackBase();
        case ERoundEventType::AddBaseHp:
            return repairBase(skill);
        case ERoundEventType::AtkAll:
            return hitAllTargets(skill);
        case ERoundEventType::AtkRandom:
            return hitRandomHeroes(skill);
        case ERoundEventType::NormalAtk:
            return hitStrongestOrBase();
        case ERoundEventType::Snipe:
            return snipe();
        case ERoundEventType::Cleavage:
            return hitStrongestAndNeighbours();
        case ERoundEventType::DestroySkill:
            return destroySkillPiece();
        case ERoundEventType::Destruction:
            return explodeSkillPieces();
        case ERoundEventType::SacrificeForBase:
            return sacrificeForBase();
        case ERoundEventType::SacrificeForAtk:
            return sacrificeForAttack();
        case ERoundEventType::ShockWave:
            return clearColumn(skill);
        case ERoundEventType::AddHeroHp:
            return drainStrongest();
        case ERoundEventType::DelHp:
            return damageTargets(skill);
        case ERoundEventType::CrossRoad:
            return removeWeakInCross();
        case ERoundEventType::HeroDisappear:
            return removeWeakTargets(skill);
        case ERoundEventType::Revive:
            return reviveHero();
        case ERoundEventType::ChangeToCommonSprite:
            return turnPiecesWild(skill);
        default:
            return;
    }
}

// Picks the heroes that a skill affects, `count` at most, except for target 0, which ignores range
// and count. Strongest and weakest are sorted by hit points, random ones are drawn, and for other
// ranges the first cells in board order are taken. The list may be empty.
CellList Round::targetCells(const Skill& skill) {
    CellList all;
    if (skill.target == 0) {
        all.add(m_caster);
        return all;
    }
    for (const int cell : heroCells(skill.target == rivalHeroes ? half : 0))
        if (skill.range != neighboursOfHero || neighbours(m_caster).contains(cell)) all.add(cell);
    if (skill.range == randomHeroes) {
        keepRandomCells(all, skill.count);
        return all;
    }
    // A stable sort leaves heroes with equal hit points in board order, so the result doesn't
    // depend on the library.
    if (skill.range == strongestHeroes || skill.range == weakestHeroes)
        std::stable_sort(all.begin(), all.end(), [&](int a, int b) {
            return skill.range == strongestHeroes ? at(a).hp > at(b).hp : at(a).hp < at(b).hp;
        });
    all.truncate(skill.count);
    return all;
}

// Returns fewer than `count` pieces if there aren't enough plain ones. Heroes and skill pieces are
// left out, so callers can overwrite the cells.
CellList Round::randomOwnPieces(const Skill& skill) {
    CellList own;
    for (int cell = 0; cell < half; ++cell) own.add(cell);
    CellList pieces = plainPieces(skill.range == neighboursOfHero ? neighbours(m_caster) : own);
    keepRandomCells(pieces, skill.count);
    return pieces;
}

CellList Round::rivalSkillPieces() const {
    CellList all;
    for (int cell = half; cell < columns * rows; ++cell)
        if (at(cell).skill) all.add(cell);
    return all;
}

void Round::addBuff(const Skill& skill) {
    if (skill.target == ownBase || skill.target == rivalBase) {
        const bool isOwn = skill.target == ownBase;
        // A buff that the base already has starts again with its full number of turns rather than
        // adding to them, and no second event is sent. That is why `isNew` must be read before the
        // turns are set.
        uint8_t& turns = (isOwn ? m_state.own() : m_state.rival()).buffs[skill.buff];
        const bool isNew = turns == 0;
        turns = static_cast<uint8_t>(m_constants.buff(skill.buff).turns);
        if (isNew)
            addEvent([&] {
                return RoundEvent_AddBuff{.bySkillId = m_skill,
                                          .heroXy = casterPosition(),
                                          .addTarget = isOwn ? Bearer::MoversBase : Bearer::RivalsBase,
                                          .buffId = skill.buff};
            });
        return;
    }
    for (const int cell : targetCells(skill))
        if (applyBuff(cell, skill.buff))
            addEvent([&] {
                return RoundEvent_AddBuff{.bySkillId = m_skill,
                                          .heroXy = casterPosition(),
                                          .xy = cellCoordinates(cell),
                                          .buffId = skill.buff};
            });
}

// Works like addBuff for heroes, but collects the new buffs in a single event. Heroes whose buff
// was merely prolonged are not listed.
void Round::addBuffInOneEvent(const Skill& skill) {
    std::vector<AddBuffListItem> items;
    for (const int cell : targetCells(skill))
        if (applyBuff(cell, skill.buff)) items.push_back({.xy = cellCoordinates(cell), .buffId = skill.buff});
    if (items.empty()) return;
    addEvent(
        [&] { return RoundEvent_AddBuffList{.bySkillId = m_skill, .heroXy = casterPosition(), .addBuffList = items}; });
}

void Round::summonHelpers(const Skill& skill) {
    // If the skill has a buff, the helpers are copies of the rival's strongest hero, else of the hero who casts it.
    const int model = skill.buff ? strongestHero(half) : m_caster;
    if (model < 0) return;
    // The percentage applies to the model's hit points, not to the caster's, so `m_strength` can't
    // be used: a model with 150 and a skill of 30 percent give helpers with 45. The model is a
    // hero and thus not among the plain pieces, so the loop below can't overwrite it.
    const int hp = std::max(1, percentOf(at(model).hp, skill.percent));
    std::vector<FightSlot> slots;
    for (const int cell : randomOwnPieces(skill)) {
        at(cell) = {.colour = at(model).colour, .hero = at(model).hero, .hp = hp};
        slots.push_back(toFightSlot(cell, at(cell)));
    }
    if (slots.empty()) return;
    addEvent([&] {
        return RoundEvent_ChangeToHero{
            .bySkillId = m_skill, .heroXy = casterPosition(), .buffId = skill.buff, .slotList = slots};
    });
}

// Depending on the skill's target, moves one of the rival's heroes towards the middle, or one of the player's own
// heroes away from it. In both cases the row number decreases by one.
void Round::moveHero(const Skill& skill) {
    // Of the rival's heroes the strongest that can move is chosen, of the player's own the one
    // nearest to the middle. On equal terms the lower cell wins.
    const bool isRivalsHero = skill.target == rivalHeroes;
    int mover = -1;
    for (const int cell : heroCells(isRivalsHero ? half : 0)) {
        // A hero in row 0 or directly behind another hero can't move.
        if (cell < columns || at(cell - columns).hero) continue;
        const bool isBetter =
            mover < 0 || (isRivalsHero ? at(cell).hp > at(mover).hp : cell / columns > mover / columns);
        if (isBetter) mover = cell;
    }
    if (mover < 0) return;
    const int to = mover - columns;
    // The hero leaves its buffs behind. They must be cleared before the swap, after which `mover`
    // holds the displaced piece.
    at(mover).buffs = {};
    at(mover).tonicHp = 0;
    std::swap(at(mover), at(to));
    if (m_caster == mover) m_caster = to;
    addEvent([&] {
        return RoundEvent_ChangePosition{
            .bySkillId = m_skill, .changeList = {{.fromXY = cellCoordinates(mover), .toXY = cellCoordinates(to)}}};
    });
}

void Round::addHeroHp(const Skill& skill) {
    std::vector<HeroAddHp> gains;
    for (const int cell : targetCells(skill)) {
        // Each target gains the full strength; it isn't shared out.
        at(cell).hp += m_strength;
        gains.push_back({.xy = cellCoordinates(cell), .addHp = m_strength});
    }
    if (gains.empty()) return;
    addEvent([&] { return RoundEvent_AddHp{.bySkillId = m_skill, .heroXy = casterPosition(), .addHpList = gains}; });
}

void Round::killOrHit(const Skill& skill) {
    for (const int cell : targetCells(skill)) {
        // A skill without a percentage defeats any hero at once.
        HeroHit hit;
        if (skill.percent > 0)
            hit = hitHero(cell, m_strength, false);
        else
            hit = {.damage = at(cell).hp, .isFatal = subtractHp(cell, at(cell).hp)};
        addEvent([&] {
            return RoundEvent_SecKill{.bySkillId = m_skill,
                                      .heroXy = casterPosition(),
                                      .atkHeroXy = cellCoordinates(cell),
                                      .atkHeroHp = hit.damage,
                                      .atkHeroIsDie = hit.isFatal};
        });
        reportLostShield(hit, cell);
    }
}

// The rival's strongest hero hits the weakest of the others with its full hit points, not with
// `m_strength`. Among heroes with 90, 50 and 30 points, the first defeats the last, and the 60
// left over are lost. With fewer than two heroes nothing happens.
void Round::makeRivalHitOwnHero() {
    const int attacker = strongestHero(half);
    int target = -1;
    for (const int cell : heroCells(half))
        if (cell != attacker && (target < 0 || at(cell).hp < at(target).hp)) target = cell;
    if (target < 0) return;
    const HeroHit hit = hitHero(target, at(attacker).hp, false);
    addEvent([&] {
        return RoundEvent_Confusion{.bySkillId = m_skill,
                                    .heroXy = cellCoordinates(attacker),
                                    .atkHeroXy = cellCoordinates(target),
                                    .atkHeroHp = hit.damage,
                                    .atkHeroIsDie = hit.isFatal};
    });
    reportLostShield(hit, target);
}

void Round::attackBase() {
    const BaseHit hit = hitBase(m_strength);
    addEvent([&] {
        return RoundEvent_AtkBase{
            .bySkillId = m_skill, .heroXy = casterPosition(), .atkBaseHp = hit.damage, .atkBaseBuff = hit.isShielded};
    });
    // Has to follow the event, because it may end the fight, after which no more events are added.
    applyBaseHitEffects(hit);
}

void Round::repairBase(const Skill& skill) {
    // There is no upper limit, so the base can exceed its maximum.
    m_state.own().hp += m_strength;
    addEvent(
        [&] { return RoundEvent_AddBaseHp{.bySkillId = m_skill, .byBuffId = skill.buff, .addBaseHp = m_strength}; });
}

// Hits all targets before the caster suffers any returned damage, so that the caster's position is
// still known when the event is made. The cells in `hits` stay valid because nothing falls until
// the skill has ended.
void Round::hitAllTargets(const Skill& skill) {
    HeroHits hits;
    for (const int cell : targetCells(skill)) hits.emplace_back(cell, hitHero(cell, m_strength, true));
    if (hits.empty()) return;
    addEvent([&] {
        RoundEvent_AtkAll all{.bySkillId = m_skill, .heroXy = casterPosition()};
        for (const auto& [cell, hit] : hits) all.atkHeroList.push_back(attackEvent(m_caster, cell, hit));
        return all;
    });
    applyHitEffects(hits);
}

// Draws a new target for each hit, so one hero can be hit several times, and defeated ones drop
// out. Three hits of 20 on a lone hero with 50 hit points and no buffs do 20, 20 and 10. The hits
// end early when no hero is left.
void Round::hitRandomHeroes(const Skill& skill) {
    HeroHits hits;
    for (int i = 0; i < skill.count; ++i) {
        CellList alive = heroCells(half);
        if (alive.isEmpty()) break;
        keepRandomCells(alive, 1);
        hits.emplace_back(alive[0], hitHero(alive[0], m_strength, true));
    }
    if (hits.empty()) return;
    addEvent([&] {
        RoundEvent_AtkRandom all{.bySkillId = m_skill, .heroXy = casterPosition()};
        for (const auto& [cell, hit] : hits) all.atkList.push_back(attackEvent(m_caster, cell, hit));
        return all;
    });
    applyHitEffects(hits);
}

// Hits the base only if the rival has no hero. Unlike in attackWithHero, strength left over after
// defeating a hero doesn't pass on to the base.
void Round::hitStrongestOrBase() {
    const int target = strongestHero(half);
    const HeroHit hit = target >= 0 ? hitHero(target, m_strength, true) : HeroHit();
    const BaseHit base = target >= 0 ? BaseHit() : hitBase(m_strength);
    addEvent([&] {
        RoundEvent_NormalAtk attack = attackEvent(m_caster, target, hit);
        attack.atkBaseHp = base.damage;
        attack.atkBaseBuff = base.isShielded;
        return attack;
    });
    if (target >= 0) reportLostShield(hit, target);
    applyBaseHitEffects(base);
    reflectDamage(m_caster, hit.reflected);
}

// Takes the hit points directly instead of through hitHero, so shields and umbrellas don't weaken
// the shot, and no damage is returned. The base is hit only if there is no hero.
void Round::snipe() {
    const int target = strongestHero(half);
    const BaseHit base = target >= 0 ? BaseHit() : hitBase(m_strength);
    HeroHit hit;
    if (target >= 0) {
        hit.damage = std::min(m_strength, at(target).hp);
        hit.isFatal = subtractHp(target, hit.damage);
    }
    addEvent([&] {
        RoundEvent_Snipe shot{.bySkillId = m_skill, .heroXy = casterPosition()};
        if (target >= 0) shot.atkHeroXy = cellCoordinates(target);
        shot.atkHeroHp = hit.damage;
        shot.atkHeroIsDie = hit.isFatal;
        shot.atkBaseHp = base.damage;
        shot.atkBaseBuff = base.isShielded;
        return shot;
    });
    applyBaseHitEffects(base);
}

// The target takes the caster's full hit points, its neighbours take `m_strength`. The neighbours
// are found by position, so they are hit even if the target has already been defeated.
void Round::hitStrongestAndNeighbours() {
    const int target = strongestHero(half);
    if (target < 0) return;
    HeroHit hit = hitHero(target, at(m_caster).hp, true);
    RoundEvent_Cleavage event{.bySkillId = m_skill, .heroXy = casterPosition()};
    HeroHits splashes;
    for (const int cell : neighbours(target)) {
        if (!at(cell).hero) continue;
        const HeroHit splash = hitHero(cell, m_strength, true);
        event.cleavageList.push_back(attackEvent(m_caster, cell, splash));
        splashes.emplace_back(cell, splash);
        hit.reflected += splash.reflected;  // clients read all returned damage from the hit on the target
    }
    event.atkTarget = attackEvent(m_caster, target, hit);
    addEvent([&] { return event; });
    reportLostShield(hit, target);
    for (const auto& [cell, splash] : splashes) reportLostShield(splash, cell);
    reflectDamage(m_caster, hit.reflected);
}

void Round::destroySkillPiece() {
    CellList pieces = rivalSkillPieces();
    if (pieces.isEmpty()) return;
    keepRandomCells(pieces, 1);
    clearCell(pieces[0]);
    addEvent([&] {
        return RoundEvent_DestroySkill{
            .bySkillId = m_skill, .heroXy = casterPosition(), .xy = cellCoordinates(pieces[0])};
    });
}

// A hero next to two skill pieces is damaged twice, unless the first explosion defeats it; this is
// why the cell is checked again for every piece. The damage is grouped by piece in the event.
void Round::explodeSkillPieces() {
    std::vector<DestructionSkill> pieces;
    for (const int piece : rivalSkillPieces()) {
        DestructionSkill& bang = pieces.emplace_back();
        bang.skillXy = cellCoordinates(piece);
        for (const int cell : neighbours(piece)) {
            if (!at(cell).hero) continue;
            const HeroDelHp loss = damageHero(cell, m_strength);
            bang.atkList.push_back({loss.xy, loss.delHp, loss.delIsDie});
        }
        clearCell(piece);
    }
    if (pieces.empty()) return;
    addEvent([&] {
        return RoundEvent_Destruction{.bySkillId = m_skill, .heroXy = casterPosition(), .destructionSkillList = pieces};
    });
}

void Round::sacrificeForBase() {
    m_state.own().hp += m_strength;
    addEvent([&] {
        return RoundEvent_SacrificeForBase{
            .bySkillId = m_skill, .heroXy = casterPosition(), .xy = casterPosition(), .addBaseHp = m_strength};
    });
    // clearCell instead of defeatHero: a sacrificed hero doesn't count as defeated and isn't
    // remembered for reviveHero. The event comes first, as it needs the caster's position. Without
    // a caster, castSkills stops.
    clearCell(m_caster);
    m_caster = -1;
}

void Round::sacrificeForAttack() {
    const BaseHit hit = hitBase(m_strength);
    addEvent([&] {
        return RoundEvent_SacrificeForAtk{
            .bySkillId = m_skill, .xy = casterPosition(), .atkBaseHp = hit.damage, .atkBaseBuff = hit.isShielded};
    });
    clearCell(m_caster);
    m_caster = -1;
    // Comes after the cell is cleared, so that if the base falls, the refill in endFight also
    // fills the caster's place.
    applyBaseHitEffects(hit);
}

// Empties the caster's column in the rival's half, starting with the row next to the middle; a
// `count` of 2 takes two rows. `count` must not exceed the rows of that half. Heroes fall whatever
// their hit points or shields, and count as defeated.
void Round::clearColumn(const Skill& skill) {
    CellList cells;
    for (int i = 0; i < skill.count; ++i) cells.add(half + i * columns + m_caster % columns);
    addEvent([&] {
        return RoundEvent_ShockWave{
            .bySkillId = m_skill, .heroXy = casterPosition(), .removeList = joinCellCoordinates(cells)};
    });
    for (const int cell : cells) {
        if (at(cell).hero)
            defeatHero(cell);
        else
            clearCell(cell);
    }
}

void Round::drainStrongest() {
    const int target = strongestHero(half);
    if (target < 0) return;
    const HeroDelHp loss = damageHero(target, m_strength);
    // The caster gains what damageHero reports as lost, which need not be the whole strength.
    at(m_caster).hp += loss.delHp;
    addEvent([&] { return RoundEvent_DelHp{.bySkillId = m_skill, .heroXy = casterPosition(), .delHpList = {loss}}; });
    addEvent(
        [&] { return RoundEvent_AddHeroHp{.bySkillId = m_skill, .heroXy = casterPosition(), .addHp = loss.delHp}; });
}

void Round::damageTargets(const Skill& skill) {
    std::vector<HeroDelHp> losses;
    for (const int cell : targetCells(skill)) losses.push_back(damageHero(cell, m_strength));
    if (losses.empty()) return;
    addEvent([&] { return RoundEvent_DelHp{.bySkillId = m_skill, .heroXy = casterPosition(), .delHpList = losses}; });
}

// Looks at the row and column of the rival's strongest hero and removes the heroes there with
// fewer hit points than the strength. With strength 60, one with 59 goes and one with 60 stays.
// The strongest itself can be among them. The event is sent even if nobody is removed, since it
// also names the target.
void Round::removeWeakInCross() {
    const int target = strongestHero(half);
    if (target < 0) return;
    CellList gone;
    for (const int cell : heroCells(half)) {
        const bool isInTheWay = cell % columns == target % columns || cell / columns == target / columns;
        if (isInTheWay && at(cell).hp < m_strength) gone.add(cell);
    }
    addEvent([&] {
        return RoundEvent_CrossRoad{.bySkillId = m_skill,
                                    .heroXy = casterPosition(),
                                    .atkHeroXy = cellCoordinates(target),
                                    .killList = joinCellCoordinates(gone)};
    });
    for (const int cell : gone) defeatHero(cell);
}

// Uses the same strict limit as removeWeakInCross, but on the skill's own targets, and sends no
// event if nobody is removed.
void Round::removeWeakTargets(const Skill& skill) {
    CellList gone;
    for (const int cell : targetCells(skill))
        if (at(cell).hp < m_strength) gone.add(cell);
    if (gone.isEmpty()) return;
    addEvent([&] {
        return RoundEvent_HeroDisappear{
            .bySkillId = m_skill, .heroXy = casterPosition(), .heroList = joinCellCoordinates(gone)};
    });
    for (const int cell : gone) defeatHero(cell);
}

// Brings back the last hero that the mover lost, with hit points from the caster's strength and
// without its old buffs. The record of the loss isn't erased, so the same hero can be revived
// again.
void Round::reviveHero() {
    const Side& side = m_state.own();
    // The other fields stay 0, so the piece comes from the player's whole half. The draw happens
    // even if there is no hero to revive, which uses up a roll.
    const CellList pieces = randomOwnPieces({.count = 1});
    if (!side.lastLostHero || pieces.isEmpty()) return;
    const int cell = pieces[0];
    at(cell) = {.colour = side.lastLostColour, .hero = side.lastLostHero, .hp = m_strength};
    addEvent([&] { return RoundEvent_DestroySprite{.xy = cellCoordinates(cell)}; });
    addEvent([&] { return RoundEvent_Revive{.bySkillId = m_skill, .slot = toFightSlot(cell, at(cell))}; });
}

void Round::turnPiecesWild(const Skill& skill) {
    CellList coloured;
    // Pieces that are already wild are left out, so that they don't use up part of `count`.
    for (int cell = 0; cell < half; ++cell)
        if (at(cell).isPlain() && at(cell).colour != wild) coloured.add(cell);
    keepRandomCells(coloured, skill.count);
    std::vector<FightSlot> slots;
    for (const int cell : coloured) slots.push_back(makeWild(cell));
    if (slots.empty()) return;
    addEvent([&] {
        return RoundEvent_ChangeToCommonSprite{.bySkillId = m_skill, .heroXy = casterPosition(), .slotList = slots};
    });
}

}  // namespace fight
