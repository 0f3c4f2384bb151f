/*
 * Draws the progress of a permanent run, and what a won fight has added to its chest. Both windows
 * look the run up in the shared data and find the chest by the number of wins, so a gain is the
 * difference between two chest configs. RefreshView redraws the progress window when it is shown
 * and on EVENT_CHALLENGE_UPDATE. Closing the win window leads to a progress window, and closing
 * the one for permanent runs leads back to the list of challenges.
 */
#include "client/challenges/challenge_info_views.h"

#include <algorithm>

#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/battle/board/game_play_controller.h"
#include "client/config/item_config.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/lobby/battle_main_sys.h"
#include "client/rewards/chest_contents.h"
#include "client/rewards/chest_figure.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "engine/scene/node.h"
#include "engine/toolkit/figure.h"

REGISTER_WINDOW(ChallengeInfoView, Layer::Progress);
REGISTER_WINDOW(ChallengeWinView, Layer::Consent);

// Callers ask for the run each time they need it and check for null, so no pointer to it is kept
// across an update.
static const ChallengeData* currentRun() {
    return ActivityProxy::inst().challengeActivityData.GetCurrentChallengeData();
}

void ChallengeInfoView::OnInit() {
    ChallengeUI::UI_ChallengeInfoView& view = *mContentPane();
    CloseBy({view.m_returnBtn});
    view.m_tipsBtn->onClick.set({this, &ChallengeInfoView::OnTipsBtnClick});
    view.m_fightBtn->onClick.set({this, &ChallengeInfoView::OnFightBtnClick});
    view.m_chestInfoClick->onClick.set({this, &ChallengeInfoView::OnRewardGroupClick});
    view.m_openChestClick->onClick.set({this, &ChallengeInfoView::OnOpenChestClick});
}

void ChallengeInfoView::AddListeners() {
    m_listening.to(GameEventType::EVENT_CHALLENGE_UPDATE, this, &ChallengeInfoView::RefreshView);
}

void ChallengeInfoView::OnShown() {
    RefreshView();
}

// Without this test, hiding all windows at once would open the list again. A Hide from
// RefreshView, when there is no run any more, also passes through here and so ends at the list.
void ChallengeInfoView::OnHide() {
    if (!uiWindowManager::inst().isHideAllWindow) ActivitySys::inst().ShowChallengeView();
}

void ChallengeInfoView::RefreshView() {
    PATCHABLE(ChallengeInfoView::RefreshView);
    const ChallengeData* run = currentRun();
    if (!run) return Hide();
    // The claim and rules buttons use this copy, so they act on the run that was drawn last.
    type = run->challengeType;
    ChallengeUI::UI_ChallengeInfoView& view = *mContentPane();
    view.m_typeCtrl.show(type == EChallengeType::Final);
    // Clamped to the last page: with 4 pages, 5 losses select page 3.
    view.m_failTimesCtrl->setSelectedIndex(std::min(run->loseCount, view.m_failTimesCtrl->pageCount() - 1));
    view.m_challengeOver.show(run->challengeState == EChallengeState::EndChallenge);
    // ShowWins clears the mark of a finished fight, so the animation plays on the first redraw
    // after it and not on later ones.
    ShowWins(view, run->winCount, run->loseCount, run->limitWinCount);
    ShowRewards(*run);
}

void ChallengeInfoView::ShowRewards(const ChallengeData& run) {
    PATCHABLE(ChallengeInfoView::ShowRewards, run);
    ChallengeUI::UI_ChallengeInfoView& view = *mContentPane();
    // The label for the next win shows the difference between these two chests: 200 gold now and
    // 260 after the next win give "+60". A missing current chest counts as 0, and a missing next
    // chest gives "+0".
    const chestConfig *chest = run.GetChestCfgByWinCount(run.winCount),
                      *next = run.GetChestCfgByWinCount(run.winCount + 1);
    const int gold = chest ? goldInChest(chest->gold_min) : 0, cards = chest ? chest->sum : 0;
    view.m_goldCountTxt->setText(engine::format("x{0:N0}", gold));
    view.m_cardCountTxt->setText(engine::format("x{0:N0}", cards));
    view.m_nextGoldCountTxt->setText(engine::format("+{0:N0}", next ? goldInChest(next->gold_min) - gold : 0));
    view.m_nextCardCountTxt->setText(engine::format("+{0:N0}", next ? next->sum - cards : 0));
    LoadChestModel(chest ? chest->ID : 0);

    // Before the last win, show both the extra item that the chest contains already and what the win adds to it.
    const bool isOver = run.challengeState == EChallengeState::EndChallenge;
    // With a limit of 12 this holds at 11 wins, unless the run is already over.
    const bool isLastWinNext = !isOver && run.limitWinCount - run.winCount == 1;
    const OneItem extra = firstListedItem(chest), last = firstListedItem(run.GetChestCfgByWinCount(run.limitWinCount));
    // If both chests list the same item, the label shows the growth: 5 now and 20 at the limit
    // give "+15". If the items differ, the new one is shown in full as "+20", and the present one
    // stays hidden until the run is over.
    const bool growsWithLastWin = isLastWinNext && extra.itemId == last.itemId;
    view.m_resultxyCon.show((isOver || growsWithLastWin) && extra.itemId > 0);
    view.m_resultxyIcon->setUrl(UIHepler::GetItemSmallIcon(extra.itemId));
    view.m_xtxyCountTxt->setText(Helper::GetMoneyStr(extra.count));
    view.m_nextxyCon.show(isLastWinNext && last.itemId > 0);
    view.m_nextxyIcon->setUrl(UIHepler::GetItemSmallIcon(last.itemId));
    view.m_nextxyCountTxt->setText(engine::format("+{0:N0}", last.count - (growsWithLastWin ? extra.count : 0)));
}

void ChallengeInfoView::LoadChestModel(int chestId) {
    PATCHABLE(ChallengeInfoView::LoadChestModel, chestId);
    // The exchange stores the new id and yields the old one. A redraw with the same chest leaves
    // the model alone, and its animation goes on without a restart.
    if (chestId != std::exchange(m_shownChest, chestId))
        ChestFigure::Place(mContentPane()->m_chestModel, chestId)->play("idle");
}

void ChallengeInfoView::OnRewardGroupClick() {
    PATCHABLE(ChallengeInfoView::OnRewardGroupClick);
    const ChallengeData* run = currentRun();
    if (!run) return Hide();
    if (const chestConfig* chest = run->GetChestCfgByWinCount(run->winCount))
        ShopSys::inst().ShowBoxInfoView(chest->ID);
}

// The button is wired at all times, so this test makes clicks do nothing until RefreshView has
// found the run in EndChallenge.
void ChallengeInfoView::OnOpenChestClick() {
    PATCHABLE(ChallengeInfoView::OnOpenChestClick);
    if (mContentPane()->m_challengeOver.isOn()) ActivityProxy::inst().ClaimRewardChallenge(type);
}

void ChallengeInfoView::OnTipsBtnClick() {
    PATCHABLE(ChallengeInfoView::OnTipsBtnClick);
    ActivitySys::inst().ShowChallengeModeDesView(type);
}

void ChallengeInfoView::OnFightBtnClick() {
    PATCHABLE(ChallengeInfoView::OnFightBtnClick);
    BattleMainSys::inst().ShowChallengeMatchingView(EMatchType::Challenge);
}

// ---- A win

void ChallengeWinView::OnInit() {
    CloseBy({mContentPane()->m_okBtn});
    UIVfxDatas::Place(mContentPane()->m_winVfx, "ui_ray_v", {0, 0, 1}, 100);
}

// The static isInBattle is cleared first, so it is reset even if SetData finds no chest and hides
// the window.
void ChallengeWinView::OnShown() {
    GamePlayController::isInBattle = false;
    mContentPane()->m_born->play();
    SetData();
}

// The run already includes the new win. At 3 wins, the gain is the chest for 3 minus the chest for
// 2: 300 gold against 200 gives "+100". If there is no earlier chest, the current one stands in
// for it and the gain is "+0".
void ChallengeWinView::SetData() {
    PATCHABLE(ChallengeWinView::SetData);
    const ChallengeData* run = currentRun();
    const chestConfig* chest = run ? run->GetChestCfgByWinCount(run->winCount) : nullptr;
    if (!chest) return Hide();
    const chestConfig* before = run->GetChestCfgByWinCount(run->winCount - 1);
    if (!before) before = chest;
    ChallengeUI::UI_ChallengeWinContentCom& gain = *mContentPane()->m_content;
    gain.m_cardAddNum->setText(engine::format("+{0:N0}", chest->sum - before->sum));
    gain.m_goldAddNum->setText(engine::format("+{0:N0}", goldInChest(chest->gold_min) - goldInChest(before->gold_min)));
    ChestFigure::Place(gain.m_chest, chest->ID)->play("idle");
}

// The type of the last match decides which progress window follows. If all windows are being
// hidden, neither that window is opened nor CloseGameOver called.
void ChallengeWinView::OnHide() {
    if (uiWindowManager::inst().isHideAllWindow) return;
    const EMatchType fought = ActivityProxy::inst().challengeActivityData.curMathchType;
    if (ActivityProxy::inst().challengeActivityData.IsTimedMode(fought))
        ActivitySys::inst().ShowChallengeInfoView(fought, true, true);
    else
        ActivitySys::inst().ShowChallengeInfoView(EChallengeType::Common, true, true);
    BattleMainSys::inst().CloseGameOver(true, false);
}
