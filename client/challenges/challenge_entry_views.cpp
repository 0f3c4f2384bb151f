/*
 * Fills the windows that a player sees before a run: an offer and a rules window for permanent
 * challenges, and the same pair for timed modes. A caller passes the type to SetChallengeType,
 * which reads the shared data of ActivityProxy and then draws the window, hides it, or hands over
 * to the progress window. The join buttons send a request and change nothing locally. When
 * EVENT_CHALLENGE_UPDATE arrives, an offer runs SetChallengeType again through Refresh, so a run
 * that has started in the meantime replaces the offer with the progress window.
 */
#include "client/challenges/challenge_entry_views.h"

#include <algorithm>

#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/config/event_config.h"
#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/chest_contents.h"
#include "client/rewards/chest_figure.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(ChallengeExplainView, Layer::Top);
REGISTER_WINDOW(ChallengeModeDesView, Layer::Top);
REGISTER_WINDOW(ChallengeCopyExplainView, Layer::Top);
REGISTER_WINDOW(ChallengeCopyModeDesView, Layer::Top);

static const TextId cantAfford = 91009, otherRunFirst = 100801, modeIsOver = 96002;
// Timed modes share this one set of limits, read when the rules are drawn. A permanent challenge
// carries its own limits in ChallengeData.
static constexpr Parameter levelInModes{126}, baseHpInModes{127}, powerInModes{131};

static const ChallengeActivityData& allChallenges() {
    return ActivityProxy::inst().challengeActivityData;
}

// Applies the variables at once, so a variable that was set on the same text just before is drawn
// by this call too.
static void setNumber(ui::TextField* text, std::string_view name, int value) {
    text->setVar(name, Helper::GetMoneyStr(value))->applyVars();
}

static void showLimits(ui::TextField* text, int power, int level, int hp) {
    text->setVar("power", Helper::GetMoneyStr(power))
        ->setVar("level", std::to_string(level))
        ->setVar("hp", std::to_string(hp))
        ->applyVars();
}

// ---- Permanent challenges

void ChallengeExplainView::OnInit() {
    CloseBy({mContentPane()->m_closeBtn, mContentPane()->m_cover});
    mContentPane()->m_joinBtn->onClick.set({this, &ChallengeExplainView::OnJoinClick});
}

void ChallengeExplainView::AddListeners() {
    m_listening.to(GameEventType::EVENT_CHALLENGE_UPDATE, this, &ChallengeExplainView::Refresh);
}

// An update can also close the window: once the challenge in m_type is running, the redraw turns
// into the switch to the progress window.
void ChallengeExplainView::Refresh() {
    PATCHABLE(ChallengeExplainView::Refresh);
    SetChallengeType(m_type);
}

void ChallengeExplainView::SetChallengeType(EChallengeType type) {
    PATCHABLE(ChallengeExplainView::SetChallengeType, type);
    const ChallengeData* challenge = allChallenges().GetChallengeDataByType(type);
    if (!challenge) return Hide();
    // Common is passed even if the running challenge is Final, because ChallengeInfoView takes its
    // type from the current run and not from the caller.
    if (allChallenges().currentType == type) {
        ActivitySys::inst().ShowChallengeInfoView(EChallengeType::Common, false, false);
        return Hide();
    }
    // Stored after both early exits, so Refresh and OnJoinClick work with the type that was last
    // drawn.
    m_type = type;
    ChallengeUI::UI_ChallengeExplainView& view = *mContentPane();
    view.m_typrCtrl.show(type == EChallengeType::Final);
    // Joining needs both conditions. With 2 runs left but another challenge under way, the control
    // is still off.
    view.m_canEnterCtrl.show(allChallenges().currentType == EChallengeType::None && challenge->runsLeft > 0);
    // This variable is not applied here; setNumber on the next line applies it together with
    // loseCount.
    view.m_explainTxt->setVar("winCount", std::to_string(challenge->limitWinCount));
    setNumber(view.m_explainTxt, "loseCount", challenge->limitLoseCount);
    setNumber(view.m_evenTxt, "runs", challenge->runsLeft);
    view.m_joinFeeGemCountTxt->setText(Helper::GetMoneyStr(challenge->fees));
    ShowRewards(*challenge);
}

// Shows the range of the rewards: the chest for 0 wins against the chest for limitWinCount wins.
// If there is no chest for a win count, its gold and cards are shown as 0.
void ChallengeExplainView::ShowRewards(const ChallengeData& challenge) {
    PATCHABLE(ChallengeExplainView::ShowRewards, challenge);
    ChallengeUI::UI_ChallengeExplainView& view = *mContentPane();
    const chestConfig *least = challenge.GetChestCfgByWinCount(0),
                      *most = challenge.GetChestCfgByWinCount(challenge.limitWinCount);
    setNumber(view.m_leastWinCount, "winCount", 0);
    view.m_leastGoldCountTxt->setText(Helper::GetMoneyStr(least ? goldInChest(least->gold_min) : 0));
    view.m_leastCardCountTxt->setText(Helper::GetMoneyStr(least ? least->sum : 0));
    setNumber(view.m_mostWinCount, "winCount", challenge.limitWinCount);
    view.m_mostGoldCountTxt->setText(Helper::GetMoneyStr(most ? goldInChest(most->gold_min) : 0));
    view.m_mostCardCountTxt->setText(Helper::GetMoneyStr(most ? most->sum : 0));
    view.m_xyIcon->setUrl(UIHepler::GetItemSmallIcon(firstListedItem(most).itemId));
    view.m_xtxyCountTxt->setText(Helper::GetMoneyStr(firstListedItem(most).count));
}

// The checks run in order: a challenge under way, then missing data, then the price. The price is
// compared with coin, and only while a run is left. With 0 runs left, 50 coins and fees of 100,
// the request goes out and no tip about the price appears.
void ChallengeExplainView::OnJoinClick() {
    PATCHABLE(ChallengeExplainView::OnJoinClick);
    if (allChallenges().currentType != EChallengeType::None) return FloatTipsController::inst().ShowTips(otherRunFirst);
    const ChallengeData* challenge = allChallenges().GetChallengeDataByType(m_type);
    if (!challenge) return;
    // If no run is left for today, send the request anyway: the server refuses it and explains why.
    if (challenge->runsLeft > 0 && gameDataPorx::inst()._data.coin < challenge->fees)
        return FloatTipsController::inst().ShowTips(cantAfford);
    ActivityProxy::inst().StartChallenge(m_type);
}

void ChallengeModeDesView::OnInit() {
    CloseBy({mContentPane()->m_closeBtn, mContentPane()->m_cover});
}

// Keeps no type and listens to no event, so the text shows the limits as they were at the time of
// the call.
void ChallengeModeDesView::SetChallengeType(EChallengeType type) {
    PATCHABLE(ChallengeModeDesView::SetChallengeType, type);
    const ChallengeData* challenge = allChallenges().GetChallengeDataByType(type);
    if (!challenge) return Hide();
    ChallengeUI::UI_ChallengeModeDesView& view = *mContentPane();
    view.m_typeCtrl.show(type == EChallengeType::Final);
    setNumber(view.m_rewardCountTxt, "winCount", challenge->limitWinCount);
    setNumber(view.m_failTitle, "loseCount", challenge->limitLoseCount);
    setNumber(view.m_failCountTxt, "loseCount", challenge->limitLoseCount);
    showLimits(view.m_dataCountTxt, challenge->limitPower, challenge->limitBaseLevel, challenge->limitBaseHP);
}

// ---- Timed modes

void ChallengeCopyExplainView::OnInit() {
    ChallengeUI::UI_CopyChallengeExplainView& view = *mContentPane();
    CloseBy({view.m_closeBtn, view.m_cover});
    // Both buttons share one handler, because the request carries the mode but no price.
    view.m_joinBtn->onClick.set({this, &ChallengeCopyExplainView::OnStartChallengeClick});
    view.m_freejoinBtn->onClick.set({this, &ChallengeCopyExplainView::OnStartChallengeClick});
}

void ChallengeCopyExplainView::AddListeners() {
    m_listening.to(GameEventType::EVENT_CHALLENGE_UPDATE, this, &ChallengeCopyExplainView::Refresh);
}

// Redraws the window, or closes it if the mode has ended.
void ChallengeCopyExplainView::Refresh() {
    PATCHABLE(ChallengeCopyExplainView::Refresh);
    const GlobalChallengeActivity* mode = allChallenges().GetTimedMode(m_type);
    // A mode that has vanished from the data is treated like one that has ended: the player gets
    // the tip and the window closes.
    if (mode && mode->opening == 1) return SetChallengeType(m_type);
    FloatTipsController::inst().ShowTips(modeIsOver);
    Hide();
}

void ChallengeCopyExplainView::SetChallengeType(EMatchType type) {
    PATCHABLE(ChallengeCopyExplainView::SetChallengeType, type);
    m_type = type;
    const GlobalChallengeActivity* mode = allChallenges().GetTimedMode(type);
    if (!mode) return Hide();
    // A prize that has not been taken leads to the progress window even if no run is under way, so
    // the offer does not hide it.
    if (mode->challengeState == EChallengeState::InChallenge || hasPrize(*mode)) {
        ActivitySys::inst().ShowChallengeInfoView(type, false, false);
        return Hide();
    }
    ChallengeUI::UI_CopyChallengeExplainView& view = *mContentPane();
    // Has to be filled before the list is shown and before LoadChestModel runs, since
    // RewardsItemRender and LoadChestModel both read it.
    m_CurRewardsconfig = EventsConfigManger::Instance().GetConfigByType(static_cast<int>(type));
    view.m_rewardsList->show(m_CurRewardsconfig.size(), this, &ChallengeCopyExplainView::RewardsItemRender);
    view.m_rewardsBar->setMax(mode->winCountLimit);
    view.m_rewardsBar->setValue(mode->winCount);
    // The enum value is used directly as the page index, so the pages of this control must keep
    // the order of EMatchType.
    view.m_typrCtrl->setSelectedIndex(static_cast<int>(type));
    view.m_canEnterCtrl.show(true);
    // A price below 1 counts as free.
    view.m_freeCon.show(mode->startCostGem < 1);
    view.m_joinFeeGemCountTxt->setText(Helper::GetMoneyStr(mode->startCostGem));
    view.m_explainTxt->setVar("winCount", std::to_string(mode->winCountLimit));
    setNumber(view.m_explainTxt, "loseCount", mode->loseCountLimit);
    setNumber(view.m_leastWinCount, "winCount", mode->winCountLimit);
    // At the win limit, for example 12 of 12, there is nothing left to win, so both buttons are
    // disabled.
    for (ui::Widget* join : {view.m_joinBtn, view.m_freejoinBtn})
        join->setEnabled(mode->winCount < mode->winCountLimit);
    LoadChestModel();
}

// Ids in rewardIdList count from 1 in the order of m_CurRewardsconfig, while rows count from 0.
// Row 0 is therefore marked if the list holds 1, and row 4 if it holds 5. If the mode is missing,
// the row is left unmarked.
void ChallengeCopyExplainView::RewardsItemRender(int index, ChallengeUI::UI_copyRewardItem& item) {
    PATCHABLE(ChallengeCopyExplainView::RewardsItemRender, index, item);
    const Eventsconfig& prize = *m_CurRewardsconfig.at(static_cast<size_t>(index));
    const GlobalChallengeActivity* mode = allChallenges().GetTimedMode(m_type);
    item.m_icon->setUrl(UIHepler::GetItemSmallIcon(prizeItemId(prize)));
    item.m_count->setText(Helper::GetMoneyStr(prize.number));
    item.m_overCon.show(mode && std::ranges::count(mode->rewardIdList, index + 1) > 0);
}

// Shows the prize for the highest number of wins, if it is a chest.
void ChallengeCopyExplainView::LoadChestModel() {
    PATCHABLE(ChallengeCopyExplainView::LoadChestModel);
    // The list is sorted by wins, so its last entry is the prize for the most wins. An empty list
    // gives 0.
    const int chest = m_CurRewardsconfig.empty() ? 0 : prizeItemId(*m_CurRewardsconfig.back());
    // Refresh can run often; comparing with m_shownChest avoids placing the same model again.
    if (chest != m_shownChest) ChestFigure::Place(mContentPane()->m_chestModel, chest);
    m_shownChest = chest;
}

// The window stays as it is until an update makes Refresh find the mode in InChallenge, and then
// the progress window opens.
void ChallengeCopyExplainView::OnStartChallengeClick() {
    PATCHABLE(ChallengeCopyExplainView::OnStartChallengeClick);
    ActivityProxy::inst().GlobalChallengeStartChallenge(m_type);
}

void ChallengeCopyModeDesView::OnInit() {
    CloseBy({mContentPane()->m_closeBtn, mContentPane()->m_cover});
}

void ChallengeCopyModeDesView::SetChallengeType(EMatchType type) {
    PATCHABLE(ChallengeCopyModeDesView::SetChallengeType, type);
    ChallengeUI::UI_CopyChallengeModeDesView& view = *mContentPane();
    // A missing mode does not close this window: the limits below come from the parameters and not
    // from the mode, so they are shown in either case.
    if (const GlobalChallengeActivity* mode = allChallenges().GetTimedMode(type)) {
        view.m_typeCon->setSelectedIndex(static_cast<int>(type));
        setNumber(view.m_rewardCountTxt, "winCount", mode->winCountLimit);
        setNumber(view.m_failTitle, "loseCount", mode->loseCountLimit);
        setNumber(view.m_failCountTxt, "loseCount", mode->loseCountLimit);
    }
    showLimits(view.m_dataCountTxt, valueOf(powerInModes), valueOf(levelInModes), valueOf(baseHpInModes));
}
