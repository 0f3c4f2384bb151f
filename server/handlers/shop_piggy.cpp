#include <algorithm>

#include "server/goals.h"
#include "server/handlers/items.h"
#include "server/handlers/rewards.h"
#include "server/handlers/shop.h"
#include "server/residents.h"

// The piggy bank fills with each won fight. Once it is full, the player can buy its contents, and a larger one follows.
namespace server {

static constexpr Parameter piggyPointsForAWin{50321};

static constexpr const char* piggyTable = "piggy_bank";

namespace {
struct PiggyBook {
    int level = 1, points = 0;
    FIELDS(PiggyBook, level, points)
};
}  // namespace

// Returns the table row for the bank's level. The last row also serves all higher levels.
static int piggyTableRow(Visit& visit, const PiggyBook& bank) {
    const Tables::Table* table = visit.tables.find(piggyTable);
    return table && !table->rows.empty() ? std::min(bank.level, table->rows.rbegin()->first) : 0;
}

static int countOfItem(const std::vector<OneItem>& goods, EItemId item) {
    const auto found = std::ranges::find(goods, static_cast<int>(item), &OneItem::itemId);
    return found == goods.end() ? 0 : found->count;
}

static ShopPiggy piggyBankOffer(Visit& visit, const Player& owner, const PiggyBook& bank) {
    const std::vector<int> rows = shopRowsOfType(visit, E_ShopType::PIGGY_BANK);
    const int row = piggyTableRow(visit, bank);
    ShopPiggy offer;
    if (rows.empty() || row == 0) return offer;
    const std::vector<OneItem> goods = asGiven(visit, owner, goodsIn(visit, piggyTable, row));
    offer.opening = 1;
    offer.level = bank.level;
    offer.progress = bank.points;
    offer.progressMax = visit.tables.number(piggyTable, row, "full");
    offer.shopId = rows[0];
    offer.coinCountMin = offer.coinCountMax = countOfItem(goods, EItemId::Coin);
    offer.gemCount = countOfItem(goods, EItemId::Gem);
    offer.cardCount = countOfItem(goods, EItemId::AnyCard);
    offer.cardCountQ2 = countOfItem(goods, EItemId::RareCard);
    offer.cardCountQ3 = countOfItem(goods, EItemId::LegendCard);
    offer.currencyType = E_CurrencyType::GEMS;
    offer.currencyValue = visit.tables.number(piggyTable, row, "cost");
    offer.lotteryCount1 = countOfItem(goods, EItemId::CopperTicket);
    offer.lotteryCount2 = countOfItem(goods, EItemId::GoldenTicket);
    return offer;
}

static void addPiggyBank(Visit& visit, GC_Shop_Data_Rspd& shop) {
    shop.piggy = piggyBankOffer(visit, *visit.player, visit.look<PiggyBook>(visit.player->id));
}
static const ShopPart piggyPart{&addPiggyBank};

static void addPiggyPoints(Visit& visit, Player& player, int points) {
    PiggyBook& bank = visit.book<PiggyBook>(player.id);
    const int full = visit.tables.number(piggyTable, piggyTableRow(visit, bank), "full");
    if (bank.points >= full) return;
    bank.points = std::min(bank.points + points, full);
    visit.tell<GC_Shop_PiggyData_Rspd>(player.id).piggy = piggyBankOffer(visit, player, bank);
}

static void addPiggyPointsForWin(Visit& visit, Player& player, Goal goal, int by) {
    if (goal == Goal::Win && !isResident(player.id))
        addPiggyPoints(visit, player, by * visit.tables.parameter(piggyPointsForAWin));
}
static const AtGoal piggyWins{&addPiggyPointsForWin};

static void buyPiggyContents(Visit& visit, const CG_Shop_Buy_Rqst& request) {
    PiggyBook& bank = visit.book<PiggyBook>();
    const ShopPiggy offer = piggyBankOffer(visit, *visit.player, bank);
    if (offer.opening == 0 || request.shopId != offer.shopId)
        return refusePurchase(visit, request, EServerError::Refused, "This isn't for sale");
    if (bank.points < offer.progressMax)
        return refusePurchase(visit, request, EServerError::Refused, "The piggy bank isn't full yet");
    if (!takePrice(visit, request, offer.currencyType, offer.currencyValue)) return;
    constexpr int shownChest = 10104;
    GC_Shop_Buy_Rspd& reply = addPurchaseReply(visit, request, shownChest);
    reply.itemList = reward(visit, *visit.player, goodsIn(visit, piggyTable, piggyTableRow(visit, bank))).items;
    bank = {bank.level + 1, 0};
    visit.answer<GC_Shop_PiggyData_Rspd>().piggy = piggyBankOffer(visit, *visit.player, bank);
}
static const Sells<E_ShopBuyType::PIG_BOX> piggySale{&buyPiggyContents};

// The debug command "piggy 20" adds 20 points.
static void piggyDebugCommand(Visit& visit, const std::string& name, int points, bool& known) {
    if (name != "piggy") return;
    addPiggyPoints(visit, *visit.player, points);
    known = true;
}
static const DebugCommand piggyDebug{&piggyDebugCommand};

}  // namespace server
