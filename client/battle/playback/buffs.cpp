/*
 * Plays the events that put buffs on heroes, bases and pieces, and those that take them off. When
 * a buff is added, the skill behind it is shown first, often with lights from the caster to the
 * targets, and the buff itself follows. Buffs of heroes and pieces are passed to the views on
 * their cells. Those of a base are kept in its RoleInfo, and the screen is told after a change.
 */
#include <algorithm>

#include "client/battle/board/battle_assets.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/playback/skill_base.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "common/tables/skill_names.h"

using engine::NextFrame;
using engine::Routine;
using engine::Seconds;

// Does nothing unless the cell has both a hero in the model and a view, so a buff for a hero who
// has just died is dropped.
void SkillBase::AddHeroBuffEvent(Spot at, int buffId) {
    PATCHABLE(SkillBase::AddHeroBuffEvent, at, buffId);
    piecesprite* view = at.hero() ? at.view() : nullptr;
    if (!view) return;
    view->AddBuff(buffId);
    view->NameBuff(buffId);
}

// A buff added twice is in the list twice, and ERoundDelBuff() takes out one entry at a time.
void SkillBase::AddBaseBuff(bool moversBase, int buffId) {
    PATCHABLE(SkillBase::AddBaseBuff, moversBase, buffId);
    (moversBase ? mover() : rival()).buffId.push_back(buffId);
    // The view of this corner cell shows the buffs of both bases.
    if (piecesprite* corner = Spot{0, 0}.view()) corner->AddBaseBuff(moversBase ? moverCamp() : rivalCamp(), buffId);
    if (playui* screen = GamePlayController::inst().ui) screen->ShowBaseBuffs();
}

Routine SkillBase::ERoundAddBuff(RoundEvent_AddBuff buff) {
    PATCHABLE_ROUTINE(SkillBase::ERoundAddBuff, buff);
    const int skill = buff.bySkillId;
    // A buff with effects of its own takes the place of the skill's effect. The skill eelWhip is
    // shown in either case.
    const bool showsItself = BuffsInfo::inst().getSkillInfoByID(buff.buffId) && skill != eelWhip;
    if (skill > 0 && skill != oldDebt && skill != bigWave && !showsItself)
        co_await PlaySkillEvent(GetPos(buff.heroXy), skill);
    if (buff.addTarget != Bearer::Hero) {
        AddBaseBuff(buff.addTarget == Bearer::MoversBase, buff.buffId);
    } else {
        const Spot at = GetPos(buff.xy);
        const std::vector<Spot> lightTargets(1, at);
        if (skill > 0) co_await SendLights(GetPos(buff.heroXy), lightTargets);
        if (skill == luckyStrike) PlaySkill2Fx(luckyStrike, at.view(), CampType::NONE);
        // A buff that comes from leafShield is shown as leafShield, whatever its own id is.
        AddHeroBuffEvent(at, buff.byBuffId == BuffId::leafShield ? BuffId::leafShield : buff.buffId);
    }
    co_await Seconds(0.2);
}

Routine SkillBase::ERoundAddBuffList(RoundEvent_AddBuffList buffs) {
    PATCHABLE_ROUTINE(SkillBase::ERoundAddBuffList, buffs);
    if (buffs.bySkillId == longFuse) {
        std::vector<Spot> targets;
        for (const AddBuffListItem& one : buffs.addBuffList) targets.push_back(GetPos(one.xy));
        // This skill reaches its targets by its own effect, so no lights are sent below.
        // PlaySkillNow() isn't awaited, hence the pause.
        PlaySkillNow(GetPos(buffs.heroXy), longFuse, std::move(targets));
        co_await Seconds(0.5);
    }
    if (buffs.bySkillId == noonBell) co_await PlayNormalEvent(noonBell);
    if (buffs.bySkillId > 0 && buffs.bySkillId != longFuse) {
        std::vector<Spot> heroes;
        // Lights go only to heroes, but the loop below handles the other bearers, too.
        for (const AddBuffListItem& one : buffs.addBuffList)
            if (one.addTarget == Bearer::Hero) heroes.push_back(GetPos(one.xy));
        co_await SendLights(GetPos(buffs.heroXy), std::move(heroes));
    }
    for (const AddBuffListItem& one : buffs.addBuffList) {
        const Spot at = GetPos(one.xy);
        switch (one.addTarget) {
            case Bearer::Hero:
                AddHeroBuffEvent(at, buffs.byBuffId == BuffId::leafShield ? BuffId::leafShield : one.buffId);
                break;
            case Bearer::MoversBase:
            case Bearer::RivalsBase:
                AddBaseBuff(one.addTarget == Bearer::MoversBase, one.buffId);
                break;
            case Bearer::Piece:
            case Bearer::AnyPiece:
                if (piecesprite* view = at.view()) view->AddBuffToPieces(one.buffId);
                break;
        }
    }
    co_await Seconds(0.2);
}

Routine SkillBase::ERoundDelBuff(RoundEvent_DelBuff buff) {
    PATCHABLE_ROUTINE(SkillBase::ERoundDelBuff, buff);
    const auto bearer = buff.addTarget;
    const Spot at = GetPos(buff.xy);
    piecesprite* view = at.view();
    if (bearer == Bearer::Hero) {
        if (view) view->RemoveBuff(buff.buffId);
        // The shield's display ends together with the bubble.
        if (view && buff.buffId == BuffId::bubble) view->RemoveBuff(BuffId::leafShield);
        co_await Seconds(0.2);
    } else if (bearer == Bearer::MoversBase || bearer == Bearer::RivalsBase) {
        RoleInfo& base = bearer == Bearer::MoversBase ? mover() : rival();
        const auto one = std::ranges::find(base.buffId, buff.buffId);
        // The base doesn't have this buff, so there is nothing to take off or redraw.
        if (one == base.buffId.end()) co_return;
        base.buffId.erase(one);
        if (playui* screen = GamePlayController::inst().ui) screen->ShowBaseBuffs();
        // Mover and rival swap with the turn, but these maps belong to fixed sides. Comparing the
        // addresses tells whose base it is.
        auto& effects = &base == &PvpDataProxy::inst().currPvpData.mSelfInfo ? m_SelfPartDic : m_EnemyPartDic;
        if (const auto shown = effects.find(buff.buffId); shown != effects.end()) {
            // Hand the effect back before its entry is erased, since the entry holds the pointer.
            piecesSpawn::inst().RecHeroObjects(buff.buffId, shown->second, FightRecType::HeroBuff, 0);
            effects.erase(shown);
        }
        co_await NextFrame();
    } else if (view) {
        view->RemovePieceBuff(buff.buffId);
    }
}
