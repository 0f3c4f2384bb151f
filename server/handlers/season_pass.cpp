// The season pass: the wins of a season light one lantern after the other. Each has a gift for everybody, and one for
// whoever has the pass.
#include "server/handlers/season_pass.h"

#include <algorithm>
#include <functional>
#include <map>
#include <utility>

#include "common/messages/payment.h"
#include "server/goals.h"
#include "server/handlers/items.h"
#include "server/handlers/mail.h"
#include "server/handlers/orders.h"
#include "server/handlers/player_data.h"
#include "server/handlers/shop.h"
#include "server/job.h"
#include "server/residents.h"

namespace server {

static constexpr Parameter daysOfASeason{50326}, passFromRank{50327};
static constexpr int seasonPass = 30001;  // its row in the shop

namespace {
struct PassBook {
    int season = 0;  // when the one began that it is about
    int wins = 0;
    int paid = 0;                           // passes: for this season and, if it is more than one, the next ones
    int opened = 0;                         // lanterns up to this one don't wait for their day
    std::vector<int> freeTaken, passTaken;  // lanterns
    FIELDS(PassBook, season, wins, paid, opened, freeTaken, passTaken)
};
struct SeasonsBook {
    int first = 0;  // when the server's first one began
    FIELDS(SeasonsBook, first)
    void begin(Context& context) { first = seasonBegin(context); }
};
}  // namespace

// ---- The calendar

static int seasonLength(Context& context) {
    return std::max(context.tables.parameter(daysOfASeason), 1) * day;
}

int seasonBegin(Context& context) {
    return periodStart(seasonLength(context), context.seconds());
}

int seasonEnd(Context& context) {
    return seasonBegin(context) + seasonLength(context);
}

static int seasonNumber(Context& context, int begin) {
    return (begin - context.book<SeasonsBook>("town").first) / seasonLength(context) + 1;
}

// ---- Lanterns

static int lantern(Context& context, int number, const char* column) {
    return context.tables.number("season", number, column);
}

static std::vector<int> lanterns(Context& context) {
    std::vector<int> all;
    if (const Tables::Table* table = context.tables.find("season"))
        for (const auto& [number, cells] : table->rows) all.push_back(number);
    return all;
}

static int opensAt(Context& context, int number) {
    return seasonBegin(context) + (lantern(context, number, "day") - 1) * day;
}

static bool isLanternOpen(Context& context, const PassBook& book, int number) {
    return number <= book.opened || opensAt(context, number) <= context.seconds();
}

static bool isLit(Context& context, const PassBook& book, int number) {
    return isLanternOpen(context, book, number) && book.wins >= lantern(context, number, "wins");
}

// The first one that waits for its day; 0: none.
static int firstShut(Context& context, const PassBook& book) {
    for (const int number : lanterns(context))
        if (!isLanternOpen(context, book, number)) return number;
    return 0;
}

static bool has(const std::vector<int>& taken, int number) {
    return std::ranges::count(taken, number) > 0;
}

// ---- From one season to the next

static void sendWhatWasLeft(Context& context, const std::string& playerId, const PassBook& book) {
    constexpr int letter = 30;
    std::map<int, int, std::greater<>> left;  // the finest first
    for (const int number : lanterns(context)) {
        if (book.wins < lantern(context, number, "wins")) continue;
        const auto add = [&](const char* item, const char* sum) {
            left[lantern(context, number, item)] += lantern(context, number, sum);
        };
        if (!has(book.freeTaken, number)) add("free_item", "free_sum");
        if (book.paid > 0 && !has(book.passTaken, number)) add("pass_item", "pass_sum");
    }
    if (left.empty()) return;
    Letter news{.row = letter, .values = {std::to_string(seasonNumber(context, book.season))}};
    for (const auto& [item, count] : left) news.gifts.push_back({item, count});
    post(context, playerId, news);
}

// His book of this season. What he left in the one before comes by letter, when he is there to read it. One that has
// begun goes on when the clock is set back.
static PassBook& passOf(Context& context, const std::string& playerId) {
    PassBook& book = context.book<PassBook>(playerId);
    const int season = seasonBegin(context);
    if (book.season >= season) return book;
    const PassBook last = book;
    book = {.season = season, .paid = std::max(last.paid - 1, 0)};
    // The first lantern needs no win, and whoever paid for its gift gets it.
    if (last.wins > 0 || last.paid > 0) sendWhatWasLeft(context, playerId, last);
    return book;
}

static void askPass(Context& context, const std::string& playerId, bool& has) {
    const PassBook& book = context.readBook<PassBook>(playerId);
    has = book.paid > (book.season >= seasonBegin(context) ? 0 : 1);
}
static const AskPass shiningNames{&askPass};

// ---- What his client shows

static ShopPassport passportOf(Context& context, const Player& player) {
    const PassBook& book = passOf(context, player.id);
    const int number = seasonNumber(context, book.season);
    constexpr int pictures = 4;
    ShopPassport pass;
    pass.opening = 1;
    pass.unlockRank = context.tables.parameter(passFromRank);
    pass.isUnlock = player.rankMax >= pass.unlockRank;
    pass.isActive = book.paid > 0;
    pass.seasonId = number;
    pass.seasonRemainTime = seasonEnd(context) - context.seconds();
    pass.winCount = book.wins;
    pass.shopId = seasonPass;
    pass.currencyType = static_cast<int>(E_CurrencyType::LEGAL_TENDER);
    pass.currencyValue = context.tables.number("shop_mobile", seasonPass, "cost");
    pass.iconUrl = (number - 1) % pictures + 1;
    if (const int next = firstShut(context, book)) pass.nextUnlockRankTime = opensAt(context, next) - context.seconds();
    for (const int one : lanterns(context)) {
        const int item = lantern(context, one, "pass_item"), count = lantern(context, one, "pass_sum");
        if (item == static_cast<int>(EItemId::Coin)) pass.rewardPreviewCoinCount += count;
        if (item == static_cast<int>(EItemId::Gem)) pass.rewardPreviewGemCount += count;
        if (kindOf(context, item) == E_ItemType::HEAD_PORTRAIT) pass.rewardPreviewHeadList.push_back(item);
    }
    return pass;
}

static void tellSeason(Context& context, const Player& player) {
    const PassBook& book = passOf(context, player.id);
    GC_Season_Data_Rspd& reply = context.pushTo<GC_Season_Data_Rspd>(player.id);
    reply.passport = passportOf(context, player);
    for (const int number : lanterns(context)) {
        const bool lit = isLit(context, book, number);
        const auto gift = [&](const char* item, const char* sum) {
            return asGiven(context, player,
                           {chestFor(context, player, lantern(context, number, item)), lantern(context, number, sum)});
        };
        const OneItem free = gift("free_item", "free_sum"), more = gift("pass_item", "pass_sum");
        reply.rankList.push_back({.id = number,
                                  .activeNeedLevel = lantern(context, number, "wins"),
                                  .unlockNeedGem = lantern(context, number, "gem"),
                                  .freeRewardItemId = free.itemId,
                                  .freeRewardItemCount = free.count,
                                  .vipRewardItemId = more.itemId,
                                  .vipRewardItemCount = more.count,
                                  .isUnlock = isLanternOpen(context, book, number),
                                  .freeRewardIsActive = lit,
                                  .vipRewardIsActive = lit && book.paid > 0,
                                  .freeRewardIsReward = has(book.freeTaken, number),
                                  .vipRewardIsReward = has(book.passTaken, number)});
    }
}

static void greetWithLanterns(Context& context) {
    tellSeason(context, *context.player);
}
static const AtLogin lanternsGreeting{&greetWithLanterns, 10};

static void sendLanterns(Context& context, const CG_Season_Data_Rqst& request) {
    tellSeason(context, *context.player);
}
static const Handles<&sendLanterns> seasonData;

static void addPass(Context& context, GC_Shop_Data_Rspd& reply) {
    reply.passport = passportOf(context, *context.player);
}
static const ShopPart passInTheShop{&addPass};

static void countLanternWin(Context& context, Player& player, Goal goal, int by) {
    if (goal != Goal::Win || isResident(player.id)) return;
    passOf(context, player.id).wins += by;
    tellSeason(context, player);
}
static const AtGoal lighting{&countLanternWin};

// ---- What he asks for

static void openEarly(Context& context, const CG_Season_Unlock_Rqst& request) {
    PassBook& book = passOf(context, context.player->id);
    const int next = firstShut(context, book);
    if (next == 0 || request.id != next) {
        context.refuse<GC_Season_Unlock_Rspd>(EServerError::Refused, "This lantern can't be opened now");
        return;
    }
    if (!context.change(Amount::Gem, -lantern(context, next, "gem"))) {
        context.refuse<GC_Season_Unlock_Rspd>(EServerError::TooPoor, "Not enough gems");
        return;
    }
    book.opened = next;
    context.reply<GC_Season_Unlock_Rspd>();
}
static const Handles<&openEarly> openingEarly;

static std::string_view whyNotTaken(Context& context, const PassBook& book, int number, bool isOfPass) {
    if (!context.tables.hasRow("season", number) || !isLit(context, book, number)) return "This one isn't yours yet";
    if (isOfPass && book.paid == 0) return "This comes with the season pass";
    return has(isOfPass ? book.passTaken : book.freeTaken, number) ? "You have this one already" : "";
}

static void takeLanternGift(Context& context, const CG_Season_Reward_Rqst& request) {
    PassBook& book = passOf(context, context.player->id);
    const bool isOfPass = request.rewardVip == 1;
    const std::string_view why = whyNotTaken(context, book, request.id, isOfPass);
    GC_Season_Reward_Rspd& reply = why.empty() ? context.reply<GC_Season_Reward_Rspd>()
                                               : context.refuse<GC_Season_Reward_Rspd>(EServerError::Refused, why);
    reply.id = request.id;
    reply.rewardFree = !isOfPass;
    reply.rewardVip = isOfPass;
    if (!why.empty()) return;
    (isOfPass ? book.passTaken : book.freeTaken).push_back(request.id);
    const Reward gift =
        reward(context, *context.player, lantern(context, request.id, isOfPass ? "pass_item" : "free_item"),
               lantern(context, request.id, isOfPass ? "pass_sum" : "free_sum"));
    reply.itemList = gift.items;
    reply.chestId = gift.chestId;
}
static const Handles<&takeLanternGift> takingGifts;

// ---- The pass itself

static std::string whyNoPass(Context& context, const Player& player, int shopId) {
    if (player.rankMax < context.tables.parameter(passFromRank)) return "This isn't open for you yet";
    return passOf(context, player.id).paid > 0 ? "You have this one already" : "";
}

// One that was paid when the season had just ended, or twice, is for the season that comes.
static Reward givePass(Context& context, Player& player, int shopId) {
    ++passOf(context, player.id).paid;
    tellSeason(context, player);
    return reward(context, player, packageOf(context, shopId));
}
static const ForMoney<E_ShopType::MAZE_PASS> passForMoney{{&whyNoPass, &givePass, &packageOf}};

// "season 12": so many more wins for the lanterns.
static void winSome(Context& context, const std::string& name, int number, bool& known) {
    if (name != "season" || number < 0) return;
    known = true;
    countLanternWin(context, *context.player, Goal::Win, number);
}
static const DebugCommand winning{&winSome};

}  // namespace server
