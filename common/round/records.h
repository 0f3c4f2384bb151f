#pragma once

#include "common/wire/message.h"

struct RoundData {
    int roundId = 0;          // number of the current round
    int roundState = 0;       // ERoundState: RoundPrepare 0, Rounding 1, RoundEnd 2
    int roundEventId = 0;     // sequence number of the newest round event
    std::string roundUserId;  // user id of the player whose turn it is
    int roundStartTime = 0;
    int roundRemainTime = 0;  // seconds left in the current turn
    int roundTimeout = 0;     // the turn's time-out
    FIELDS(RoundData, roundId, roundState, roundEventId, roundUserId, roundStartTime, roundRemainTime, roundTimeout)
};

struct RoundEvent {
    int eventType = 0;         // ERoundEventType; picks the typed record by its eventType
    std::string eventDataStr;  // JSON text of the typed record, short keys
    FIELDS(RoundEvent, eventType, eventDataStr)
};

struct FightSlot {
    std::string xy;      // the cell, "x_y"
    int spriteType = 0;  // ESpriteType: ColourPiece 0, CommonPiece 1, Hero 2, Skill 3
    int colour = 0;      // PieceType: green 1, red 2, blue 3, yellow 4
    int hp = 0;          // hero: hit points, an absolute value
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
    int addTarget = 0;  // 0 cell, 1 mover's base, 2 other base, 3 and 4 piece
    std::string xy;     // the cell, for target kinds 0, 3 and 4
    int buffId = 0;
    FIELDS(AddBuffListItem, addTarget, xy, buffId)
};

struct RoundEvent_MoveList : RoundEventRecord<1> {
    int bySkillId = 0;  // the skill that made the move; 0 = drawn by a player
    int byBuffId = 0;
    std::string moveList;  // cell list of the line, "x_y" joined by ","
    FIELDS(RoundEvent_MoveList, bySkillId, byBuffId, moveList)
};

struct RoundEvent_SpriteFill : RoundEventRecord<2> {
    std::vector<FightSlot> slotList;  // the refill pieces in order; only spriteType and colour read
    FIELDS(RoundEvent_SpriteFill, slotList)
};

struct RoundEvent_HeroAppear : RoundEventRecord<3> {
    FightSlot slot;  // the new hero
    int byBuffId = 0;
    FightSlot skillSlot;  // skill piece that comes with the hero; skillId 0 = none
    FIELDS(RoundEvent_HeroAppear, slot, byBuffId, skillSlot)
};

struct RoundEvent_SkillAppear : RoundEventRecord<4> {
    FightSlot slot;  // the skill piece
    FIELDS(RoundEvent_SkillAppear, slot)
};

struct RoundEvent_ReleaseSkill : RoundEventRecord<5> {
    int skillId = 0;        // the released skill
    std::string genHeroXy;  // the hero that releases it; may be empty
    FIELDS(RoundEvent_ReleaseSkill, skillId, genHeroXy)
};

struct RoundEvent_SkillAtk : RoundEventRecord<6> {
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

struct RoundEvent_NormalAtk : RoundEventRecord<7> {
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

struct RoundEvent_Disconnect : RoundEventRecord<8> {
    std::string userId;  // user id of the player who lost the connection
    FIELDS(RoundEvent_Disconnect, userId)
};

struct RoundEvent_GiveUp : RoundEventRecord<9> {
    std::string userId;  // user id of the player who gives up
    FIELDS(RoundEvent_GiveUp, userId)
};

struct RoundEvent_AddBuff : RoundEventRecord<10> {
    int bySkillId = 0;   // the skill that gives the buff
    int byBuffId = 0;    // a buff behind the event
    std::string heroXy;  // the hero that gives the buff
    int addTarget = 0;   // 0 the cell xy, 1 mover's base, else other base
    std::string xy;      // the cell, for target kind 0
    int buffId = 0;
    FIELDS(RoundEvent_AddBuff, bySkillId, byBuffId, heroXy, addTarget, xy, buffId)
};

struct RoundEvent_DelBuff : RoundEventRecord<11> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    int addTarget = 0;  // 0 hero, 1 mover's base, 2 other base, else piece
    std::string xy;     // the cell, for target kinds other than 1 and 2
    int buffId = 0;     // the buff that is removed
    FIELDS(RoundEvent_DelBuff, bySkillId, byBuffId, heroXy, addTarget, xy, buffId)
};

struct RoundEvent_ChangeToHero : RoundEventRecord<12> {
    int bySkillId = 0;  // the skill behind the change
    int byBuffId = 0;
    std::string heroXy;
    int buffId = 0;                   // the buff that makes the change
    std::vector<FightSlot> slotList;  // one slot per new hero
    FIELDS(RoundEvent_ChangeToHero, bySkillId, byBuffId, heroXy, buffId, slotList)
};

struct RoundEvent_ChangePosition : RoundEventRecord<13> {
    int bySkillId = 0;  // the skill that moves them
    int byBuffId = 0;
    std::vector<ChangePosition> changeList;  // the moves in order
    FIELDS(RoundEvent_ChangePosition, bySkillId, byBuffId, changeList)
};

struct RoundEvent_AddHp : RoundEventRecord<14> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::vector<HeroAddHp> addHpList;  // the heroes in order
    FIELDS(RoundEvent_AddHp, bySkillId, byBuffId, heroXy, addHpList)
};

struct RoundEvent_SecKill : RoundEventRecord<15> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::string atkHeroXy;  // the hero that is struck
    int atkHeroHp = 0;      // damage to the struck hero, a change
    int atkHeroIsDie = 0;   // 1 when the struck hero dies
    int reverseDamage = 0;  // damage sent back to the striking hero; 0 = none
    FIELDS(RoundEvent_SecKill, bySkillId, byBuffId, heroXy, atkHeroXy, atkHeroHp, atkHeroIsDie, reverseDamage)
};

struct RoundEvent_Confusion : RoundEventRecord<16> {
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

struct RoundEvent_AtkBase : RoundEventRecord<18> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;   // the attacking hero
    int atkBaseHp = 0;    // damage to the other base
    int atkBaseBuff = 0;  // ignored by this record's playback
    FIELDS(RoundEvent_AtkBase, bySkillId, byBuffId, heroXy, atkBaseHp, atkBaseBuff)
};

struct RoundEvent_AddBaseHp : RoundEventRecord<19> {
    int bySkillId = 0;
    int byBuffId = 0;   // buff whose base effect is shown
    int addBaseHp = 0;  // hit points added to the mover's base
    int baseHp = 0;
    FIELDS(RoundEvent_AddBaseHp, bySkillId, byBuffId, addBaseHp, baseHp)
};

struct RoundEvent_AtkAll : RoundEventRecord<20> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;                             // the attacking hero of every hit
    RoundEvent_AtkBase atkBase;                     // the hit on the other base
    std::vector<RoundEvent_NormalAtk> atkHeroList;  // one element per hit
    FIELDS(RoundEvent_AtkAll, bySkillId, byBuffId, heroXy, atkBase, atkHeroList)
};

struct RoundEvent_DestroySkill : RoundEventRecord<21> {
    int bySkillId = 0;  // the skill whose effect runs from heroXy to xy
    int byBuffId = 0;
    std::string heroXy;
    std::string xy;  // the skill piece
    int buffId = 0;
    FIELDS(RoundEvent_DestroySkill, bySkillId, byBuffId, heroXy, xy, buffId)
};

struct RoundEvent_AtkRandom : RoundEventRecord<23> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;                         // the attacking hero
    std::vector<RoundEvent_NormalAtk> atkList;  // one element per hit; the first names the attacker
    FIELDS(RoundEvent_AtkRandom, bySkillId, byBuffId, heroXy, atkList)
};

struct RoundEvent_SacrificeForBase : RoundEventRecord<24> {
    int bySkillId = 0;  // the skill whose effect is shown on xy
    int byBuffId = 0;
    std::string heroXy;
    std::string xy;     // the sacrificed hero
    int addBaseHp = 0;  // hit points added to the mover's base
    FIELDS(RoundEvent_SacrificeForBase, bySkillId, byBuffId, heroXy, xy, addBaseHp)
};

struct RoundEvent_SacrificeForAtk : RoundEventRecord<25> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string xy;       // the sacrificed hero
    int atkBaseHp = 0;    // damage to the other base
    int atkBaseBuff = 0;  // non-zero when a buff on the other base takes the blow
    FIELDS(RoundEvent_SacrificeForAtk, bySkillId, byBuffId, xy, atkBaseHp, atkBaseBuff)
};

struct RoundEvent_ShockWave : RoundEventRecord<26> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::string removeList;  // cell list of the pieces that leave the board
    FIELDS(RoundEvent_ShockWave, bySkillId, byBuffId, heroXy, removeList)
};

struct RoundEvent_Cleavage : RoundEventRecord<27> {
    int bySkillId = 0;  // the skill under which the main attack is played
    int byBuffId = 0;
    std::string heroXy;                              // the attacking hero
    RoundEvent_NormalAtk atkTarget;                  // the main attack
    std::vector<RoundEvent_NormalAtk> cleavageList;  // the splash hits after it
    std::string removeList;                          // cell list of pieces removed between attack and splash
    FIELDS(RoundEvent_Cleavage, bySkillId, byBuffId, heroXy, atkTarget, cleavageList, removeList)
};

struct RoundEvent_AddHeroHp : RoundEventRecord<28> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;  // the hero that gains
    int addHp = 0;       // hit points added
    FIELDS(RoundEvent_AddHeroHp, bySkillId, byBuffId, heroXy, addHp)
};

struct RoundEvent_DelHp : RoundEventRecord<29> {
    int bySkillId = 0;
    int byBuffId = 0;  // the buff that is shown on each hero that survives
    std::string heroXy;
    std::vector<HeroDelHp> delHpList;  // the losses in order
    FIELDS(RoundEvent_DelHp, bySkillId, byBuffId, heroXy, delHpList)
};

struct RoundEvent_CrossRoad : RoundEventRecord<30> {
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

struct RoundEvent_Revive : RoundEventRecord<31> {
    int bySkillId = 0;  // the skill whose effect is shown on the hero's cell
    int byBuffId = 0;
    FightSlot slot;  // the revived hero
    FIELDS(RoundEvent_Revive, bySkillId, byBuffId, slot)
};

struct RoundEvent_SkillOffset : RoundEventRecord<32> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    int skillId = 0;  // the skill that is offset
    FIELDS(RoundEvent_SkillOffset, bySkillId, byBuffId, heroXy, skillId)
};

struct RoundEvent_HeroDisappear : RoundEventRecord<33> {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string heroXy;
    std::string heroList;  // cell list of the heroes that leave
    FIELDS(RoundEvent_HeroDisappear, bySkillId, byBuffId, heroXy, heroList)
};

struct RoundEvent_GuideChat : RoundEventRecord<34> {
    int addTarget = 0;  // 0 cell, 1 mover's base, 2 other base, 3 and 4 piece
    std::string xy;
    int guideId = 0;
    FIELDS(RoundEvent_GuideChat, addTarget, xy, guideId)
};

struct RoundEvent_AddBuffList : RoundEventRecord<35> {
    int bySkillId = 0;
    int byBuffId = 0;                          // a buff behind the event
    std::string heroXy;                        // the hero that gives the buffs
    std::vector<AddBuffListItem> addBuffList;  // the buffs in order
    FIELDS(RoundEvent_AddBuffList, bySkillId, byBuffId, heroXy, addBuffList)
};

struct RoundEvent_ChangeToCommonSprite : RoundEventRecord<36> {
    int bySkillId = 0;  // the skill behind the change
    int byBuffId = 0;
    std::string heroXy;
    int buffId = 0;                   // buff behind the change
    std::vector<FightSlot> slotList;  // the new pieces
    FIELDS(RoundEvent_ChangeToCommonSprite, bySkillId, byBuffId, heroXy, buffId, slotList)
};

struct RoundEvent_Snipe : RoundEventRecord<37> {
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

struct RoundEvent_Destruction : RoundEventRecord<38> {
    int bySkillId = 0;  // the skill whose effect runs from the hero to each skill piece
    int byBuffId = 0;
    std::string heroXy;
    std::vector<DestructionSkill> destructionSkillList;  // the skill pieces that go off, in order
    FIELDS(RoundEvent_Destruction, bySkillId, byBuffId, heroXy, destructionSkillList)
};

struct RoundEvent_Chat : RoundEventRecord<39> {
    std::string chatUserId;  // user id of the player who chats
    int emoji = 0;           // the emoji or phrase id
    FIELDS(RoundEvent_Chat, chatUserId, emoji)
};

struct RoundEvent_ExtraTime : RoundEventRecord<40> {
    int roundId = 0;
    FIELDS(RoundEvent_ExtraTime, roundId)
};

struct RoundEvent_DestroySprite : RoundEventRecord<41> {
    std::string xy;
    FIELDS(RoundEvent_DestroySprite, xy)
};

struct RoundEvent_ReleaseTalent : RoundEventRecord<50> {
    int addTarget = 0;  // 0 cell, 1 mover's base, 2 other base, 3 and 4 piece
    std::string xy;
    int talentId = 0;
    int effectValue = 0;  // the talent's effect value
    FIELDS(RoundEvent_ReleaseTalent, addTarget, xy, talentId, effectValue)
};

struct RoundEvent_RoundChange : RoundEventRecord<98> {
    int lastRoundId = 0;      // the round that ended
    int roundId = 0;          // the round that begins
    std::string roundUserId;  // user id of the player whose turn begins
    int roundStartTime = 0;
    FIELDS(RoundEvent_RoundChange, lastRoundId, roundId, roundUserId, roundStartTime)
};

struct RoundEvent_GameOver : RoundEventRecord<99> {
    std::string winnerUserId;
    int targetGiveUp = 0;  // above 0 when the loser gave up
    FIELDS(RoundEvent_GameOver, winnerUserId, targetGiveUp)
};

struct RoundEvent_RemoveVertical {
    int bySkillId = 0;
    int byBuffId = 0;
    std::string xy;
    std::string removeList;  // a cell list of removed pieces
    FIELDS(RoundEvent_RemoveVertical, bySkillId, byBuffId, xy, removeList)
};
