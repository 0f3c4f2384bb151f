// Attacks of the hero on a cell, and the effect of a hit on a base.
#include <functional>
#include <memory>

#include "client/battle/board/battle_assets.h"
#include "client/battle/board/effects.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/hero_base.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/playback/skill_base.h"
#include "common/tables/skill_names.h"
#include "engine/scene/node.h"

using engine::Seconds;

// Ids of heroes with special attacks.
static constexpr int dunnock = 20004, ashAndEmber = 20012;

engine::Routine piecesprite::Attack(CampType camp, int index, int hp, int skillId) {
    PATCHABLE_ROUTINE_AS(engine::Routine(piecesprite::*)(CampType, int, int, int), piecesprite::Attack, camp, index, hp,
                         skillId);
    if (!HeroObj) co_return;
    co_await Seconds(0.2);
    // The hero or the battle may be gone after the wait, so both are tested again before the call.
    if (!GamePlayController::isInBattle || !HeroObj) co_return;
    co_await HeroObj->HeroAttack(camp, index, hp, skillId, this);
}

// Plays a list of attacks one after another. The list is taken by value, so the routine keeps its
// own copy while it is suspended.
engine::Routine piecesprite::Attack(CampType camp, std::vector<AttackRspd> data) {
    PATCHABLE_ROUTINE_AS(engine::Routine(piecesprite::*)(CampType, std::vector<AttackRspd>), piecesprite::Attack, camp,
                         data);
    if (!HeroObj || data.empty()) co_return;
    co_await Seconds(0.2);
    // The first attack's skill stands for the whole list.
    const int skill = data.front().atkBeSkill;
    // This pair of hero and skill handles all targets in a single call, so the loop below is
    // skipped.
    if (HeroObj && skill == hailOfCoals && HeroObj->heroid == ashAndEmber) {
        HeroObj->onAttack();
        co_await HeroObj->HeroAttacks(data, camp, this);
        co_return;
    }
    for (const AttackRspd& attack : data) {
        if (!HeroObj) co_return;
        const std::vector<int> target(1, attack.atkTargetIndex);
        // Shared with the callback, which may run after this pass of the loop has ended and would
        // otherwise write to a dead variable.
        const auto landed = std::make_shared<bool>(false);
        const std::function<void()> onLanded = [landed] { *landed = true; };
        co_await PlaySkill(skill, target, onLanded);
        // Leaving the battle also ends the wait. Without that, the routine would hang if the skill
        // never reported its hit.
        const std::function<bool()> hasLanded = [landed] { return *landed || !GamePlayController::isInBattle; };
        co_await engine::Until(hasLanded);
        if (!HeroObj) co_return;
        // Only this hero's attack is awaited. For the others the loop goes straight on to the next
        // entry.
        if (HeroObj->heroid == dunnock)
            co_await HeroObj->HeroKDEAttacks(attack, camp, this);
        else
            HeroObj->HeroAttacks(attack, camp, this);
    }
}

void piecesprite::BaseOnHit(CampType camp, int atkheroID) {
    PATCHABLE(piecesprite::BaseOnHit, camp, atkheroID);
    // An id below 1 means that there is no attacking hero, and then no effect is shown.
    const Hero* attacker = atkheroID < 1 ? nullptr : HerosInfo::inst().getHeroInfoByID(atkheroID);
    if (!attacker) return;
    // The effect becomes a sibling of this piece, not a child, so it doesn't depend on the piece's
    // own node.
    engine::Node* hit = effects::spawn(atkheroID, FightRecType::HeroBeHitFx, attacker->AtkhitPrefab, node()->parent());
    hit->setPosition(SkillBase::inst().GetBasePos(camp));
    hit->setLocalScale({0.8f, 0.8f, 0.8f});
    effects::drawOnTop(hit);
    // Uses the same id and type as the spawn above.
    piecesSpawn::inst().RecHeroObjects(atkheroID, hit, FightRecType::HeroBeHitFx, 2);
}
