/*
 * Applies events to a copy of the board, the bases and their buffs, the way a client would, and
 * notes as a fault what doesn't fit instead of stopping. A batch enters through the public play,
 * which first settles whose turn it is and then hands each event to the private one. Cells and
 * bases in events are given from the mover's side, so m_isOwnTurn must be right before a helper
 * runs: pieceAt mirrors cells by it, and hits, gains and buffs choose their base by it.
 */
#include "tests/server/fight/playback.h"

#include <utility>

#include "common/tables/skill_names.h"

Playback::Playback(std::string userId, const std::vector<FightSlot>& slots, int ownBase, int rivalBase)
    : ownBase(ownBase), rivalBase(rivalBase), m_userId(std::move(userId)) {
    // The slots are in this player's own view, so they must be placed unmirrored.
    m_isOwnTurn = true;
    for (const FightSlot& slot : slots) placePiece(slot);
}

void Playback::play(const std::vector<RoundEvent>& events, const std::string& mover) {
    m_isOwnTurn = mover == m_userId;
    for (size_t i = 0; i < events.size(); ++i) {
        // Set before the checks, because addFault puts the name of the current event in its text.
        m_event = events[i].eventType;
        const bool isEnd = m_event == ERoundEventType::RoundChange || m_event == ERoundEventType::GameOver;
        // Catches both an ending event in the middle and a last event that doesn't end the batch.
        if (isEnd != (i + 1 == events.size()))
            addFault("RoundChange or GameOver must be the last event, and only that");
        play(events[i]);
    }
}

// Turns a cell of the mover's view into a reference to this player's board. In the rival's turn
// 3_2 becomes 1_7, index 36, which is 49 - 13. For a text that is no cell it returns a blank spare
// piece, so callers can read and write it without touching the board.
Playback::Piece& Playback::pieceAt(const std::string& xy) {
    const auto cell = BoardCell::Parse(xy);
    if (!cell) {
        addFault("no cell \"" + xy + "\"");
        return m_noPiece = {};
    }
    const BoardCell seen = m_isOwnTurn ? *cell : cell->mirrored();
    return board[static_cast<size_t>(seen.x + 5 * seen.y)];
}

Playback::Piece& Playback::heroAt(const std::string& xy) {
    Piece& piece = pieceAt(xy);
    if (!piece.hero) addFault("no hero on " + xy);
    return piece;
}

void Playback::removePiece(const std::string& xy) {
    if (!pieceAt(xy).isThere) addFault("nothing on " + xy);
    pieceAt(xy) = {};
}

// The text is like 0_0,1_0, with three characters for a cell and one for the comma, so cells start
// at 0, 4 and so on. An empty text removes nothing.
void Playback::removePieces(const std::string& cells) {
    for (size_t from = 0; from < cells.size(); from += 4) removePiece(cells.substr(from, 3));
}

// The event's own flag decides whether the hero goes, and the hit points only check it: 5 hit
// points minus 5 must be fatal, minus 4 must not.
void Playback::damageHero(const std::string& xy, int amount, bool isFatal) {
    Piece& hero = heroAt(xy);
    hero.hp -= amount;
    if ((hero.hp < 1) != isFatal) addFault("the hero on " + xy + " has " + std::to_string(hero.hp));
    if (isFatal) removePiece(xy);
}

void Playback::hitBase(int amount) {
    (m_isOwnTurn ? rivalBase : ownBase) -= amount;
}

// An empty target cell means that no hero is hit, and a shield other than 0 keeps the base from
// losing hit points. Damage back to the attacker only lowers its hit points: if it falls, another
// event has to remove it.
void Playback::applyAttack(const std::string& from, const std::string& to, int amount, bool isFatal, int base,
                           int shield, int back) {
    heroAt(from);
    if (!to.empty()) damageHero(to, amount, isFatal);
    if (!shield) hitBase(base);
    if (back) heroAt(from).hp -= back;
}

void Playback::addBuff(Bearer target, const std::string& xy, int buff) {
    if (target == Bearer::MoversBase) {
        (m_isOwnTurn ? ownBuffs : rivalBuffs).insert(buff);
    } else if (target == Bearer::RivalsBase) {
        (m_isOwnTurn ? rivalBuffs : ownBuffs).insert(buff);
    } else {
        Piece& hero = heroAt(xy);
        if (!hero.buffs.insert(buff).second) addFault("the hero already has this buff");
        // Adds a quarter, rounded up, and remembers it so that DelBuff can take back the same
        // amount: 10 hit points gain (10 + 3) / 4 = 3.
        if (buff == BuffId::strongTonic) hero.hp += hero.tonicHp = (hero.hp + 3) / 4;
    }
}

void Playback::placePiece(const FightSlot& slot) {
    Piece& piece = pieceAt(slot.xy);
    // A fresh piece replaces the old one whole, so no buffs or hit points of an earlier hero stay
    // behind.
    piece = {.isThere = true, .colour = slot.colour};
    if (slot.spriteType == ESpriteType::Skill) piece.skill = slot.skillId;
    if (slot.spriteType == ESpriteType::Hero) {
        piece.hero = slot.heroId;
        piece.hp = slot.hp;
    }
}

// Lets pieces fall toward the mover, and adds the new ones row by row, from the mover's side.
void Playback::refillBoard(const RoundEvent_SpriteFill& record) {
    const auto piece = [&](int x, int y) -> Piece& { return pieceAt(std::to_string(x) + "_" + std::to_string(y)); };
    // One sweep carries at least one gap of the column to the top, so nine are enough for ten
    // rows. Pieces swap only with gaps and so keep their order, and a hero takes its hit points
    // and buffs along.
    for (int x = 0; x < 5; ++x)
        for (int sweep = 0; sweep < 9; ++sweep)
            for (int y = 0; y < 9; ++y)
                if (!piece(x, y).isThere) std::swap(piece(x, y), piece(x, y + 1));
    size_t next = 0;
    for (int y = 0; y < 10; ++y)
        for (int x = 0; x < 5; ++x) {
            if (piece(x, y).isThere) continue;
            if (next == record.slotList.size()) return addFault("too few new pieces");
            const FightSlot& slot = record.slotList[next++];
            if (slot.spriteType != (slot.colour ? ESpriteType::ColourPiece : ESpriteType::CommonPiece))
                addFault("a new piece has the wrong type");
            piece(x, y) = {.isThere = true, .colour = slot.colour};
        }
    if (next != record.slotList.size()) addFault("too many new pieces");
}

void Playback::play(const RoundEvent& event) {
    // The argument only names the type of the record. After a failed read the record is returned
    // all the same, and the case goes on with what it holds.
    const auto read = [&]<class Record>(Record record) {
        if (!ReadRoundEvent(event, record)) addFault("the event can't be read");
        return record;
    };
    switch (event.eventType) {
        case ERoundEventType::MoveList: {
            const std::string line = read(RoundEvent_MoveList()).moveList;
            // For 0_0,1_0,2_0 this removes the first two cells and leaves 2_0. The hero number
            // there is then cleared, so that a HeroAppear on that cell places a new hero instead
            // of only updating the hit points of the old one.
            removePieces(line.substr(0, line.size() - 4));
            pieceAt(line.substr(line.size() - 3)).hero = 0;
            break;
        }
        case ERoundEventType::SpriteFill:
            return refillBoard(read(RoundEvent_SpriteFill()));
        case ERoundEventType::HeroAppear: {
            const auto record = read(RoundEvent_HeroAppear());
            Piece& piece = pieceAt(record.slot.xy);
            if (piece.hero) {
                piece.hp = record.slot.hp;
                break;
            }
            placePiece(record.slot);
            if (!record.skillSlot.skillId) break;
            // The hero is placed first, so a skill on the hero's own cell is caught too.
            if (pieceAt(record.skillSlot.xy).hero || pieceAt(record.skillSlot.xy).skill)
                addFault("the cell of the new skill isn't free");
            placePiece(record.skillSlot);
            break;
        }
        case ERoundEventType::ReleaseSkill:
            heroAt(read(RoundEvent_ReleaseSkill()).genHeroXy);
            break;
        case ERoundEventType::NormalAtk: {
            const auto r = read(RoundEvent_NormalAtk());
            return applyAttack(r.heroXy, r.atkHeroXy, r.atkHeroHp, r.atkHeroIsDie, r.atkBaseHp, r.atkBaseBuff,
                               r.reverseDamage);
        }
        case ERoundEventType::AddBuff: {
            const auto record = read(RoundEvent_AddBuff());
            return addBuff(record.addTarget, record.xy, record.buffId);
        }
        case ERoundEventType::DelBuff: {
            const auto record = read(RoundEvent_DelBuff());
            size_t taken = 0;
            if (record.addTarget == Bearer::Hero) {
                Piece& hero = heroAt(record.xy);
                taken = hero.buffs.erase(record.buffId);
                // The leaf shield goes with the bubble, without an event of its own.
                if (record.buffId == BuffId::bubble) hero.buffs.erase(BuffId::leafShield);
                if (record.buffId == BuffId::strongTonic) hero.hp -= std::exchange(hero.tonicHp, 0);
            } else {
                // This is the player's own base in two cases: the mover's base in the own turn,
                // and the rival's base in the rival's turn.
                taken = ((record.addTarget == Bearer::MoversBase) == m_isOwnTurn ? ownBuffs : rivalBuffs)
                            .erase(record.buffId);
            }
            if (!taken) addFault("there is no buff " + std::to_string(record.buffId));
            break;
        }
        case ERoundEventType::ChangeToHero:
            for (const FightSlot& slot : read(RoundEvent_ChangeToHero()).slotList) {
                if (pieceAt(slot.xy).hero || !pieceAt(slot.xy).isThere)
                    addFault("a new hero must replace a piece without a hero");
                placePiece(slot);
            }
            break;
        case ERoundEventType::ChangePosition:
            for (const ChangePosition& change : read(RoundEvent_ChangePosition()).changeList) {
                // A move costs the hero its buffs. With tonicHp at 0 the extra hit points of a
                // tonic stay for good. Both are cleared before the swap, while the hero is still
                // on fromXY.
                heroAt(change.fromXY).buffs.clear();
                heroAt(change.fromXY).tonicHp = 0;
                if (pieceAt(change.toXY).hero) addFault("the hero's new cell already has a hero");
                std::swap(pieceAt(change.fromXY), pieceAt(change.toXY));
            }
            break;
        case ERoundEventType::AddHp:
            for (const HeroAddHp& gain : read(RoundEvent_AddHp()).addHpList) heroAt(gain.xy).hp += gain.addHp;
            break;
        case ERoundEventType::SecKill: {
            const auto r = read(RoundEvent_SecKill());
            return applyAttack(r.heroXy, r.atkHeroXy, r.atkHeroHp, r.atkHeroIsDie, 0, 0, 0);
        }
        case ERoundEventType::Confusion: {
            const auto r = read(RoundEvent_Confusion());
            return applyAttack(r.heroXy, r.atkHeroXy, r.atkHeroHp, r.atkHeroIsDie, 0, 0, 0);
        }
        case ERoundEventType::AtkBase:
            return hitBase(read(RoundEvent_AtkBase()).atkBaseHp);
        case ERoundEventType::AddBaseHp:
            (m_isOwnTurn ? ownBase : rivalBase) += read(RoundEvent_AddBaseHp()).addBaseHp;
            break;
        case ERoundEventType::AtkAll:
        case ERoundEventType::AtkRandom: {
            const auto all = event.eventType == ERoundEventType::AtkAll ? read(RoundEvent_AtkAll()).atkHeroList
                                                                        : read(RoundEvent_AtkRandom()).atkList;
            if (all.empty()) addFault("the attack hits nobody");
            // The attacker is read from the first hit and used for the whole list, and damage back
            // to it is taken once for each hit.
            for (const auto& r : all)
                applyAttack(all[0].heroXy, r.atkHeroXy, r.atkHeroHp, r.atkHeroIsDie, 0, 0, r.reverseDamage);
            break;
        }
        case ERoundEventType::DestroySkill:
            return removePiece(read(RoundEvent_DestroySkill()).xy);
        case ERoundEventType::SacrificeForBase: {
            const auto record = read(RoundEvent_SacrificeForBase());
            removePiece(record.xy);
            (m_isOwnTurn ? ownBase : rivalBase) += record.addBaseHp;
            break;
        }
        case ERoundEventType::SacrificeForAtk: {
            const auto record = read(RoundEvent_SacrificeForAtk());
            removePiece(record.xy);
            if (!record.atkBaseBuff) hitBase(record.atkBaseHp);
            break;
        }
        case ERoundEventType::ShockWave:
            return removePieces(read(RoundEvent_ShockWave()).removeList);
        case ERoundEventType::Cleavage: {
            const auto record = read(RoundEvent_Cleavage());
            const auto& r = record.atkTarget;
            applyAttack(r.heroXy, r.atkHeroXy, r.atkHeroHp, r.atkHeroIsDie, 0, 0, r.reverseDamage);
            for (const auto& splash : record.cleavageList)
                damageHero(splash.atkHeroXy, splash.atkHeroHp, splash.atkHeroIsDie);
            break;
        }
        case ERoundEventType::AddHeroHp: {
            const auto record = read(RoundEvent_AddHeroHp());
            heroAt(record.heroXy).hp += record.addHp;
            break;
        }
        case ERoundEventType::DelHp:
            for (const HeroDelHp& loss : read(RoundEvent_DelHp()).delHpList)
                damageHero(loss.xy, loss.delHp, loss.delIsDie);
            break;
        case ERoundEventType::CrossRoad: {
            const auto r = read(RoundEvent_CrossRoad());
            // The attack comes first, so a target that it kills must not be in killList again.
            applyAttack(r.heroXy, r.atkHeroXy, r.atkHeroHp, r.atkHeroIsDie, 0, 0, 0);
            return removePieces(r.killList);
        }
        case ERoundEventType::Revive: {
            const auto record = read(RoundEvent_Revive());
            // The cell must have been emptied by an earlier event, or a piece would vanish
            // unnoticed.
            if (pieceAt(record.slot.xy).isThere) addFault("the old piece is still there");
            return placePiece(record.slot);
        }
        case ERoundEventType::SkillOffset:
            break;
        case ERoundEventType::HeroDisappear:
            return removePieces(read(RoundEvent_HeroDisappear()).heroList);
        case ERoundEventType::AddBuffList:
            for (const AddBuffListItem& item : read(RoundEvent_AddBuffList()).addBuffList)
                addBuff(item.addTarget, item.xy, item.buffId);
            break;
        case ERoundEventType::ChangeToCommonSprite:
            for (const FightSlot& slot : read(RoundEvent_ChangeToCommonSprite()).slotList) {
                if (slot.skillId != 1) addFault("the client would keep the old picture");
                placePiece(slot);
            }
            break;
        case ERoundEventType::Snipe: {
            const auto r = read(RoundEvent_Snipe());
            return applyAttack(r.heroXy, r.atkHeroXy, r.atkHeroHp, r.atkHeroIsDie, r.atkBaseHp, r.atkBaseBuff, 0);
        }
        case ERoundEventType::Destruction:
            for (const DestructionSkill& skill : read(RoundEvent_Destruction()).destructionSkillList) {
                // The hits are applied while the skill piece is still on its cell, and the piece
                // is checked before its removal wipes the skill number.
                for (const DestructionAtk& atk : skill.atkList)
                    damageHero(atk.atkHeroXy, atk.atkHeroHp, atk.atkHeroIsDie);
                if (!pieceAt(skill.skillXy).skill) addFault("no skill on " + skill.skillXy);
                removePiece(skill.skillXy);
            }
            break;
        case ERoundEventType::ExtraTime:
            break;
        case ERoundEventType::DestroySprite:
            return removePiece(read(RoundEvent_DestroySprite()).xy);
        case ERoundEventType::RoundChange:
            // Only noted here: the view changes when the next batch arrives with its mover.
            nextMover = read(RoundEvent_RoundChange()).roundUserId;
            break;
        case ERoundEventType::GameOver:
            winner = read(RoundEvent_GameOver()).winnerUserId;
            break;
        default:
            addFault("the server must not send this event");
    }
}
