// Purchases with real money: each payment is delivered once, whatever is lost or repeated.
#include <gtest/gtest.h>

#include <fstream>

#include "common/messages/activities.h"
#include "common/messages/payment.h"
#include "engine/files/files.h"
#include "engine/sdk/store_ledger.h"
#include "server/job.h"
#include "tests/server/test_client.h"

namespace {

constexpr int smallGemPack = 20001, weeklyPackage = 30015, subscribersPackage = 30017, promotionPackage = 10111;
using server::day;
using server::hour;

// The members are constructed in this order because each needs the one before: the server is given
// the ledger's file, and the player connects to the server. The ledger plays the part of the
// store. A test writes payments into its file without telling the server, which has to find them
// there. The process id in the path keeps test processes that run at the same time apart.
struct Orders : testing::Test {
    engine::StoreLedger ledger{testing::TempDir() + "/ledger_" + std::to_string(getpid())};
    RestartableServer server{ledger.file()};
    TestClient player{*server, "one"};
    int payments = 0;

    // Removes what an earlier process with the same id may have left, or its payments would be
    // mixed with those of this test.
    Orders() { std::filesystem::remove(ledger.file()); }
    ~Orders() override { std::filesystem::remove(ledger.file()); }

    // Only asks for an order and pays nothing. A refusal comes back in the same type with an
    // errorCode other than 0, so each test checks that itself.
    GC_Pay_Order_Rspd order(int shopId = smallGemPack) {
        CG_Pay_Order_Rqst request;
        request.shopId = shopId;
        return player.ask<GC_Pay_Order_Rspd>(request);
    }
    // Pays in the store, and returns its proof of the payment.
    std::string pay(const GC_Pay_Order_Rspd& order) {
        // The counter makes each proof unique within a test: the first is "proof 1", the second
        // "proof 2".
        const std::string proof = "proof " + std::to_string(++payments);
        EXPECT_TRUE(ledger.add({order.gameOrderId, order.productId, proof}));
        return proof;
    }
    // Kept apart from confirm() so that a test can also encode the request once and post the same
    // bytes repeatedly.
    static CG_Pay_Balance_Rqst confirmation(const std::string& purchase, const std::string& product) {
        CG_Pay_Balance_Rqst request;
        request.purchase = purchase;
        request.productId = product;
        return request;
    }
    // With both texts empty, the request names no payment and asks for whatever is still to be
    // delivered. The answer is then a receipt, or NotPaid if there is none.
    GC_Pay_Balance_Rspd confirm(TestClient& client, const std::string& purchase = "", const std::string& product = "") {
        return client.ask<GC_Pay_Balance_Rspd>(confirmation(purchase, product));
    }
    int gems(TestClient& client) { return client.data().gem; }
    int gems() { return gems(player); }
};

TEST_F(Orders, AnOrderIsDeliveredOnceTheStoreConfirmsThePayment) {
    const int before = gems();
    const GC_Pay_Order_Rspd first = order();
    ASSERT_EQ(first.errorCode, 0);
    EXPECT_EQ(first.amount, 99);
    EXPECT_EQ(first.productName, "80 Gems");
    // The ledger is still empty, so a missing proof and an invented one must get the same answer
    // and give nothing.
    for (const char* purchase : {"", "made up"})
        EXPECT_EQ(confirm(player, purchase, first.productId).error<EPayError>(), EPayError::NotPaid) << purchase;
    EXPECT_EQ(gems(), before);

    const std::string proof = pay(first);
    // This refusal must not use up the payment, because the next line settles the same proof with
    // the right product.
    EXPECT_NE(confirm(player, proof, "halfboard.gems.12000").errorCode, 0) << "the payment was for another product";
    const GC_Pay_Balance_Rspd settled = confirm(player, proof, first.productId);
    EXPECT_EQ(settled.errorCode, 0);
    EXPECT_EQ(settled.purchase, proof);
    EXPECT_EQ(settled.productId, first.productId);
    EXPECT_EQ(settled.shopId, smallGemPack);
    EXPECT_TRUE(player.received<GC_Shop_Data_Rspd>() && player.received<GC_Activity_Data_Rspd>());
    EXPECT_EQ(gems(), before + 80);
    // The answer must differ from the NotPaid above: the payment is known, but its goods have been
    // handed out.
    EXPECT_EQ(confirm(player, proof, first.productId).error<EPayError>(), EPayError::SettledBefore);
    EXPECT_EQ(gems(), before + 80);
}

// The game ended before the store confirmed the payment, or before the server's reply arrived.
TEST_F(Orders, MissedPaymentsAreDeliveredAtTheNextLogin) {
    const int before = gems();
    // Both orders exist before either is paid, so the server has to keep more than one open order
    // for a player.
    const GC_Pay_Order_Rspd first = order(), second = order();
    pay(first);
    pay(second);
    // Whatever the server held only in memory is gone now. It must match the payments in the
    // ledger with orders that it had saved.
    server.restart();
    player.logIn("one");
    // One confirmation without a proof has to settle both orders: 2 * 80 = 160 gems, with two
    // receipts in the reply.
    confirm(player);
    EXPECT_EQ(player.allReceived<GC_Pay_Balance_Rspd>().size(), 2u) << "each payment must have a receipt";
    EXPECT_EQ(gems(), before + 160);
    // The reply was lost. The player has paid, and must still see for what.
    player.logIn("one");
    const GC_Pay_Balance_Rspd again = confirm(player);
    EXPECT_EQ(again.errorCode, 0);
    EXPECT_FALSE(again.itemList.empty());
    EXPECT_EQ(player.allReceived<GC_Pay_Balance_Rspd>().size(), 2u);
    EXPECT_EQ(gems(), before + 160) << "nothing is given twice";
    player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst());  // proves that the last reply has arrived
    player.logIn("one");
    // The heartbeat has acknowledged the receipts, so this login, unlike the previous one, must
    // not bring them again.
    EXPECT_EQ(confirm(player).error<EPayError>(), EPayError::NotPaid);
}

// The store's confirmation never arrives, and the game has stopped asking for it.
TEST_F(Orders, ReceiptsComeWithHeartbeatsUntilTheyHaveArrived) {
    const int before = gems();
    pay(order());
    // The argument is the last heartbeat whose reply the game has got. Sending 0 twice says that
    // the first reply was lost, while 1 acknowledges it. The result counts the receipts that came
    // with this one reply.
    const auto receiptsAt = [&](int lastHeartbeat) {
        player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst{.heartbeat = lastHeartbeat});
        return player.allReceived<GC_Pay_Balance_Rspd>().size();
    };
    EXPECT_EQ(receiptsAt(0), 1u);
    EXPECT_EQ(receiptsAt(0), 1u) << "the first reply was lost, so the receipt must come again";
    EXPECT_EQ(receiptsAt(1), 0u);
    // No confirmation was sent in this test so far, so the heartbeat itself must have delivered
    // the gems, and only once although its receipt came twice.
    EXPECT_EQ(gems(), before + 80);

    // The reply with one receipt is lost, while the player buys something else and sees its receipt.
    pay(order());
    // The 1 acknowledges only the older reply. The new receipt travels with the reply to this
    // heartbeat and stays open until the game sends 2.
    EXPECT_EQ(receiptsAt(1), 1u);
    const GC_Pay_Order_Rspd next = order();
    EXPECT_EQ(confirm(player, pay(next), next.productId).errorCode, 0);
    EXPECT_EQ(receiptsAt(1), 1u) << "only the receipt that hasn't arrived must come again";
    EXPECT_EQ(receiptsAt(2), 0u);
    // Three orders of 80 gems were paid by now, and the repeated receipts added nothing.
    EXPECT_EQ(gems(), before + 240);

    // The game ends before it gets the reply. It restarts, numbers its heartbeats from the beginning, and asks for
    // receipts itself.
    pay(order());
    EXPECT_EQ(receiptsAt(0), 1u);
    server.restart();
    player.logIn("one");
    EXPECT_EQ(confirm(player).errorCode, 0);
    // At the top of this test, a repeated 0 meant a lost reply. After the restart it is just the
    // first number again, and the confirmation has already brought the receipt.
    EXPECT_EQ(receiptsAt(0), 0u) << "the receipt has already arrived";
}

TEST_F(Orders, ARepeatedConfirmationIsNoError) {
    const int before = gems();
    const GC_Pay_Order_Rspd first = order();
    // Encoded once, so that all three posts carry the same bytes. confirm() would build a new
    // request each time, and its second call would get SettledBefore, as the first test shows.
    const std::string content = Codec::EncodeRequest(confirmation(pay(first), first.productId));
    for (int times = 0; times < 3; ++times) {
        player.post(CG_Pay_Balance_Rqst::wCmd, content);
        ASSERT_TRUE(player.received<GC_Pay_Balance_Rspd>());
        EXPECT_EQ(player.received<GC_Pay_Balance_Rspd>()->errorCode, 0);
        // The third post reaches a server that has restarted, so the answer to a repeated request
        // must survive that too.
        if (times == 1) server.restart();
    }
    EXPECT_EQ(gems(), before + 80);
}

// Two players use one phone, which still has the payment of the first one.
TEST_F(Orders, TheGoodsGoToThePlayerWhoPaid) {
    const int before = gems();
    const GC_Pay_Order_Rspd first = order();
    const std::string proof = pay(first);
    TestClient other(*server, "other");
    const int gemsBefore = gems(other);
    // The proof is real but belongs to another player's order. The answer must let this game drop
    // the payment without giving this player anything.
    EXPECT_EQ(confirm(other, proof, first.productId).error<EPayError>(), EPayError::SettledBefore);
    EXPECT_EQ(gems(other), gemsBefore);
    player.logIn("one");
    // Checked before the paying player confirms anything: the goods must not wait for that.
    EXPECT_EQ(gems(), before + 80);
    EXPECT_EQ(confirm(player).purchase, proof) << "the player who paid must get the receipt";
    EXPECT_EQ(gems(), before + 80);
}

TEST_F(Orders, OrdersAreRefusedOnlyBeforeThePayment) {
    for (const int shopId : {0, -1, 10001, 30014, 99999}) EXPECT_NE(order(shopId).errorCode, 0) << shopId;
    EXPECT_NE(order(subscribersPackage).errorCode, 0);
    EXPECT_NE(order(promotionPackage).errorCode, 0) << "this package needs a new rank";

    // An order that isn't paid doesn't use up the weekly limit, so both are accepted. The limit
    // closes when the first one is delivered.
    const GC_Pay_Order_Rspd one = order(weeklyPackage), two = order(weeklyPackage);
    ASSERT_EQ(two.errorCode, 0);
    const std::string first = pay(one), second = pay(two);
    EXPECT_EQ(confirm(player, first, one.productId).errorCode, 0);
    EXPECT_NE(order(weeklyPackage).errorCode, 0) << "only one package a week is sold";
    EXPECT_EQ(confirm(player, second, two.productId).errorCode, 0) << "a paid order must be delivered";
    server->advanceTime(7 * day);
    const GC_Pay_Order_Rspd late = order(weeklyPackage);
    ASSERT_EQ(late.errorCode, 0);
    // The late order was made in the second week and is paid in the third. If it counted for the
    // third, the order below would be refused.
    server->advanceTime(7 * day);
    EXPECT_EQ(confirm(player, pay(late), late.productId).errorCode, 0);
    EXPECT_EQ(order(weeklyPackage).errorCode, 0) << "a purchase must count for the week of its order";
}

TEST_F(Orders, PaidRunesMayExceedTheRuneLimit) {
    player.runDebugCommand("runes 100");
    const auto runes = [&] {
        const RuneData own = player.data().runeData;
        return own.spriteGreen + own.spriteRed + own.spriteBlue + own.spriteYellow;
    };
    const int before = runes();
    const GC_Pay_Order_Rspd one = order(weeklyPackage);
    EXPECT_EQ(confirm(player, pay(one), one.productId).errorCode, 0);
    // The full 400 must arrive. A limit applied to the sum would leave a smaller difference.
    EXPECT_EQ(runes(), before + 400);
}

// The store's confirmation was lost. The player sees the offer again and taps it.
TEST_F(Orders, AnOfferThatIsSoldOnceCantBePaidTwice) {
    pay(order(weeklyPackage));
    // The server must look into the ledger before it takes an order. It finds the payment there,
    // delivers it, and refuses the new order.
    EXPECT_NE(order(weeklyPackage).errorCode, 0);
    ASSERT_TRUE(player.received<GC_Pay_Balance_Rspd>()) << "the refusal must deliver the first payment";
    EXPECT_EQ(player.received<GC_Pay_Balance_Rspd>()->shopId, weeklyPackage);
    EXPECT_FALSE(player.received<GC_Pay_Balance_Rspd>()->itemList.empty());
    EXPECT_EQ(confirm(player).error<EPayError>(), EPayError::NotPaid) << "no payment may be left to deliver";
}

TEST_F(Orders, ASecondTapBeforeTheGoodsArriveDoesntLeadToASecondPayment) {
    const int before = gems();
    pay(order());
    // The gem pack may be bought repeatedly, so only the undelivered payment can be the reason for
    // this refusal. Once that is settled, the same order is accepted again below.
    EXPECT_NE(order().errorCode, 0);
    EXPECT_TRUE(player.received<GC_Pay_Balance_Rspd>()) << "the refusal must deliver the first payment";
    EXPECT_EQ(gems(), before + 80);
    EXPECT_EQ(order().errorCode, 0);
}

TEST_F(Orders, ANewRankOpensAPackageForTwoDays) {
    player.runDebugCommand("cup 40");
    // Asks the server each time, because the offer changes with ranks, purchases and time during
    // the test.
    const auto offer = [&] { return player.ask<GC_Shop_Data_Rspd>(CG_Shop_Data_Rqst()).rankPromote; };
    ASSERT_EQ(offer().opening, 1);
    EXPECT_EQ(offer().rank, 2);
    const GC_Pay_Order_Rspd first = order(promotionPackage);
    const GC_Pay_Balance_Rspd settled = confirm(player, pay(first), first.productId);
    EXPECT_NE(settled.chestId, 0);
    EXPECT_GT(settled.itemList.size(), 3u);
    EXPECT_EQ(offer().opening, 0);
    EXPECT_NE(order(promotionPackage).errorCode, 0) << "each rank has only one package";
    player.runDebugCommand("cup 60");
    EXPECT_EQ(offer().opening, 1) << "a new rank must open another package";
    // Ordered under one rank and paid after the next one is reached. The purchase must be booked
    // on the package of the order, or it would close the newer offer.
    const GC_Pay_Order_Rspd late = order(promotionPackage);
    server->advanceTime(hour);
    player.runDebugCommand("cup 90");
    EXPECT_EQ(confirm(player, pay(late), late.productId).errorCode, 0);
    EXPECT_EQ(offer().opening, 1) << "the late payment was for the previous rank's package";
    EXPECT_EQ(order(promotionPackage).errorCode, 0);
    // The last order wasn't paid, so only the passing of time can have closed this offer.
    server->advanceTime(2 * day);
    EXPECT_EQ(offer().opening, 0);
    EXPECT_NE(order(promotionPackage).errorCode, 0);
}

// A copy of the game's tables, from which a test removes rows while the server runs.
class EditableTables {
  public:
    // Copying a folder recursively creates the target folder but not its parents, so makeFolder()
    // has to create those first. It has run by now, because it initializes a member.
    EditableTables() {
        for (const char* part : {"content/tables", "content/texts", "server/data"})
            std::filesystem::copy(sourceDir() + "/" + part, folder + "/" + part,
                                  std::filesystem::copy_options::recursive);
    }
    // The path is the same for each object of this process, and copying onto files that exist
    // would fail. The folder must therefore be gone before the next case begins.
    ~EditableTables() { std::filesystem::remove_all(folder); }
    // Only the latest removal can be undone, since one file and its old text are remembered. The
    // table must contain the row.
    void removeRow(const std::string& table, int row) {
        m_file = folder + "/" + table + ".csv";
        m_before = engine::Files::read(m_file).value();
        // The line break and the comma make sure that the whole first column matches, so row 12
        // isn't found in 112. In "id\n5,a\n6,b\n", row 5 is found at 2, so begin is 3. The line
        // ends at 6, and 6 + 1 - 3 = 4 characters are erased: "5,a\n".
        const size_t begin = m_before.find("\n" + std::to_string(row) + ",") + 1;
        std::string rest = m_before;
        std::ofstream(m_file) << rest.erase(begin, m_before.find('\n', begin) + 1 - begin);
    }
    void restoreRow() { std::ofstream(m_file) << m_before; }
    const std::string folder = makeFolder();

  private:
    static std::string makeFolder() {
        const std::string path = testing::TempDir() + "/desk_" + std::to_string(getpid());
        for (const char* part : {"/content", "/server"}) std::filesystem::create_directories(path + part);
        return path;
    }
    std::string m_file, m_before;
};

// The player has paid, but the product or a part of it is missing in the tables. Until it is back, the player starts
// many other orders without paying.
TEST(WaitingOrders, AreDeliveredOnceTheTablesContainTheProductAgain) {
    constexpr int packageWithChest = 30011, packageWithCards = 30016, crystalChest = 10107, rareCard = 12;
    struct Case {
        int shopId;
        const char* table;
        int row;
    };
    // Each case breaks another link between the order and its goods: the shop's row, the package,
    // a chest in a package, or a card in a package.
    for (const Case& one :
         {Case{20003, "content/tables/shop_mobile", 20003}, Case{weeklyPackage, "server/data/packages", weeklyPackage},
          Case{packageWithChest, "content/tables/chest_mobile", crystalChest},
          Case{packageWithCards, "content/tables/item_mobile", rareCard}}) {
        SCOPED_TRACE(one.table);
        // Declared before the server, so that the folder is removed only after the server is gone.
        EditableTables editedTables;
        const engine::StoreLedger ledger{editedTables.folder + "/ledger"};
        server::Options options = TestServer::options();
        options.content = editedTables.folder + "/content";
        options.data = editedTables.folder + "/server/data";
        options.ledger = ledger.file();
        TestServer server(options);
        TestClient player(server, "one");
        const auto order = [&](int shopId) {
            return player.ask<GC_Pay_Order_Rspd>(CG_Pay_Order_Rqst{.shopId = shopId});
        };
        // Returns the shop ids rather than a count, so that a test sees which payment was
        // delivered. Each call below passes a higher number and so acknowledges the reply before
        // it.
        const auto receipts = [&](int lastHeartbeat) {
            std::vector<int> rows;
            player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst{.heartbeat = lastHeartbeat});
            for (const GC_Pay_Balance_Rspd& receipt : player.allReceived<GC_Pay_Balance_Rspd>())
                rows.push_back(receipt.shopId);
            return rows;
        };
        // The order must be made while the tables are complete, as the server refuses it once the
        // row is gone.
        const GC_Pay_Order_Rspd waiting = order(one.shopId);
        editedTables.removeRow(one.table, one.row);
        ledger.add({waiting.gameOrderId, waiting.productId, "proof"});
        const GC_Pay_Balance_Rspd notYet =
            player.ask<GC_Pay_Balance_Rspd>(CG_Pay_Balance_Rqst{.purchase = "proof", .productId = waiting.productId});
        EXPECT_EQ(notYet.error<EPayError>(), EPayError::NotPaid) << "the game must keep the proof of the payment";
        EXPECT_NE(order(one.shopId).errorCode, 0) << "the player would pay for nothing";

        // Orders that are never paid must not push the paid one out of the server's records,
        // however many follow it.
        for (int unpaid = 0; unpaid < 60; ++unpaid) ASSERT_EQ(order(smallGemPack).errorCode, 0);
        const GC_Pay_Order_Rspd other = order(smallGemPack);
        ledger.add({other.gameOrderId, other.productId, "another proof"});
        // The payment that can't be delivered yet must not hold up a later one, nor appear as a
        // receipt itself.
        EXPECT_EQ(receipts(1), std::vector{smallGemPack});

        editedTables.restoreRow();
        // Nobody confirms the payment again: once the row is back, the next heartbeat alone must
        // deliver it.
        ASSERT_EQ(receipts(2), std::vector{one.shopId});
        EXPECT_FALSE(player.received<GC_Pay_Balance_Rspd>()->itemList.empty());
        EXPECT_EQ(receipts(3), std::vector<int>{});
    }
}

}  // namespace
