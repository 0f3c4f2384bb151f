#pragma once

#include <map>
#include <string>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/singleton.h"
#include "client/core/system_registry.h"
#include "common/round/records.h"

struct RoleInfo;

// A cell that an event names, as the viewer sees the board. Whatever isn't there, is none.
struct Spot {
    int x = -1, y = -1;

    bool isOnBoard() const { return x >= 0; }
    int index() const { return isOnBoard() ? board::indexOf(x, y) : -1; }
    piecesprite* view() const;
    std::shared_ptr<pieceData> cell() const;
    pieceHeroData* hero() const;
    // In the model; the view follows by itself or is hidden by the caller.
    void put(std::shared_ptr<pieceData> cell) const;
    void clear() const { put(nullptr); }
};

// Plays what happened in a round, event by event: first the board's model changes, then the views show it. What can't
// be shown is skipped; the model changes all the same. Each kind of event has a routine, in one of the files beside
// this one.
class SkillBase : public SingletonMono<SkillBase>, public IModleProx {
  public:
    std::vector<engine::Ref<piecesprite>> m_PiecesHides;                     // cells of dying heroes
    std::map<int, engine::Ref<engine::Node>> m_SelfPartDic, m_EnemyPartDic;  // effects of buffs at a base
    std::map<int, std::vector<engine::Ref<engine::Node>>> m_BaseObj;
    bool m_ColdAttack = true;  // heroes attack in the tutorial's battle
    bool lostEvent = false;    // one couldn't be read: the board must be asked for again

    void OnEnter() override {}
    void Forget() override {}  // all of it is a fight's, not a player's

    // Plays one event to its end.
    engine::Routine SetEvent(RoundEvent round);
    // Effects at the bases back to their pool.
    void DefaultState();
    // Of the base's picture on the screen, in the scene.
    engine::Vec3 GetBasePos(CampType camp) const;
    // A skill's second effect, on a cell or at a base.
    void PlaySkill2Fx(int skillId, piecesprite* view, CampType camp);
    // The tutorial's moves and attacks.
    engine::Routine operating(OperatingRspd rspd);
    engine::Routine HeroLocalAttack(std::vector<AttackRspd> data);
    // Cells become heroes; also after a reload.
    engine::Routine ChangeToHeros(std::vector<FightSlot> slots, int skillid, int buffId);

  private:
    static engine::Routine PlayAny(RoundEvent round);
    template <class T>
    static engine::Routine Play(RoundEvent round, engine::Routine (SkillBase::*event)(T));
    engine::Routine TestFight(int eventType);

    // A cell's text, turned by whose turn it is now.
    static Spot GetPos(const std::string& xy);
    static std::vector<Spot> GetPosList(const std::string& cells);
    static std::string column(const std::string& xy);
    // The side whose turn it is, and the other one.
    static RoleInfo& mover();
    static RoleInfo& rival();
    static CampType moverCamp();
    static CampType rivalCamp();
    static void ChangeBaseHp(RoleInfo& base, int by);

    void PlaySkillHitFx(int skillId, piecesprite* view, CampType camp);
    engine::Routine PlaySkillEvent(Spot from, int skillID, std::vector<Spot> targets = {});
    void PlaySkillNow(Spot from, int skillID, std::vector<Spot> targets = {});
    // Ends when the skill has reached its target.
    engine::Routine PlaySkillUntilItLands(Spot from, int skillID, Spot target);
    engine::Routine PlayNormalEvent(int skillId);
    // A light goes from the caster to each other hero whom he means.
    engine::Routine SendLights(Spot from, std::vector<Spot> to);
    engine::Routine PlayBaseEffect(CampType camp, int buffId);

    // Moves.
    engine::Routine ERoundMoveList(RoundEvent_MoveList move);
    engine::Routine ERoundSpriteFill(RoundEvent_SpriteFill fill);
    engine::Routine ERoundHeroAppear(RoundEvent_HeroAppear birth);
    engine::Routine ERoundSkillAppear(RoundEvent_SkillAppear piece);  // nothing to see
    engine::Routine ERoundReleaseSkill(RoundEvent_ReleaseSkill release);
    engine::Routine ShowLine(std::vector<engine::Ref<piecesprite>> line);
    std::shared_ptr<pieceData> GetPiece();
    engine::Routine piecesMove();
    engine::Routine creatHero(Spot at, int skillID, bool isRightNow);
    engine::Routine ShowCutIn(engine::Ref<piecesprite> view, int heroId);
    void CreateSkillPieces(const FightSlot& slot);

    // Attacks.
    engine::Routine ERoundNormalAtk(RoundEvent_NormalAtk attack);
    engine::Routine ERoundConfusion(RoundEvent_Confusion attack);
    engine::Routine ERoundAtkBase(RoundEvent_AtkBase attack);
    engine::Routine ERoundAtkAll(RoundEvent_AtkAll attack);
    engine::Routine ERoundAtkRandom(RoundEvent_AtkRandom attack);
    AttackRspd Apply(const RoundEvent_NormalAtk& attack, int skillID);
    engine::Routine HerosAttack(RoundEvent_NormalAtk attack, int skillID);
    engine::Routine PVPHeroAttack(AttackRspd data);
    engine::Routine PVPHeroAttackAll(std::vector<AttackRspd> data);
    void HitBack(Spot attacker, int damage);
    engine::Routine BaseAtkHeroEvent(engine::Ref<piecesprite> target, int skillId, CampType camp);
    // Leaves the model now and the board when he has fallen.
    void Die(Spot at, int attacker = 0);
    void Hurt(Spot at, int damage, bool dies);

    // Strikes.
    engine::Routine ERoundSecKill(RoundEvent_SecKill strike);
    engine::Routine ERoundSnipe(RoundEvent_Snipe shot);
    engine::Routine ERoundCrossRoad(RoundEvent_CrossRoad sweep);
    engine::Routine ERoundCleavage(RoundEvent_Cleavage swing);
    engine::Routine ERoundSacrificeForAtk(RoundEvent_SacrificeForAtk sacrifice);
    engine::Routine ERoundSacrificeForBase(RoundEvent_SacrificeForBase sacrifice);

    // Buffs.
    engine::Routine ERoundAddBuff(RoundEvent_AddBuff buff);
    engine::Routine ERoundAddBuffList(RoundEvent_AddBuffList buffs);
    engine::Routine ERoundDelBuff(RoundEvent_DelBuff buff);
    void AddHeroBuffEvent(Spot at, int buffId);
    void AddBaseBuff(bool ownBase, int buffId);

    // Hit points.
    engine::Routine ERoundAddHp(RoundEvent_AddHp heal);
    engine::Routine ERoundAddHeroHp(RoundEvent_AddHeroHp heal);
    engine::Routine ERoundAddBaseHp(RoundEvent_AddBaseHp heal);
    engine::Routine ERoundDelHp(RoundEvent_DelHp loss);
    engine::Routine ERoundRevive(RoundEvent_Revive revival);

    // Pieces and places.
    engine::Routine ERoundChangeToHero(RoundEvent_ChangeToHero change);
    engine::Routine ERoundChangePosition(RoundEvent_ChangePosition change);
    engine::Routine ERoundChangeToCommonSprite(RoundEvent_ChangeToCommonSprite change);
    engine::Routine RebuildHeros(std::vector<FightSlot> slots);
    engine::Routine ERoundDestroySkill(RoundEvent_DestroySkill blast);
    engine::Routine ERoundDestorySprite(RoundEvent_DestroySprite blast);
    engine::Routine ERoundHeroDisappear(RoundEvent_HeroDisappear leaving);
    engine::Routine ERoundShockWave(RoundEvent_ShockWave wave);
    engine::Routine ERoundDestruction(RoundEvent_Destruction blast);
    engine::Routine Explode(Spot from, int skillId, DestructionSkill piece);
    engine::Routine ERoundSkillOffset(RoundEvent_SkillOffset skill);
    void Remove(Spot at, float seconds);

    // Rounds.
    engine::Routine ERoundDisconnect();
    engine::Routine ERoundGiveUp(RoundEvent_GiveUp surrender);
    engine::Routine ERoundGuideChat(RoundEvent_GuideChat chat);
    engine::Routine ERoundRoundChange(RoundEvent_RoundChange change);
    engine::Routine ERoundGameOver(RoundEvent_GameOver end);
    engine::Routine ERoundExtraTime(RoundEvent_ExtraTime extra);

    std::vector<engine::Ref<piecesprite>> seleckDatas;  // the line of the move that is being played
    engine::Ref<piecesprite> m_LastPieceData;           // its last cell, where the hero will stand
    std::vector<FightSlot> m_slots;                     // new pieces of the refill
    size_t m_slotsCount = 0;                            // the next one of them
};
