#include "client/payment/maze_pass_view.h"

#include <algorithm>
#include <utility>

#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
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

static const MazeData& season() {
    return BattleMainProxy::inst().battleMainData.mazeData;
}
static const SeasonRank* tierOf(int id) {
    const std::vector<SeasonRank>& tiers = season().rankList;
    const auto found = std::ranges::find(tiers, id, &SeasonRank::id);
    return found == tiers.end() ? nullptr : &*found;
}

enum Gift { Later, Ready, Taken };
static Gift freeGift(const SeasonRank& tier) {
    return tier.freeRewardIsReward == 1 ? Taken : tier.freeRewardIsActive == 1 ? Ready : Later;
}
static Gift passGift(const SeasonRank& tier) {
    return tier.vipRewardIsReward == 1 ? Taken : tier.vipRewardIsActive == 1 ? Ready : Later;
}
// The player has won often enough, and only its day is missing.
static bool waitsForItsDay(const SeasonRank& tier) {
    return tier.isUnlock == 0 && season().passport->winCount >= tier.activeNeedLevel;
}

void MazePassView::OnInit() {
    PATCHABLE(MazePassView::OnInit);
    BattleMainUI::UI_MazePassView& view = *mContentPane();
    view.m_closeBtn->onClick.set({this, &MazePassView::Hide});
    view.m_levelBtn->onClick.set({this, &MazePassView::ToggleHint});
    view.m_BuyBtn->onClick.set([this] { ShopSys::inst().ShowMazePassInfoView(orderFrom); });
}

void MazePassView::AddListeners() {
    PATCHABLE(MazePassView::AddListeners);
    CloseOnEscape();
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &MazePassView::SetTime);
}

void MazePassView::OnShown() {
    PATCHABLE(MazePassView::OnShown);
    mContentPane()->m_ShowUnlockTips.show(true);
    m_pointedAt = -1;
    Refresh();
    if (isShowing()) ScrollToGifts(false);
}

void MazePassView::ToggleHint() {
    PATCHABLE(MazePassView::ToggleHint);
    mContentPane()->m_ShowUnlockTips.show(!mContentPane()->m_ShowUnlockTips.isOn());
}

void MazePassView::Refresh() {
    PATCHABLE(MazePassView::Refresh);
    const MazeData& maze = season();
    if (!maze.passport || maze.rankList.empty()) return Hide();
    if (maze.passport->opening != 1 && maze.passport->isUnlock == 1) return Hide();
    BattleMainUI::UI_MazePassView& view = *mContentPane();
    using Pass = BattleMainUI::UI_MazePassView::Unlock;
    view.m_unlock.show(maze.passport->isActive == 1 ? Pass::bought : Pass::offered);
    view.m_curSeasonTxt->setVar("season", std::to_string(maze.passport->seasonId))->applyVars();
    const auto atOnce = std::ranges::count_if(maze.rankList, [](const SeasonRank& tier) {
        return tier.freeRewardIsActive == 1 && tier.vipRewardIsReward == 0;
    });
    view.m_moreTxt->setVar("count", std::to_string(atOnce))->applyVars();
    ShowNextLantern();
    SetTime();
    view.m_road->show(maze.rankList.size(), this, &MazePassView::LampRender, [this](int index) { ShowTier(index); });
    // The first row has the titles.
    view.m_mazeList->m_mazeList->show(maze.rankList.size() + 1, this, &MazePassView::MazeRender);
    ScrollToGifts(true);
    PointAtGift();
}

static void playOnce(ui::Graph* holder, const char* effect, float aside) {
    constexpr double once = 1.6;  // seconds
    UIVfxDatas::Place(holder, effect, {aside, 0, 1});
    engine::after(holder, once, [holder] { holder->setHeld(nullptr); });
}

// Once for each gift that comes next.
void MazePassView::PointAtGift() {
    PATCHABLE(MazePassView::PointAtGift);
    const int next = season().awardTire;
    if (std::exchange(m_pointedAt, next) == next || next == -1) return;
    MusicManager::inst().PlaySound("PassUnlock");
    constexpr float toItsLantern = 310;
    if (UI_MazePassItem* row = mContentPane()->m_mazeList->m_mazeList->row<UI_MazePassItem>(next + 1))
        playOnce(row->m_reward_vfx, "ui_refresh_01_pz", toItsLantern);
}

void MazePassView::ShowNextLantern() {
    PATCHABLE(MazePassView::ShowNextLantern);
    BattleMainUI::UI_MazePassView& view = *mContentPane();
    const SeasonRank* tier = tierOf(season().currntTire);
    if (!tier) return;
    const int wins = season().passport->winCount;
    view.m_levelBtn->m_nextLevel->setText(std::to_string(tier->id));
    view.m_progressBar->setMax(std::max(tier->activeNeedLevel, 1));
    view.m_progressBar->tweenValue(std::min(wins, tier->activeNeedLevel), 0.5);
    view.m_progress->setText(engine::format("{0}/{1}", wins, tier->activeNeedLevel));
    view.m_skipTip.show(waitsForItsDay(*tier));
    const auto gift = [](int itemId, int count) {
        return engine::format("<img src='{0}' width='50' height='50'/> {1:N0}", UIHepler::GetItemSmallIcon(itemId),
                              count);
    };
    view.m_giftsTxt->setVar("free", gift(tier->freeRewardItemId, tier->freeRewardItemCount))
        ->setVar("pass", gift(tier->vipRewardItemId, tier->vipRewardItemCount))
        ->applyVars();
}

void MazePassView::SetTime() {
    PATCHABLE(MazePassView::SetTime);
    if (!season().passport) return;
    const int left = season().passport->seasonRemainTime;
    mContentPane()->m_isOver.show(left == 0);
    mContentPane()->m_remainTimetxt->setText(ChangeTimeTo(left));
    mContentPane()->m_waitTxt->setVar("time", UIHepler::GetTimeStr(season().lockRemainTime, 2))->applyVars();
}

std::string MazePassView::ChangeTimeTo(int secondes) {
    PATCHABLE(MazePassView::ChangeTimeTo, secondes);
    static const TextId hours = 10007, minutes = 10008, onlySeconds = 10009, days = 10010;
    constexpr int twoDays = 2 * 86400;
    if (secondes >= twoDays) return days(secondes / 86400);
    const auto twoDigits = [](int number) { return engine::format("{0:00}", number); };
    if (secondes < 60) return onlySeconds(twoDigits(secondes));
    return hours(twoDigits(secondes / 3600)) + minutes(twoDigits(secondes % 3600 / 60));
}

// ---- The string of lanterns

// To the first gift that waits, else to the lantern that comes next. The row above it shows, too.
void MazePassView::ScrollToGifts(bool animated) {
    PATCHABLE(MazePassView::ScrollToGifts, animated);
    const int next = std::max(season().currntTire - 1, 0);
    mContentPane()->m_mazeList->m_mazeList->scrollToView(season().awardTire == -1 ? next : season().awardTire, animated,
                                                         true);
}

void MazePassView::ShowTier(int index) {
    PATCHABLE(MazePassView::ShowTier, index);
    mContentPane()->m_mazeList->m_mazeList->scrollToView(index, true, true);
}

void MazePassView::LampRender(int index, UI_mazeLamp& lamp) {
    PATCHABLE(MazePassView::LampRender, index, lamp);
    const SeasonRank& tier = season().rankList.at(static_cast<size_t>(index));
    using State = UI_mazeLamp::State;
    const bool isLit = tier.freeRewardIsActive == 1;
    lamp.m_state.show(isLit ? State::lit : tier.id == season().currntTire ? State::next : State::dark);
    lamp.m_number->setText(std::to_string(tier.id));
    lamp.m_waits.show(freeGift(tier) == Ready || passGift(tier) == Ready);
}

void MazePassView::MazeRender(int index, UI_MazePassItem& row) {
    PATCHABLE(MazePassView::MazeRender, index, row);
    using State = UI_MazePassItem::State;
    row.m_isTitle.show(index == 0);
    row.m_gemUnlock.show(false);
    if (index == 0) return row.m_state.show(State::reached);
    const MazeData& maze = season();
    const SeasonRank& tier = maze.rankList.at(static_cast<size_t>(index) - 1);
    const bool isLit = tier.freeRewardIsActive == 1;
    row.m_state.show(isLit ? State::reached : tier.id == maze.currntTire ? State::current : State::locked);
    row.m_itemlock.show(tier.isUnlock == 1);
    row.m_winCountCtrl.show(isLit);
    row.m_mazeLevelText->setText(std::to_string(tier.id));
    row.m_winCountTxt->setText(std::to_string(tier.activeNeedLevel));
    // Gems are only asked where they light it.
    row.m_gemUnlock.show(tier.id == maze.lockTire && waitsForItsDay(tier));
    row.m_gemBuybtn->onClick.set([this, gems = tier.unlockNeedGem] { AskToSkip(gems); });
    if (tier.id == maze.currntTire) UIVfxDatas::PlaceOnce(row.m_centreVfx, "ui_ray_gold");

    using Show = UI_MazePassReward::StateCon;
    row.m_vipItem->m_isVip.show(UI_MazePassReward::IsVip::pass);
    row.m_freeItem->m_isVip.show(UI_MazePassReward::IsVip::free);
    row.m_vipItem->m_StateCon.show(static_cast<Show>(passGift(tier)));
    row.m_freeItem->m_StateCon.show(static_cast<Show>(freeGift(tier)));
    SetReward(*row.m_vipItem, tier.vipRewardItemId, tier.vipRewardItemCount, tier.id);
    SetReward(*row.m_freeItem, tier.freeRewardItemId, tier.freeRewardItemCount, tier.id);
}

void MazePassView::AskToSkip(int gems) {
    PATCHABLE(MazePassView::AskToSkip, gems);
    static const TextId title = 90001, explanation = 90002;
    MsgBoxContent box;
    box.title = title;
    box.content = explanation;
    box.btnText = engine::format("<img src='ui://common/gem' width='64' height='64'/> {0}", gems);
    // Its day may come while he thinks about it, and he wouldn't pay for the next one instead.
    box.okBtnClick = [this, tier = season().lockTire] {
        if (season().lockTire == tier) SkipCurrentLevel();
    };
    box.cancelBtnText = MsgBoxContent::cancel;
    MsgBoxController::inst().ShowMsgBox(std::move(box));
}

void MazePassView::SkipCurrentLevel() {
    PATCHABLE(MazePassView::SkipCurrentLevel);
    BattleMainProxy::inst().SeasonUnlockRqst(season().lockTire);
}

void MazePassView::SetReward(UI_MazePassReward& cell, int itemId, int count, int tierId) {
    PATCHABLE(MazePassView::SetReward, cell, itemId, count, tierId);
    ShowRewardIcon(cell, cell.m_ritemType, itemId);
    cell.m_countTxt->setText(engine::format("{0:N0}", count));
    const bool isOfPass = cell.m_isVip.shows(UI_MazePassReward::IsVip::pass);
    const auto state = cell.m_StateCon.page();
    cell.m_vipVfx->setHeld(nullptr);
    if (state == UI_MazePassReward::StateCon::ready) {
        UIVfxDatas::PlaceOnce(cell.m_Vfx, "ui_flash_gold_2d");
        return cell.onClick.set(
            [=] { BattleMainProxy::inst().SeasonRewardRqst(tierId, isOfPass ? 0 : 1, isOfPass ? 1 : 0); });
    }
    cell.m_Vfx->setHeld(nullptr);
    if (isOfPass && state == UI_MazePassReward::StateCon::later) UIVfxDatas::PlaceOnce(cell.m_vipVfx, "ui_star_up_2d");
    cell.onClick.set([=, isChest = cell.m_ritemType.shows(UI_MazePassReward::RitemType::chest)] {
        static const TextId winMore = 95011, withThePass = 95012;
        if (isChest) ShopSys::inst().ShowBoxInfoView(itemId, false, E_CurrencyType::NONE, 0, {});
        if (state == UI_MazePassReward::StateCon::taken) return;
        const bool isMissing = isOfPass && season().passport && season().passport->isActive != 1;
        FloatTipsController::inst().ShowTips(isMissing ? withThePass : winMore);
    });
}

// ---- Moments

// A light runs along the row.
static void glow(MazePassView& window, int rowIndex) {
    ui::List& list = *window.mContentPane()->m_mazeList->m_mazeList;
    UI_MazePassItem* row = list.row<UI_MazePassItem>(rowIndex);
    if (!row) return;
    constexpr float toTheLeftEdge = -540;
    playOnce(row->m_refreshVfx, "ui_m_glow", toTheLeftEdge);
}

void MazePassView::PlayVFX(int tierId) {
    PATCHABLE(MazePassView::PlayVFX, tierId);
    glow(*this, tierId);
}

void MazePassView::ActivatePass() {
    PATCHABLE(MazePassView::ActivatePass);
    mContentPane()->m_t0->play();
    mContentPane()->m_unlock.show(BattleMainUI::UI_MazePassView::Unlock::bought);
    mContentPane()->m_mazeList->m_mazeList->scrollToView(0, true);
    glow(*this, 0);
}
