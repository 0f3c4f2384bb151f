// A running fight: loads its state, sends the lines that the player draws, and receives the events of each round.
#include <algorithm>

#include "client/account/account_prox.h"
#include "client/activities/activity_proxy.h"
#include "client/battle/board/game_board_service.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/piecesprite.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/core/logger.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/matching_battle_view.h"
#include "client/fight_ui/playui.h"
#include "client/guide/guide_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "common/round/round_events.h"
#include "engine/base/clock.h"

static constexpr int rivalOfTheTutorial = 70005;
static constexpr Parameter lastSafeRank{50003};
static const TextId tooLate = 70024;
// FightRefreshRspd() uses the same limit to decide that a line got no reply.
static constexpr double replyTimeout = 5;  // seconds until a request is repeated
static constexpr int maxRepeats = 10;

// Serves both the first request and the repeats from OnUpdate(). Await() keeps the count of
// repeats while the same reply is awaited.
void PvpDataProxy::FightDataRqst() {
    PATCHABLE(PvpDataProxy::FightDataRqst);
    Await(Awaited::FightData);
    CG_Fight_Data_Rqst{.roomKey = MatchResultData.roomKey}.Send(0);
}

void PvpDataProxy::ContinueFight(const std::string& roomKey) {
    PATCHABLE(PvpDataProxy::ContinueFight, roomKey);
    // Stop any search for a rival, because it could lead to a second fight.
    StopSearch();
    uiWindowManager::inst().HideWindow<MatchingBattleView>();
    // Clears what is left of an earlier match, so only the room key is known until the server
    // replies. The key must be set after this.
    MatchResultData = {};
    MatchResultData.roomKey = roomKey;
    // Stops polling and makes FightRefreshRspd() ignore late replies while the board is being
    // loaded.
    m_IsResetBoard = true;
    FightDataRqst();
}

// A non-empty roundEventList means that events are still playing, so polling rests until the list
// is emptied. It also rests while a board is being reset.
bool PvpDataProxy::isPolling() const {
    PATCHABLE(PvpDataProxy::isPolling);
    return GamePlayController::isInBattle && !isOver && !m_IsResetBoard && RefreshData.roundEventList.empty();
}

void PvpDataProxy::FightRefreshRqst() {
    PATCHABLE(PvpDataProxy::FightRefreshRqst);
    // A second request would bring the same events again.
    if (!isPolling() || NetManager::inst().isQueued(CG_Fight_Refresh_Rqst::wCmd)) return;
    const RoundData& round = RefreshData.roundData;
    // Tells the server how far this client has got: the last round, state, event and emote that it
    // knows.
    CG_Fight_Refresh_Rqst{.roomKey = MatchResultData.roomKey,
                          .roundId = round.roundId,
                          .roundState = round.roundState,
                          .roundEventId = round.roundEventId,
                          .chatId = m_chatID}
        .Send(0);
}

// Writes the line as text in the order drawn: the points (2, 3) and (2, 4) become "2_3,2_4". The
// comma depends on the text so far, not on the index, so a skipped null view leaves no stray
// comma.
void PvpDataProxy::FightMovePieceRqst(const std::vector<engine::Ref<piecesprite>>& line) {
    PATCHABLE(PvpDataProxy::FightMovePieceRqst, line);
    CG_Fight_RoundMove_Rqst request;
    request.roomKey = MatchResultData.roomKey;
    request.roundId = RefreshData.roundData.roundId;
    for (const auto& view : line) {
        if (!view) continue;
        if (!request.moveList.empty()) request.moveList += ',';
        request.moveList += std::to_string(view->point_x) + "_" + std::to_string(view->point_y);
    }
    // Starts the wait for a reply. Zero means that no line is waiting, and FightRefreshRspd()
    // gives the turn back if the wait grows too long.
    lineSentAt = engine::Clock::sinceStart();
    request.Send(0);
}

// The reply carries no events that are used here; RoundEndDataRpsd() polls for them instead.
void PvpDataProxy::RoundEndRqst() {
    PATCHABLE(PvpDataProxy::RoundEndRqst);
    CG_Fight_RoundEnd_Rqst{.roomKey = MatchResultData.roomKey}.Send(0);
}

static RoleInfo toRoleInfo(const FightUser& user) {
    RoleInfo role;
    role.uRoleId = user.userId;
    role.name = user.nickName;
    role.headIcon = user.head;
    role.avatarFrame = user.headFrame;
    role.hp = user.hp;
    role.maxHp = user.maxHp;
    role.isActivePassport = user.activePassport == 1;
    role.heroList = user.heroList;
    return role;
}

// Hides the notice that the rival has lost the connection.
static void hideDisconnectNotice() {
    if (playui* screen = GamePlayController::inst().ui) screen->ShowDisConnected(false);
}

// Loads a whole fight, whether new, continued or reloaded. Errors are checked from special to
// general: nobody came, then any error while the search window is open, then a fight that is gone.
// Only after a usable reply does awaited become Nothing, so the other failures are retried.
void PvpDataProxy::FightDataRspd(const GC_Fight_Data_Rspd& reply) {
    PATCHABLE(PvpDataProxy::FightDataRspd, reply);
    if (awaited != Awaited::FightData) return;  // a repeated reply; the fight is already loaded
    if (reply.error<EFightError>() == EFightError::NobodyCame) return LookForAnother();
    auto* search = uiWindowManager::inst().Showing<MatchingBattleView>();
    // While the search window is open, any other error ends the wait there instead of being
    // retried.
    if (reply.errorCode != 0 && search) {
        awaited = Awaited::Nothing;
        return search->StopReduceTIme(false);
    }
    if (reply.error<EFightError>() == EFightError::No) return LeaveFight(cutShort);
    // After an error or an unusable reply, keep waiting: OnUpdate() soon repeats the request.
    if (reply.errorCode != 0 || reply.userList.size() < 2 || !SetNetBoard(reply.slotList)) return;
    // The board is already in place here, because SetNetBoard() ran as the last part of the
    // condition above.
    awaited = Awaited::Nothing;
    isOver = false;
    forfeit = EForfeit::None;

    const std::string& self = AccountProx::inst().getUId();
    // The check for two users above makes both indexes valid. If the player is second in the list,
    // own is 1 and the rival is at 1 - 1 = 0.
    const size_t own = reply.userList[0].userId == self ? 0 : 1;
    // These must follow SetNetBoard(), which resets all of currPvpData.
    currPvpData.mSelfInfo = toRoleInfo(reply.userList[own]);
    currPvpData.mEnemyInfo = toRoleInfo(reply.userList[1 - own]);
    // A reference, so the lines below change the stored name. For training, the name sent is the
    // key of a text; the tutorial's name is set last and replaces either.
    std::string& rivalName = currPvpData.mEnemyInfo.name;
    if (reply.isTraining == 1) rivalName = UIHepler::GetString(rivalName);
    if (reply.isGuide == 1) rivalName = UIHepler::GetString(rivalOfTheTutorial);

    m_isChallenge = reply.isChallenge == 1;
    m_isFriendlyBattle = reply.friendFight == 1;
    m_matchType = reply.matchType;
    // ChallengeFightResult() reads this copy when the fight is over.
    ActivityProxy::inst().challengeActivityData.curMathchType = m_matchType;
    m_IsChooseHeroChallenge = m_matchType == EMatchType::ChooseHero && reply.chooseHeroData.isChoosing > 0;
    // An unfinished draft of an earlier fight must not affect this one.
    if (m_IsChooseHeroChallenge)
        m_CurChooseHeroData = reply.chooseHeroData;
    else
        m_CurChooseHeroData.isChoosing = 0;
    isSkillGuide = reply.isGuide == 1;
    // Only ever switched on here: loading an ordinary fight clears isSkillGuide but leaves
    // m_IsPvpGuide as it was.
    if (isSkillGuide) m_IsPvpGuide = true;

    currPvpData.currBouts = reply.roundData.roundId;
    // The player is in Camp_A on this client whoever begins, so currCamp alone tells whose turn it
    // is.
    currPvpData.currCamp = reply.roundData.roundUserId == self ? CampType::Camp_A : CampType::Camp_B;
    currPvpData.inCamp = CampType::Camp_A;
    // Drops events left from before the load, since they would block polling. The round kept below
    // is the baseline with which later replies are compared.
    RefreshData = {};
    RefreshData.roundData = reply.roundData;
    RefreshData.roundData.roundStartTime = RefreshData.roundData.roundTimeout = 0;
    Logger::info("before SetBattleStart");
    // Comes after the players, the board and the round are set, so that the battle does not start
    // on old data.
    BattleMainSys::inst().SetBattleStart();
    hideDisconnectNotice();
    Logger::info("获得初始化数据");
}

// Builds the board from the server's cells. Returns false and changes nothing if a cell is missing or invalid.
bool PvpDataProxy::SetNetBoard(const std::vector<FightSlot>& slots) {
    PATCHABLE(PvpDataProxy::SetNetBoard, slots);
    // Filled apart from currPvpData, so that a bad cell halfway through leaves the current board
    // untouched.
    Board board;
    std::vector<FightSlot> heroes;
    for (const FightSlot& slot : slots) {
        const std::optional<BoardCell> cell = BoardCell::Parse(slot.xy);
        // The colour is checked for every kind of piece, even for those that ignore it below.
        if (!cell || slot.colour < 0 || slot.colour > static_cast<int>(PieceType::pieceYellow)) {
            Logger::error("the server sent an invalid cell: position " + slot.xy + ", colour " +
                          std::to_string(slot.colour));
            return false;
        }
        const auto kind = slot.spriteType;
        const bool coloured =
            kind == ESpriteType::ColourPiece || kind == ESpriteType::Skill || kind == ESpriteType::Hero;
        // A skill piece with an id below 1 keeps its colour but gets pieceEmpty as its skill.
        const bool skill = kind == ESpriteType::Skill && slot.skillId >= 1;
        board[cell->x][cell->y] =
            CreatePieceData(cell->x, cell->y, coloured ? static_cast<PieceType>(slot.colour) : PieceType::pieceCommon,
                            skill ? static_cast<PieceSkill>(slot.skillId) : PieceSkill::pieceEmpty);
        if (kind == ESpriteType::Hero) heroes.push_back(slot);
    }
    // Catches cells that no slot has filled; the loop above only sees those that were sent.
    for (const auto& column : board) {
        for (const auto& cell : column) {
            if (cell) continue;
            Logger::error("the server sent a board without all of its cells");
            return false;
        }
    }
    // Also clears the players and the round, which FightDataRspd() fills in again afterwards.
    currPvpData = {};
    currPvpData.board = std::move(board);
    m_ReconnectHeros = std::move(heroes);
    // Heroes on the board keep polling off, and refresh replies ignored, until the flag is
    // cleared.
    if (!m_ReconnectHeros.empty()) m_IsResetBoard = true;
    return true;
}

// Throws away the local board and asks for the whole fight again, for when events were missed and
// the board can't be brought up to date step by step. The flag comes first, so that no refresh
// reply is applied to the board being taken down.
void PvpDataProxy::Reload() {
    PATCHABLE(PvpDataProxy::Reload);
    m_IsResetBoard = true;
    GamePlayController::inst().OnExit();
    for (const auto& column : GameBoardService::inst().slots)
        for (const auto& view : column)
            if (view) view->OnRemove();
    FightDataRqst();
}

static bool isNotice(const RoundEvent& event) {
    return event.eventType == ERoundEventType::Disconnect || event.eventType == ERoundEventType::GiveUp;
}

// Needs at least one event, because it reads the first; both callers check this. Filling the list
// also stops polling until the events have been played.
void PvpDataProxy::PlayEvents(const RoundData& round, const std::vector<RoundEvent>& events) {
    PATCHABLE(PvpDataProxy::PlayEvents, round, events);
    if (!isNotice(events.front())) hideDisconnectNotice();  // the fight goes on
    const auto happens = [&](ERoundEventType type) {
        return std::ranges::find(events, type, &RoundEvent::eventType) != events.end();
    };
    // A round that changes without a line means that the time ran out. The tip is shown only if
    // the turn was the player's.
    const bool isMissed = happens(ERoundEventType::RoundChange) && !happens(ERoundEventType::MoveList);
    if (isMissed && isSelfCamp()) FloatTipsController::inst().ShowTips(tooLate);
    RefreshData.roundEventList = events;
    RefreshData.roundData = round;
    // Triggered last, so that listeners find both the events and their round in RefreshData.
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_BATTLEEVENT);
}

// Returns whether these events were already played, or are part of a reloaded board. Notices, and the end of a fight
// that the server has forgotten, always count as new, because they have no event id of their own.
static bool wasPlayed(const RoundData& now, const std::vector<RoundEvent>& events, const RoundData& known) {
    // If event 7 is known, a reply with event 7 that starts with a line was played, and one with
    // event 8 is new. An empty list never counts as played, so a plain poll still updates the time
    // and the emotes.
    return !events.empty() && now.roundEventId <= known.roundEventId &&
           events.front().eventType != ERoundEventType::GameOver && !isNotice(events.front());
}

// Applies one poll in a fixed order: reject what is unusable, reload after a gap, skip what is
// old, then take over the round, its events, the time, the emote and finally the input.
void PvpDataProxy::FightRefreshRspd(const GC_Fight_Refresh_Rspd& reply) {
    PATCHABLE(PvpDataProxy::FightRefreshRspd, reply);
    if (reply.error<EFightError>() == EFightError::NobodyCame && GamePlayController::isInBattle && !isOver)
        return LookForAnother();
    if (reply.errorCode != 0 || m_IsResetBoard || isOver) return;
    // The & belongs to now alone. known is a copy, so it keeps the old round for the comparisons
    // after RefreshData has changed.
    const RoundData &now = reply.roundData, known = RefreshData.roundData;
    // If round event 5 is known, 6 is the next step, but 7 means that one was missed and can't be
    // replayed.
    if (now.roundId - known.roundId > 1 || now.roundEventId - known.roundEventId > 1) return Reload();
    if (now.roundEventId < known.roundEventId || wasPlayed(now, reply.roundEventList, known)) return;
    // Ignore new events while others are playing: the next poll brings them again.
    if (!reply.roundEventList.empty() && !RefreshData.roundEventList.empty()) return;

    // Within one round the state may only move forward, so a late reply can't set it back.
    const bool later =
        now.roundId > known.roundId || (now.roundId == known.roundId && now.roundState > known.roundState);
    if (later) RefreshData.roundData = now;
    gameDataPorx::inst().m_IsReFight = false;
    GamePlayController& battle = GamePlayController::inst();
    if (!reply.roundEventList.empty()) PlayEvents(now, reply.roundEventList);

    constexpr int lastSeconds = 23;
    // A reply with 24 seconds left does not change m_RefreshTime; one with 23 does.
    if (now.roundRemainTime <= lastSeconds) {
        m_RefreshTime = now.roundRemainTime;
        battle.SetDelayTime(now.roundId, true);
        Logger::LogFormat("记录时间{0}", m_RefreshTime);
    }
    // Show the number of the new round only after all events of the old round were played.
    if (reply.roundEventList.empty()) battle.SetDelayTime(now.roundId, false);
    battle.SetGiveUpUI(now.roundId);

    // Sent with the next poll as the last emote seen.
    m_chatID = reply.chatId;
    // The player's own emote was already shown by ChatEmoFightRpsd(), so only the rival's is shown
    // here.
    if (!reply.chatUserId.empty() && reply.chatUserId != AccountProx::inst().getUId())
        battle.ShowEmo(false, reply.emoji);

    // During the player's turn, allow input again if a line got no reply, or if the server says that time is left.
    const bool lineLost = !battle.canInput && lineSentAt > 0 && engine::Clock::sinceStart() - lineSentAt > replyTimeout;
    const bool moreTime = timeIsUp && now.roundRemainTime > 1;
    // No input while events are still to be played, because they can change the board under the
    // player's line.
    const bool running = now.roundState == ERoundState::Rounding && reply.roundEventList.empty();
    // Three cases open the input: it was not open before in this turn, a line was lost, or the
    // clock here ran out too early. With a line sent at second 100, a poll at 104 changes nothing,
    // but one at 106 gives the turn back.
    if (running && isSelfCamp() && (!battle.firstcanInput || lineLost || moreTime)) {
        if (lineLost) battle.ReopenInput();
        battle.canInput = battle.firstcanInput = true;
        // Both reasons are used up; left set, they could open the input again at a later poll.
        lineSentAt = 0;
        timeIsUp = false;
    }
}

// Returns whether the player has sent another line since the one whose reply is being handled.
static bool isNewerLineSent() {
    return NetManager::inst().isQueued(CG_Fight_RoundMove_Rqst::wCmd);
}

// Lets the player draw again, because the server refused their line or their surrender.
void PvpDataProxy::ReopenTurn() {
    PATCHABLE(PvpDataProxy::ReopenTurn);
    const bool isTurnRunning = isSelfCamp() && !isOver && RefreshData.roundEventList.empty();
    // If a newer line is queued, the refusal belongs to an older one. Reopening would let the
    // player draw while that line is still on its way.
    if (isTurnRunning && !isNewerLineSent()) GamePlayController::inst().ReopenInput();
}

void PvpDataProxy::FightMovePieceRspd(const GC_Fight_RoundMove_Rspd& reply) {
    PATCHABLE(PvpDataProxy::FightMovePieceRspd, reply);
    // Any reply ends the wait, even a refusal, but a newer line keeps its own.
    if (!isNewerLineSent()) lineSentAt = 0;
    if (reply.error<EFightError>() == EFightError::Reload) return Reload();
    if (reply.errorCode != 0) return ReopenTurn();
    const RoundData &now = reply.roundData, known = RefreshData.roundData;
    if (now.roundId - known.roundId > 1 && !m_IsResetBoard) return Reload();
    // Dropping the reply while events play loses nothing, since polling starts again from the last
    // known event.
    if (now.roundEventId < known.roundEventId || !RefreshData.roundEventList.empty()) return;
    if (wasPlayed(now, reply.roundEventList, known)) return;
    if (!reply.roundEventList.empty()) PlayEvents(now, reply.roundEventList);  // otherwise, the next poll brings them
}

void PvpDataProxy::RoundEndDataRpsd(const GC_Fight_RoundEnd_Rspd& reply) {
    PATCHABLE(PvpDataProxy::RoundEndDataRpsd, reply);
    if (reply.errorCode == 0) FightRefreshRqst();
}

void PvpDataProxy::GuideMovelistRspd(const GC_Fight_Guide_Rspd& reply) {
    PATCHABLE(PvpDataProxy::GuideMovelistRspd, reply);
    if (reply.errorCode != 0) return;
    // Only the first reply moves the guide to this step. Later ones just replace the move lists,
    // so they can't set the guide back.
    if (!m_GuideMove) {
        GuideSys::inst().m_CurGuideIndex = GuideStep::firstSkill;
        GuideSys::inst().SetNetGuideIndex(GuideStep::firstSkill, 1);
        m_GuideMove = true;
    }
    GuideMovelists = reply;
}

void PvpDataProxy::Await(Awaited what) {
    PATCHABLE(PvpDataProxy::Await, what);
    // Repeating the same request keeps the count, so that maxRepeats can be reached. A reply sets
    // awaited to Nothing, so the next request starts again from zero.
    if (awaited != what) asked = 0;
    awaited = what;
    askAgainAt = engine::Clock::sinceStart() + replyTimeout;
}

// Repeats an unanswered request every 5 seconds. After one at second 0, the ten repeats go out at
// about 5 to 50 seconds; at about 55 the count becomes 11 and the fight is left.
void PvpDataProxy::OnUpdate() {
    PATCHABLE(PvpDataProxy::OnUpdate);
    if (awaited == Awaited::Nothing || engine::Clock::sinceStart() < askAgainAt) return;
    if (++asked > maxRepeats) return LeaveFight(outOfReach);
    // Nothing has already returned above, so what is left here is the result.
    awaited == Awaited::FightData ? FightDataRqst() : ResulrRqst();
}

// Returns the text that warns of the cost, or an empty one if leaving costs nothing. A rank equal
// to lastSafeRank loses only the fight; cups are at stake from the next rank up, and only in
// ordinary fights that are not friendly.
std::string PvpDataProxy::PriceOfLeaving() const {
    PATCHABLE(PvpDataProxy::PriceOfLeaving);
    static const TextId fightAndCups = 70063, fight = 70064;
    const bool isOnServer = GamePlayController::isInBattle && !isOver && !MatchResultData.roomKey.empty();
    if (!isOnServer || m_matchType == EMatchType::Training) return "";
    const bool isForCups = m_matchType == EMatchType::Fight && !m_isFriendlyBattle;
    return isForCups && gameDataPorx::inst()._data.rank > valueOf(lastSafeRank) ? fightAndCups : fight;
}

void PvpDataProxy::LeaveFight(int textId) {
    PATCHABLE(PvpDataProxy::LeaveFight, textId);
    // Stops OnUpdate() from repeating a request for a fight that is being left.
    awaited = Awaited::Nothing;
    // Left set, this would keep polling off in the next fight as well.
    m_IsResetBoard = false;
    // Without a battle on the screen there is nothing to close, so an open search window just
    // stops its wait and no tip is shown.
    if (auto* search = uiWindowManager::inst().Showing<MatchingBattleView>()) return search->StopReduceTIme(false);
    if (!GamePlayController::isInBattle) return;
    BattleMainSys::inst().CloseGameOver(true, false);
    FloatTipsController::inst().ShowTips(UIHepler::GetString(textId));
    gameDataPorx::inst().SendGetUserDataRsst();
}
