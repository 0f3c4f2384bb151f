// Attacks of heroes, at the end of their player's turn or by a skill.
#include <algorithm>

#include "client/battle/board/battle_assets.h"
#include "client/battle/board/effects.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/board/play_logic.h"
#include "client/battle/playback/skill_base.h"
#include "client/core/logger.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "client/guide/guide_step.h"
#include "client/guide/guide_sys.h"
#include "common/tables/skill_names.h"
#include "engine/scene/node.h"
#include "engine/scene/templates.h"
#include "engine/scene/tween.h"

using engine::Ref;
using engine::Routine;
using engine::Seconds;

// Turns a cell index of an AttackRspd back into a cell. Apply() stores -1 when the base is hit,
// and this gives the empty Spot that PVPHeroAttack() takes for the base.
static Spot spotAt(int index) {
    return index < 0 ? Spot{} : Spot{board::columnOf(index), board::rowOf(index)};
}

// Removes whatever is on the cell from the model at once, while the view leaves at its own pace. A
// plain piece is just hidden. A hero is shown with 0 hit points and listed in m_PiecesHides, so
// that ERoundSpriteFill() gives the view time to go before the board is refilled.
void SkillBase::Die(Spot at, int attacker) {
    PATCHABLE(SkillBase::Die, at, attacker);
    const Ref<piecesprite> view = at.view();
    at.clear();
    if (!view) return;
    if (!view->GetContainsHeroObj()) return view->pieceHide(0.2f, true);
    view->onDamage(0, attacker, {}, 0);
    // An attack may have listed this view already, so don't list it twice.
    if (std::ranges::find(m_PiecesHides, view) == m_PiecesHides.end()) m_PiecesHides.push_back(view);
    view->StartDeiToHide();
}

// Takes hit points from a hero without showing an attack.
void SkillBase::Hurt(Spot at, int damage, bool dies) {
    PATCHABLE(SkillBase::Hurt, at, damage, dies);
    pieceHeroData* hero = at.hero();
    if (!hero) return;
    // Only `dies` decides whether the hero leaves, not the hit points left. A hero with 5 who
    // loses 8 while `dies` is false stays in the model at -3.
    hero->hp -= damage;
    if (dies) return Die(at);
    if (piecesprite* view = at.view()) view->AddHp(hero->hp, {});
}

// Applies an attack to the model, and returns what to show. It hits the base if there is no living hero on the target's
// cell.
AttackRspd SkillBase::Apply(const RoundEvent_NormalAtk& attack, int skillID) {
    PATCHABLE(SkillBase::Apply, attack, skillID);
    AttackRspd result;
    // The result holds cell indexes, so the views can still be found after the target has been
    // cleared from the model.
    result.attackerIndex = GetPos(attack.heroXy).index();
    result.TargetCamp = rivalCamp();
    result.atkTargetIndex = -1;
    // With a buff set here, the base keeps its hit points, and TargetBaseHp below is the unchanged
    // value.
    if (attack.atkBaseBuff == 0) rival().hp -= attack.atkBaseHp;
    result.TargetBaseHp = rival().hp;
    const Spot target = GetPos(attack.atkHeroXy);
    if (pieceHeroData* hero = target.hero(); hero && hero->hp > 0) {
        result.atkTargetIndex = target.index();
        hero->hp -= attack.atkHeroHp;
        result.TargetheroHp = hero->hp;
        // Death needs both the server's flag and no hit points left. With the flag, 5 - 8 = -3
        // gives isDie 1 and a shown value of 0. Without it, the hero stays and the result holds
        // -3.
        result.isDie = attack.atkHeroIsDie > 0 && hero->hp < 1 ? 1 : 0;
        if (result.isDie) {
            result.TargetheroHp = 0;
            // This clears only the model. The view stays on the cell until the attack has been
            // shown.
            target.clear();
        }
    }
    // Negative values become 0, which HitBack() skips.
    result.DefineAtk = std::max(attack.reverseDamage, 0);
    result.atkSkill = result.atkBeSkill = skillID;
    result.hpsource = attack.hpSource;
    return result;
}

// Apply() runs before the first wait, so the model already holds the outcome while the attack is
// being shown. A skillID of 0 means a plain attack, without a skill's effects.
Routine SkillBase::HerosAttack(RoundEvent_NormalAtk attack, int skillID) {
    PATCHABLE_ROUTINE(SkillBase::HerosAttack, attack, skillID);
    co_await PVPHeroAttack(Apply(attack, skillID));
}
Routine SkillBase::ERoundNormalAtk(RoundEvent_NormalAtk attack) {
    PATCHABLE_ROUTINE(SkillBase::ERoundNormalAtk, attack);
    co_await HerosAttack(std::move(attack), 0);
}

// Copies the event into a normal attack, so that it takes the same path through Apply() and
// PVPHeroAttack().
Routine SkillBase::ERoundConfusion(RoundEvent_Confusion attack) {
    PATCHABLE_ROUTINE(SkillBase::ERoundConfusion, attack);
    RoundEvent_NormalAtk normalAttack;
    normalAttack.heroXy = attack.heroXy;
    normalAttack.atkHeroXy = attack.atkHeroXy;
    normalAttack.atkHeroHp = attack.atkHeroHp;
    normalAttack.atkHeroIsDie = 1;  // Apply() then removes the hero if no hit points are left
    normalAttack.atkBaseHp = attack.atkBaseHp;
    normalAttack.atkBaseBuff = attack.atkBaseBuff;
    co_await HerosAttack(std::move(normalAttack), 0);
    co_await Seconds(1);
}

// Deals the damage that a target returns to its attacker. It lowers the hit points and shows this,
// but doesn't take the attacker off the board.
void SkillBase::HitBack(Spot attacker, int damage) {
    PATCHABLE(SkillBase::HitBack, attacker, damage);
    pieceHeroData* hero = attacker.hero();
    if (!hero || damage <= 0) return;
    hero->hp -= damage;
    PlaySkill2Fx(pricklyCoat, attacker.view(), CampType::NONE);
    if (piecesprite* view = attacker.view()) view->onDamage(hero->hp, hero->UID, {}, 0);
}

Routine SkillBase::PVPHeroAttack(AttackRspd data) {
    PATCHABLE_ROUTINE(SkillBase::PVPHeroAttack, data);
    const Spot from = spotAt(data.attackerIndex), to = spotAt(data.atkTargetIndex);
    // Read this before the first wait, because the attacker's cell can change while the routine is
    // suspended.
    const int attacker = from.hero() ? from.hero()->UID : 0;
    co_await Seconds(0.2);
    if (piecesprite* view = from.view())
        co_await view->Attack(data.TargetCamp, data.atkTargetIndex, data.TargetheroHp, data.atkBeSkill);
    HitBack(from, data.DefineAtk);

    // The target's view is still here even if Apply() has cleared the model. Without a view, only
    // an index off the board counts as a hit on the base; an empty cell on the board shows
    // nothing.
    if (piecesprite* target = to.view()) {
        if (data.atkBeSkill == oneGoodShot) PlaySkillHitFx(oneGoodShot, target, CampType::NONE);
        target->onDamage(data.TargetheroHp, attacker, data.hpsource, data.atkSkill);
        if (data.isDie) {
            // The refill waits for the views in this list.
            m_PiecesHides.emplace_back(target);
            target->StartDeiToHide();
        }
    } else if (!to.isOnBoard()) {
        if (piecesprite* view = from.view()) view->BaseOnHit(data.TargetCamp, attacker);
        if (data.atkBeSkill == oneGoodShot) PlaySkillHitFx(oneGoodShot, nullptr, data.TargetCamp);
    }
    const bool own = data.TargetCamp == PvpDataProxy::inst().currPvpData.inCamp;
    if (playui* screen = GamePlayController::inst().ui) screen->updateBaseHp(own, data.TargetBaseHp);
    MusicManager::inst().PlaySound("CopHit");
    // The hit of oneGoodShot has been shown above. The other skills show their effect on the
    // target's cell, so a hit on the base gets none here.
    const bool follows = data.atkBeSkill > 0 && data.atkBeSkill != oneGoodShot && data.atkBeSkill != hotPanSwing;
    if (follows && to.isOnBoard()) co_await PlaySkillEvent(to, data.atkBeSkill);
}

Routine SkillBase::ERoundAtkBase(RoundEvent_AtkBase attack) {
    PATCHABLE_ROUTINE(SkillBase::ERoundAtkBase, attack);
    constexpr int hitEffectHero = 20004;
    const Spot from = GetPos(attack.heroXy);
    co_await PlaySkillUntilItLands(from, attack.bySkillId, {});
    if (piecesprite* view = from.view()) view->BaseOnHit(rivalCamp(), hitEffectHero);
    // The hit points drop only after the skill has landed, unlike in ERoundNormalAtk(), where the
    // model changes first.
    ChangeBaseHp(rival(), -attack.atkBaseHp);
    co_await Seconds(0.5);
}

// Applies all hits to the model first and then shows them as one attack. The entries take their
// attacker from the event, and the death flag is set so that Apply() removes heroes without hit
// points.
Routine SkillBase::ERoundAtkAll(RoundEvent_AtkAll attack) {
    PATCHABLE_ROUTINE(SkillBase::ERoundAtkAll, attack);
    std::vector<AttackRspd> attacks;
    for (RoundEvent_NormalAtk& one : attack.atkHeroList) {
        one.heroXy = attack.heroXy;
        one.atkHeroIsDie = 1;
        attacks.push_back(Apply(one, hailOfCoals));
    }
    // The base gets an entry of its own without a target cell, and only if it loses hit points.
    RoundEvent_NormalAtk base;
    base.heroXy = attack.heroXy;
    base.atkBaseHp = attack.atkBase.atkBaseHp;
    base.atkBaseBuff = attack.atkBase.atkBaseBuff;
    if (base.atkBaseHp > 0) attacks.push_back(Apply(base, hailOfCoals));
    co_await PVPHeroAttackAll(std::move(attacks));
}

Routine SkillBase::ERoundAtkRandom(RoundEvent_AtkRandom attack) {
    PATCHABLE_ROUTINE(SkillBase::ERoundAtkRandom, attack);
    std::vector<AttackRspd> attacks;
    for (RoundEvent_NormalAtk& one : attack.atkList) {
        // The first entry names the attacker for the whole list. An empty list doesn't reach
        // front(), because the loop has no passes.
        one.heroXy = attack.atkList.front().heroXy;
        one.atkHeroIsDie = 1;
        attacks.push_back(Apply(one, looseRockets));
    }
    co_await PVPHeroAttackAll(std::move(attacks));
}

// Shows one attack with several targets. All entries must have the same attacker, since only the
// first entry's index is used to find the view.
Routine SkillBase::PVPHeroAttackAll(std::vector<AttackRspd> data) {
    PATCHABLE_ROUTINE(SkillBase::PVPHeroAttackAll, data);
    if (data.empty()) co_return;
    co_await Seconds(0.2);
    MusicManager::inst().PlaySound("MAN SPAWN");
    const Spot from = spotAt(data.front().attackerIndex);
    if (piecesprite* view = from.view()) co_await view->Attack(data.front().TargetCamp, data);
    for (const AttackRspd& one : data) HitBack(from, one.DefineAtk);
    // Apply() has already taken the hit points from the base, so the change must be 0 here, or
    // they would be lost twice.
    ChangeBaseHp(rival(), 0);
    co_await Seconds(0.5);
    for (const AttackRspd& one : data) {
        const Ref<piecesprite> view = one.isDie ? spotAt(one.atkTargetIndex).view() : nullptr;
        if (view) view->pieceHide(0.2f, true);
    }
    co_await Seconds(1);
}

// Shows attacks whose results the caller has already worked out, one after the other. Dead heroes
// stay visible until the last attack is over; then the pieces fall, and in the opening fight
// LocalplayLogic takes over again.
Routine SkillBase::HeroLocalAttack(std::vector<AttackRspd> data) {
    PATCHABLE_ROUTINE(SkillBase::HeroLocalAttack, data);
    for (const AttackRspd& one : data) {
        Logger::LogFormat("英雄_{0}攻击英雄_{1}", one.attackerIndex, one.atkTargetIndex);
        co_await PVPHeroAttack(one);
        GuideSys::inst().OfferStep(GuideStep::firstHitOnBase);
        co_await Seconds(0.6);
    }
    for (const AttackRspd& one : data) {
        // An attack on the base has no view at its index, so nothing is hidden for it.
        piecesprite* view = one.TargetheroHp < 1 ? spotAt(one.atkTargetIndex).view() : nullptr;
        if (view) view->pieceHide(0.2f, true);
    }
    co_await piecesMove();
    if (GuideSys::inst().isOpeningFight()) LocalplayLogic::inst().CampAtkEnd();
}

// Lets a shot fly from a base to a hero's cell. It starts 2 units outside a corner: above (4, 9)
// for Camp_B, otherwise below (0, 0). The flight takes 0.8 seconds and the routine waits for 1, so
// the shot is gone when the caller goes on.
Routine SkillBase::BaseAtkHeroEvent(Ref<piecesprite> target, int skillId, CampType camp) {
    PATCHABLE_ROUTINE(SkillBase::BaseAtkHeroEvent, target, skillId, camp);
    co_await engine::NextFrame();
    const Skill* skill = SkillsInfo::inst().getSkillInfoByID(skillId);
    const bool rivals = camp == CampType::Camp_B;
    piecesprite* origin = (rivals ? Spot{4, 9} : Spot{0, 0}).view();
    // Check this after the wait for the next frame, because the target may have been destroyed in
    // the meantime.
    if (!skill || !target || !origin) co_return;
    engine::Node* shot = engine::Templates::make(skill->SkillPrefab, origin->node());
    shot->setPosition(origin->node()->position() + engine::Vec3{0, rivals ? 2.f : -2.f, 0});
    effects::drawOnTop(shot);
    engine::Tween::moveTo(shot, target->targetFxPos->position(), 0.8)->ease(engine::Ease::Linear);
    shot->destroyAfter(0.8);
    co_await Seconds(1);
}
