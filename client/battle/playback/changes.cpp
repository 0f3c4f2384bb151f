// Skills that change or move pieces and heroes.
#include <algorithm>

#include "client/battle/board/battle_assets.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/board/play_logic.h"
#include "client/battle/playback/skill_base.h"
#include "client/fight/pvp_data_proxy.h"
#include "common/round/round_events.h"
#include "common/tables/skill_names.h"
#include "engine/scene/node.h"
#include "engine/scene/templates.h"

using engine::Routine;
using engine::Seconds;

Routine SkillBase::ERoundChangeToHero(RoundEvent_ChangeToHero change) {
    PATCHABLE_ROUTINE(SkillBase::ERoundChangeToHero, change);
    co_await ChangeToHeros(std::move(change.slotList), change.bySkillId, change.buffId);
}

// Works in two passes. The first puts all heroes into the model and hides the old pieces, so that
// these vanish together. The second lets the heroes appear one after the other.
Routine SkillBase::ChangeToHeros(std::vector<FightSlot> slots, int skillid, int buffId) {
    PATCHABLE_ROUTINE(SkillBase::ChangeToHeros, slots, skillid, buffId);
    // After a reset of the board, the heroes are put back without the skill's effects.
    if (PvpDataProxy::inst().m_IsResetBoard) {
        co_await RebuildHeros(std::move(slots));
        co_return;
    }
    const Skill* skill = skillid > 0 ? SkillsInfo::inst().getSkillInfoByID(skillid) : nullptr;
    for (const FightSlot& slot : slots) {
        NetPlayLogic::inst().CreateHero(slot);
        piecesprite* view = GetPos(slot.xy).view();
        // Without a view the hero is still in the model, but there is nothing to show.
        if (!view) continue;
        view->pieceHide(0.2f, false);
        if (!skill) continue;
        engine::Node* effect = engine::Templates::make(skill->SkillPrefab, view->node());
        effect->setLocalPosition({0, 0, -0.2f});
        effect->destroyAfter(3);
    }
    co_await Seconds(0.6);
    for (const FightSlot& slot : slots) {
        const Spot at = GetPos(slot.xy);
        // The cells may have changed during the waits, so look them up again. A view that already
        // shows a hero is left alone.
        if (!at.hero() || !at.view() || at.view()->GetContainsHeroObj()) continue;
        if (buffId == BuffId::lookingGlass) {
            // A shot from the rival's base hits the piece before the hero appears on it.
            co_await BaseAtkHeroEvent(at.view(), lookingGlass, rivalCamp());
            PlaySkill2Fx(lookingGlass, at.view(), CampType::NONE);
        }
        // The last argument leaves out the pause after the hero, so a long list doesn't take too
        // long.
        co_await creatHero(at, 0, true);
    }
    co_await Seconds(0.2);
}

// Puts heroes back on a board that has been reset. The old piece is hidden without a delay, and
// each hero is complete before the next slot is handled.
Routine SkillBase::RebuildHeros(std::vector<FightSlot> slots) {
    PATCHABLE_ROUTINE(SkillBase::RebuildHeros, slots);
    PvpDataProxy& fight = PvpDataProxy::inst();
    for (FightSlot& slot : slots) {
        const std::optional<BoardCell> cell = BoardCell::Parse(slot.xy);
        // A slot whose position can't be parsed is skipped, and the others still get their heroes.
        if (!cell) continue;
        const Spot at{cell->x, cell->y};
        slot.hpSource = "0";
        NetPlayLogic::inst().CreateHero(slot);
        if (!at.view()) continue;
        at.view()->pieceHide(0, false, false);
        co_await creatHero(at, 0, true);
    }
    // Reset these after the last hero, because the loop waits in between. ChangeToHeros() reads
    // the flag, so later events take the usual path again.
    fight.m_ReconnectHeros.clear();
    fight.m_IsResetBoard = false;
}

// Goes through the list three times, so that the effects, the hiding and the new pieces each
// happen on all cells together.
Routine SkillBase::ERoundChangeToCommonSprite(RoundEvent_ChangeToCommonSprite change) {
    PATCHABLE_ROUTINE(SkillBase::ERoundChangeToCommonSprite, change);
    for (const FightSlot& slot : change.slotList) PlaySkillNow(GetPos(slot.xy), change.bySkillId);
    co_await Seconds(0.3);
    for (const FightSlot& slot : change.slotList)
        if (piecesprite* view = GetPos(slot.xy).view()) view->pieceHide(0.1f, true);
    co_await Seconds(0.2);
    // This also creates plain pieces, because it chooses colour and skill by the slot's type.
    for (const FightSlot& slot : change.slotList) CreateSkillPieces(slot);
}

// Swaps heroes with other pieces. The first loop changes the model and the pieces for all moves,
// and the second lets the heroes appear on their new cells.
Routine SkillBase::ERoundChangePosition(RoundEvent_ChangePosition change) {
    PATCHABLE_ROUTINE(SkillBase::ERoundChangePosition, change);
    if (change.bySkillId != stepBack) co_await PlayNormalEvent(change.bySkillId);
    GameBoardService& board = GameBoardService::inst();
    for (const ChangePosition& move : change.changeList) {
        const Spot from = GetPos(move.fromXY), to = GetPos(move.toXY);
        // These pointers keep both pieces alive while the hero's old cell gets a new one.
        const std::shared_ptr<pieceData> heroPiece = from.cell(), targetPiece = to.cell();
        // If both cells were the same, put() would replace the very piece that carries the hero,
        // and the hero would be lost.
        if (!heroPiece || !heroPiece->heros || !targetPiece || from.index() == to.index()) continue;
        // The hero takes the other piece's cell. A new piece of the same colour and kind fills the hero's old cell.
        from.put(PvpDataProxy::CreatePieceData(from.x, from.y, targetPiece->colorType, targetPiece->m_SkillType));
        // The hero object itself moves, so the hit points go with it.
        targetPiece->heros = heroPiece->heros;
        // The target takes the hero's colour. If a red hero moves onto a blue piece, a blue piece
        // is left on the old cell and the target becomes red.
        targetPiece->colorType = targetPiece->heros->colorType;
        targetPiece->m_SkillType = PieceSkill::pieceEmpty;
        targetPiece->setPoint(to.x, to.y);
        targetPiece->heros->isReborn = true;
        if (piecesprite* view = from.view()) view->pieceHide(0.2f, true);
        if (piecesprite* view = to.view()) view->pieceHide(0.2f, false);
        board.setChangeNewPiece(from.x, from.y);
        co_await Seconds(0.2);
    }
    for (const ChangePosition& move : change.changeList) {
        const Spot to = GetPos(move.toXY);
        // Moves that the first loop skipped can end up here, too. Go on only if a hero is in the
        // model and not yet shown.
        if (!to.hero() || !to.view() || to.view()->GetContainsHeroObj()) continue;
        if (change.bySkillId != comeHere) co_await PlaySkillEvent(to, change.bySkillId);
        co_await creatHero(to, 0, false);
        // The half that the hero came from decides the side, not the new cell. With 10 rows, y
        // from 0 to 4 is the player's half, so a hero pulled from y = 7 to y = 3 still belongs to
        // the rival.
        const bool wasOwn = GetPos(move.fromXY).y < GameBoardService::vertical_count / 2;
        if (piecesprite* view = to.view(); view && view->GetCamp() != wasOwn) view->ChangeSides();
    }
    co_await Seconds(0.2);
}

// Removes a piece from the model immediately, and from the screen within `seconds`.
void SkillBase::Remove(Spot at, float seconds) {
    PATCHABLE(SkillBase::Remove, at, seconds);
    at.clear();
    if (piecesprite* view = at.view()) view->pieceHide(seconds, true);
}

Routine SkillBase::ERoundDestroySkill(RoundEvent_DestroySkill blast) {
    PATCHABLE_ROUTINE(SkillBase::ERoundDestroySkill, blast);
    const Spot at = GetPos(blast.xy);
    co_await PlaySkillUntilItLands(GetPos(blast.heroXy), blast.bySkillId, at);
    // Show the hit first, because Remove() starts to hide the view.
    if (piecesprite* view = at.view()) view->CreatePieceHit();
    Remove(at, 0.2f);
    co_await Seconds(1);
}

// Die() handles both cases: a plain piece is hidden, and a hero gets the death that the refill
// waits for.
Routine SkillBase::ERoundDestorySprite(RoundEvent_DestroySprite blast) {
    PATCHABLE_ROUTINE(SkillBase::ERoundDestorySprite, blast);
    Die(GetPos(blast.xy));
    co_await Seconds(0.2);
}

Routine SkillBase::ERoundHeroDisappear(RoundEvent_HeroDisappear leaving) {
    PATCHABLE_ROUTINE(SkillBase::ERoundHeroDisappear, leaving);
    if (leaving.bySkillId > 0) co_await PlayNormalEvent(leaving.bySkillId);
    co_await Seconds(0.5);
    // The heroes leave together, since Die() doesn't wait.
    for (const Spot& one : GetPosList(leaving.heroList)) Die(one);
    co_await Seconds(0.2);
}

Routine SkillBase::ERoundShockWave(RoundEvent_ShockWave wave) {
    PATCHABLE_ROUTINE(SkillBase::ERoundShockWave, wave);
    const Spot from = GetPos(wave.heroXy);
    // The wave begins in the caster's column, in the first row across the middle: y = 5 if it is
    // the player's turn, and y = 4 if it is the rival's.
    const std::vector<Spot> first(1, Spot{from.x, PvpDataProxy::inst().isSelfCamp() ? 5 : 4});
    co_await PlaySkillEvent(from, wave.bySkillId, first);
    // Remove() doesn't list the views in m_PiecesHides, so the refill doesn't wait for them.
    for (const Spot& one : GetPosList(wave.removeList)) Remove(one, 0.2f);
    co_await Seconds(0.2);
}

// One explosion of ERoundDestruction(), which runs several at the same time. The damage and the
// loss of the piece come after the skill has landed on it.
Routine SkillBase::Explode(Spot from, int skillId, DestructionSkill piece) {
    PATCHABLE_ROUTINE(SkillBase::Explode, from, skillId, piece);
    const Spot at = GetPos(piece.skillXy);
    co_await PlaySkillUntilItLands(from, skillId, at);
    for (const DestructionAtk& hit : piece.atkList) Hurt(GetPos(hit.atkHeroXy), hit.atkHeroHp, hit.atkHeroIsDie != 0);
    Remove(at, 0.2f);
}

// Each explosion begins a frame after the last one.
Routine SkillBase::ERoundDestruction(RoundEvent_Destruction blast) {
    PATCHABLE_ROUTINE(SkillBase::ERoundDestruction, blast);
    // Keep the handles, so that the end of each explosion can be awaited below.
    std::vector<engine::RoutineHandle> explosions;
    for (const DestructionSkill& one : blast.destructionSkillList) {
        explosions.push_back(startRoutine(Explode(GetPos(blast.heroXy), blast.bySkillId, one)));
        co_await engine::NextFrame();
    }
    co_await Seconds(1);
    // The second above is only the minimum. Explosions that take longer still change the model, so
    // the next event has to wait for them.
    co_await engine::Until([&] { return std::ranges::none_of(explosions, &engine::RoutineHandle::isRunning); });
    co_await Seconds(0.2);
}

Routine SkillBase::ERoundSkillOffset(RoundEvent_SkillOffset skill) {
    PATCHABLE_ROUTINE(SkillBase::ERoundSkillOffset, skill);
    // No view is given, so the effect is placed by the rival's side and not by a cell.
    PlaySkill2Fx(skill.skillId, nullptr, rivalCamp());
    co_await PlayNormalEvent(skill.skillId);
}
