// Windows about one thing that is for sale.
#include "client/activities/activity_proxy.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "tools/windows/windows.h"

static void showCards(int hero, int count, int price) {
    ShopSys::inst().ShowShopInfoView(0, hero, E_ShopOrderType::CARD, count, price, E_CurrencyType::GOLD, 0);
}

static void showGold(int place) {
    const ShopCoinItem pack = ShopProxy::inst().shopDatas.goldShopData.value().coinList.at(static_cast<size_t>(place));
    ShopSys::inst().ShowShopInfoView(pack.shopId, pack.itemId, E_ShopOrderType::GOLD, pack.count, pack.currencyValue,
                                     pack.currencyType, 0);
}

static void ask(int item, int count, int currency, int price) {
    ShopSys::inst().ShowSureBuyItemView(
        item, count, currency, price, [] {}, true);
}

static const Windows purchases({"coin 500"},
                               {
                                   {"buy-cards", [](Practice&) { showCards(pip, 10, 300); }},
                                   {"buy-cards-legend", [](Practice&) { showCards(20024, 1, 60000); }},
                                   {"buy-gold", [](Practice&) { showGold(0); }},
                                   {"buy-gold-short", [](Practice&) { showGold(2); }},
                                   {"buy-avatar",
                                    [](Practice&) {
                                        ShopSys::inst().ShowShopAvatarInfoView({50012, E_HeadUnlockType::GEMS, 40, 1});
                                    }},
                                   {"buy-frame",
                                    [](Practice&) {
                                        ShopSys::inst().ShowShopAvatarInfoView({50103, E_HeadUnlockType::GOLD, 800, 2});
                                    }},
                                   {"buy-sure", [](Practice&) { ask(14, 3, 3, 30); }},
                                   {"buy-sure-chest", [](Practice&) { ask(10107, 1, 18, 12000); }},
                                   {"buy-gems", [](Practice&) { ShopSys::inst().ShowFastPaymentView(); }},
                                   {"buy-gems-bonus",
                                    [](Practice&) {
                                        ActivityProxy::inst().data.extraGemPackageData = {true, 999};
                                        ShopSys::inst().ShowFastPaymentView();
                                    }},
                               });
