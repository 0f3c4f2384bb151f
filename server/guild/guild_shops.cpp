// The guild's shop, and the mystery stall beside it with other goods every day.
#include <algorithm>
#include <chrono>

#include "server/guild/guild.h"
#include "server/handlers/items.h"
#include "server/handlers/rewards.h"

namespace server {

namespace {
struct GuildSale {
    int row = 0, count = 0;
    FIELDS(GuildSale, row, count)
};
struct GuildShopBook {
    int day = 0, month = 0;
    std::vector<int> stall;  // today's rows
    std::vector<GuildSale> today, thisMonth;
    FIELDS(GuildShopBook, day, month, stall, today, thisMonth)
};
}  // namespace

static constexpr const char* guildWares = "guild_shop";
constexpr int aMonth = 2;  // column "period"; 1 is a day, 0 for ever

static int saleNumber(Context& context, int row, const char* column) {
    return context.tables.number(guildWares, row, column);
}

// Cards that he can't have yet would come as others, which have a price of their own.
static bool isForHim(Context& context, int row) {
    const int item = saleNumber(context, row, "item");
    return asGiven(context, *context.player, {item, saleNumber(context, row, "item_sum")}).itemId == item;
}

static std::vector<int> rowsOf(Context& context, E_GuildShopType shop) {
    std::vector<int> rows;
    if (const Tables::Table* table = context.tables.find(guildWares))
        for (const auto& [id, cells] : table->rows)
            if (saleNumber(context, id, "shop") == static_cast<int>(shop) && isForHim(context, id)) rows.push_back(id);
    return rows;
}

static std::vector<int> drawStall(Context& context) {
    constexpr size_t places = 6;
    std::vector<int> left = rowsOf(context, E_GuildShopType::Mystery), drawn;
    while (drawn.size() < places && !left.empty()) {
        int sum = 0;
        for (const int row : left) sum += std::max(saleNumber(context, row, "share"), 1);
        int ticket = static_cast<int>(context.world.chance() % static_cast<unsigned>(sum));
        const auto hit = std::ranges::find_if(
            left, [&](int row) { return (ticket -= std::max(saleNumber(context, row, "share"), 1)) < 0; });
        drawn.push_back(*hit);
        left.erase(hit);
    }
    return drawn;
}

static std::chrono::year_month monthAt(int seconds) {
    using namespace std::chrono;
    const year_month_day date{floor<days>(sys_seconds{std::chrono::seconds{seconds}})};
    return date.year() / date.month();
}
static int secondsToNextMonth(int now) {
    using namespace std::chrono;
    const sys_days next{(monthAt(now) + months{1}) / 1};
    return static_cast<int>(sys_seconds{next}.time_since_epoch().count() - now);
}

static GuildShopBook& salesOf(Context& context) {
    GuildShopBook& book = context.book<GuildShopBook>();
    if (context.isNewDay(book.day)) {
        book.today.clear();
        book.stall = drawStall(context);
    }
    const std::chrono::year_month month = monthAt(context.seconds());
    const int thisMonth = static_cast<int>(month.year()) * 12 + static_cast<int>(static_cast<unsigned>(month.month()));
    if (std::exchange(book.month, thisMonth) != thisMonth) book.thisMonth.clear();
    return book;
}

static std::vector<int> onSale(Context& context, const GuildShopBook& book, E_GuildShopType shop) {
    std::vector<int> rows = shop == E_GuildShopType::Mystery ? book.stall : rowsOf(context, shop);
    std::erase_if(rows,
                  [&](int row) { return !context.tables.hasRow(guildWares, row); });  // the list has changed today
    return rows;
}

// How often the player has bought it in its period.
static int& bought(Context& context, GuildShopBook& book, int row) {
    std::vector<GuildSale>& sales = saleNumber(context, row, "period") == aMonth ? book.thisMonth : book.today;
    const auto sale = std::ranges::find(sales, row, &GuildSale::row);
    return sale != sales.end() ? sale->count : sales.emplace_back(GuildSale{row}).count;
}

static std::vector<GuildShopItem> salesShown(Context& context, GuildShopBook& book, E_GuildShopType shop) {
    std::vector<GuildShopItem> items;
    for (const int row : onSale(context, book, shop)) {
        const OneItem good =
            asGiven(context, *context.player, {saleNumber(context, row, "item"), saleNumber(context, row, "item_sum")});
        items.push_back({row, good.itemId, good.count, saleNumber(context, row, "currency"),
                         saleNumber(context, row, "cost"), bought(context, book, row),
                         saleNumber(context, row, "limit"), saleNumber(context, row, "period"),
                         saleNumber(context, row, "frame")});
    }
    return items;
}

static void sendShops(Context& context, const CG_Guild_ShopList_Rqst& request) {
    if (guildIdOf(context, context.player->id).empty()) {
        context.refuse<GC_Guild_ShopList_Rspd>(EServerError::Refused, "You are in no guild");
        return;
    }
    GuildShopBook& book = salesOf(context);
    GC_Guild_ShopList_Rspd& reply = context.reply<GC_Guild_ShopList_Rspd>();
    reply.mysteryShopRefreshTime = context.secondsToNextDay();
    reply.guildShopRefreshTime = secondsToNextMonth(context.seconds());
    reply.mysteryShopList = salesShown(context, book, E_GuildShopType::Mystery);
    reply.guildShopList = salesShown(context, book, E_GuildShopType::Guild);
}
static const Handles<&sendShops> shopList;

static void sellToMember(Context& context, const CG_Guild_ShopBuy_Rqst& request) {
    const auto refuse = [&](EServerError code, const char* why) { context.refuse<GC_Guild_ShopBuy_Rspd>(code, why); };
    if (guildIdOf(context, context.player->id).empty()) return refuse(EServerError::Refused, "You are in no guild");
    GuildShopBook& book = salesOf(context);
    const int price = saleNumber(context, request.id, "cost");
    if (!std::ranges::count(onSale(context, book, request.shopType), request.id) || price <= 0)
        return refuse(EServerError::Refused, "This one isn't for sale");
    int& count = bought(context, book, request.id);
    if (saleNumber(context, request.id, "period") != 0 && count >= saleNumber(context, request.id, "limit"))
        return refuse(EServerError::Refused, "This is sold out");
    if (!take(context, *context.player, saleNumber(context, request.id, "currency"), price))
        return refuse(EServerError::TooPoor, "You have too little to pay with");
    ++count;
    // The reveal comes before what it changes.
    GC_Guild_ShopBuy_Rspd& reply = context.reply<GC_Guild_ShopBuy_Rspd>();
    reply.shopType = request.shopType;
    reply.id = request.id;
    Reward came = reward(context, *context.player, saleNumber(context, request.id, "item"),
                         saleNumber(context, request.id, "item_sum"));
    reply.chestId = came.chestId;
    reply.itemList = std::move(came.items);
}
static const Handles<&sellToMember> shopSale;

// "purse 500" brings so many guild coins and fair tokens.
static void fillPurse(Context& context, const std::string& name, int count, bool& known) {
    if (name != "purse" || count <= 0) return;
    constexpr int fairToken = 62;
    give(context, *context.player, static_cast<int>(EItemId::GuildCoin), count);
    give(context, *context.player, fairToken, count);
    known = true;
}
static const DebugCommand purseCommand{&fillPurse};

}  // namespace server
