/*
 * Shows two shops in one window and leads a purchase from the tap on an item to the request. The
 * state of m_checkedTypeCtrl is the window's only record of which shop is open: Type() reads it,
 * and the list, the countdown and the purchase go by it. GuildProxy holds the items and times,
 * gameDataPorx what the player owns. A tap passes the check of the limit, then PayWithItem(), then
 * a window to confirm, which is handed the function that sends the request.
 */
#include "client/guild/guild_shop_view.h"

#include "client/config/item_config.h"
#include "client/core/game_event_type.h"
#include "client/guild/guild_proxy.h"
#include "client/heroes/rune_bars.h"
#include "client/payment/paying.h"
#include "client/player/game_data_porx.h"
#include "client/shop/buy_item_sure_view.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "engine/base/format.h"
#include "ui_packages/Guild/UI_guildShopContent.h"

REGISTER_WINDOW(GuildShopView, Layer::Level);

// Returns a reference to the proxy's own list, so copy whatever must outlast the current call. Any
// type other than Mystery gives the guild's shop.
static const std::vector<GuildShopItem>& itemsOfShop(E_GuildShopType shop) {
    const GuildProxy& model = GuildProxy::inst();
    return shop == E_GuildShopType::Mystery ? model.mysteryShopList : model.guildShopList;
}

void GuildShopView::OnInit() {
    mContentPane()->m_closeBtn->onClick.set({this, &GuildShopView::OnCloseBtnClick});
    mContentPane()->m_checkedTypeCtrl->onChanged.set({this, &GuildShopView::OnShopTypeChange});
}

void GuildShopView::AddListeners() {
    CloseOnEscape();
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &GuildShopView::UpdateRemainTime);
    // What the player owns decides both the balances and which prices look affordable, so a change
    // redraws the items as well.
    m_listening.to(gameDataPorx::inst().changed, this, &GuildShopView::RefreshView);
}

// Also closes the windows for an item that the player was about to buy.
void GuildShopView::OnHide() {
    uiWindowManager::inst().HideWindow<BuyItemSureView>();
    ShopSys::inst().HideBoxInfoView(false);
}

void GuildShopView::SetType(E_GuildShopType type) {
    PATCHABLE(GuildShopView::SetType, type);
    // Any other value leaves the tab as it is, and the call only refreshes the window.
    if (type == E_GuildShopType::Mystery || type == E_GuildShopType::Guild)
        mContentPane()->m_checkedTypeCtrl.show(type == E_GuildShopType::Guild);
    RefreshView();
}

E_GuildShopType GuildShopView::Type() const {
    PATCHABLE(GuildShopView::Type);
    return mContentPane()->m_checkedTypeCtrl.isOn() ? E_GuildShopType::Guild : E_GuildShopType::Mystery;
}

void GuildShopView::RefreshView() {
    PATCHABLE(GuildShopView::RefreshView);
    SetUserInfo();
    SetShopInfo();
    UpdateRemainTime();
}

void GuildShopView::SetUserInfo() {
    PATCHABLE(GuildShopView::SetUserInfo);
    const gameData& player = gameDataPorx::inst()._data;
    mContentPane()->m_goldnum->setText(engine::format("{0:N0}", player.coin));
    mContentPane()->m_diamondnum->setText(engine::format("{0:N0}", player.gems));
    mContentPane()->m_guildCoinNum->setText(engine::format("{0:N0}", player.guildCoin));
    // This token is counted as an item, while the three currencies above are fields of the
    // player's data.
    constexpr int fairToken = 62;
    mContentPane()->m_tokenNum->setText(engine::format("{0:N0}", gameDataPorx::inst().GetItemCount(fairToken)));
    SetRuneData();
}

void GuildShopView::SetRuneData() {
    PATCHABLE(GuildShopView::SetRuneData);
    Guild::UI_GuildShopView& view = *mContentPane();
    ShowRuneBars(*view.m_greenRuneData, *view.m_redRuneData, *view.m_blueRuneData, *view.m_yellowRuneData);
}

void GuildShopView::SetShopInfo() {
    PATCHABLE(GuildShopView::SetShopInfo);
    mContentPane()->m_shopItemContent->m_list->show(itemsOfShop(Type()).size(), this, &GuildShopView::ShopItemRenderer,
                                                    [this](int index) { OnItemClick(index); });
    // The height follows from the number of rows, so fit it only after the list has been filled.
    UpdateBgHight();
}

void GuildShopView::UpdateBgHight() {
    PATCHABLE(GuildShopView::UpdateBgHight);
    mContentPane()->m_shopItemContent->m_list->resizeToFit();
}

void GuildShopView::UpdateRemainTime() {
    PATCHABLE(GuildShopView::UpdateRemainTime);
    const GuildProxy& model = GuildProxy::inst();
    const int left = Type() == E_GuildShopType::Mystery ? model.mysteryShopRefreshTime : model.guildShopRefreshTime;
    constexpr int units = 2;
    mContentPane()->m_remainTimeTxt->setVar("time", UIHepler::GetTimeStr(left, units))->applyVars();
    // At 0 or below the countdown is hidden instead of showing a time that has run out.
    mContentPane()->m_remainTimeTxt->setVisible(left > 0);
}

// A buyType of 0 means no limit, so the counts are ignored. Otherwise, with a limit of 3, a
// buyCount of 2 allows one more purchase and 3 allows none. The row and OnItemClick() share this
// test, so the look of an item and the effect of a tap agree.
static bool canStillBuy(const GuildShopItem& item) {
    return item.buyType == 0 || item.buyCount < item.buyCountLimit;
}

void GuildShopView::ShopItemRenderer(int index, Guild::UI_guildShopItem& row) {
    PATCHABLE(GuildShopView::ShopItemRenderer, index, row);
    const GuildShopItem& item = itemsOfShop(Type()).at(static_cast<size_t>(index));
    row.m_bgColorCtrl->setSelectedIndex(item.frame);
    row.m_stateCtrl.show(canStillBuy(item));
    row.m_purchaseLimitaCtrl->setSelectedIndex(item.buyType);
    // Owning exactly the price is enough. This only changes how the row looks: a tap still goes on
    // to PayWithItem() when the player owns too little.
    row.m_currencyCountCtrl.show(gameDataPorx::inst().GetItemCount(item.currencyType) >= item.currencyValue);
    row.m_shopIcon->setUrl(UIHepler::GetItemBigIcon(item.itemId));
    // A single item is shown without a number.
    row.m_itemCountTxt->setText(item.count == 1 ? "" : engine::format("{0:N0}", item.count));
    row.m_currencyIcon->setUrl(UIHepler::GetItemSmallIcon(item.currencyType));
    row.m_priceTxt->setText(engine::format("{0:N0}", item.currencyValue));
    // With a limit of 5 and 2 already bought, this text receives 3, the purchases left.
    row.m_dailyLimitTxt->setVar("time", std::to_string(item.buyCountLimit - item.buyCount))->applyVars();
    row.m_monthlyLimitTxt->setVar("time", std::to_string(item.buyCountLimit))->applyVars();
}

void GuildShopView::OnItemClick(int index) {
    PATCHABLE(GuildShopView::OnItemClick, index);
    const GuildShopItem item = itemsOfShop(Type()).at(static_cast<size_t>(index));
    if (!canStillBuy(item)) return;
    // The shop and the id are copied at the tap. If the tab or the list changes while the window
    // to confirm is open, the request still names the item that was tapped.
    const auto buy = [type = Type(), id = item.id] { GuildProxy::inst().GuildShopBuyRqst(type, id); };
    PayWithItem(item.currencyType, item.currencyValue, [=] {
        const Itemconfig* row = ItemconfigManager::Instance().GetConfig(item.itemId);
        // An item that has no row in the table is confirmed in the ordinary window, like
        // everything that isn't a chest.
        if (!row || row->type != E_ItemType::CHEST)
            return ShopSys::inst().ShowSureBuyItemView(item.itemId, item.count, item.currencyType, item.currencyValue,
                                                       buy, true);
        const chestConfig* chest = ChestconfigManager::Instance().GetConfig(item.itemId);
        // A chest without a row in its own table opens no window, so nothing can be bought.
        if (!chest) return;
        ShopSys::inst().ShowBoxInfoView(chest->ID, true, ShopProxy::CurrencyOf(item.currencyType), item.currencyValue,
                                        [buy] {
                                            // The window closes right after the request is sent,
                                            // without waiting for the reply.
                                            buy();
                                            ShopSys::inst().HideBoxInfoView(false);
                                        });
    });
}

void GuildShopView::OnCloseBtnClick() {
    PATCHABLE(GuildShopView::OnCloseBtnClick);
    Hide();
}

void GuildShopView::OnShopTypeChange() {
    PATCHABLE(GuildShopView::OnShopTypeChange);
    RefreshView();
}
