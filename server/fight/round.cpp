#include "server/fight/round.h"

#include <algorithm>

#include "common/tables/skill_names.h"

// A turn step by step, and what all of its steps are made of.
namespace fight {

std::string cellText(int cell) {
    return {static_cast<char>('0' + cell % columns), '_', static_cast<char>('0' + cell / columns)};
}

std::string cellTexts(const Cells& cells) {
    std::string all;
    for (const int cell : cells) all += (all.empty() ? "" : ",") + cellText(cell);
    return all;
}

static int newColour(const Match& match, Dice& dice) {
    return dice.roll(100) < match.wildPercent ? wild : 1 + dice.roll(4);
}

FightSlot pieceSlot(int cell, const Cell& piece) {
    FightSlot slot;
    slot.xy = cellText(cell);
    slot.colour = piece.colour;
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

void Round::start() {
    m_hasGaps = true;
    fill();
    // Who moves second has a wild piece more in his second row from the middle, which makes up for it.
    at(half + columns + m_state.dice.roll(columns)).colour = wild;
    // Nobody has moved yet, so both halves need a line.
    for (int turned = 0; turned < 2; ++turned) {
        helpToLine();
        std::reverse(m_state.cells.begin(), m_state.cells.end());
    }
}

void Round::play(const Cells& line) {
    Cells skills;
    for (const int cell : line)
        if (at(cell).skill) skills.add(at(cell).skill - firstSkill);
    draw(line);
    castAll(skills);
    m_caster = -1;
    if (m_state.round > 1) attackAll();
    endTurn();
}

void Round::miss() {
    endTurn();
}

void Round::draw(const Cells& line) {
    const int length = static_cast<int>(line.size()), colour = lineColour(m_state, line);
    int absorbed = 0;
    for (const int cell : line) {
        absorbed += at(cell).hp;
        clear(cell);
    }
    m_caster = line[line.size() - 1];
    at(m_caster).colour = colour;
    tell([&] { return RoundEvent_MoveList{.moveList = cellTexts(line)}; });
    fill();

    const Team::Hero& hero = team().heroes[static_cast<size_t>(colour)];
    std::string source = "1_" + std::to_string(length) + ",2_" + std::to_string(hero.power);
    if (absorbed > 0) source += ",3_" + std::to_string(absorbed);
    int hp = hero.power * length;
    const auto add = [&, plain = hp](Talent talent) {
        const int amount = team().gain(talent, plain);
        if (amount == 0) return;
        hp += amount;
        const int id = team().talentId[static_cast<size_t>(talent)];
        source += ",5_" + std::to_string(amount) + "_" + std::to_string(id);
    };
    if (!m_state.own().hadHero) add(Talent::FirstHero);
    if (length >= 6) add(Talent::LongLine);
    if (length >= 9) add(Talent::VeryLongLine);
    m_state.own().hadHero = true;
    m_state.own().deeds.called[static_cast<size_t>(colour)] += 1;
    at(m_caster) = {.colour = colour, .hero = hero.id, .hp = hp + absorbed};

    const bool bringsSkill = length >= m_match.skillLine && m_match.skill(hero.skill).event != ERoundEventType{};
    const int skillCell = bringsSkill ? placeForSkill() : -1;
    if (skillCell >= 0) at(skillCell) = {.colour = m_match.skill(hero.skill).colour, .skill = hero.skill};
    tell([&] {
        RoundEvent_HeroAppear appear{.slot = pieceSlot(m_caster, at(m_caster))};
        appear.slot.hpSource = source;
        if (skillCell >= 0) appear.skillSlot = pieceSlot(skillCell, at(skillCell));
        return appear;
    });
}

int Round::placeForSkill() const {
    for (const int cell : beside(m_caster))
        if (at(cell).isPlain()) return cell;
    return -1;
}

void Round::castAll(const Cells& skills) {
    // First what prepares the hero, last what he doesn't survive.
    const auto castIn = [&](int turn) {
        for (const int number : skills) {
            const int id = firstSkill + number;
            const Match::Skill& skill = m_match.skill(id);
            const bool isLast =
                skill.event == ERoundEventType::SacrificeForBase || skill.event == ERoundEventType::SacrificeForAtk;
            if ((isLast ? 2 : skill.isLate ? 1 : 0) != turn) continue;
            if (m_caster < 0 || isOver()) return;
            cast(id);
            if (!isOver()) fill();
        }
    };
    for (const int turn : {0, 1, 2}) castIn(turn);
}

void Round::attackAll() {
    for (int cell = 0; cell < half && !isOver(); ++cell)
        if (at(cell).hero) attack(cell);
    if (!isOver()) fill();
}

int Round::attackStrength(const Cell& hero) const {
    int percent = 100;
    for (const int buff : {BuffId::noonBell, BuffId::hotIron, BuffId::luckyStrike})
        if (hero.buffs[buff]) percent += m_match.buff(buff).percent;
    if (hero.buffs[BuffId::numb]) percent -= m_match.buff(BuffId::numb).percent;
    int strength = share(hero.hp, percent);
    const Side& side = m_state.own();
    if (side.hp * 2 < side.maxHp) strength += team().gain(Talent::StrikeWhenLosing, hero.hp);
    return std::max(1, share(strength, team().strikePercent));
}

void Round::attack(int cell) {
    const Cell& hero = at(cell);
    if (std::find(m_match.idlers.begin(), m_match.idlers.end(), hero.hero) != m_match.idlers.end()) return;
    if (hero.buffs[BuffId::frozen] || hero.buffs[BuffId::stickyWeb]) {
        for (const int buff : {BuffId::frozen, BuffId::stickyWeb})
            if (hero.buffs[buff]) takeOff(cell, buff);
        return;
    }
    const int strength = attackStrength(hero), target = strongest(half);
    Blow blow{.rest = strength};
    if (target >= 0) {
        blow = strike(target, strength + team().gain(Talent::StrikeHeroes, strength), true);
        blow.rest = blow.rest * 100 / (100 + team().talent(Talent::StrikeHeroes));
    }
    BaseBlow base;
    if (blow.rest > 0) base = strikeBase(blow.rest + team().gain(Talent::StrikeBase, blow.rest));
    tell([&] {
        RoundEvent_NormalAtk attack = blowRecord(cell, target, blow);
        attack.atkBaseHp = base.taken;
        attack.atkBaseBuff = base.isShielded;
        return attack;
    });
    afterBlow(blow, target);
    afterBaseBlow(base);
    payBack(cell, blow.back);
}

void Round::endTurn() {
    if (isOver()) return;
    countBuffs();
    fill();
    helpToLine();
    const bool isLastRound = m_state.round >= m_match.extraTimeAfter + m_match.extraRounds;
    if (isLastRound) return finishByShare();
    if (m_state.round == std::max(m_match.extraTimeAfter, 1))
        tell([&] {
            return RoundEvent_ExtraTime{.roundId = m_match.extraTimeAfter + m_match.extraRounds - m_state.round};
        });
    m_state.mover = 1 - m_state.mover;
    m_state.round += 1;
    std::reverse(m_state.cells.begin(), m_state.cells.end());
    tell([&] {
        return RoundEvent_RoundChange{
            .lastRoundId = m_state.round - 1, .roundId = m_state.round, .roundUserId = team().userId};
    });
}

void Round::helpToLine() {
    if (hasLine(m_match, m_state, half)) return;
    std::vector<FightSlot> slots;
    while (!hasLine(m_match, m_state, half)) {
        Cells pieces;
        for (int cell = half; cell < columns * rows; ++cell)
            if (at(cell).isPlain() && at(cell).colour != wild) pieces.add(cell);
        // A half full of heroes and skills: one of those has to go.
        for (int cell = half; pieces.isEmpty() && cell < columns * rows; ++cell)
            if (at(cell).colour != wild) pieces.add(cell);
        slots.push_back(turnWild(pieces[static_cast<size_t>(m_state.dice.roll(static_cast<int>(pieces.size())))]));
    }
    tell([&] { return RoundEvent_ChangeToCommonSprite{.bySkillId = harvestGift, .slotList = slots}; });
}

FightSlot Round::turnWild(int cell) {
    at(cell) = {.colour = wild};
    FightSlot slot = pieceSlot(cell, at(cell));
    slot.skillId = 1;  // without it the old picture stays
    return slot;
}

void Round::finish(int winner) {
    m_winner = winner;
    tell([&] { return RoundEvent_GameOver{.winnerUserId = m_match.teams[winner].userId}; });
    // Nobody plays the refill any more, but the board may still be asked for.
    m_events = nullptr;
    fill();
}

void Round::finishByShare() {
    const auto share = [&](int player) {
        const Side &side = m_state.sides[player], &other = m_state.sides[1 - player];
        return static_cast<int64_t>(side.hp) * other.maxHp;
    };
    const int second = m_state.round % 2 == 0 ? m_state.mover : 1 - m_state.mover;
    finish(share(1 - second) > share(second) ? 1 - second : second);
}

Cells Round::heroes(int from) const {
    Cells all;
    for (int cell = from; cell < from + half; ++cell)
        if (at(cell).hero) all.add(cell);
    return all;
}

Cells Round::plainPieces(const Cells& among) const {
    Cells all;
    for (const int cell : among)
        if (at(cell).isPlain()) all.add(cell);
    return all;
}

void Round::keepByChance(Cells& cells, int count) {
    Cells kept;
    while (static_cast<int>(kept.size()) < count && !cells.isEmpty()) {
        const size_t index = static_cast<size_t>(m_state.dice.roll(static_cast<int>(cells.size())));
        kept.add(cells[index]);
        cells.remove(index);
    }
    cells = kept;
}

int Round::strongest(int from) const {
    int best = -1;
    for (int cell = from; cell < from + half; ++cell)
        if (at(cell).hero && (best < 0 || at(cell).hp > at(best).hp)) best = cell;
    return best;
}

Round::Blow Round::strike(int cell, int strength, bool pricks) {
    Cell& hero = at(cell);
    Blow blow;
    for (const int shield : {BuffId::bubble, BuffId::leafShield})
        if (hero.buffs[shield]) {
            forget(hero, shield);
            blow.shield = shield;
            return blow;
        }
    if (hero.buffs[BuffId::brassUmbrella])
        strength = std::max(1, share(strength, 100 - m_match.buff(BuffId::brassUmbrella).percent));
    if (pricks && hero.buffs[BuffId::pricklyCoat])
        blow.back = share(strength, m_match.buff(BuffId::pricklyCoat).percent);
    blow.taken = std::min(strength, hero.hp);
    blow.rest = strength - blow.taken;
    blow.kills = takeHp(cell, blow.taken);
    return blow;
}

void Round::afterBlow(const Blow& blow, int cell) {
    if (blow.shield && at(cell).hero) tellTakenOff(cell, blow.shield);
}

void Round::afterBlows(const Blows& blows) {
    int back = 0;
    for (const auto& [cell, blow] : blows) {
        afterBlow(blow, cell);
        back += blow.back;
    }
    payBack(m_caster, back);
}

bool Round::takeHp(int cell, int amount) {
    at(cell).hp -= amount;
    if (at(cell).hp > 0) return false;
    fall(cell);
    return true;
}

void Round::fall(int cell) {
    Side& side = cell < half ? m_state.own() : m_state.rival();
    side.lostHero = at(cell).hero;
    side.lostColour = at(cell).colour;
    Side& other = cell < half ? m_state.rival() : m_state.own();
    other.deeds.beaten[static_cast<size_t>(at(cell).colour)] += 1;
    if (cell == m_caster) m_caster = -1;
    clear(cell);
}

Round::BaseBlow Round::strikeBase(int amount) {
    Side& base = m_state.rival();
    if (base.buffs[BuffId::hillHeart]) {
        base.buffs[BuffId::hillHeart] = 0;
        return {.isShielded = true};
    }
    const int extra = std::max(0, m_state.round - m_match.extraTimeAfter);
    amount = share(amount, 100 + extra * m_match.extraPercent);
    amount = std::max(1, share(amount, 100 - m_match.teams[1 - m_state.mover].talent(Talent::BaseArmour)));
    base.hp -= amount;
    m_state.own().deeds.baseDamage += amount;
    return {.taken = amount};
}

void Round::afterBaseBlow(const BaseBlow& blow) {
    if (blow.isShielded) tellTakenOffBase(false, BuffId::hillHeart);
    if (m_state.rival().hp < 1) finish(m_state.mover);
}

void Round::payBack(int cell, int amount) {
    if (amount == 0 || isOver()) return;
    if (at(cell).hp > amount) {
        at(cell).hp -= amount;
        return;
    }
    fall(cell);
    tell([&] { return RoundEvent_HeroDisappear{.byBuffId = BuffId::pricklyCoat, .heroList = cellText(cell)}; });
}

RoundEvent_NormalAtk Round::blowRecord(int attacker, int target, const Blow& blow) const {
    RoundEvent_NormalAtk record{.heroXy = cellText(attacker)};
    if (target >= 0) record.atkHeroXy = cellText(target);
    record.atkHeroHp = blow.taken;
    record.atkHeroIsDie = blow.kills;
    record.reverseDamage = blow.back;
    return record;
}

void Round::clear(int cell) {
    at(cell) = {};
    m_hasGaps = true;
}

void Round::fill() {
    if (!m_hasGaps) return;
    m_hasGaps = false;
    for (int x = 0; x < columns; ++x) {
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
        at(cell).colour = m_state.isImagined ? unknown : newColour(m_match, m_state.dice);
        if (!m_events) continue;
        FightSlot& slot = slots.emplace_back();
        slot.colour = at(cell).colour;
        slot.spriteType = slot.colour == wild ? ESpriteType::CommonPiece : ESpriteType::ColourPiece;
    }
    if (!slots.empty()) tell([&] { return RoundEvent_SpriteFill{.slotList = slots}; });
}

}  // namespace fight
