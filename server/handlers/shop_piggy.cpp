/*
 * Keeps a level and points for each player's piggy bank and sells its content for gems. Progress
 * on the goal Win adds points up to the limit of the bank's table row, and a purchase empties the
 * bank and raises its level. piggyBankOffer turns the stored bank into the message for the shop,
 * for point updates and for the purchase, so that shown and charged prices come from the same
 * place.
 */
#include <algorithm>

#include "server/goals.h"
#include "server/handlers/items.h"
#include "server/handlers/rewards.h"
#include "server/handlers/shop.h"
#include "server/residents.h"

// The piggy bank fills with each win. When it is full, the player can buy its content, and gets a larger bank.
namespace server {

static constexpr Parameter piggyPointsForAWin{50321};

static constexpr const char* piggyTable = "piggy_bank";

namespace {
// Levels start at 1 because they are also row ids of the piggy bank table. Points stay between 0
// and the row's "full" while they are added.
struct PiggyBook {
    int level = 1, points = 0;
    FIELDS(PiggyBook, level, points)
};
}  // namespace

// Returns the table row for the bank's level. The last row is also for all higher levels.
static int piggyTableRow(Context& context, const PiggyBook& bank) {
    // With 5 as the last row, a bank at level 7 uses row 5. An empty table gives 0, which
    // piggyBankOffer treats as no offer. The row ids must have no gaps, since the level is used
    // directly.
    const Tables::Rows& rows = context.tables.rows(piggyTable);
    return rows.empty() ? 0 : std::min(bank.level, rows.rbegin()->first);
}

static int countOfItem(const std::vector<OneItem>& goods, EItemId item) {
    // Only the first entry with this item counts, and a missing item gives 0.
    const auto found = std::ranges::find(goods, static_cast<int>(item), &OneItem::itemId);
    return found == goods.end() ? 0 : found->count;
}

static ShopPiggy piggyBankOffer(Context& context, const Player& owner, const PiggyBook& bank) {
    const std::vector<int> rows = shopRowsOfType(context, E_ShopType::PIGGY_BANK);
    const int row = piggyTableRow(context, bank);
    ShopPiggy offer;
    // The untouched offer tells buyPiggyContents through `opening` that nothing is for sale.
    if (rows.empty() || row == 0) return offer;
    const std::vector<OneItem> goods = withUsefulItems(context, owner, itemsInRow(context, piggyTable, row));
    offer.opening = 1;
    offer.level = bank.level;
    offer.progress = bank.points;
    offer.progressMax = context.tables.number(piggyTable, row, "full");
    offer.shopId = rows[0];
    // The bank holds a fixed number of coins, so both ends of the range are the same.
    offer.coinCountMin = offer.coinCountMax = countOfItem(goods, EItemId::Coin);
    offer.gemCount = countOfItem(goods, EItemId::Gem);
    offer.cardCount = countOfItem(goods, EItemId::AnyCard);
    offer.cardCountQ2 = countOfItem(goods, EItemId::RareCard);
    offer.cardCountQ3 = countOfItem(goods, EItemId::LegendCard);
    offer.currencyType = E_CurrencyType::GEMS;
    offer.currencyValue = context.tables.number(piggyTable, row, "cost");
    offer.lotteryCount1 = countOfItem(goods, EItemId::CopperTicket);
    offer.lotteryCount2 = countOfItem(goods, EItemId::GoldenTicket);
    return offer;
}

static void fillPiggyBankOffer(Context& context, GC_Shop_Data_Rspd& shop) {
    shop.piggy = piggyBankOffer(context, *context.player, context.readBook<PiggyBook>(context.player->id));
}
static const ShopPart fillPiggyBankOfferPart{&fillPiggyBankOffer};

static void addPiggyPoints(Context& context, Player& player, int points) {
    PiggyBook& bank = context.editBook<PiggyBook>(player.id);
    const int full = context.tables.number(piggyTable, piggyTableRow(context, bank), "full");
    // A full bank takes no more points, and the player gets no message about it.
    if (bank.points >= full) return;
    // Points above the limit are lost: with 95 of 100 points, a gain of 10 gives 100, and nothing
    // carries over to the next bank.
    bank.points = std::min(bank.points + points, full);
    context.pushTo<GC_Shop_PiggyData_Rspd>(player.id).piggy = piggyBankOffer(context, player, bank);
}

static void addPiggyPointsForWin(Context& context, Player& player, Goal goal, int amount) {
    // `amount` is a number of wins, so two wins at once bring twice the points. Residents don't
    // collect any.
    if (goal == Goal::Win && !isResident(player.id))
        addPiggyPoints(context, player, amount * context.tables.parameter(piggyPointsForAWin));
}
static const AtGoalProgress addPiggyPointsForWinHook{&addPiggyPointsForWin};

static void buyPiggyContents(Context& context, const CG_Shop_Buy_Rqst& request) {
    PiggyBook& bank = context.editBook<PiggyBook>();
    // The price and the limit come from this offer and not from the request, which only has to
    // name the right shop row.
    const ShopPiggy offer = piggyBankOffer(context, *context.player, bank);
    if (offer.opening == 0 || request.shopId != offer.shopId)
        return refusePurchase(context, request, EServerError::Refused, "This isn't for sale");
    if (bank.points < offer.progressMax)
        return refusePurchase(context, request, EServerError::Refused, "The piggy bank isn't full yet");
    // Nothing has changed up to this point, so a failed payment leaves the bank as it was.
    if (!takePrice(context, request, offer.currencyType, offer.currencyValue)) return;
    constexpr int shownChest = 10104;
    GC_Shop_Buy_Rspd& reply = addPurchaseReply(context, request, shownChest);
    // The reward must be read before the level rises below, or the player would get the content of
    // the next bank.
    reply.itemList =
        giveReward(context, *context.player, itemsInRow(context, piggyTable, piggyTableRow(context, bank))).items;
    bank = {bank.level + 1, 0};
    // The client gets the new, empty bank with its own limit and price.
    context.reply<GC_Shop_PiggyData_Rspd>().piggy = piggyBankOffer(context, *context.player, bank);
}
static const RegisterPurchaseHandler<E_ShopBuyType::PIG_BOX> buyPiggyContentsHandler{&buyPiggyContents};

static void runPiggyCommand(Context& context, const std::string& name, int points, bool& isHandled) {
    if (name != "piggy") return;
    // The number given is in points, not in wins, and the usual limit applies.
    addPiggyPoints(context, *context.player, points);
    isHandled = true;
}
static const DebugCommand runPiggyCommandHook{&runPiggyCommand};

}  // namespace server
