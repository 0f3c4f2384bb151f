/*
 * Turns each raw round event into a typed record, runs the routine that matches its kind, and
 * supplies the helpers those routines share. Control goes from SetEvent to PlayAny, which picks
 * the routine by event type, and then usually to Play, which decodes the record and awaits the
 * routine. Cell names pass through GetPos or GetPosList, so the resulting Spots address the board
 * data and the views in the same screen coordinates. Many helpers ask PvpDataProxy whose turn it
 * is at the moment of the call, so an event has to finish before the turn changes.
 */
#include "client/battle/playback/skill_base.h"

#include "client/battle/board/battle_assets.h"
#include "client/battle/board/effects.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/piecesprite.h"
#include "client/config/skill_config.h"
#include "client/core/logger.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "common/round/round_events.h"
#include "common/wire/codec.h"
#include "engine/base/clock.h"
#include "engine/scene/node.h"
#include "engine/scene/templates.h"
#include "engine/scene/tween.h"

using engine::NextFrame;
using engine::Node;
using engine::Routine;
using engine::Seconds;
using engine::Vec3;

// Looked up again on each call, so the result can differ before and after a wait. Test it for null
// each time instead of keeping the pointer.
piecesprite* Spot::view() const {
    return GameBoardService::inst().GetPiecespriteByPos(x, y);
}
std::shared_ptr<pieceData> Spot::cell() const {
    // The test keeps a default Spot from indexing the array with -1. It only looks at x, so the
    // coordinates of any other Spot must already lie within the board.
    return isOnBoard() ? PvpDataProxy::inst().currPvpData.board[x][y] : nullptr;
}
pieceHeroData* Spot::hero() const {
    return PvpDataProxy::inst().getPieceHeroDataBypos(x, y);
}
// Off the board this does nothing, and the piece passed in is simply released.
void Spot::put(std::shared_ptr<pieceData> cell) const {
    if (isOnBoard()) PvpDataProxy::inst().currPvpData.board[x][y] = std::move(cell);
}

// Returns the name of an event in the log. Some differ from the record's name.
static std::string logName(const RoundEvent& round, const char* name) {
    switch (round.eventType) {
        case ERoundEventType::SkillAppear:
            return "skillAppearObj";
        case ERoundEventType::DelHp:
            return "衰老RoundEvent_DelHp";
        case ERoundEventType::ExtraTime:
            return "extraTimeData";
        case ERoundEventType::DestroySprite:
            return "RoundEvent_DestorySprite";
        default:
            return name;
    }
}

// Plays an event of any kind: waits for the next frame, reads the record and calls the event's routine if the fight
// still runs.
template <class T>
Routine SkillBase::Play(RoundEvent round, Routine (SkillBase::*event)(T)) {
    // T is deduced from the parameter of the member function, so the routine chosen in PlayAny
    // also decides which record type is read.
    co_await NextFrame();
    T record;
    if (!ReadRoundEvent(round, record)) {
        // The event's routine is not run, so the board's model lacks this change from here on. The
        // flag is how the rest of the client learns of it.
        inst().lostEvent = true;
        co_return;
    }
    // Logged before the record is moved into the routine, and before the fight is checked, so an
    // event that comes too late to be played still appears in the log.
    Logger::info(logName(round, T::recordType().name) + Codec::GetJsonData(record));
    if (GamePlayController::isInBattle) co_await (inst().*event)(std::move(record));
}

Routine SkillBase::SetEvent(RoundEvent round) {
    PATCHABLE_ROUTINE(SkillBase::SetEvent, round);
    co_await PlayAny(std::move(round));
}

// A plain function, not a coroutine: it only selects and returns the routine, which SetEvent then
// awaits. The event is moved into Play's by-value parameter, so it stays alive across Play's waits
// after this function has returned.
Routine SkillBase::PlayAny(RoundEvent round) {
    switch (round.eventType) {
        case ERoundEventType::MoveList:
            return Play(std::move(round), &SkillBase::ERoundMoveList);
        case ERoundEventType::SpriteFill:
            return Play(std::move(round), &SkillBase::ERoundSpriteFill);
        case ERoundEventType::HeroAppear:
            return Play(std::move(round), &SkillBase::ERoundHeroAppear);
        case ERoundEventType::SkillAppear:
            return Play(std::move(round), &SkillBase::ERoundSkillAppear);
        case ERoundEventType::ReleaseSkill:
            return Play(std::move(round), &SkillBase::ERoundReleaseSkill);
        case ERoundEventType::NormalAtk:
            return Play(std::move(round), &SkillBase::ERoundNormalAtk);
        // This kind has no record to read, so it bypasses Play, and with it the one-frame wait,
        // the log entry and the isInBattle test.
        case ERoundEventType::Disconnect:
            return inst().ERoundDisconnect();
        case ERoundEventType::GiveUp:
            return Play(std::move(round), &SkillBase::ERoundGiveUp);
        case ERoundEventType::AddBuff:
            return Play(std::move(round), &SkillBase::ERoundAddBuff);
        case ERoundEventType::DelBuff:
            return Play(std::move(round), &SkillBase::ERoundDelBuff);
        case ERoundEventType::ChangeToHero:
            return Play(std::move(round), &SkillBase::ERoundChangeToHero);
        case ERoundEventType::ChangePosition:
            return Play(std::move(round), &SkillBase::ERoundChangePosition);
        case ERoundEventType::AddHp:
            return Play(std::move(round), &SkillBase::ERoundAddHp);
        case ERoundEventType::SecKill:
            return Play(std::move(round), &SkillBase::ERoundSecKill);
        case ERoundEventType::Confusion:
            return Play(std::move(round), &SkillBase::ERoundConfusion);
        case ERoundEventType::AtkBase:
            return Play(std::move(round), &SkillBase::ERoundAtkBase);
        case ERoundEventType::AddBaseHp:
            return Play(std::move(round), &SkillBase::ERoundAddBaseHp);
        case ERoundEventType::AtkAll:
            return Play(std::move(round), &SkillBase::ERoundAtkAll);
        case ERoundEventType::DestroySkill:
            return Play(std::move(round), &SkillBase::ERoundDestroySkill);
        case ERoundEventType::AtkRandom:
            return Play(std::move(round), &SkillBase::ERoundAtkRandom);
        case ERoundEventType::SacrificeForBase:
            return Play(std::move(round), &SkillBase::ERoundSacrificeForBase);
        case ERoundEventType::SacrificeForAtk:
            return Play(std::move(round), &SkillBase::ERoundSacrificeForAtk);
        case ERoundEventType::ShockWave:
            return Play(std::move(round), &SkillBase::ERoundShockWave);
        case ERoundEventType::Cleavage:
            return Play(std::move(round), &SkillBase::ERoundCleavage);
        case ERoundEventType::AddHeroHp:
            return Play(std::move(round), &SkillBase::ERoundAddHeroHp);
        case ERoundEventType::DelHp:
            return Play(std::move(round), &SkillBase::ERoundDelHp);
        case ERoundEventType::CrossRoad:
            return Play(std::move(round), &SkillBase::ERoundCrossRoad);
        case ERoundEventType::Revive:
            return Play(std::move(round), &SkillBase::ERoundRevive);
        case ERoundEventType::SkillOffset:
            return Play(std::move(round), &SkillBase::ERoundSkillOffset);
        case ERoundEventType::HeroDisappear:
            return Play(std::move(round), &SkillBase::ERoundHeroDisappear);
        case ERoundEventType::GuideChat:
            return Play(std::move(round), &SkillBase::ERoundGuideChat);
        case ERoundEventType::AddBuffList:
            return Play(std::move(round), &SkillBase::ERoundAddBuffList);
        case ERoundEventType::ChangeToCommonSprite:
            return Play(std::move(round), &SkillBase::ERoundChangeToCommonSprite);
        case ERoundEventType::Snipe:
            return Play(std::move(round), &SkillBase::ERoundSnipe);
        case ERoundEventType::Destruction:
            return Play(std::move(round), &SkillBase::ERoundDestruction);
        case ERoundEventType::ExtraTime:
            return Play(std::move(round), &SkillBase::ERoundExtraTime);
        case ERoundEventType::DestroySprite:
            return Play(std::move(round), &SkillBase::ERoundDestorySprite);
        case ERoundEventType::RoundChange:
            return Play(std::move(round), &SkillBase::ERoundRoundChange);
        case ERoundEventType::GameOver:
            return Play(std::move(round), &SkillBase::ERoundGameOver);
        // Kinds without a case end up here. They leave the model untouched and don't set
        // lostEvent, so playback carries on with the next event.
        default:
            return inst().TestFight(static_cast<int>(round.eventType));
    }
}

// Skips an event that has no routine.
Routine SkillBase::TestFight(int eventType) {
    PATCHABLE_ROUTINE(SkillBase::TestFight, eventType);
    co_await NextFrame();
    Logger::LogFormat("round event {0} is skipped: the client has no playback for it", eventType);
}

// Handles the effects of both bases. The maps are cleared once their effects are handed back, so a
// second call finds nothing and can't return the same effect twice.
void SkillBase::DefaultState() {
    PATCHABLE(SkillBase::DefaultState);
    for (auto* effects : {&m_SelfPartDic, &m_EnemyPartDic}) {
        for (const auto& [buff, effect] : *effects)
            piecesSpawn::inst().RecHeroObjects(buff, effect, FightRecType::HeroBuff, 0);
        effects->clear();
    }
}

// Text that can't be parsed gives a default Spot instead of an error, so callers notice it through
// a null view or isOnBoard. In the mover's own turn "3_7" is used as named; in the rival's turn it
// is mirrored first.
Spot SkillBase::GetPos(const std::string& xy) {
    const std::optional<BoardCell> named = BoardCell::Parse(xy);
    if (!named) return {};
    const BoardCell cell = PvpDataProxy::inst().isSelfCamp() ? *named : named->mirrored();
    return {cell.x, cell.y};
}

// Keeps the order of the cells, and reads the turn once so that the whole list is mirrored or none
// of it. A list that can't be parsed gives an empty result.
std::vector<Spot> SkillBase::GetPosList(const std::string& cells) {
    std::vector<Spot> spots;
    const bool own = PvpDataProxy::inst().isSelfCamp();
    if (const auto named = BoardCell::ParseList(cells)) {
        for (const BoardCell& one : *named) {
            const BoardCell cell = own ? one : one.mirrored();
            spots.push_back({cell.x, cell.y});
        }
    }
    return spots;
}

// Returns a reference into the fight's data, chosen by the turn at the time of the call. A
// reference that is kept continues to mean the same player after the turn changes, while a new
// call may return the other one.
RoleInfo& SkillBase::mover() {
    PvpDataProxy& fight = PvpDataProxy::inst();
    return fight.isSelfCamp() ? fight.currPvpData.mSelfInfo : fight.currPvpData.mEnemyInfo;
}
RoleInfo& SkillBase::rival() {
    PvpDataProxy& fight = PvpDataProxy::inst();
    return fight.isSelfCamp() ? fight.currPvpData.mEnemyInfo : fight.currPvpData.mSelfInfo;
}
// Uses the same mapping as ERoundRoundChange: Camp_A is this player, so it is the mover's camp in
// their own turn.
CampType SkillBase::moverCamp() {
    return PvpDataProxy::inst().isSelfCamp() ? CampType::Camp_A : CampType::Camp_B;
}
CampType SkillBase::rivalCamp() {
    return PvpDataProxy::inst().isSelfCamp() ? CampType::Camp_B : CampType::Camp_A;
}

// `by` is signed: a base with 30 hit points and -5 ends at 25, and the screen receives this new
// total, not the difference.
void SkillBase::ChangeBaseHp(RoleInfo& base, int by) {
    base.hp += by;
    // The owner is recognized by address, so pass the reference from mover() or rival(). A copy
    // would count as the rival's base.
    const bool own = &base == &PvpDataProxy::inst().currPvpData.mSelfInfo;
    if (playui* screen = GamePlayController::inst().ui) screen->updateBaseHp(own, base.hp);
}

Vec3 SkillBase::GetBasePos(CampType camp) const {
    PATCHABLE(SkillBase::GetBasePos, camp);
    constexpr float distance = 20;  // from the camera; the board is farther away, at 24
    return effects::basePosition(camp, distance);
}

// Shows an effect for a second, on a view or else at a position.
static void showBriefly(const std::string& templateName, piecesprite* view, Vec3 at, float scale) {
    if (templateName.empty()) return;
    Node* effect = engine::Templates::make(templateName, GamePlayController::inst().node());
    // A view takes precedence over `at`. Its position is copied once, so the effect doesn't follow
    // a piece that moves during that second. The scale applies only without a view; on a piece the
    // template keeps its own size.
    effect->setPosition(view ? view->node()->position() + Vec3{0, 0, -0.2f} : at);
    if (!view) effect->setLocalScale({scale, scale, scale});
    effects::drawOnTop(effect);
    effect->destroyAfter(1);
}

// Needs a view or a camp; with neither, or with an unknown skill, nothing is shown. The base
// position is worked out only when there is no view, and the zero vector passed otherwise is
// ignored by showBriefly.
void SkillBase::PlaySkillHitFx(int skillId, piecesprite* view, CampType camp) {
    PATCHABLE(SkillBase::PlaySkillHitFx, skillId, view, camp);
    const Skill* skill = SkillsInfo::inst().getSkillInfoByID(skillId);
    if (skill && (view || camp != CampType::NONE))
        showBriefly(skill->SkillHitPrefab, view, view ? Vec3{} : GetBasePos(camp), 0.2f);
}

// Follows the same rules as PlaySkillHitFx but takes the skill's second template, and draws it
// larger at a base: 0.3 instead of 0.2.
void SkillBase::PlaySkill2Fx(int skillId, piecesprite* view, CampType camp) {
    PATCHABLE(SkillBase::PlaySkill2Fx, skillId, view, camp);
    const Skill* skill = SkillsInfo::inst().getSkillInfoByID(skillId);
    if (skill && (view || camp != CampType::NONE))
        showBriefly(skill->SkillPrefab2, view, view ? Vec3{} : GetBasePos(camp), 0.3f);
}

// Spots off the board aren't dropped but become -1, so each index keeps the place of its Spot in
// the list.
static std::vector<int> cellIndexes(const std::vector<Spot>& spots) {
    std::vector<int> all;
    for (const Spot& one : spots) all.push_back(one.index());
    return all;
}

// Looks for the caster only after a frame has passed, so the piece must still be there by then.
// Ends when the caster's own skill routine ends.
Routine SkillBase::PlaySkillEvent(Spot from, int skillID, std::vector<Spot> targets) {
    PATCHABLE_ROUTINE(SkillBase::PlaySkillEvent, from, skillID, targets);
    co_await NextFrame();
    piecesprite* caster = from.view();
    if (!caster) co_return;
    co_await caster->PlaySkill(skillID, cellIndexes(targets), {});
}

// The counterpart of PlaySkillEvent for callers that don't wait: it starts the skill in this frame
// and returns at once.
void SkillBase::PlaySkillNow(Spot from, int skillID, std::vector<Spot> targets) {
    PATCHABLE(SkillBase::PlaySkillNow, from, skillID, targets);
    if (piecesprite* caster = from.view()) caster->PlayNowSkill(skillID, cellIndexes(targets), {});
}

Routine SkillBase::PlaySkillUntilItLands(Spot from, int skillID, Spot target) {
    PATCHABLE_ROUTINE(SkillBase::PlaySkillUntilItLands, from, skillID, target);
    piecesprite* caster = from.view();
    if (!caster) co_return;
    // Shared with the callback because the skill may land after the timeout, when this routine and
    // its local variables are gone. The callback's own reference keeps the flag alive.
    const auto landed = std::make_shared<bool>(false);
    std::vector<int> aim;
    // A target off the board leaves the list empty, whereas cellIndexes would put -1 in it.
    if (target.isOnBoard()) aim.push_back(target.index());
    caster->PlayNowSkill(skillID, std::move(aim), [landed] { *landed = true; });
    constexpr double timeout = 1.5;
    // The limit keeps the round going if the callback never comes. Started at time 10, the wait
    // ends when the skill lands, say at 10.6, or else at the first check after 11.5.
    const double deadline = engine::Clock::time() + timeout;
    // Not inlined, because GCC 12 destroys the captures of a lambda inside co_await twice.
    const std::function<bool()> isOver = [landed, deadline] { return *landed || engine::Clock::time() > deadline; };
    co_await engine::Until(isOver);
}

Routine SkillBase::SendLights(Spot from, std::vector<Spot> to) {
    PATCHABLE_ROUTINE(SkillBase::SendLights, from, to);
    constexpr double onItsWay = 0.4, fades = 0.5;
    bool any = false;
    // Nothing in this loop waits, so all the lights fly at the same time: three targets take 0.4
    // seconds together, not 1.2.
    for (const Spot& one : to) {
        // A light needs a view at both ends, and the caster's own cell is skipped because the
        // light would have nowhere to travel.
        if (!from.view() || !one.view() || one.index() == from.index()) continue;
        Node* light = engine::Templates::make(HerosInfo::inst().spellFx, GamePlayController::inst().node());
        light->setPosition(from.view()->hitFxPos->position());
        effects::drawOnTop(light);
        engine::Tween::moveTo(light, one.view()->hitFxPos->position(), onItsWay)->ease(engine::Ease::SineInOut);
        // Lives for 0.9 seconds in total. The routine returns after 0.4, when the light arrives,
        // so the last 0.5 overlap with whatever the caller does next.
        light->destroyAfter(onItsWay + fades);
        any = true;
    }
    // Without a single light there is nothing to wait for, and the caller goes on without a delay.
    if (any) co_await Seconds(onItsWay);
}

Routine SkillBase::PlayNormalEvent(int skillId) {
    PATCHABLE_ROUTINE(SkillBase::PlayNormalEvent, skillId);
    const bool own = PvpDataProxy::inst().isSelfCamp();
    // The effects are created by the piece in column 2, at row 4 in this player's turn and row 5
    // in the rival's. These are already screen coordinates, so they don't go through GetPos. If
    // the cell has no view, the routine ends immediately.
    if (piecesprite* middle = Spot{2, own ? 4 : 5}.view()) co_await middle->CreateAllFx(skillId);
}

Routine SkillBase::PlayBaseEffect(CampType camp, int buffId) {
    PATCHABLE_ROUTINE(SkillBase::PlayBaseEffect, camp, buffId);
    // Sound and picture come from two separate tables. Without a row in the first neither is
    // played; without an entry in the second only the sound is.
    if (const Buffconfig* config = BuffconfigManager::Instance().GetConfig(buffId)) {
        MusicManager::inst().PlaySound(config->sound_buff);
        if (const Buff* buff = BuffsInfo::inst().getSkillInfoByID(buffId))
            showBriefly(buff->buffPrefab, nullptr, GetBasePos(camp), 0.5f);
    }
    // Waits even if nothing was shown, so the event takes the same time whether or not the buff is
    // configured.
    co_await Seconds(1);
}
