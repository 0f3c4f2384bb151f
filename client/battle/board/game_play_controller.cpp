/*
 * Drives a battle from its first data to its result. Events start the main steps: initGameBoard()
 * builds the board and resets the input, StartBattleEvent() plays the waiting round events one
 * after another through SkillBase, and OpenResult() ends the fight. Between them OnUpdate() polls
 * the server, offers hints and finishes lines. These steps share the flags for input and turn,
 * which changeCamp() sets anew for each turn. OnEnter() has to run before a fight, because
 * OpenResult() and OnExit() stop the listening.
 */
#include "client/battle/board/game_play_controller.h"

#include <utility>

#include "client/battle/board/battle_assets.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/line_ribbon.h"
#include "client/battle/board/play_logic.h"
#include "client/battle/playback/skill_base.h"
#include "client/config/rank_config.h"
#include "client/core/game_event_type.h"
#include "client/core/logger.h"
#include "client/core/music_manager.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/playui.h"
#include "client/guide/guide_mouse_control.h"
#include "client/guide/guide_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "engine/base/clock.h"
#include "engine/device/device.h"
#include "engine/scene/node.h"
#include "engine/scene/sprite.h"

void GamePlayController::OnEnter() {
    m_listening.to(GameEventType::EVENT_DATAINITED, this, &GamePlayController::initGameBoard);
    m_listening.to(GameEventType::EVENT_BATTLEEVENT, this, &GamePlayController::StartBattleEvent);
    m_listening.to(GameEventType::EVENT_BATTLEOVER, this, &GamePlayController::OpenResult);
    // Looks the controller up at each call instead of capturing it, and returns null outside a
    // battle or without a screen.
    FloatTipsController::inst().FreePlace = [] {
        const GamePlayController& battle = inst();
        return isInBattle && battle.ui ? battle.ui->BarNobodyNeeds() : nullptr;
    };
}

void GamePlayController::OnExit() {
    // Comes first, so that no event can start a new routine while the rest is being stopped.
    m_listening.stop();
    if (startLine) CancelDrawing();
    canInput = m_isTurnShown = false;
    StopAllEvent();
}

void GamePlayController::StopAllEvent() {
    // The routines must stop before the list is cleared, because RefreshRoundEvent() works on that
    // same list by reference.
    stopAllRoutines();
    PvpDataProxy::inst().RefreshData.roundEventList.clear();
    SkillBase::inst().stopAllRoutines();
    SkillBase::inst().DefaultState();
    // Reset, so that a loss noticed in the discarded events doesn't cause a reload after the next
    // ones.
    SkillBase::inst().lostEvent = false;
    ShowWay({});
}

void GamePlayController::OnUpdate() {
    // Count the time while the device slept, too, so that the game polls immediately after that.
    const double now = engine::Clock::realSeconds(), passed = now - std::exchange(m_UpdatedAt, now);
    if (PvpDataProxy::inst().isPolling() && GuideSys::inst().isOpeningOver()) {
        // Polling counts real time, but the hint counts the time of frames.
        PollServer(static_cast<float>(passed));
        ShowHintIfIdle(static_cast<float>(engine::Clock::deltaTime()));
    }
    GuideMouseControl::inst().UpdateMouse();
    // A line finished too early waits here: m_isLineReady is only read and cleared once canInput
    // is true, and then the line is handled as if the finger had just been lifted.
    if (engine::Device::wasPointerReleased() || (canInput && std::exchange(m_isLineReady, false))) onPieceMouseUp();
    // Hide a line that is no longer being drawn. While canInput is false, a line that was sent stays until it is
    // played.
    if (canInput && !startLine && m_ribbon) m_ribbon->hide();
}

void GamePlayController::PollServer(float seconds) {
    constexpr float interval = 3;
    m_RefreshCD += seconds;
    if (m_RefreshCD <= interval) return;
    // Starts again from zero instead of subtracting the interval, so that a minute of sleep leads
    // to one poll and not to twenty.
    m_RefreshCD = 0;
    PvpDataProxy::inst().FightRefreshRqst();
}

// Shows a line to beginners who hesitate, once a turn.
void GamePlayController::ShowHintIfIdle(float seconds) {
    constexpr int beginnersRank = 3;
    constexpr float hesitation = 5;
    if (gameDataPorx::inst()._data.rank > beginnersRank) return;
    m_MoveTipTime += seconds;
    if (m_MoveTipTime <= hesitation || GuideSys::inst().isTurnGuided() || !m_IsShowTipMove) return;
    if (PvpDataProxy::inst().isSelfCamp()) LocalplayLogic::inst().SelectPieces();
    // Used up even if it is the rival's turn and no line was shown. changeCamp() sets it again for
    // the next turn.
    m_IsShowTipMove = false;
    m_MoveTipTime = 0;
}

void GamePlayController::initGameBoard() {
    GameBoardService::inst().initBoard();
    PvpDataProxy& fight = PvpDataProxy::inst();
    const int round = fight.RefreshData.roundData.roundId;
    const bool isLocal = !GuideSys::inst().hasRivals();
    fight.m_ExtraTime = false;
    if (ui) {
        ui->UpdateInfoUI();
        Logger::info("初始化角色数据");
        ui->m_PlayBGM = false;
        MusicManager::inst().BGMStop();
        ui->ResumeExtraTime(isLocal ? 0 : round);
    }
    SetDelayTime(round, false);
    // Restart the polling interval, so that the first poll follows the beginning of the round. Otherwise the player
    // could draw a line too early, and lose it when the round begins.
    m_MoveTipTime = m_RefreshCD = 0;
    m_UpdatedAt = engine::Clock::realSeconds();
    firstcanInput = canInput = startLine = m_isTurnShown = m_isLineReady = false;
    OperatingpiecesLine.clear();
    GuideMouseControl::inst().SetMouseEnable(false);
    // Set after the board is built. Until then GameBoardService refuses to move pieces, and
    // RefreshRoundEvent() plays no events.
    isInBattle = true;
    isLocal ? LocalplayLogic::inst().initEnd() : NetPlayLogic::inst().initEnd();
    engine::Device::setTargetFrameRate(60);
}

void GamePlayController::StartBattleEvent() {
    startRoutine(RefreshRoundEvent(), "RefreshRoundEvent");
}

engine::Routine GamePlayController::RefreshRoundEvent() {
    co_await engine::NextFrame();
    PvpDataProxy& fight = PvpDataProxy::inst();
    std::vector<RoundEvent>& waiting = fight.RefreshData.roundEventList;
    if (waiting.empty()) co_return;
    // The size is read again in each pass, so events that arrive while another is playing are
    // played in the same run. An iterator would become invalid if the list grew.
    for (size_t i = 0; i < waiting.size() && isInBattle; ++i) co_await SkillBase::inst().SetEvent(waiting[i]);
    waiting.clear();
    // The flag is cleared in any case, but the fight is only reloaded if it isn't over yet.
    if (std::exchange(SkillBase::inst().lostEvent, false) && !fight.isOver) fight.Reload();
}

void GamePlayController::SetBattleBg() {
    const Rankconfig* rank = RankconfigManager::Instance().GetConfig(gameDataPorx::inst()._data.rank);
    const BattleMap* map = rank ? BattleMapsInfo::inst().getHeroInfoByName(rank->battlemap) : nullptr;
    // Without a config or map for this rank, the backgrounds keep the pictures they have.
    if (!map) return;
    if (BoardMid) BoardMid->picture = map->mid;
    if (BoardTop) BoardTop->picture = map->top;
    if (BoardBtm) BoardBtm->picture = map->bottom;
}

void GamePlayController::changeCamp(CampType camp, int currBouts) {
    // Cancel a line that the player was still drawing when the last turn ended.
    if (startLine) CancelDrawing();
    OperatingpiecesLine.clear();
    ShowWay({});
    PvpDataProxy& fight = PvpDataProxy::inst();
    if (!fight.isSelfCamp()) GuideMouseControl::inst().SetMouseEnable(false);
    m_IsShowTipMove = true;
    isPressInGuide = false;
    // Lets the player begin a line before canInput is true. A guided turn doesn't wait for that
    // and opens the input right here.
    m_isTurnShown = camp == CampType::Camp_A;
    m_MoveTipTime = 0;
    const GuideSys& guide = GuideSys::inst();
    if (camp == CampType::Camp_A) {
        MusicManager::inst().PlaySound("Turn2");
        if (guide.isTurnGuided()) canInput = true;
    } else {
        MusicManager::inst().PlaySound("enemy_turn");
    }
    if (ui) ui->onChangeState(currBouts);
    if (guide.hasRivals() && guide.isLearningToFight()) SetRoundID(currBouts);
    // Starts the polling interval at 1 of 3 seconds, so the next poll follows a little more than 2
    // seconds after the change of turn.
    m_RefreshCD = 1;
}

void GamePlayController::SetDelayTime(int roundid, bool isShow) {
    if (ui) ui->RemainUITime(roundid, isShow);
}
void GamePlayController::SetRoundID(int roundid) {
    if (ui) ui->SetRound(roundid);
}
void GamePlayController::SetGiveUpUI(int roundid) {
    if (ui) ui->ToGiveUp(roundid);
}

void GamePlayController::ShowEmo(bool isSelf, int emoID) {
    constexpr int firstPhrase = 1000;
    if (!ui) return;
    // Both kinds share one range of numbers: 999 is still shown as an emo, 1000 is the first
    // phrase.
    emoID < firstPhrase ? ui->ShowEmo(isSelf, emoID) : ui->ShowPhrase(isSelf, emoID);
}

void GamePlayController::onAttackRspd(std::vector<AttackRspd> list) {
    startRoutine(SkillBase::inst().HeroLocalAttack(std::move(list)));
}
void GamePlayController::OperatingRspd(const ::OperatingRspd& rspd) {
    startRoutine(SkillBase::inst().operating(rspd));
}

void GamePlayController::OpenResult(bool isWin) {
    m_IsShowTipMove = false;
    Logger::info("打开结算");
    SkillBase::inst().DefaultState();
    BattleMainSys::inst().HideSkillInfoView();
    PvpDataProxy& fight = PvpDataProxy::inst();
    fight.m_IsPvpGuide = false;
    fight.isWin = isWin;
    // Also keeps RefreshRoundEvent() from reloading a finished fight if an event was lost.
    fight.isOver = true;
    canInput = m_isTurnShown = false;
    GuideMouseControl::inst().SetMouseEnable(false);
    if (ui) ui->ShowGameResult(isWin);
    // From here on, later events of this fight can't open the result again or rebuild the board.
    m_listening.stop();
}

static void setEffectActive(const engine::Ref<engine::Node>& effect, bool on) {
    // An effect that the scene doesn't have is skipped, so callers needn't check.
    if (effect) effect->setActive(on);
}
void GamePlayController::OpenBattleShadow() {
    // Both belong together: the image shows what the camera renders, and would keep an outdated
    // picture without it.
    setEffectActive(m_Outline, true), setEffectActive(m_OutlineCamrea, true);
}
void GamePlayController::CloseBattleShadow() {
    setEffectActive(m_Outline, false), setEffectActive(m_OutlineCamrea, false);
}
void GamePlayController::OpenBattleBloom() {
    setEffectActive(m_Bloom, true);
}
void GamePlayController::CloseBattleBloom() {
    setEffectActive(m_Bloom, false);
}

OFFER_FIELD(GamePlayController::ui);
