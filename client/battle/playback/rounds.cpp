// Turns, surrender, extra time and the end of a fight.
#include "client/account/account_prox.h"
#include "client/battle/board/game_play_controller.h"
#include "client/battle/board/play_logic.h"
#include "client/battle/playback/skill_base.h"
#include "client/config/guide_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/give_up_view.h"
#include "client/fight_ui/playui.h"
#include "client/guide/guide_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"

using engine::Routine;
using engine::Seconds;

static bool isThisPlayer(const std::string& userId) {
    return userId == AccountProx::inst().getUId();
}

// Passes the turn to the player named in the event. Camp_A stands for this player and Camp_B for
// the rival. currCamp is set before RoundBegan and RoundEndRqst, so both already run with the new
// turn in place.
Routine SkillBase::ERoundRoundChange(RoundEvent_RoundChange change) {
    PATCHABLE_ROUTINE(SkillBase::ERoundRoundChange, change);
    co_await Seconds(0.5);
    GamePlayController& battle = GamePlayController::inst();
    PvpDataProxy& fight = PvpDataProxy::inst();
    battle.firstcanInput = false;
    const bool own = isThisPlayer(change.roundUserId);
    fight.currPvpData.currCamp = own ? CampType::Camp_A : CampType::Camp_B;
    // Input is only locked here. In this player's own turn canInput keeps its value, while
    // firstcanInput is cleared for both players.
    if (!own) battle.canInput = false;
    NetPlayLogic::inst().RoundBegan();
    fight.RoundEndRqst();
    battle.SetDelayTime(change.roundId, false);
}

Routine SkillBase::ERoundGameOver(RoundEvent_GameOver end) {
    PATCHABLE_ROUTINE(SkillBase::ERoundGameOver, end);
    co_await Seconds(1);
    // An empty winner ends the routine early, so EVENT_BATTLEOVER isn't triggered and no forfeit
    // is stored.
    if (end.winnerUserId.empty()) {  // the server doesn't know the result
        PvpDataProxy::inst().LeaveFight(PvpDataProxy::cutShort);
        co_return;
    }
    const bool won = isThisPlayer(end.winnerUserId);
    // Stored for a win and a defeat alike, and before EVENT_BATTLEOVER, so whoever handles that
    // event can already read it.
    PvpDataProxy::inst().forfeit = end.targetGiveUp;
    // Show the rival's farewell, unless they are away because they missed their turns.
    if (won && end.targetGiveUp != EForfeit::None && end.targetGiveUp != EForfeit::MissedTurns) {
        if (playui* screen = GamePlayController::inst().ui) screen->EnemyGiveUp(true);
        co_await Seconds(1);
    }
    // Closed before the event is triggered, so the surrender window is no longer open when the
    // fight is reported as over.
    uiWindowManager::inst().ForceClose<GiveUpView>();
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_BATTLEOVER, won);
}

// The rival has lost the connection. The fight goes on until their time is up.
Routine SkillBase::ERoundDisconnect() {
    PATCHABLE_ROUTINE(SkillBase::ERoundDisconnect);
    // The turn is tested before the wait, so a turn that changes during that second doesn't alter
    // the decision.
    if (PvpDataProxy::inst().isSelfCamp()) co_return;
    co_await Seconds(1);
    if (playui* screen = GamePlayController::inst().ui) screen->ShowDisConnected(true);
}

// Shows the farewell only if the rival surrendered, but hides the connection notice whoever gave
// up.
Routine SkillBase::ERoundGiveUp(RoundEvent_GiveUp surrender) {
    PATCHABLE_ROUTINE(SkillBase::ERoundGiveUp, surrender);
    co_await Seconds(1);
    playui* screen = GamePlayController::inst().ui;
    if (!screen) co_return;
    if (!isThisPlayer(surrender.userId)) screen->EnemyGiveUp(true);
    screen->ShowDisConnected(false);
}

Routine SkillBase::ERoundExtraTime(RoundEvent_ExtraTime extra) {
    PATCHABLE_ROUTINE(SkillBase::ERoundExtraTime, extra);
    // Set before the screen is checked, so the fight is marked as being in extra time even without
    // a UI.
    PvpDataProxy::inst().m_ExtraTime = true;
    playui* screen = GamePlayController::inst().ui;
    if (!screen) co_return;
    screen->SetOvertimeFlag(true);
    GamePlayController::inst().SetRoundID(extra.roundId);
}

Routine SkillBase::ERoundGuideChat(RoundEvent_GuideChat chat) {
    PATCHABLE_ROUTINE(SkillBase::ERoundGuideChat, chat);
    // The text comes from the local guide row at m_CurGuideIndex. With no row, the current hint
    // stays as it is; a row whose special isn't 1 hides it.
    const GuideConfig* row = GuideconfigManager::Instance().GetOneGroupConfig(GuideSys::inst().m_CurGuideIndex);
    if (!row) co_return;
    if (row->special == 1)
        GamePlayController::inst().CheckSelfGuide(UIHepler::GetString(row->desc));
    else
        GamePlayController::inst().HideSelfGuide();
}
