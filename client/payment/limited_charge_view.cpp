/*
 * Draws a window that sells one package at a time out of the list that ActivityProxy holds.
 * SetData() fills the tabs and picks one; from there, tabs, arrows and SetData() all go through
 * Select(), which stores the choice and redraws the price, rewards and time. The methods fetch the
 * list anew instead of keeping it, because it can change while the window is open. The shop id,
 * not the index, therefore identifies the selected package across calls. The event that comes each
 * second just rewrites the remaining time.
 */
#include "client/payment/limited_charge_view.h"

#include <algorithm>

#include "client/activities/activity_proxy.h"
#include "client/config/item_config.h"
#include "client/core/game_event_type.h"
#include "client/payment/goods.h"
#include "client/payment/paying.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "ui_packages/BattleMainUI/UI_limitItem.h"

REGISTER_WINDOW(LimitedChargeView, Layer::Dialog);

// Returns an empty static list if there is no offer or it isn't open, so callers can hold a
// reference and need to check just for empty. Otherwise the reference points into the proxy's
// data; don't store it.
static const std::vector<LimitedPackage>& packagesOnSale() {
    static const std::vector<LimitedPackage> none;
    const auto& offers = ActivityProxy::inst().data.LimitedPackageData;
    return offers && offers->isOpen ? offers->packageList : none;
}

void LimitedChargeView::OnInit() {
    OfferWindow::OnInit();
    mContentPane()->m_leftArrow->onClick.set([this] { Select(m_CurSelectIndex - 1); });
    mContentPane()->m_rightArrow->onClick.set([this] { Select(m_CurSelectIndex + 1); });
}

void LimitedChargeView::AddListeners() {
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &LimitedChargeView::SetBattleChestCountDownText);
}

void LimitedChargeView::SetData() {
    PATCHABLE(LimitedChargeView::SetData);
    const std::vector<LimitedPackage>& packages = packagesOnSale();
    if (packages.empty()) return Hide();
    mContentPane()->m_parkagelist->show<BattleMainUI::UI_limitItem>(
        packages,
        [](BattleMainUI::UI_limitItem& tab, const LimitedPackage& package) {
            tab.m_name->setText(UIHepler::GetString(package.packageName));
        },
        [this](const LimitedPackage&, int index) { Select(index); });
    // Finds the tab again by shop id, as positions may have shifted. With shop ids 7, 9 and 12 and
    // m_shopId 9, this selects index 1; once 9 is gone, index 0.
    const auto selected = std::ranges::find(packages, m_shopId, &LimitedPackage::shopId);
    Select(selected == packages.end() ? 0 : static_cast<int>(selected - packages.begin()));
}

void LimitedChargeView::Select(int index) {
    PATCHABLE(LimitedChargeView::Select, index);
    const std::vector<LimitedPackage>& packages = packagesOnSale();
    if (packages.empty()) return Hide();
    constexpr int tabsWithoutArrows = 3;
    const int last = static_cast<int>(packages.size()) - 1;
    // The arrows pass the neighbouring index unchecked, so this keeps it in range. With 4
    // packages, -1 becomes 0 and 4 becomes 3.
    m_CurSelectIndex = std::clamp(index, 0, last);
    const LimitedPackage& package = packages[static_cast<size_t>(m_CurSelectIndex)];
    m_shopId = package.shopId;

    BattleMainUI::UI_LimitedChargeView& view = *mContentPane();
    view.m_parkagelist->setSelectedIndex(m_CurSelectIndex);
    view.m_parkagelist->scrollToView(m_CurSelectIndex, true);
    view.m_tabs.show(last > 0);
    view.m_curSelectCon->setSelectedIndex(std::min(m_CurSelectIndex, 2));
    // At least 4 packages are needed for arrows, as last is the highest index. With 4, index 0
    // shows the right arrow, index 3 the left one, and those between show both.
    view.m_leftArrow->setVisible(last >= tabsWithoutArrows && m_CurSelectIndex > 0);
    view.m_rightArrow->setVisible(last >= tabsWithoutArrows && m_CurSelectIndex < last);
    view.m_sales->setVar("sales", std::to_string(package.sales))->applyVars();
    PayButton(view.m_BuyBtn, view.m_price, package.shopId, package.currencyValue, OrderFrom());
    setChargeReward(package);
    SetBattleChestCountDownText();
}

void LimitedChargeView::setChargeReward(const LimitedPackage& package) {
    PATCHABLE(LimitedChargeView::setChargeReward, package);
    BattleMainUI::UI_LimitedChargeView& view = *mContentPane();
    const Goods goods = Goods::Of(package.itemList);
    view.m_n4->setText(UIHepler::GetString(package.packageName));
    view.m_rewardType.show(goods.gems == 0 && goods.runes > 0);
    ShowOnSill(view.m_n11, view.m_goldNum, goods.gold);
    // Gems and runes share this place. A package with both shows its gems, which is why the rune
    // page above also requires that there are no gems.
    ShowOnSill(view.m_n13, view.m_gemsNum, goods.gems == 0 ? goods.runes : goods.gems);
    ShowOnSill(view.m_ChestIcon, view.m_n10, goods.chest, 1);
    const Itemconfig* chest = ItemconfigManager::Instance().GetConfig(goods.chest);
    view.m_contentText->setVisible(chest != nullptr);
    view.m_contentText->setVar("boxname", chest ? UIHepler::GetString(chest->name) : "")->applyVars();
}

void LimitedChargeView::SetBattleChestCountDownText() {
    PATCHABLE(LimitedChargeView::SetBattleChestCountDownText);
    const std::vector<LimitedPackage>& packages = packagesOnSale();
    // Looks the package up by shop id, so a list that has changed since Select() can't lead to the
    // time of a different package.
    const auto selected = std::ranges::find(packages, m_shopId, &LimitedPackage::shopId);
    if (selected != packages.end()) mContentPane()->m_remaintimeText->setText(OfferTime(selected->remainTime));
}
