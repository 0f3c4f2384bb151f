// Shows skills cast from a cell: on the caster, on other cells or a base, or over the whole board.
#include <cmath>

#include "client/battle/board/battle_assets.h"
#include "client/battle/board/effects.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/hero_base.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/playback/skill_base.h"
#include "client/config/skill_config.h"
#include "client/core/logger.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "common/tables/skill_names.h"
#include "engine/scene/node.h"
#include "engine/scene/templates.h"
#include "engine/scene/tween.h"

using engine::Node;
using engine::Ref;
using engine::Seconds;
using engine::Vec3;

// Stands for the base in a list of targets. Cells can't have this index, because theirs start at
// 0.
static constexpr int baseTarget = -1;
// A shot's speed: a way of 8 units takes 0.2 seconds.
static constexpr float secondsPerUnit = 0.025f;

// The state of one cast of a skill. Exists until the last shot has landed.
struct piecesprite::Cast {
    int skillId;
    // Null if the skill has no entry. CastEffect and ShowSkillHit read it unchecked, so test it
    // before calling them.
    const Skill* assets;
    // Can be null independently of assets. The skill then has no sounds and no animation of the
    // caster, but its effects still appear.
    const SkillConfig* config;
    engine::Action<> callback;  // called once: when the first shot lands, or immediately if nothing flies

    // Empties the callback before calling it. Later shots of the same cast and the timer in
    // PlaySkill then have nothing left to report, even if the callback itself leads back here.
    void tell() {
        const engine::Action<> finished = std::exchange(callback, {});
        finished();
    }
};

// Returns the vector to a cell or a base, in scene units.
Vec3 piecesprite::WayTo(int target, bool ownTurn) const {
    PATCHABLE(piecesprite::WayTo, target, ownTurn);
    // The bases lie outside the grid. On the player's turn the base to attack is beyond the far
    // rows, at column 4, row 10; on the rival's turn it is at column 0, row -1.
    int column = ownTurn ? 4 : 0, row = ownTurn ? 10 : -1;
    if (target != baseTarget) {
        // The inverse of a cell's index: with five columns, target 13 is column 3, row 2.
        column = target % GameBoardService::horizontal_count;
        row = target / GameBoardService::horizontal_count;
    }
    return {GameBoardService::getPosintorX(column - point_x), GameBoardService::getPosintorY(row - point_y), 0};
}

// The common start of PlaySkill and PlayNowSkill: sound and animation begin here, before any
// effect exists. It doesn't call the callback; each caller must see to it that tell() is reached.
std::shared_ptr<piecesprite::Cast> piecesprite::BeginCast(int skillId, engine::Action<> callback) {
    PATCHABLE(piecesprite::BeginCast, skillId, callback);
    auto cast = std::make_shared<Cast>();
    *cast = {skillId, SkillsInfo::inst().getSkillInfoByID(skillId),
             SkillInfoConfigManager::Instance().GetConfig(skillId), std::move(callback)};
    if (cast->config) {
        MusicManager::inst().PlaySound(cast->config->sound_skill_cast);
        // Animate only heroes of the player whose turn it is. An effect can also start from a hero that the skill has
        // hit, and this hero doesn't attack.
        if (HeroObj && GetCamp() == PvpDataProxy::inst().isSelfCamp())
            HeroObj->PlaySkillAnimator(cast->config->skill_action);
    }
    return cast;
}

// Creates the effect under this cell's node. The caller has to place it and hand it to
// RecHeroObjects with the same skill id, which is the key of its pool.
Node* piecesprite::CastEffect(const Cast& cast) {
    PATCHABLE(piecesprite::CastEffect, cast);
    return effects::spawn(cast.skillId, FightRecType::HeroSkillFx, cast.assets->SkillPrefab, node());
}

// If a striking skill has no target, or its cell doesn't exist, the effect appears on the caster
// like that of any other skill.
Node* piecesprite::CastOnSelf(const Cast& cast, const std::vector<int>& targets) {
    PATCHABLE(piecesprite::CastOnSelf, cast, targets);
    // These skills show their effect on the target, not on the caster.
    const bool strikes = cast.skillId == bigWave || cast.skillId == hotPanSwing || cast.skillId == oldDebt;
    const piecesprite* target =
        strikes && !targets.empty() ? GameBoardService::inst().GetPiecesprite(targets.front()) : nullptr;
    Node* effect = CastEffect(cast);
    effect->setPosition(target ? target->targetFxPos->position() : hitFxPos->position());
    // The negation turns WayTo round: the beam points to the base of the player whose turn it is,
    // not to the one under attack. The way is measured from this cell, even if the effect stands
    // on a target.
    const Vec3 offset = WayTo(baseTarget, !PvpDataProxy::inst().isSelfCamp());
    effects::aimBeam(effect, effect->position(), effect->position() + Vec3{offset.x, offset.y, -2});
    piecesSpawn::inst().RecHeroObjects(cast.skillId, effect, FightRecType::HeroSkillFx, 1);
    return effect;
}

void piecesprite::CastOnTarget(const Cast& cast, int target) {
    PATCHABLE(piecesprite::CastOnTarget, cast, target);
    const piecesprite* cell = GameBoardService::inst().GetPiecesprite(target);
    // Leave before the effect is created, because only the end of this method returns it to its
    // pool.
    if (!cell) return;
    Node* effect = CastEffect(cast);
    effect->setPosition(cell->targetFxPos->position());
    effects::drawOnTop(effect);
    piecesSpawn::inst().RecHeroObjects(cast.skillId, effect, FightRecType::HeroSkillFx, 1);
}

// Shows the hit effect where a shot lands.
void piecesprite::ShowSkillHit(const Cast& cast, int target) {
    PATCHABLE(piecesprite::ShowSkillHit, cast, target);
    // Skills of other kinds land without a hit effect. PlaySkill uses the same field to decide how
    // far apart it fires the shots.
    if (cast.assets->isHit != SkillHitFx::SkillHit) return;
    const bool own = PvpDataProxy::inst().isSelfCamp();
    const piecesprite* cell = GameBoardService::inst().GetPiecesprite(target);
    Node* hit = engine::Templates::make(cast.assets->SkillHitPrefab, node());
    if (cell) {
        hit->setPosition(cell->node()->position());
        // Towards the viewer, so that the effect isn't level with the cell.
        hit->moveLocal({0, 0, -0.2f});
    } else {
        // Without a cell the shot has hit a base, which is that of the side whose turn it isn't.
        hit->setPosition(SkillBase::inst().GetBasePos(own ? CampType::Camp_B : CampType::Camp_A));
        hit->setLocalScale({0.8f, 0.8f, 0.8f});
    }
    effects::drawOnTop(hit);
    hit->destroyAfter(1);
}

// Sends one shot from the caster to a cell or a base. The landing plays the sound, shows the hit
// and reports to the cast. The shots of a cast share the Cast object, and each holds a pointer to
// it, so it outlives the routine that fired them.
void piecesprite::Shoot(const std::shared_ptr<Cast>& cast, int target) {
    PATCHABLE(piecesprite::Shoot, cast, target);
    const bool own = PvpDataProxy::inst().isSelfCamp();
    const piecesprite* cell = GameBoardService::inst().GetPiecesprite(target);
    // A missing cell is only acceptable for the base. For any other target there is no place to
    // fly to, so no shot is created.
    if (target != baseTarget && !cell) return;
    Node* shot = CastEffect(*cast);
    shot->setLocalPosition(own ? selfAtkFxPos : enemyAtkFxPos);
    effects::drawOnTop(shot);
    const Vec3 end = cell ? cell->targetFxPos->position() : GetBasePos(own ? CampType::Camp_B : CampType::Camp_A);
    const float seconds = WayTo(target, own).length() * secondsPerUnit;
    shot->lookAt(end);
    const auto land = [this, cast, target] {
        if (cast->config) MusicManager::inst().PlaySound(cast->config->sound_skill_hit);
        ShowSkillHit(*cast, target);
        cast->tell();
    };
    engine::Tween::moveTo(shot, end, seconds)->ease(engine::Ease::Linear)->onComplete({this, land});
    // The extra 0.1 seconds keep the shot from being put away before it has arrived.
    piecesSpawn::inst().RecHeroObjects(cast->skillId, shot, FightRecType::HeroSkillFx, seconds + 0.1f);
}

// Plays a skill with its pauses and calls back when the effect has had its time: after 0.6 seconds
// on the caster, after 0.5 on targets. Without assets it calls back immediately. The targets are
// passed by value, because the routine still needs them after its first pause.
engine::Routine piecesprite::PlaySkill(int skillId, std::vector<int> targets, engine::Action<> callback) {
    PATCHABLE_ROUTINE(piecesprite::PlaySkill, skillId, targets, callback);
    const std::shared_ptr<Cast> cast = BeginCast(skillId, std::move(callback));
    if (cast->assets) {
        switch (cast->assets->playtype) {
            case SkillPlayType::playSelf:
                effects::drawOnTop(CastOnSelf(*cast, targets));
                co_await Seconds(0.6);
                break;
            case SkillPlayType::playFly:
                // A flying skill without targets attacks the base.
                if (targets.empty()) targets.push_back(baseTarget);
                for (const int target : targets) {
                    co_await Seconds(0.1);
                    Shoot(cast, target);
                    // Shots with a hit effect follow each other quickly: three targets are fired
                    // at after 0.1, 0.2 and 0.3 seconds. Without one, each shot gets a second to
                    // itself: 0.1, 1.2 and 2.3.
                    if (cast->assets->isHit != SkillHitFx::SkillHit) co_await Seconds(1);
                }
                break;
            case SkillPlayType::playTarget:
                for (const int target : targets) CastOnTarget(*cast, target);
                co_await Seconds(0.5);
                break;
            case SkillPlayType::playEmpty:
            case SkillPlayType::playCamera:
                break;
        }
    }
    // A shot plays its sound and calls back when it lands, at the latest after a second.
    if (cast->assets && cast->assets->playtype == SkillPlayType::playFly) {
        constexpr double longestFlight = 1;
        // Counts from the last shot. If no shot was fired because the cells were missing, this is
        // the only call of the callback; otherwise it usually finds the callback already used.
        engine::runAfter(longestFlight, [cast] { cast->tell(); });
        co_return;
    }
    if (cast->config) MusicManager::inst().PlaySound(cast->config->sound_skill_hit);
    cast->tell();
}

// The variant without pauses: it isn't a routine, and except for flying skills the callback has
// run before it returns. Of several targets, a playTarget skill shows only the first, and all
// shots of a flying skill start together.
void piecesprite::PlayNowSkill(int skillId, std::vector<int> targets, engine::Action<> callback) {
    PATCHABLE(piecesprite::PlayNowSkill, skillId, targets, callback);
    const std::shared_ptr<Cast> cast = BeginCast(skillId, std::move(callback));
    if (!cast->assets) return cast->tell();
    switch (cast->assets->playtype) {
        case SkillPlayType::playSelf:
            Logger::LogFormat("释放技能playSelf{0}", skillId);
            CastOnSelf(*cast, targets);
            break;
        case SkillPlayType::playTarget:
            if (!targets.empty()) CastOnTarget(*cast, targets.front());
            break;
        case SkillPlayType::playFly:
            Logger::LogFormat("释放技能playFly{0}", skillId);
            if (targets.empty()) targets.push_back(baseTarget);
            for (const int target : targets) Shoot(cast, target);
            // Returns instead of breaking, because the call below would report the end while the
            // shots are still in the air.
            return;
        case SkillPlayType::playEmpty:
        case SkillPlayType::playCamera:
            break;
    }
    cast->tell();
}

// Shows one effect for the whole board, placed relative to this cell. Whoever awaits this
// continues after 0.2 seconds, while the effect stays for 2.
engine::Routine piecesprite::CreateAllFx(int skillId) {
    PATCHABLE_ROUTINE(piecesprite::CreateAllFx, skillId);
    const Skill* assets = SkillsInfo::inst().getSkillInfoByID(skillId);
    if (!assets) co_return;
    Node* effect = effects::spawn(skillId, FightRecType::HeroSkillFx, assets->SkillPrefab, node());
    if (const SkillConfig* config = SkillInfoConfigManager::Instance().GetConfig(skillId))
        MusicManager::inst().PlaySound(config->sound_skill_cast);
    Logger::info("播放全屏特效");
    const bool own = PvpDataProxy::inst().isSelfCamp();
    effect->setLocalPosition({0, 0, -0.3f});
    // On the rival's turn the effect is turned over, so that it runs from their side.
    effect->setLocalEuler({own ? 0.f : 180.f, 0, 0});
    effects::drawOnTop(effect);
    piecesSpawn::inst().RecHeroObjects(skillId, effect, FightRecType::HeroSkillFx, 2);
    co_await Seconds(0.2);
}

// The template's name is also the key of the pool, so spawn and RecHeroObjects must get the same
// one.
static void showOnCell(Node* cell, const std::string& templateName, float seconds) {
    Node* effect = effects::spawn(templateName, cell);
    effect->setLocalPosition({});
    piecesSpawn::inst().RecHeroObjects(templateName, effect, seconds);
}

void piecesprite::CreateNewSkillPiece() {
    PATCHABLE_AS(void(piecesprite::*)(), piecesprite::CreateNewSkillPiece);
    showOnCell(node(), HerosInfo::inst().skillPieceCreate, 1);
}

// Stretches the skill's effect from this cell to the one where the new piece appears. Without
// assets or a target nothing is shown.
void piecesprite::CreateNewSkillPiece(piecesprite* target, int skillid) {
    PATCHABLE_AS(void(piecesprite::*)(piecesprite*, int), piecesprite::CreateNewSkillPiece, target, skillid);
    const Skill* assets = SkillsInfo::inst().getSkillInfoByID(skillid);
    if (!assets || !target) return;
    Node* effect = effects::spawn(skillid, FightRecType::HeroSkillFx, assets->SkillPrefab, node());
    effect->setLocalPosition({});
    effects::aimBeam(effect, effect->position(), target->hitFxPos->position());
    piecesSpawn::inst().RecHeroObjects(skillid, effect, FightRecType::HeroSkillFx, 1);
}

void piecesprite::CreatePieceHit() {
    PATCHABLE(piecesprite::CreatePieceHit);
    // The effect is taken from this hero's entry in the table, whichever hero is attacking. If the
    // entry is missing, the hit isn't shown.
    constexpr int hitEffectHero = 20013;
    const Hero* hero = HerosInfo::inst().getHeroInfoByID(hitEffectHero);
    if (hero) showOnCell(node(), hero->AtkhitPrefab, 2);
}
