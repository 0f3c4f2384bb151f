// A move: the line's pieces disappear, the board is refilled, and a hero appears at the line's end.
#include <algorithm>
#include <functional>

#include "client/battle/align_camera.h"
#include "client/battle/board/battle_assets.h"
#include "client/battle/board/effects.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/pieces_spawn.h"
#include "client/battle/board/piecesprite.h"
#include "client/battle/board/play_logic.h"
#include "client/battle/board/refill.h"
#include "client/battle/playback/skill_base.h"
#include "client/config/hero_config.h"
#include "client/config/skill_config.h"
#include "client/core/logger.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "client/guide/guide_step.h"
#include "client/guide/guide_sys.h"
#include "common/round/round_events.h"
#include "common/tables/skill_names.h"
#include "engine/base/clock.h"
#include "engine/scene/node.h"
#include "engine/scene/templates.h"

using engine::NextFrame;
using engine::Node;
using engine::Ref;
using engine::Routine;
using engine::Seconds;
using engine::Until;

// Lines with at least this many pieces are celebrated with cheers and effects.
static constexpr size_t celebratedLength = 7;
static constexpr int columns = GameBoardService::horizontal_count, rows = GameBoardService::vertical_count;

Routine SkillBase::ShowLine(std::vector<Ref<piecesprite>> line) {
    PATCHABLE_ROUTINE(SkillBase::ShowLine, line);
    int length = 0;
    std::vector<Ref<piecesprite>> drawn;
    for (const Ref<piecesprite>& one : line) {
        // The sounds rise with the length and have two digits: the third piece plays pick_03, the
        // twelfth pick_12, and from the 25th on it stays at pick_25.
        const std::string number = std::to_string(std::min(++length, 25));
        if (one) one->Selected(true);
        drawn.push_back(one);
        GamePlayController::inst().ShowWay(drawn);
        MusicManager::inst().PlaySound(length < 10 ? "pick_0" + number : "pick_" + number);
        co_await Seconds(0.1);
    }
    co_await Seconds(0.3);
}

// Moves the line's pieces to its last cell, one after the other, and counts them there. All arrive before the board is
// refilled.
static void gatherLine(const std::vector<Ref<piecesprite>>& line) {
    // The line must not be empty, because its last piece is the goal.
    constexpr double longest = 0.3, pause = 0.06;
    GamePlayController::inst().ShowWay({});
    const Ref<piecesprite> goal = line.back();
    // Long lines get shorter pauses. With 4 pieces the step is 0.06 and the last starts after 0.18
    // seconds; with 10 it is 0.3 / 10 = 0.03, and the last starts after 0.27.
    const double step = std::min(pause, longest / static_cast<double>(line.size()));
    double after = 0;
    for (const Ref<piecesprite>& one : line) {
        if (one && one != goal) one->FlyInto(goal, after);
        after += step;
    }
    // Read the colour while the pieces are still shown.
    const PieceType colour = colourOf(line);
    for (const Ref<piecesprite>& one : line)
        if (one) one->pieceHide(0.2f, one != goal);
    if (!goal) return;
    // The goal's view stays behind and stands in for the hero until creatHero() is called.
    goal->AwaitHero();
    goal->SetColorPanel(colour);
    goal->Count();
}

// Begins a move and leaves its line in seleckDatas and m_LastPieceData. ERoundSpriteFill()
// compares the line's length with the new pieces, and ERoundHeroAppear() clears both when the hero
// is there, so this event has to come before them.
Routine SkillBase::ERoundMoveList(RoundEvent_MoveList move) {
    PATCHABLE_ROUTINE(SkillBase::ERoundMoveList, move);
    seleckDatas.clear();
    const std::vector<Spot> line = GetPosList(move.moveList);
    for (const Spot& one : line) {
        seleckDatas.emplace_back(one.view());
        // The last cell keeps its piece, because the hero will appear on it. A line of 5 therefore
        // leaves 4 empty cells for the refill.
        if (one.index() != line.back().index()) one.clear();
    }
    if (seleckDatas.empty()) co_return;
    m_LastPieceData = seleckDatas.back();

    const bool own = PvpDataProxy::inst().isSelfCamp();
    if (playui* screen = GamePlayController::inst().ui) {
        if (!own) screen->EnemyGiveUp(false);
        screen->TurnIsDrawn();
    }
    piecesSpawn::inst().ShowEnemyMask(false);
    // Show the line, except if the player has drawn it themselves.
    if (move.bySkillId > 0 || !own) co_await ShowLine(seleckDatas);
    // Ask for the colours before gatherLine() hides the pieces. One skill piece in the line is
    // enough for the other sound.
    const bool hasSkill =
        std::ranges::any_of(seleckDatas, [](const auto& one) { return one && isSkill(one->color()); });
    gatherLine(seleckDatas);
    MusicManager::inst().PlaySound(hasSkill ? "skill_active" : "MATCH");
}

Routine SkillBase::ERoundSpriteFill(RoundEvent_SpriteFill fill) {
    PATCHABLE_ROUTINE(SkillBase::ERoundSpriteFill, fill);
    // GetPiece() hands out these slots in turn, so the list and its counter must be set before
    // refill() is called.
    m_slots = std::move(fill.slotList);
    m_slotsCount = 0;
    // If there are as many new pieces as the line had, no hero will appear on the line's last cell. Remove the piece on
    // this cell, too.
    if (m_LastPieceData && m_slots.size() >= seleckDatas.size()) {
        // For example, a line of 5 normally brings 4 new pieces. If 5 arrive, the last cell must
        // be emptied as well, or one piece would be left over.
        Logger::info("生成棋子，不生成英雄");
        Remove({m_LastPieceData->point_x, m_LastPieceData->point_y}, 0.2f);
        m_LastPieceData = nullptr;
        // Without this, creatHero() could celebrate a later hero for the length of this line.
        seleckDatas.clear();
        co_await Seconds(0.2);
    }
    // Wait until dead heroes have left the board.
    constexpr double longestFall = 1.2;
    // The limit keeps the fight going if a view doesn't disappear in time.
    const double deadline = engine::Clock::time() + longestFall;
    co_await Until([this, deadline] {
        // A Ref becomes null when its view is destroyed, so the list empties by itself as the dead
        // heroes leave.
        std::erase_if(m_PiecesHides, [](const auto& one) { return !one; });
        return m_PiecesHides.empty() || engine::Clock::time() > deadline || !GamePlayController::isInBattle;
    });
    // Forget the views that were still there at the deadline, so that they don't delay the next
    // refill as well.
    m_PiecesHides.clear();
    PvpDataProxy& fight = PvpDataProxy::inst();
    // This gives all pieces their final cells in the model at once. The views are still at their
    // old places and follow in piecesMove().
    refill(fight.currPvpData.board, fight.isSelfCamp(), [this] { return GetPiece(); });
    // Slots left over mean that this board differs from the server's. GetPiece() reports the
    // opposite case, too few slots, in the same way.
    if (m_slotsCount < m_slots.size()) {
        Logger::error("the server's refill has more pieces than the board has empty cells");
        lostEvent = true;
    }
    co_await Seconds(0.8);
    co_await piecesMove();
    co_await Seconds(0.2);
}

// Provides the next new piece for refill(). It returns a piece even when the list has run out,
// because refill() uses the result without a check.
std::shared_ptr<pieceData> SkillBase::GetPiece() {
    PATCHABLE(SkillBase::GetPiece);
    PieceType colour = PieceType::pieceCommon;
    if (m_slotsCount < m_slots.size()) {
        const FightSlot& slot = m_slots[m_slotsCount++];
        // Other kinds of slots don't set a colour, so their piece stays pieceCommon.
        if (slot.spriteType == ESpriteType::ColourPiece) colour = static_cast<PieceType>(slot.colour);
    } else {
        Logger::error("the server's refill has fewer pieces than the board has empty cells");
        lostEvent = true;
    }
    // The position is only a placeholder, which refill() replaces.
    return PvpDataProxy::CreatePieceData(0, 0, colour, PieceSkill::pieceEmpty);
}

// Lets the views follow the model. The rows start one after the other from the mover's base, the
// same order in which refill() fills them, so lower pieces make room first. Returns when the board
// is at rest, after 2 seconds more at the latest, or when the battle is over.
Routine SkillBase::piecesMove() {
    PATCHABLE_ROUTINE(SkillBase::piecesMove);
    const bool own = PvpDataProxy::inst().isSelfCamp();
    int falling = 0;
    for (int row = 0; row < rows && GamePlayController::isInBattle; ++row) {
        const int before = falling;
        for (int column = 0; column < columns; ++column)
            falling +=
                GameBoardService::inst().checkMove(own ? column : columns - 1 - column, own ? row : rows - 1 - row);
        // Play the sound once, with the first row in which something falls. If rows 0 and 1 are
        // still and row 2 moves, it plays at row 2 and not again.
        if (before == 0 && falling > 0) MusicManager::inst().PlaySound("board_falls");
        co_await Seconds(0.04);
    }
    constexpr double longest = 2;
    const double deadline = engine::Clock::time() + longest;
    co_await Until([deadline] {
        if (!GamePlayController::isInBattle || engine::Clock::time() > deadline) return true;
        // A cell without a view counts as moving, so that the next event finds a view on each cell
        // unless the time runs out.
        for (int index = 0; index < columns * rows; ++index)
            if (const piecesprite* view = GameBoardService::inst().GetPiecesprite(index); !view || view->isMove)
                return false;
        return true;
    });
}

// Ends a move: puts the hero into the model, shows them, and then creates the skill piece that the
// line may have earned. It waits for the hero's label last, so the next event doesn't cover it.
Routine SkillBase::ERoundHeroAppear(RoundEvent_HeroAppear birth) {
    PATCHABLE_ROUTINE(SkillBase::ERoundHeroAppear, birth);
    co_await Seconds(0.1);
    const Spot at = GetPos(birth.slot.xy);
    NetPlayLogic::inst().CreateHero(birth.slot);
    // The view can be missing or the hero may not have been created. The steps below then still
    // run, so the line is cleared in any case.
    if (at.hero() && at.view()) {
        // If the hero is already on this cell, only change the hit points.
        if (at.view()->GetContainsHeroObj())
            at.view()->onDamage(at.hero()->hp, 0, {}, 0);
        else
            co_await creatHero(at, 0, false);
    }

    playui* screen = GamePlayController::inst().ui;
    if (screen && screen->mView->m_showMS.isOn()) {
        screen->HideMoveSkillPieces(at.view());
        co_await Seconds(0.5);
        // A time of 0 marks skills that are cast when the hero appears. ERoundReleaseSkill() shows
        // the picture for those with 1.
        const bool acts = std::ranges::any_of(screen->m_moveSkillIds, [](int id) {
            const SkillConfig* skill = SkillInfoConfigManager::Instance().GetConfig(id);
            return skill && skill->time == 0;
        });
        if (acts && at.view()) co_await ShowCutIn(at.view(), birth.slot.heroId, false);
    }
    // Clear the line only now, because creatHero() needs its length to decide whether to
    // celebrate.
    m_LastPieceData = nullptr;
    seleckDatas.clear();
    if (birth.skillSlot.skillId > 0) {
        const Spot replaced = GetPos(birth.skillSlot.xy);
        // The old piece goes first, then the lights fly from the hero to the empty place, and the
        // new piece appears when they have arrived.
        if (replaced.view()) replaced.view()->pieceHide(0, true);
        const std::vector<Spot> cells(1, replaced);
        co_await SendLights(at, cells);
        CreateSkillPieces(birth.skillSlot);
    }
    co_await Seconds(0.3);
    // Wait until the label has counted up to the hero's hit points, so that the player can read each part.
    constexpr double longest = 3;
    const double deadline = engine::Clock::time() + longest;
    // Hold the view by a Ref, since it may be destroyed during the wait. The wait then ends at
    // once.
    const Ref<piecesprite> hero = at.view();
    const std::function<bool()> isRead = [hero, deadline] {
        return !hero || !hero->IsCounting() || engine::Clock::time() > deadline || !GamePlayController::isInBattle;
    };
    co_await Until(isRead);
}

// Shows the hero's large picture with the skills that they cast. `isLater`: shows the skills that are cast when a skill
// piece is released, instead of those that are cast when the hero appears.
Routine SkillBase::ShowCutIn(Ref<piecesprite> view, int heroId, bool isLater) {
    PATCHABLE_ROUTINE(SkillBase::ShowCutIn, view, heroId, isLater);
    if (!view) co_return;
    Node* effect = engine::Templates::make(HerosInfo::inst().heroSkillFx, view->node());
    effect->setLocalPosition({0.5f, 0.5f, -2});
    effects::drawOnTop(effect);
    effect->destroyAfter(0.5);
    MusicManager::inst().PlaySound("skill_cast");
    co_await Seconds(0.5);
    // Get the screen again after each wait instead of keeping the pointer, because it can be
    // closed in the meantime.
    if (playui* screen = GamePlayController::inst().ui) {
        screen->ShowSkillCGPieces(heroId, isLater);
        // The hero's view may be gone after the wait. The picture is then shown without being
        // placed.
        if (view) screen->PlaceCutIn(*view);
    }
    co_await Seconds(1.5);
    if (playui* screen = GamePlayController::inst().ui) screen->ShowSkillCGPieces(0, false);
}

// Replaces a piece by one with a skill.
void SkillBase::CreateSkillPieces(const FightSlot& slot) {
    PATCHABLE(SkillBase::CreateSkillPieces, slot);
    const Spot at = GetPos(slot.xy);
    if (!at.isOnBoard()) return;
    const auto kind = slot.spriteType;
    // A slot of the skill type without a valid id becomes a coloured piece without a skill. Plain
    // pieces have neither colour nor skill.
    const bool skilled = kind == ESpriteType::Skill && slot.skillId >= 1;
    at.put(PvpDataProxy::CreatePieceData(
        at.x, at.y, kind == ESpriteType::CommonPiece ? PieceType::pieceCommon : static_cast<PieceType>(slot.colour),
        skilled ? static_cast<PieceSkill>(slot.skillId) : PieceSkill::pieceEmpty));
    // The model has the new piece by now, so the view can be built from it.
    if (piecesprite* view = GameBoardService::inst().setChangeNewPiece(at.x, at.y)) view->CreateNewSkillPiece();
    MusicManager::inst().PlaySound("MATCH");
    Logger::LogFormat("创建一个技能棋子{0}", slot.skillId);
}

// Shows a hero who is already in the model, with an effect at their birth. CreateHero() must have
// been called for this cell before; otherwise nothing happens.
Routine SkillBase::creatHero(Spot at, int skillID, bool isRightNow) {
    PATCHABLE_ROUTINE(SkillBase::creatHero, at, skillID, isRightNow);
    co_await NextFrame();
    piecesprite* view = at.view();
    const pieceHeroData* hero = at.hero();
    // Check after the frame's wait, because the cell or the battle may have changed.
    if (!view || !hero || !GamePlayController::isInBattle) co_return;
    const Heroconfig* config = HeroconfigManager::Instance().GetConfig(hero->UID);
    const std::vector<std::string>& birthEffects = HerosInfo::inst().birthFx;
    const int last = static_cast<int>(birthEffects.size()) - 1;
    // Heroes from a celebrated line appear with the effect of the highest quality.
    const bool isCelebrated = seleckDatas.size() >= celebratedLength;
    // Quality counts from 1 and the effects from 0, so quality 3 takes effect 2. A missing
    // configuration takes effect 0, and a quality beyond the list takes the last one.
    const int kind = isCelebrated ? last : std::clamp(config ? config->quality - 1 : 0, 0, last);
    const Skill* skill = skillID > 0 ? SkillsInfo::inst().getSkillInfoByID(skillID) : nullptr;
    // A skill's effect replaces the effect of the birth, and with it the celebration.
    if (skill) {
        Node* effect = engine::Templates::make(skill->SkillPrefab, view->node());
        effect->setLocalPosition({0, 0, -0.2f});
        effect->destroyAfter(3);
    } else if (kind >= 0) {
        Node* effect =
            effects::spawn(kind, FightRecType::HeroBornFx, birthEffects[static_cast<size_t>(kind)], view->node());
        effect->setLocalPosition({0, 0, -0.2f});
        // This effect comes from effects::spawn(), so it is handed back after 2 seconds and not
        // destroyed like the skill's.
        piecesSpawn::inst().RecHeroObjects(kind, effect, FightRecType::HeroBornFx, 2);
        if (isCelebrated) {
            constexpr float weakShake = 0.35f;
            AlignCamera::inst().StartShakeCamera(weakShake);
            // The camera shakes for both players' long lines, but the cheers are only for the
            // player's own.
            if (PvpDataProxy::inst().isSelfCamp()) MusicManager::inst().PlaySound("cheers_1");
        }
    }
    view->CancelLine();
    view->CreadHero();
    // Callers that create several heroes in a row leave out this pause.
    if (!isRightNow) co_await Seconds(0.2);
}

// Shows nothing and only lets a frame pass. The skill piece that comes with a hero is created in
// ERoundHeroAppear().
Routine SkillBase::ERoundSkillAppear(RoundEvent_SkillAppear piece) {
    PATCHABLE_ROUTINE(SkillBase::ERoundSkillAppear, piece);
    co_await engine::NextFrame();
}

// Announces a skill before the events with its results are played. The order depends on the side:
// a rival's hero steps forward before the effect, the player's own after the large picture.
Routine SkillBase::ERoundReleaseSkill(RoundEvent_ReleaseSkill release) {
    PATCHABLE_ROUTINE(SkillBase::ERoundReleaseSkill, release);
    const int id = release.skillId;
    const Skill* assets = SkillsInfo::inst().getSkillInfoByID(id);
    const SkillConfig* skill = SkillInfoConfigManager::Instance().GetConfig(id);
    const Spot at = GetPos(release.genHeroXy);
    // Announce only the skills of the rival's heroes. For the player's own heroes, the large picture names the skill.
    if (piecesprite* caster = PvpDataProxy::inst().isSelfCamp() ? nullptr : at.view()) {
        caster->StepForward();
        caster->Announce(id);
        co_await Seconds(0.7);  // time to notice the caster before the skill works elsewhere
    }
    // Skills shown on the whole screen play here. For noonBell, ERoundAddBuffList() does this, so
    // it would be shown twice. Two more skills play on the caster's cell, and the rest are left to
    // the events that carry their id.
    if (assets && assets->playtype == SkillPlayType::playCamera && id != noonBell)
        co_await PlayNormalEvent(id);
    else if (id == muddle || id == tailwind)
        co_await PlaySkillEvent(at, id);

    playui* screen = GamePlayController::inst().ui;
    const bool waitsForThis = screen && std::ranges::count(screen->m_moveSkillIds, id) > 0;
    // The picture needs a skill with time 1 that is also in the screen's list for this move, and a
    // caster who is still on the board.
    if (skill && skill->time == 1 && waitsForThis && at.view())
        co_await ShowCutIn(at.view(), at.hero() ? at.hero()->UID : 0, true);
    if (piecesprite* caster = PvpDataProxy::inst().isSelfCamp() ? at.view() : nullptr) caster->StepForward();
}

// Shows a line in a fight without the server, from the drawing to the hero. It doesn't change the
// model, so the hero and the refilled pieces must be there before the views are moved. In the
// opening fight, LocalplayLogic continues afterwards.
Routine SkillBase::operating(OperatingRspd rspd) {
    PATCHABLE_ROUTINE(SkillBase::operating, rspd);
    const std::vector<Ref<piecesprite>> line = std::move(rspd.removeList);
    if (line.empty()) co_return;
    const bool own = PvpDataProxy::inst().isSelfCamp();
    if (playui* screen = GamePlayController::inst().ui) screen->TurnIsDrawn();
    piecesSpawn::inst().ShowEnemyMask(false);
    // The player has seen their own line while drawing it, so it is shown again only if the
    // computer draws for them.
    if (!own || LocalplayLogic::inst().startai) {
        co_await Seconds(0.5);
        co_await ShowLine(line);
        MusicManager::inst().PlaySound("MATCH");
    }
    const Ref<piecesprite> last = line.back();
    // Remember the cell now, in case the view is destroyed during the waits below.
    const Spot at = last ? Spot{last->point_x, last->point_y} : Spot{};
    gatherLine(line);
    GuideSys::inst().HideGuideView();
    GuideSys::inst().OfferStep(GuideStep::strongHero);
    co_await Seconds(0.6);
    co_await piecesMove();
    seleckDatas = line;  // creatHero() celebrates long lines
    // Use the position of the last piece now, because it may have fallen since the line was drawn.
    co_await creatHero(last ? Spot{last->point_x, last->point_y} : at, 0, false);
    seleckDatas.clear();
    // The next step of the opening fight starts here, so it must come after the line has been
    // cleared.
    if (GuideSys::inst().isOpeningFight()) LocalplayLogic::inst().RemovePieceAndCreateHeroEnd();
}
