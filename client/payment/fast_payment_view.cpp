/*
 * Looks up one fixed pack in the shop's gem data and offers it with its price and gem count.
 * ShowOffer() runs when the window is shown and again after each refresh of the shop data.
 * ShowBonus() also runs every second, so the window follows the start and end of the bonus period
 * while it is open.
 */
#include "client/payment/fast_payment_view.h"

#include <algorithm>

#include "client/activities/activity_proxy.h"
#include "client/config/text_id.h"
#include "client/core/game_event_type.h"
#include "client/payment/paying.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_vfx_datas.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

REGISTER_WINDOW(FastPaymentView, Layer::Box);

static constexpr int packId = 20003;

void FastPaymentView::OnInit() {
    CloseBy({mContentPane()->m_closetipbg, mContentPane()->m_closeBtn});
}

void FastPaymentView::AddListeners() {
    m_listening.to(GameEventType::EVENT_SHOPDATA_REFRESH, this, &FastPaymentView::ShowOffer);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &FastPaymentView::ShowBonus);
}

void FastPaymentView::OnShown() {
    UIVfxDatas::PlaceOnce(mContentPane()->m_startVfx, "ui_pig_star");
    UIVfxDatas::PlaceOnce(mContentPane()->m_vfx, "ui_flash_gold", 1.7f);
    ShowOffer();
    ShowBonus();
}

void FastPaymentView::ShowOffer() {
    PATCHABLE(FastPaymentView::ShowOffer);
    static const TextId notForSale = 10013;
    ShopUI::UI_FastPaymentUI& view = *mContentPane();
    // While there is no gem shop data, the list is empty and the pack counts as not for sale.
    const std::vector<ShopStoneItem> packs =
        ShopProxy::inst().shopDatas.gemsShopData.value_or(GemsShopData()).stoneList;
    const auto pack = std::ranges::find(packs, packId, &ShopStoneItem::shopId);
    const bool isOffered = pack != packs.end();
    // PayButton() also receives the price label, so the notice for a missing pack is written after
    // this call and replaces what it shows.
    PayButton(view.m_BuyBtn, view.m_price, packId, isOffered ? pack->currencyValue : 0, E_OrderFrom::Gems_FastPayment);
    if (isOffered)
        view.m_gemCount->setText(engine::format("{0:N0}", pack->count));
    else
        view.m_price->setText(notForSale);
}

void FastPaymentView::ShowBonus() {
    PATCHABLE(FastPaymentView::ShowBonus);
    // The bool serves as the page index: 0 without extra gems, 1 with them.
    mContentPane()->m_HasBuff->setSelectedIndex(ActivityProxy::inst().IsExtraGemBuff());
}
