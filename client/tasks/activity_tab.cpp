// The tab of the day's points. Tasks give points, and points unlock the gifts along a progress bar.
#include <algorithm>

#include "client/config/task_config.h"
#include "client/config/text_id.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/core/time_utils.h"
#include "client/tasks/activity_task_proxy.h"
#include "client/tasks/task_view.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "engine/base/format.h"

using TaskUI::UI_activityRewardItem;
using TaskUI::UI_activityTaskItem;
using TaskUI::UI_TaskUI;

// Text of the tip that GiftCollected shows.
static const TextId giftCollected = 60012;

// Redraws the whole tab from the proxy's data. With no tasks loaded it also sends a request, but
// still draws at once, with an empty list.
void TaskView::RefreshActivityTask() {
    PATCHABLE(TaskView::RefreshActivityTask);
    const ActivityTaskModel& today = ActivityTaskProxy::inst().data;
    if (today.taskList.empty()) ActivityTaskProxy::inst().DailyTaskDataRqst(5);
    mContentPane()->m_currActivityVakueTxt->setText(Helper::GetMoneyStr(today.value));
    mContentPane()->m_activityTaskList->show(today.taskList.size(), this, &TaskView::ActivityTaskItemRenderer);
    SetActivityTaskReward();
    SetActivityTaskRedPoint();
    UpdateActivityTaskRemainTime();
}

void TaskView::SetActivityTaskRedPoint() {
    PATCHABLE(TaskView::SetActivityTaskRedPoint);
    UIHepler::ShowRedPoint(mContentPane()->m_showActivityTaskRedPoint, mContentPane()->m_activityRedPoint,
                           ActivityTaskProxy::inst().RedPoint());
}

// Relies on the proxy for a valid cfg, because tasks without a config row never enter taskList.
void TaskView::ActivityTaskItemRenderer(int index, UI_activityTaskItem& row) {
    PATCHABLE(TaskView::ActivityTaskItemRenderer, index, row);
    const ActivityTaskItemData& task = ActivityTaskProxy::inst().data.taskList.at(static_cast<size_t>(index));
    row.m_num_bar->setMax(task.cfg->sum);
    row.m_num_bar->setValue(task.value);
    row.m_barValue->setVar("value", std::to_string(task.value))
        ->setVar("targetvalue", std::to_string(task.cfg->sum))
        ->applyVars();
    row.m_addActivityValue->setText(engine::format("+{0}", task.cfg->point));
    row.m_activityTaskTitle->setText(engine::format(UIHepler::GetString(task.cfg->describe), task.cfg->sum));
    row.m_stateCtrl.show(task.status != 0);
    // Captures the target by value. The proxy rebuilds taskList on replies, so a reference to the
    // task could dangle by the time of the click.
    row.m_gotoBtn->onClick.set([target = task.cfg->target] { TaskSys::inst().GotoTargetActivityTaskView(target); });
}

void TaskView::PlayActivityTaskItemListAnim() {
    PATCHABLE(TaskView::PlayActivityTaskItemListAnim);
    ui::List& list = *mContentPane()->m_activityTaskList;
    // An empty list has no row 0 to scroll to.
    if (list.numItems() == 0) return;
    list.scrollToView(0);
    constexpr double rowDelay = 0.08;
    // Ends at the first index for which the list returns no row. Each row starts 0.08 after the
    // one above it, so row 3 waits 0.24.
    for (int i = 0; auto* row = list.row<UI_activityTaskItem>(i); ++i) row->m_t2->play({}, 1, i * rowDelay);
}

// Just writes the time. The proxy's UpdateRemainTime does the counting down, so the text moves on
// only when this is called again.
void TaskView::UpdateActivityTaskRemainTime() {
    PATCHABLE(TaskView::UpdateActivityTaskRemainTime);
    const int left = ActivityTaskProxy::inst().data.refreshRemainTime;
    const std::string time = TimeUtils::SecondsToTimeString(left);
    mContentPane()->m_cdTxt->setVar("cd", time)->applyVars();
}

// ---- Gifts

// Returns the progress bar's value. Each gift counts 1, because the bar shows the gifts at equal distances.
static double barValue(const ActivityTaskModel& today) {
    int last = 0, reached = 0;
    for (const ActivityTaskRewardData& gift : today.rewardList) {
        const int next = gift.cfg->value;
        if (today.value < next) return reached + static_cast<double>(today.value - last) / (next - last);
        last = next;
        ++reached;
    }
    return reached;
}

// Places the gifts along the bar. The last one uses m_reward, which is part of the window's
// design, and the others use items created here and kept in usedItem for later calls.
void TaskView::SetActivityTaskReward() {
    PATCHABLE(TaskView::SetActivityTaskReward);
    const ActivityTaskModel& today = ActivityTaskProxy::inst().data;
    UI_TaskUI& view = *mContentPane();
    const size_t count = today.rewardList.size();
    // With no gifts, count - 1 would wrap around to a huge number, and back() would have no
    // element to return.
    if (count == 0) return;
    while (usedItem.size() < count - 1) {
        UI_activityRewardItem* item = UI_activityRewardItem::CreateInstance();
        item->name = engine::format("gift{0}", usedItem.size());
        view.addChild(item);
        item->setGroup(view.m_activityTaskGroup);
        usedItem.push_back(item);
    }
    // The bar is cut into as many equal parts as there are gifts, which matches the unit of
    // barValue.
    const float step = view.m_activityTaskBar->width() / static_cast<float>(count);
    for (size_t i = 0; i < usedItem.size(); ++i) {
        // Items left over from a longer list are hidden, not destroyed, and can be used again.
        usedItem[i]->setVisible(i < count - 1);
        if (i >= count - 1) continue;
        // Counts back from the last gift. With 4 gifts, a bar 400 wide and m_reward at x = 500,
        // step is 100 and the other items stand at 200, 300 and 400.
        usedItem[i]->setPosition(view.m_reward->x() - step * static_cast<float>(count - 1 - i), view.m_reward->y());
        SetActivityTaskRewardItemInfo(*usedItem[i], today.rewardList[i]);
    }
    SetActivityTaskRewardItemInfo(*view.m_reward, today.rewardList.back());
    view.m_reward->m_laseRewardCtrl.show(true);
    view.m_activityTaskBar->setMax(static_cast<double>(count));
    view.m_activityTaskBar->setValue(barValue(today));
}

void TaskView::SetActivityTaskRewardItemInfo(UI_activityRewardItem& item, const ActivityTaskRewardData& gift) {
    PATCHABLE(TaskView::SetActivityTaskRewardItemInfo, item, gift);
    // The status is the page index: 0 locked, 1 can be collected, 2 collected.
    item.m_stateCtrl->setSelectedIndex(gift.status);
    item.m_rewardTxt1->setText(Helper::GetMoneyStr(gift.cfg->value));
    item.m_icon->setUrl(UIHepler::GetItemSmallIcon(gift.cfg->item_id));
    item.m_itemcount->setText(Helper::GetMoneyStr(gift.cfg->item_sum));
    // Captures a copy of the gift, since the proxy clears rewardList when a new list arrives. The
    // click therefore sees the status from the last drawing, and a gift must be drawn again after
    // its status changes.
    item.onClick.set([this, gift] { ClaimReward(gift); });
}

void TaskView::ClaimReward(const ActivityTaskRewardData& gift) {
    PATCHABLE(TaskView::ClaimReward, gift);
    // Clicks on locked or already collected gifts do nothing. The taskId sent here is the gift's
    // id.
    if (gift.status == 1) ActivityTaskProxy::inst().DailyTaskRewardRqst(gift.taskId);
}

// Gives the sound and the tip; the proxy takes the new gift list from the same reply.
void TaskView::GiftCollected(const GC_DailyTask_Reward_Rspd& reply) {
    PATCHABLE(TaskView::GiftCollected, reply);
    if (reply.errorCode != 0) return;
    MusicManager::inst().PlaySound("MissionClaim1");
    FloatTipsController::inst().ShowTips(giftCollected);
}
