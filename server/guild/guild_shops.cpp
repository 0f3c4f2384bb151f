// The guild shop, and the mystery shop, which sells other items every day.
#include <algorithm>
#include <chrono>

#include "server/guild/guild.h"
#include "server/handlers/items.h"
#include "server/handlers/rewards.h"

namespace server {

namespace {
// How often a player has bought one row of the table during the period of the list that holds this
// entry.
struct GuildPurchase {
    int row = 0, count = 0;
    FIELDS(GuildPurchase, row, count)
};
// One book per player. `day` and `month` tell which period the lists belong to, and
// updateGuildShopBook() clears lists that are out of date.
struct GuildShopBook {
    // `month` counts months as year * 12 + month, so that one number differs between the same
    // months of two years.
    int day = 0, month = 0;
    std::vector<int> stall;  // rows of guild_shop.csv that the mystery shop sells today
    std::vector<GuildPurchase> today, thisMonth;
    FIELDS(GuildShopBook, day, month, stall, today, thisMonth)
};
}  // namespace

static constexpr const char* guildShopTable = "guild_shop";
constexpr int monthlyPeriod = 2;  // a value of the column "period": the limit is for a month; 1: for a day, 0: no limit

static int guildShopNumber(Context& context, int row, const char* column) {
    return context.tables.number(guildShopTable, row, column);
}

// Returns whether the player would get exactly this item. Cards that the player can't use are replaced by others, which
// have another price.
static bool canReceiveExactItem(Context& context, int row) {
    const int item = guildShopNumber(context, row, "item");
    return withUsefulItems(context, *context.player, {item, guildShopNumber(context, row, "item_sum")}).itemId == item;
}

static std::vector<int> availableShopRows(Context& context, E_GuildShopType shop) {
    std::vector<int> rows;
    // The check depends on the requesting player, so two players can see different rows.
    for (const auto& [id, cells] : context.tables.rows(guildShopTable))
        if (guildShopNumber(context, id, "shop") == static_cast<int>(shop) && canReceiveExactItem(context, id))
            rows.push_back(id);
    return rows;
}

static std::vector<int> chooseMysteryShopRows(Context& context) {
    // Draws up to six different rows, with chances in proportion to their share. Fewer rows result
    // if the table offers fewer.
    constexpr size_t rowCount = 6;
    std::vector<int> left = availableShopRows(context, E_GuildShopType::Mystery), drawn;
    while (drawn.size() < rowCount && !left.empty()) {
        int totalWeight = 0;
        // A share below 1 counts as 1, so every row can be drawn. The search below must use the
        // same rule, or the ticket could pass the end of the list.
        for (const int row : left) totalWeight += std::max(guildShopNumber(context, row, "share"), 1);
        int ticket = static_cast<int>(context.serverState.random() % static_cast<unsigned>(totalWeight));
        // Takes the shares off the ticket until it falls below zero. With shares of 5, 1 and 4,
        // tickets 0 to 4 hit the first row, 5 the second and 6 to 9 the third.
        const auto hit = std::ranges::find_if(
            left, [&](int row) { return (ticket -= std::max(guildShopNumber(context, row, "share"), 1)) < 0; });
        drawn.push_back(*hit);
        // Removing the row keeps it from being drawn twice, and the next round adds up the weights
        // without it.
        left.erase(hit);
    }
    return drawn;
}

static std::chrono::year_month monthAt(int seconds) {
    using namespace std::chrono;
    // Calendar months are in UTC, whatever the player's time zone.
    const year_month_day date{floor<days>(sys_seconds{std::chrono::seconds{seconds}})};
    return date.year() / date.month();
}
static int secondsToNextMonth(int now) {
    using namespace std::chrono;
    // Adding a month to December leads to January of the next year. On the last day of a month at
    // 23:59:00 the result is 60 seconds.
    const sys_days next{(monthAt(now) + months{1}) / 1};
    return static_cast<int>(sys_seconds{next}.time_since_epoch().count() - now);
}

// Returns the player's purchases and today's items of the mystery shop. Resets them at the beginning of a day or month.
static GuildShopBook& updateGuildShopBook(Context& context) {
    // Both handlers call this before they read or change counts, so purchases from an earlier
    // period don't use up today's limits.
    GuildShopBook& book = context.editBook<GuildShopBook>();
    if (context.advanceToToday(book.day)) {
        book.today.clear();
        // The choice is random, so it is stored for the day. Otherwise a player could be refused
        // an item that they have just seen.
        book.stall = chooseMysteryShopRows(context);
    }
    const std::chrono::year_month month = monthAt(context.seconds());
    // December 2024 gives 24300 and January 2025 gives 24301.
    const int thisMonth = static_cast<int>(month.year()) * 12 + static_cast<int>(static_cast<unsigned>(month.month()));
    // Stores the new month and compares the old one in a single step.
    if (std::exchange(book.month, thisMonth) != thisMonth) book.thisMonth.clear();
    return book;
}

static std::vector<int> shopRowsOnSale(Context& context, const GuildShopBook& book, E_GuildShopType shop) {
    // The stall comes from the book, while the ordinary shop is worked out anew for each request.
    std::vector<int> rows = shop == E_GuildShopType::Mystery ? book.stall : availableShopRows(context, shop);
    std::erase_if(rows,
                  [&](int row) { return !context.tables.hasRow(guildShopTable, row); });  // the table was changed today
    return rows;
}

// Returns how often the player has bought this item in the current day or month. The caller can change the number.
static int& purchaseCount(Context& context, GuildShopBook& book, int row) {
    // Rows without a limit are counted among today's purchases too, but buyGuildShopItem() ignores
    // their count.
    std::vector<GuildPurchase>& sales =
        guildShopNumber(context, row, "period") == monthlyPeriod ? book.thisMonth : book.today;
    const auto sale = std::ranges::find(sales, row, &GuildPurchase::row);
    // Adds an entry with count 0 if there is none. The reference is valid only until the next
    // call, which may make the list grow and move its entries.
    return sale != sales.end() ? sale->count : sales.emplace_back(GuildPurchase{row}).count;
}

static std::vector<GuildShopItem> guildShopItems(Context& context, GuildShopBook& book, E_GuildShopType shop) {
    std::vector<GuildShopItem> items;
    for (const int row : shopRowsOnSale(context, book, shop)) {
        // Asks again what the player would get, because rows of the stall were checked only when
        // they were drawn.
        const OneItem good =
            withUsefulItems(context, *context.player,
                            {guildShopNumber(context, row, "item"), guildShopNumber(context, row, "item_sum")});
        items.push_back({row, good.itemId, good.count, guildShopNumber(context, row, "currency"),
                         guildShopNumber(context, row, "cost"), purchaseCount(context, book, row),
                         guildShopNumber(context, row, "limit"), guildShopNumber(context, row, "period"),
                         guildShopNumber(context, row, "frame")});
    }
    return items;
}

static void sendGuildShops(Context& context, const CG_Guild_ShopList_Rqst& request) {
    if (guildIdOf(context, context.player->id).empty())
        return context.refuse<GC_Guild_ShopList_Rspd>(EServerError::Refused, "You aren't in a guild");
    GuildShopBook& book = updateGuildShopBook(context);
    GC_Guild_ShopList_Rspd& reply = context.reply<GC_Guild_ShopList_Rspd>();
    reply.mysteryShopRefreshTime = context.secondsToNextDay();
    reply.guildShopRefreshTime = secondsToNextMonth(context.seconds());
    reply.mysteryShopList = guildShopItems(context, book, E_GuildShopType::Mystery);
    reply.guildShopList = guildShopItems(context, book, E_GuildShopType::Guild);
}
static const RegisterHandler<&sendGuildShops> sendGuildShopsHandler;

static void buyGuildShopItem(Context& context, const CG_Guild_ShopBuy_Rqst& request) {
    const auto refuse = [&](EServerError code, const char* why) { context.refuse<GC_Guild_ShopBuy_Rspd>(code, why); };
    if (guildIdOf(context, context.player->id).empty()) return refuse(EServerError::Refused, "You aren't in a guild");
    GuildShopBook& book = updateGuildShopBook(context);
    const int price = guildShopNumber(context, request.id, "cost");
    // The row must be on sale in the shop that the request names, so an item of the mystery shop
    // can be bought only while it is in today's stall. A row without a positive price can't be
    // bought at all.
    if (!std::ranges::count(shopRowsOnSale(context, book, request.shopType), request.id) || price <= 0)
        return refuse(EServerError::Refused, "This one isn't for sale");
    int& count = purchaseCount(context, book, request.id);
    if (guildShopNumber(context, request.id, "period") != 0 && count >= guildShopNumber(context, request.id, "limit"))
        return refuse(EServerError::Refused, "This is sold out");
    // Payment is the last check, so a refused request costs nothing.
    if (!takeItem(context, *context.player, guildShopNumber(context, request.id, "currency"), price))
        return refuse(EServerError::TooPoor, "You can't afford this yet");
    // Counts the purchase only after payment. `count` still points into the book, as
    // purchaseCount() hasn't been called again since.
    ++count;
    // Reply before giving the items: the client must open a chest before it shows the new amounts.
    GC_Guild_ShopBuy_Rspd& reply = context.reply<GC_Guild_ShopBuy_Rspd>();
    reply.shopType = request.shopType;
    reply.id = request.id;
    Reward goods = giveReward(context, *context.player, guildShopNumber(context, request.id, "item"),
                              guildShopNumber(context, request.id, "item_sum"));
    reply.chestId = goods.chestId;
    reply.itemList = std::move(goods.items);
}
static const RegisterHandler<&buyGuildShopItem> buyGuildShopItemHandler;

static void runPurseDebugCommand(Context& context, const std::string& name, int count, bool& isHandled) {
    // Amounts of zero or less leave the command unhandled.
    if (name != "purse" || count <= 0) return;
    constexpr int fairToken = 62;
    giveItem(context, *context.player, static_cast<int>(EItemId::GuildCoin), count);
    giveItem(context, *context.player, fairToken, count);
    isHandled = true;
}
static const DebugCommand runPurseDebugCommandHook{&runPurseDebugCommand};

}  // namespace server
