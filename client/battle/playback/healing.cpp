// Healing, hit points lost without an attack, and revived heroes.
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/board/play_logic.h"
#include "client/battle/playback/skill_base.h"
#include "client/config/skill_config.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "common/tables/skill_names.h"

using engine::Routine;
using engine::Seconds;

// Shows the skill, sends lights to all targets together, and only then changes the hit points, so
// that the numbers rise when the lights have arrived.
Routine SkillBase::ERoundAddHp(RoundEvent_AddHp heal) {
    PATCHABLE_ROUTINE(SkillBase::ERoundAddHp, heal);
    if (heal.bySkillId != secondHelping) co_await PlayNormalEvent(heal.bySkillId);
    co_await Seconds(0.2);
    std::vector<Spot> heroes;
    for (const HeroAddHp& one : heal.addHpList) heroes.push_back(GetPos(one.xy));
    co_await SendLights(GetPos(heal.heroXy), std::move(heroes));
    for (const HeroAddHp& one : heal.addHpList) {
        const Spot at = GetPos(one.xy);
        pieceHeroData* hero = at.hero();
        // The hero is looked up after the waits and may be gone by then. The rest of the list is
        // still healed.
        if (!hero) continue;
        // The amount is added as it is, without an upper limit here.
        hero->hp += one.addHp;
        PlaySkillNow(at, heal.bySkillId);
        if (piecesprite* view = at.view()) view->AddHp(hero->hp, one.hpSource);
    }
}

// Heals a single hero, on whose cell the skill is shown as well.
Routine SkillBase::ERoundAddHeroHp(RoundEvent_AddHeroHp heal) {
    PATCHABLE_ROUTINE(SkillBase::ERoundAddHeroHp, heal);
    const Spot at = GetPos(heal.heroXy);
    if (heal.bySkillId >= 1) co_await PlaySkillEvent(at, heal.bySkillId);
    // Get this pointer only after the effect, because the model can change while the routine
    // waits.
    pieceHeroData* hero = at.hero();
    if (!hero) co_return;
    hero->hp += heal.addHp;
    if (heal.bySkillId == undertow) PlaySkill2Fx(undertow, at.view(), CampType::NONE);
    if (piecesprite* view = at.view()) view->AddHp(hero->hp, {});
    co_await Seconds(1);
}

// Healing goes to the base of the player whose turn it is. One skill has its own effect here;
// otherwise the buff's effect is shown.
Routine SkillBase::ERoundAddBaseHp(RoundEvent_AddBaseHp heal) {
    PATCHABLE_ROUTINE(SkillBase::ERoundAddBaseHp, heal);
    ChangeBaseHp(mover(), heal.addBaseHp);
    if (heal.bySkillId == oneMoreRound) {
        PlaySkill2Fx(oneMoreRound, nullptr, moverCamp());
        co_await Seconds(1);
    } else {
        co_await PlayBaseEffect(moverCamp(), heal.byBuffId);
    }
}

// Returns the skill whose effects and sounds show this loss of hit points.
static int shownSkill(const RoundEvent_DelHp& loss) {
    if (loss.bySkillId == longFuse) return chainReaction;  // the fuse has burnt down: it explodes
    if (loss.byBuffId == BuffId::oldDebt) return oldDebt;
    // A loss without skill and buff is shown as slowClock. A loss by a buff other than oldDebt,
    // without a skill, gives 0.
    return loss.bySkillId == 0 && loss.byBuffId == 0 ? slowClock : loss.bySkillId;
}

Routine SkillBase::ERoundDelHp(RoundEvent_DelHp loss) {
    PATCHABLE_ROUTINE(SkillBase::ERoundDelHp, loss);
    const int cause = shownSkill(loss);
    // The sound is played once for the whole list, and not at all if the cause has no
    // configuration.
    if (const SkillConfig* skill = SkillInfoConfigManager::Instance().GetConfig(cause))
        MusicManager::inst().PlaySound(cause == undertow ? skill->sound_skill_cast : skill->sound_skill_hit);
    // These two buffs end with the loss that they announced, so don't show them again.
    const bool isLastLoss = loss.bySkillId == longFuse || loss.byBuffId == BuffId::oldDebt;
    for (const HeroDelHp& one : loss.delHpList) {
        // An entry without a cell means the mover's base.
        if (one.xy.empty()) {
            ChangeBaseHp(mover(), -one.delHp);
            continue;
        }
        const Spot at = GetPos(one.xy);
        PlaySkillHitFx(cause, at.view(), CampType::NONE);
        // This skill sends something from its caster to each hero hit, so the caster's view has to
        // create it.
        if (loss.bySkillId == smallStorm)
            if (piecesprite* caster = GetPos(loss.heroXy).view()) caster->CreateNewSkillPiece(at.view(), smallStorm);
        // Heroes who survive are shown the buff that hurts them. This comes before Hurt(), while
        // the hero is certainly still in the model.
        if (one.delIsDie == 0 && !isLastLoss && loss.byBuffId > 0) AddHeroBuffEvent(at, loss.byBuffId);
        // Hurt() either shows the new hit points or removes the hero, as the server's flag says.
        Hurt(at, one.delHp, one.delIsDie != 0);
    }
    co_await Seconds(0.5);
}

Routine SkillBase::ERoundRevive(RoundEvent_Revive revival) {
    PATCHABLE_ROUTINE(SkillBase::ERoundRevive, revival);
    const FightSlot& slot = revival.slot;
    const Spot at = GetPos(slot.xy);
    if (!at.isOnBoard()) co_return;
    // The dead hero's cell may hold any piece by now, so put a fresh one in the hero's colour
    // there before the hero is created on it.
    at.put(PvpDataProxy::CreatePieceData(at.x, at.y, static_cast<PieceType>(slot.colour), PieceSkill::pieceEmpty));
    NetPlayLogic::inst().CreateHero(slot);
    if (piecesprite* view = GameBoardService::inst().setChangeNewPiece(at.x, at.y)) {
        // Hide the new piece at once, because the cell is to look empty until the hero appears.
        view->pieceHide(0, false, false);
        view->AwaitHero();
    }
    co_await Seconds(2.1);
    co_await PlaySkillEvent(at, revival.bySkillId);
    // Check again after the waits. The view may be gone, or may already show the hero.
    if (at.view() && !at.view()->GetContainsHeroObj()) co_await creatHero(at, 0, false);
    co_await Seconds(1);
}
