/*
 * Keeps the achievements that the server reports and sends the player's requests the other way.
 * Data and change replies go through the same last steps: sort m_achievements, recount the
 * rewards, then redraw the window if it is showing. A successful reward reply leaves just a note
 * in lastAchieveData, which AchieveView clears when it draws the row of that chain.
 */
#include "client/tasks/achieve_data_porx.h"

#include <algorithm>
#include <tuple>

#include "client/config/task_config.h"
#include "client/net/net_manager.h"
#include "client/tasks/achieve_view.h"
#include "client/ui/ui_window_manager.h"

void AchieveDataPorx::OnEnter() {
    m_listening.to(this, &AchieveDataPorx::AchieveRspd);
    m_listening.to(this, &AchieveDataPorx::RewardRspd);
    m_listening.to(this, &AchieveDataPorx::ChangeRspd);
    m_listening.to(NetManager::inst().CatchUpHandler, this, &AchieveDataPorx::CatchUp);
}

// Also empties the list, so CatchUp sends nothing until a data reply has filled it again.
void AchieveDataPorx::Forget() {
    *this = AchieveDataPorx();
}

int AchieveDataPorx::GetFinishAchieveCount() const {
    const AchieveconfigManager& table = AchieveconfigManager::Instance();
    int finished = 0;
    for (const AchievementItem& one : m_achievements)
        if (const AchieveConfig* stage = table.GetConfig(one.achievementId))
            finished += static_cast<int>(std::ranges::count_if(table.GetAllConfig(), [&](const AchieveConfig* row) {
                return row->type == stage->type && row->ID < stage->ID;
            }));
    return finished;
}

void AchieveDataPorx::AchieveRqstEvent() {
    CG_Achievement_Data_Rqst().Send(0);
}

void AchieveDataPorx::CatchUp() {
    if (!m_achievements.empty()) AchieveRqstEvent();
}

void AchieveDataPorx::RewardEvent(int achieveId) {
    CG_Achievement_Reward_Rqst{.achievementId = achieveId}.Send(0);
}

// Counts from scratch, so it has to run after each change to m_achievements.
void AchieveDataPorx::RewardCount() {
    AchieveRewardCount =
        static_cast<int>(std::ranges::count(m_achievements, EAchievementState::Achieved, &AchievementItem::state));
}

static void redrawAchievements() {
    if (AchieveView* view = uiWindowManager::inst().Showing<AchieveView>()) view->RefreshUI();
}

// Returns the sort key. Achievements with a reward to collect come first, finished chains last.
static std::tuple<int, bool, int> achievementSortKey(const AchievementItem& one) {
    // Tuples compare from left to right, and false sorts before true, so levelGifts leads its
    // group. An Achieved target 7 gives (0, true, 7), unfinished targets 99 and 3 give (1, false,
    // 99) and (1, true, 3), and a Rewarded target 1 gives (2, true, 1). The list then reads 7, 99,
    // 3, 1.
    const int place = one.state == EAchievementState::Achieved ? 0 : one.state == EAchievementState::Rewarded ? 2 : 1;
    return {place, one.target != AchieveDataPorx::levelGifts, one.target};
}

void AchieveDataPorx::AchieveRspd(const GC_Achievement_Data_Rspd& reply) {
    if (reply.errorCode != 0) return;
    m_achievements = reply.achievementList;
    // Sort before the redraw, because the window copies the list in this order.
    std::ranges::stable_sort(m_achievements, {}, &achievementSortKey);
    RewardCount();
    redrawAchievements();
}

void AchieveDataPorx::ChangeRspd(const GC_Achievement_Change_Rspd& reply) {
    if (reply.errorCode != 0) return;
    if (reply.achievement.state == EAchievementState::Achieved)
        for (AchievementItem& known : m_achievements)
            if (known.achievementId == reply.achievement.achievementId) known = reply.achievement;
    std::ranges::stable_sort(m_achievements, {}, &achievementSortKey);
    RewardCount();
    redrawAchievements();
}

void AchieveDataPorx::RewardRspd(const GC_Achievement_Reward_Rspd& reply) {
    if (reply.errorCode != 0) return AchieveRqstEvent();  // the shown achievements are out of date
    // Without the window, no row would use up the note, and the glow would appear at some later
    // opening.
    if (uiWindowManager::inst().IsAlreadyShowed<AchieveView>()) lastAchieveData = reply.achievement;
}
