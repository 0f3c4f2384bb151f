/*
 * Displays the wins, losses and prizes of a timed mode and lets the player take prizes or start a
 * fight. RefreshView runs when the window is shown and after each challenge update; it fixes the
 * mode's type and prize list, which the click handlers then use. A prize's step is the number of
 * wins it needs, its index in the list is one less, and the rows run in the opposite direction. A
 * tap on a prize either claims it or opens the bubble, whose picture passes taps back to the
 * prize.
 */
#include "client/challenges/challenge_copy_info_view.h"

#include <algorithm>

#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/challenges/challenge_info_views.h"
#include "client/config/event_config.h"
#include "client/core/game_event_type.h"
#include "client/lobby/battle_main_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

using ChallengeUI::UI_copyfightRewardItem;

REGISTER_WINDOW(ChallengeCopyInfoView, Layer::Progress);
REGISTER_WINDOW(ChallengeRewardInfoView, Layer::Consent);

// The methods look the mode up when they run instead of keeping the pointer, since an update can
// replace the entry it points to.
static const GlobalChallengeActivity* findTimedMode(EMatchType type) {
    return ActivityProxy::inst().challengeActivityData.GetTimedMode(type);
}

void ChallengeCopyInfoView::OnInit() {
    ChallengeUI::UI_CopyChallengeInfoView& view = *mContentPane();
    CloseBy({view.m_returnBtn});
    view.m_tipsBtn->onClick.set({this, &ChallengeCopyInfoView::OnTipsBtnClick});
    view.m_fightBtn->onClick.set({this, &ChallengeCopyInfoView::OnFightBtnClick});
}

void ChallengeCopyInfoView::AddListeners() {
    m_listening.to(GameEventType::EVENT_CHALLENGE_UPDATE, this, &ChallengeCopyInfoView::RefreshView);
}

void ChallengeCopyInfoView::OnShown() {
    RefreshView();
}

void ChallengeCopyInfoView::OnHide() {
    // Skipped while all windows are being hidden, as the list of challenges would otherwise open
    // in the middle of that.
    if (!uiWindowManager::inst().isHideAllWindow) ActivitySys::inst().ShowChallengeView();
}

void ChallengeCopyInfoView::RefreshView() {
    PATCHABLE(ChallengeCopyInfoView::RefreshView);
    // The current match type may be that of a normal fight, if a friend has invited the player.
    const EMatchType current = ActivityProxy::inst().challengeActivityData.curMathchType;
    const GlobalChallengeActivity* mode = findTimedMode(current);
    // Without data for this match type, the window keeps what it showed before, and `type` still
    // names the last timed mode.
    if (!mode) return;
    type = current;
    ChallengeUI::UI_CopyChallengeInfoView& view = *mContentPane();
    m_CurRewardsconfig = EventsConfigManger::Instance().GetConfigByType(static_cast<int>(type));
    // The prize for the first win is at the bottom of the list.
    const int last = static_cast<int>(m_CurRewardsconfig.size()) - 1;
    // Reverses the order: with 5 prizes, `last` is 4, so row 0 shows index 4 (the fifth win) and
    // row 4 shows index 0. With no prizes, `last` is -1 and the list gets 0 rows.
    view.m_rewardsList->show<UI_copyfightRewardItem>(
        last + 1, [this, last](UI_copyfightRewardItem& item, int row) { RewardsItemRender(last - row, item); });
    view.m_typeCtrl->setSelectedIndex(static_cast<int>(type));
    // The number of losses selects the page and is capped at the last one: with 4 pages, 5 losses
    // select page 3.
    view.m_failTimesCtrl->setSelectedIndex(std::min(mode->loseCount, view.m_failTimesCtrl->pageCount() - 1));
    view.m_challengeOver.show(mode->challengeState != EChallengeState::InChallenge);
    ShowWins(view, mode->winCount, mode->loseCount, mode->winCountLimit);
    ShowNextPrize(*mode);
    // When the mode closes, the server mails the prize that the bubble offers.
    if (m_offeredStep > 0 && !isClaimable(*mode, m_offeredStep)) {
        // Reset so that later refreshes leave alone a bubble that merely describes a prize. The
        // step also stops being claimable when the prize has been taken.
        m_offeredStep = 0;
        uiWindowManager::inst().ForceClose<ChallengeRewardInfoView>();
    }
    // Updates can follow each other faster than the guide's short wait. Stopping the previous run
    // leaves one guide at a time, working with the newest list.
    delayTimeContinue.stop();
    delayTimeContinue = engine::startRoutine(this, PlaySelfGuide());
}

void ChallengeCopyInfoView::ShowNextPrize(const GlobalChallengeActivity& mode) {
    PATCHABLE(ChallengeCopyInfoView::ShowNextPrize, mode);
    ChallengeUI::UI_CopyChallengeInfoView& view = *mContentPane();
    // The number of wins is also the index of the next prize, because index 0 belongs to the first
    // win. After 2 wins, index 2 is the prize for the third; once the wins reach the size of the
    // list, nothing is coming.
    const size_t next = static_cast<size_t>(mode.winCount);
    const bool isComing = mode.challengeState == EChallengeState::InChallenge && next < m_CurRewardsconfig.size();
    view.m_nextCon.show(isComing);
    if (!isComing) return;
    view.m_nextIcon->setUrl(UIHepler::GetItemBigIcon(prizeItemId(*m_CurRewardsconfig[next])));
    view.m_nextCount->setText(engine::format("x{0:N0}", m_CurRewardsconfig[next]->number));
}

void ChallengeCopyInfoView::RewardsItemRender(int index, UI_copyfightRewardItem& item) {
    PATCHABLE(ChallengeCopyInfoView::RewardsItemRender, index, item);
    using State = UI_copyfightRewardItem::GettypeCon;
    const Eventsconfig& prize = *m_CurRewardsconfig.at(static_cast<size_t>(index));
    const GlobalChallengeActivity* mode = findTimedMode(type);
    const int step = index + 1;
    item.m_icon->setUrl(UIHepler::GetItemSmallIcon(prizeItemId(prize)));
    item.m_count->setText(engine::format("x{0:N0}", prize.number));
    item.onClick.set([this, step] { OnRewardClick(step); });
    if (!mode) return;
    // With 3 wins, step 4 is far. Step 3 is ready until its number is in the mode's rewardIdList,
    // and taken from then on.
    item.m_gettypeCon.show(mode->winCount < step ? State::far : isClaimable(*mode, step) ? State::ready : State::taken);
}

void ChallengeCopyInfoView::OnRewardClick(int step) {
    PATCHABLE(ChallengeCopyInfoView::OnRewardClick, step);
    const GlobalChallengeActivity* mode = findTimedMode(type);
    // A prize that can be taken is requested at once, without a bubble. The bubble is for prizes
    // that are still far or already taken.
    if (mode && isClaimable(*mode, step)) return ActivityProxy::inst().GlobalChallengeRewardChallenge(type, step);
    // Undoes the reversed order of the list: with 5 prizes, step 2 is in row 3, which RefreshView
    // fills from index 1.
    const int row = static_cast<int>(m_CurRewardsconfig.size()) - step;
    if (auto* item = mContentPane()->m_rewardsList->row<UI_copyfightRewardItem>(row))
        ShowRewardInfo(item, *m_CurRewardsconfig.at(static_cast<size_t>(step - 1)), step);
}

void ChallengeCopyInfoView::ShowRewardInfo(ui::Widget* originObj, const Eventsconfig& config, int wincount) {
    PATCHABLE(ChallengeCopyInfoView::ShowRewardInfo, originObj, config, wincount);
    auto* bubble = uiWindowManager::inst().ShowWindow<ChallengeRewardInfoView>();
    if (!bubble) return;
    const GlobalChallengeActivity* mode = findTimedMode(type);
    // Remembers the step only if it can be taken now. RefreshView uses it to close the bubble when
    // the offer ends.
    m_offeredStep = mode && isClaimable(*mode, wincount) ? wincount : 0;
    bubble->SetRewardInfo(prizeItemId(config), config.number, wincount, originObj);
    ChallengeUI::UI_rewardinfoItem& content = *bubble->mContentPane();
    // The middle of the prize's bottom edge, converted to the bubble's coordinates, since the two
    // belong to different windows.
    const engine::Vec2 at = originObj->localToWidget(&content, {originObj->width() / 2, originObj->height()});
    // In a bubble window 750 wide, a prize at x = 600 counts as near the edge, because 800 is more
    // than 750. A background 200 wide then starts at 600 - 100 - 30 = 470. Both backgrounds are
    // moved, so it doesn't matter which one SetShowType selects.
    const bool isAtEdge = at.x + 200 > content.width();
    const float aside = isAtEdge ? -30 : 50;
    for (ui::Widget* back : {content.m_leftbg, content.m_rightbg})
        back->setPosition(at.x - back->width() / 2 + aside, at.y - back->height() - 100);
    bubble->SetShowType(isAtEdge);
}

// Opens the bubble of the prize that the player can take. Waits until the list has created its rows.
engine::Routine ChallengeCopyInfoView::PlaySelfGuide() {
    PATCHABLE_ROUTINE(ChallengeCopyInfoView::PlaySelfGuide);
    co_await engine::Seconds(0.02);
    // Looked up after the wait, because an update may have replaced the mode's data in the
    // meantime.
    const GlobalChallengeActivity* mode = findTimedMode(type);
    const int steps = static_cast<int>(m_CurRewardsconfig.size());
    // Goes from the highest step down and stops at the first one that can be taken. With 4 wins
    // and step 4 already taken, the bubble opens for step 3. A step whose row doesn't exist is
    // passed over, as the bubble needs a widget to point at.
    for (int step = steps; mode && step > 0; --step) {
        auto* item = mContentPane()->m_rewardsList->row<UI_copyfightRewardItem>(steps - step);
        if (!item || !isClaimable(*mode, step)) continue;
        ShowRewardInfo(item, *m_CurRewardsconfig[static_cast<size_t>(step - 1)], step);
        co_return;
    }
}

void ChallengeCopyInfoView::OnTipsBtnClick() {
    PATCHABLE(ChallengeCopyInfoView::OnTipsBtnClick);
    ActivitySys::inst().ShowChallengeCopyModeDesView(type);
}

void ChallengeCopyInfoView::OnFightBtnClick() {
    PATCHABLE(ChallengeCopyInfoView::OnFightBtnClick);
    BattleMainSys::inst().ShowChallengeMatchingView(type);
}

// ---- The bubble

void ChallengeRewardInfoView::OnInit() {
    CloseBy({mContentPane()->m_cover});
    mContentPane()->m_icon->onClick.set({this, &ChallengeRewardInfoView::OnIconClick});
}

void ChallengeRewardInfoView::SetRewardInfo(int itemId, int number, int wincount, ui::Widget* obj) {
    PATCHABLE(ChallengeRewardInfoView::SetRewardInfo, itemId, number, wincount, obj);
    m_about = obj;
    mContentPane()->m_icon->setUrl(UIHepler::GetItemBigIcon(itemId));
    mContentPane()->m_number->setText(std::to_string(number));
    mContentPane()->m_wincount->setVar("wincount", std::to_string(wincount))->applyVars();
}

void ChallengeRewardInfoView::SetShowType(bool isType) {
    PATCHABLE(ChallengeRewardInfoView::SetShowType, isType);
    mContentPane()->m_typeCon.show(isType);
}

void ChallengeRewardInfoView::OnIconClick() {
    PATCHABLE(ChallengeRewardInfoView::OnIconClick);
    // The click runs the prize's own handler, so OnRewardClick decides again whether it can be
    // taken. The prize is held by a Ref and tested first, as its row may be gone by now.
    if (m_about) m_about->click();
    Hide();
}
