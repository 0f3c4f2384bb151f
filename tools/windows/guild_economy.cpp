#include "client/guild/guild_proxy.h"
#include "client/guild/guild_shop_view.h"
#include "client/guild/guild_sys.h"
#include "client/ui/ui_window_manager.h"
#include "tools/windows/windows.h"

static void joinHouse(Practice& game) {
    if (!GuildProxy::inst().mData.guildId.empty()) return;
    game.debug({"guild 3"});
    game.run(1);
}

static void shareCards(Practice& game) {
    joinHouse(game);
    GuildProxy::inst().DonateListRqst();
    game.run(1.5);
}

static std::function<void(Practice&)> cards(std::vector<std::string> gifts, std::vector<const char*> places) {
    return [=](Practice& game) {
        for (const std::string& gift : gifts) game.debug({gift});
        shareCards(game);
        for (const char* place : places) {
            game.tap(place);
            game.run(1);
        }
    };
}

static std::function<void(Practice&)> longCards(bool isEmpty) {
    return [=](Practice& game) {
        shareCards(game);
        std::vector<GuildDonateData>& wishes = GuildProxy::inst().DonateList.donateList;
        for (GuildDonateData& one : wishes) one.requesterNickName = std::string(12, 'W'), one.requestTime = 28'000;
        if (isEmpty) wishes.clear();
        GuildSys::inst().RefreshDonateList();
    };
}

static std::function<void(Practice&)> guildShop(E_GuildShopType type) {
    return [=](Practice& game) {
        joinHouse(game);
        GuildSys::inst().ShowGuildShopView(type);
    };
}

static std::function<void(Practice&)> mine(const char* level) {
    return [=](Practice& game) {
        joinHouse(game);
        game.debug({level});
        show("GuildGoldView")(game);
    };
}

static const Windows guildEconomy(
    {"guild 3", "coin 123456", "gem 5000", "runes 60", "purse 240", "hero 20003", "wish 20002", "wish 20003",
     "wish 20004", "score 25"},
    {
        {"guild-cards", cards({}, {})},
        {"guild-cards-ask", cards({}, {"GuildDonationView/createBtn", "GuildDonateRqstView/up_List/1"})},
        {"guild-cards-asked",
         cards({}, {"GuildDonationView/createBtn", "GuildDonateRqstView/up_List/1", "GuildDonateRqstView/searchBtn"})},
        {"guild-cards-rules", cards({}, {"GuildDonationView/tipBtn"})},
        {"guild-cards-gift", cards({"score 25"}, {"GuildDonationView/reward3"})},
        {"guild-cards-long", longCards(false)},
        {"guild-cards-empty", longCards(true)},
        {"guild-stall", guildShop(E_GuildShopType::Mystery)},
        {"guild-stall-poor",
         [](Practice& game) {
             guildShop(E_GuildShopType::Mystery)(game);
             game.run(1);
             for (GuildShopItem& item : GuildProxy::inst().mysteryShopList) item.currencyValue *= 60;
             uiWindowManager::inst().Showing<GuildShopView>()->SetType(E_GuildShopType::Mystery);
         }},
        {"guild-shop", guildShop(E_GuildShopType::Guild)},
        {"guild-mine", mine("mine 9")},
        {"guild-mine-top", mine("mine 20")},
        {"guild-mine-level",
         [](Practice& game) {
             mine("mine 9")(game);
             game.run(1);
             game.tap("GuildGoldView/goldlevel_btn");
         }},
    });
