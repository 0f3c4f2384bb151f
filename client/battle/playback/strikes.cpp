// Skills that attack a single hero, and heroes who sacrifice themselves.
#include "client/battle/board/piecesprite.h"
#include "client/battle/playback/skill_base.h"
#include "client/fight/pvp_data_proxy.h"
#include "common/tables/skill_names.h"
#include "engine/base/clock.h"

using engine::Ref;
using engine::Routine;
using engine::Seconds;

// Converts the records of several skills to a normal attack.
template <class T>
static RoundEvent_NormalAtk toNormalAttack(const T& strike) {
    RoundEvent_NormalAtk attack;
    attack.heroXy = strike.heroXy;
    attack.atkHeroXy = strike.atkHeroXy;
    attack.atkHeroHp = strike.atkHeroHp;
    attack.atkHeroIsDie = strike.atkHeroIsDie;
    // The two checks run at compile time, so records without base damage or reverse damage can use
    // this template too. Their attack then keeps the values it was created with.
    if constexpr (requires { strike.atkBaseHp; }) {
        attack.atkBaseHp = strike.atkBaseHp;
        attack.atkBaseBuff = strike.atkBaseBuff;
    }
    if constexpr (requires { strike.reverseDamage; }) attack.reverseDamage = strike.reverseDamage;
    return attack;
}

// Takes one of two paths. For sharpTooth, HerosAttack gets the whole strike as a normal attack.
// For any other skill, this routine plays the skill and then changes the target's hp itself.
Routine SkillBase::ERoundSecKill(RoundEvent_SecKill strike) {
    PATCHABLE_ROUTINE(SkillBase::ERoundSecKill, strike);
    const Spot from = GetPos(strike.heroXy), to = GetPos(strike.atkHeroXy);
    if (strike.bySkillId == sharpTooth) {
        PlaySkill2Fx(sharpTooth, from.view(), CampType::NONE);
        PlaySkillHitFx(sharpTooth, to.view(), CampType::NONE);
        RoundEvent_NormalAtk attack = toNormalAttack(strike);
        // Overrides the value that toNormalAttack copied, so HerosAttack gets no reverse damage
        // for this skill. On the other path, HitBack receives it.
        attack.reverseDamage = 0;
        co_await HerosAttack(std::move(attack), sharpTooth);
        co_await Seconds(0.2);
        co_return;
    }
    const std::vector<Spot> target(1, to);
    co_await PlaySkillEvent(from, strike.bySkillId, target);
    // The hero is looked up after the skill has played, so no hero pointer is held across the
    // wait. If the cell is empty by then, only the damage is skipped and HitBack still runs.
    if (pieceHeroData* hero = to.hero()) {
        hero->hp -= strike.atkHeroHp;
        // A death adds 0.8 seconds before HitBack. A survivor only shows its new hp: with 10 hp
        // and a hit of 4, the view gets 6.
        if (strike.atkHeroIsDie == 1) {
            Die(to, hero->UID);
            co_await Seconds(0.8);
        } else if (piecesprite* view = to.view()) {
            view->onDamage(hero->hp, hero->UID, {}, 0);
        }
    }
    HitBack(from, strike.reverseDamage);
    co_await Seconds(0.2);
}

Routine SkillBase::ERoundSnipe(RoundEvent_Snipe shot) {
    PATCHABLE_ROUTINE(SkillBase::ERoundSnipe, shot);
    RoundEvent_NormalAtk attack = toNormalAttack(shot);
    // toNormalAttack doesn't carry hpSource over, so it is copied here, before the attack is moved
    // away.
    attack.hpSource = shot.hpSource;
    co_await HerosAttack(std::move(attack), shot.bySkillId);
    co_await Seconds(0.2);
}

Routine SkillBase::ERoundCrossRoad(RoundEvent_CrossRoad sweep) {
    PATCHABLE_ROUTINE(SkillBase::ERoundCrossRoad, sweep);
    const Spot from = GetPos(sweep.heroXy);
    // The attack is skipped if it would hit neither a hero nor the base, but the removals and
    // kills below still play.
    if (GetPos(sweep.atkHeroXy).hero() || sweep.atkBaseHp > 0)
        co_await HerosAttack(toNormalAttack(sweep), sweep.bySkillId);
    const std::vector<Spot> removed = GetPosList(sweep.removeList);
    // All removals start together and share a single wait, which is as long as the time passed to
    // Remove. The kills below follow one after another instead.
    for (const Spot& one : removed) Remove(one, 0.3f);
    if (!removed.empty()) co_await Seconds(0.3);
    for (const Spot& one : GetPosList(sweep.killList)) {
        Die(one);
        // The striker gains hp once for each kill: three kills with an addHp of 2 give 6 hp in
        // three steps. It is looked up again each time because a wait lies between the kills.
        if (pieceHeroData* hero = from.hero(); hero && sweep.addHp > 0) {
            hero->hp += sweep.addHp;
            if (piecesprite* view = from.view()) view->AddHp(hero->hp, {});
        }
        co_await Seconds(0.2);
    }
    co_await Seconds(0.3);
}

Routine SkillBase::ERoundCleavage(RoundEvent_Cleavage swing) {
    PATCHABLE_ROUTINE(SkillBase::ERoundCleavage, swing);
    const Spot target = GetPos(swing.atkTarget.atkHeroXy);
    // Taken before the attack, because the target may have left its cell once HerosAttack is done.
    // The Ref is tested again before the hit effect uses it.
    const Ref<piecesprite> view = target.view();
    co_await HerosAttack(swing.atkTarget, swing.bySkillId);
    if (swing.bySkillId == hotPanSwing && view) PlaySkillHitFx(hotPanSwing, view, CampType::NONE);
    co_await Seconds(0.4);
    const std::vector<Spot> removed = GetPosList(swing.removeList);
    for (const Spot& one : removed) Remove(one, 0.2f);
    if (!removed.empty()) co_await Seconds(0.2);
    for (const RoundEvent_NormalAtk& splash : swing.cleavageList) {
        const Spot at = GetPos(splash.atkHeroXy);
        pieceHeroData* hero = at.hero();
        // A splash on a cell without a hero is passed over without a pause. Each of the others
        // takes 0.2 seconds, so they play in the order of the list.
        if (!hero) continue;
        hero->hp -= splash.atkHeroHp;
        if (splash.atkHeroIsDie > 0)
            Die(at);
        else if (piecesprite* hit = at.view())
            hit->onDamage(hero->hp, 0, {}, 0);
        co_await Seconds(0.2);
    }
    if (!swing.cleavageList.empty()) co_await Seconds(0.4);
}

Routine SkillBase::ERoundSacrificeForAtk(RoundEvent_SacrificeForAtk sacrifice) {
    PATCHABLE_ROUTINE(SkillBase::ERoundSacrificeForAtk, sacrifice);
    co_await Seconds(0.2);
    const Spot at = GetPos(sacrifice.xy);
    if (!at.cell()) co_return;
    const Ref<piecesprite> view = at.view();
    // Fixed before the skill starts, so that the rest of the routine lasts at least one second. If
    // the skill lands after 0.7 seconds, the wait at the end takes up about 0.3 more; if it lands
    // after 1.2, nothing is left to wait for.
    const double end = engine::Clock::time() + 1;
    PlaySkill2Fx(sacrifice.bySkillId, view, CampType::NONE);
    co_await PlaySkillUntilItLands(at, sacrifice.bySkillId, {});
    // The cell is emptied before the piece is hidden, so from here on the piece is reached through
    // the Ref taken above.
    at.clear();
    if (view) view->pieceHide(0.2f, true);
    PlaySkillHitFx(sacrifice.bySkillId, nullptr, rivalCamp());
    // With an atkBaseHp of 5, the rival's base changes by -5. If atkBaseBuff is set, the change is
    // 0, but the call is still made.
    ChangeBaseHp(rival(), sacrifice.atkBaseBuff == 0 ? -sacrifice.atkBaseHp : 0);
    co_await engine::Until([end] { return engine::Clock::time() >= end; });
}

Routine SkillBase::ERoundSacrificeForBase(RoundEvent_SacrificeForBase sacrifice) {
    PATCHABLE_ROUTINE(SkillBase::ERoundSacrificeForBase, sacrifice);
    const Spot at = GetPos(sacrifice.xy);
    co_await PlaySkillEvent(at, sacrifice.bySkillId);
    // The hero dies before the base gains hp. Here addBaseHp goes to the mover's own base with its
    // sign unchanged, whereas a sacrifice for attack subtracts from the rival's.
    Die(at);
    ChangeBaseHp(mover(), sacrifice.addBaseHp);
    co_await PlayBaseEffect(moverCamp(), BuffId::freshMortar);
    co_await Seconds(0.8);
}
