// Animations and buffs of a hero's model. Its attacks are in hero_attacks.cpp.
#include "client/battle/board/hero_base.h"

#include <algorithm>
#include <cmath>

#include "client/battle/board/battle_assets.h"
#include "client/battle/board/effects.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/piecesprite.h"
#include "client/config/hero_config.h"
#include "client/config/skill_config.h"
#include "client/core/logger.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "common/tables/skill_names.h"
#include "engine/base/clock.h"
#include "engine/scene/node.h"
#include "engine/toolkit/figure.h"

using engine::Node;
using engine::Vec3;

// Shader value of the fade: 0 is whole, 1 is gone.
static constexpr const char* dissolveAmount = "_DissolveAmount";

// Falls back to an empty row that lives as long as the program, so callers can read fields without
// a null check.
static const Heroconfig& heroRow(int hero) {
    static const Heroconfig none;
    const Heroconfig* row = HeroconfigManager::Instance().GetConfig(hero);
    return row ? *row : none;
}

void HeroBase::start() {
    PATCHABLE(HeroBase::start);
    // Lets onStandBy() play the standing animation once for this model.
    m_IsPlayStand = false;
    ResetShadowPos();
}

engine::Figure* HeroBase::figure() const {
    PATCHABLE(HeroBase::figure);
    return node()->findInTree<engine::Figure>(true);
}

// Undoes the fade of SetDeath(), which would otherwise remain when a pooled model is used again.
void HeroBase::SetWhole() {
    PATCHABLE(HeroBase::SetWhole);
    if (engine::Figure* body = figure()) body->setFloat(dissolveAmount, 0);
}

void HeroBase::PlayHeroAnima(const std::string& trigger) {
    PATCHABLE(HeroBase::PlayHeroAnima, trigger);
    if (!mAnimator) mAnimator = node()->findInTree<engine::Animator>();
    if (!mAnimator) return;
    // This also sets a frozen hero moving again, so onHit() doesn't call it in the ice state.
    mAnimator->setEnabled(true);
    mAnimator->setTrigger(trigger);
}

void HeroBase::ResetShadowPos() {
    PATCHABLE(HeroBase::ResetShadowPos);
    // Looked up once and kept: while FreeShadow() has it elsewhere, it isn't a child of this node.
    if (!m_Shadow) m_Shadow = node()->child("shadow");
    Node* holder = node()->parent() ? node()->parent()->parent() : nullptr;
    if (!m_Shadow || !holder) return;
    // Keep the shadow flat on the ground, whichever way the model is turned.
    m_Shadow->setParent(holder, true);
    m_Shadow->setLocalPosition({0, 0, 1});
    // The angles are cleared under the holder, not under the model, so the model's own turn
    // doesn't tilt the shadow. Moving it back keeps that direction.
    m_Shadow->setLocalEuler({});
    m_Shadow->setParent(node(), true);
    m_Shadow->setLocalPosition({});
    // Set last, because changing the parent can alter the local scale.
    m_Shadow->setLocalScale({3.5f, 6.2f, 2});
}

// Resets what an earlier use of the model may have left: the fade, the ice state, a stopped
// animator and a hidden shadow.
void HeroBase::onBirth() {
    PATCHABLE(HeroBase::onBirth);
    if (GamePlayController::isInBattle) MusicManager::inst().PlaySound(heroRow(heroid).sound_stand);
    SetWhole();
    m_IsIceState = false;
    if (mAnimator) mAnimator->setEnabled(true);
    ResetShadowPos();
    if (m_Shadow) m_Shadow->setActive(true);
}

void HeroBase::onStandBy() {
    PATCHABLE(HeroBase::onStandBy);
    // Later calls do nothing, so StandUpright() can call this after each attack without restarting
    // the animation.
    if (m_IsPlayStand) return;
    SetWhole();
    PlayHeroAnima("IsStand");
    m_IsPlayStand = true;
}

void HeroBase::PlaySkillAnimator(int action) {
    PATCHABLE(HeroBase::PlaySkillAnimator, action);
    constexpr int strikes = 1;
    if (action == strikes) return onAttack();
    // A hero with buffs keeps their present animation. Unlike onStandBy(), the lines below replay
    // the standing animation on each call.
    if (!m_BuffDic.empty()) return;
    SetWhole();
    PlayHeroAnima("IsStand");
}

void HeroBase::onAttack() {
    PATCHABLE(HeroBase::onAttack);
    MusicManager::inst().PlaySound(heroRow(heroid).sound_atk);
    PlayHeroAnima("IsAtk");
}

void HeroBase::ShowHit(int atkHero, Node* at) {
    PATCHABLE(HeroBase::ShowHit, atkHero, at);
    // Ids of 0 or less mean that no hero caused the hit, so there is no effect to show.
    const Hero* attacker = atkHero > 0 ? HerosInfo::inst().getHeroInfoByID(atkHero) : nullptr;
    if (!attacker || !at) return;
    Node* hit = effects::spawn(atkHero, FightRecType::HeroBeHitFx, attacker->AtkhitPrefab, node());
    hit->setPosition(at->position());
    effects::drawOnTop(hit);
    piecesSpawn::inst().RecHeroObjects(atkHero, hit, FightRecType::HeroBeHitFx, 2);
}

engine::Routine HeroBase::onHit(int atkHero, engine::Ref<Node> at, int skillId) {
    PATCHABLE_ROUTINE(HeroBase::onHit, atkHero, at, skillId);
    Logger::info("受到攻击");
    // The trigger would switch the animator on again and make a frozen hero move.
    if (!m_IsIceState) PlayHeroAnima("IsHit");
    const Hero* attacker = HerosInfo::inst().getHeroInfoByID(atkHero);
    const engine::Ref<HeroBase> self = this;
    if (attacker && attacker->delayHitTime > 0) co_await engine::Seconds(attacker->delayHitTime);
    // Both the hero and the place of the hit may have gone during the delay. The skill oneGoodShot
    // gets no hit effect here.
    if (self && at && skillId != oneGoodShot) ShowHit(atkHero, at);
}

void HeroBase::onDie(int atkHero, Node* at) {
    PATCHABLE(HeroBase::onDie, atkHero, at);
    if (mAnimator) mAnimator->setEnabled(true);
    MusicManager::inst().PlaySound(heroRow(heroid).sound_death);
    PlayHeroAnima("IsDie");
    // Goes before the fade, so that a frozen hero has the normal shader back when SetDeath()
    // starts.
    RemoveHeroAllBUff();
    ShowHit(atkHero, at);
    SetWhole();
    startRoutine(SetDeath());
}

engine::Routine HeroBase::SetDeath() {
    PATCHABLE_ROUTINE(HeroBase::SetDeath);
    // The fade only changes the figure, so the shadow has to be hidden at once.
    if (m_Shadow) m_Shadow->setActive(false);
    const Hero* assets = HerosInfo::inst().getHeroInfoByID(heroid);
    co_await engine::Seconds(assets ? assets->delayDieTime : 0);
    constexpr double fadeSeconds = 0.4;  // ends before piecesprite::DieToHide() removes the hero
    const double begin = engine::Clock::time();
    for (double gone = 0; gone < 1;) {
        co_await engine::NextFrame();
        // Measured by the clock, so the fade takes equally long at any frame rate. After 0.1
        // seconds the value is 0.25; a late frame at 0.5 seconds is cut to 1, so the last step is
        // exactly 1.
        gone = std::min((engine::Clock::time() - begin) / fadeSeconds, 1.0);
        if (engine::Figure* body = figure()) body->setFloat(dissolveAmount, static_cast<float>(gone));
    }
}

void HeroBase::AddBuff(int id, Node* at) {
    PATCHABLE(HeroBase::AddBuff, id, at);
    const Buffconfig* config = BuffconfigManager::Instance().GetConfig(id);
    if (!config) return;
    if (mAnimator && !m_IsIceState) mAnimator->setEnabled(true);
    MusicManager::inst().PlaySound(config->sound_buff);
    const Buff* assets = BuffsInfo::inst().getSkillInfoByID(id);
    // Creates an empty entry for a new buff. The reference stays valid while other entries come
    // and go.
    engine::Ref<Node>& effect = m_BuffDic[id];
    if (effect) {
        // The same buff again restarts its effect instead of adding a second one.
        effects::replay(effect);
    } else if (assets) {
        effect = effects::spawn(id, FightRecType::HeroBuff, assets->buffPrefab, node());
        // Must follow the assignment, because it finds the effects through m_BuffDic.
        TurnBuffsToViewer();
        effect->setLocalScale({1, 1, 1});
        effects::drawAboveHeroes(effect);
    } else {
        // Drops the empty entry, or PlaySkillAnimator() would take the hero for one with buffs.
        m_BuffDic.erase(id);
    }
    // Comes last, because the steps above may switch the animator on. It applies even if the buff
    // has no effect of its own.
    if (id == BuffId::frozen) SetNewMaterial();
}

void HeroBase::TurnBuffsToViewer() {
    PATCHABLE(HeroBase::TurnBuffsToViewer);
    const Vec3 turned = node()->localEuler();
    const bool facesViewer = std::abs(turned.y) > 90;
    for (const auto& [id, effect] : m_BuffDic) {
        if (!effect) continue;
        effect->setLocalEuler(turned * -1);
        // The offset is in the model's space. With the model turned by 180 degrees, +0.5 lies
        // where -0.5 does for an unturned one, so the effect stays on the same side for the
        // viewer.
        effect->setLocalPosition({0, 0, facesViewer ? 0.5f : -0.5f});
    }
}

void HeroBase::SetNewMaterial() {
    PATCHABLE(HeroBase::SetNewMaterial);
    engine::Figure* body = figure();
    // Without the ice shader the hero isn't marked as frozen and keeps moving.
    if (!body || !body->setShader("Card/c_ice")) return;
    if (!mAnimator) mAnimator = node()->findInTree<engine::Animator>();
    if (mAnimator) mAnimator->setEnabled(false);
    m_IsIceState = true;
}

void HeroBase::RemoveBuff(int id) {
    PATCHABLE(HeroBase::RemoveBuff, id);
    // Doesn't depend on an entry in m_BuffDic, since a frozen hero may have none. The flag is
    // cleared first, so that the animator can start again below.
    if (id == BuffId::frozen && m_IsIceState) {
        m_IsIceState = false;
        if (engine::Figure* body = figure()) body->setShader("DG/toon");
    }
    // Removing another buff leaves a frozen hero still.
    if (mAnimator && !m_IsIceState) mAnimator->setEnabled(true);
    const auto existing = m_BuffDic.find(id);
    if (existing == m_BuffDic.end()) return;
    piecesSpawn::inst().RecHeroObjects(id, existing->second, FightRecType::HeroBuff, 0);
    m_BuffDic.erase(existing);
}

void HeroBase::RemoveHeroAllBUff() {
    PATCHABLE(HeroBase::RemoveHeroAllBUff);
    // Goes through a copy, because RemoveBuff() erases entries from the map.
    for (const auto& [id, effect] : std::map(m_BuffDic)) RemoveBuff(id);
    // Thaws a hero whose frozen buff had no effect and so no entry.
    if (m_IsIceState) RemoveBuff(BuffId::frozen);
}
