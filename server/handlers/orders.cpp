// Orders for real money. One is written before the store asks the player for it, and settled once the store's ledger
// has the payment: whoever asks, however often, and whatever has ended in between.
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

static constexpr const char *shopRows = "shop_mobile", *packages = "packages";

namespace {
struct OrderBook {
    std::string player, productId;
    int shopId = 0, amount = 0;
    E_OrderFrom orderFrom{};
    int created = 0, settled = 0;  // Unix seconds
    // What he was given, and in which payment's return.
    std::string purchase;
    int chestId = 0;
    std::vector<OneItem> items;
    FIELDS(OrderBook, player, productId, shopId, amount, orderFrom, created, settled, purchase, chestId, items)
};

struct Bought {
    int shopId = 0, count = 0;
    int period = 0;  // the Unix second at which it began, or was forgotten last
    FIELDS(Bought, shopId, count, period)
};

// Orders of a player by their ids.
struct PayerBook {
    std::vector<std::string> open;    // as far as anybody knows not paid
    std::vector<std::string> untold;  // settled, and he hasn't seen what came
    std::vector<std::string> told;    // an answer to this login says so
    std::vector<Bought> bought;
    int orderedAt = 0;  // what he was given last; a Unix second
    int toldBy = 0;     // the number of the heartbeat's answer that told him last
    int toldThere = 0;  // so many of `told`, from the first on
    FIELDS(PayerBook, open, untold, told, bought, orderedAt, toldBy, toldThere)
};
}  // namespace

static std::string bookOf(const std::string& orderId) {
    return "order " + orderId;
}

static E_ShopType shopTypeOf(Context& context, int shopId) {
    return static_cast<E_ShopType>(context.tables.number(shopRows, shopId, "shop_type"));
}

// ---- What can be bought so often only

static int periodOf(Context& context, int shopId, int second) {
    const int days = context.tables.number(packages, shopId, "period");
    return days > 0 ? periodStart(days * day, second) : 0;
}

int timesBought(Context& context, const std::string& playerId, int shopId) {
    const std::vector<Bought>& all = context.readBook<PayerBook>(playerId).bought;
    const auto found = std::ranges::find(all, shopId, &Bought::shopId);
    const int now = context.seconds();
    const bool isPresent =
        found != all.end() && found->period >= periodOf(context, shopId, now) && found->period <= now;
    return isPresent ? found->count : 0;
}

bool isSoldOut(Context& context, const std::string& playerId, int shopId) {
    const int limit = context.tables.number(packages, shopId, "limit");
    return limit > 0 && timesBought(context, playerId, shopId) >= limit;
}

// What he ordered before doesn't count any more either, whenever he pays.
void forgetBought(Context& context, const std::string& playerId, int shopId) {
    std::vector<Bought>& all = context.book<PayerBook>(playerId).bought;
    std::erase_if(all, [&](const Bought& one) { return one.shopId == shopId; });
    all.push_back({shopId, 0, context.seconds()});
}

// It counts for the day on which he ordered it, though he may have paid after midnight.
static void countBought(Context& context, const std::string& playerId, const OrderBook& order) {
    if (!context.tables.hasRow(packages, order.shopId)) return;
    const int period = periodOf(context, order.shopId, order.created);
    std::vector<Bought>& all = context.book<PayerBook>(playerId).bought;
    const auto found = std::ranges::find(all, order.shopId, &Bought::shopId);
    if (found == all.end())
        all.push_back({order.shopId, 1, period});
    else if (found->period < period)
        *found = {order.shopId, 1, period};
    else if (found->period <= order.created)
        ++found->count;
}

int orderedAt(Context& context, const std::string& playerId) {
    return context.readBook<PayerBook>(playerId).orderedAt;
}

// ---- The order

// Numbers begin anew with a new players' file, and the store's ledger still has the old ones.
static std::string newOrderId(Context& context) {
    constexpr char letters[] = "abcdefghijklmnopqrstuvwxyz";
    std::string id = std::to_string(context.lists.next("order")) + "-";
    for (int i = 0; i < 8; ++i) id += letters[context.world.chance() % 26];
    return id;
}

static std::string nameOf(Context& context, int shopId) {
    const std::string name = context.tables.text(packages, shopId, "name");
    if (!name.empty()) return name;
    const std::string item =
        context.tables.text("item_mobile", context.tables.number(shopRows, shopId, "item_id"), "name");
    return context.tables.text(shopRows, shopId, "item_sum") + " " +
           context.tables.translate(item, context.player->lang);
}

// What has left the tables, or a part of it, can't be given.
static bool isComplete(Context& context, int shopId) {
    const Product* product = ProductEntry::find(shopTypeOf(context, shopId));
    const std::vector<OneItem> goods = product ? product->goods(context, shopId) : inShopRow(context, shopId);
    return !goods.empty() &&
           std::ranges::all_of(goods, [&](const OneItem& one) { return canGive(context, one.itemId); });
}

static std::string whyNotSold(Context& context, int shopId) {
    const Product* product = ProductEntry::find(shopTypeOf(context, shopId));
    const bool isForMoney =
        product && !context.tables.text(shopRows, shopId, "google_id").empty() && isComplete(context, shopId);
    return isForMoney ? product->refusal(context, *context.player, shopId) : "This isn't for sale";
}

static bool settlePaid(Context& context, const std::vector<Payment>& payments);

// So many are looked for in the store's ledger; whoever pays an older one still gets it by the store's proof.
static void addOpen(std::vector<std::string>& open, const std::string& id, const std::vector<Payment>& payments) {
    constexpr size_t most = 50;
    const auto isUnpaid = [&](const std::string& one) { return !std::ranges::count(payments, one, &Payment::order); };
    open.push_back(id);
    if (open.size() > most) open.erase(std::ranges::find_if(open, isUnpaid));
}

static void order(Context& context, const CG_Pay_Order_Rqst& request) {
    const std::string productId = context.tables.text(shopRows, request.shopId, "google_id");
    std::string why = whyNotSold(context, request.shopId);
    const std::vector<Payment> payments = engine::StoreLedger(context.options.ledger).payments();
    // He may have paid for it without anybody's hearing of it yet, and would pay for the same again.
    if (why.empty()) {
        std::vector<Payment> same = payments;
        std::erase_if(same, [&](const Payment& one) { return one.product != productId; });
        if (settlePaid(context, same)) why = whyNotSold(context, request.shopId);
    }
    if (!why.empty()) {
        // He may have seen an older offer.
        tellActivities(context);
        sendShopCatalogue(context);
        context.refuse<GC_Pay_Order_Rspd>(EServerError::Refused, why);
        return;
    }
    const std::string id = newOrderId(context);
    OrderBook& book = context.book<OrderBook>(bookOf(id));
    book.player = context.player->id;
    book.productId = productId;
    book.shopId = request.shopId;
    book.amount = context.tables.number(shopRows, request.shopId, "cost");
    book.orderFrom = request.orderFrom;
    book.created = context.seconds();
    addOpen(context.book<PayerBook>().open, id, payments);

    GC_Pay_Order_Rspd& reply = context.reply<GC_Pay_Order_Rspd>();
    reply.gameOrderId = id;
    reply.productId = productId;
    reply.productName = nameOf(context, request.shopId);
    reply.shopType = context.tables.number(shopRows, request.shopId, "shop_type");
    reply.amount = book.amount;
}
static const Handles<&order> ordering;

// ---- The payment

// Gold counts up behind the reveal, but where nothing is revealed the player should have it before he is thanked.
static bool isGoods(const std::unique_ptr<HttpMsgRspdBase>& push) {
    const int command = push->GetCMD();
    return command == GC_User_DataChange_Rspd::wCmd || command == GC_Item_Change_Rspd::wCmd ||
           command == GC_Item_New_Rspd::wCmd;
}

static std::unique_ptr<HttpMsgRspdBase> receipt(const std::string& id, const OrderBook& order) {
    auto reply = std::make_unique<GC_Pay_Balance_Rspd>();
    reply->gameOrderId = id;
    reply->productId = order.productId;
    reply->shopId = order.shopId;
    reply->itemList = order.items;
    reply->chestId = order.chestId;
    reply->purchase = order.purchase;
    return reply;
}

static void settle(Context& context, const std::string& id, const Payment& payment) {
    OrderBook& order = context.book<OrderBook>(bookOf(id));
    Player* payer = context.find(order.player);
    if (!payer) throw std::runtime_error("nobody has made order " + id);
    PayerBook& book = context.book<PayerBook>(payer->id);
    std::erase(book.open, id);
    book.orderedAt = order.created;
    countBought(context, payer->id, order);

    Replies before = std::exchange(context.replies, {});
    const Product* product = ProductEntry::find(shopTypeOf(context, order.shopId));
    const Reward came = product ? product->deliver(context, *payer, order.shopId)
                                : reward(context, *payer, inShopRow(context, order.shopId));
    order.settled = context.seconds();
    order.purchase = payment.purchase;
    order.chestId = came.chestId;
    order.items = came.items;
    const bool isHere = context.player && payer->id == context.player->id;
    (isHere ? book.told : book.untold).push_back(id);
    if (isHere) {
        tellActivities(context);
        sendShopCatalogue(context);
    }
    Replies news = std::exchange(context.replies, std::move(before));
    const auto goods = std::stable_partition(news.begin(), news.end(), std::not_fn(&isGoods));
    if (isHere) news.insert(order.chestId != 0 ? goods : news.end(), receipt(id, order));
    std::ranges::move(news, std::back_inserter(context.replies));
}

namespace {
struct WaitingOrders {
    std::set<std::string> told;
};
}  // namespace

// Until all of it is in the tables again. His client goes on asking meanwhile, as for any payment that isn't heard of.
static bool mustWait(Context& context, const std::string& id, const OrderBook& order) {
    if (isComplete(context, order.shopId)) return false;
    if (context.world.running<WaitingOrders>().told.insert(id).second)
        context.log("order " + id + " is paid, and waits until the tables have " + std::to_string(order.shopId) +
                    " of the shop again, with all that is in it");
    return true;
}

static bool settlePaid(Context& context, const std::vector<Payment>& payments) {
    bool any = false;
    for (const std::string& id : std::vector(context.readBook<PayerBook>(context.player->id).open)) {
        const auto paid = std::ranges::find(payments, id, &Payment::order);
        const OrderBook& order = context.readBook<OrderBook>(bookOf(id));
        if (paid == payments.end() || paid->product != order.productId || mustWait(context, id, order)) continue;
        settle(context, id, *paid);
        any = true;
    }
    return any;
}

// What is paid and hasn't been settled, and what he was given while he couldn't see it.
static bool settleAll(Context& context, const std::vector<Payment>& payments) {
    const bool isUntold = !context.readBook<PayerBook>(context.player->id).untold.empty();
    if (isUntold) {
        PayerBook& book = context.book<PayerBook>();
        for (const std::string& id : book.untold)
            context.replies.push_back(receipt(id, context.readBook<OrderBook>(bookOf(id))));
        std::ranges::move(std::exchange(book.untold, {}), std::back_inserter(book.told));
    }
    return settlePaid(context, payments) || isUntold;
}

static void confirm(Context& context, const CG_Pay_Balance_Rqst& request) {
    const auto refuse = [&](EPayError code) {
        GC_Pay_Balance_Rspd& reply = context.refuse<GC_Pay_Balance_Rspd>(code, "");
        reply.purchase = request.purchase;
        reply.productId = request.productId;
    };
    const std::vector<Payment> payments = engine::StoreLedger(context.options.ledger).payments();
    if (request.purchase.empty()) {
        if (!settleAll(context, payments)) refuse(EPayError::NotPaid);
        return;
    }
    const auto paid = std::ranges::find(payments, request.purchase, &Payment::purchase);
    if (paid == payments.end() || paid->product != request.productId) return refuse(EPayError::NotPaid);
    const OrderBook& order = context.readBook<OrderBook>(bookOf(paid->order));
    const bool isMine = order.player == context.player->id;
    const bool isSettled = order.settled != 0;
    if (order.productId != paid->product || (!isSettled && mustWait(context, paid->order, order)))
        return refuse(EPayError::NotPaid);
    if (!isSettled) settle(context, paid->order, *paid);
    if (isMine && !isSettled) return;
    // Given to him before, and his client never heard of it.
    PayerBook& book = context.book<PayerBook>();
    if (isMine && std::erase(book.untold, paid->order) > 0) {
        book.told.push_back(paid->order);
        context.replies.push_back(receipt(paid->order, order));
        return;
    }
    refuse(EPayError::SettledBefore);
}
static const Handles<&confirm> confirming;

// ---- Whether he has seen what came

// An order that was called off stays open for ever.
static bool mayBePaid(Context& context) {
    const std::vector<std::string>& open = context.readBook<PayerBook>(context.player->id).open;
    return !open.empty() && context.seconds() - context.readBook<OrderBook>(bookOf(open.back())).created < day;
}

static void tellAnew(PayerBook& book) {
    std::ranges::move(std::exchange(book.told, {}), std::back_inserter(book.untold));
    book.toldBy = 0;
}

// His client goes on asking: the answers before this one have reached it. Only a heartbeat isn't sent again when its
// answer is lost, and the next answer has the same number then.
static void noteSeen(Context& context, int heartbeat) {
    const PayerBook& known = context.readBook<PayerBook>(context.player->id);
    if (!known.told.empty()) {
        PayerBook& book = context.book<PayerBook>();
        if (std::exchange(book.toldBy, 0) == heartbeat) {
            book.told.resize(static_cast<size_t>(book.toldThere));
            tellAnew(book);
        }
        book.told.clear();
    }
    // The store's news may be lost, and his client asks for a while only what became of a payment.
    if (known.untold.empty() && !mayBePaid(context)) return;
    if (!settleAll(context, engine::StoreLedger(context.options.ledger).payments())) return;
    PayerBook& book = context.book<PayerBook>();
    book.toldBy = heartbeat;
    book.toldThere = static_cast<int>(book.told.size());
}
static const AtHeartbeat seeing{&noteSeen};

// His game has ended before.
static void tellAgain(Context& context, GC_User_Login_Rspd&) {
    if (!context.readBook<PayerBook>(context.player->id).told.empty()) tellAnew(context.book<PayerBook>());
}
static const LoginPart comingBack{&tellAgain};

}  // namespace server
