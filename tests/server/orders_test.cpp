// Real money over the wire: whatever is lost or comes twice, each payment brings its goods once.
#include <gtest/gtest.h>

#include <fstream>

#include "common/messages/activities.h"
#include "common/messages/payment.h"
#include "common/messages/player.h"
#include "engine/files/files.h"
#include "engine/sdk/store_ledger.h"
#include "server/job.h"
#include "tests/server/caller.h"

namespace {

constexpr int fewGems = 20001, supplies = 30015, suppliesForSubscribers = 30017, promotion = 10111;
using server::day;
using server::hour;

struct Orders : testing::Test {
    engine::StoreLedger ledger{testing::TempDir() + "/ledger_" + std::to_string(getpid())};
    KeptServer server{ledger.file()};
    Caller player{*server, "one"};
    int payments = 0;

    Orders() { std::filesystem::remove(ledger.file()); }
    ~Orders() override { std::filesystem::remove(ledger.file()); }

    GC_Pay_Order_Rspd order(int shopId = fewGems) {
        CG_Pay_Order_Rqst request;
        request.shopId = shopId;
        return player.ask<GC_Pay_Order_Rspd>(request);
    }
    // What the store gives as a proof.
    std::string pay(const GC_Pay_Order_Rspd& order) {
        const std::string proof = "proof " + std::to_string(++payments);
        EXPECT_TRUE(ledger.add({order.gameOrderId, order.productId, proof}));
        return proof;
    }
    static CG_Pay_Balance_Rqst confirmation(const std::string& purchase, const std::string& product) {
        CG_Pay_Balance_Rqst request;
        request.purchase = purchase;
        request.productId = product;
        return request;
    }
    GC_Pay_Balance_Rspd confirm(Caller& who, const std::string& purchase = "", const std::string& product = "") {
        return who.ask<GC_Pay_Balance_Rspd>(confirmation(purchase, product));
    }
    int gems(Caller& who) { return who.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).gem; }
    int gems() { return gems(player); }
};

TEST_F(Orders, AreSettledOnceTheStoreHasTheMoney) {
    const int before = gems();
    const GC_Pay_Order_Rspd first = order();
    ASSERT_EQ(first.errorCode, 0);
    EXPECT_EQ(first.amount, 99);
    EXPECT_EQ(first.productName, "80 Gems");
    for (const char* purchase : {"", "made up"})
        EXPECT_EQ(confirm(player, purchase, first.productId).error<EPayError>(), EPayError::NotPaid) << purchase;
    EXPECT_EQ(gems(), before);

    const std::string proof = pay(first);
    EXPECT_NE(confirm(player, proof, "halfboard.gems.12000").errorCode, 0) << "paid for something else";
    const GC_Pay_Balance_Rspd settled = confirm(player, proof, first.productId);
    EXPECT_EQ(settled.errorCode, 0);
    EXPECT_EQ(settled.purchase, proof);
    EXPECT_EQ(settled.productId, first.productId);
    EXPECT_EQ(settled.shopId, fewGems);
    EXPECT_TRUE(player.last<GC_Shop_Data_Rspd>() && player.last<GC_Activity_Data_Rspd>());
    EXPECT_EQ(gems(), before + 80);
    EXPECT_EQ(confirm(player, proof, first.productId).error<EPayError>(), EPayError::SettledBefore);
    EXPECT_EQ(gems(), before + 80);
}

// The game has ended before the store could tell it; or before it heard the server.
TEST_F(Orders, AreFoundAndToldAtTheNextLogin) {
    const int before = gems();
    pay(order());
    pay(order());
    server.restart();
    player.logIn("one");
    confirm(player);
    EXPECT_EQ(player.all<GC_Pay_Balance_Rspd>().size(), 2u) << "one answer for each";
    EXPECT_EQ(gems(), before + 160);
    // That answer never came: he has paid, and wants to see for what.
    player.logIn("one");
    const GC_Pay_Balance_Rspd again = confirm(player);
    EXPECT_EQ(again.errorCode, 0);
    EXPECT_FALSE(again.itemList.empty());
    EXPECT_EQ(player.all<GC_Pay_Balance_Rspd>().size(), 2u);
    EXPECT_EQ(gems(), before + 160) << "nothing is given twice";
    player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst());  // he plays on
    player.logIn("one");
    EXPECT_EQ(confirm(player).error<EPayError>(), EPayError::NotPaid);
}

// The store's news never come, and his game has asked for them long enough.
TEST_F(Orders, ComeWithAHeartbeatUntilHeHasHeardIt) {
    const int before = gems();
    pay(order());
    const auto receiptsAt = [&](int beat) {
        player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst{.heartbeat = beat});
        return player.all<GC_Pay_Balance_Rspd>().size();
    };
    EXPECT_EQ(receiptsAt(0), 1u);
    EXPECT_EQ(receiptsAt(0), 1u) << "the first answer was lost";
    EXPECT_EQ(receiptsAt(1), 0u);
    EXPECT_EQ(gems(), before + 80);

    // The answer that told of one is lost, while he buys another and sees it.
    pay(order());
    EXPECT_EQ(receiptsAt(1), 1u);
    const GC_Pay_Order_Rspd next = order();
    EXPECT_EQ(confirm(player, pay(next), next.productId).errorCode, 0);
    EXPECT_EQ(receiptsAt(1), 1u) << "the one that he hasn't seen";
    EXPECT_EQ(receiptsAt(2), 0u);
    EXPECT_EQ(gems(), before + 240);

    // His game ends before that answer, starts anew, and asks by itself. It counts from the beginning again.
    pay(order());
    EXPECT_EQ(receiptsAt(0), 1u);
    server.restart();
    player.logIn("one");
    EXPECT_EQ(confirm(player).errorCode, 0);
    EXPECT_EQ(receiptsAt(0), 0u) << "he has seen it";
}

TEST_F(Orders, AnswerLetterForLetterTheSameAgain) {
    const int before = gems();
    const GC_Pay_Order_Rspd first = order();
    const std::string content = Codec::EncodeRequest(confirmation(pay(first), first.productId));
    for (int times = 0; times < 3; ++times) {
        player.post(CG_Pay_Balance_Rqst::wCmd, content);
        ASSERT_TRUE(player.last<GC_Pay_Balance_Rspd>());
        EXPECT_EQ(player.last<GC_Pay_Balance_Rspd>()->errorCode, 0);
        if (times == 1) server.restart();
    }
    EXPECT_EQ(gems(), before + 80);
}

// Two share a phone, which remembers the payment of the one who has left.
TEST_F(Orders, BringTheGoodsToWhoeverPaid) {
    const int before = gems();
    const GC_Pay_Order_Rspd first = order();
    const std::string proof = pay(first);
    Caller other(*server, "other");
    const int others = gems(other);
    EXPECT_EQ(confirm(other, proof, first.productId).error<EPayError>(), EPayError::SettledBefore);
    EXPECT_EQ(gems(other), others);
    player.logIn("one");
    EXPECT_EQ(gems(), before + 80);
    EXPECT_EQ(confirm(player).purchase, proof) << "he sees what came";
    EXPECT_EQ(gems(), before + 80);
}

TEST_F(Orders, AreRefusedBeforeThePlayerPaysAndNeverAfter) {
    for (const int shopId : {0, -1, 10001, 30014, 99999}) EXPECT_NE(order(shopId).errorCode, 0) << shopId;
    EXPECT_NE(order(suppliesForSubscribers).errorCode, 0);
    EXPECT_NE(order(promotion).errorCode, 0) << "no new rank";

    const GC_Pay_Order_Rspd one = order(supplies), two = order(supplies);
    ASSERT_EQ(two.errorCode, 0);
    const std::string first = pay(one), second = pay(two);
    EXPECT_EQ(confirm(player, first, one.productId).errorCode, 0);
    EXPECT_NE(order(supplies).errorCode, 0) << "one a week";
    EXPECT_EQ(confirm(player, second, two.productId).errorCode, 0) << "he has paid for it";
    server->pass(7 * day);
    const GC_Pay_Order_Rspd late = order(supplies);
    ASSERT_EQ(late.errorCode, 0);
    server->pass(7 * day);
    EXPECT_EQ(confirm(player, pay(late), late.productId).errorCode, 0);
    EXPECT_EQ(order(supplies).errorCode, 0) << "it counts for the week in which it was ordered";
}

TEST_F(Orders, BringEachRuneThoughHisPouchIsFull) {
    player.debug("runes 100");
    const auto runes = [&] {
        const RuneData own = player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).runeData;
        return own.spriteGreen + own.spriteRed + own.spriteBlue + own.spriteYellow;
    };
    const int before = runes();
    const GC_Pay_Order_Rspd one = order(supplies);
    EXPECT_EQ(confirm(player, pay(one), one.productId).errorCode, 0);
    EXPECT_EQ(runes(), before + 400);
}

// The store's news got lost, he sees the offer still there, and taps once more.
TEST_F(Orders, NobodyPaysTwiceForWhatIsSoldOnce) {
    pay(order(supplies));
    EXPECT_NE(order(supplies).errorCode, 0);
    ASSERT_TRUE(player.last<GC_Pay_Balance_Rspd>()) << "here it is";
    EXPECT_EQ(player.last<GC_Pay_Balance_Rspd>()->shopId, supplies);
    EXPECT_FALSE(player.last<GC_Pay_Balance_Rspd>()->itemList.empty());
    EXPECT_EQ(confirm(player).error<EPayError>(), EPayError::NotPaid) << "nothing is left";
}

TEST_F(Orders, ANewRankBringsAPackageForTwoDays) {
    player.debug("cup 40");
    const auto offer = [&] { return player.ask<GC_Shop_Data_Rspd>(CG_Shop_Data_Rqst()).rankPromote; };
    ASSERT_EQ(offer().opening, 1);
    EXPECT_EQ(offer().rank, 2);
    const GC_Pay_Order_Rspd first = order(promotion);
    const GC_Pay_Balance_Rspd settled = confirm(player, pay(first), first.productId);
    EXPECT_NE(settled.chestId, 0);
    EXPECT_GT(settled.itemList.size(), 3u);
    EXPECT_EQ(offer().opening, 0);
    EXPECT_NE(order(promotion).errorCode, 0) << "one for each rank";
    player.debug("cup 60");
    EXPECT_EQ(offer().opening, 1) << "another rank, another package";
    const GC_Pay_Order_Rspd late = order(promotion);
    server->pass(hour);
    player.debug("cup 90");
    EXPECT_EQ(confirm(player, pay(late), late.productId).errorCode, 0);
    EXPECT_EQ(offer().opening, 1) << "that was for the rank before";
    EXPECT_EQ(order(promotion).errorCode, 0);
    server->pass(2 * day);
    EXPECT_EQ(offer().opening, 0);
    EXPECT_NE(order(promotion).errorCode, 0);
}

// Tables that somebody works on while players buy.
class DesignersDesk {
  public:
    DesignersDesk() {
        for (const char* part : {"content/tables", "content/texts", "server/data"})
            std::filesystem::copy(sourceDir() + "/" + part, folder + "/" + part,
                                  std::filesystem::copy_options::recursive);
    }
    ~DesignersDesk() { std::filesystem::remove_all(folder); }
    void takeOut(const std::string& table, int row) {
        m_table = folder + "/" + table + ".csv";
        m_before = engine::Files::read(m_table).value();
        const size_t begin = m_before.find("\n" + std::to_string(row) + ",") + 1;
        std::string rest = m_before;
        std::ofstream(m_table) << rest.erase(begin, m_before.find('\n', begin) + 1 - begin);
    }
    void putBack() { std::ofstream(m_table) << m_before; }
    const std::string folder = makeFolder();

  private:
    static std::string makeFolder() {
        const std::string path = testing::TempDir() + "/desk_" + std::to_string(getpid());
        for (const char* part : {"/content", "/server"}) std::filesystem::create_directories(path + part);
        return path;
    }
    std::string m_table, m_before;
};

// He has paid, and what he paid for, or a part of it, isn't in the tables just then. His game heard nothing of the
// payment, and he goes on buying and calling off.
TEST(WaitingOrders, ComeOnceTheTablesHaveThemAgain) {
    constexpr int noonBag = 30011, cardSupply = 30016, crystalChest = 10107, rareCard = 12;
    struct Case {
        int shopId;
        const char* table;
        int row;
    };
    for (const Case& one :
         {Case{20003, "content/tables/shop_mobile", 20003}, Case{supplies, "server/data/packages", supplies},
          Case{noonBag, "content/tables/chest_mobile", crystalChest},
          Case{cardSupply, "content/tables/item_mobile", rareCard}}) {
        SCOPED_TRACE(one.table);
        DesignersDesk desk;
        const engine::StoreLedger ledger{desk.folder + "/ledger"};
        server::Options options = TestServer::options();
        options.content = desk.folder + "/content";
        options.data = desk.folder + "/server/data";
        options.ledger = ledger.file();
        TestServer server(options);
        Caller player(server, "one");
        const auto order = [&](int shopId) {
            return player.ask<GC_Pay_Order_Rspd>(CG_Pay_Order_Rqst{.shopId = shopId});
        };
        const auto receipts = [&](int beat) {
            std::vector<int> rows;
            player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst{.heartbeat = beat});
            for (const GC_Pay_Balance_Rspd& receipt : player.all<GC_Pay_Balance_Rspd>()) rows.push_back(receipt.shopId);
            return rows;
        };
        const GC_Pay_Order_Rspd waiting = order(one.shopId);
        desk.takeOut(one.table, one.row);
        ledger.add({waiting.gameOrderId, waiting.productId, "proof"});
        const GC_Pay_Balance_Rspd notYet =
            player.ask<GC_Pay_Balance_Rspd>(CG_Pay_Balance_Rqst{.purchase = "proof", .productId = waiting.productId});
        EXPECT_EQ(notYet.error<EPayError>(), EPayError::NotPaid) << "so his game keeps the proof";
        EXPECT_NE(order(one.shopId).errorCode, 0) << "he would pay for nothing";

        for (int calledOff = 0; calledOff < 60; ++calledOff) ASSERT_EQ(order(fewGems).errorCode, 0);
        const GC_Pay_Order_Rspd other = order(fewGems);
        ledger.add({other.gameOrderId, other.productId, "another proof"});
        EXPECT_EQ(receipts(1), std::vector{fewGems});

        desk.putBack();
        ASSERT_EQ(receipts(2), std::vector{one.shopId});
        EXPECT_FALSE(player.last<GC_Pay_Balance_Rspd>()->itemList.empty());
        EXPECT_EQ(receipts(3), std::vector<int>{});
    }
}

}  // namespace
