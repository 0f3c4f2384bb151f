/*
 * Draws the season pass from the lobby's MazeData, which it reads through seasonPass() and doesn't
 * change. Refresh() closes the window if there is nothing to show; otherwise it fills the header,
 * the road of lanterns and the list of steps. The two lists call LampRender() and MazeRender(),
 * and the latter hands its two reward cells to SetReward(). Clicks that take a reward or unlock a
 * step send requests through BattleMainProxy. Row 0 of the list holds titles, so the step at index
 * i of rankList is in row i + 1, whereas the road has no such shift.
 */
#include "client/payment/maze_pass_view.h"

#include <algorithm>
#include <utility>

#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/payment/reward_icon.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "engine/scene/routine.h"

using BattleMainUI::UI_mazeLamp;
using BattleMainUI::UI_MazePassItem;
using BattleMainUI::UI_MazePassReward;

REGISTER_WINDOW(MazePassView, Layer::Dialog);

static const MazeData& seasonPass() {
    return BattleMainProxy::inst().battleMainData.mazeData;
}
static const SeasonRank* findStep(int id) {
    // Searches by id, because an id isn't an index into rankList. The result is null for an
    // unknown id and otherwise points into the season data, so use it at once and don't keep it.
    const std::vector<SeasonRank>& steps = seasonPass().rankList;
    const auto found = std::ranges::find(steps, id, &SeasonRank::id);
    return found == steps.end() ? nullptr : &*found;
}

// MazeRender() casts these values to pages of UI_MazePassReward::StateCon, so their order must
// stay the same as the order of those pages.
enum RewardState { NotReached, Ready, Taken };
static RewardState freeRewardState(const SeasonRank& step) {
    // Taken is tested first, so a reward that has both flags set can't be offered again.
    return step.freeRewardIsReward == 1 ? Taken : step.freeRewardIsActive == 1 ? Ready : NotReached;
}
static RewardState passRewardState(const SeasonRank& step) {
    return step.vipRewardIsReward == 1 ? Taken : step.vipRewardIsActive == 1 ? Ready : NotReached;
}
// Returns whether the player has enough wins for the step, but its day hasn't come.
static bool isWaitingForItsDay(const SeasonRank& step) {
    // Reads the passport without a check if the step is still locked, so there must be one;
    // Refresh() makes sure of that before it draws. With a need of 10, a locked step waits for its
    // day at 10 wins or more, but not at 9.
    return step.isUnlock == 0 && seasonPass().passport->winCount >= step.activeNeedLevel;
}

void MazePassView::OnInit() {
    BattleMainUI::UI_MazePassView& view = *mContentPane();
    // Starts the bar at zero, so the first call of ShowNextLantern() fills it from empty.
    view.m_progressBar->setValue(0);
    CloseBy({view.m_closeBtn});
    view.m_levelBtn->onClick.set({this, &MazePassView::ToggleHint});
    // Reads orderFrom at the click, not now, so it can still be set after the window is created.
    view.m_BuyBtn->onClick.set([this] { ShopSys::inst().ShowMazePassInfoView(orderFrom); });
}

void MazePassView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &MazePassView::SetTime);
}

void MazePassView::OnShown() {
    Refresh();
    // Refresh() may have closed the window. If not, this jumps to the right row without animation,
    // in place of the animated scroll that Refresh() has started.
    if (isShowing()) ScrollToGifts(false);
}

void MazePassView::ToggleHint() {
    PATCHABLE(MazePassView::ToggleHint);
    mContentPane()->m_ShowUnlockTips.show(!mContentPane()->m_ShowUnlockTips.isOn());
}

void MazePassView::Refresh() {
    PATCHABLE(MazePassView::Refresh);
    const MazeData& maze = seasonPass();
    if (!maze.passport || maze.rankList.empty()) return Hide();
    // Both conditions must hold to close the window: a season that isn't open is still shown as
    // long as its isUnlock isn't 1.
    if (maze.passport->opening != 1 && maze.passport->isUnlock == 1) return Hide();
    BattleMainUI::UI_MazePassView& view = *mContentPane();
    using Pass = BattleMainUI::UI_MazePassView::Unlock;
    view.m_unlock.show(maze.passport->isActive == 1 ? Pass::bought : Pass::offered);
    view.m_curSeasonTxt->setVar("season", std::to_string(maze.passport->seasonId))->applyVars();
    // Counts the pass rewards that a purchase would make available at once. An active free reward
    // marks a step as reached, so with 5 steps reached and 2 of their pass rewards taken, the text
    // says 3.
    const auto rewardsAtOnce = std::ranges::count_if(maze.rankList, [](const SeasonRank& step) {
        return step.freeRewardIsActive == 1 && step.vipRewardIsReward == 0;
    });
    view.m_moreTxt->setVar("count", std::to_string(rewardsAtOnce))->applyVars();
    ShowNextLantern();
    SetTime();
    view.m_road->show(maze.rankList.size(), this, &MazePassView::LampRender, [this](int index) { ShowTier(index); });
    // Add a row at the top for the titles of the columns.
    view.m_mazeList->m_mazeList->show(maze.rankList.size() + 1, this, &MazePassView::MazeRender);
    // The rows must exist by now: the scroll needs them, and PointAtGift() asks the list for one
    // to place its effect on.
    ScrollToGifts(true);
    PointAtGift();
}

static void playEffectOnce(ui::Graph* holder, const char* effect, float x, float scale = 1) {
    constexpr double duration = 1.6;  // seconds
    UIVfxDatas::PlaceFor(duration, holder, effect, {x, 0, 1}, scale);
}

// Plays an effect at the first reward that the player can take, once for each reward.
void MazePassView::PointAtGift() {
    PATCHABLE(MazePassView::PointAtGift);
    const int next = seasonPass().awardTire;
    // Stores the new index and compares the old one, so another refresh with the same reward stays
    // silent. The value -1, for no reward, is stored too: after 3, -1, 3 the effect plays again
    // for 3.
    if (std::exchange(m_pointedAt, next) == next || next == -1) return;
    MusicManager::inst().PlaySound("PassUnlock");
    constexpr float lanternX = 310;
    // awardTire is an index into rankList, so 1 is added for the row of titles.
    if (UI_MazePassItem* row = mContentPane()->m_mazeList->m_mazeList->row<UI_MazePassItem>(next + 1))
        playEffectOnce(row->m_reward_vfx, "ui_refresh_01_pz", lanternX);
}

void MazePassView::ShowNextLantern() {
    PATCHABLE(MazePassView::ShowNextLantern);
    BattleMainUI::UI_MazePassView& view = *mContentPane();
    const SeasonRank* step = findStep(seasonPass().currntTire);
    if (!step) return;
    const int wins = seasonPass().passport->winCount;
    view.m_levelBtn->m_nextLevel->setText(std::to_string(step->id));
    // A maximum of at least 1 keeps the bar's range from being empty for a step that needs no
    // wins.
    view.m_progressBar->setMax(std::max(step->activeNeedLevel, 1));
    // The bar stops at the goal, but the text below doesn't: 14 wins for a step that needs 10 fill
    // the bar to 10 and read 14/10. This happens when the step still waits for its day.
    view.m_progressBar->tweenValue(std::min(wins, step->activeNeedLevel), 0.5);
    view.m_progress->setText(engine::format("{0}/{1}", wins, step->activeNeedLevel));
    using Tip = BattleMainUI::UI_MazePassView::SkipTip;
    // The current step is the next one to reach. Its lantern is lit only if all steps are reached.
    view.m_skipTip.show(step->freeRewardIsActive == 1 ? Tip::done : isWaitingForItsDay(*step) ? Tip::waits : Tip::wins);
    const auto rewardText = [](int itemId, int count) {
        return engine::format("<img src='{0}' width='50' height='50'/> {1:N0}", UIHepler::GetItemSmallIcon(itemId),
                              count);
    };
    view.m_giftsTxt->setVar("free", rewardText(step->freeRewardItemId, step->freeRewardItemCount))
        ->setVar("pass", rewardText(step->vipRewardItemId, step->vipRewardItemCount))
        ->applyVars();
}

void MazePassView::SetTime() {
    PATCHABLE(MazePassView::SetTime);
    // The event that comes each second also calls this, without the checks in Refresh(), so the
    // passport must be tested here too.
    if (!seasonPass().passport) return;
    const int left = seasonPass().passport->seasonRemainTime;
    mContentPane()->m_isOver.show(left == 0);
    mContentPane()->m_remainTimetxt->setText(ChangeTimeTo(left));
    mContentPane()->m_waitTxt->setVar("time", UIHepler::GetTimeStr(seasonPass().lockRemainTime, 2))->applyVars();
}

std::string MazePassView::ChangeTimeTo(int secondes) {
    PATCHABLE(MazePassView::ChangeTimeTo, secondes);
    static const TextId days = 10010;
    constexpr int aDay = 86400;
    // Below two days the time is given in hours and minutes, from there on in whole days. 172799
    // seconds still show hours, 172800 show 2 days, and so do 259199, since the division drops the
    // rest.
    return secondes < 2 * aDay ? Helper::FormatHoursAndMinutes(secondes) : days(secondes / aDay);
}

// ---- The list of steps

// Scrolls to the first reward that the player can take, or else to the next step. The row above it stays visible.
void MazePassView::ScrollToGifts(bool animated) {
    PATCHABLE(MazePassView::ScrollToGifts, animated);
    // Leads to the row above the next step. With ids that count from 1, step 6 is in row 6 because
    // of the titles, and this gives 5. awardTire needs no such subtraction, as an index is already
    // one less than the row. The maximum keeps an id of 0 from giving a negative row.
    const int next = std::max(seasonPass().currntTire - 1, 0);
    mContentPane()->m_mazeList->m_mazeList->scrollToView(seasonPass().awardTire == -1 ? next : seasonPass().awardTire,
                                                         animated, true);
}

void MazePassView::ShowTier(int index) {
    PATCHABLE(MazePassView::ShowTier, index);
    // The index isn't shifted for the titles, so the row above the chosen step comes into view as
    // well: lantern index 3 scrolls to row 3, and its step is in row 4.
    mContentPane()->m_mazeList->m_mazeList->scrollToView(index, true, true);
}

void MazePassView::LampRender(int index, UI_mazeLamp& lamp) {
    PATCHABLE(MazePassView::LampRender, index, lamp);
    const SeasonRank& step = seasonPass().rankList.at(static_cast<size_t>(index));
    using State = UI_mazeLamp::State;
    const bool isLit = step.freeRewardIsActive == 1;
    lamp.m_state.show(isLit ? State::lit : step.id == seasonPass().currntTire ? State::next : State::dark);
    lamp.m_number->setText(std::to_string(step.id));
    // Marks the lantern if either of its two rewards can be taken, even if the other one is
    // already taken.
    lamp.m_waits.show(freeRewardState(step) == Ready || passRewardState(step) == Ready);
}

void MazePassView::MazeRender(int index, UI_MazePassItem& row) {
    PATCHABLE(MazePassView::MazeRender, index, row);
    using State = UI_MazePassItem::State;
    row.m_isTitle.show(index == 0);
    row.m_gemUnlock.show(false);
    // The titles have no step. Going on would subtract 1 from an unsigned 0, and at() would throw.
    // The gem button is hidden before this return, so a row that showed it earlier doesn't keep
    // it.
    if (index == 0) return row.m_state.show(State::reached);
    const MazeData& maze = seasonPass();
    const SeasonRank& step = maze.rankList.at(static_cast<size_t>(index) - 1);
    const bool isLit = step.freeRewardIsActive == 1;
    row.m_state.show(isLit ? State::reached : step.id == maze.currntTire ? State::current : State::locked);
    row.m_itemlock.show(step.isUnlock == 1);
    row.m_winCountCtrl.show(isLit);
    row.m_mazeLevelText->setText(std::to_string(step.id));
    row.m_winCountTxt->setText(std::to_string(step.activeNeedLevel));
    // Only the first step that waits for its day can be unlocked for gems.
    row.m_gemUnlock.show(step.id == maze.lockTire && isWaitingForItsDay(step));
    row.m_gemBuybtn->onClick.set([this, gems = step.unlockNeedGem] { AskToSkip(gems); });
    // A row can be drawn again for a step that isn't the current one, so the other branch has to
    // remove the glow.
    if (step.id == maze.currntTire)
        UIVfxDatas::PlaceOnce(row.m_centreVfx, "ui_ray_gold", 80);
    else
        row.m_centreVfx->setSceneObject(nullptr);

    using Show = UI_MazePassReward::StateCon;
    // SetReward() reads the kind and state of the reward back from the cell, so both must be set
    // before it is called.
    row.m_vipItem->m_isVip.show(UI_MazePassReward::IsVip::pass);
    row.m_freeItem->m_isVip.show(UI_MazePassReward::IsVip::free);
    row.m_vipItem->m_StateCon.show(static_cast<Show>(passRewardState(step)));
    row.m_freeItem->m_StateCon.show(static_cast<Show>(freeRewardState(step)));
    SetReward(*row.m_vipItem, step.vipRewardItemId, step.vipRewardItemCount, step.id);
    SetReward(*row.m_freeItem, step.freeRewardItemId, step.freeRewardItemCount, step.id);
}

void MazePassView::AskToSkip(int gems) {
    PATCHABLE(MazePassView::AskToSkip, gems);
    static const TextId title = 90001, explanation = 90002;
    // While the message box is open, this window may close, and the step may unlock by itself. Don't pay for the next
    // step then: the server refuses this one, and the player sees why.
    const auto pay = [self = engine::Ref<MazePassView>(this), step = seasonPass().lockTire] {
        // Compares the step in the question with the one that is locked now. If the player was
        // asked about step 8 and lockTire is 9 by the click, the request still names 8.
        if (self && seasonPass().lockTire == step)
            self->SkipCurrentLevel();
        else
            BattleMainProxy::inst().SeasonUnlockRqst(step);
    };
    MsgBoxController::inst().ShowMsgBox(
        {.title = title,
         .content = explanation,
         .btnText = engine::format("<img src='ui://common/gem' width='64' height='64'/> {0}", gems),
         .okBtnClick = pay,
         .cancelBtnText = MsgBoxContent::cancel});
}

void MazePassView::SkipCurrentLevel() {
    PATCHABLE(MazePassView::SkipCurrentLevel);
    // Sends the request without asking the player and uses the step that is locked at this moment.
    // AskToSkip() puts the question first.
    BattleMainProxy::inst().SeasonUnlockRqst(seasonPass().lockTire);
}

void MazePassView::SetReward(UI_MazePassReward& cell, int itemId, int count, int stepId) {
    PATCHABLE(MazePassView::SetReward, cell, itemId, count, stepId);
    ShowRewardIcon(cell, cell.m_ritemType, itemId);
    cell.m_countTxt->setText(engine::format("{0:N0}", count));
    // Relies on MazeRender() having set m_isVip and m_StateCon for this step. Both are read here
    // once, and the click handlers keep the values as they were when the cell was drawn.
    const bool isPassReward = cell.m_isVip.shows(UI_MazePassReward::IsVip::pass);
    const auto state = cell.m_StateCon.page();
    cell.m_vipVfx->setSceneObject(nullptr);
    if (state == UI_MazePassReward::StateCon::ready) {
        UIVfxDatas::PlaceOnce(cell.m_Vfx, "ui_flash_gold_2d");
        // The last two arguments tell which reward to take: 1, 0 for the free one and 0, 1 for the
        // one of the pass.
        return cell.onClick.set(
            [=] { BattleMainProxy::inst().SeasonRewardRqst(stepId, isPassReward ? 0 : 1, isPassReward ? 1 : 0); });
    }
    // The cell may have shown a reward that was ready before, so its glow is removed in the other
    // states.
    cell.m_Vfx->setSceneObject(nullptr);
    if (isPassReward && state == UI_MazePassReward::StateCon::later)
        UIVfxDatas::PlaceOnce(cell.m_vipVfx, "ui_star_up_2d", 25);
    // Copies what it needs, including whether the cell shows a chest, so the handler holds no
    // reference to the cell. A chest can be looked into even after it is taken; the tip appears
    // just for rewards that aren't taken yet.
    cell.onClick.set([=, isChest = cell.m_ritemType.shows(UI_MazePassReward::RitemType::chest)] {
        static const TextId winMore = 95011, comesWithPass = 95012, opensOnItsDay = 95013;
        if (isChest) ShopSys::inst().ShowBoxInfoView(itemId);
        if (state == UI_MazePassReward::StateCon::taken) return;
        // Looks up the pass and the step at the click, as they may have changed since the cell was
        // drawn. A missing pass is named first, even if wins are missing too, then the day, and
        // last the wins.
        const bool lacksPass = isPassReward && seasonPass().passport && seasonPass().passport->isActive != 1;
        const SeasonRank* step = findStep(stepId);
        FloatTipsController::inst().ShowTips(lacksPass                           ? comesWithPass
                                             : step && isWaitingForItsDay(*step) ? opensOnItsDay
                                                                                 : winMore);
    });
}

// ---- Effects

static void lightUpRow(MazePassView& window, int rowIndex) {
    ui::List& list = *window.mContentPane()->m_mazeList->m_mazeList;
    UI_MazePassItem* row = list.row<UI_MazePassItem>(rowIndex);
    // The list may have no row object for this index; then there is nothing to light up.
    if (!row) return;
    constexpr float leftEdgeX = -540, scale = 1.4f;
    playEffectOnce(row->m_refreshVfx, "ui_m_glow", leftEdgeX, scale);
}

void MazePassView::PlayVFX(int stepId) {
    PATCHABLE(MazePassView::PlayVFX, stepId);
    // Uses the step's id as the row number. This fits ids that count from 1, because the titles
    // take row 0.
    lightUpRow(*this, stepId);
}

void MazePassView::ActivatePass() {
    PATCHABLE(MazePassView::ActivatePass);
    mContentPane()->m_t0->play();
    mContentPane()->m_unlock.show(BattleMainUI::UI_MazePassView::Unlock::bought);
    mContentPane()->m_mazeList->m_mazeList->scrollToView(0, true);
    constexpr double scrollDuration = 0.3;
    // Waits for the animated scroll to the top, so the effect on the row of titles plays when that
    // row is in view. The pass is shown as bought right away, without waiting for a call of
    // Refresh().
    engine::runAfter(this, scrollDuration, [this] { lightUpRow(*this, 0); });
}
