// Orders for real money. The server stores an order before the store asks the player to pay. It delivers the order once
// the store's ledger lists the payment, and only once, even after crashes or repeated requests.
#include "server/handlers/orders.h"

#include <algorithm>
#include <set>
#include <utility>

#include "common/messages/payment.h"
#include "common/messages/player.h"
#include "engine/sdk/store_ledger.h"
#include "server/handlers/activities.h"
#include "server/handlers/player_data.h"
#include "server/handlers/shop.h"
#include "server/job.h"

namespace server {

using Payment = engine::StoreLedger::Payment;

static constexpr const char *productTable = "shop_mobile", *productPackageTable = "packages";

namespace {
struct OrderBook {
    std::string player, productId;
    int shopId = 0, amount = 0;
    E_OrderFrom orderFrom{};
    int created = 0, settled = 0;  // Unix seconds
    std::string purchase;          // the purchase token of the store
    int chestId = 0;
    std::vector<OneItem> items;  // what the player received
    int hero = 0;                // the hero for whom the product was ordered
    FIELDS(OrderBook, player, productId, shopId, amount, orderFrom, created, settled, purchase, chestId, items, hero)
};

struct Purchases {
    int shopId = 0, count = 0;
    int period = 0;  // Unix second at which the counting began: with a period of the product, or with a reset
    FIELDS(Purchases, shopId, count, period)
};

// Ids of a player's orders, and what the player has bought.
struct PayerBook {
    std::vector<std::string> open;    // ids of orders without a known payment
    std::vector<std::string> untold;  // delivered orders whose receipt must be sent
    std::vector<std::string> told;    // delivered orders whose receipt was sent, but perhaps not received
    std::vector<Purchases> bought;
    int orderedAt = 0;  // Unix second of the order that was delivered last
    int toldBy = 0;     // number of the last heartbeat whose reply contained receipts
    int toldThere = 0;  // size of `told` after that reply
    int hero = 0;       // hero of the order that was delivered last
    FIELDS(PayerBook, open, untold, told, bought, orderedAt, toldBy, toldThere, hero)
};
}  // namespace

static std::string orderBookName(const std::string& orderId) {
    return "order " + orderId;
}

static E_ShopType shopTypeOf(Context& context, int shopId) {
    return static_cast<E_ShopType>(context.tables.number(productTable, shopId, "shop_type"));
}

// ---- Limited products

static int salePeriodBegin(Context& context, int shopId, int second) {
    const int days = context.tables.number(productPackageTable, shopId, "period");
    return days > 0 ? periodStart(days * day, second) : 0;
}

int timesBought(Context& context, const std::string& playerId, int shopId) {
    const std::vector<Purchases>& all = context.readBook<PayerBook>(playerId).bought;
    const auto found = std::ranges::find(all, shopId, &Purchases::shopId);
    const int now = context.seconds();
    const bool isPresent =
        found != all.end() && found->period >= salePeriodBegin(context, shopId, now) && found->period <= now;
    return isPresent ? found->count : 0;
}

bool isSoldOut(Context& context, const std::string& playerId, int shopId) {
    const int limit = context.tables.number(productPackageTable, shopId, "limit");
    return limit > 0 && timesBought(context, playerId, shopId) >= limit;
}

// Orders from before the reset no longer count, even if they are paid later.
void resetPurchases(Context& context, const std::string& playerId, int shopId) {
    std::vector<Purchases>& all = context.editBook<PayerBook>(playerId).bought;
    std::erase_if(all, [&](const Purchases& one) { return one.shopId == shopId; });
    all.push_back({shopId, 0, context.seconds()});
}

// A purchase counts in the period in which it was ordered, even if it is paid later.
static void countPurchase(Context& context, const std::string& playerId, const OrderBook& order) {
    if (!context.tables.hasRow(productPackageTable, order.shopId)) return;
    const int period = salePeriodBegin(context, order.shopId, order.created);
    std::vector<Purchases>& all = context.editBook<PayerBook>(playerId).bought;
    const auto found = std::ranges::find(all, order.shopId, &Purchases::shopId);
    if (found == all.end())
        all.push_back({order.shopId, 1, period});
    else if (found->period < period)
        *found = {order.shopId, 1, period};
    else if (found->period <= order.created)
        ++found->count;
}

int timeOfDeliveredOrder(Context& context, const std::string& playerId) {
    return context.readBook<PayerBook>(playerId).orderedAt;
}

int heroOfDeliveredOrder(Context& context, const std::string& playerId) {
    return context.readBook<PayerBook>(playerId).hero;
}

// ---- Placing an order

// The number alone isn't unique: a new database begins with 1 again, while the store's ledger keeps old orders.
static std::string createOrderId(Context& context) {
    constexpr char letters[] = "abcdefghijklmnopqrstuvwxyz";
    std::string id = std::to_string(context.lists.nextNumber("order")) + "-";
    for (int i = 0; i < 8; ++i) id += letters[context.serverState.random() % 26];
    return id;
}

static std::string nameOfProduct(Context& context, int shopId) {
    const std::string name = context.tables.text(productPackageTable, shopId, "name");
    if (!name.empty()) return name;
    const std::string item =
        context.tables.text("item_mobile", context.tables.number(productTable, shopId, "item_id"), "name");
    return context.tables.text(productTable, shopId, "item_sum") + " " +
           context.tables.translate(item, context.player->lang);
}

// Returns false if the tables lack some item of the product.
static bool canDeliverProduct(Context& context, int shopId) {
    const Product* product = ProductEntry::find(shopTypeOf(context, shopId));
    const std::vector<OneItem> goods =
        product ? product->requiredItems(context, shopId) : itemsInShopRow(context, shopId);
    return !goods.empty() &&
           std::ranges::all_of(goods, [&](const OneItem& one) { return canGiveReward(context, one.itemId); });
}

static std::string purchaseRefusalReason(Context& context, int shopId) {
    const Product* product = ProductEntry::find(shopTypeOf(context, shopId));
    const bool isForMoney = product && !context.tables.text(productTable, shopId, "google_id").empty() &&
                            canDeliverProduct(context, shopId);
    return isForMoney ? product->refusalReason(context, *context.player, shopId) : "This isn't for sale";
}

static bool deliverPaidOrders(Context& context, const std::vector<Payment>& payments);

// Adds an order. If there are more than 50, drops the oldest unpaid one. A dropped order is still delivered if the
// client reports its payment.
static void addOpenOrder(std::vector<std::string>& open, const std::string& id, const std::vector<Payment>& payments) {
    constexpr size_t maxOpen = 50;
    const auto isUnpaid = [&](const std::string& one) { return !std::ranges::count(payments, one, &Payment::order); };
    open.push_back(id);
    if (open.size() > maxOpen) open.erase(std::ranges::find_if(open, isUnpaid));
}

static void placeOrder(Context& context, const CG_Pay_Order_Rqst& request) {
    const std::string productId = context.tables.text(productTable, request.shopId, "google_id");
    std::string why = purchaseRefusalReason(context, request.shopId);
    const std::vector<Payment> payments = engine::StoreLedger(context.options.ledger).payments();
    // Deliver earlier paid orders for the same product first, so that the player doesn't pay twice by mistake.
    if (why.empty()) {
        std::vector<Payment> same = payments;
        std::erase_if(same, [&](const Payment& one) { return one.product != productId; });
        if (deliverPaidOrders(context, same)) why = "Your last purchase has just arrived";
    }
    if (!why.empty()) {
        pushActivities(context);
        sendShopCatalogue(context);
        context.refuse<GC_Pay_Order_Rspd>(EServerError::Refused, why);
        return;
    }
    const std::string id = createOrderId(context);
    OrderBook& book = context.editBook<OrderBook>(orderBookName(id));
    book.player = context.player->id;
    book.productId = productId;
    book.shopId = request.shopId;
    book.amount = context.tables.number(productTable, request.shopId, "cost");
    book.orderFrom = request.orderFrom;
    book.created = context.seconds();
    const Product* product = ProductEntry::find(shopTypeOf(context, request.shopId));
    if (product && product->orderedHero) book.hero = product->orderedHero(context, *context.player, request.shopId);
    addOpenOrder(context.editBook<PayerBook>().open, id, payments);

    GC_Pay_Order_Rspd& reply = context.reply<GC_Pay_Order_Rspd>();
    reply.gameOrderId = id;
    reply.productId = productId;
    reply.productName = nameOfProduct(context, request.shopId);
    reply.shopType = context.tables.number(productTable, request.shopId, "shop_type");
    reply.amount = book.amount;
}
static const RegisterHandler<&placeOrder> placeOrderHandler;

// ---- Delivering paid orders

// The order of the replies to a payment. The client must get a receipt that shows a chest before the new amounts, and
// any other receipt after them. The message about new items comes last: it marks them in the list that is shown.
enum class Position { First, Amounts, NewItems };
static Position positionOf(const std::unique_ptr<HttpMsgRspdBase>& push) {
    const int command = push->GetCMD();
    if (command == GC_Item_New_Rspd::wCmd) return Position::NewItems;
    const bool isAmount = command == GC_User_DataChange_Rspd::wCmd || command == GC_Item_Change_Rspd::wCmd;
    return isAmount ? Position::Amounts : Position::First;
}

static std::unique_ptr<HttpMsgRspdBase> makeReceipt(const std::string& id, const OrderBook& order) {
    auto reply = std::make_unique<GC_Pay_Balance_Rspd>();
    reply->gameOrderId = id;
    reply->productId = order.productId;
    reply->shopId = order.shopId;
    reply->itemList = order.items;
    reply->chestId = order.chestId;
    reply->purchase = order.purchase;
    return reply;
}

static void deliverOrder(Context& context, const std::string& id, const Payment& payment) {
    OrderBook& order = context.editBook<OrderBook>(orderBookName(id));
    Player* payer = context.findPlayer(order.player);
    if (!payer) throw std::runtime_error("the player of order " + id + " doesn't exist");
    PayerBook& book = context.editBook<PayerBook>(payer->id);
    std::erase(book.open, id);
    book.orderedAt = order.created;
    book.hero = order.hero;
    countPurchase(context, payer->id, order);

    Replies earlierReplies = std::exchange(context.replies, {});
    const Product* product = ProductEntry::find(shopTypeOf(context, order.shopId));
    const Reward reward = product ? product->deliver(context, *payer, order.shopId)
                                  : giveReward(context, *payer, itemsInShopRow(context, order.shopId));
    order.settled = context.seconds();
    order.purchase = payment.purchase;
    order.chestId = reward.chestId;
    order.items = reward.items;
    const bool isHere = context.player && payer->id == context.player->id;
    (isHere ? book.told : book.untold).push_back(id);
    if (isHere) {
        pushActivities(context);
        sendShopCatalogue(context);
    }
    Replies newReplies = std::exchange(context.replies, std::move(earlierReplies));
    std::ranges::stable_sort(newReplies, {}, &positionOf);
    const Position next = order.chestId != 0 ? Position::Amounts : Position::NewItems;
    if (isHere) newReplies.insert(std::ranges::lower_bound(newReplies, next, {}, &positionOf), makeReceipt(id, order));
    std::ranges::move(newReplies, std::back_inserter(context.replies));
}

namespace {
struct LoggedOrders {
    std::set<std::string> ids;
};
}  // namespace

// Returns whether a paid order can't be delivered yet because the tables lack some item. Logs this once.
static bool isDeliveryBlocked(Context& context, const std::string& id, const OrderBook& order) {
    if (canDeliverProduct(context, order.shopId)) return false;
    if (context.serverState.temporaryData<LoggedOrders>().ids.insert(id).second)
        context.log("order " + id + " is paid, and waits until the tables have " + std::to_string(order.shopId) +
                    " of the shop again, with all that is in it");
    return true;
}

static bool deliverPaidOrders(Context& context, const std::vector<Payment>& payments) {
    bool isAnyDelivered = false;
    for (const std::string& id : std::vector(context.readBook<PayerBook>(context.player->id).open)) {
        const auto paid = std::ranges::find(payments, id, &Payment::order);
        const OrderBook& order = context.readBook<OrderBook>(orderBookName(id));
        if (paid == payments.end() || paid->product != order.productId || isDeliveryBlocked(context, id, order))
            continue;
        deliverOrder(context, id, *paid);
        isAnyDelivered = true;
    }
    return isAnyDelivered;
}

// Delivers all paid orders, and sends all receipts that the player lacks. Returns false if there was nothing to send.
static bool deliverOrdersAndSendReceipts(Context& context, const std::vector<Payment>& payments) {
    const bool hasUnsentReceipts = !context.readBook<PayerBook>(context.player->id).untold.empty();
    if (hasUnsentReceipts) {
        PayerBook& book = context.editBook<PayerBook>();
        for (const std::string& id : book.untold)
            context.replies.push_back(makeReceipt(id, context.readBook<OrderBook>(orderBookName(id))));
        std::ranges::move(std::exchange(book.untold, {}), std::back_inserter(book.told));
    }
    return deliverPaidOrders(context, payments) || hasUnsentReceipts;
}

static void confirmPayment(Context& context, const CG_Pay_Balance_Rqst& request) {
    const auto refuse = [&](EPayError code) {
        GC_Pay_Balance_Rspd& reply = context.addRefusal<GC_Pay_Balance_Rspd>(code, "");
        reply.purchase = request.purchase;
        reply.productId = request.productId;
    };
    const std::vector<Payment> payments = engine::StoreLedger(context.options.ledger).payments();
    if (request.purchase.empty()) {
        if (!deliverOrdersAndSendReceipts(context, payments)) refuse(EPayError::NotPaid);
        return;
    }
    const auto paid = std::ranges::find(payments, request.purchase, &Payment::purchase);
    if (paid == payments.end() || paid->product != request.productId) return refuse(EPayError::NotPaid);
    const OrderBook& order = context.readBook<OrderBook>(orderBookName(paid->order));
    const bool isPlayersOrder = order.player == context.player->id;
    const bool isSettled = order.settled != 0;
    if (order.productId != paid->product || (!isSettled && isDeliveryBlocked(context, paid->order, order)))
        return refuse(EPayError::NotPaid);
    if (!isSettled) deliverOrder(context, paid->order, *paid);
    if (isPlayersOrder && !isSettled) return;
    // If the order was delivered before and the client has no receipt yet, send the receipt.
    PayerBook& book = context.editBook<PayerBook>();
    if (isPlayersOrder && std::erase(book.untold, paid->order) > 0) {
        book.told.push_back(paid->order);
        context.replies.push_back(makeReceipt(paid->order, order));
        return;
    }
    refuse(EPayError::SettledBefore);
}
static const RegisterHandler<&confirmPayment> confirmPaymentHandler;

// ---- Receipts that may be lost

// Cancelled orders stay open for ever, so only the latest one counts, for a day.
static bool hasRecentOpenOrder(Context& context) {
    const std::vector<std::string>& open = context.readBook<PayerBook>(context.player->id).open;
    return !open.empty() && context.seconds() - context.readBook<OrderBook>(orderBookName(open.back())).created < day;
}

static void markReceiptsUnsent(PayerBook& book) {
    std::ranges::move(std::exchange(book.told, {}), std::back_inserter(book.untold));
    book.toldBy = 0;
}

// A new request shows that the client has received the earlier replies, and the receipts in them. Heartbeats are the
// exception: after a lost reply, the next heartbeat has the same number. Its receipts are then sent again.
static void confirmReceiptsAndCheckPayments(Context& context, int heartbeat) {
    const PayerBook& stored = context.readBook<PayerBook>(context.player->id);
    if (!stored.told.empty()) {
        PayerBook& book = context.editBook<PayerBook>();
        if (std::exchange(book.toldBy, 0) == heartbeat) {
            book.told.resize(static_cast<size_t>(book.toldThere));
            markReceiptsUnsent(book);
        }
        book.told.clear();
    }
    // Check the store's ledger here, too, because the client may have missed the store's callback.
    if (stored.untold.empty() && !hasRecentOpenOrder(context)) return;
    if (!deliverOrdersAndSendReceipts(context, engine::StoreLedger(context.options.ledger).payments())) return;
    PayerBook& book = context.editBook<PayerBook>();
    book.toldBy = heartbeat;
    book.toldThere = static_cast<int>(book.told.size());
}
static const AtHeartbeat confirmReceiptsAndCheckPaymentsHook{&confirmReceiptsAndCheckPayments};

// The client was restarted, so the receipts of its last session must be sent again.
static void requeueReceiptsAtLogin(Context& context, GC_User_Login_Rspd&) {
    if (!context.readBook<PayerBook>(context.player->id).told.empty())
        markReceiptsUnsent(context.editBook<PayerBook>());
}
static const LoginPart requeueReceiptsAtLoginPart{&requeueReceiptsAtLogin};

}  // namespace server
