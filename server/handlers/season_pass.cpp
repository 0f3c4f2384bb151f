// The season pass has steps ("lanterns" to players), which are reached by wins during the season. Each step has a gift
// for all players, and one for owners of the pass.
#include "server/handlers/season_pass.h"

#include <algorithm>
#include <functional>
#include <map>
#include <utility>

#include "common/messages/payment.h"
#include "server/goals.h"
#include "server/handlers/heroes.h"
#include "server/handlers/items.h"
#include "server/handlers/mail.h"
#include "server/handlers/orders.h"
#include "server/handlers/shop.h"
#include "server/job.h"
#include "server/residents.h"

namespace server {

static constexpr Parameter seasonDays{50326}, passUnlockRank{50327};
static constexpr int passShopId = 30001;  // row of the shop's table

namespace {
struct PassBook {
    int season = 0;  // beginning of the season, a Unix second
    int wins = 0;
    int paid = 0;                           // number of passes: one for this season, the others for the next seasons
    int opened = 0;                         // steps up to this number were unlocked early, for gems
    std::vector<int> freeTaken, passTaken;  // steps whose gifts were claimed
    int missedPass = 0;  // beginning of the player's last season if they didn't have its pass, otherwise 0
    int lastWins = 0;    // wins in that season
    int hasFrame = 0;    // 1 if the player had the avatar frame, or a mail with it, before this season's pass
    FIELDS(PassBook, season, wins, paid, opened, freeTaken, passTaken, missedPass, lastWins, hasFrame)
};
// Belongs to the server, not to a player.
struct SeasonsBook {
    int first = 0;  // beginning of the server's first season, a Unix second
    FIELDS(SeasonsBook, first)
    void initialize(Context& context) { first = seasonBegin(context); }
};
}  // namespace

// ---- The calendar

static int seasonLength(Context& context) {
    return std::max(context.tables.parameter(seasonDays), 1) * day;
}

int seasonBegin(Context& context) {
    return periodStart(seasonLength(context), context.seconds());
}

int seasonEnd(Context& context) {
    return seasonBegin(context) + seasonLength(context);
}

static int seasonNumber(Context& context, int begin) {
    return (begin - context.editBook<SeasonsBook>("town").first) / seasonLength(context) + 1;
}

// ---- Steps

static int numberFromSteps(Context& context, int step, const char* column) {
    return context.tables.number("season", step, column);
}

static std::vector<int> passSteps(Context& context) {
    std::vector<int> all;
    for (const auto& [step, cells] : context.tables.rows("season")) all.push_back(step);
    return all;
}

static int stepUnlockTime(Context& context, int step) {
    return seasonBegin(context) + (numberFromSteps(context, step, "day") - 1) * day;
}

static bool isStepUnlocked(Context& context, const PassBook& book, int step) {
    return step <= book.opened || stepUnlockTime(context, step) <= context.seconds();
}

static bool isStepReached(Context& context, const PassBook& book, int step) {
    return isStepUnlocked(context, book, step) && book.wins >= numberFromSteps(context, step, "wins");
}

// Returns 0 if all steps are unlocked.
static int firstLockedStep(Context& context, const PassBook& book) {
    for (const int step : passSteps(context))
        if (!isStepUnlocked(context, book, step)) return step;
    return 0;
}

static bool contains(const std::vector<int>& steps, int step) {
    return std::ranges::count(steps, step) > 0;
}

static OneItem freeGift(Context& context, int step) {
    return {numberFromSteps(context, step, "free_item"), numberFromSteps(context, step, "free_sum")};
}

// All passes bring the same avatar frame. Players who have it from an earlier pass get gems instead.
static OneItem passGift(Context& context, const PassBook& book, int step) {
    const OneItem gift{numberFromSteps(context, step, "pass_item"), numberFromSteps(context, step, "pass_sum")};
    const bool isRepeated = book.hasFrame && itemTypeOf(context, gift.itemId) == E_ItemType::HEAD_PORTRAIT;
    return isRepeated ? OneItem{static_cast<int>(EItemId::Gem), gemsForOwnedAvatar} : gift;
}

// Corrects `hasFrame` until the player claims this season's frame. Older records lack the field, and the mail with the
// frame may have expired.
static void updateHasFrame(Context& context, const std::string& playerId, PassBook& book) {
    for (const int step : passSteps(context)) {
        const int gift = numberFromSteps(context, step, "pass_item");
        if (itemTypeOf(context, gift) == E_ItemType::HEAD_PORTRAIT && !contains(book.passTaken, step))
            book.hasFrame =
                ownsAvatar(context, playerId, gift) || (book.hasFrame && hasMailWithGift(context, playerId, gift));
    }
}

// ---- The end of a season

static void mailUnclaimedStepGifts(Context& context, const std::string& playerId, const PassBook& book) {
    constexpr int mailRow = 30;
    std::map<int, int, std::greater<>> left;  // count by item id, the highest id first
    for (const int step : passSteps(context)) {
        if (book.wins < numberFromSteps(context, step, "wins")) continue;
        const auto add = [&](const OneItem& gift) { left[gift.itemId] += gift.count; };
        if (!contains(book.freeTaken, step)) add(freeGift(context, step));
        if (book.paid > 0 && !contains(book.passTaken, step)) add(passGift(context, book, step));
    }
    if (left.empty()) return;
    NewMail mail{.row = mailRow, .values = {std::to_string(seasonNumber(context, book.season))}};
    for (const auto& [item, count] : left) mail.gifts.push_back({item, count});
    sendMail(context, playerId, mail);
}

// Returns the player's record for this season. In a new season, first mails the last season's unclaimed gifts. If the
// clock was set back, the record stays.
static PassBook& passBookForThisSeason(Context& context, const std::string& playerId) {
    PassBook& book = context.editBook<PassBook>(playerId);
    const int season = seasonBegin(context);
    if (book.season < season) {
        const PassBook last = book;
        book = {.season = season,
                .paid = std::max(last.paid - 1, 0),
                .missedPass = last.paid == 0 ? last.season : 0,
                .lastWins = last.wins,
                .hasFrame = last.hasFrame || last.paid > 0};
        // The first step needs no win, so a player who has bought the pass has a gift even without a win.
        if (last.wins > 0 || last.paid > 0) mailUnclaimedStepGifts(context, playerId, last);
    }
    updateHasFrame(context, playerId, book);
    return book;
}

bool hasSeasonPass(Context& context, const std::string& playerId) {
    const PassBook& book = context.readBook<PassBook>(playerId);
    return book.paid > (book.season >= seasonBegin(context) ? 0 : 1);
}

// ---- What the client shows

static ShopPassport seasonPassOffer(Context& context, const Player& player) {
    const PassBook& book = passBookForThisSeason(context, player.id);
    const int number = seasonNumber(context, book.season);
    constexpr int iconCount = 4;
    ShopPassport pass;
    pass.opening = 1;
    pass.unlockRank = context.tables.parameter(passUnlockRank);
    pass.isUnlock = player.rankMax >= pass.unlockRank;
    pass.isActive = book.paid > 0;
    pass.seasonId = number;
    pass.seasonRemainTime = seasonEnd(context) - context.seconds();
    pass.winCount = book.wins;
    pass.shopId = passShopId;
    pass.currencyType = static_cast<int>(E_CurrencyType::LEGAL_TENDER);
    pass.currencyValue = context.tables.number("shop_mobile", passShopId, "cost");
    pass.iconUrl = (number - 1) % iconCount + 1;
    if (const int next = firstLockedStep(context, book))
        pass.nextUnlockRankTime = stepUnlockTime(context, next) - context.seconds();
    for (const int step : passSteps(context)) {
        const OneItem gift = passGift(context, book, step);
        if (gift.itemId == static_cast<int>(EItemId::Coin)) pass.rewardPreviewCoinCount += gift.count;
        if (gift.itemId == static_cast<int>(EItemId::Gem)) pass.rewardPreviewGemCount += gift.count;
        if (itemTypeOf(context, gift.itemId) == E_ItemType::HEAD_PORTRAIT)
            pass.rewardPreviewHeadList.push_back(gift.itemId);
    }
    return pass;
}

static void pushSeason(Context& context, const Player& player) {
    const PassBook& book = passBookForThisSeason(context, player.id);
    GC_Season_Data_Rspd& reply = context.pushTo<GC_Season_Data_Rspd>(player.id);
    reply.passport = seasonPassOffer(context, player);
    for (const int step : passSteps(context)) {
        const bool isReached = isStepReached(context, book, step);
        const auto forPlayer = [&](const OneItem& gift) {
            // Don't replace a frame: the player may own it because they have just claimed it here.
            const bool isFrame = itemTypeOf(context, gift.itemId) == E_ItemType::HEAD_PORTRAIT;
            const OneItem good{resolveLeagueChest(context, player, gift.itemId), gift.count};
            return isFrame ? good : withUsefulItems(context, player, good);
        };
        const OneItem forAll = forPlayer(freeGift(context, step)), withPass = forPlayer(passGift(context, book, step));
        reply.rankList.push_back({.id = step,
                                  .activeNeedLevel = numberFromSteps(context, step, "wins"),
                                  .unlockNeedGem = numberFromSteps(context, step, "gem"),
                                  .freeRewardItemId = forAll.itemId,
                                  .freeRewardItemCount = forAll.count,
                                  .vipRewardItemId = withPass.itemId,
                                  .vipRewardItemCount = withPass.count,
                                  .isUnlock = isStepUnlocked(context, book, step),
                                  .freeRewardIsActive = isReached,
                                  .vipRewardIsActive = isReached && book.paid > 0,
                                  .freeRewardIsReward = contains(book.freeTaken, step),
                                  .vipRewardIsReward = contains(book.passTaken, step)});
    }
}

static void pushSeasonAtLogin(Context& context) {
    pushSeason(context, *context.player);
}
static const AtLogin pushSeasonAtLoginHook{&pushSeasonAtLogin, 10};

// The gifts depend on the rank, and on the heroes who still need cards.
static void pushSeasonWithNewGifts(Context& context, Player& player) {
    if (!isResident(player.id)) pushSeason(context, player);
}
static const AtNewRank pushSeasonAtNewRankHook{&pushSeasonWithNewGifts, 100};
static const AtHighestHeroLevel pushSeasonAtHighestHeroLevelHook{&pushSeasonWithNewGifts, 100};

static void sendSeason(Context& context, const CG_Season_Data_Rqst& request) {
    pushSeason(context, *context.player);
}
static const RegisterHandler<&sendSeason> sendSeasonHandler;

static void fillSeasonPassOffer(Context& context, GC_Shop_Data_Rspd& reply) {
    reply.passport = seasonPassOffer(context, *context.player);
}
static const ShopPart fillSeasonPassOfferPart{&fillSeasonPassOffer};

static void addSeasonWins(Context& context, Player& player, Goal goal, int amount) {
    if (goal != Goal::Win || isResident(player.id)) return;
    passBookForThisSeason(context, player.id).wins += amount;
    pushSeason(context, player);
}
static const AtGoalProgress addSeasonWinsHook{&addSeasonWins};

// ---- Requests

static void unlockStepForGems(Context& context, const CG_Season_Unlock_Rqst& request) {
    PassBook& book = passBookForThisSeason(context, context.player->id);
    const int next = firstLockedStep(context, book);
    if (next == 0 || request.id != next)
        return context.refuse<GC_Season_Unlock_Rspd>(EServerError::Refused, "This lantern can't be opened now");
    if (!context.change(Amount::Gem, -numberFromSteps(context, next, "gem")))
        return context.refuse<GC_Season_Unlock_Rspd>(EServerError::TooPoor, "Not enough gems");
    book.opened = next;
    context.reply<GC_Season_Unlock_Rspd>();
}
static const RegisterHandler<&unlockStepForGems> unlockStepForGemsHandler;

static std::string_view stepGiftRefusalReason(Context& context, const PassBook& book, int step, bool isPassGift) {
    if (!context.tables.hasRow("season", step) || !isStepReached(context, book, step))
        return "This one isn't yours yet";
    if (isPassGift && book.paid == 0) return "This comes with the season pass";
    return contains(isPassGift ? book.passTaken : book.freeTaken, step) ? "You have this one already" : "";
}

static void claimStepGift(Context& context, const CG_Season_Reward_Rqst& request) {
    PassBook& book = passBookForThisSeason(context, context.player->id);
    const bool isPassGift = request.rewardVip == 1;
    const std::string_view why = stepGiftRefusalReason(context, book, request.id, isPassGift);
    GC_Season_Reward_Rspd& reply = why.empty() ? context.reply<GC_Season_Reward_Rspd>()
                                               : context.addRefusal<GC_Season_Reward_Rspd>(EServerError::Refused, why);
    reply.id = request.id;
    reply.rewardFree = !isPassGift;
    reply.rewardVip = isPassGift;
    if (!why.empty()) return;
    (isPassGift ? book.passTaken : book.freeTaken).push_back(request.id);
    const OneItem item = isPassGift ? passGift(context, book, request.id) : freeGift(context, request.id);
    const Reward gift = giveReward(context, *context.player, item.itemId, item.count);
    reply.itemList = gift.items;
    reply.chestId = gift.chestId;
}
static const RegisterHandler<&claimStepGift> claimStepGiftHandler;

// ---- Sale of the pass

static std::string seasonPassRefusalReason(Context& context, const Player& player, int shopId) {
    if (player.rankMax < context.tables.parameter(passUnlockRank)) return "This isn't open for you yet";
    return passBookForThisSeason(context, player.id).paid > 0 ? "You have this one already" : "";
}

// A second pass counts for the next season. If a pass was ordered in the last season and paid after its end, the player
// gets the gifts of the steps that they had reached.
static Reward deliverSeasonPass(Context& context, Player& player, int shopId) {
    PassBook& book = passBookForThisSeason(context, player.id);
    const int last = book.season - seasonLength(context), orderedAt = timeOfDeliveredOrder(context, player.id);
    if (book.missedPass == last && orderedAt >= last && orderedAt < book.season) {
        book.missedPass = 0;
        mailUnclaimedStepGifts(context, player.id,
                               {.season = last,
                                .wins = book.lastWins,
                                .paid = 1,
                                .freeTaken = passSteps(context),
                                .hasFrame = book.hasFrame || book.paid > 0});
        if (book.paid == 0) book.hasFrame = 1;
    } else {
        ++book.paid;
    }
    pushSeason(context, player);
    return giveReward(context, player, itemsInPackage(context, shopId));
}
static const RegisterProduct<E_ShopType::MAZE_PASS> seasonPassProduct{
    {&seasonPassRefusalReason, &deliverSeasonPass, &itemsInPackage}};

// The debug command "season 12" adds 12 wins to the season.
static void runSeasonCommand(Context& context, const std::string& name, int number, bool& isHandled) {
    if (name != "season" || number < 0) return;
    isHandled = true;
    addSeasonWins(context, *context.player, Goal::Win, number);
}
static const DebugCommand runSeasonCommandHook{&runSeasonCommand};

}  // namespace server
