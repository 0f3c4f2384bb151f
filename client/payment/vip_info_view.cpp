/*
 * Fills the subscription window from the pass data and the shop's vip data, and opens the
 * agreement page; without pass data, both steps do nothing.
 */
#include "client/payment/vip_info_view.h"

#include "client/shop/shop_proxy.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"

REGISTER_WINDOW(VipInfoView, Layer::Level);

void VipInfoView::OnInit() {
    PassWindow::OnInit();
    mContentPane()->m_agreement->onClick.set({this, &VipInfoView::OpenAgreement});
}

void VipInfoView::setData() {
    PATCHABLE(VipInfoView::setData);
    const std::optional<VipPassData>& pass = ActivityProxy::inst().data.vipPassData;
    if (!pass) return;
    ShowPass(ShopProxy::inst().shopDatas.vipData, *pass);
    // A pass without a URL has no page to open, so the button is hidden.
    mContentPane()->m_agreement->setVisible(!pass->url.empty());
}

void VipInfoView::OpenAgreement() {
    PATCHABLE(VipInfoView::OpenAgreement);
    const std::optional<VipPassData>& pass = ActivityProxy::inst().data.vipPassData;
    if (pass) UIHepler::OpenPage(pass->url);
}
