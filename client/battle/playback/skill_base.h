#pragma once

#include <map>
#include <string>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/singleton.h"
#include "client/core/system_registry.h"
#include "common/round/records.h"

// Plays what happened in a round, event by event: first the board's model changes, then the views show it. Each event
// has a routine of its own, in one of the files beside this one.
class SkillBase : public SingletonMono<SkillBase>, public IModleProx {
  public:
    std::vector<engine::Ref<piecesprite>> seleckDatas;    // the line of the move that is being played
    engine::Ref<piecesprite> m_LastPieceData;             // its last cell, where the hero will stand
    bool m_IsMoveSkill = false;                           // it held a skill piece
    std::vector<FightSlot> m_slots;                       // new pieces of the refill
    int m_slotsCount = 0;                                 // the next one of them
    std::vector<engine::Ref<piecesprite>> m_PiecesHides;  // cells of dying heroes
    std::map<int, engine::Ref<engine::Node>> m_SelfPartDic, m_EnemyPartDic;  // effects of buffs at a base
    std::map<int, std::vector<engine::Ref<engine::Node>>> m_BaseObj;
    bool m_ColdAttack = true;  // heroes attack in the tutorial's battle

    void OnEnter() override {}
    void Forget() override {}

    // Plays one event to its end.
    engine::Routine SetEvent(RoundEvent round);
    // Effects at the bases back to their pool.
    void DefaultState();
    engine::Vec3 GetBasePos(CampType camp) const;
    void PlaySkill2Fx(int skillId, piecesprite* view, CampType camp);
    // The tutorial's moves and attacks.
    engine::Routine operating(OperatingRspd rspd);
    engine::Routine HeroLocalAttack(std::vector<AttackRspd> data);
    // Cells become heroes; also after a reload.
    engine::Routine ChangeToHeros(std::vector<FightSlot> slots, int skillid, int buffId);

  private:
    // A cell's text to the board's column (0) or row (1), turned by whose turn it is now.
    int GetPos(const std::string& xy, int index) const;
    void PlaySkillHitFx(int skillId, piecesprite* view, CampType camp);
    void PlaySkillhitFx(const std::string& xy, int skillId);
    engine::Routine PlaySkillEvent(std::string startpos, int skillID, std::vector<std::string> target, bool atkbase,
                                   bool rightNow, engine::Action<> callback);
    engine::Routine PlayNormalEvent(int skillId);
    engine::Routine PlayBaseEffect(CampType camp, int buffId);
    engine::Routine piecesMove();
    engine::Routine creatHero(int x, int y, int skillID, bool isRightNow);
    engine::Routine HerosAttack(RoundEvent_NormalAtk atker, int skillID);
    void AddHeroBuffEvent(int x, int y, int buffId, CampType camp);
    engine::Routine TestFight(std::string type);

    // One for each kind of event.
    engine::Routine ERoundMoveList(RoundEvent round);
    engine::Routine ERoundSpriteFill(RoundEvent round);
    engine::Routine ERoundHeroAppear(RoundEvent round);
    engine::Routine ERoundSkillAppear(RoundEvent round);
    engine::Routine ERoundReleaseSkill(RoundEvent round);
    engine::Routine ERoundNormalAtk(RoundEvent round);
    void ERoundGiveUp(RoundEvent round);
    engine::Routine ERoundAddBuff(RoundEvent round);
    engine::Routine ERoundAddBuffList(RoundEvent round);
    engine::Routine ERoundDelBuff(RoundEvent round);
    engine::Routine ERoundChangeToHero(RoundEvent round);
    engine::Routine ERoundChangePosition(RoundEvent round);
    engine::Routine ERoundChangeToCommonSprite(RoundEvent round);
    engine::Routine ERoundAddHp(RoundEvent round);
    engine::Routine ERoundAddHeroHp(RoundEvent round);
    engine::Routine ERoundAddBaseHp(RoundEvent round);
    engine::Routine ERoundDelHp(RoundEvent round);
    engine::Routine ERoundRevive(RoundEvent round);
    engine::Routine ERoundSecKill(RoundEvent round);
    engine::Routine ERoundSnipe(RoundEvent round);
    engine::Routine ERoundCrossRoad(RoundEvent round);
    engine::Routine ERoundCleavage(RoundEvent round);
    engine::Routine ERoundSacrificeForAtk(RoundEvent round);
    engine::Routine ERoundSacrificeForBase(RoundEvent round);
    engine::Routine ERoundConfusion(RoundEvent round);
    engine::Routine ERoundAtkBase(RoundEvent round);
    engine::Routine ERoundAtkAll(RoundEvent round);
    engine::Routine ERoundAtkRandom(RoundEvent round);
    engine::Routine ERoundDestroySkill(RoundEvent round);
    engine::Routine ERoundDestorySprite(RoundEvent round);
    engine::Routine ERoundHeroDisappear(RoundEvent round);
    engine::Routine ERoundShockWave(RoundEvent round);
    engine::Routine ERoundDestruction(RoundEvent round);
    engine::Routine ERoundSkillOffset(RoundEvent round);
    engine::Routine ERoundGuideChat(RoundEvent round);
    engine::Routine ERoundRoundChange(RoundEvent round);
    engine::Routine ERoundGameOver(RoundEvent round);
    engine::Routine ERoundExtraTime(RoundEvent round);
};
