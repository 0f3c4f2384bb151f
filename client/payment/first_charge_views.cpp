/*
 * Fills the window of the first purchase and that of the daily gift, both from the same package
 * data in ActivityProxy. The value of buyStatus separates them: at 0 the offer can be bought and
 * the gift window hides itself, and at other values the buy button is disabled and the gift window
 * stays. Both sort the rewards with Goods::Of() and then show them by kind.
 */
#include "client/payment/first_charge_views.h"

#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/config/item_config.h"
#include "client/payment/goods.h"
#include "client/payment/paying.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

REGISTER_WINDOW(FirstChargeView, Layer::Dialog);
REGISTER_WINDOW(DaillyOfferView, Layer::Dialog);

// Returns a copy, so callers needn't test the optional. It is a default-constructed package while
// there is no data.
static FirstChargePackageData firstOffer() {
    return ActivityProxy::inst().data.firstPackageData.value_or(FirstChargePackageData());
}

void FirstChargeView::OnInit() {
    OfferWindow::OnInit();
    mContentPane()->m_hintBtn->onClick.set({this, &FirstChargeView::SetDefaultShowView});
}

void FirstChargeView::SetData() {
    PATCHABLE(FirstChargeView::SetData);
    const FirstChargePackageData offer = firstOffer();
    // The two reward methods called below read the offer again but don't check whether it is open,
    // so this test has to precede them.
    if (!offer.isOpen) return Hide();
    BattleMainUI::UI_FirstChargeView& view = *mContentPane();
    // An empty title leaves the label with the text it already has.
    if (!offer.title.empty()) view.m_title->setText(offer.title);
    setChargeReward();
    setDailyReward();
    view.m_sales->setVar("sales", std::to_string(offer.sales))->applyVars();
    PayButton(view.m_BuyBtn, view.m_price, offer.shopId, offer.price, OrderFrom());
    // Comes after PayButton() has set the button up, and keeps an offer that was already bought
    // from being bought again.
    view.m_BuyBtn->setEnabled(offer.buyStatus == 0);
    view.m_hint.show(!ActivitySys::inst().showFirstView);
}

void FirstChargeView::setChargeReward() {
    PATCHABLE(FirstChargeView::setChargeReward);
    BattleMainUI::UI_FirstChargeView& view = *mContentPane();
    const Goods goods = Goods::Of(firstOffer().reward);
    ShowOnSill(view.m_n11, view.m_goldNum, goods.gold);
    ShowOnSill(view.m_n13, view.m_gemsNum, goods.gems);
    // Goods keeps the item id of a chest and not its count, so the number 1 is passed separately.
    // For gold and gems, the amount itself is passed.
    ShowOnSill(view.m_ChestIcon, view.m_n10, goods.chest, 1);
    view.m_n57->setVisible(goods.chest != 0);
    view.m_showAvatar.show(goods.head != 0);
    view.m_head->setUrl(UIHepler::GetItemSmallIcon(goods.head));
    const Itemconfig* chest = ItemconfigManager::Instance().GetConfig(goods.chest);
    // Without a configured chest the sentence is hidden. Its variables are set all the same, so
    // the name needs a fallback for a null row.
    view.m_contentText->setVisible(chest != nullptr);
    view.m_contentText->setVar("boxname", chest ? UIHepler::GetString(chest->name) : "")
        ->setVar("goldNum", engine::format("{0:N0}", goods.gold))
        ->setVar("gemsNum", engine::format("{0:N0}", goods.gems))
        ->applyVars();
}

void FirstChargeView::setDailyReward() {
    PATCHABLE(FirstChargeView::setDailyReward);
    BattleMainUI::UI_FirstChargeView& view = *mContentPane();
    const FirstChargePackageData offer = firstOffer();
    // The daily gift has its own item list, separate from the `reward` that setChargeReward()
    // shows.
    const Goods goods = Goods::Of(offer.dayRewardList);
    view.m_days->setVar("day", std::to_string(offer.dayRewardLimit))->applyVars();
    ShowOnSill(view.m_n43, view.m_dailyGoldNum, goods.gold);
    ShowOnSill(view.m_n52, view.m_dailyGemNum, goods.gems);
    ShowOnSill(view.m_chestIcon, view.m_n53, goods.chest, 1);
}

void FirstChargeView::SetDefaultShowView() {
    PATCHABLE(FirstChargeView::SetDefaultShowView);
    ActivitySys::inst().SetShowFirstView(!ActivitySys::inst().showFirstView);
}

// ---- The daily gift

void DaillyOfferView::OnInit() {
    OfferWindow::OnInit();
    mContentPane()->m_getBtn->onClick.set([] { ActivityProxy::inst().GetDailyReward(); });
}

void DaillyOfferView::SetData() {
    PATCHABLE(DaillyOfferView::SetData);
    const FirstChargePackageData offer = firstOffer();
    if (offer.buyStatus == 0) return Hide();
    BattleMainUI::UI_DaillyOfferUI& view = *mContentPane();
    const Goods goods = Goods::Of(offer.dayRewardList);
    ShowOnSill(view.m_n13, view.m_goldNum, goods.gold);
    ShowOnSill(view.m_n15, view.m_gemsNum, goods.gems);
    ShowOnSill(view.m_ChestIcon, view.m_chestNum, goods.chest, 1);
    // The text and the bar below use the same two numbers. With a count of 3 and a limit of 7, the
    // text gets 3 and 7, and the bar stands at 3 of 7.
    view.m_n52->setVar("var", std::to_string(offer.dayRewardCount))
        ->setVar("max", std::to_string(offer.dayRewardLimit))
        ->applyVars();
    view.m_bar->setMax(offer.dayRewardLimit);
    view.m_bar->setValue(offer.dayRewardCount);
    // Only state 1 switches this off. Any other value switches it on.
    view.m_isReceive.show(offer.dayRewardState != 1);
}
