/*
 * Plays one turn: a line of pieces becomes a hero, the skills in it are cast, the mover's heroes
 * attack, and the turn passes on. The board is seen from the mover's side, so cells below `half`
 * are the mover's, and endTurn reverses them for the next player. Emptied cells stay gaps until
 * refillBoard lets the pieces fall and adds new ones; `m_caster` follows the new hero through
 * this. Blows on heroes and bases are carried out first, then reported as an event, and their
 * consequences come last, because the end of the fight also ends the events.
 */
#include "server/fight/round.h"

#include <algorithm>

#include "common/tables/skill_names.h"

// The steps of a turn, and the helpers that skills and buffs share.
namespace fight {

std::string cellCoordinates(int cell) {
    return {static_cast<char>('0' + cell % columns), '_', static_cast<char>('0' + cell / columns)};
}

std::string joinCellCoordinates(const CellList& cells) {
    std::string all;
    for (const int cell : cells) all += (all.empty() ? "" : ",") + cellCoordinates(cell);
    return all;
}

// With `wildPercent` 2, the rolls 0 and 1 give a wild piece; otherwise a second roll picks one of
// the colours 1 to 4.
static int randomPieceColour(const FightConstants& constants, Dice& dice) {
    return dice.roll(100) < constants.wildPercent ? wild : 1 + dice.roll(4);
}

FightSlot toFightSlot(int cell, const Cell& piece) {
    FightSlot slot;
    slot.xy = cellCoordinates(cell);
    slot.colour = piece.colour;
    // Heroes and skill pieces have a colour too, so they must be ruled out before the colour
    // decides.
    slot.spriteType = piece.hero             ? ESpriteType::Hero
                      : piece.skill          ? ESpriteType::Skill
                      : piece.colour == wild ? ESpriteType::CommonPiece
                                             : ESpriteType::ColourPiece;
    slot.skillId = piece.skill;
    slot.heroId = piece.hero;
    slot.hp = piece.hp;
    if (piece.hero) slot.hpSource = "0";
    return slot;
}

void Round::createBoard() {
    m_hasGaps = true;
    refillBoard();
    // The player who moves second gets one more wild piece as compensation, in the second row from the middle.
    at(half + columns + m_state.dice.roll(columns)).colour = wild;
    // Make sure that both players can draw a line at the beginning.
    for (int turned = 0; turned < 2; ++turned) {
        // This checks the far half, so the board is turned for the other player. The second turn
        // restores the original direction.
        ensureRivalHasLine();
        std::reverse(m_state.cells.begin(), m_state.cells.end());
    }
}

void Round::play(const CellList& line) {
    // Note the skills now, since summonHero clears the line. The list holds offsets from
    // firstSkill, so 30004 is stored as 3, and castSkills adds the base again.
    CellList skills;
    for (const int cell : line)
        if (at(cell).skill) skills.add(at(cell).skill - firstSkill);
    summonHero(line);
    castSkills(skills);
    m_caster = -1;
    if (m_state.round > 1) attackWithHeroes();
    endTurn();
}

void Round::skipTurn() {
    endTurn();
}

void Round::summonHero(const CellList& line) {
    const int length = static_cast<int>(line.size()), colour = lineColour(m_state, line);
    int absorbed = 0;
    for (const int cell : line) {
        absorbed += at(cell).hp;
        clearCell(cell);
    }
    // The hero appears where the line ends. Its colour keeps the cell from counting as a gap, so
    // refillBoard lets it fall with its column and updates `m_caster`.
    m_caster = line[line.size() - 1];
    at(m_caster).colour = colour;
    addEvent([&] { return RoundEvent_MoveList{.moveList = joinCellCoordinates(line)}; });
    refillBoard();

    const Team::Hero& hero = team().heroes[static_cast<size_t>(colour)];
    // Lists the parts of the hit points. Power 40, six pieces and 25 absorbed points give
    // "1_6,2_40,3_25", and 240 + 25 = 265 hit points before talents.
    std::string source = "1_" + std::to_string(length) + ",2_" + std::to_string(hero.power);
    if (absorbed > 0) source += ",3_" + std::to_string(absorbed);
    int hp = hero.power * length;
    // Talents work on power times length, copied as `plain`, so they don't raise each other, and
    // absorbed points earn no bonus.
    const auto add = [&, plain = hp](Talent talent) {
        const int amount = team().talentBonus(talent, plain);
        if (amount == 0) return;
        hp += amount;
        const int id = team().talentId[static_cast<size_t>(talent)];
        source += ",5_" + std::to_string(amount) + "_" + std::to_string(id);
    };
    if (!m_state.own().hadHero) add(Talent::FirstHero);
    if (length >= 6) add(Talent::LongLine);
    if (length >= 9) add(Talent::VeryLongLine);
    m_state.own().hadHero = true;
    m_state.own().stats.summoned[static_cast<size_t>(colour)] += 1;
    at(m_caster) = {.colour = colour, .hero = hero.id, .hp = hp + absorbed};

    const bool bringsSkill =
        length >= m_constants.skillLine && m_constants.skill(hero.skill).event != ERoundEventType{};
    // The skill piece replaces a plain neighbour of the hero. Without one, the hero still appears
    // but the skill is dropped.
    const int skillCell = bringsSkill ? findCellForSkill() : -1;
    if (skillCell >= 0) at(skillCell) = {.colour = m_constants.skill(hero.skill).colour, .skill = hero.skill};
    addEvent([&] {
        RoundEvent_HeroAppear appear{.slot = toFightSlot(m_caster, at(m_caster))};
        appear.slot.hpSource = source;
        if (skillCell >= 0) appear.skillSlot = toFightSlot(skillCell, at(skillCell));
        return appear;
    });
}

int Round::findCellForSkill() const {
    for (const int cell : neighbours(m_caster))
        if (at(cell).isPlain()) return cell;
    return -1;
}

// Goes through the skills three times and casts those that belong to the pass, in the order of the
// line. If the caster falls through returned damage or sacrifices itself, the remaining skills are
// lost.
void Round::castSkills(const CellList& skills) {
    // Cast skills that strengthen the hero first, and skills that remove the hero last.
    const auto castIn = [&](int turn) {
        for (const int number : skills) {
            const int id = firstSkill + number;
            const FightConstants::Skill& skill = m_constants.skill(id);
            const bool isLast =
                skill.event == ERoundEventType::SacrificeForBase || skill.event == ERoundEventType::SacrificeForAtk;
            if ((isLast ? 2 : skill.isCastLate ? 1 : 0) != turn) continue;
            if (m_caster < 0 || isOver()) return;
            castSkill(id);
            if (!isOver()) refillBoard();
        }
    };
    for (const int turn : {0, 1, 2}) castIn(turn);
}

// Gaps stay open until the last hero has attacked. If pieces fell in between, a hero could drop to
// a cell that the loop has already passed, and miss its attack.
void Round::attackWithHeroes() {
    for (int cell = 0; cell < half && !isOver(); ++cell)
        if (at(cell).hero) attackWithHero(cell);
    if (!isOver()) refillBoard();
}

// The first two buffs are added up: with 50 and 25 percent, 200 hit points give 200 * 175 / 100 =
// 350. The talent for a losing side counts from the bare hit points, once the base has less than
// half of its maximum.
int Round::attackStrength(const Cell& hero) const {
    int percent = 100;
    for (const int buff : {BuffId::noonBell, BuffId::hotIron})
        if (hero.buffs[buff]) percent += m_constants.buff(buff).percent;
    int strength = percentOf(hero.hp, percent);
    const Side& side = m_state.own();
    if (side.hp * 2 < side.maxHp) strength += team().talentBonus(Talent::DamageWhenLosing, hero.hp);
    // These two double or halve the whole attack, including the bonuses above.
    if (hero.buffs[BuffId::luckyStrike])
        strength = percentOf(strength, 100 + m_constants.buff(BuffId::luckyStrike).percent);
    if (hero.buffs[BuffId::numb]) strength = percentOf(strength, 100 - m_constants.buff(BuffId::numb).percent);
    return std::max(1, percentOf(strength, team().strikePercent));
}

void Round::attackWithHero(int cell) {
    const Cell& hero = at(cell);
    if (std::find(m_constants.passiveHeroes.begin(), m_constants.passiveHeroes.end(), hero.hero) !=
        m_constants.passiveHeroes.end())
        return;
    if (hero.buffs[BuffId::frozen] || hero.buffs[BuffId::stickyWeb]) {
        for (const int buff : {BuffId::frozen, BuffId::stickyWeb})
            if (hero.buffs[buff]) removeBuff(cell, buff);
        return;
    }
    const int strength = attackStrength(hero), target = strongestHero(half);
    HeroHit hit{.leftover = strength};
    if (target >= 0) {
        hit = hitHero(target, strength + team().talentBonus(Talent::HeroDamage, strength), true);
        // Takes the HeroDamage talent out of what is left for the base. With 20 percent, strength
        // 100 hits as 120; a hero with 60 hit points leaves 60, which becomes 60 * 100 / 120 = 50.
        hit.leftover = hit.leftover * 100 / (100 + team().talentPercentOf(Talent::HeroDamage));
    }
    BaseHit base;
    if (hit.leftover > 0) base = hitBase(hit.leftover + team().talentBonus(Talent::BaseDamage, hit.leftover));
    addEvent([&] {
        RoundEvent_NormalAtk attack = attackEvent(cell, target, hit);
        attack.atkBaseHp = base.damage;
        attack.atkBaseBuff = base.isShielded;
        return attack;
    });
    // These follow the attack's event, as the base may fall here and endFight stops further
    // events. Returned damage is dropped once the fight is over.
    reportLostShield(hit, target);
    applyBaseHitEffects(base);
    reflectDamage(cell, hit.reflected);
}

// The order matters: buffs are counted down before the mover changes, then gaps are filled, and
// only on the full board is it checked that the rival, who moves next, can draw a line.
void Round::endTurn() {
    if (isOver()) return;
    countDownBuffs();
    refillBoard();
    ensureRivalHasLine();
    const bool isLastRound = m_state.round >= m_constants.extraTimeAfter + m_constants.extraRounds;
    if (isLastRound) return endFightByBaseHp();
    // Announces extra time with the number of rounds that remain: 20 + 20 - 20 = 20 with the
    // default rules. If `extraTimeAfter` is 0, this happens in round 1, with 19 left.
    if (m_state.round == std::max(m_constants.extraTimeAfter, 1))
        addEvent([&] {
            return RoundEvent_ExtraTime{.roundId =
                                            m_constants.extraTimeAfter + m_constants.extraRounds - m_state.round};
        });
    m_state.mover = 1 - m_state.mover;
    m_state.round += 1;
    // Turns the board by 180 degrees, so that the next mover's pieces get the cells below `half`.
    std::reverse(m_state.cells.begin(), m_state.cells.end());
    addEvent([&] {
        return RoundEvent_RoundChange{
            .lastRoundId = m_state.round - 1, .roundId = m_state.round, .roundUserId = team().userId};
    });
}

// Turns random pieces of the rival's half wild, one per pass, until a line is possible. A hero
// replaced here doesn't count as defeated, because defeatHero isn't called.
void Round::ensureRivalHasLine() {
    if (hasPossibleLine(m_constants, m_state, half)) return;
    std::vector<FightSlot> slots;
    while (!hasPossibleLine(m_constants, m_state, half)) {
        CellList pieces;
        for (int cell = half; cell < columns * rows; ++cell)
            if (at(cell).isPlain() && at(cell).colour != wild) pieces.add(cell);
        // If the half contains only heroes and skills, replace one of them.
        for (int cell = half; pieces.isEmpty() && cell < columns * rows; ++cell)
            if (at(cell).colour != wild) pieces.add(cell);
        slots.push_back(makeWild(pieces[static_cast<size_t>(m_state.dice.roll(static_cast<int>(pieces.size())))]));
    }
    addEvent([&] { return RoundEvent_ChangeToCommonSprite{.bySkillId = harvestGift, .slotList = slots}; });
}

FightSlot Round::makeWild(int cell) {
    at(cell) = {.colour = wild};
    FightSlot slot = toFightSlot(cell, at(cell));
    slot.skillId = 1;  // otherwise clients keep showing the old piece
    return slot;
}

// Callers must add the events of the last blow before this, as later ones are dropped. Setting
// `m_winner` makes isOver true, which stops the remaining steps of the turn.
void Round::endFight(int winner) {
    m_winner = winner;
    addEvent([&] { return RoundEvent_GameOver{.winnerUserId = m_constants.teams[winner].userId}; });
    // Refill the board without events: clients don't play them back, but may still load the board.
    m_events = nullptr;
    refillBoard();
}

// Compares the shares of hit points left, without division: 300 of 1000 against 250 of 500 becomes
// 300 * 500 = 150000 against 250 * 1000 = 250000. The products may need 64 bits. A tie goes to the
// player who moves second, in the even rounds.
void Round::endFightByBaseHp() {
    const auto scaledHp = [&](int player) {
        const Side &side = m_state.sides[player], &other = m_state.sides[1 - player];
        return static_cast<int64_t>(side.hp) * other.maxHp;
    };
    const int second = m_state.round % 2 == 0 ? m_state.mover : 1 - m_state.mover;
    endFight(scaledHp(1 - second) > scaledHp(second) ? 1 - second : second);
}

CellList Round::heroCells(int firstCell) const {
    CellList all;
    for (int cell = firstCell; cell < firstCell + half; ++cell)
        if (at(cell).hero) all.add(cell);
    return all;
}

CellList Round::plainPieces(const CellList& among) const {
    CellList all;
    for (const int cell : among)
        if (at(cell).isPlain()) all.add(cell);
    return all;
}

// Draws without putting back, so a cell isn't drawn twice. If there are no more than `count`, they
// all stay, in random order.
void Round::keepRandomCells(CellList& cells, int count) {
    CellList kept;
    while (static_cast<int>(kept.size()) < count && !cells.isEmpty()) {
        const size_t index = static_cast<size_t>(m_state.dice.roll(static_cast<int>(cells.size())));
        kept.add(cells[index]);
        cells.removeAt(index);
    }
    cells = kept;
}

int Round::strongestHero(int firstCell) const {
    int best = -1;
    for (int cell = firstCell; cell < firstCell + half; ++cell)
        if (at(cell).hero && (best < 0 || at(cell).hp > at(best).hp)) best = cell;
    return best;
}

// A shield absorbs the whole hit and leaves nothing over for the base. Otherwise strength 50 under
// an umbrella of 40 percent becomes 30: a hero with 20 hit points takes 20, 10 are left over, and
// the prickly coat returns its percentage of 30, not of 20. Callers report the lost shield, so
// that the event of the hit can come first.
Round::HeroHit Round::hitHero(int cell, int strength, bool canReflect) {
    Cell& hero = at(cell);
    HeroHit hit;
    for (const int lostShield : {BuffId::leafShield, BuffId::bubble})
        if (hero.buffs[lostShield]) {
            hero.buffs[lostShield] = 0;
            hit.lostShield = lostShield;
            return hit;
        }
    if (hero.buffs[BuffId::brassUmbrella])
        strength = std::max(1, percentOf(strength, 100 - m_constants.buff(BuffId::brassUmbrella).percent));
    // Must be worked out before subtractHp, which clears the buffs of a defeated hero.
    if (canReflect && hero.buffs[BuffId::pricklyCoat])
        hit.reflected = percentOf(strength, m_constants.buff(BuffId::pricklyCoat).percent);
    hit.damage = std::min(strength, hero.hp);
    hit.leftover = strength - hit.damage;
    hit.isFatal = subtractHp(cell, hit.damage);
    return hit;
}

// The hero may be gone by now, if a later hit of the same skill defeated it.
void Round::reportLostShield(const HeroHit& hit, int cell) {
    if (hit.lostShield && at(cell).hero) reportBuffEnd(cell, hit.lostShield);
}

void Round::applyHitEffects(const HeroHits& hits) {
    int reflected = 0;
    for (const auto& [cell, hit] : hits) {
        reportLostShield(hit, cell);
        reflected += hit.reflected;
    }
    reflectDamage(m_caster, reflected);
}

bool Round::subtractHp(int cell, int amount) {
    at(cell).hp -= amount;
    if (at(cell).hp > 0) return false;
    defeatHero(cell);
    return true;
}

// The cell tells whose hero it is. Its id and colour are kept for reviveHero, and must be read
// before clearCell. A hero that falls through returned damage counts as defeated by the other
// side.
void Round::defeatHero(int cell) {
    Side& side = cell < half ? m_state.own() : m_state.rival();
    side.lastLostHero = at(cell).hero;
    side.lastLostColour = at(cell).colour;
    Side& other = cell < half ? m_state.rival() : m_state.own();
    other.stats.defeated[static_cast<size_t>(at(cell).colour)] += 1;
    if (cell == m_caster) m_caster = -1;
    clearCell(cell);
}

// hillHeart takes one hit completely and is used up. In extra time damage grows: with 25 percent
// from round 20 on, a hit of 100 in round 23 becomes 100 * (100 + 3 * 25) / 100 = 175, before the
// rival's armour. Hit points may drop below zero here; applyBaseHitEffects then ends the fight,
// after the caller has added its event.
Round::BaseHit Round::hitBase(int amount) {
    Side& base = m_state.rival();
    if (base.buffs[BuffId::hillHeart]) {
        base.buffs[BuffId::hillHeart] = 0;
        return {.isShielded = true};
    }
    const int extra = std::max(0, m_state.round - m_constants.extraTimeAfter);
    amount = percentOf(amount, 100 + extra * m_constants.extraPercent);
    amount =
        std::max(1, percentOf(amount, 100 - m_constants.teams[1 - m_state.mover].talentPercentOf(Talent::BaseArmour)));
    base.hp -= amount;
    m_state.own().stats.baseDamage += amount;
    return {.damage = amount};
}

void Round::applyBaseHitEffects(const BaseHit& hit) {
    if (hit.isShielded) reportBaseBuffEnd(false, BuffId::hillHeart);
    if (m_state.rival().hp < 1) endFight(m_state.mover);
}

// A hero that survives needs no event of its own, since the attack's event already has
// `reverseDamage`. Damage equal to its hit points defeats it.
void Round::reflectDamage(int cell, int amount) {
    if (amount == 0 || isOver()) return;
    if (at(cell).hp > amount) {
        at(cell).hp -= amount;
        return;
    }
    defeatHero(cell);
    addEvent(
        [&] { return RoundEvent_HeroDisappear{.byBuffId = BuffId::pricklyCoat, .heroList = cellCoordinates(cell)}; });
}

RoundEvent_NormalAtk Round::attackEvent(int attacker, int target, const HeroHit& hit) const {
    RoundEvent_NormalAtk record{.heroXy = cellCoordinates(attacker)};
    if (target >= 0) record.atkHeroXy = cellCoordinates(target);
    record.atkHeroHp = hit.damage;
    record.atkHeroIsDie = hit.isFatal;
    record.reverseDamage = hit.reflected;
    return record;
}

void Round::clearCell(int cell) {
    at(cell) = {};
    m_hasGaps = true;
}

// Closes gaps column by column towards row 0, then fills the cells that remain. The middle is no
// border, so a piece can fall from the rival's half into the mover's.
void Round::refillBoard() {
    if (!m_hasGaps) return;
    m_hasGaps = false;
    for (int x = 0; x < columns; ++x) {
        // `floor` is the lowest free cell of the column. If row 1 is empty, the pieces in rows 2
        // and 3 move to 1 and 2.
        int floor = x;
        for (int cell = x; cell < columns * rows; cell += columns) {
            if (at(cell).colour == empty) continue;
            if (cell != floor) {
                at(floor) = at(cell);
                at(cell) = {};
                if (cell == m_caster) m_caster = floor;
            }
            floor += columns;
        }
    }
    std::vector<FightSlot> slots;
    for (int cell = 0; cell < columns * rows; ++cell) {
        if (at(cell).colour != empty) continue;
        // A simulated fight doesn't guess the new pieces, and rolls no dice for them.
        at(cell).colour = m_state.isSimulated ? unknown : randomPieceColour(m_constants, m_state.dice);
        if (!m_events) continue;
        FightSlot& slot = slots.emplace_back();
        slot.colour = at(cell).colour;
        slot.spriteType = slot.colour == wild ? ESpriteType::CommonPiece : ESpriteType::ColourPiece;
    }
    if (!slots.empty()) addEvent([&] { return RoundEvent_SpriteFill{.slotList = slots}; });
}

}  // namespace fight
