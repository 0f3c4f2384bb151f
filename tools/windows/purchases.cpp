// Windows that sell a single item.
#include "client/activities/activity_proxy.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "tools/windows/windows.h"

// Passes 0 as the shop id and a fixed currency, so unlike showGoldOffer it needs nothing from the
// shop data.
static void showCardOffer(int hero, int count, int price) {
    ShopSys::inst().ShowShopInfoView(0, hero, E_ShopOrderType::CARD, count, price, E_CurrencyType::GOLD, 0);
}

static void showGoldOffer(int index) {
    // The shop data must have arrived before this runs: value() throws if there is no gold shop,
    // and at() throws if the index is past the end of coinList.
    const ShopCoinItem pack = ShopProxy::inst().shopDatas.goldShopData.value().coinList.at(static_cast<size_t>(index));
    ShopSys::inst().ShowShopInfoView(pack.shopId, pack.itemId, E_ShopOrderType::GOLD, pack.count, pack.currencyValue,
                                     pack.currencyType, 0);
}

static void confirmPurchase(int item, int count, int currency, int price) {
    // The callback is empty, so nothing in this code acts on the answer.
    ShopSys::inst().ShowSureBuyItemView(
        item, count, currency, price, [] {}, true);
}

// The two card offers cost 300 and 60000, one below and one above the 500 of the coin command.
static const FeatureWindows purchases(
    {"coin 500"}, {
                      {"buy-cards", [](TestGame&) { showCardOffer(pip, 10, 300); }},
                      {"buy-cards-legend", [](TestGame&) { showCardOffer(20024, 1, 60000); }},
                      {"buy-gold", [](TestGame&) { showGoldOffer(0); }},
                      {"buy-gold-short", [](TestGame&) { showGoldOffer(2); }},
                      {"buy-avatar",
                       [](TestGame&) {
                           ShopSys::inst().ShowShopAvatarInfoView({50012, E_HeadUnlockType::GEMS, 40, 1});
                       }},
                      {"buy-frame",
                       [](TestGame&) {
                           ShopSys::inst().ShowShopAvatarInfoView({50103, E_HeadUnlockType::GOLD, 800, 2});
                       }},
                      {"buy-sure", [](TestGame&) { confirmPurchase(14, 3, 3, 30); }},
                      {"buy-sure-chest", [](TestGame&) { confirmPurchase(10107, 1, 18, 12000); }},
                      {"buy-gems", [](TestGame&) { ShopSys::inst().ShowFastPaymentView(); }},
                      {"buy-gems-bonus",
                       [](TestGame&) {
                           // Set before the window opens, so that it can find the bonus. The value
                           // stays in the proxy afterwards, and "buy-gems" opens the same window
                           // without resetting it.
                           ActivityProxy::inst().data.extraGemPackageData = {true, 999};
                           ShopSys::inst().ShowFastPaymentView();
                       }},
                  });
