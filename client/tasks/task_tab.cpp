// The tab of the daily tasks. Each task counts for one of three signs. The player gets a chest for all three signs.
#include <algorithm>
#include <array>
#include <random>

#include "client/account/game_ad_manager.h"
#include "client/config/item_config.h"
#include "client/config/rank_config.h"
#include "client/config/task_config.h"
#include "client/config/text_id.h"
#include "client/config/world_par_config.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/chest_figure.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/tasks/task_data_prox.h"
#include "client/tasks/task_view.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "engine/scene/node.h"
#include "engine/toolkit/figure.h"
#include "engine/toolkit/package.h"

using TaskUI::UI_taskItem;
using TaskUI::UI_TaskUI;

// Prices in gems: for replacing one task, and for each hour of waiting that is skipped. valueOf()
// turns them into amounts.
static constexpr Parameter gemsForATask{10011}, gemsForAnHour{30002};

static const TextId canChange = 20001, useGems = 20002, newTasks = 20003, anotherTask = 20005, payOrWatch = 95031,
                    taskForAVideo = 95033;

static constexpr int signCount = 3;
// The order has to match taskSign() and sealLoaders(), because the same index is used for all of
// them.
static constexpr const char* sealPictures[signCount] = {"ui://TaskUI/seal_circle", "ui://TaskUI/seal_square",
                                                        "ui://TaskUI/seal_star"};

static std::array<ui::Loader*, signCount> sealLoaders(const UI_TaskUI& view) {
    return {view.m_circle, view.m_square, view.m_star};
}

// Returns the task's sign: 0 circle, 1 square, 2 star, or -1 if the task isn't in the config table.
static int taskSign(int taskId) {
    const taskConfig* row = TaskconfigManager::Instance().GetConfig(taskId);
    // The table counts from 1, and values out of range are clamped: Type 2 gives 1, Type 0 gives 0
    // and Type 5 gives 2. Any result except -1 is therefore a valid index for the arrays of signs.
    return row ? std::clamp(row->Type, 1, signCount) - 1 : -1;
}

// Returns 0 if the player's rank has no config row. OnTaskShow() then places no chest.
static int taskChestId() {
    const Rankconfig* rank = RankconfigManager::Instance().GetConfig(gameDataPorx::inst()._data.rank);
    return rank ? rank->task_chest : 0;
}

// Returns a reference to the stored list and not a copy, so iterators and indexes are valid only
// until the list changes.
static const std::vector<Task>& tasks() {
    return TaskDataProx::inst().GetTaskData().taskList;
}

void TaskView::InitTask() {
    PATCHABLE(TaskView::InitTask);
    mContentPane()->m_treasure_chest->onClick.set({this, &TaskView::OpenBox});
    // Passes 0 in place of a task id to claim all rewards; finishTask() passes the id of a single
    // task.
    mContentPane()->m_getall_btn->onClick.set([] { TaskDataProx::inst().RewardEvent(0); });
    mContentPane()->m_skip_btn->onClick.set({this, &TaskView::SkipWait});
}

void TaskView::OnTaskShow() {
    PATCHABLE(TaskView::OnTaskShow);
    if (const int chest = taskChestId(); chest != 0) ChestFigure::Place(mContentPane()->m_boxmodel, chest);
    // The glow of the button that opens the chest.
    UIVfxDatas::Place(mContentPane()->m_finishvfx, "ui_shuaxin_glow", {-397, 0, 0});
    // Fills the list first, because the scrolling and the row animation below work on its rows.
    RefreshTask();
    ScrollToNextTask();
    mContentPane()->m_born->play();
    constexpr double rowDelay = 0.1;
    // Stops at the first index without a row. The rows start 0.1 seconds apart: row 0 at once, row
    // 2 after 0.2 seconds.
    for (int i = 0; auto* item = mContentPane()->m_tasklist->row<UI_taskItem>(i); ++i)
        item->m_born->play({}, 1, i * rowDelay);
}

void TaskView::OnTaskHide() {
    PATCHABLE(TaskView::OnTaskHide);
    // Drops a celebration that hasn't been played yet. Otherwise, RefreshTask() would start it
    // when the page is next shown.
    TaskDataProx::inst().playVfxTaskId = 0;
}

void TaskView::RefreshTask() {
    PATCHABLE(TaskView::RefreshTask);
    UI_TaskUI& view = *mContentPane();
    const TaskDataModel& model = TaskDataProx::inst().GetTaskData();
    ShowTimes();
    // Stops the previous countdown, so that repeated refreshes don't leave several running. A new
    // one is needed each time, because ReduceTime() ends once neither time is set, and new data
    // may set one again.
    delayTimeContinue.stop();
    delayTimeContinue = engine::startRoutine(this, ReduceTime());
    view.m_timeCDCon.show(model.acceptTime > 0);
    const bool isChestReady = TaskDataProx::inst().IsChestReady();
    view.m_allcomplete.show(isChestReady);
    if (engine::Node* glow = view.m_finishvfx->sceneObject()) glow->setActive(isChestReady);
    // The list has room for three tasks. If there are more, remove the gaps, so that the top of the fourth is visible.
    constexpr size_t room = 3;
    view.m_tasklist->setLineGap(model.taskList.size() > room ? 0 : 18);
    view.m_tasklist->show(model.taskList.size(), this, &TaskView::TaskListRender);
    ShowSeals();
    TaskRedPoint();
    // playVfxTaskId stays set until Celebrate() takes it, so further refreshes come here while the
    // routine is still waiting. The check on m_celebration keeps them from starting a second one.
    if (TaskDataProx::inst().playVfxTaskId != 0 && !m_celebration.isRunning())
        m_celebration = engine::startRoutine(this, Celebrate());
}

// Subscribers have a fourth task, which is below the edge of the list. It must not go unnoticed when it is the only one
// left.
void TaskView::ScrollToNextTask() {
    PATCHABLE(TaskView::ScrollToNextTask);
    // An achieved task goes before one in progress, wherever it is in the list. With Rewarded,
    // Doing, Achieved, the list scrolls to index 2, not 1. If there is neither, it scrolls to the
    // top.
    auto next = std::ranges::find(tasks(), ETaskStatus::Achieved, &Task::taskStatus);
    if (next == tasks().end()) next = std::ranges::find(tasks(), ETaskStatus::Doing, &Task::taskStatus);
    mContentPane()->m_tasklist->scrollToView(next == tasks().end() ? 0 : static_cast<int>(next - tasks().begin()));
}

void TaskView::TaskRedPoint() {
    PATCHABLE(TaskView::TaskRedPoint);
    UIHepler::ShowRedPoint(mContentPane()->m_showTaskRedPointCtrl, mContentPane()->m_taskRedPoint,
                           TaskDataProx::inst().RedPoint());
}

void TaskView::TaskListRender(int index, UI_taskItem& item) {
    PATCHABLE(TaskView::TaskListRender, index, item);
    const Task task = tasks().at(static_cast<size_t>(index));
    const taskConfig* row = TaskconfigManager::Instance().GetConfig(task.taskId);
    // A task without a config row keeps its place as an invisible row, so the row numbers still
    // match the indexes in tasks(). Celebrate() relies on that.
    item.setVisible(row != nullptr);
    if (!row) return;
    item.m_title->setText(UIHepler::GetString(row->describe));
    item.m_num_bar->setMax(row->Sum);
    item.m_num_bar->setValue(task.taskSum);
    item.m_num_bar->setGreyed(task.taskStatus == ETaskStatus::Rewarded);
    item.m_barText->setText(engine::format("{0:N0} / {1:N0}", task.taskSum, row->Sum));
    item.m_typeContro->setSelectedIndex(taskSign(task.taskId));
    item.m_completeState->setSelectedIndex(static_cast<int>(task.taskStatus));
    // A video is offered only for an unfinished task, while a free change isn't available yet and
    // the player has ad changes left.
    const bool mayWatch = task.taskStatus == ETaskStatus::Doing && TaskDataProx::inst().TimeToRefresh() > 0 &&
                          gameDataPorx::inst()._data.adTaskRefreshCount > 0;
    item.m_adRefreshCtrl.show(mayWatch);
    // The handlers keep the task's id and not its index, because the index may belong to another
    // task once the list has changed.
    item.m_adRefreshbtn->onClick.set([this, id = task.taskId] { OnTaskAdRefreshBtnClick(id); });
    item.m_refreshbtn->onClick.set([this, id = task.taskId] { OnTaskItemRereshClick(id); });
    item.m_getbtn->onClick.set([this, id = task.taskId] { finishTask(id); });
}

void TaskView::finishTask(int taskId) {
    PATCHABLE(TaskView::finishTask, taskId);
    GuideSys::inst().OfferStep();
    TaskDataProx::inst().RewardEvent(taskId);
}

void TaskView::OpenBox() {
    PATCHABLE(TaskView::OpenBox);
    ShopSys::inst().ShowBoxInfoView(taskChestId());
}

// ---- Time

void TaskView::ShowTimes() {
    PATCHABLE(TaskView::ShowTimes);
    // While this is above 0, the page shows the time left until the next free change. After that,
    // it shows a text instead.
    const int toChange = TaskDataProx::inst().TimeToRefresh();
    mContentPane()->m_canrefresh.show(toChange > 0);
    mContentPane()->m_canusetxt->setText(toChange > 0 ? Helper::FormatHoursAndMinutes(toChange)
                                                      : std::string(canChange));
    mContentPane()->m_cd_time->setText(Helper::FormatHoursAndMinutes(TaskDataProx::inst().TimeToAccept()));
}

engine::Routine TaskView::ReduceTime() {
    PATCHABLE_ROUTINE(TaskView::ReduceTime);
    // This is a reference, so the loop notices data that arrive while it waits and ends by itself
    // when both times are 0.
    const TaskDataModel& told = TaskDataProx::inst().GetTaskData();
    while (told.acceptTime > 0 || told.refreshTime > 0) {
        co_await engine::Seconds(1);
        ShowTimes();
    }
}

// The price is only the label of the button. `pay` isn't given the amount, so the callback itself
// has to request what the player has confirmed.
static void confirmPrice(int price, std::function<void()> pay, const TextId& question = anotherTask) {
    MsgBoxController::inst().ShowMsgBox({.title = useGems,
                                         .content = question,
                                         .btnText = ShopProxy::inst().PriceText(E_CurrencyType::GEMS, price),
                                         .okBtnClick = std::move(pay),
                                         .allCancel = true});
}

void TaskView::SkipWait() {
    PATCHABLE(TaskView::SkipWait);
    // The integer division drops the begun hour and the 1 adds it again: 5,400 seconds left cost
    // 5400 / 3600 + 1 = 2 hours, and 600 seconds cost 1.
    confirmPrice(
        valueOf(gemsForAnHour) * (TaskDataProx::inst().TimeToAccept() / 3600 + 1),
        [] { TaskDataProx::inst().RefreshAllTask(); }, newTasks);
}

// ---- Replacing a task

// Runs when the player confirms the price. By then, the page may have closed, so don't rely on it.
void TaskView::ReplaceTask(int taskId) {
    // Looks the page up at the time of the call instead of capturing it. If there is none, no
    // request is sent.
    if (TaskView* page = uiWindowManager::inst().GetWindow<TaskView>()) page->OnTaskItemRefreshOKClick(taskId);
}

void TaskView::OnTaskItemRereshClick(int taskId) {
    PATCHABLE(TaskView::OnTaskItemRereshClick, taskId);
    // A free change needs no question about the price.
    if (TaskDataProx::inst().TimeToRefresh() < 1) return OnTaskItemRefreshOKClick(taskId);
    confirmPrice(valueOf(gemsForATask), [taskId] { ReplaceTask(taskId); });
}

void TaskView::OnTaskItemRefreshOKClick(int taskId) {
    PATCHABLE(TaskView::OnTaskItemRefreshOKClick, taskId);
    // Checks the time again, because it goes on while the price is on display. If the player
    // confirms a box opened with 10 seconds left after 15 seconds, the change is free.
    const bool isFree = TaskDataProx::inst().TimeToRefresh() < 1;
    // Without enough gems, the player is led to the shop and no request is sent. Having exactly
    // the price is enough.
    if (!isFree && valueOf(gemsForATask) > gameDataPorx::inst()._data.gems)
        return ShopSys::inst().SeekGems(E_ShopOrderType::GEMS);
    TaskDataProx::inst().RefreshEvent(taskId, isFree ? 0 : 1);
}

void TaskView::OnTaskAdRefreshBtnClick(int taskId) {
    PATCHABLE(TaskView::OnTaskAdRefreshBtnClick, taskId);
    // Paying goes through ReplaceTask(). The video is started with the task's id instead, and
    // TaskSys::AdEndRspd() refreshes the list when the server reports its end.
    AdBoxController::inst().ShowAdBox(
        payOrWatch, taskForAVideo, std::to_string(valueOf(gemsForATask)), [taskId] { ReplaceTask(taskId); },
        [taskId] { GameAdManager::inst().playAdReward(EAdType::TaskRefresh, taskId); });
}

// ---- Earning a sign

// Shows the signs whose tasks are all done, below the chest. A sign that still flies to its place is hidden there.
void TaskView::ShowSeals() {
    PATCHABLE(TaskView::ShowSeals);
    // An id without a config row gives -1, which equals none of the signs, so no seal is held
    // back.
    const int flyingSign = taskSign(TaskDataProx::inst().playVfxTaskId);
    const UI_TaskUI& view = *mContentPane();
    ui::TextField* const counts[signCount] = {view.m_circleCount, view.m_squareCount, view.m_starCount};
    for (int sign = 0; sign < signCount; ++sign) {
        const auto place = static_cast<size_t>(sign);
        const auto all = std::ranges::count(tasks(), sign, [](const Task& task) { return taskSign(task.taskId); });
        const auto done = std::ranges::count_if(tasks(), [sign](const Task& task) {
            return taskSign(task.taskId) == sign && task.taskStatus == ETaskStatus::Rewarded;
        });
        // A sign that none of the tasks has counts as earned, because 0 == 0. The check for an
        // empty list keeps all three seals from appearing when there are no tasks at all.
        const bool isEarned = !tasks().empty() && done == all;
        sealLoaders(view)[place]->setVisible(isEarned && sign != flyingSign);
        // The count appears only for a sign that is partly done: 1 of 2 shows "1/2", while 0 of 2
        // and 2 of 2 show nothing.
        counts[place]->setText(done > 0 && !isEarned ? engine::format("{0}/{1}", done, all) : "");
    }
}

engine::Routine TaskView::Celebrate() {
    PATCHABLE_ROUTINE(TaskView::Celebrate);
    // Wait until the window with the task's reward is closed.
    co_await engine::Until([] { return uiWindowManager::inst().IsOnTop("MainView"); });
    // Reads the id only after the wait, so the latest reward counts. Setting it to 0 keeps
    // RefreshTask() from celebrating it again and lets ShowSeals() show its sign.
    const int id = std::exchange(TaskDataProx::inst().playVfxTaskId, 0), sign = taskSign(id);
    auto task = std::ranges::find(tasks(), id, &Task::taskId);
    // A replaced task isn't in the list any more, but the new task has the same sign.
    if (task == tasks().end())
        task = std::ranges::find(tasks(), sign, [](const Task& one) { return taskSign(one.taskId); });
    const auto* item = mContentPane()->m_tasklist->row<UI_taskItem>(static_cast<int>(task - tasks().begin()));
    // Comes before the return below, so that an earned seal appears even if the task has no row to
    // fly from.
    ShowSeals();
    if (!item) co_return;
    // If the task in the row isn't rewarded, for example because it has just replaced another,
    // only the light plays.
    if (task->taskStatus == ETaskStatus::Rewarded && !TaskDataProx::inst().IsChestReady()) SendSeal(sign, *item);
    // PlaceFor() removes the light later. If this routine waited for it, the next reward wouldn't be celebrated
    // meanwhile.
    constexpr double once = 1.4;
    UIVfxDatas::PlaceFor(once, item->m_refreshVfx, "ui_refresh_01", {});
}

// Lets a copy of the seal fly from the task's row to its place below the chest. `sign` must be 0,
// 1 or 2, because it is the index into the arrays.
void TaskView::SendSeal(int sign, const UI_taskItem& item) {
    PATCHABLE(TaskView::SendSeal, sign, item);
    MusicManager::inst().PlaySound("MissionClaim1");
    UI_TaskUI& view = *mContentPane();
    const auto place = static_cast<size_t>(sign);
    ui::Widget* const seal = ui::Package::createObjectFromUrl(sealPictures[place]);
    if (!seal) return;
    ui::Loader* const goal = sealLoaders(view)[place];
    ui::Graph* const flash = std::array{view.m_circle_vfx, view.m_square_vfx, view.m_star_vfx}[place];
    // Hides the fixed seal during the flight, so that it isn't seen twice. This happens after the
    // check above, so a seal that is already visible stays so if the picture can't be created.
    goal->setVisible(false);
    // The flying seal becomes a child of the page and not of the row, so its start has to be in
    // the page's coordinates.
    const engine::Vec2 start = item.m_n19->localToWidget(&view, {});
    view.addChild(seal);
    seal->setPosition(start.x, start.y);
    static std::minstd_rand chance;
    // Varies the curve from flight to flight. With start.x at 300, the curve's middle point lies
    // between x = 100 and x = 1099.
    const float aside = std::uniform_real_distribution(-200.f, 799.f)(chance);
    seal->curveTo({start.x + aside, 900}, {goal->x(), goal->y()}, 0.5)->onComplete([this, seal, goal, flash] {
        seal->dispose();
        // Decides anew whether the fixed seal is visible. If other tasks of this sign are still
        // open, it stays hidden, the scaling below goes unseen, and only the count changes.
        ShowSeals();
        goal->setScale(0, 0);
        goal->scaleTo(1, 1, 0.1);
        UIVfxDatas::Place(flash, "ui_flash_01", {}, 40);
    });
}
