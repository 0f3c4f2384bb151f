/*
 * Builds the list of challenges and opens the one that the player clicks. RefreshItem collects the
 * visible entries in m_tents, and the list then calls back with a row index: itemProvider picks
 * the kind of row, ItemRender fills it, and OnItemClick acts on it. These three tell permanent
 * challenges from timed modes by permanentChallenge, so that the kind of row fits its data. The
 * clock event updates just the remaining times, and a change of the player's data redraws just the
 * top bar.
 */
#include "client/challenges/challenge_view.h"

#include <algorithm>

#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/config/item_config.h"
#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/lobby/base_home_sys.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/chest_contents.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"

using ChallengeUI::UI_challengeItem;
using ChallengeUI::UI_copychallengeItem;

REGISTER_WINDOW(ChallengeView, Layer::Notice);

static const TextId opensAtRank = 96001, modeIsClosed = 96002;

static const ChallengeActivityData& challenges() {
    return ActivityProxy::inst().challengeActivityData;
}

// Returns null if the entry is a timed mode.
static const ChallengeData* permanentChallenge(E_ChallengeOrderType tent) {
    using enum E_ChallengeOrderType;
    if (tent != COMMON_CHALLENGE && tent != FINAL_CHALLENGE) return nullptr;
    return challenges().GetChallengeDataByType(tent == FINAL_CHALLENGE ? EChallengeType::Final
                                                                       : EChallengeType::Common);
}

static bool isRunning(const ChallengeData& challenge) {
    return challenges().currentType == challenge.challengeType;
}
// A running challenge is never locked, so a player whose rank drops during a run can still reach
// it. With an unlock rank of 1000, a player at 950 finds the challenge locked unless it is already
// running.
static bool isLocked(const ChallengeData& challenge) {
    return !isRunning(challenge) && gameDataPorx::inst()._data.rank < challenge.unlockRank;
}

void ChallengeView::OnInit() {
    ChallengeUI::UI_ChallengeView& view = *mContentPane();
    view.m_expIcon->onClick.set({this, &ChallengeView::ShowBaseHomeView});
    view.m_basebar->onClick.set({this, &ChallengeView::ShowBaseHomeView});
    view.m_tipsBtn->onClick.set({this, &ChallengeView::OnTipsBtnClick});
    CloseBy({view.m_closeBtn});
    // The choice must match the casts in ItemRender: a dynamic_cast to a reference throws if the
    // row is of the other class.
    view.m_list->itemProvider = [this](int index) {
        return permanentChallenge(m_tents.at(static_cast<size_t>(index))) ? UI_challengeItem::URL
                                                                          : UI_copychallengeItem::URL;
    };
}

void ChallengeView::AddListeners() {
    m_listening.to(GameEventType::EVENT_CHALLENGE_UPDATE, this, &ChallengeView::RefreshItem);
    // The tick changes texts in existing rows; rebuilding the list every second is not needed for
    // that.
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &ChallengeView::UpdateRemainTime);
    m_listening.to(gameDataPorx::inst().changed, this, &ChallengeView::SetTopData);
}

// The listeners react to later changes, so the first drawing has to be done here.
void ChallengeView::OnShown() {
    SetTopData();
    RefreshItem();
}

void ChallengeView::OnHide() {
    BattleMainSys::inst().RefreshActivity();
}

void ChallengeView::SetTopData() {
    PATCHABLE(ChallengeView::SetTopData);
    ChallengeUI::UI_ChallengeView& view = *mContentPane();
    const gameData& player = gameDataPorx::inst()._data;
    const Baseconfig* level = BaseconfigManager::Instance().GetLevelConfig(player.level);
    view.m_goldnum->setText(Helper::GetMoneyStr(player.coin));
    view.m_diamondnum->setText(Helper::GetMoneyStr(player.gems));
    view.m_baselevel->setText(std::to_string(player.level));
    // The maximum is kept at 1 or more, so the bar has a range even if the level has no config or
    // its exp is 0.
    view.m_basebar->setMax(level ? std::max(level->exp, 1) : 1);
    view.m_basebar->setValue(player.exp);
    view.m_basebar->m_ShowStart.show(false);
}

void ChallengeView::RefreshItem() {
    PATCHABLE(ChallengeView::RefreshItem);
    // The entries must be complete before the list is shown, because its callbacks look them up by
    // row index.
    m_tents.clear();
    // Goes through the enum values from 0 up to NUM, so the order of the enum is the order of the
    // rows.
    for (int key = 0; key < static_cast<int>(E_ChallengeOrderType::NUM); ++key)
        if (const auto tent = static_cast<E_ChallengeOrderType>(key); ActivitySys::inst().CheckShowChallengeType(tent))
            m_tents.push_back(tent);
    mContentPane()->m_list->show(m_tents.size(), this, &ChallengeView::ItemRender,
                                 [this](int index) { OnItemClick(index); });
    // Fills in the times at once; otherwise new rows would have to wait for the next tick.
    UpdateRemainTime();
}

void ChallengeView::ItemRender(int index, ui::Component& tent) {
    PATCHABLE(ChallengeView::ItemRender, index, tent);
    const E_ChallengeOrderType entry = m_tents.at(static_cast<size_t>(index));
    if (const ChallengeData* challenge = permanentChallenge(entry))
        ShowChallenge(*challenge, dynamic_cast<UI_challengeItem&>(tent));
    else if (const GlobalChallengeActivity* mode = challenges().GetTimedMode(matchTypeOf(entry)))
        ShowTimedMode(*mode, dynamic_cast<UI_copychallengeItem&>(tent));
}

// The rewards are those of the best chest, for limitWinCount wins, and not those of the wins so
// far. Wins, losses, unlock rank and price are filled in whatever the status is.
void ChallengeView::ShowChallenge(const ChallengeData& challenge, UI_challengeItem& tent) {
    PATCHABLE(ChallengeView::ShowChallenge, challenge, tent);
    using Status = UI_challengeItem::StatusCtrl;
    tent.m_typeCtrl.show(challenge.challengeType == EChallengeType::Final);
    const chestConfig* best = challenge.GetChestCfgByWinCount(challenge.limitWinCount);
    tent.m_cardCountTxt->setText(Helper::GetMoneyStr(best ? best->sum : 0));
    tent.m_goldCountTxt->setText(Helper::GetMoneyStr(best ? goldInChest(best->gold_min) : 0));
    const OneItem extra = firstListedItem(best);
    tent.m_xyicon->setUrl(UIHepler::GetItemSmallIcon(extra.itemId));
    tent.m_nextxyCountTxt->setText(Helper::GetMoneyStr(extra.count));

    // A running challenge comes first, then the rank decides between locked and open.
    tent.m_statusCtrl.show(isRunning(challenge)  ? Status::running
                           : isLocked(challenge) ? Status::locked
                                                 : Status::open);
    tent.m_winTimesTxt->setText(std::to_string(challenge.winCount));
    // More losses than the control has pages for select its last page.
    tent.m_failCountCtrl->setSelectedIndex(std::min(challenge.loseCount, tent.m_failCountCtrl->pageCount() - 1));
    tent.m_locakTxt->setVar("rank", std::to_string(challenge.unlockRank))->applyVars();
    tent.m_gemCountTxt->setText(Helper::GetMoneyStr(challenge.fees));
}

void ChallengeView::ShowTimedMode(const GlobalChallengeActivity& mode, UI_copychallengeItem& tent) {
    PATCHABLE(ChallengeView::ShowTimedMode, mode, tent);
    using Status = UI_copychallengeItem::StatusCtrl;
    // Within an open mode, a state other than NoChallenge counts as running, so a run that has
    // ended but has not been reset looks the same as one under way. A closed mode shows as closed
    // whatever its state is.
    const bool isOpen = mode.opening == 1, isNew = mode.challengeState == EChallengeState::NoChallenge;
    // The pages of this control must follow the values of EMatchType.
    tent.m_challengeTypeCon->setSelectedIndex(static_cast<int>(mode.matchType));
    tent.m_typeCtrl.show(!isOpen);
    tent.m_statusCtrl.show(!isOpen ? Status::closed : isNew ? Status::open : Status::running);
    tent.m_winTimesTxt->setText(std::to_string(mode.winCount));
    tent.m_failCountCtrl->setSelectedIndex(std::min(mode.loseCount, tent.m_failCountCtrl->pageCount() - 1));
}

// A locked challenge answers with the rank that it needs. A running one goes to the same offer
// window as a new one, and that window passes the player on to the progress window.
void ChallengeView::OnItemClick(int index) {
    PATCHABLE(ChallengeView::OnItemClick, index);
    const E_ChallengeOrderType tent = m_tents.at(static_cast<size_t>(index));
    ActivitySys& activities = ActivitySys::inst();
    if (const ChallengeData* challenge = permanentChallenge(tent)) {
        if (isLocked(*challenge)) return FloatTipsController::inst().ShowTips(opensAtRank(challenge->unlockRank));
        return activities.ShowEnterChallengeView(challenge->challengeType);
    }
    // Asked again on the click, because the mode may have ended since the list was built.
    if (!activities.CheckShowChallengeType(tent)) return FloatTipsController::inst().ShowTips(modeIsClosed);
    activities.ShowEnterChallengeView(matchTypeOf(tent));
}

// Row i belongs to m_tents[i]. Entries without a timed mode and rows that the list does not return
// are skipped. Here remainTime is read and not counted down, and once it reaches 0 the last text
// stays.
void ChallengeView::UpdateRemainTime() {
    PATCHABLE(ChallengeView::UpdateRemainTime);
    for (size_t i = 0; i < m_tents.size(); ++i) {
        const GlobalChallengeActivity* mode = challenges().GetTimedMode(matchTypeOf(m_tents[i]));
        auto* tent = mode ? mContentPane()->m_list->row<UI_copychallengeItem>(static_cast<int>(i)) : nullptr;
        if (tent && mode->remainTime > 0)
            tent->m_overtime->setVar("time", UIHepler::GetTimeStr(mode->remainTime, 2))->applyVars();
    }
}

void ChallengeView::ShowBaseHomeView() {
    PATCHABLE(ChallengeView::ShowBaseHomeView);
    BaseHomeSys::inst().ShowBaseHomeView();
}

void ChallengeView::OnTipsBtnClick() {
    PATCHABLE(ChallengeView::OnTipsBtnClick);
    // The list has no selected challenge, so the rules open for the Common type.
    ActivitySys::inst().ShowChallengeModeDesView(EChallengeType::Common);
}
