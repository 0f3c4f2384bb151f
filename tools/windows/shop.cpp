// The shop page with its stalls, and what opens from it.
#include "client/activities/activity_proxy.h"
#include "client/core/time_utils.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/shop/shop_view.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/payment.h"
#include "engine/toolkit/root.h"
#include "tools/windows/windows.h"

// What the new ranks have brought comes first.
static void closeNews(Practice& game) {
    for (int news = 0; news < 8 && !uiWindowManager::inst().IsOnTop("MainView"); ++news) {
        if (ui::Window* window = ui::Root::inst().topWindow()) window->Hide();
        game.run(1);
    }
}

static void openShop(Practice& game) {
    closeNews(game);
    game.tap("MainView/botomlist/0");
    game.run(1);
}

static ShopView* shopPage() {
    return uiWindowManager::inst().Showing<ShopView>();
}

static void changeShop(const std::function<void(ShopModel&)>& change) {
    change(ShopProxy::inst().shopDatas);
    if (ShopView* page = shopPage()) page->RefreshItem();
}

// As far down as the stall of this tab.
static std::function<void(Practice&)> at(E_ShopOrderType tab, const std::function<void(ShopModel&)>& change = {}) {
    return [=](Practice& game) {
        openShop(game);
        if (change) changeShop(change);
        ShopSys::inst().ShopSkipToView(tab, E_ShopSkipFrom::NONE);
    };
}

static void takeEverything(ShopModel& shop) {
    if (shop.freeChestData) shop.freeChestData->chest1 = shop.freeChestData->chest2 = false;
    if (shop.cardShopData)
        for (ShopCardItem& card : shop.cardShopData->cardList) card.buyCount = card.buyCountLimit;
    if (shop.dailyFortuneData) shop.dailyFortuneData->buyCount = shop.dailyFortuneData->buyCountLimit;
    if (shop.supplyData)
        for (ShopSupplyGiftItem& gift : shop.supplyData->items) gift.buyCount = gift.buyCountLimit;
    if (shop.levelPackageData) shop.levelPackageData->isBuy = 1;
}

static void fillBank(ShopModel& shop) {
    if (shop.piggyChestData) shop.piggyChestData->progress = shop.piggyChestData->progressMax;
}

static std::function<void(Practice&)> window(const std::function<void()>& open) {
    return [=](Practice& game) {
        closeNews(game);
        open();
    };
}

static const Windows shop(
    {"cup 900", "coin 123456", "gem 5000"},
    {
        {"shop", openShop},
        {"shop-promotion", at(E_ShopOrderType::MAZE_PASS)},
        {"shop-supplies", at(E_ShopOrderType::SUPPLY_GIHT)},
        {"shop-chests", at(E_ShopOrderType::BOX)},
        {"shop-wheels", at(E_ShopOrderType::LuckyXY)},
        {"shop-looks", at(E_ShopOrderType::AVATAR)},
        {"shop-gems", at(E_ShopOrderType::GEMS)},
        {"shop-end", at(E_ShopOrderType::Subscribe)},
        {"shop-all-bought", at(E_ShopOrderType::GRATIS_BOX, takeEverything)},
        {"shop-supplies-bought", at(E_ShopOrderType::SUPPLY_GIHT, takeEverything)},
        {"piggy-bank", window([] { ShopSys::inst().ShowPiggyInfoView(); })},
        {"piggy-bank-full", window([] {
             changeShop(fillBank);
             ShopSys::inst().ShowPiggyInfoView();
         })},
        {"shop-piggy-bank", at(E_ShopOrderType::PIG_BOX, fillBank)},
        {"fortune", window([] { ShopSys::inst().ShowDailyFortuneInfoView(); })},
        {"subscription", window([] { ShopSys::inst().ShowVipInfoView(E_OrderFrom::Subscription_MainUI); })},
        {"month-card", window([] { ShopSys::inst().ShowMonthCardView(E_OrderFrom::Subscription_MainUI); })},
        {"month-card-runs",
         [](Practice& game) {
             closeNews(game);
             game.debug({"favours 30010"});
             game.run(1);
             ShopSys::inst().ShowMonthCardView(E_OrderFrom::Subscription_MainUI);
         }},
        {"subscription-follows",
         [](Practice& game) {
             closeNews(game);
             game.debug({"favours 30010"});
             game.run(1);
             ShopSys::inst().ShowVipInfoView(E_OrderFrom::Subscription_MainUI);
         }},
        {"shop-subscriber",
         [](Practice& game) {
             game.debug({"favours 30003"});
             at(E_ShopOrderType::VIP_PASS)(game);
         }},
        {"shop-empty",
         [](Practice& game) {
             openShop(game);
             changeShop([](ShopModel& shop) { shop = {}; });
         }},
    });
