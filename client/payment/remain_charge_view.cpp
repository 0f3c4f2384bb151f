/*
 * Fills a shop window with two pages from the package data that ActivityProxy holds. RefreshUI
 * draws the weekly list when m_typeCon is on and the daily one otherwise, and runs again when that
 * controller changes. The renderers, the timer and the purchase steps read ActivityProxy afresh
 * instead of keeping a copy in the window. A weekly purchase goes from Ask through a confirmation
 * to LimitWeekPackageButRqst; for chests, OnItemClick and its payment step come in between.
 */
#include "client/payment/remain_charge_view.h"

#include <algorithm>

#include "client/activities/activity_proxy.h"
#include "client/config/item_config.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/payment/paying.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/chest_cards.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

using BattleMainUI::UI_remainBuyItem;
using BattleMainUI::UI_remainweekItem;

REGISTER_WINDOW(RemainChargeView, Layer::Dialog);

// Returns a copy, default-constructed while there is no data, so callers needn't test the
// optional. The renderers store its packageList in a local first, because a reference to one
// package lasts only as long as that copy.
static LimitTimePackageData dailyPackages() {
    return ActivityProxy::inst().data.LimitedTimePackageData.value_or(LimitTimePackageData());
}
static GemPackageList weeklyPackages() {
    return ActivityProxy::inst().data.LimitedWeekPackageData.value_or(GemPackageList());
}

void RemainChargeView::OnInit() {
    OfferWindow::OnInit();
    BattleMainUI::UI_RemainChargeView& view = *mContentPane();
    view.m_typeCon->onChanged.set({this, &RemainChargeView::RefreshUI});
    view.m_weekTag->onClick.set({this, &RemainChargeView::ShowWeek});
    view.m_refreshBtn->onClick.set([] { ActivityProxy::inst().LimitedTimePackageResetRqst(); });
}

void RemainChargeView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &RemainChargeView::UpdateTime);
}

void RemainChargeView::OnShown() {
    OfferWindow::OnShown();
    RefreshUI();
    // RefreshUI may have hidden the window because the daily offer is closed, and then there is
    // nothing to animate.
    if (isShowing()) PlayItemListAnim();
}

void RemainChargeView::RefreshUI() {
    PATCHABLE(RemainChargeView::RefreshUI);
    // Tested before the page is chosen, so a closed daily offer also shuts the weekly page.
    if (!dailyPackages().isOpen) return Hide();
    if (mContentPane()->m_typeCon.isOn())
        mContentPane()->m_weekitemList->show(weeklyPackages().packageList.size(), this,
                                             &RemainChargeView::WeekItemRenderer, [this](int index) { Ask(index); });
    else
        SetDayInfo();
    UpdateTime();
}

// Displays the seconds stored in ActivityProxy's data and counts nothing down itself. At zero or
// below a text keeps its last value.
void RemainChargeView::UpdateTime() {
    PATCHABLE(RemainChargeView::UpdateTime);
    const auto show = [](ui::TextField* text, int seconds) {
        if (seconds > 0) text->setVar("time", UIHepler::GetTimeStr(seconds, 2))->applyVars();
    };
    show(mContentPane()->m_dayrefreshtime, dailyPackages().resetRemainTime);
    show(mContentPane()->m_weekrefreshtime, weeklyPackages().closeRemainTime);
}

// ---- Daily packages, which cost real money

void RemainChargeView::SetDayInfo() {
    PATCHABLE(RemainChargeView::SetDayInfo);
    BattleMainUI::UI_RemainChargeView& view = *mContentPane();
    const LimitTimePackageData offers = dailyPackages();
    view.m_refreshCon.show(offers.resetCostGem > 0);
    view.m_refreshPriceTxt->setText(
        engine::format("<img src='ui://common/gem' width='44' height='44'/>{0}", offers.resetCostGem));
    // A reset is useless until the player has bought something.
    view.m_canrefreshGroup->setVisible(
        std::ranges::any_of(offers.packageList, [](const LimitedTimePackage& one) { return one.buyCount > 0; }));
    view.m_dayitemList->show(offers.packageList.size(), this, &RemainChargeView::ShopItemRender);
}

void RemainChargeView::ShopItemRender(int index, UI_remainBuyItem& row) {
    PATCHABLE(RemainChargeView::ShopItemRender, index, row);
    const std::vector<LimitedTimePackage> packages = dailyPackages().packageList;
    // The list was sized from an earlier copy of the data, so a row may no longer have a package.
    if (index >= static_cast<int>(packages.size())) return;
    const LimitedTimePackage& package = packages[static_cast<size_t>(index)];
    const bool isSoldOut = package.buyCount >= package.buyCountLimit;
    // Types count from 1 and pages from 0, so type 3 gives page 2. Clamping keeps other values on
    // an existing page: 0 lands on page 0 and 7 on page 2.
    row.m_typeCon->setSelectedIndex(std::clamp(package.limitedTimePackageType, 1, 3) - 1);
    row.m_limitcount->setVar("count", std::to_string(package.buyCountLimit))->applyVars();
    // currencyValue is the reduced price and sales the factor that leads back to the original: 5
    // with a factor of 3 gives 15.
    row.m_originPrice->setText(
        ShopProxy::inst().GetOriginPriceStr(package.shopId, package.currencyValue * package.sales, package.sales));
    row.m_isBuyCon.show(isSoldOut);
    row.m_isgrededCon.show(isSoldOut);
    PayButton(row.m_BuyBtn, row.m_curPrice, package.shopId, package.currencyValue, OrderFrom());
    SetGoods(row, package);
}

void RemainChargeView::SetGoods(UI_remainBuyItem& row, const LimitedTimePackage& package) {
    PATCHABLE(RemainChargeView::SetGoods, row, package);
    // A slot beyond the end of itemList gets a default OneItem, which avoids reading past the
    // list.
    const auto show = [&](size_t itemIndex, ui::Loader* icon, ui::TextField* count) {
        const OneItem item = itemIndex < package.itemList.size() ? package.itemList[itemIndex] : OneItem();
        icon->setUrl(UIHepler::GetItemBigIcon(item.itemId));
        count->setText(item.count > 0 ? engine::format("{0:N0}", item.count) : "");
    };
    constexpr int chestAndItem = 2;
    if (package.limitedTimePackageType != chestAndItem) {
        show(0, row.m_item1icon, row.m_itme1Num);
        show(1, row.m_item2icon, row.m_itme2Num);
        return show(2, row.m_item3icon, row.m_itme3Num);
    }
    // In a package of type 2, item 0 is the chest and item 1 the extra goods, which go into the
    // third slot's widgets.
    show(1, row.m_item3icon, row.m_itme3Num);
    const int chestId = package.itemList.empty() ? 0 : package.itemList[0].itemId;
    const chestConfig* chest = ChestconfigManager::Instance().GetConfig(chestId);
    row.m_boxicon->setUrl(UIHepler::GetItemBigIcon(chestId));
    // Captures the id by value, because package refers to a vector local to ShopItemRender, which
    // is gone when the player clicks.
    row.m_boxicon->onClick.set([chestId] { ShopSys::inst().ShowBoxInfoView(chestId); });
    row.m_cardNum->setText(Helper::GetMoneyStr(chest ? chest->sum : 0));
    const GuaranteedCards cards = chest ? GuaranteedCards::In(*chest) : GuaranteedCards();
    row.m_rareNum->setText(Helper::GetMoneyStr(cards.rare));
    row.m_legendNum->setText(Helper::GetMoneyStr(cards.legend));
}

void RemainChargeView::PlayItemListAnim() {
    PATCHABLE(RemainChargeView::PlayItemListAnim);
    ui::List& list = *mContentPane()->m_dayitemList;
    constexpr double delay = 0.1;
    // Stops at the first index without a row. The times grow as 0.1, 0.2, 0.3, so the rows reach
    // full size one after another, and each then plays its own m_born.
    for (int i = 0; auto* row = list.row<UI_remainBuyItem>(i); ++i) {
        row->setScale(0, 0);
        row->scaleTo(1, 1, (i + 1) * delay)->onComplete([born = row->m_born] { born->play(); });
    }
}

// ---- Weekly packages, which cost gold or gems

void RemainChargeView::ShowWeek() {
    PATCHABLE(RemainChargeView::ShowWeek);
    static const TextId notYet = 50010;
    if (weeklyPackages().opening < 1) return FloatTipsController::inst().ShowTips(notYet);
    // Only flips the controller; the list is filled by RefreshUI, its onChanged handler.
    mContentPane()->m_typeCon.show(true);
}

void RemainChargeView::WeekItemRenderer(int index, UI_remainweekItem& row) {
    PATCHABLE(RemainChargeView::WeekItemRenderer, index, row);
    const std::vector<GemPackage> packages = weeklyPackages().packageList;
    if (index >= static_cast<int>(packages.size())) return;
    const GemPackage& package = packages[static_cast<size_t>(index)];
    const int ownedAmount = gameDataPorx::inst().GetItemCount(ShopProxy::ItemOf(package.currencyType));
    row.m_bgColorCtrl->setSelectedIndex(package.frame);
    row.m_purchaseLimitaCtrl.show(true);
    row.m_stateCtrl.show(package.buyCount < package.buyCountLimit);
    // Legal tender has no stock in the game to compare with, so it counts as affordable. For other
    // currencies, 300 owned against a price of 500 turns the controller off.
    row.m_currencyCountCtrl.show(package.currencyType == E_CurrencyType::LEGAL_TENDER ||
                                 ownedAmount >= package.currencyValue);
    row.m_dailyLimitTxt->setVar("time", std::to_string(package.buyCountLimit - package.buyCount))->applyVars();
    row.m_shopIcon->setUrl(UIHepler::GetItemBigIcon(package.item.itemId));
    row.m_itemCountTxt->setText(package.item.count == 1 ? "" : engine::format("{0:N0}", package.item.count));
    row.m_currencyIcon->setUrl(ShopProxy::inst().GetCurrencyUrl(package.currencyType, 0));
    row.m_priceTxt->setText(engine::format("{0:N0}", package.currencyValue));
}

// Shows the package and its price again, so that the player can confirm the purchase.
void RemainChargeView::Ask(int index) {
    PATCHABLE(RemainChargeView::Ask, index);
    const std::vector<GemPackage> packages = weeklyPackages().packageList;
    if (index >= static_cast<int>(packages.size())) return;
    const GemPackage& package = packages[static_cast<size_t>(index)];
    const Itemconfig* item = ItemconfigManager::Instance().GetConfig(package.item.itemId);
    if (!item || package.buyCount >= package.buyCountLimit) return;
    // The callbacks run after the local vector is gone, so they take the id and not a reference to
    // the package.
    const int packageId = package.packageId;
    // Confirming a chest leads to OnItemClick, which looks the package up again and handles the
    // payment. The Ref is tested because the window may be gone by then.
    if (item->type == E_ItemType::CHEST)
        return ShopSys::inst().ShowBoxInfoView(item->ID, true, package.currencyType, package.currencyValue,
                                               [self = engine::Ref<RemainChargeView>(this), packageId] {
                                                   if (self) self->OnItemClick(packageId);
                                               });
    // For other goods the confirmation window is given the currency and price, and its callback
    // sends the request without OnItemClick.
    ShopSys::inst().ShowSureBuyItemView(
        item->ID, package.item.count, static_cast<int>(package.currencyType), package.currencyValue,
        [packageId] { ActivityProxy::inst().LimitWeekPackageButRqst(packageId); }, false);
}

void RemainChargeView::OnItemClick(int packageId) {
    PATCHABLE(RemainChargeView::OnItemClick, packageId);
    const std::vector<GemPackage> packages = weeklyPackages().packageList;
    // Searches by id, not index, because the list may have changed while the confirmation was
    // open. If the package is gone, the page is redrawn and nothing is paid.
    const auto package = std::ranges::find(packages, packageId, &GemPackage::packageId);
    if (package == packages.end()) return RefreshUI();
    PayWithItem(ShopProxy::ItemOf(package->currencyType), package->currencyValue, [packageId] {
        ActivityProxy::inst().LimitWeekPackageButRqst(packageId);
        ShopSys::inst().HideBoxInfoView(false);
    });
}
