// The result of a fight, and ways to keep the cups or the rank that a defeat costs.
#include "client/account/account_sys.h"
#include "client/account/game_ad_manager.h"
#include "client/account/sdk_manager.h"
#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/battle/board/game_play_controller.h"
#include "client/core/game_event_type.h"
#include "client/core/logger.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/fight_ui/game_over_view.h"
#include "client/fight_ui/give_up_view.h"
#include "client/guide/guide_sys.h"
#include "client/heroes/hero_sys.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/social/friend_sys.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/account.h"
#include "common/messages/challenges.h"
#include "engine/files/files.h"

using SdkEvent = GameEventType::SDKEvent;

// GameOverResultRspd() accepts a reply only while awaited is Result, so Await() has to run before
// the request goes out. OnUpdate() calls this method again if no reply comes in time, so every
// line here runs once per attempt.
void PvpDataProxy::ResulrRqst() {
    PATCHABLE(PvpDataProxy::ResulrRqst);
    storedRoom.remove();
    Await(Awaited::Result);
    CG_Fight_Result_Rqst{.roomKey = MatchResultData.roomKey}.Send(0);
}

void PvpDataProxy::EndGameFightRqst() {
    PATCHABLE(PvpDataProxy::EndGameFightRqst);
    if (GuideSys::inst().isOpeningFight()) return;
    CG_Fight_Close_Rqst{.roomKey = MatchResultData.roomKey}.Send(0);
}

// Nothing changes on the screen yet. The reply names the type of protection again, and
// FightProtectRspd() uses that to show what was saved.
void PvpDataProxy::CupProtect(ECupRankProtectType type) {
    PATCHABLE(PvpDataProxy::CupProtect, type);
    CG_Fight_Protect_Rqst{.cupRankProtectType = type}.Send(2);
}

void PvpDataProxy::FightChestKeyRqst() {
    PATCHABLE(PvpDataProxy::FightChestKeyRqst);
    CG_Fight_ChestKey_Rqst().Send(2);
}

// Sending this does not end the fight on this client. GiveUpFightRpsd() closes the dialog once the
// server agrees, and then polls for the events that follow.
void PvpDataProxy::GiveUpToFight() {
    PATCHABLE(PvpDataProxy::GiveUpToFight);
    CG_Fight_GiveUp_Rqst{.roomKey = MatchResultData.roomKey}.Send(0);
}

// The player's own emote appears only when ChatEmoFightRpsd() gets a successful reply, and it
// shows the emote named there, not emoID.
void PvpDataProxy::EmoChatToFight(int emoID) {
    PATCHABLE(PvpDataProxy::EmoChatToFight, emoID);
    CG_Fight_Chat_Rqst{.roomKey = MatchResultData.roomKey, .emoji = emoID}.Send(0);
}

// Sorts the result by kind of fight, and the first match wins: friendly fight, challenge, guild
// team battle, hero trial, and last the ordinary GameOverView. A guild team battle only has its
// result stored here; it opens no window and sends no event.
void PvpDataProxy::GameOverResultRspd(const GC_Fight_Result_Rspd& reply) {
    PATCHABLE(PvpDataProxy::GameOverResultRspd, reply);
    if (awaited != Awaited::Result) return;  // a repeated reply; the next fight may have begun
    // Cleared before the error check, so that OnUpdate() stops repeating the request even when the
    // reply ends in a logout.
    awaited = Awaited::Nothing;
    if (reply.errorCode != 0) return AccountSys::inst().LogOut();
    // Must be stored before the branches below, because HeroTrialResult() reads the trial's id
    // from it.
    GameOverResult = reply;
    Multiple = reply.multiple;
    fightId = reply.fightId;
    if (reply.friendFight == 1) return FriendlyBattleFightResult();
    if (m_isChallenge) return ChallengeFightResult();
    if (m_matchType == EMatchType::GuildTeamBattle) return;
    if (m_matchType == EMatchType::HeroTrial) return HeroTrialResult();

    uiWindowManager& windows = uiWindowManager::inst();
    // SetInfo() runs only for a window opened here, while RefreshUI() below also reaches one that
    // was already open.
    if (!windows.IsAlreadyShowed<GameOverView>())
        if (GameOverView* view = windows.ShowWindow<GameOverView>()) view->SetInfo(isWin);
    if (GameOverView* view = windows.Showing<GameOverView>()) view->RefreshUI();
    SDKManager::inst().AppsFlyerEvent(SdkEvent::START_FIGHT, isWin ? "win" : "lose");
    // A win with a fightCount of 3 sends a second event with the value "3". A defeat, or a count
    // of 0, sends only START_FIGHT.
    if (isWin && reply.fightCount >= 1)
        SDKManager::inst().AppsFlyerEvent(SdkEvent::af_pass, std::to_string(reply.fightCount));
}

void PvpDataProxy::FriendlyBattleFightResult() {
    PATCHABLE(PvpDataProxy::FriendlyBattleFightResult);
    FriendSys::inst().ShowFriendlyBattleOverView();
    BattleMainSys::inst().CloseGameOver(true, false);  // opens the lobby below the result
}

void PvpDataProxy::ChallengeFightResult() {
    PATCHABLE(PvpDataProxy::ChallengeFightResult);
    const ChallengeActivityData& challenge = ActivityProxy::inst().challengeActivityData;
    // FightDataRspd() copied the match type into this field when the fight was loaded.
    const EMatchType type = challenge.curMathchType;
    // Timed modes use the same info window for a win and a defeat. Otherwise a win has its own
    // window, and a defeat gets the info window of the common challenge.
    if (challenge.IsTimedMode(type))
        ActivitySys::inst().ShowChallengeInfoView(type, true, isWin);
    else if (isWin)
        ActivitySys::inst().ShowChallengeWinView();
    else
        ActivitySys::inst().ShowChallengeInfoView(EChallengeType::Common, true, false);
    // Open the lobby below these windows. It shows its own notices only after they have closed.
    BattleMainSys::inst().CloseGameOver(true, false);

    const char* outcome = isWin ? "win" : "lose";
    // The window was chosen by the match type, but the event depends on currentType. A value other
    // than Common or Final sends no event.
    if (challenge.currentType == EChallengeType::Common)
        SDKManager::inst().AppsFlyerEvent(SdkEvent::START_COMMON_CHALLENGE_FIGHT, outcome);
    if (challenge.currentType == EChallengeType::Final)
        SDKManager::inst().AppsFlyerEvent(SdkEvent::START_FINAL_CHALLENGE_FIGHT, outcome);
}

// After a win, only the game over window of the trial follows. After a defeat, the hero view opens
// first and then the view of the same trial.
void PvpDataProxy::HeroTrialResult() {
    PATCHABLE(PvpDataProxy::HeroTrialResult);
    BattleMainSys::inst().CloseGameOver(true, !isWin);
    if (isWin) return HeroSys::inst().ShowHeroTrialGameOver();
    HeroSys::inst().ShowHeroView();
    HeroSys::inst().ShowHeroTrialView(GameOverResult.fightUserInfo.heroTrialId);
}

static void showSavedCups() {
    if (GameOverView* view = uiWindowManager::inst().Showing<GameOverView>()) view->CupProtect();
}

void PvpDataProxy::FightProtectRspd(const GC_Fight_Protect_Rspd& reply) {
    PATCHABLE(PvpDataProxy::FightProtectRspd, reply);
    if (reply.errorCode != 0) return;
    // Saving the rank includes everything done for saving the cups, so that case first gives the
    // rank back and then falls through. Opening a chest just closes the result.
    switch (reply.cupRankProtectType) {
        case ECupRankProtectType::GemRankProtect:
            BattleMainProxy::inst().RankIsBack();
            [[fallthrough]];
        case ECupRankProtectType::GemCupProtect:
            return showSavedCups();
        case ECupRankProtectType::GemOpenChest:
            return uiWindowManager::inst().HideWindow<GameOverView>();
        default:
            return;
    }
}

// Handles rewards paid for with an ad in the same way as FightProtectRspd() handles those paid for
// with gems, including the fall through from rank to cups. The fight reward has its own step, and
// it is skipped if the result window is no longer showing.
void PvpDataProxy::AdEndRspd(const GC_Ad_End_Rspd& reply) {
    PATCHABLE(PvpDataProxy::AdEndRspd, reply);
    if (reply.errorCode != 0) return;
    switch (reply.adType) {
        case EAdType::FightReward:
            if (GameOverView* view = uiWindowManager::inst().Showing<GameOverView>()) view->SetAdReward();
            return;
        case EAdType::AdRankProtect:
            BattleMainProxy::inst().RankIsBack();
            [[fallthrough]];
        case EAdType::AdCupProtect:
            return showSavedCups();
        case EAdType::ChestFullOpen:
        case EAdType::ChestFullReplace:
            return uiWindowManager::inst().HideWindow<GameOverView>();
        default:
            return;
    }
}

void PvpDataProxy::GiveUpFightRpsd(const GC_Fight_GiveUp_Rspd& reply) {
    PATCHABLE(PvpDataProxy::GiveUpFightRpsd, reply);
    // The fight goes on after a refusal, so the player gets the turn back if it is still theirs.
    if (reply.errorCode != 0) return ReopenTurn();
    Logger::info("投降成功!");
    uiWindowManager::inst().ForceClose<GiveUpView>();
    // Asks for the outcome at once. The request is dropped if events are still playing or another
    // poll is queued.
    FightRefreshRqst();
}

void PvpDataProxy::ChatEmoFightRpsd(const GC_Fight_Chat_Rspd& reply) {
    PATCHABLE(PvpDataProxy::ChatEmoFightRpsd, reply);
    if (reply.errorCode != 0) return;
    Logger::info("发送表情成功");
    // True marks the emote as the player's own; FightRefreshRspd() passes false for the rival's.
    GamePlayController::inst().ShowEmo(true, reply.emoji);
}
