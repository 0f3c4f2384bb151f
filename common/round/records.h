#pragma once

#include "common/wire/message.h"

// RoundPrepare: the clients still play the events of the last turn. Rounding: the player whose turn it is can draw a
// line. RoundEnd: the fight is over.
enum class ERoundState { RoundPrepare = 0, Rounding = 1, RoundEnd = 2 };

// A common piece is wild: it fits into a line of any colour.
enum class ESpriteType { ColourPiece = 0, CommonPiece = 1, Hero = 2, Skill = 3 };

// Each type has a record with the same name, such as RoundEvent_MoveList.
enum class ERoundEventType {
    MoveList = 1,
    SpriteFill = 2,
    HeroAppear = 3,
    SkillAppear = 4,
    ReleaseSkill = 5,
    SkillAtk = 6,
    NormalAtk = 7,
    Disconnect = 8,
    GiveUp = 9,
    AddBuff = 10,
    DelBuff = 11,
    ChangeToHero = 12,
    ChangePosition = 13,
    AddHp = 14,
    SecKill = 15,
    Confusion = 16,
    Invincible = 17,  // unused
    AtkBase = 18,
    AddBaseHp = 19,
    AtkAll = 20,
    DestroySkill = 21,
    Event19 = 22,  // unused
    AtkRandom = 23,
    SacrificeForBase = 24,
    SacrificeForAtk = 25,
    ShockWave = 26,
    Cleavage = 27,
    AddHeroHp = 28,
    DelHp = 29,
    CrossRoad = 30,
    Revive = 31,
    SkillOffset = 32,
    HeroDisappear = 33,
    GuideChat = 34,
    AddBuffList = 35,
    ChangeToCommonSprite = 36,
    Snipe = 37,
    Destruction = 38,
    Chat = 39,
    ExtraTime = 40,
    DestroySprite = 41,
    ReleaseTalent = 50,
    RoundChange = 98,
    GameOver = 99,
};

// What gets a buff, a talent or a tutorial text. The "mover" is the player whose turn it is.
enum class Bearer { Hero = 0, MoversBase = 1, RivalsBase = 2, Piece = 3, AnyPiece = 4 };

// A "round" is one player's turn.
struct RoundData {
    int roundId = 0;  // number of the turn, from 1
    ERoundState roundState = ERoundState::RoundPrepare;
    int roundEventId = 0;     // grows by 1 with each turn's events; clients use it to notice what they have missed
    std::string roundUserId;  // the player whose turn it is
    int roundStartTime = 0;   // unused
    int roundRemainTime = 0;  // seconds left in this turn
    int roundTimeout = 0;     // unused
    int isLastChance = 0;     // 1: the player loses the fight if they miss this turn, too
    FIELDS(RoundData, roundId, roundState, roundEventId, roundUserId, roundStartTime, roundRemainTime, roundTimeout,
           isLastChance)
};

struct RoundEvent {
    ERoundEventType eventType{};
    std::string eventDataStr;  // the record of this type, as JSON with the short keys of Codec
    FIELDS(RoundEvent, eventType, eventDataStr)
};

// A cell of the board and what stands on it.
struct FightSlot {
    std::string xy;  // the cell, such as "3_7": column 3, row 7
    ESpriteType spriteType = ESpriteType::ColourPiece;
    int colour = 0;  // 1 green, 2 red, 3 blue, 4 yellow, 0 wild
    int hp = 0;      // hit points of a hero
    int heroId = 0;
    int skillId = 0;       // on a skill piece: the skill that a line through this piece casts
    std::string hpSource;  // how the client counts up the hero's hit points, see RoundEvent_HeroAppear
    FIELDS(FightSlot, xy, spriteType, colour, hp, heroId, skillId, hpSource)
};

struct HeroAddHp {
    std::string xy;        // the hero's cell
    int addHp = 0;         // hit points gained
    std::string hpSource;  // as in RoundEvent_HeroAppear; empty: the client shows addHp as one number
    FIELDS(HeroAddHp, xy, addHp, hpSource)
};

struct HeroDelHp {
    std::string xy;    // the hero's cell; empty: the mover's base loses the hit points
    int delHp = 0;     // hit points lost
    int delIsDie = 0;  // 1: the hero dies
    FIELDS(HeroDelHp, xy, delHp, delIsDie)
};

struct ChangePosition {
    std::string fromXY;
    std::string toXY;
    FIELDS(ChangePosition, fromXY, toXY)
};

// Damage to a hero next to an exploding skill piece.
struct DestructionAtk {
    std::string atkHeroXy;  // the hero's cell
    int atkHeroHp = 0;      // hit points lost
    int atkHeroIsDie = 0;   // 1: the hero dies
    FIELDS(DestructionAtk, atkHeroXy, atkHeroHp, atkHeroIsDie)
};

struct DestructionSkill {
    std::string skillXy;                  // cell of the skill piece that explodes
    std::vector<DestructionAtk> atkList;  // the heroes next to it
    FIELDS(DestructionSkill, skillXy, atkList)
};

struct AddBuffListItem {
    Bearer addTarget = Bearer::Hero;
    std::string xy;  // cell of the hero or piece; unused for a base
    int buffId = 0;
    FIELDS(AddBuffListItem, addTarget, xy, buffId)
};

// Base of the event records. Cells are given as the player whose turn it is (the mover) sees them, see BoardCell. The
// "rival" is the mover's opponent. These fields have the same meaning in all records:
//   bySkillId, byBuffId: the skill or buff that causes the event, or 0
//   heroXy: cell of the hero who causes the event
//   atkHeroXy, atkHeroHp, atkHeroIsDie: cell of the hero who is hit, the hit points lost, and 1 if this hero dies
//   atkBaseHp: hit points that the rival's base loses
//   atkBaseBuff: 1 if a buff protects the rival's base from this attack
//   reverseDamage: hit points that the attacker loses, because the target has a buff that returns damage
template <ERoundEventType Type>
struct RoundEventRecord {
    static constexpr ERoundEventType eventType = Type;
    static constexpr int wCmd = static_cast<int>(Type);
};

// The pieces of a line leave the board.
struct RoundEvent_MoveList : RoundEventRecord<ERoundEventType::MoveList> {
    int bySkillId = 0;  // 0: a player has drawn the line
    int byBuffId = 0;
    std::string moveList;  // cells of the line in order, such as "0_0,1_1,2_1"
    FIELDS(RoundEvent_MoveList, bySkillId, byBuffId, moveList)
};

// Pieces fall into the gaps, and new ones fill the board.
struct RoundEvent_SpriteFill : RoundEventRecord<ERoundEventType::SpriteFill> {
    std::vector<FightSlot> slotList;  // the new pieces; only their spriteType and colour are used
    FIELDS(RoundEvent_SpriteFill, slotList)
};

// A hero appears where the line has ended. If the hero is on the board already, only the hit points change. The slot's
// hpSource lists the parts of the hit points as source_number: "1_5,2_30" means 5 pieces with 30 hit points each. The
// sources are values of the client's EHpSource. "0" shows only the sum.
struct RoundEvent_HeroAppear : RoundEventRecord<ERoundEventType::HeroAppear> {
    FightSlot slot;
    int byBuffId = 0;
    FightSlot skillSlot;  // a skill piece that appears next to the hero; skillId 0: none
    FIELDS(RoundEvent_HeroAppear, slot, byBuffId, skillSlot)
};

// Unused: skill pieces come with RoundEvent_HeroAppear.
struct RoundEvent_SkillAppear : RoundEventRecord<ERoundEventType::SkillAppear> {
    FightSlot slot;
    FIELDS(RoundEvent_SkillAppear, slot)
};

// A hero casts a skill. The events that follow show its effects.
struct RoundEvent_ReleaseSkill : RoundEventRecord<ERoundEventType::ReleaseSkill> {
    int skillId = 0;
    std::string genHeroXy;  // the hero's cell; may be empty
    FIELDS(RoundEvent_ReleaseSkill, skillId, genHeroXy)
};

// Unused: no skill causes this event.
struct RoundEvent_SkillAtk : RoundEventRecord<ERoundEventType::SkillAtk> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string xy;
    int skillId = 0;
    std::string atkHeroXy;
    int atkHeroHp = 0;
    int atkHeroIsDie = 0;
    int atkBaseHp = 0;
    FIELDS(RoundEvent_SkillAtk, bySkillId, byBuffId, xy, skillId, atkHeroXy, atkHeroHp, atkHeroIsDie, atkBaseHp)
};

// A hero attacks a hero of the rival. Damage beyond that hero's hit points goes to the rival's base.
struct RoundEvent_NormalAtk : RoundEventRecord<ERoundEventType::NormalAtk> {
    std::string heroXy;
    std::string atkHeroXy;  // empty: the rival has no hero, so the base takes all damage
    int atkHeroHp = 0;
    int atkHeroIsDie = 0;
    int atkBaseHp = 0;
    int atkBaseBuff = 0;
    int reverseDamage = 0;
    int absorbHp = 0;      // unused
    std::string hpSource;  // the parts of the damage, as in RoundEvent_HeroAppear; empty: the client shows one number
    FIELDS(RoundEvent_NormalAtk, heroXy, atkHeroXy, atkHeroHp, atkHeroIsDie, atkBaseHp, atkBaseBuff, reverseDamage,
           absorbHp, hpSource)
};

// The rival doesn't answer any more. The server sends this event alone, not with those of a turn.
struct RoundEvent_Disconnect : RoundEventRecord<ERoundEventType::Disconnect> {
    std::string userId;  // the player who lost the connection
    FIELDS(RoundEvent_Disconnect, userId)
};

// A player gives up. With the viewer's own id it only hides the notice of RoundEvent_Disconnect.
struct RoundEvent_GiveUp : RoundEventRecord<ERoundEventType::GiveUp> {
    std::string userId;
    FIELDS(RoundEvent_GiveUp, userId)
};

struct RoundEvent_AddBuff : RoundEventRecord<ERoundEventType::AddBuff> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    Bearer addTarget = Bearer::Hero;
    std::string xy;  // the hero's cell; unused for a base
    int buffId = 0;
    FIELDS(RoundEvent_AddBuff, bySkillId, byBuffId, heroXy, addTarget, xy, buffId)
};

struct RoundEvent_DelBuff : RoundEventRecord<ERoundEventType::DelBuff> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    Bearer addTarget = Bearer::Hero;
    std::string xy;  // cell of the hero or piece; unused for a base
    int buffId = 0;
    FIELDS(RoundEvent_DelBuff, bySkillId, byBuffId, heroXy, addTarget, xy, buffId)
};

struct RoundEvent_ChangeToHero : RoundEventRecord<ERoundEventType::ChangeToHero> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    int buffId = 0;                   // lookingGlass: the new heroes are copies of the rival's strongest hero
    std::vector<FightSlot> slotList;  // the new heroes
    FIELDS(RoundEvent_ChangeToHero, bySkillId, byBuffId, heroXy, buffId, slotList)
};

// Heroes change places with pieces.
struct RoundEvent_ChangePosition : RoundEventRecord<ERoundEventType::ChangePosition> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::vector<ChangePosition> changeList;
    FIELDS(RoundEvent_ChangePosition, bySkillId, byBuffId, changeList)
};

struct RoundEvent_AddHp : RoundEventRecord<ERoundEventType::AddHp> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::vector<HeroAddHp> addHpList;
    FIELDS(RoundEvent_AddHp, bySkillId, byBuffId, heroXy, addHpList)
};

// A skill hits one hero. Some skills kill the hero, however many hit points are left.
struct RoundEvent_SecKill : RoundEventRecord<ERoundEventType::SecKill> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::string atkHeroXy;
    int atkHeroHp = 0;
    int atkHeroIsDie = 0;
    int reverseDamage = 0;
    FIELDS(RoundEvent_SecKill, bySkillId, byBuffId, heroXy, atkHeroXy, atkHeroHp, atkHeroIsDie, reverseDamage)
};

// A hero of the rival attacks another one of the same side.
struct RoundEvent_Confusion : RoundEventRecord<ERoundEventType::Confusion> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::string atkHeroXy;
    int atkHeroHp = 0;
    int atkHeroIsDie = 0;
    int atkBaseHp = 0;
    int atkBaseBuff = 0;
    FIELDS(RoundEvent_Confusion, bySkillId, byBuffId, heroXy, atkHeroXy, atkHeroHp, atkHeroIsDie, atkBaseHp,
           atkBaseBuff)
};

struct RoundEvent_AtkBase : RoundEventRecord<ERoundEventType::AtkBase> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    int atkBaseHp = 0;
    int atkBaseBuff = 0;
    FIELDS(RoundEvent_AtkBase, bySkillId, byBuffId, heroXy, atkBaseHp, atkBaseBuff)
};

struct RoundEvent_AddBaseHp : RoundEventRecord<ERoundEventType::AddBaseHp> {
    int bySkillId = 0;
    int byBuffId = 0;   // also the buff whose effect is shown on the base
    int addBaseHp = 0;  // hit points gained
    int baseHp = 0;     // unused
    FIELDS(RoundEvent_AddBaseHp, bySkillId, byBuffId, addBaseHp, baseHp)
};

// A skill hits several heroes at the same time.
struct RoundEvent_AtkAll : RoundEventRecord<ERoundEventType::AtkAll> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    RoundEvent_AtkBase atkBase;                     // damage to the rival's base; atkBaseHp 0: none
    std::vector<RoundEvent_NormalAtk> atkHeroList;  // one entry for each hero; their heroXy is unused
    FIELDS(RoundEvent_AtkAll, bySkillId, byBuffId, heroXy, atkBase, atkHeroList)
};

// A skill piece leaves the board without casting its skill.
struct RoundEvent_DestroySkill : RoundEventRecord<ERoundEventType::DestroySkill> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::string xy;  // the skill piece's cell
    int buffId = 0;
    FIELDS(RoundEvent_DestroySkill, bySkillId, byBuffId, heroXy, xy, buffId)
};

// A skill hits random heroes, some of them perhaps several times.
struct RoundEvent_AtkRandom : RoundEventRecord<ERoundEventType::AtkRandom> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;                         // unused: the first entry of atkList has the attacker's cell
    std::vector<RoundEvent_NormalAtk> atkList;  // one entry for each hit
    FIELDS(RoundEvent_AtkRandom, bySkillId, byBuffId, heroXy, atkList)
};

// A hero leaves the board, and the base of the same player gains hit points.
struct RoundEvent_SacrificeForBase : RoundEventRecord<ERoundEventType::SacrificeForBase> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::string xy;     // the hero's cell
    int addBaseHp = 0;  // hit points gained
    FIELDS(RoundEvent_SacrificeForBase, bySkillId, byBuffId, heroXy, xy, addBaseHp)
};

// A hero leaves the board and damages the rival's base.
struct RoundEvent_SacrificeForAtk : RoundEventRecord<ERoundEventType::SacrificeForAtk> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string xy;  // the hero's cell
    int atkBaseHp = 0;
    int atkBaseBuff = 0;
    FIELDS(RoundEvent_SacrificeForAtk, bySkillId, byBuffId, xy, atkBaseHp, atkBaseBuff)
};

// A wave removes pieces and heroes of the rival.
struct RoundEvent_ShockWave : RoundEventRecord<ERoundEventType::ShockWave> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::string removeList;  // their cells, such as "2_5,2_6"
    FIELDS(RoundEvent_ShockWave, bySkillId, byBuffId, heroXy, removeList)
};

// An attack that also damages the heroes next to its target.
struct RoundEvent_Cleavage : RoundEventRecord<ERoundEventType::Cleavage> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    RoundEvent_NormalAtk atkTarget;                  // the attack; only its own heroXy is used
    std::vector<RoundEvent_NormalAtk> cleavageList;  // damage to the neighbours
    std::string removeList;                          // cells of pieces that leave the board after the attack
    FIELDS(RoundEvent_Cleavage, bySkillId, byBuffId, heroXy, atkTarget, cleavageList, removeList)
};

struct RoundEvent_AddHeroHp : RoundEventRecord<ERoundEventType::AddHeroHp> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;  // this hero's cell
    int addHp = 0;       // hit points gained
    FIELDS(RoundEvent_AddHeroHp, bySkillId, byBuffId, heroXy, addHp)
};

// Heroes lose hit points without an attack.
struct RoundEvent_DelHp : RoundEventRecord<ERoundEventType::DelHp> {
    int bySkillId = 0;
    int byBuffId = 0;  // also shown on each hero who survives
    std::string heroXy;
    std::vector<HeroDelHp> delHpList;
    FIELDS(RoundEvent_DelHp, bySkillId, byBuffId, heroXy, delHpList)
};

// An attack that also removes pieces and kills heroes in the row and the column of its target.
struct RoundEvent_CrossRoad : RoundEventRecord<ERoundEventType::CrossRoad> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::string atkHeroXy;
    int atkHeroHp = 0;
    int atkHeroIsDie = 0;
    int atkBaseHp = 0;
    int atkBaseBuff = 0;
    std::string removeList;  // cells of the pieces that leave the board
    std::string killList;    // cells of the heroes who die
    int addHp = 0;           // hit points that the attacker gains for each removed piece and killed hero
    FIELDS(RoundEvent_CrossRoad, bySkillId, byBuffId, heroXy, atkHeroXy, atkHeroHp, atkHeroIsDie, atkBaseHp,
           atkBaseBuff, removeList, killList, addHp)
};

struct RoundEvent_Revive : RoundEventRecord<ERoundEventType::Revive> {
    int bySkillId = 0;
    int byBuffId = 0;
    FightSlot slot;
    FIELDS(RoundEvent_Revive, bySkillId, byBuffId, slot)
};

// A buff of the rival stops a skill before it has any effect.
struct RoundEvent_SkillOffset : RoundEventRecord<ERoundEventType::SkillOffset> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    int skillId = 0;  // the stopped skill
    FIELDS(RoundEvent_SkillOffset, bySkillId, byBuffId, heroXy, skillId)
};

struct RoundEvent_HeroDisappear : RoundEventRecord<ERoundEventType::HeroDisappear> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::string heroList;  // cells of the heroes who leave the board
    FIELDS(RoundEvent_HeroDisappear, bySkillId, byBuffId, heroXy, heroList)
};

// Shows or hides the text of the current tutorial step. The client ignores the fields.
struct RoundEvent_GuideChat : RoundEventRecord<ERoundEventType::GuideChat> {
    Bearer addTarget = Bearer::Hero;
    std::string xy;
    int guideId = 0;
    FIELDS(RoundEvent_GuideChat, addTarget, xy, guideId)
};

struct RoundEvent_AddBuffList : RoundEventRecord<ERoundEventType::AddBuffList> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::vector<AddBuffListItem> addBuffList;
    FIELDS(RoundEvent_AddBuffList, bySkillId, byBuffId, heroXy, addBuffList)
};

// Pieces become wild.
struct RoundEvent_ChangeToCommonSprite : RoundEventRecord<ERoundEventType::ChangeToCommonSprite> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    int buffId = 0;
    std::vector<FightSlot> slotList;  // the wild pieces
    FIELDS(RoundEvent_ChangeToCommonSprite, bySkillId, byBuffId, heroXy, buffId, slotList)
};

// Like RoundEvent_NormalAtk, but buffs don't protect the hero who is hit.
struct RoundEvent_Snipe : RoundEventRecord<ERoundEventType::Snipe> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::string atkHeroXy;
    int atkHeroHp = 0;
    int atkHeroIsDie = 0;
    int atkBaseHp = 0;
    int atkBaseBuff = 0;
    int reverseDamage = 0;
    int absorbHp = 0;
    std::string hpSource;
    FIELDS(RoundEvent_Snipe, bySkillId, byBuffId, heroXy, atkHeroXy, atkHeroHp, atkHeroIsDie, atkBaseHp, atkBaseBuff,
           reverseDamage, absorbHp, hpSource)
};

// Skill pieces of the rival explode.
struct RoundEvent_Destruction : RoundEventRecord<ERoundEventType::Destruction> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::vector<DestructionSkill> destructionSkillList;
    FIELDS(RoundEvent_Destruction, bySkillId, byBuffId, heroXy, destructionSkillList)
};

// Unused: emotes come with GC_Fight_Refresh_Rspd.
struct RoundEvent_Chat : RoundEventRecord<ERoundEventType::Chat> {
    std::string chatUserId;
    int emoji = 0;
    FIELDS(RoundEvent_Chat, chatUserId, emoji)
};

// Extra time begins, in which bases take more damage.
struct RoundEvent_ExtraTime : RoundEventRecord<ERoundEventType::ExtraTime> {
    int roundId = 0;  // turns left, although the name says otherwise
    FIELDS(RoundEvent_ExtraTime, roundId)
};

// A piece leaves the board.
struct RoundEvent_DestroySprite : RoundEventRecord<ERoundEventType::DestroySprite> {
    std::string xy;
    FIELDS(RoundEvent_DestroySprite, xy)
};

// Unused: talents take effect without an event.
struct RoundEvent_ReleaseTalent : RoundEventRecord<ERoundEventType::ReleaseTalent> {
    Bearer addTarget = Bearer::Hero;
    std::string xy;
    int talentId = 0;
    int effectValue = 0;
    FIELDS(RoundEvent_ReleaseTalent, addTarget, xy, talentId, effectValue)
};

struct RoundEvent_RoundChange : RoundEventRecord<ERoundEventType::RoundChange> {
    int lastRoundId = 0;      // number of the turn that ended
    int roundId = 0;          // number of the turn that begins
    std::string roundUserId;  // the player whose turn begins
    int roundStartTime = 0;   // unused
    FIELDS(RoundEvent_RoundChange, lastRoundId, roundId, roundUserId, roundStartTime)
};

// Whether the loser ended the fight early, by giving up or by missing too many turns.
enum class EForfeit { None = 0, GaveUp = 1, MissedTurns = 2 };

struct RoundEvent_GameOver : RoundEventRecord<ERoundEventType::GameOver> {
    std::string winnerUserId;  // empty: the server doesn't know how the fight ended
    EForfeit targetGiveUp = EForfeit::None;
    FIELDS(RoundEvent_GameOver, winnerUserId, targetGiveUp)
};

// Unused: no event type has this record.
struct RoundEvent_RemoveVertical {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string xy;
    std::string removeList;
    FIELDS(RoundEvent_RemoveVertical, bySkillId, byBuffId, xy, removeList)
};
