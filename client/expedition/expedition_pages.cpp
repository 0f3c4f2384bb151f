/*
 * Shows the list of expeditions, the window about the expedition level, and the page with the
 * rules. The list passes its buttons on to ExpeditionSys and changes nothing itself; it redraws
 * when an update event arrives, and a tick each second keeps the times current. The level window
 * combines the level and progress from ExpeditionProxy with the rows of
 * ExpeditionLevelUpConfigManager. The rules page just brings its layout up to date when it opens.
 */
#include "client/expedition/expedition_pages.h"

#include "client/config/task_config.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/core/music_manager.h"
#include "client/core/time_utils.h"
#include "client/expedition/expedition_rows.h"
#include "client/expedition/expedition_sys.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "engine/toolkit/list.h"
#include "ui_packages/ExpeditionUI/UI_LvUpItem.h"

using ExpeditionUI::UI_ExpeditionHelpView;
using ExpeditionUI::UI_ExpeditionLevelUpView;
using ExpeditionUI::UI_ExpeditionLvInfoItem;
using ExpeditionUI::UI_ExpeditionView;

REGISTER_WINDOW(ExpeditionView, Layer::Notice);
REGISTER_WINDOW(ExpeditionLevelUpView, Layer::Notice);
REGISTER_WINDOW(ExpeditionHelpView, Layer::Notice);

static const TextId thisLevel = 100905, nextLevel = 100906, topLevel = 100907, nothingToRaise = 60009;

// ---- The list

void ExpeditionView::OnInit() {
    UI_ExpeditionView& view = *mContentPane();
    CloseBy({view.m_closeBtn, view.m_closetipbg});
    view.m_levelCom->onClick.set([] { ExpeditionSys::inst().ShowExpeditionLevelUpView(); });
    view.m_refreshBtn->onClick.set([] { ExpeditionSys::inst().ExchangeErrands(); });
    view.m_quickDispatchBtn->onClick.set([] { ExpeditionSys::inst().SendEverybody(); });
    view.m_quickCliamBtn->onClick.set([] { ExpeditionSys::inst().CollectAll(); });
    view.m_tipsBtn->onClick.set([] { ExpeditionSys::inst().ShowExpeditionHelpView(); });
}

void ExpeditionView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &ExpeditionView::UpdateRemainTime);
    m_listening.to(GameEventType::EVENT_EXPEDITION_UPDATE, this, &ExpeditionView::RefreshView);
}

void ExpeditionView::OnShown() {
    RefreshView();
    // Needs the rows that RefreshView has just created. It runs on opening and not in RefreshView,
    // so that an update doesn't start the animation again.
    PlayItemListAnim();
}

void ExpeditionView::RefreshView() {
    PATCHABLE(ExpeditionView::RefreshView);
    UI_ExpeditionView& view = *mContentPane();
    const ExpeditionModel& all = ExpeditionProxy::inst().data;
    view.m_itemList->show(all.expedtionDatas.size(), this, &ExpeditionView::ExpeditionTaskRender);
    view.m_levelCom->m_expeditionLevelTxt->setVar("level", std::to_string(all.level))->applyVars();
    ExpeditionUIExtension::ShowPrice(*view.m_refreshBtn);
    view.m_haveDispatchTask.show(all.notFightCount > 0);
    // The button is greyed but keeps its handler, which calls SendEverybody in either case.
    view.m_quickDispatchBtn->setGreyed(!ExpeditionSys::inst().MaySendEverybody());
    view.m_haveGot.show(all.canRewardCount > 0);
    view.m_haveExpeditionTask.show(!all.expedtionDatas.empty());
    // Sets the countdown right away instead of leaving the old text until the next tick.
    UpdateRemainTime();
}

void ExpeditionView::ExpeditionTaskRender(int index, ExpeditionUI::UI_ExpeditionItem& row) {
    PATCHABLE(ExpeditionView::ExpeditionTaskRender, index, row);
    ExpeditionUIExtension::ShowErrand(row, *ExpeditionProxy::inst().data.expedtionDatas.at(static_cast<size_t>(index)));
}

void ExpeditionView::UpdateRemainTime() {
    PATCHABLE(ExpeditionView::UpdateRemainTime);
    const ExpeditionModel& all = ExpeditionProxy::inst().data;
    mContentPane()->m_cdTxt->setVar("cd", TimeUtils::SecondsToTimeString(all.remainTime))->applyVars();
    // The countdown above changes each second, but the rows are drawn again only while
    // dispatchCount is above zero. This saves the work when no expedition is under way.
    if (all.dispatchCount > 0) mContentPane()->m_itemList->refreshVirtualList();
}

void ExpeditionView::PlayItemListAnim() {
    PATCHABLE(ExpeditionView::PlayItemListAnim);
    ExpeditionUIExtension::PlayRows(*mContentPane()->m_itemList);
}

void ExpeditionView::ShowLvUpVfx() {
    PATCHABLE(ExpeditionView::ShowLvUpVfx);
    ExpeditionUIExtension::ShowNewLevel(mContentPane()->m_lvUpVfx);
}

// ---- The level

void ExpeditionLevelUpView::OnInit() {
    CloseBy({mContentPane()->m_closeBtn, mContentPane()->m_cover});
}

void ExpeditionLevelUpView::AddListeners() {
    // The level can rise while the window is open, so both panels are filled again on an update.
    m_listening.to(GameEventType::EVENT_EXPEDITION_UPDATE, this, &ExpeditionLevelUpView::SetData);
}

void ExpeditionLevelUpView::OnShown() {
    SetData();
}

void ExpeditionLevelUpView::SetData() {
    PATCHABLE(ExpeditionLevelUpView::SetData);
    const ExpeditionLevelUpConfigManager& levels = ExpeditionLevelUpConfigManager::Instance();
    const int level = ExpeditionProxy::inst().data.level, exp = ExpeditionProxy::inst().data.exp;
    const ExpeditionLevelUpConfig* row = levels.GetConfig(level);
    if (!row) return Hide();
    UI_ExpeditionLevelUpView& view = *mContentPane();
    // The top level is the last one with a row, not a fixed number. If the table ends at 10, level
    // 10 finds no row for 11 and counts as the top.
    const bool isTop = !levels.GetConfig(level + 1);
    view.m_isLevelMaxCtrl.show(isTop);
    view.m_targetStarCtrl->setSelectedIndex(row->levelupType);
    view.m_expeditionTargetTxt->setVar("count", std::to_string(row->levelupNumber))->applyVars();
    view.m_currentLvTxt->setText(std::to_string(level));
    view.m_nextLvTxt->setText(std::to_string(level + 1));
    SetLevelInfo(*view.m_currentLvInfo, level);
    view.m_currentLvInfo->m_titleTxt->setText(isTop ? topLevel : thisLevel);
    // Must be skipped at the top, because SetLevelInfo reads the row without a test and there is
    // none for the next level.
    if (!isTop) SetLevelInfo(*view.m_nextLvInfo, level + 1);
    view.m_nextLvInfo->m_titleTxt->setText(nextLevel);
    // At the top, 1 of 1 fills the bar, whatever experience is left over. Below it, 30 of 40
    // points fill three quarters.
    ExpeditionUIExtension::ShowWay(*view.m_lvupBar, isTop ? 1 : exp, isTop ? 1 : row->levelupNumber);
    view.m_barTxt->setText(isTop ? std::string(nothingToRaise)
                                 : engine::format("{0:N0}/{1:N0}", exp, row->levelupNumber));
}

void ExpeditionLevelUpView::SetLevelInfo(UI_ExpeditionLvInfoItem& panel, int level) {
    PATCHABLE(ExpeditionLevelUpView::SetLevelInfo, panel, level);
    // The level must have a row in the table. SetData makes sure of this for both panels before it
    // calls.
    const ExpeditionLevelUpConfig& row = *ExpeditionLevelUpConfigManager::Instance().GetConfig(level);
    panel.m_lvTipsTxt->setVar("level", std::to_string(level))
        ->setVar("num", std::to_string(row.taskNumber))
        ->applyVars();
    // Goes on until the panel has no more rows, so the layout decides how many there are. With
    // floorStars 2, upperStars 4 and five rows, the rows stand for 2 to 6 stars: the first three
    // are shown and the last two hidden.
    for (int i = 0; auto* grade = panel.m_taskList->row<ExpeditionUI::UI_LvUpItem>(i); ++i) {
        const int stars = row.floorStars + i;
        grade->setVisible(stars <= row.upperStars);
        // Hidden rows are left alone, so the control doesn't get an index above upperStars.
        if (stars <= row.upperStars) grade->m_qualityCtrl->setSelectedIndex(stars);
    }
}

// ---- The rules

void ExpeditionHelpView::OnInit() {
    CloseBy({mContentPane()->m_closeBtn, mContentPane()->m_closetipbg});
}

void ExpeditionHelpView::OnShown() {
    UI_ExpeditionHelpView& view = *mContentPane();
    // Has the groups work out their bounds each time the page is shown. Nothing else here needs
    // drawing, which is why the window listens to no events.
    for (ui::Group* part : {view.m_rewardDesc, view.m_failDesc, view.m_dataDesc, view.m_n30}) part->ensureBounds();
}
