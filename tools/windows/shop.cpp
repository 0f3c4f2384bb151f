// The shop page, and the windows that it opens.
#include "client/activities/activity_proxy.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/shop/shop_view.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/payment.h"
#include "engine/toolkit/root.h"
#include "tools/windows/windows.h"

// Closes the windows that new ranks have opened.
static void closePopups(TestGame& game) {
    // Gives up after eight rounds, so a window that stays open or keeps coming back cannot hold
    // the loop forever. A round without a top window just lets the game run on.
    for (int news = 0; news < 8 && !uiWindowManager::inst().IsOnTop("MainView"); ++news) {
        if (ui::Window* window = ui::Root::inst().topWindow()) window->Hide();
        game.run(1);
    }
}

// The popups go first because they could cover the button in the main view. The wait after the tap
// gives the page time to appear before callers look for it with shopPage.
static void openShop(TestGame& game) {
    closePopups(game);
    game.tap("MainView/botomlist/0");
    game.run(1);
}

// Returns null while the shop page is not showing, so callers have to test the result.
static ShopView* shopPage() {
    return uiWindowManager::inst().Showing<ShopView>();
}

// Edits the data inside ShopProxy itself, so a change outlasts this window. The page is refreshed
// only if it is showing. Otherwise the new data is simply there for the next window that reads it.
static void changeShop(const std::function<void(ShopModel&)>& change) {
    change(ShopProxy::inst().shopDatas);
    if (ShopView* page = shopPage()) page->RefreshItem();
}

// Shows the shop page, scrolled to the row of this tab.
static std::function<void(TestGame&)> scrollToTab(E_ShopOrderType tab,
                                                  const std::function<void(ShopModel&)>& change = {}) {
    // Copies the tab and the change, because the returned function is kept in the table long after
    // the arguments are gone.
    return [=](TestGame& game) {
        openShop(game);
        // The default is an empty function, and calling that would throw. The change follows
        // openShop, so that there is a page to refresh, and precedes the skip, so that scrolling
        // acts on the refreshed rows.
        if (change) changeShop(change);
        ShopSys::inst().ShopSkipToView(tab, E_ShopSkipFrom::NONE);
    };
}

// Each section of the shop may be missing and is tested before use. Counts are raised to the limit
// that the section itself carries, so an item with a limit of 3 gets a count of 3 and no number
// has to be kept in step here.
static void markAllAsBought(ShopModel& shop) {
    if (shop.freeChestData) shop.freeChestData->chest1 = shop.freeChestData->chest2 = false;
    if (shop.cardShopData)
        for (ShopCardItem& card : shop.cardShopData->cardList) card.buyCount = card.buyCountLimit;
    if (shop.dailyFortuneData) shop.dailyFortuneData->buyCount = shop.dailyFortuneData->buyCountLimit;
    if (shop.supplyData)
        for (ShopSupplyGiftItem& gift : shop.supplyData->items) gift.buyCount = gift.buyCountLimit;
    if (shop.levelPackageData) shop.levelPackageData->isBuy = 1;
}

// Full means that the progress equals its own maximum. Without piggy bank data nothing changes.
static void fillPiggyBank(ShopModel& shop) {
    if (shop.piggyChestData) shop.piggyChestData->progress = shop.piggyChestData->progressMax;
}

// Does not go to the shop page, so the window opens over the main view. The function is copied for
// the same reason as in scrollToTab.
static std::function<void(TestGame&)> openInLobby(const std::function<void()>& open) {
    return [=](TestGame& game) {
        closePopups(game);
        open();
    };
}

static void showSubscription() {
    ShopSys::inst().ShowVipInfoView(E_OrderFrom::Subscription_MainUI);
}
static void showMonthCard() {
    ShopSys::inst().ShowMonthCardView(E_OrderFrom::Subscription_MainUI);
}

// Gives the player the subscription or the month card before the window opens.
static constexpr const char *subscription = "favours 30003", *monthCard = "favours 30010";
// Only the pointer to the command is kept, not its text, so pass must outlive the table, as the
// literals above do.
static std::function<void(TestGame&)> openWithPass(const char* pass, const std::function<void()>& open) {
    return [=](TestGame& game) {
        closePopups(game);
        game.runDebugCommands({pass});
        // Gives the command time to take effect before the window reads the player's data.
        game.run(1);
        open();
    };
}

// The passes and the windows can be mixed: "subscription-after-month-card" gives the month card
// but opens the subscription window.
static const FeatureWindows shop({"cup 900", "coin 123456", "gem 5000"},
                                 {
                                     {"shop", openShop},
                                     {"shop-promotion", scrollToTab(E_ShopOrderType::MAZE_PASS)},
                                     {"shop-supplies", scrollToTab(E_ShopOrderType::SUPPLY_GIHT)},
                                     {"shop-chests", scrollToTab(E_ShopOrderType::BOX)},
                                     {"shop-wheels", scrollToTab(E_ShopOrderType::LuckyXY)},
                                     {"shop-avatars", scrollToTab(E_ShopOrderType::AVATAR)},
                                     {"shop-gems", scrollToTab(E_ShopOrderType::GEMS)},
                                     {"shop-end", scrollToTab(E_ShopOrderType::Subscribe)},
                                     {"shop-all-bought", scrollToTab(E_ShopOrderType::GRATIS_BOX, markAllAsBought)},
                                     {"shop-supplies-bought",
                                      scrollToTab(E_ShopOrderType::SUPPLY_GIHT, markAllAsBought)},
                                     {"piggy-bank", openInLobby([] { ShopSys::inst().ShowPiggyInfoView(); })},
                                     {"piggy-bank-full", openInLobby([] {
                                          // Has to happen before the window opens, since
                                          // changeShop refreshes nothing but the shop page.
                                          changeShop(fillPiggyBank);
                                          ShopSys::inst().ShowPiggyInfoView();
                                      })},
                                     {"shop-piggy-bank", scrollToTab(E_ShopOrderType::PIG_BOX, fillPiggyBank)},
                                     {"fortune", openInLobby([] { ShopSys::inst().ShowDailyFortuneInfoView(); })},
                                     {"subscription", openInLobby(showSubscription)},
                                     {"month-card", openInLobby(showMonthCard)},
                                     {"month-card-active", openWithPass(monthCard, showMonthCard)},
                                     {"subscription-after-month-card", openWithPass(monthCard, showSubscription)},
                                     {"subscription-active", openWithPass(subscription, showSubscription)},
                                     {"shop-subscriber",
                                      [](TestGame& game) {
                                          game.runDebugCommands({subscription});
                                          // Builds the function and calls it at once. The waits
                                          // inside openShop leave time for the command above.
                                          scrollToTab(E_ShopOrderType::VIP_PASS)(game);
                                      }},
                                     {"shop-empty",
                                      [](TestGame& game) {
                                          openShop(game);
                                          // Replaces the whole model with a default one, so that
                                          // the page has to draw itself without any of its
                                          // sections. The parameter hides the table of the same
                                          // name.
                                          changeShop([](ShopModel& shop) { shop = {}; });
                                      }},
                                 });
