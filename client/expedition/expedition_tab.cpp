// The expeditions tab of the tasks page.
#include "client/account/game_ad_manager.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/time_utils.h"
#include "client/expedition/expedition_proxy.h"
#include "client/expedition/expedition_rows.h"
#include "client/expedition/expedition_sys.h"
#include "client/player/game_data_porx.h"
#include "client/tasks/task_view.h"
#include "client/ui/ui_hepler.h"
#include "engine/base/format.h"

static const TextId payOrWatch = 95031, othersForGemsOrVideo = 95034;

// The handlers capture nothing and look up the singletons at each click, so they don't depend on
// this view staying alive.
void TaskView::InitExpedition() {
    PATCHABLE(TaskView::InitExpedition);
    TaskUI::UI_TaskUI& view = *mContentPane();
    view.m_levelCom->onClick.set([] { ExpeditionSys::inst().ShowExpeditionLevelUpView(); });
    view.m_refreshBtn->onClick.set([] { ExpeditionSys::inst().ExchangeErrands(); });
    view.m_adRefreshbtn->onClick.set([] {
        // The price is read at the click rather than when the buttons are set up, so the box shows
        // the current refreshGem. Its first callback does the same as m_refreshBtn, and its second
        // one plays an advert instead.
        const std::string price = engine::format("{0:N0}", ExpeditionProxy::inst().data.refreshGem);
        AdBoxController::inst().ShowAdBox(
            payOrWatch, othersForGemsOrVideo, price, [] { ExpeditionSys::inst().ExchangeErrands(); },
            [] { GameAdManager::inst().playAdReward(EAdType::ExpeditionRefresh, 0); });
    });
    view.m_quickDispatchBtn->onClick.set([] { ExpeditionSys::inst().SendEverybody(); });
    view.m_quickCliamBtn->onClick.set([] { ExpeditionSys::inst().CollectAll(); });
    view.m_tipsBtn->onClick.set([] { ExpeditionSys::inst().ShowExpeditionHelpView(); });
}

// Shows or hides the lock and returns whether it is shown, so that both callers follow the same
// rule. The player needs a rankMax of at least the parameter: if that were 5, a rankMax of 4 would
// be locked and 5 open.
static bool showExpeditionLock(TaskUI::UI_TaskUI& view) {
    constexpr Parameter rankOfExpeditions{90};
    const int rank = valueOf(rankOfExpeditions);
    const bool isLocked = gameDataPorx::inst()._data.rankMax < rank;
    view.m_expeditionStatus.show(isLocked);
    view.m_unlockTips->setVar("rank", std::to_string(rank))->applyVars();
    return isLocked;
}

void TaskView::CheckExpeditionLock() {
    PATCHABLE(TaskView::CheckExpeditionLock);
    const bool isLocked = showExpeditionLock(*mContentPane());
    // A level of 0 is taken to mean that the data hasn't arrived yet. A locked player causes no
    // request, and neither does a later check once a level is known.
    if (!isLocked && ExpeditionProxy::inst().data.level == 0) ExpeditionProxy::inst().ExpeditionDataRqst();
}

void TaskView::SetExpeditionRedPoint() {
    PATCHABLE(TaskView::SetExpeditionRedPoint);
    UIHepler::ShowRedPoint(mContentPane()->m_showExpeditionRedPointCtrl, mContentPane()->m_expeditionRedPoint,
                           ExpeditionProxy::inst().RedPoint());
}

void TaskView::RefreshExpedition() {
    PATCHABLE(TaskView::RefreshExpedition);
    TaskUI::UI_TaskUI& view = *mContentPane();
    const ExpeditionModel& all = ExpeditionProxy::inst().data;
    const bool isLocked = showExpeditionLock(view);
    view.m_expeditionItemList->show<ExpeditionUI::UI_ExpeditionItem>(
        all.expedtionDatas, [](ExpeditionUI::UI_ExpeditionItem& row, const ExpeditionRef& expedition) {
            ExpeditionUIExtension::ShowErrand(row, *expedition);
        });
    view.m_levelCom->m_expeditionLevelTxt->setVar("level", std::to_string(all.level))->applyVars();
    ExpeditionUIExtension::ShowPrice(*view.m_refreshBtn);
    // Offer an advert only if the replacement costs gems, and if there are expeditions to replace.
    view.m_expeditionAdRefreshCtrl.show(gameDataPorx::inst()._data.adExpeditionRefreshCount > 0 && all.refreshGem > 0 &&
                                        all.notFightCount > 0);
    view.m_haveDispatchTask.show(all.notFightCount > 0);
    // The button is only greyed. Its click handler stays set, and SendEverybody tells the player
    // if nobody can be sent.
    view.m_quickDispatchBtn->setGreyed(!ExpeditionSys::inst().MaySendEverybody());
    view.m_haveGot.show(all.canRewardCount > 0);
    // This looks at the list itself, not at the counters. With three expeditions, a notFightCount
    // of 0 and a canRewardCount of 0, the two states above are off and this one is on.
    view.m_haveExpeditionTask.show(!all.expedtionDatas.empty());
    SetExpeditionRedPoint();
    // Must follow the filling of the list, whose rows it animates. It runs on each refresh, even
    // if another tab is selected, because the check of the tab comes later.
    PlayItemListAnim();
    // Set the remaining time only on this tab, because the tab with the day's points uses the same text field.
    if (view.m_showTypeCtrl->selectedIndex() != static_cast<int>(E_TaskViewType::Expedition)) return;
    UpdateExpeditionRemainTime();
    view.m_expeditionResetGroup->setVisible(!isLocked);  // without expeditions, there is no time until the next ones
}

// Writes to the shared text field without checking which tab is selected, so the caller must do
// that first, as RefreshExpedition does. The rows are drawn again only while dispatchCount is
// above 0.
void TaskView::UpdateExpeditionRemainTime() {
    PATCHABLE(TaskView::UpdateExpeditionRemainTime);
    const ExpeditionModel& all = ExpeditionProxy::inst().data;
    mContentPane()->m_cdTxt->setVar("cd", TimeUtils::SecondsToTimeString(all.remainTime))->applyVars();
    if (all.dispatchCount > 0) mContentPane()->m_expeditionItemList->refreshVirtualList();
}

void TaskView::PlayItemListAnim() {
    PATCHABLE(TaskView::PlayItemListAnim);
    ExpeditionUIExtension::PlayRows(*mContentPane()->m_expeditionItemList);
}

// Scripts can replace this method to prepare effects when the page opens.
void TaskView::LoadExpeditionVfx() {
    PATCHABLE(TaskView::LoadExpeditionVfx);
}

void TaskView::ShowLvUpVfx() {
    PATCHABLE(TaskView::ShowLvUpVfx);
    ExpeditionUIExtension::ShowNewLevel(mContentPane()->m_lvUpVfx);
}
