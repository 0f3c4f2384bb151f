#pragma once

#include "common/messages/payment.h"
#include "engine/sdk/store_ledger.h"
#include "tests/server/test_client.h"

// A player who buys with real money, and the store's record of the payments.
struct Shopper : testing::Test {
    static constexpr int oneDay = 86400;
    engine::StoreLedger ledger{testing::TempDir() + "/shopper_" + std::to_string(getpid())};
    RestartableServer server{ledger.file()};
    TestClient player{*server, "one"};

    Shopper() { std::filesystem::remove(ledger.file()); }
    ~Shopper() override { std::filesystem::remove(ledger.file()); }

    GC_Pay_Order_Rspd order(int shopId) {
        CG_Pay_Order_Rqst request;
        request.shopId = shopId;
        return player.ask<GC_Pay_Order_Rspd>(request);
    }
    GC_Pay_Balance_Rspd pay(const GC_Pay_Order_Rspd& order) {
        CG_Pay_Balance_Rqst request;
        request.purchase = "proof " + order.gameOrderId;
        request.productId = order.productId;
        EXPECT_TRUE(ledger.add({order.gameOrderId, order.productId, request.purchase}));
        return player.ask<GC_Pay_Balance_Rspd>(request);
    }
    // Returns false if the offer isn't for sale or wasn't delivered.
    bool buy(int shopId) {
        const GC_Pay_Order_Rspd ordered = order(shopId);
        return ordered.errorCode == 0 && pay(ordered).errorCode == 0;
    }
};
