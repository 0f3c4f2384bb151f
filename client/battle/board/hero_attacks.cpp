// How heroes strike: they turn to their aim, gather, shoot or lash out, and turn back.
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

// What a hero aims at: a cell, or the mark of a base.
struct Aim {
    Ref<piecesprite> cell;
    Vec3 point;  // where shots go
    Vec3 end;    // where beams end
    float way;   // in units of the board
};

static Aim aimAt(const piecesprite& from, CampType camp, int index) {
    const bool own = camp == PvpDataProxy::inst().currPvpData.inCamp;
    int column = own ? 0 : 4, row = own ? -1 : 10;
    Aim aim;
    aim.cell = GameBoardService::inst().GetPiecesprite(index);
    if (aim.cell) {
        column = aim.cell->point_x;
        row = aim.cell->point_y;
        aim.point = aim.cell->targetFxPos->position();
        aim.end = aim.cell->hitFxPos->position();
    } else {
        const Ref<Node>& mark = own ? piecesSpawn::inst().m_SelfPos : piecesSpawn::inst().m_TargetPos;
        aim.point = mark ? mark->position() : from.GetBasePos(camp);
        aim.end = aim.point + Vec3{0, 0, -0.1f};
    }
    aim.way = Vec3{GameBoardService::getPosintorX(column - from.point_x),
                   GameBoardService::getPosintorY(row - from.point_y), 0}
                  .length();
    return aim;
}

static bool attacks(int hero) {
    constexpr int never = 1;
    const Heroconfig* row = HeroconfigManager::Instance().GetConfig(hero);
    return row && row->atkType != never;
}

// The shadow stays on the ground while its hero turns.
void HeroBase::FreeShadow() {
    PATCHABLE(HeroBase::FreeShadow);
    Node* holder = node()->parent() ? node()->parent()->parent() : nullptr;
    if (m_Shadow && holder) m_Shadow->setParent(holder, true);
}

// Everybody sees beforehand whom a blow will meet.
static void markAim(const Aim& aim, Node* board) {
    Node* mark = engine::Templates::make(HerosInfo::inst().aimFx, board);
    mark->setPosition(aim.cell ? aim.end : aim.point);
    effects::raise(mark);
    mark->destroyAfter(1);
}

// A lean towards the aim, a little for what is near and never enough to fall.
static void leanTo(piecesprite& view, Vec3 aim) {
    constexpr float most = 18;
    if (!view.heronode) return;
    view.StepForward();
    const Vec3 way = aim - view.heronode->position();
    const float lean = std::atan2(way.x, std::abs(way.y) + 1) * 57.29578f * 0.5f;
    const float angle = std::clamp(view.currCamp == CampType::Camp_A ? -lean : lean, -most, most);
    Tween::turnLocalTo(view.heronode, {0, 0, angle}, 0.1);
}

void HeroBase::StandUpright(piecesprite* view) {
    PATCHABLE(HeroBase::StandUpright, view);
    const Heroconfig* row = HeroconfigManager::Instance().GetConfig(heroid);
    if (row && row->is_standBy == 1) onStandBy();
    if (!view || !view->heronode) return;
    Tween::turnLocalTo(view->heronode, {}, 0.1)->onComplete({this, &HeroBase::ResetShadowPos});
}

// From the moment at which the blow lands.
engine::Routine HeroBase::TurnBack(Ref<piecesprite> view, double pause) {
    PATCHABLE_ROUTINE(HeroBase::TurnBack, view, pause);
    const Ref<HeroBase> self = this;
    const bool own = view->currCamp == CampType::Camp_A;
    node()->setLocalPosition(own ? view->forwardPostion : view->backPostion);
    Tween::turnLocalTo(node(), own ? view->forwardEulerAngles : view->backEulerAngles, 0.1);
    co_await Seconds(pause);
    if (self) StandUpright(view);
}

// A shot or a beam on its way; gives the seconds until it arrives.
static float launch(const Hero& assets, Node* effect, const Aim& aim, float longer = 0) {
    constexpr float beamSeconds = 0.05f;
    if (assets.playtype != SkillPlayType::playFly) {
        if (!effects::lead(effect, effect->position(), aim.end)) effect->lookAt(aim.point);
        return beamSeconds;
    }
    const float seconds = aim.way * assets.bulletspeed + longer;
    if (assets.flyType == SkillMoveBezier::flyBezier)
        AlignCamera::AddToBezier(effect, effect->position(), aim.point, seconds, BezierMoveType::moveStright);
    else
        Tween::moveTo(effect, aim.point, seconds)->ease(engine::Ease::Linear);
    effect->lookAt(aim.point);
    return seconds;
}

engine::Routine HeroBase::HeroAttack(CampType camp, int index, int hp, int skillId, Ref<piecesprite> view) {
    PATCHABLE_ROUTINE(HeroBase::HeroAttack, camp, index, hp, skillId, view);
    FreeShadow();
    const Hero* assets = HerosInfo::inst().getHeroInfoByID(heroid);
    if (!attacks(heroid) || !assets || !view) co_return;
    const Ref<HeroBase> self = this;
    const Aim aim = aimAt(*view, camp, index);
    const bool own = view->currCamp == CampType::Camp_A;
    if (view->currCamp == camp) {
        // Muddled, he turns on his own side.
        Tween::turnLocalTo(node(), own ? view->backEulerAngles : view->forwardEulerAngles, 0.1);
        co_await Seconds(0.2);
    }
    if (!self || !view) co_return;
    onAttack();
    leanTo(*view, aim.point);
    markAim(aim, GamePlayController::inst().node());
    co_await Seconds(assets->delayAtkTime + 0.2);
    if (!self || !view || !GamePlayController::isInBattle) co_return;

    const Skill* skill = skillId != 0 && skillId != oldDebt ? SkillsInfo::inst().getSkillInfoByID(skillId) : nullptr;
    const int key = skill ? skillId : heroid;
    Node* effect =
        effects::take(key, FightRecType::HeroAtkFx, skill ? skill->SkillPrefab : assets->BulletPrefab, view->node());
    effects::raise(effect);
    effect->setLocalPosition(own ? view->selfAtkFxPos : view->enemyAtkFxPos);
    constexpr int twins = 20012;  // one takes aim for the other
    const float seconds = launch(*assets, effect, aim, heroid == twins ? 0.5f : 0);
    const bool flies = assets->playtype == SkillPlayType::playFly;
    piecesSpawn::inst().RecHeroObjects(key, effect, FightRecType::HeroAtkFx, flies ? seconds : 1);
    co_await Seconds(seconds);

    if (!self || !view || !view->GetContainsHeroObj()) {
        if (self && m_Shadow) m_Shadow->setActive(false);
        co_return;
    }
    startRoutine(TurnBack(view, skillId == muddle ? 0.3 : 0.1));
}

// Shows one blow of a list, on its cell and at the base.
void HeroBase::Land(const AttackRspd& blow) {
    PATCHABLE(HeroBase::Land, blow);
    if (piecesprite* target = GameBoardService::inst().GetPiecesprite(blow.atkTargetIndex))
        target->onDamage(blow.TargetheroHp, heroid, blow.hpsource, 0);
    const bool own = blow.TargetCamp == PvpDataProxy::inst().currPvpData.inCamp;
    if (playui* screen = GamePlayController::inst().ui) screen->updateBaseHp(own, blow.TargetBaseHp);
}

engine::Routine HeroBase::HeroKDEAttacks(AttackRspd data, CampType camp, Ref<piecesprite> view) {
    PATCHABLE_ROUTINE(HeroBase::HeroKDEAttacks, data, camp, view);
    FreeShadow();
    const Hero* assets = HerosInfo::inst().getHeroInfoByID(heroid);
    if (!attacks(heroid) || !assets || !view) {
        Land(data);
        co_return;
    }
    const Ref<HeroBase> self = this;
    const Aim aim = aimAt(*view, camp, data.atkTargetIndex);
    leanTo(*view, aim.point);
    co_await Seconds(assets->delayAtkTime + 0.1);
    Ref<Node> effect;
    if (self && view) {
        effect = engine::Templates::make(assets->BulletPrefab, view->node());
        effects::raise(effect);
        effect->setLocalPosition(view->currCamp == CampType::Camp_A ? view->selfAtkFxPos : view->enemyAtkFxPos);
        co_await Seconds(launch(*assets, effect, aim));
    }
    if (data.atkBeSkill == hailOfCoals) co_await Seconds(0.5);
    Land(data);
    if (effect) assets->playtype == SkillPlayType::playFly ? effect->destroy() : effect->destroyAfter(2);
    if (self) StandUpright(view);
}

void HeroBase::HeroAttacks(const AttackRspd& data, CampType camp, piecesprite* view) {
    PATCHABLE_AS(void(HeroBase::*)(const AttackRspd&, CampType, piecesprite*), HeroBase::HeroAttacks, data, camp, view);
    Land(data);
    if (attacks(heroid)) StandUpright(view);
}

engine::Routine HeroBase::HeroAttacks(std::vector<AttackRspd> list, CampType camp, Ref<piecesprite> view) {
    PATCHABLE_ROUTINE_AS(engine::Routine(HeroBase::*)(std::vector<AttackRspd>, CampType, Ref<piecesprite>),
                         HeroBase::HeroAttacks, list, camp, view);
    FreeShadow();
    const Hero* assets = HerosInfo::inst().getHeroInfoByID(heroid);
    const Ref<HeroBase> self = this;
    if (attacks(heroid) && assets && view) {
        co_await Seconds(assets->delayAtkTime);
        // High over both corners of the other side, to come down on all between them.
        const bool own = PvpDataProxy::inst().isSelfCamp();
        for (const int corner : {own ? 25 : 24, own ? 29 : 20}) {
            if (!self || !view) break;
            Aim aim = aimAt(*view, camp, corner);
            leanTo(*view, aim.point);
            constexpr float outOfSight = 14;
            aim.point.y += own ? outOfSight : -outOfSight;
            aim.way += outOfSight;
            Node* effect = engine::Templates::make(assets->BulletPrefab, view->node());
            effects::raise(effect);
            effect->setLocalPosition(view->currCamp == CampType::Camp_A ? view->selfAtkFxPos : view->enemyAtkFxPos);
            effect->destroyAfter(launch(*assets, effect, aim));
            co_await Seconds(0.3);
        }
        co_await Seconds(0.5);
    }
    for (const AttackRspd& blow : list)
        if (piecesprite* target = GameBoardService::inst().GetPiecesprite(blow.atkTargetIndex))
            SkillBase::inst().PlaySkill2Fx(blow.atkBeSkill, target, CampType::NONE);
    co_await Seconds(0.12);  // that is how long they fall
    for (const AttackRspd& blow : list) Land(blow);
    if (self) StandUpright(view);
}
