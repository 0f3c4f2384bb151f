#pragma once

#include <map>
#include <string>
#include <vector>

#include "client/battle/board/piece_data.h"
#include "client/core/constructed.h"
#include "engine/base/math.h"
#include "engine/scene/behaviour.h"

namespace engine {
class Animator;
class Figure;
}  // namespace engine
class piecesprite;

// The model of a hero, with its animations, attacks, hits and buffs. Models are pooled by hero id.
class HeroBase : public engine::Behaviour {
  public:
    HeroBase() { constructed(this); }

    int heroid = 0;
    engine::Ref<engine::Animator> mAnimator;
    engine::Ref<engine::Node> m_Shadow;
    bool m_IsIceState = false, m_IsPlayStand = false;

    void PlayHeroAnima(const std::string& trigger);
    void ResetShadowPos();
    void onBirth();
    void onStandBy();
    void PlaySkillAnimator(int action);  // 1: attack
    void onAttack();
    engine::Routine onHit(int atkHero, engine::Ref<engine::Node> at, int skillId);
    void onDie(int atkHero, engine::Node* at);
    void onAddHp() {}

    // Show the hero's attack: turn to the target, attack, turn back. HeroAttack() only shows it. The others also show
    // the damage.
    engine::Routine HeroAttack(CampType camp, int index, int hp, int skillId, engine::Ref<piecesprite> view);
    engine::Routine HeroKDEAttacks(AttackRspd data, CampType camp, engine::Ref<piecesprite> view);
    void HeroAttacks(const AttackRspd& data, CampType camp, piecesprite* view);
    engine::Routine HeroAttacks(std::vector<AttackRspd> list, CampType camp, engine::Ref<piecesprite> view);

    void AddBuff(int id, engine::Node* at);
    void RemoveBuff(int id);
    void RemoveHeroAllBUff();
    // Places the effects of buffs in front of the model, whichever way it is turned.
    void TurnBuffsToViewer();

  protected:
    void start() override;

  private:
    engine::Figure* figure() const;
    void SetWhole();
    void ShowHit(int atkHero, engine::Node* at);
    engine::Routine SetDeath();
    engine::Routine TurnBack(engine::Ref<piecesprite> view, double pause);
    void SetNewMaterial();
    void FreeShadow();
    void StandUpright(piecesprite* view);
    void Land(const AttackRspd& attack);

    std::map<int, engine::Ref<engine::Node>> m_BuffDic;  // effects of the hero's buffs
};
