// Opens the windows of challenges: the list, the start of a run, its progress and its end.
#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/battle/board/game_play_controller.h"
#include "client/challenges/challenge_copy_info_view.h"
#include "client/challenges/challenge_entry_views.h"
#include "client/challenges/challenge_info_views.h"
#include "client/challenges/challenge_view.h"
#include "client/fight_ui/give_up_view.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_window_manager.h"

// Subscribes the four reply handlers at the end of this code. Each handler takes its own reply
// type, so a further kind of reply needs both a handler and a line here.
void ActivitySys::ListenForChallenges() {
    PATCHABLE(ActivitySys::ListenForChallenges);
    m_listening.to(this, &ActivitySys::ActivityChallengeStartRspd);
    m_listening.to(this, &ActivitySys::ActivityChallengeReward);
    m_listening.to(this, &ActivitySys::GlobalChallengeStartRspd);
    m_listening.to(this, &ActivitySys::GlobalChallengeRewardRspd);
}

// Tells whether a kind of challenge is open at the moment, judged only by the stored data and
// without a request. Data that hasn't arrived counts as closed.
bool ActivitySys::CheckShowChallengeType(E_ChallengeOrderType type) {
    PATCHABLE(ActivitySys::CheckShowChallengeType, type);
    const ChallengeActivityData& challenges = ActivityProxy::inst().challengeActivityData;
    // The optional is tested first, because reading `opening` from an empty one would be undefined
    // behaviour.
    const auto isOpen = [](const std::optional<ChallengeData>& challenge) { return challenge && challenge->opening; };
    if (type == E_ChallengeOrderType::COMMON_CHALLENGE) return isOpen(challenges.commonChallenge);
    if (type == E_ChallengeOrderType::FINAL_CHALLENGE) return isOpen(challenges.finalChallenge);
    // Every type other than the two above is treated as a timed mode, so a new order type ends up
    // here and matchTypeOf has to handle it.
    const GlobalChallengeActivity* mode = challenges.GetTimedMode(matchTypeOf(type));
    // A mode without an entry gives null and counts as closed. Only the value 1 counts as open.
    return mode && mode->opening == 1;
}

// ---- Windows

void ActivitySys::ShowChallengeView() {
    PATCHABLE(ActivitySys::ShowChallengeView);
    // The window opens without waiting for the answer, so at first it can only show the state that
    // is already stored.
    ActivityProxy::inst().GetActivityChallengeData();
    uiWindowManager::inst().ShowWindow<ChallengeView>();
}

void ActivitySys::RefreshChallengeView() {
    PATCHABLE(ActivitySys::RefreshChallengeView);
    // Redraws the list only if it is on screen. It never opens the window, so it can be called at
    // any time.
    if (ChallengeView* hall = uiWindowManager::inst().Showing<ChallengeView>()) hall->RefreshItem();
}

void ActivitySys::ShowEnterChallengeView(EChallengeType type) {
    // The name is overloaded, so its address is ambiguous until the cast picks one of the two
    // signatures. The same holds for the other uses of PATCHABLE_AS here.
    PATCHABLE_AS(void(ActivitySys::*)(EChallengeType), ActivitySys::ShowEnterChallengeView, type);
    if (type == EChallengeType::None) return;
    // The type is set on the window after it has been opened, so the window can't rely on it while
    // it opens. If no window is returned, the type is dropped.
    if (auto* entry = uiWindowManager::inst().ShowWindow<ChallengeExplainView>()) entry->SetChallengeType(type);
}

// The counterpart for timed modes, which are told apart by match type and have their own window.
// There is no value that is filtered out here.
void ActivitySys::ShowEnterChallengeView(EMatchType type) {
    PATCHABLE_AS(void(ActivitySys::*)(EMatchType), ActivitySys::ShowEnterChallengeView, type);
    if (auto* entry = uiWindowManager::inst().ShowWindow<ChallengeCopyExplainView>()) entry->SetChallengeType(type);
}

// Unlike ShowEnterChallengeView, this passes EChallengeType::None on to the window.
void ActivitySys::ShowChallengeModeDesView(EChallengeType type) {
    PATCHABLE(ActivitySys::ShowChallengeModeDesView, type);
    if (auto* rules = uiWindowManager::inst().ShowWindow<ChallengeModeDesView>()) rules->SetChallengeType(type);
}

void ActivitySys::ShowChallengeCopyModeDesView(EMatchType type) {
    PATCHABLE(ActivitySys::ShowChallengeCopyModeDesView, type);
    if (auto* rules = uiWindowManager::inst().ShowWindow<ChallengeCopyModeDesView>()) rules->SetChallengeType(type);
}

// Hands the result of a run to the window through the members isFightOver and isWin, because
// ShowWindow receives no arguments. With `isfightover` false, as after a start, isWin keeps the
// value of the previous fight, so it says something only while isFightOver is true.
void ActivitySys::ShowChallengeInfoView(EChallengeType type, bool isfightover, bool isWin) {
    PATCHABLE_AS(void(ActivitySys::*)(EChallengeType, bool, bool), ActivitySys::ShowChallengeInfoView, type,
                 isfightover, isWin);
    // Both flags are set before the window opens, so that code which runs during the opening
    // already sees the new values.
    isFightOver = isfightover;
    if (isfightover) this->isWin = isWin;
    // The window shows the current run, whatever `type` is.
    if (type != EChallengeType::None) uiWindowManager::inst().ShowWindow<ChallengeInfoView>();
    // This also runs for EChallengeType::None, so such a call stores the flags and closes the
    // give-up window without opening another.
    uiWindowManager::inst().ForceClose<GiveUpView>();
}

void ActivitySys::ShowChallengeInfoView(EMatchType type, bool isfightover, bool isWin) {
    PATCHABLE_AS(void(ActivitySys::*)(EMatchType, bool, bool), ActivitySys::ShowChallengeInfoView, type, isfightover,
                 isWin);
    isFightOver = isfightover;
    if (isfightover) this->isWin = isWin;
    // The match type must be stored before the window opens, because the window isn't told which
    // mode it is for.
    ActivityProxy::inst().challengeActivityData.curMathchType = type;
    uiWindowManager::inst().ShowWindow<ChallengeCopyInfoView>();
    uiWindowManager::inst().ForceClose<GiveUpView>();
}

void ActivitySys::ShowChallengeWinView() {
    PATCHABLE(ActivitySys::ShowChallengeWinView);
    uiWindowManager::inst().ShowWindow<ChallengeWinView>();
}

// ---- Replies, which the model has already stored. After a refusal, the current state is requested, because an earlier
// reply may have been lost.

// Returns whether a late reply may still open the challenge's window: not over a fight, and not over another window.
static bool mayShowProgress() {
    return !GamePlayController::isInBattle && !uiWindowManager::inst().HasPlayerMovedOn();
}

void ActivitySys::ActivityChallengeStartRspd(const GC_Activity_ChallengeStart_Rspd& reply) {
    PATCHABLE(ActivitySys::ActivityChallengeStartRspd, reply);
    // Returning here keeps the explanation window open, so the player can try again.
    if (reply.errorCode != 0) return ActivityProxy::inst().GetActivityChallengeData();
    // The answer is taken before the explanation window is hidden, so that hiding it can't
    // influence the result.
    const bool shows = mayShowProgress();
    // The start has succeeded, so this window goes away even if the progress window may not open.
    uiWindowManager::inst().HideWindow<ChallengeExplainView>();
    // The last argument is ignored, because the fight isn't over.
    if (shows) ShowChallengeInfoView(EChallengeType::Common, false, false);
}

void ActivitySys::ActivityChallengeReward(const GC_Activity_ChallengeReward_Rspd& reply) {
    PATCHABLE(ActivitySys::ActivityChallengeReward, reply);
    if (reply.errorCode != 0) return ActivityProxy::inst().GetActivityChallengeData();
    // A refused reward returns above, so the chest is shown only for items that the server has
    // granted.
    ShopSys::inst().ShowOpenChest(reply.itemList, reply.chestId);
    uiWindowManager::inst().HideWindow<ChallengeInfoView>();
}

void ActivitySys::GlobalChallengeStartRspd(const GC_Activity_GlobalChallengeStart_Rspd& reply) {
    PATCHABLE(ActivitySys::GlobalChallengeStartRspd, reply);
    if (reply.errorCode != 0) return ActivityProxy::inst().GetActivityChallengeData();
    const bool shows = mayShowProgress();
    uiWindowManager::inst().HideWindow<ChallengeCopyExplainView>();
    // The mode comes from the reply and not from curMathchType, which may have changed since the
    // request. The call then stores it there.
    if (shows) ShowChallengeInfoView(reply.globalChallengeActivity.matchType, false, false);
}

// Shows the chest like ActivityChallengeReward, but hides no window afterwards.
void ActivitySys::GlobalChallengeRewardRspd(const GC_Activity_GlobalChallengeReward_Rspd& reply) {
    PATCHABLE(ActivitySys::GlobalChallengeRewardRspd, reply);
    if (reply.errorCode != 0) return ActivityProxy::inst().GetActivityChallengeData();
    ShopSys::inst().ShowOpenChest(reply.itemList, reply.chestId);
}
