/*
 * Fills the dialog from the activity data. SetData() ends with SetTime(), which hides the window
 * once the bonus period is over. Of the two buttons, one leads to the shop and the other flips a
 * setting in ActivitySys.
 */
#include "client/payment/extra_gem_view.h"

#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(ExtraGemView, Layer::Dialog);

void ExtraGemView::OnInit() {
    OfferWindow::OnInit();
    mContentPane()->m_BuyBtn->onClick.set({this, &ExtraGemView::SeeGems});
    mContentPane()->m_hintBtn->onClick.set({this, &ExtraGemView::SetDefaultShowView});
}

void ExtraGemView::SetData() {
    PATCHABLE(ExtraGemView::SetData);
    BattleMainUI::UI_ExtraGemView& view = *mContentPane();
    // The hint is the opposite of the stored flag: it is visible while the flag is off.
    view.m_hint.show(!ActivitySys::inst().showExtraGemView);
    const ExtraGemPackageData offer = ActivityProxy::inst().data.extraGemPackageData.value_or(ExtraGemPackageData());
    view.m_gemCountTips->setVar("count", std::to_string(offer.extraValue))->applyVars();
    SetTime();
}

void ExtraGemView::SetTime() {
    PATCHABLE(ExtraGemView::SetTime);
    // This check must come first, because the next line dereferences the optional package data
    // without a test of its own.
    if (!ActivityProxy::inst().IsExtraGemBuff()) return Hide();
    mContentPane()->m_cdText->setText(OfferTime(ActivityProxy::inst().data.extraGemPackageData->remainTime));
}

void ExtraGemView::SeeGems() {
    PATCHABLE(ExtraGemView::SeeGems);
    ShopSys::inst().ShopSkipToView(E_ShopOrderType::GEMS, E_ShopSkipFrom::ExtraGem);
    Hide();
}

void ExtraGemView::SetDefaultShowView() {
    PATCHABLE(ExtraGemView::SetDefaultShowView);
    ActivitySys::inst().SetShowExtraGemView(!ActivitySys::inst().showExtraGemView);
}
