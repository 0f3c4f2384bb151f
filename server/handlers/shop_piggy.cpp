#include <algorithm>

#include "server/goals.h"
#include "server/handlers/items.h"
#include "server/handlers/rewards.h"
#include "server/handlers/shop.h"
#include "server/residents.h"

// The piggy bank fills with each won fight. Once it is full, the player can buy its contents, and a larger one follows.
namespace server {

static constexpr Parameter piggyPointsForAWin{50321};

static constexpr const char* levels = "piggy_bank";

namespace {
struct PiggyBook {
    int level = 1, points = 0;
    FIELDS(PiggyBook, level, points)
};
}  // namespace

// Returns the table row for the bank's level. The last row also serves all higher levels.
static int rowOf(Visit& visit, const PiggyBook& bank) {
    const Tables::Table* table = visit.tables.find(levels);
    return table && !table->rows.empty() ? std::min(bank.level, table->rows.rbegin()->first) : 0;
}

static int countIn(const std::vector<OneItem>& goods, EItemId item) {
    const auto found = std::ranges::find(goods, static_cast<int>(item), &OneItem::itemId);
    return found == goods.end() ? 0 : found->count;
}

static ShopPiggy shown(Visit& visit, const Player& owner, const PiggyBook& bank) {
    const std::vector<int> rows = wares(visit, E_ShopType::PIGGY_BANK);
    const int row = rowOf(visit, bank);
    ShopPiggy offer;
    if (rows.empty() || row == 0) return offer;
    const std::vector<OneItem> goods = asGiven(visit, owner, goodsIn(visit, levels, row));
    offer.opening = 1;
    offer.level = bank.level;
    offer.progress = bank.points;
    offer.progressMax = visit.tables.number(levels, row, "full");
    offer.shopId = rows[0];
    offer.coinCountMin = offer.coinCountMax = countIn(goods, EItemId::Coin);
    offer.gemCount = countIn(goods, EItemId::Gem);
    offer.cardCount = countIn(goods, EItemId::AnyCard);
    offer.cardCountQ2 = countIn(goods, EItemId::RareCard);
    offer.cardCountQ3 = countIn(goods, EItemId::LegendCard);
    offer.currencyType = E_CurrencyType::GEMS;
    offer.currencyValue = visit.tables.number(levels, row, "cost");
    offer.lotteryCount1 = countIn(goods, EItemId::CopperTicket);
    offer.lotteryCount2 = countIn(goods, EItemId::GoldenTicket);
    return offer;
}

static void showPiggy(Visit& visit, GC_Shop_Data_Rspd& shop) {
    shop.piggy = shown(visit, *visit.player, visit.look<PiggyBook>(visit.player->id));
}
static const ShopPart piggyStall{&showPiggy};

static void fillPiggy(Visit& visit, Player& player, int points) {
    PiggyBook& bank = visit.book<PiggyBook>(player.id);
    const int full = visit.tables.number(levels, rowOf(visit, bank), "full");
    if (bank.points >= full) return;
    bank.points = std::min(bank.points + points, full);
    visit.tell<GC_Shop_PiggyData_Rspd>(player.id).piggy = shown(visit, player, bank);
}

static void countWin(Visit& visit, Player& player, Goal goal, int by) {
    if (goal == Goal::Win && !isResident(player.id))
        fillPiggy(visit, player, by * visit.tables.parameter(piggyPointsForAWin));
}
static const AtGoal piggyWins{&countWin};

static void breakPiggy(Visit& visit, const CG_Shop_Buy_Rqst& request) {
    PiggyBook& bank = visit.book<PiggyBook>();
    const ShopPiggy offer = shown(visit, *visit.player, bank);
    if (offer.opening == 0 || request.shopId != offer.shopId)
        return refuseSale(visit, request, EServerError::Refused, "This isn't for sale");
    if (bank.points < offer.progressMax)
        return refuseSale(visit, request, EServerError::Refused, "The piggy bank isn't full yet");
    if (!takePrice(visit, request, offer.currencyType, offer.currencyValue)) return;
    constexpr int looksLike = 10104;
    GC_Shop_Buy_Rspd& reply = sold(visit, request, looksLike);
    reply.itemList = reward(visit, *visit.player, goodsIn(visit, levels, rowOf(visit, bank))).items;
    bank = {bank.level + 1, 0};
    visit.answer<GC_Shop_PiggyData_Rspd>().piggy = shown(visit, *visit.player, bank);
}
static const Sells<E_ShopBuyType::PIG_BOX> piggySale{&breakPiggy};

// The debug command "piggy 20" adds 20 points.
static void feedPiggy(Visit& visit, const std::string& name, int points, bool& known) {
    if (name != "piggy") return;
    fillPiggy(visit, *visit.player, points);
    known = true;
}
static const DebugCommand feeding{&feedPiggy};

}  // namespace server
