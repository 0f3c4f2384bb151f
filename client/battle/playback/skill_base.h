#pragma once

#include <map>
#include <string>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/singleton.h"
#include "client/core/system_registry.h"
#include "common/round/records.h"

struct RoleInfo;

// The position of a cell that a fight event mentions, as column and row on the player's screen. A default Spot isn't on
// the board: its view, piece and hero are null.
struct Spot {
    int x = -1, y = -1;

    bool isOnBoard() const { return x >= 0; }
    int index() const { return isOnBoard() ? board::indexOf(x, y) : -1; }
    piecesprite* view() const;
    std::shared_ptr<pieceData> cell() const;
    pieceHeroData* hero() const;
    // Change the model only. The caller updates or hides the view.
    void put(std::shared_ptr<pieceData> cell) const;
    void clear() const { put(nullptr); }
};

// Plays the events of a round, one after the other. An event first changes the board's model, and the views then show
// the change. If something can't be shown, the model still changes. Each kind of event has its own routine, in one of
// the files of this folder. The player whose turn it is is called the mover.
class SkillBase : public SingletonMono<SkillBase>, public IModleProx {
  public:
    std::vector<engine::Ref<piecesprite>> m_PiecesHides;                     // views of dying heroes
    std::map<int, engine::Ref<engine::Node>> m_SelfPartDic, m_EnemyPartDic;  // effects of buffs at the bases
    bool m_ColdAttack = true;  // whether heroes attack in the tutorial's first fight
    bool lostEvent = false;    // an event couldn't be read, so the board must be reloaded

    void OnEnter() override {}
    void Forget() override {}  // the data belongs to a fight, not to a player

    // Plays one event to its end.
    engine::Routine SetEvent(RoundEvent round);
    // Returns the buffs' effects at the bases to their pool.
    void DefaultState();
    // Returns the position of a base's picture, converted from the UI to the scene.
    engine::Vec3 GetBasePos(CampType camp) const;
    // Shows a skill's second effect on a cell, or at the base of `camp` if there is no view.
    void PlaySkill2Fx(int skillId, piecesprite* view, CampType camp);
    // Play the moves and attacks of the tutorial's first fight.
    engine::Routine operating(OperatingRspd rspd);
    engine::Routine HeroLocalAttack(std::vector<AttackRspd> data);
    // Turns pieces into heroes. Also places the heroes after a reload.
    engine::Routine ChangeToHeros(std::vector<FightSlot> slots, int skillid, int buffId);

  private:
    static engine::Routine PlayAny(RoundEvent round);
    template <class T>
    static engine::Routine Play(RoundEvent round, engine::Routine (SkillBase::*event)(T));
    engine::Routine TestFight(int eventType);

    // Reads a cell such as "3_7". Mirrors it in the rival's turn, because events name cells as the rival sees them
    // then.
    static Spot GetPos(const std::string& xy);
    static std::vector<Spot> GetPosList(const std::string& cells);
    static std::string column(const std::string& xy);
    // The data of the mover, and of the other player.
    static RoleInfo& mover();
    static RoleInfo& rival();
    static CampType moverCamp();
    static CampType rivalCamp();
    static void ChangeBaseHp(RoleInfo& base, int by);

    void PlaySkillHitFx(int skillId, piecesprite* view, CampType camp);
    engine::Routine PlaySkillEvent(Spot from, int skillID, std::vector<Spot> targets = {});
    void PlaySkillNow(Spot from, int skillID, std::vector<Spot> targets = {});
    // Ends when the skill has reached its target, after 1.5 seconds at most.
    engine::Routine PlaySkillUntilItLands(Spot from, int skillID, Spot target);
    engine::Routine PlayNormalEvent(int skillId);
    // Sends a light from the caster to each other hero in the list.
    engine::Routine SendLights(Spot from, std::vector<Spot> to);
    engine::Routine PlayBaseEffect(CampType camp, int buffId);

    // Lines, new pieces and heroes, and cast skills (moves.cpp).
    engine::Routine ERoundMoveList(RoundEvent_MoveList move);
    engine::Routine ERoundSpriteFill(RoundEvent_SpriteFill fill);
    engine::Routine ERoundHeroAppear(RoundEvent_HeroAppear birth);
    engine::Routine ERoundSkillAppear(RoundEvent_SkillAppear piece);
    engine::Routine ERoundReleaseSkill(RoundEvent_ReleaseSkill release);
    engine::Routine ShowLine(std::vector<engine::Ref<piecesprite>> line);
    std::shared_ptr<pieceData> GetPiece();
    engine::Routine piecesMove();
    engine::Routine creatHero(Spot at, int skillID, bool isRightNow);
    engine::Routine ShowCutIn(engine::Ref<piecesprite> view, int heroId, bool isLater);
    void CreateSkillPieces(const FightSlot& slot);

    // Attacks of heroes (attacks.cpp).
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
    // Removes a hero from the model immediately, and from the screen when their death has been shown.
    void Die(Spot at, int attacker = 0);
    void Hurt(Spot at, int damage, bool dies);

    // Skills that attack a single hero, and heroes who sacrifice themselves (strikes.cpp).
    engine::Routine ERoundSecKill(RoundEvent_SecKill strike);
    engine::Routine ERoundSnipe(RoundEvent_Snipe shot);
    engine::Routine ERoundCrossRoad(RoundEvent_CrossRoad sweep);
    engine::Routine ERoundCleavage(RoundEvent_Cleavage swing);
    engine::Routine ERoundSacrificeForAtk(RoundEvent_SacrificeForAtk sacrifice);
    engine::Routine ERoundSacrificeForBase(RoundEvent_SacrificeForBase sacrifice);

    // Buffs of heroes and bases (buffs.cpp).
    engine::Routine ERoundAddBuff(RoundEvent_AddBuff buff);
    engine::Routine ERoundAddBuffList(RoundEvent_AddBuffList buffs);
    engine::Routine ERoundDelBuff(RoundEvent_DelBuff buff);
    void AddHeroBuffEvent(Spot at, int buffId);
    void AddBaseBuff(bool ownBase, int buffId);

    // Healing, hit points lost without an attack, and revived heroes (healing.cpp).
    engine::Routine ERoundAddHp(RoundEvent_AddHp heal);
    engine::Routine ERoundAddHeroHp(RoundEvent_AddHeroHp heal);
    engine::Routine ERoundAddBaseHp(RoundEvent_AddBaseHp heal);
    engine::Routine ERoundDelHp(RoundEvent_DelHp loss);
    engine::Routine ERoundRevive(RoundEvent_Revive revival);

    // Skills that change or move pieces and heroes (changes.cpp).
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

    // Turns, surrender, extra time and the end of a fight (rounds.cpp).
    engine::Routine ERoundDisconnect();
    engine::Routine ERoundGiveUp(RoundEvent_GiveUp surrender);
    engine::Routine ERoundGuideChat(RoundEvent_GuideChat chat);
    engine::Routine ERoundRoundChange(RoundEvent_RoundChange change);
    engine::Routine ERoundGameOver(RoundEvent_GameOver end);
    engine::Routine ERoundExtraTime(RoundEvent_ExtraTime extra);

    std::vector<engine::Ref<piecesprite>> seleckDatas;  // the line that is being played
    engine::Ref<piecesprite> m_LastPieceData;           // the last piece of this line, where the hero will appear
    std::vector<FightSlot> m_slots;                     // new pieces that refill the board
    size_t m_slotsCount = 0;                            // index of the next one to use
};
