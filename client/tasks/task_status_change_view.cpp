/*
 * Shows a small notice over the lobby in which a progress bar moves from an old value to a new
 * one. SetBaseValueData and SetPiggyBankValueData turn a task or the piggy bank into a title, an
 * icon and a range, and CountUp displays them. Two routines can end the notice: DelayHideSelf when
 * its time is over, and GiveWay as soon as something covers the lobby.
 */
#include "client/tasks/task_status_change_view.h"

#include <algorithm>

#include "client/config/task_config.h"
#include "client/config/text_id.h"
#include "client/core/music_manager.h"
#include "client/lobby/battle_main_view.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(TaskStatusChangeView, Layer::RightAge);

static const TextId piggyBank = 10011, piggyLevel = 10012;

void TaskStatusChangeView::OnInit() {
    // The notice must not catch clicks meant for the lobby beneath it.
    setTouchable(false);
}

bool TaskStatusChangeView::HasRoom() {
    const BattleMainView* lobby = uiWindowManager::inst().Showing<BattleMainView>();
    // There is room while MainView is on top and the lobby's menu is closed. If the lobby page
    // isn't showing, there is no menu to check.
    return uiWindowManager::inst().IsOnTop("MainView") && !(lobby && lobby->IsMenuOpen());
}

void TaskStatusChangeView::OnShown() {
    mContentPane()->m_showAni->play();
    engine::startRoutine(this, GiveWay());
}

engine::Routine TaskStatusChangeView::GiveWay() {
    PATCHABLE_ROUTINE(TaskStatusChangeView::GiveWay);
    co_await engine::Until([] { return !HasRoom(); });
    Hide();
}

void TaskStatusChangeView::SetBaseValueData(int taskID, int newValue, int oldValue) {
    PATCHABLE(TaskStatusChangeView::SetBaseValueData, taskID, newValue, oldValue);
    const taskConfig* row = TaskconfigManager::Instance().GetConfig(taskID);
    // Without a config row there is neither a title nor a maximum to show.
    if (!row) return Hide();
    CountUp(UIHepler::GetString(row->describe), "ui://common/tab_tasks", oldValue, newValue, row->Sum);
}

void TaskStatusChangeView::SetPiggyBankValueData(int level, int newValue, int oldValue, int max) {
    PATCHABLE(TaskStatusChangeView::SetPiggyBankValueData, level, newValue, oldValue, max);
    // Multiplying by 100.0 avoids integer division, and a max of 0 is treated as 1. The cast
    // rounds down: 199 of 200 gives 99, so 100 appears only when the bank is full. With a max of
    // 600, going from 150 to 300 moves the bar from 25 to 50.
    const auto percent = [max](int value) { return static_cast<int>(100.0 * value / std::max(max, 1)); };
    // The bar never counts down. If the piggy bank was just emptied, it starts at the new value.
    const int to = percent(newValue), from = std::min(percent(oldValue), to);
    CountUp(std::string(piggyBank) + "\n" + piggyLevel(level), "ui://common/piggy_bank", from, to, 100);
}

void TaskStatusChangeView::CountUp(const std::string& title, const char* icon, int from, int to, int max) {
    PATCHABLE(TaskStatusChangeView::CountUp, title, icon, from, to, max);
    TaskUI::UI_TaskStatusChangeUI& view = *mContentPane();
    view.m_title->setText(title);
    view.m_n15->setUrl(icon);
    view.m_num_bar->setMax(max);
    view.m_num_bar->setValue(from);
    m_TargetValue = to;
    // Stops the routine of an earlier call, which would otherwise hide the notice too early for
    // the new values.
    m_HideCoro.stop();
    m_HideCoro = engine::startRoutine(this, DelayHideSelf());
}

engine::Routine TaskStatusChangeView::DelayHideSelf() {
    PATCHABLE_ROUTINE(TaskStatusChangeView::DelayHideSelf);
    // Leaves the old value visible for a moment before the bar moves.
    co_await engine::Seconds(1);
    mContentPane()->m_num_bar->tweenValue(m_TargetValue, 0.6);
    MusicManager::inst().PlaySound("Progress");
    // The bar's animation isn't awaited, so these 2 seconds include its 0.6 and leave about 1.4 to
    // read the final value.
    co_await engine::Seconds(2);
    mContentPane()->m_hideAni->play({this, &TaskStatusChangeView::Hide});
}
