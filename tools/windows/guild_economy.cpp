#include "client/guild/guild_proxy.h"
#include "client/guild/guild_shop_view.h"
#include "client/guild/guild_sys.h"
#include "client/ui/ui_window_manager.h"
#include "tools/windows/windows.h"

static void joinSomeGuild(TestGame& game) {
    if (!GuildProxy::inst().mData.guildId.empty()) return;
    game.runDebugCommands({"guild 3"});
    game.run(1);
}

static void openCardRequests(TestGame& game) {
    joinSomeGuild(game);
    GuildProxy::inst().DonateListRqst();
    game.run(1.5);
}

static std::function<void(TestGame&)> afterCommands(std::vector<std::string> debugCommands,
                                                    std::vector<const char*> widgets) {
    return [=](TestGame& game) {
        for (const std::string& gift : debugCommands) game.runDebugCommands({gift});
        openCardRequests(game);
        for (const char* widget : widgets) {
            game.tap(widget);
            game.run(1);
        }
    };
}

static std::function<void(TestGame&)> showCardRequests(bool isEmpty) {
    return [=](TestGame& game) {
        openCardRequests(game);
        std::vector<GuildDonateData>& requests = GuildProxy::inst().DonateList.donateList;
        for (GuildDonateData& one : requests) one.requesterNickName = std::string(12, 'W'), one.requestTime = 28'000;
        if (isEmpty) requests.clear();
        GuildSys::inst().RefreshDonateList();
    };
}

static std::function<void(TestGame&)> openGuildShop(E_GuildShopType type) {
    return [=](TestGame& game) {
        joinSomeGuild(game);
        GuildSys::inst().ShowGuildShopView(type);
    };
}

static std::function<void(TestGame&)> openMine(const char* level) {
    return [=](TestGame& game) {
        joinSomeGuild(game);
        game.runDebugCommands({level});
        showWindow("GuildGoldView")(game);
    };
}

static const FeatureWindows guildEconomy(
    {"guild 3", "coin 123456", "gem 5000", "runes 60", "purse 240", "hero 20003", "wish 20002", "wish 20003",
     "wish 20004", "score 25"},
    {
        {"guild-cards", afterCommands({}, {})},
        {"guild-cards-ask", afterCommands({}, {"GuildDonationView/createBtn", "GuildDonateRqstView/up_List/1"})},
        {"guild-cards-asked", afterCommands({}, {"GuildDonationView/createBtn", "GuildDonateRqstView/up_List/1",
                                                 "GuildDonateRqstView/searchBtn"})},
        {"guild-cards-rules", afterCommands({}, {"GuildDonationView/tipBtn"})},
        {"guild-cards-gift", afterCommands({"score 25"}, {"GuildDonationView/reward3"})},
        {"guild-cards-long", showCardRequests(false)},
        {"guild-cards-empty", showCardRequests(true)},
        {"guild-mystery-shop", openGuildShop(E_GuildShopType::Mystery)},
        {"guild-mystery-shop-poor",
         [](TestGame& game) {
             openGuildShop(E_GuildShopType::Mystery)(game);
             game.run(1);
             for (GuildShopItem& item : GuildProxy::inst().mysteryShopList) item.currencyValue *= 60;
             uiWindowManager::inst().Showing<GuildShopView>()->SetType(E_GuildShopType::Mystery);
         }},
        {"guild-shop", openGuildShop(E_GuildShopType::Guild)},
        {"guild-mine", openMine("mine 9")},
        {"guild-mine-top", openMine("mine 20")},
        {"guild-mine-level",
         [](TestGame& game) {
             openMine("mine 9")(game);
             game.run(1);
             game.tap("GuildGoldView/goldlevel_btn");
         }},
    });
