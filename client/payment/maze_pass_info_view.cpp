/*
 * Fills the window that sells the season pass with the price, the time left and the sum of the
 * rewards that the pass adds. OnShown() calls SetData(), which closes the window if there is no
 * offer and otherwise ends with SetRewardList(). That method collects the rewards in itemArray and
 * then shows the list, whose cells RewardRenderer() draws from the array by index. The array must
 * therefore be complete before the list is shown.
 */
#include "client/payment/maze_pass_info_view.h"

#include <algorithm>
#include <map>

#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/payment/paying.h"
#include "client/payment/reward_icon.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

REGISTER_WINDOW(MazePassInfoView, Layer::Level);

static const TextId opensAtRank = 10001;

// Prefers the shop's offer and falls back on the lobby's season data, so the window also works
// when the shop has no pass data. The result is a copy and is empty if both are.
static std::optional<ShopPassport> passOffer() {
    const auto& shopOffer = ShopProxy::inst().shopDatas.mazePassData;
    return shopOffer ? shopOffer : BattleMainProxy::inst().battleMainData.mazeData.passport;
}

void MazePassInfoView::OnInit() {
    CloseBy({mContentPane()->m_closeBtn, mContentPane()->m_cover});
}

void MazePassInfoView::OnShown() {
    UIVfxDatas::PlaceOnce(mContentPane()->m_vfx, "ui_flash_gold");
    SetData();
}

void MazePassInfoView::SetData() {
    PATCHABLE(MazePassInfoView::SetData);
    const std::optional<ShopPassport> offer = passOffer();
    if (!offer) return Hide();
    ShopUI::UI_mazePassView& view = *mContentPane();
    view.m_isUnlock.show(offer->isActive == 1);
    PayButton(view.m_buyBtn, view.m_buyBtn, offer->shopId, offer->currencyValue, ShopSys::inst().orderFrom);
    // Use the time in the lobby's season data, which counts down. The time in the shop's offer may be hours old.
    const std::optional<ShopPassport>& season = BattleMainProxy::inst().battleMainData.mazeData.passport;
    const int timeLeft = season ? season->seasonRemainTime : offer->seasonRemainTime;
    view.m_n28->setVar("time", UIHepler::GetTimeStr(timeLeft, 2))->applyVars();
    view.m_n28->setVisible(timeLeft > 0);
    const bool isLocked = gameDataPorx::inst()._data.rankMax < offer->unlockRank;
    view.m_buyBtn->setGreyed(isLocked);
    // This has to follow PayButton(), which gets the same button both for the click and for the
    // price. The condition is then the last title and click action set, so a player below the rank
    // sees a tip instead of starting a payment.
    if (isLocked) {
        const std::string condition = opensAtRank(offer->unlockRank);
        view.m_buyBtn->setTitle(condition);
        view.m_buyBtn->onClick.set([condition] { FloatTipsController::inst().ShowTips(condition); });
    }
    SetRewardList();
}

void MazePassInfoView::SetRewardList() {
    PATCHABLE(MazePassInfoView::SetRewardList);
    // Adds up the rewards by item id, so an item that several steps give takes one cell. Steps
    // with 100 and 200 of the same item give a single 300. The cells come out in ascending order
    // of item id.
    std::map<int, int> passRewards;
    int wins = 0;  // needed to unlock all rewards
    for (const SeasonRank& step : BattleMainProxy::inst().battleMainData.mazeData.rankList) {
        passRewards[step.vipRewardItemId] += step.vipRewardItemCount;
        // The step that needs the most wins decides, whatever the order of the list. Without steps
        // this stays 0, and the text is hidden.
        wins = std::max(wins, step.activeNeedLevel);
    }
    mContentPane()->m_headTips->setVar("wins", std::to_string(wins))->applyVars();
    mContentPane()->m_headTips->setVisible(wins > 0);
    // The player gets this chest immediately.
    const std::optional<ShopPassport> offer = passOffer();
    if (const ShopConfig* row = ShopConfigManager::Instance().GetConfig(offer ? offer->shopId : 0))
        passRewards[row->item_id] += row->item_sum;
    itemArray.clear();  // scripts can call this method again
    for (const auto& [item, count] : passRewards) itemArray.push_back({item, count});
    mContentPane()->m_rewardList->show(itemArray.size(), this, &MazePassInfoView::RewardRenderer);
}

void MazePassInfoView::RewardRenderer(int index, ShopUI::UI_mazePassRewardItem& cell) {
    PATCHABLE(MazePassInfoView::RewardRenderer, index, cell);
    // Takes a copy, because the click handler below outlives this call and itemArray is refilled
    // by SetRewardList().
    const OneItem item = itemArray.at(static_cast<size_t>(index));
    ShowRewardIcon(cell, cell.m_itemType, item.itemId);
    cell.m_count->setText(item.count > 1 ? engine::format("{0:N0}", item.count) : "");
    // The cell may still have the handler of an earlier item. Clearing it first leaves a reward
    // that isn't a chest without a click action.
    cell.onClick.clear();
    if (cell.m_itemType.shows(ShopUI::UI_mazePassRewardItem::ItemType::chest))
        cell.onClick.set([item] { ShopSys::inst().ShowBoxInfoView(item.itemId); });
}
