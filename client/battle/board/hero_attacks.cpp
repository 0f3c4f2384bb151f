// Attacks of heroes: they turn to their target, shoot or send a beam, and turn back.
#include <algorithm>
#include <cmath>

#include "client/battle/align_camera.h"
#include "client/battle/board/battle_assets.h"
#include "client/battle/board/effects.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/hero_base.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/playback/skill_base.h"
#include "client/config/hero_config.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "common/tables/skill_names.h"
#include "engine/scene/node.h"
#include "engine/scene/templates.h"
#include "engine/scene/tween.h"

using engine::Node;
using engine::Ref;
using engine::Seconds;
using engine::Tween;
using engine::Vec3;

// The target of an attack: a cell, or the mark of a base.
struct AttackTarget {
    // Empty if the index has no piece. The attack then goes to the base.
    Ref<piecesprite> cell;
    Vec3 point;      // where shots go
    Vec3 end;        // where beams end
    float distance;  // distance in scene units
};

// `camp` is the side under attack, not the attacker's. The result is a snapshot: later moves of
// the target don't change the points.
static AttackTarget findAttackTarget(const piecesprite& from, CampType camp, int index) {
    const bool own = camp == PvpDataProxy::inst().currPvpData.inCamp;
    // Stands in for the base's place when there is no piece. These values only serve the distance:
    // from column 2, row 1 to the other base, the differences are 2 columns and 9 rows.
    int column = own ? 0 : 4, row = own ? -1 : 10;
    AttackTarget aim;
    aim.cell = GameBoardService::inst().GetPiecesprite(index);
    if (aim.cell) {
        column = aim.cell->point_x;
        row = aim.cell->point_y;
        aim.point = aim.cell->targetFxPos->position();
        aim.end = aim.cell->hitFxPos->position();
    } else {
        const Ref<Node>& mark = own ? piecesSpawn::inst().m_SelfPos : piecesSpawn::inst().m_TargetPos;
        aim.point = mark ? mark->position() : from.GetBasePos(camp);
        // A beam ends slightly off the base's mark in depth, while shots go to the mark itself.
        aim.end = aim.point + Vec3{0, 0, -0.1f};
    }
    aim.distance = Vec3{GameBoardService::getPosintorX(column - from.point_x),
                        GameBoardService::getPosintorY(row - from.point_y), 0}
                       .length();
    return aim;
}

// A hero without a config row counts as unable to attack. The callers that show damage still do so
// for such heroes.
static bool canAttack(int hero) {
    constexpr int never = 1;
    const Heroconfig* row = HeroconfigManager::Instance().GetConfig(hero);
    return row && row->atkType != never;
}

// Detaches the shadow from the model, so that it stays on the ground while the hero turns.
void HeroBase::FreeShadow() {
    PATCHABLE(HeroBase::FreeShadow);
    // The shadow goes two levels up, out of reach of the model's own turns. ResetShadowPos()
    // brings it back under the model.
    Node* holder = node()->parent() ? node()->parent()->parent() : nullptr;
    if (m_Shadow && holder) m_Shadow->setParent(holder, true);
}

// Marks the target before the attack reaches it.
static void showAimMark(const AttackTarget& aim, Node* board) {
    Node* mark = engine::Templates::make(HerosInfo::inst().aimFx, board);
    mark->setPosition(aim.cell ? aim.end : aim.point);
    effects::drawOnTop(mark);
    mark->destroyAfter(1);
}

// Leans the hero towards the target, by 18 degrees at most.
static void leanTowards(piecesprite& view, Vec3 aim) {
    constexpr float maxAngle = 18;
    if (!view.heronode) return;
    view.StepForward();
    const Vec3 distance = aim - view.heronode->position();
    // Half the angle to the target, in degrees. For 2 across and 5 along, atan2(2, 6) is about
    // 18.4, which gives a lean of 9.2. For 4 across and 1 along, half of 63.4 exceeds the limit
    // and becomes 18. The added 1 softens the angle for targets that are close in y.
    const float lean = std::atan2(distance.x, std::abs(distance.y) + 1) * 57.29578f * 0.5f;
    // The two sides face opposite ways, so the same target needs the opposite sign.
    const float angle = std::clamp(view.currCamp == CampType::Camp_A ? -lean : lean, -maxAngle, maxAngle);
    Tween::turnLocalTo(view.heronode, {0, 0, angle}, 0.1);
}

// The last step of an attack. It works without a view too, but then only the standing animation
// can start.
void HeroBase::StandUpright(piecesprite* view) {
    PATCHABLE(HeroBase::StandUpright, view);
    const Heroconfig* row = HeroconfigManager::Instance().GetConfig(heroid);
    if (row && row->is_standBy == 1) onStandBy();
    if (!view || !view->heronode) return;
    // The shadow returns to the model only when the turn is complete. Earlier, it would turn
    // along.
    Tween::turnLocalTo(view->heronode, {}, 0.1)->onComplete({this, &HeroBase::ResetShadowPos});
}

// Turns the hero back to their usual pose after the attack has landed. `pause` is in seconds.
engine::Routine HeroBase::TurnBack(Ref<piecesprite> view, double pause) {
    PATCHABLE_ROUTINE(HeroBase::TurnBack, view, pause);
    const Ref<HeroBase> self = this;
    const bool own = view->currCamp == CampType::Camp_A;
    // Camp_A rests in the forward pose, the other side in the back pose. This also undoes the half
    // turn of a hero who attacked their own side.
    node()->setLocalPosition(own ? view->forwardPostion : view->backPostion);
    Tween::turnLocalTo(node(), own ? view->forwardEulerAngles : view->backEulerAngles, 0.1);
    co_await Seconds(pause);
    // The hero may have gone during the pause, hence the reference taken before it.
    if (self) StandUpright(view);
}

// Starts a shot or a beam. Returns the seconds until it arrives.
static float launchShot(const Hero& assets, Node* effect, const AttackTarget& aim, float extraSeconds = 0) {
    constexpr float beamSeconds = 0.05f;
    if (assets.playtype != SkillPlayType::playFly) {
        // If the effect can't be stretched as a beam, it is at least turned towards the target.
        if (!effects::aimBeam(effect, effect->position(), aim.end)) effect->lookAt(aim.point);
        return beamSeconds;
    }
    // `bulletspeed` is multiplied, so it means seconds per scene unit, and a larger value makes a
    // slower shot. A distance of 6 at 0.05 takes 0.3 seconds, or 0.8 with half a second extra.
    const float seconds = aim.distance * assets.bulletspeed + extraSeconds;
    if (assets.flyType == SkillMoveBezier::flyBezier)
        AlignCamera::AddToBezier(effect, effect->position(), aim.point, seconds, BezierMoveType::moveStright);
    else
        Tween::moveTo(effect, aim.point, seconds)->ease(engine::Ease::Linear);
    effect->lookAt(aim.point);
    return seconds;
}

// Runs as a routine over several waits. The hero, the view or the battle may end during each of
// them, so they are checked again before use.
engine::Routine HeroBase::HeroAttack(CampType camp, int index, int hp, int skillId, Ref<piecesprite> view) {
    PATCHABLE_ROUTINE(HeroBase::HeroAttack, camp, index, hp, skillId, view);
    FreeShadow();
    const Hero* assets = HerosInfo::inst().getHeroInfoByID(heroid);
    if (!canAttack(heroid) || !assets || !view) co_return;
    const Ref<HeroBase> self = this;
    const AttackTarget aim = findAttackTarget(*view, camp, index);
    const bool own = view->currCamp == CampType::Camp_A;
    if (view->currCamp == camp) {
        // A confused hero turns around to attack their own side.
        Tween::turnLocalTo(node(), own ? view->backEulerAngles : view->forwardEulerAngles, 0.1);
        co_await Seconds(0.2);
    }
    if (!self || !view) co_return;
    onAttack();
    leanTowards(*view, aim.point);
    showAimMark(aim, GamePlayController::inst().node());
    // Gives the lean and the attack animation time to reach the moment of the shot.
    co_await Seconds(assets->delayAtkTime + 0.2);
    if (!self || !view || !GamePlayController::isInBattle) co_return;

    // A skill replaces the hero's own shot. With skill 0, oldDebt or an id without assets, the
    // hero's usual shot is used.
    const Skill* skill = skillId != 0 && skillId != oldDebt ? SkillsInfo::inst().getSkillInfoByID(skillId) : nullptr;
    // The same key goes to spawn() and to RecHeroObjects(), so the effect is handed back under the
    // key it was taken with.
    const int key = skill ? skillId : heroid;
    Node* effect =
        effects::spawn(key, FightRecType::HeroAtkFx, skill ? skill->SkillPrefab : assets->BulletPrefab, view->node());
    effects::drawOnTop(effect);
    effect->setLocalPosition(own ? view->selfAtkFxPos : view->enemyAtkFxPos);
    constexpr int ashAndEmber = 20012;  // hero id; their shot takes longer
    const float seconds = launchShot(*assets, effect, aim, heroid == ashAndEmber ? 0.5f : 0);
    const bool flies = assets->playtype == SkillPlayType::playFly;
    // A shot is handed back with its flight time. A beam arrives after 0.05 seconds but is given
    // 1, so that it can be seen.
    piecesSpawn::inst().RecHeroObjects(key, effect, FightRecType::HeroAtkFx, flies ? seconds : 1);
    co_await Seconds(seconds);

    if (!self || !view || !view->GetContainsHeroObj()) {
        // FreeShadow() has taken the shadow out of the model, so it has to be hidden separately
        // when the hero has left the piece. onBirth() shows it again.
        if (self && m_Shadow) m_Shadow->setActive(false);
        co_return;
    }
    startRoutine(TurnBack(view, skillId == muddle ? 0.3 : 0.1));
}

// Shows the damage of one attack, on the target's cell and at the base.
void HeroBase::Land(const AttackRspd& attack) {
    PATCHABLE(HeroBase::Land, attack);
    // Without a piece at the index, the attack hit the base, and only the base's hit points change
    // below.
    if (piecesprite* target = GameBoardService::inst().GetPiecesprite(attack.atkTargetIndex))
        target->onDamage(attack.TargetheroHp, heroid, attack.hpsource, 0);
    const bool own = attack.TargetCamp == PvpDataProxy::inst().currPvpData.inCamp;
    if (playui* screen = GamePlayController::inst().ui) screen->updateBaseHp(own, attack.TargetBaseHp);
}

// Takes `data` by value, because the routine goes on after the caller has returned.
engine::Routine HeroBase::HeroKDEAttacks(AttackRspd data, CampType camp, Ref<piecesprite> view) {
    PATCHABLE_ROUTINE(HeroBase::HeroKDEAttacks, data, camp, view);
    FreeShadow();
    const Hero* assets = HerosInfo::inst().getHeroInfoByID(heroid);
    if (!canAttack(heroid) || !assets || !view) {
        // A hero who can't show an attack must still deliver its result, or the hit points on
        // screen would fall behind.
        Land(data);
        co_return;
    }
    const Ref<HeroBase> self = this;
    const AttackTarget aim = findAttackTarget(*view, camp, data.atkTargetIndex);
    leanTowards(*view, aim.point);
    co_await Seconds(assets->delayAtkTime + 0.1);
    // Stays empty if the hero or the view disappears during the wait. The shot is then left out.
    Ref<Node> effect;
    if (self && view) {
        effect = engine::Templates::make(assets->BulletPrefab, view->node());
        effects::drawOnTop(effect);
        effect->setLocalPosition(view->currCamp == CampType::Camp_A ? view->selfAtkFxPos : view->enemyAtkFxPos);
        co_await Seconds(launchShot(*assets, effect, aim));
    }
    // This skill's damage appears half a second later than that of others.
    if (data.atkBeSkill == hailOfCoals) co_await Seconds(0.5);
    Land(data);
    // A shot ends on arrival, while a beam stays visible for two more seconds.
    if (effect) assets->playtype == SkillPlayType::playFly ? effect->destroy() : effect->destroyAfter(2);
    if (self) StandUpright(view);
}

// The short form for one attack: no shot and no wait, just the result and the return to the usual
// pose.
void HeroBase::HeroAttacks(const AttackRspd& data, CampType camp, piecesprite* view) {
    PATCHABLE_AS(void(HeroBase::*)(const AttackRspd&, CampType, piecesprite*), HeroBase::HeroAttacks, data, camp, view);
    Land(data);
    if (canAttack(heroid)) StandUpright(view);
}

// One volley for a whole list of targets. The shots are only for show; the list alone decides who
// is damaged.
engine::Routine HeroBase::HeroAttacks(std::vector<AttackRspd> list, CampType camp, Ref<piecesprite> view) {
    PATCHABLE_ROUTINE_AS(engine::Routine(HeroBase::*)(std::vector<AttackRspd>, CampType, Ref<piecesprite>),
                         HeroBase::HeroAttacks, list, camp, view);
    FreeShadow();
    const Hero* assets = HerosInfo::inst().getHeroInfoByID(heroid);
    const Ref<HeroBase> self = this;
    if (canAttack(heroid) && assets && view) {
        co_await Seconds(assets->delayAtkTime);
        // Shoot twice, beyond the corners of the other side. The shots then seem to fall on all targets between them.
        const bool own = PvpDataProxy::inst().isSelfCamp();
        for (const int corner : {own ? 25 : 24, own ? 29 : 20}) {
            // Leaves only the loop. The damage below is still shown.
            if (!self || !view) break;
            AttackTarget aim = findAttackTarget(*view, camp, corner);
            leanTowards(*view, aim.point);
            constexpr float outOfSight = 14;
            aim.point.y += own ? outOfSight : -outOfSight;
            // The flight time comes from the distance, so it must grow with the moved point. At
            // 0.05 seconds per unit, a distance of 6 becomes 20 and takes 1 second instead of 0.3.
            aim.distance += outOfSight;
            Node* effect = engine::Templates::make(assets->BulletPrefab, view->node());
            effects::drawOnTop(effect);
            effect->setLocalPosition(view->currCamp == CampType::Camp_A ? view->selfAtkFxPos : view->enemyAtkFxPos);
            effect->destroyAfter(launchShot(*assets, effect, aim));
            // The second shot starts while a slower first one may still be flying.
            co_await Seconds(0.3);
        }
        co_await Seconds(0.5);
    }
    // All targets get their effect first, then share one wait, so that the damage appears
    // everywhere at once.
    for (const AttackRspd& attack : list)
        if (piecesprite* target = GameBoardService::inst().GetPiecesprite(attack.atkTargetIndex))
            SkillBase::inst().PlaySkill2Fx(attack.atkBeSkill, target, CampType::NONE);
    co_await Seconds(0.12);  // duration of the fall
    for (const AttackRspd& attack : list) Land(attack);
    if (self) StandUpright(view);
}
