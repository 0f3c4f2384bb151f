#pragma once

#include "common/wire/message.h"

enum class ERoundState { RoundPrepare = 0, Rounding = 1, RoundEnd = 2 };

enum class ESpriteType { ColourPiece = 0, CommonPiece = 1, Hero = 2, Skill = 3 };

// Scripts find their routine for an event under these names.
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
    Invincible = 17,  // without a record
    AtkBase = 18,
    AddBaseHp = 19,
    AtkAll = 20,
    DestroySkill = 21,
    Event19 = 22,  // without a record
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

// On whom a buff, a talent or a word of the guide comes.
enum class Bearer { Hero = 0, MoversBase = 1, RivalsBase = 2, Piece = 3, AnyPiece = 4 };

struct RoundData {
    int roundId = 0;  // number of the current round
    ERoundState roundState = ERoundState::RoundPrepare;
    int roundEventId = 0;     // sequence number of the newest round event
    std::string roundUserId;  // user id of the player whose turn it is
    int roundStartTime = 0;
    int roundRemainTime = 0;  // seconds left in the current turn
    int roundTimeout = 0;     // the turn's time-out
    int isLastChance = 0;     // 1: whoever misses this turn has lost the fight
    FIELDS(RoundData, roundId, roundState, roundEventId, roundUserId, roundStartTime, roundRemainTime, roundTimeout,
           isLastChance)
};

struct RoundEvent {
    ERoundEventType eventType{};  // picks the record that eventDataStr holds
    std::string eventDataStr;     // JSON text of the typed record, short keys
    FIELDS(RoundEvent, eventType, eventDataStr)
};

struct FightSlot {
    std::string xy;  // the cell, "x_y"
    ESpriteType spriteType = ESpriteType::ColourPiece;
    int colour = 0;  // PieceType: green 1, red 2, blue 3, yellow 4
    int hp = 0;      // hero: hit points, an absolute value
    int heroId = 0;
    int skillId = 0;       // PieceSkill: skill piece 30001 to 30044; hero: its skill kind
    std::string hpSource;  // hero: its hp-source text
    FIELDS(FightSlot, xy, spriteType, colour, hp, heroId, skillId, hpSource)
};

struct HeroAddHp {
    std::string xy;        // cell of the hero that gains hit points
    int addHp = 0;         // hit points gained, a change
    std::string hpSource;  // the hero's hp-source text after the gain
    FIELDS(HeroAddHp, xy, addHp, hpSource)
};

struct HeroDelHp {
    std::string xy;    // cell of the hero; empty = the mover's base
    int delHp = 0;     // hit points lost, a change
    int delIsDie = 0;  // non-zero when the hero dies and leaves the board
    FIELDS(HeroDelHp, xy, delHp, delIsDie)
};

struct ChangePosition {
    std::string fromXY;  // cell the hero leaves
    std::string toXY;    // cell the hero moves to
    FIELDS(ChangePosition, fromXY, toXY)
};

struct DestructionAtk {
    std::string atkHeroXy;  // cell of a hero that is hit
    int atkHeroHp = 0;      // damage, a change
    int atkHeroIsDie = 0;   // non-zero when the hero dies and leaves the board
    FIELDS(DestructionAtk, atkHeroXy, atkHeroHp, atkHeroIsDie)
};

struct DestructionSkill {
    std::string skillXy;                  // cell of the skill piece that goes off and leaves the board
    std::vector<DestructionAtk> atkList;  // the heroes that it hits, in order
    FIELDS(DestructionSkill, skillXy, atkList)
};

struct AddBuffListItem {
    Bearer addTarget = Bearer::Hero;
    std::string xy;  // the cell, for target kinds 0, 3 and 4
    int buffId = 0;
    FIELDS(AddBuffListItem, addTarget, xy, buffId)
};

// What happened, found by its event type.
template <ERoundEventType Type>
struct RoundEventRecord {
    static constexpr ERoundEventType eventType = Type;
    static constexpr int wCmd = static_cast<int>(Type);
};

struct RoundEvent_MoveList : RoundEventRecord<ERoundEventType::MoveList> {
    int bySkillId = 0;  // the skill that made the move; 0 = drawn by a player
    int byBuffId = 0;
    std::string moveList;  // cell list of the line, "x_y" joined by ","
    FIELDS(RoundEvent_MoveList, bySkillId, byBuffId, moveList)
};

struct RoundEvent_SpriteFill : RoundEventRecord<ERoundEventType::SpriteFill> {
    std::vector<FightSlot> slotList;  // the refill pieces in order; only spriteType and colour read
    FIELDS(RoundEvent_SpriteFill, slotList)
};

struct RoundEvent_HeroAppear : RoundEventRecord<ERoundEventType::HeroAppear> {
    FightSlot slot;  // the new hero
    int byBuffId = 0;
    FightSlot skillSlot;  // skill piece that comes with the hero; skillId 0 = none
    FIELDS(RoundEvent_HeroAppear, slot, byBuffId, skillSlot)
};

struct RoundEvent_SkillAppear : RoundEventRecord<ERoundEventType::SkillAppear> {
    FightSlot slot;  // the skill piece
    FIELDS(RoundEvent_SkillAppear, slot)
};

struct RoundEvent_ReleaseSkill : RoundEventRecord<ERoundEventType::ReleaseSkill> {
    int skillId = 0;        // the released skill
    std::string genHeroXy;  // the hero that releases it; may be empty
    FIELDS(RoundEvent_ReleaseSkill, skillId, genHeroXy)
};

struct RoundEvent_SkillAtk : RoundEventRecord<ERoundEventType::SkillAtk> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string xy;
    int skillId = 0;
    std::string atkHeroXy;  // the cell of a hero that is hit
    int atkHeroHp = 0;      // an hp value for that hero
    int atkHeroIsDie = 0;   // a died flag for that hero
    int atkBaseHp = 0;      // an hp value for the other base
    FIELDS(RoundEvent_SkillAtk, bySkillId, byBuffId, xy, skillId, atkHeroXy, atkHeroHp, atkHeroIsDie, atkBaseHp)
};

struct RoundEvent_NormalAtk : RoundEventRecord<ERoundEventType::NormalAtk> {
    std::string heroXy;     // the attacking hero
    std::string atkHeroXy;  // the hero that is hit; empty = none
    int atkHeroHp = 0;      // damage to the hit hero, a change
    int atkHeroIsDie = 0;   // above 0 when the hit hero dies
    int atkBaseHp = 0;      // damage to the other base
    int atkBaseBuff = 0;    // non-zero when a buff on the other base takes the blow
    int reverseDamage = 0;  // damage sent back to the attacker; 0 = none
    int absorbHp = 0;
    std::string hpSource;  // the hit hero's hp-source text after the hit
    FIELDS(RoundEvent_NormalAtk, heroXy, atkHeroXy, atkHeroHp, atkHeroIsDie, atkBaseHp, atkBaseBuff, reverseDamage,
           absorbHp, hpSource)
};

struct RoundEvent_Disconnect : RoundEventRecord<ERoundEventType::Disconnect> {
    std::string userId;  // user id of the player who lost the connection
    FIELDS(RoundEvent_Disconnect, userId)
};

struct RoundEvent_GiveUp : RoundEventRecord<ERoundEventType::GiveUp> {
    std::string userId;  // user id of the player who gives up
    FIELDS(RoundEvent_GiveUp, userId)
};

struct RoundEvent_AddBuff : RoundEventRecord<ERoundEventType::AddBuff> {
    int bySkillId = 0;   // the skill that gives the buff
    int byBuffId = 0;    // a buff behind the event
    std::string heroXy;  // the hero that gives the buff
    Bearer addTarget = Bearer::Hero;
    std::string xy;  // the cell, for target kind 0
    int buffId = 0;
    FIELDS(RoundEvent_AddBuff, bySkillId, byBuffId, heroXy, addTarget, xy, buffId)
};

struct RoundEvent_DelBuff : RoundEventRecord<ERoundEventType::DelBuff> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    Bearer addTarget = Bearer::Hero;
    std::string xy;  // the cell, for target kinds other than 1 and 2
    int buffId = 0;  // the buff that is removed
    FIELDS(RoundEvent_DelBuff, bySkillId, byBuffId, heroXy, addTarget, xy, buffId)
};

struct RoundEvent_ChangeToHero : RoundEventRecord<ERoundEventType::ChangeToHero> {
    int bySkillId = 0;  // the skill behind the change
    int byBuffId = 0;
    std::string heroXy;
    int buffId = 0;                   // the buff that makes the change
    std::vector<FightSlot> slotList;  // one slot per new hero
    FIELDS(RoundEvent_ChangeToHero, bySkillId, byBuffId, heroXy, buffId, slotList)
};

struct RoundEvent_ChangePosition : RoundEventRecord<ERoundEventType::ChangePosition> {
    int bySkillId = 0;  // the skill that moves them
    int byBuffId = 0;
    std::vector<ChangePosition> changeList;  // the moves in order
    FIELDS(RoundEvent_ChangePosition, bySkillId, byBuffId, changeList)
};

struct RoundEvent_AddHp : RoundEventRecord<ERoundEventType::AddHp> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::vector<HeroAddHp> addHpList;  // the heroes in order
    FIELDS(RoundEvent_AddHp, bySkillId, byBuffId, heroXy, addHpList)
};

struct RoundEvent_SecKill : RoundEventRecord<ERoundEventType::SecKill> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::string atkHeroXy;  // the hero that is struck
    int atkHeroHp = 0;      // damage to the struck hero, a change
    int atkHeroIsDie = 0;   // 1 when the struck hero dies
    int reverseDamage = 0;  // damage sent back to the striking hero; 0 = none
    FIELDS(RoundEvent_SecKill, bySkillId, byBuffId, heroXy, atkHeroXy, atkHeroHp, atkHeroIsDie, reverseDamage)
};

struct RoundEvent_Confusion : RoundEventRecord<ERoundEventType::Confusion> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;     // the attacking hero
    std::string atkHeroXy;  // the hero that is hit; empty = none
    int atkHeroHp = 0;      // damage to the hit hero
    int atkHeroIsDie = 0;   // non-zero when the hit hero dies
    int atkBaseHp = 0;      // damage to the other base
    int atkBaseBuff = 0;    // non-zero when a buff on the other base takes the blow
    FIELDS(RoundEvent_Confusion, bySkillId, byBuffId, heroXy, atkHeroXy, atkHeroHp, atkHeroIsDie, atkBaseHp,
           atkBaseBuff)
};

struct RoundEvent_AtkBase : RoundEventRecord<ERoundEventType::AtkBase> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;   // the attacking hero
    int atkBaseHp = 0;    // damage to the other base
    int atkBaseBuff = 0;  // ignored by this record's playback
    FIELDS(RoundEvent_AtkBase, bySkillId, byBuffId, heroXy, atkBaseHp, atkBaseBuff)
};

struct RoundEvent_AddBaseHp : RoundEventRecord<ERoundEventType::AddBaseHp> {
    int bySkillId = 0;
    int byBuffId = 0;   // buff whose base effect is shown
    int addBaseHp = 0;  // hit points added to the mover's base
    int baseHp = 0;
    FIELDS(RoundEvent_AddBaseHp, bySkillId, byBuffId, addBaseHp, baseHp)
};

struct RoundEvent_AtkAll : RoundEventRecord<ERoundEventType::AtkAll> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;                             // the attacking hero of every hit
    RoundEvent_AtkBase atkBase;                     // the hit on the other base
    std::vector<RoundEvent_NormalAtk> atkHeroList;  // one element per hit
    FIELDS(RoundEvent_AtkAll, bySkillId, byBuffId, heroXy, atkBase, atkHeroList)
};

struct RoundEvent_DestroySkill : RoundEventRecord<ERoundEventType::DestroySkill> {
    int bySkillId = 0;  // the skill whose effect runs from heroXy to xy
    int byBuffId = 0;
    std::string heroXy;
    std::string xy;  // the skill piece
    int buffId = 0;
    FIELDS(RoundEvent_DestroySkill, bySkillId, byBuffId, heroXy, xy, buffId)
};

struct RoundEvent_AtkRandom : RoundEventRecord<ERoundEventType::AtkRandom> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;                         // the attacking hero
    std::vector<RoundEvent_NormalAtk> atkList;  // one element per hit; the first names the attacker
    FIELDS(RoundEvent_AtkRandom, bySkillId, byBuffId, heroXy, atkList)
};

struct RoundEvent_SacrificeForBase : RoundEventRecord<ERoundEventType::SacrificeForBase> {
    int bySkillId = 0;  // the skill whose effect is shown on xy
    int byBuffId = 0;
    std::string heroXy;
    std::string xy;     // the sacrificed hero
    int addBaseHp = 0;  // hit points added to the mover's base
    FIELDS(RoundEvent_SacrificeForBase, bySkillId, byBuffId, heroXy, xy, addBaseHp)
};

struct RoundEvent_SacrificeForAtk : RoundEventRecord<ERoundEventType::SacrificeForAtk> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string xy;       // the sacrificed hero
    int atkBaseHp = 0;    // damage to the other base
    int atkBaseBuff = 0;  // non-zero when a buff on the other base takes the blow
    FIELDS(RoundEvent_SacrificeForAtk, bySkillId, byBuffId, xy, atkBaseHp, atkBaseBuff)
};

struct RoundEvent_ShockWave : RoundEventRecord<ERoundEventType::ShockWave> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::string removeList;  // cell list of the pieces that leave the board
    FIELDS(RoundEvent_ShockWave, bySkillId, byBuffId, heroXy, removeList)
};

struct RoundEvent_Cleavage : RoundEventRecord<ERoundEventType::Cleavage> {
    int bySkillId = 0;  // the skill under which the main attack is played
    int byBuffId = 0;
    std::string heroXy;                              // the attacking hero
    RoundEvent_NormalAtk atkTarget;                  // the main attack
    std::vector<RoundEvent_NormalAtk> cleavageList;  // the splash hits after it
    std::string removeList;                          // cell list of pieces removed between attack and splash
    FIELDS(RoundEvent_Cleavage, bySkillId, byBuffId, heroXy, atkTarget, cleavageList, removeList)
};

struct RoundEvent_AddHeroHp : RoundEventRecord<ERoundEventType::AddHeroHp> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;  // the hero that gains
    int addHp = 0;       // hit points added
    FIELDS(RoundEvent_AddHeroHp, bySkillId, byBuffId, heroXy, addHp)
};

struct RoundEvent_DelHp : RoundEventRecord<ERoundEventType::DelHp> {
    int bySkillId = 0;
    int byBuffId = 0;  // the buff that is shown on each hero that survives
    std::string heroXy;
    std::vector<HeroDelHp> delHpList;  // the losses in order
    FIELDS(RoundEvent_DelHp, bySkillId, byBuffId, heroXy, delHpList)
};

struct RoundEvent_CrossRoad : RoundEventRecord<ERoundEventType::CrossRoad> {
    int bySkillId = 0;  // the skill under which the attack is played
    int byBuffId = 0;
    std::string heroXy;      // the attacking hero
    std::string atkHeroXy;   // the hero that is hit first
    int atkHeroHp = 0;       // damage to that hero
    int atkHeroIsDie = 0;    // above 0 when that hero dies
    int atkBaseHp = 0;       // damage to the other base
    int atkBaseBuff = 0;     // non-zero when a buff on the other base takes the blow
    std::string removeList;  // cell list of pieces that leave the board after the attack
    std::string killList;    // cell list of heroes killed next; empty = none
    int addHp = 0;           // hit points the attacking hero gains for each killed hero
    FIELDS(RoundEvent_CrossRoad, bySkillId, byBuffId, heroXy, atkHeroXy, atkHeroHp, atkHeroIsDie, atkBaseHp,
           atkBaseBuff, removeList, killList, addHp)
};

struct RoundEvent_Revive : RoundEventRecord<ERoundEventType::Revive> {
    int bySkillId = 0;  // the skill whose effect is shown on the hero's cell
    int byBuffId = 0;
    FightSlot slot;  // the revived hero
    FIELDS(RoundEvent_Revive, bySkillId, byBuffId, slot)
};

struct RoundEvent_SkillOffset : RoundEventRecord<ERoundEventType::SkillOffset> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    int skillId = 0;  // the skill that is offset
    FIELDS(RoundEvent_SkillOffset, bySkillId, byBuffId, heroXy, skillId)
};

struct RoundEvent_HeroDisappear : RoundEventRecord<ERoundEventType::HeroDisappear> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::string heroList;  // cell list of the heroes that leave
    FIELDS(RoundEvent_HeroDisappear, bySkillId, byBuffId, heroXy, heroList)
};

struct RoundEvent_GuideChat : RoundEventRecord<ERoundEventType::GuideChat> {
    Bearer addTarget = Bearer::Hero;
    std::string xy;
    int guideId = 0;
    FIELDS(RoundEvent_GuideChat, addTarget, xy, guideId)
};

struct RoundEvent_AddBuffList : RoundEventRecord<ERoundEventType::AddBuffList> {
    int bySkillId = 0;
    int byBuffId = 0;                          // a buff behind the event
    std::string heroXy;                        // the hero that gives the buffs
    std::vector<AddBuffListItem> addBuffList;  // the buffs in order
    FIELDS(RoundEvent_AddBuffList, bySkillId, byBuffId, heroXy, addBuffList)
};

struct RoundEvent_ChangeToCommonSprite : RoundEventRecord<ERoundEventType::ChangeToCommonSprite> {
    int bySkillId = 0;  // the skill behind the change
    int byBuffId = 0;
    std::string heroXy;
    int buffId = 0;                   // buff behind the change
    std::vector<FightSlot> slotList;  // the new pieces
    FIELDS(RoundEvent_ChangeToCommonSprite, bySkillId, byBuffId, heroXy, buffId, slotList)
};

struct RoundEvent_Snipe : RoundEventRecord<ERoundEventType::Snipe> {
    int bySkillId = 0;  // the skill under which the shot is played
    int byBuffId = 0;
    std::string heroXy;     // as in RoundEvent_NormalAtk
    std::string atkHeroXy;  // as in RoundEvent_NormalAtk
    int atkHeroHp = 0;      // as in RoundEvent_NormalAtk
    int atkHeroIsDie = 0;   // as in RoundEvent_NormalAtk
    int atkBaseHp = 0;      // as in RoundEvent_NormalAtk
    int atkBaseBuff = 0;    // as in RoundEvent_NormalAtk
    int reverseDamage = 0;  // as in RoundEvent_NormalAtk
    int absorbHp = 0;       // as in RoundEvent_NormalAtk
    std::string hpSource;   // as in RoundEvent_NormalAtk
    FIELDS(RoundEvent_Snipe, bySkillId, byBuffId, heroXy, atkHeroXy, atkHeroHp, atkHeroIsDie, atkBaseHp, atkBaseBuff,
           reverseDamage, absorbHp, hpSource)
};

struct RoundEvent_Destruction : RoundEventRecord<ERoundEventType::Destruction> {
    int bySkillId = 0;  // the skill whose effect runs from the hero to each skill piece
    int byBuffId = 0;
    std::string heroXy;
    std::vector<DestructionSkill> destructionSkillList;  // the skill pieces that go off, in order
    FIELDS(RoundEvent_Destruction, bySkillId, byBuffId, heroXy, destructionSkillList)
};

struct RoundEvent_Chat : RoundEventRecord<ERoundEventType::Chat> {
    std::string chatUserId;  // user id of the player who chats
    int emoji = 0;           // the emoji or phrase id
    FIELDS(RoundEvent_Chat, chatUserId, emoji)
};

struct RoundEvent_ExtraTime : RoundEventRecord<ERoundEventType::ExtraTime> {
    int roundId = 0;
    FIELDS(RoundEvent_ExtraTime, roundId)
};

struct RoundEvent_DestroySprite : RoundEventRecord<ERoundEventType::DestroySprite> {
    std::string xy;
    FIELDS(RoundEvent_DestroySprite, xy)
};

struct RoundEvent_ReleaseTalent : RoundEventRecord<ERoundEventType::ReleaseTalent> {
    Bearer addTarget = Bearer::Hero;
    std::string xy;
    int talentId = 0;
    int effectValue = 0;  // the talent's effect value
    FIELDS(RoundEvent_ReleaseTalent, addTarget, xy, talentId, effectValue)
};

struct RoundEvent_RoundChange : RoundEventRecord<ERoundEventType::RoundChange> {
    int lastRoundId = 0;      // the round that ended
    int roundId = 0;          // the round that begins
    std::string roundUserId;  // user id of the player whose turn begins
    int roundStartTime = 0;
    FIELDS(RoundEvent_RoundChange, lastRoundId, roundId, roundUserId, roundStartTime)
};

// Whether the loser gave the fight up.
enum class EForfeit { None = 0, GaveUp = 1, MissedTurns = 2 };

struct RoundEvent_GameOver : RoundEventRecord<ERoundEventType::GameOver> {
    std::string winnerUserId;
    EForfeit targetGiveUp = EForfeit::None;
    FIELDS(RoundEvent_GameOver, winnerUserId, targetGiveUp)
};

struct RoundEvent_RemoveVertical {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string xy;
    std::string removeList;  // a cell list of removed pieces
    FIELDS(RoundEvent_RemoveVertical, bySkillId, byBuffId, xy, removeList)
};
