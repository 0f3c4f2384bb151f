/*
 * Asks the player to confirm a purchase, and runs the caller's callback once the payment goes
 * through. SetData() must come before a tap on the buy button, because it stores the payment item,
 * the price and the callback that OnItemClick() uses. ShowPrice() runs again whenever the player's
 * data changes, so the price keeps showing whether the player can afford it.
 */
#include "client/shop/buy_item_sure_view.h"

#include "client/config/item_config.h"
#include "client/payment/paying.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_proxy.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"

REGISTER_WINDOW(BuyItemSureView, Layer::Level);

void BuyItemSureView::OnInit() {
    CloseBy({mContentPane()->m_CloseBtn, mContentPane()->m_cover});
    mContentPane()->m_BuyBtn->onClick.set({this, &BuyItemSureView::OnItemClick});
}

void BuyItemSureView::AddListeners() {
    m_listening.to(gameDataPorx::inst().changed, this, &BuyItemSureView::ShowPrice);
}

void BuyItemSureView::SetData(int itemid, int count, int currencyType, int currencyValue,
                              const std::function<void()>& callback, bool isSpecial) {
    PATCHABLE(BuyItemSureView::SetData, itemid, count, currencyType, currencyValue, callback, isSpecial);
    ShopUI::UI_BuyItemSureUI& view = *mContentPane();
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(itemid);
    const bool isSmall = row && (row->type == E_ItemType::CHEST || row->type == E_ItemType::HEAD_PORTRAIT);
    view.m_itemNameTxt->setText(row ? UIHepler::GetString(row->name) : "");
    view.m_decTxt->setText(row ? UIHepler::GetString(row->dec) : "");
    view.m_icon->setUrl(isSmall ? UIHepler::GetItemSmallIcon(itemid) : UIHepler::GetItemBigIcon(itemid));
    view.m_itemCountTxt->setText(count < 2 ? "" : std::to_string(count));
    // A special purchase passes the id of the paying item itself. Otherwise the number is an
    // E_CurrencyType, which is translated to its item, so that m_payment is an item id in both
    // cases.
    m_payment = isSpecial ? currencyType : ShopProxy::ItemOf(static_cast<E_CurrencyType>(currencyType));
    m_price = currencyValue;
    m_buy = callback;
    view.m_currencyIcon->setUrl(UIHepler::GetItemSmallIcon(m_payment));
    view.m_priceTxt->setText(engine::format("{0:N0}", currencyValue));
    // Centre the icon and the price together.
    constexpr float gap = 10;
    const float middle = view.m_goldtitleText->x() + view.m_goldtitleText->width() / 2;
    // The width of the number depends on its text, so the price must be set before this.
    const float icon = view.m_currencyIcon->width() + gap, number = view.m_priceTxt->textWidth();
    // For a middle of 300, an icon of 40 and a number of 70, the icon starts at 240 and the price
    // at 290. Together they end at 360.
    view.m_currencyIcon->setX(middle - (icon + number) / 2);
    view.m_priceTxt->setX(view.m_currencyIcon->x() + icon);
    ShowPrice();
}

void BuyItemSureView::ShowPrice() {
    PATCHABLE(BuyItemSureView::ShowPrice);
    // The comparison gives page 1 if the player has enough, and page 0 if not.
    mContentPane()->m_enoughCon->setSelectedIndex(gameDataPorx::inst().GetItemCount(m_payment) >= m_price);
}

void BuyItemSureView::OnItemClick() {
    PATCHABLE(BuyItemSureView::OnItemClick);
    // The callback is copied, so a later SetData() can't change what this payment buys. The window
    // is held by a reference that is checked, as it may be gone by the time the payment ends.
    const auto buy = [window = engine::Ref<BuyItemSureView>(this), buy = m_buy] {
        if (buy) buy();
        if (window) window->Hide();  // otherwise the next tap would buy again
    };
    PayWithItem(m_payment, m_price, buy);
}
