// Purchases with real money and with gems or gold: each is paid, delivered and shown once.
#include "client/account/account_prox.h"
#include "client/activities/activity_proxy.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/payment/goods.h"
#include "client/payment/paying.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/lobby.h"
#include "common/messages/payment.h"
#include "engine/base/hash.h"
#include "engine/files/preference.h"
#include "engine/sdk/store_ledger.h"
#include "tests/play/play_test.h"
#include "tests/server/test_client.h"

namespace {

using Payment = engine::SimulatedSdk::Payment;
// Pack 20001 brings 80 gems, so a delivery shows as exactly 80 more than before. A purchase
// delivered twice would show as 160 and fail the comparisons.
constexpr int gemPack = 20001, gemsInPack = 80;
// The tests read this preference straight from the device to see whether the client still holds an
// unconfirmed payment. Empty text means that none is left.
constexpr engine::Preference<std::string> payData{"PayData"};

// The checks compare three separate accounts of a purchase: the client's own numbers, the server's
// numbers and the ledger of the simulated store. A purchase is right when all of them agree, as
// each can go wrong while the others look fine.
class Purchases : public PlayTest {
  protected:
    // Use this when a test begins in the lobby. It waits for the shop's data, because the tests
    // read offers from `shopDatas` right after it. Tests that need the login screen call start()
    // instead.
    void startGame(const TestGame::Options& options = {}) {
        start(options);
        ASSERT_TRUE(game().enterGame());
        ASSERT_TRUE(happensSoon([] { return ShopProxy::inst().shopDatas.severData; }))
            << "a login must bring the shop's data";
        game().run(0.5);
    }
    // Returns a reference to the live data, so copy a number before the purchase if it is to be
    // compared afterwards.
    static gameData& player() { return gameDataPorx::inst()._data; }
    // Opens a connection of its own as the same player, so the number comes from the server and
    // not from what the client believes.
    int readGemsOnServer() { return connectAsSamePlayer(game()).data().gem; }
    // Reads the ledger anew at each call. The ledger outlives the process: payments made in
    // runInOtherProcess() are found by the test that started it.
    static size_t countPayments() { return engine::StoreLedger().payments().size(); }
};

// ---- Real money

struct StoreOutcome {
    // Becomes the end of the test's name, where GoogleTest allows only letters, digits and
    // underscores.
    const char* name;
    Payment payment;
    // Whether the store takes the money, which is independent of what it reports: an unreported
    // payment is paid, too.
    bool isPaid;
    friend void PrintTo(const StoreOutcome& one, std::ostream* out) { *out << one.name; }
};
class StorePurchase : public Purchases, public testing::WithParamInterface<StoreOutcome> {};

// Orders twice under one behaviour of the store, checks money and goods, and then buys once more
// under normal conditions. The last purchase shows that the first one left nothing behind that
// blocks the shop.
TEST_P(StorePurchase, DeliversOnlyWhatIsPaidFor) {
    startGame();
    const int before = player().gems;
    // Must be set before the order, since the simulated store acts on it when the payment is made.
    engine::SimulatedSdk::choices().payment = GetParam().payment;
    ShopSys::inst().RechargeBuy(gemPack, E_OrderFrom::NONE);
    // No frame runs between the two calls, so the second order comes before the client can have
    // heard anything about the first.
    ShopSys::inst().RechargeBuy(gemPack, E_OrderFrom::NONE);  // a second, impatient tap
    game().run(12);
    EXPECT_EQ(countPayments(), GetParam().isPaid ? 1u : 0u)
        << "the player must pay exactly once, and only if the store took the money";
    EXPECT_EQ(player().gems, before + (GetParam().isPaid ? gemsInPack : 0));
    EXPECT_EQ(readGemsOnServer(), player().gems);
    game().run(60);
    EXPECT_EQ(payData.get(), "") << "no unconfirmed payment may be left";
    // Counts the confirmation requests, and counts again a minute later. An equal number shows
    // that the client has stopped asking once nothing is left to confirm.
    const int asked = game().server().requestCount(CG_Pay_Balance_Rqst::wCmd);
    game().run(60);
    EXPECT_EQ(game().server().requestCount(CG_Pay_Balance_Rqst::wCmd), asked);
    // The next purchase works, too.
    engine::SimulatedSdk::choices().payment = Payment::Done;
    const int now = player().gems;
    ShopSys::inst().RechargeBuy(gemPack, E_OrderFrom::NONE);
    // The first part may have ended without goods, so this compares with the number read just
    // before the new order: 50 gems must become 130, or 130 must become 210.
    EXPECT_TRUE(happensSoon([&] { return player().gems == now + gemsInPack; }));
}

// In "Unheard" the money is taken but the client isn't told, and in "Doubled" it is told twice.
// Both must end with one payment and 80 gems.
INSTANTIATE_TEST_SUITE_P(Payments, StorePurchase,
                         testing::Values(StoreOutcome{"Done", Payment::Done, true},
                                         StoreOutcome{"Refused", Payment::Canceled, false},
                                         StoreOutcome{"Hanging", Payment::Unanswered, false},
                                         StoreOutcome{"Unheard", Payment::Unreported, true},
                                         StoreOutcome{"Doubled", Payment::ReportedTwice, true}),
                         [](const auto& info) { return std::string(info.param.name); });

// The goods are late, so the player taps again. The store must not ask for a second payment.
TEST_F(Purchases, AnImpatientBuyerPaysOnce) {
    startGame();
    const int before = player().gems;
    // A share of 1 with `times` 1 delays just the first confirmation. It takes 5 seconds, so the
    // second order after 4 seconds falls into the wait.
    game().server().injectFaults(
        {.delayShare = 1, .delaySeconds = 5, .command = CG_Pay_Balance_Rqst::wCmd, .times = 1});
    ShopSys::inst().RechargeBuy(gemPack, E_OrderFrom::NONE);
    game().run(4);
    ShopSys::inst().RechargeBuy(gemPack, E_OrderFrom::NONE);
    ASSERT_TRUE(happensSoon([&] { return player().gems == before + gemsInPack; }));
    // Leaves time for a second payment to appear in the ledger. Without it, the count could be
    // right merely because it was read too early.
    game().run(5);
    EXPECT_EQ(countPayments(), 1u);
}

// The goods are late. The player orders them again, and then something else.
TEST_F(Purchases, AnImpatientBuyerStillGetsTheNextPurchase) {
    constexpr int largerPack = 20002, gemsInLargerPack = 450;
    startGame();
    const int before = player().gems;
    ShopSys::inst().RechargeBuy(gemPack, E_OrderFrom::NONE);
    // The payment must be in the ledger before the messages are held back, since the test is about
    // goods that are late and not about a payment that is.
    ASSERT_TRUE(happensSoon([] { return countPayments() == 1; }));
    // Holds the client's messages back until ResetQueueMsg() below, so both further orders are
    // placed while the first pack is outstanding.
    NetManager::inst().SleepHttp(60);
    // The larger pack is ordered first, then the pack that is already paid. The first needs a
    // payment of its own, the second must not cause one.
    for (const int pack : {largerPack, gemPack}) {
        game().run(4);
        ShopSys::inst().RechargeBuy(pack, E_OrderFrom::NONE);
    }
    NetManager::inst().ResetQueueMsg();
    game().run(12);
    // Three orders, but two payments: the repeated order of the small pack is covered by the
    // first. The gems rise by 80 + 450 = 530.
    EXPECT_EQ(countPayments(), 2u);
    EXPECT_EQ(player().gems, before + gemsInPack + gemsInLargerPack);
}

// The first part of the parameter is the request whose replies go wrong, the second is the way in
// which they do.
class PaymentWithReplyFaults : public Purchases, public testing::WithParamInterface<std::tuple<int, ReplyFault>> {};

TEST_P(PaymentWithReplyFaults, IsTakenAndDeliveredOnce) {
    startGame();
    const auto& [command, fault] = GetParam();
    const int before = player().gems;
    // A copy, as the parameter is constant and the same fault is used for both requests. Only the
    // command is filled in here.
    server::InjectedFaults faults = fault.faults;
    faults.command = command;
    game().server().injectFaults(faults);
    ShopSys::inst().RechargeBuy(gemPack, E_OrderFrom::NONE);
    game().run(fault.seconds);
    // Empty faults restore a good connection, so what follows tests the recovery and not the
    // fault.
    game().server().injectFaults({});
    // If the order failed, the store may not have been asked at all. The client gets 30 seconds to
    // go on by itself, and only then does the player tap again. With a payment in the ledger the
    // wait is skipped and nothing is ordered, as that could hide a lost delivery.
    if (countPayments() == 0 && !happensSoon([] { return countPayments() > 0; }, 30))
        ShopSys::inst().RechargeBuy(gemPack, E_OrderFrom::NONE);
    // Both must hold at the same moment: the gems are there, and the client has dropped the
    // payment from its store.
    EXPECT_TRUE(happensSoon([&] { return player().gems == before + gemsInPack && payData.get().empty(); }, 60));
    // A late repetition of a request could still deliver or charge twice, so the counts are read
    // after some more time.
    game().run(10);
    EXPECT_EQ(countPayments(), 1u);
    EXPECT_EQ(readGemsOnServer(), before + gemsInPack);
}

// Runs each fault once for the order and once for the confirmation.
INSTANTIATE_TEST_SUITE_P(Replies, PaymentWithReplyFaults,
                         testing::Combine(testing::Values(CG_Pay_Order_Rqst::wCmd, CG_Pay_Balance_Rqst::wCmd),
                                          replyFaults()),
                         [](const auto& info) {
                             // Both commands meet the same faults, so the command must be part of
                             // the name to keep the names unique.
                             const bool isOrder = std::get<0>(info.param) == CG_Pay_Order_Rqst::wCmd;
                             return std::string(isOrder ? "Order" : "Payment") + std::get<1>(info.param).name;
                         });

// The game is killed after the payment, before the store reports it.
TEST_F(Purchases, PaidGoodsArriveAtTheNextStartAfterACrash) {
    const std::string home = folder();
    // The crash needs a process of its own, as it ends the whole process. The shared folder
    // carries the player and the payment over to the game started below.
    ASSERT_TRUE(TestGame::runInOtherProcess([&] {
        TestGame game({.folder = home});
        if (!game.enterGame()) return false;
        game.run(1);
        // The store takes the money but doesn't tell the client, so at the time of the crash the
        // ledger knows of the payment and the client doesn't.
        engine::SimulatedSdk::choices().payment = Payment::Unreported;
        ShopSys::inst().RechargeBuy(gemPack, E_OrderFrom::NONE);
        const bool isPaid = game.waitFor([] { return countPayments() == 1; }, 10);
        // _exit skips destructors and exit handlers, so the game can't save or finish anything, as
        // when it is killed. The exit code tells the test whether the payment was made.
        _exit(isPaid ? 0 : 1);
    }));
    startGame({.folder = home});
    // A new player has 50 gems, so 50 + 80 = 130 are expected. The number can't be read
    // beforehand, because the goods may arrive during the login.
    EXPECT_TRUE(happensSoon([&] { return player().gems == 50 + gemsInPack; })) << player().gems;
    EXPECT_EQ(readGemsOnServer(), 50 + gemsInPack);
}

// The store reports the payment while the player is still on the login screen.
TEST_F(Purchases, PaidGoodsOpenNoWindowBeforeTheLobby) {
    constexpr int firstPurchaseOffer = 30002;
    const std::string home = folder();
    ASSERT_TRUE(TestGame::runInOtherProcess([&] {
        TestGame game({.folder = home});
        if (!game.enterGame()) return false;
        game.runDebugCommands({"cup 90"});
        game.run(1);
        engine::SimulatedSdk::choices().payment = Payment::Unreported;
        ShopSys::inst().RechargeBuy(firstPurchaseOffer, E_OrderFrom::NONE);
        const bool isPaid = game.waitFor([] { return countPayments() == 1; }, 10);
        _exit(isPaid ? 0 : 1);
    }));
    // start() and not startGame(), which would go on to the lobby. The test must stop at the login
    // screen.
    TestGame& game = start({.folder = home});
    ASSERT_TRUE(game.waitFor("NoticeView") && game.tap("NoticeView/cover"));
    ASSERT_TRUE(game.waitFor("PolicyLoginView"));
    // Raises the store's report by hand, at a moment that the test chooses. Its text is the
    // purchase from the ledger, then "::", then the product. The ledger's first entry is the
    // payment made in the other process.
    EventCtrl::inst().TriggerEvent(GameEventType::SDKEvent::PayFinish,
                                   engine::StoreLedger().payments().at(0).purchase + "::halfboard.first_charge.99");
    game.run(20);
    // Neither the offer's window nor a tip may appear during these 20 seconds on the login screen.
    EXPECT_FALSE(game.shows("DaillyOfferView") || game.shows("FloatTipsView"));
    ASSERT_TRUE(game.enterGame());
    // The window is only put off: it must open once the player is in the lobby.
    EXPECT_TRUE(game.waitFor("DaillyOfferView", 15));
}

// Payments stay stored until the server confirms them, also those of another player on the device.
TEST_F(Purchases, UnconfirmedPaymentsStayStoredOnTheDevice) {
    startGame();
    // An entry in the usual form of purchase, "::" and product, which isn't confirmed during the
    // test. It is set after the login, so it is there when the new purchase is stored and removed.
    payData.set("made up::halfboard.gems.80SlZllMrjnMjfVxyNZbroken");
    // This report lacks the "::" and the product. It must not be stored, as the exact comparison
    // at the end shows.
    EventCtrl::inst().TriggerEvent(GameEventType::SDKEvent::PayFinish, std::string("without a product"));
    const int before = player().gems;
    ShopSys::inst().RechargeBuy(gemPack, E_OrderFrom::NONE);
    EXPECT_TRUE(happensSoon([&] { return player().gems == before + gemsInPack; }));
    game().run(1);
    // The new payment is confirmed and gone, while the entry from before is unchanged, to the
    // letter.
    EXPECT_EQ(payData.get(), "made up::halfboard.gems.80SlZllMrjnMjfVxyNZbroken")
        << "unconfirmed payments must be kept";
}

TEST_F(Purchases, APaymentConfirmedDuringAFightOpensNoWindow) {
    constexpr int firstPurchaseOffer = 30002;
    startGame();
    game().runDebugCommands({"cup 90"});
    game().run(1);
    const int before = player().gems;
    // Setting the flag stands in for a real fight, which would take far longer. It is set before
    // the order, so the confirmation finds it.
    BattleMainSys::inst().m_IsInbattle = true;
    ShopSys::inst().RechargeBuy(firstPurchaseOffer, E_OrderFrom::NONE);
    // The goods must arrive during the fight all the same. Waiting for them also makes the next
    // check meaningful, since before the delivery there would be no window in any case.
    ASSERT_TRUE(happensSoon([&] { return player().gems > before; }));
    game().run(1);
    EXPECT_FALSE(uiWindowManager::inst().IsAlreadyShowed("DaillyOfferView"));
    BattleMainSys::inst().m_IsInbattle = false;
}

// The server doesn't confirm a payment, and another player logs in on the device.
TEST_F(Purchases, ThePayingPlayerGetsTheGoodsThoughAnotherLogsIn) {
    startGame();
    // Kept as a copy, because getUId() returns another id as soon as the other player has logged
    // in.
    const std::string payer = AccountProx::inst().getUId();
    // Logs out through the settings and enters the game again with the given login. Its assertions
    // leave only the lambda, so the callers wrap it in ASSERT_NO_FATAL_FAILURE to stop the test as
    // well.
    const auto changePlayer = [&](engine::SimulatedSdk::Login login) {
        // Chosen before the log-out, as the next login already uses it.
        engine::SimulatedSdk::choices().login = login;
        ASSERT_TRUE(game().openSettings() && game().tap("SettingView/loginOutBtn"));
        game().run(0.5);
        if (game().shows("MsgBoxView")) game().tap("MsgBoxView/double_okBtn");  // a guest must confirm the log-out
        ASSERT_TRUE(happensSoon([&] { return !game().shows("MainView"); }));
        ASSERT_TRUE(game().enterGame());
        game().run(3);
    };
    const int before = player().gems;
    // Refuses the confirmations until the faults are cleared below, so the payment is still stored
    // when the second player enters.
    game().server().injectFaults({.refuseShare = 1, .command = CG_Pay_Balance_Rqst::wCmd});
    ShopSys::inst().RechargeBuy(gemPack, E_OrderFrom::NONE);
    ASSERT_TRUE(happensSoon([] { return !payData.get().empty(); }));
    ASSERT_NO_FATAL_FAILURE(changePlayer(engine::SimulatedSdk::Login::ChatAccount));
    ASSERT_NE(AccountProx::inst().getUId(), payer);
    game().server().injectFaults({});
    // The client of the second player gets the stored payment confirmed. The entry disappears, but
    // the goods belong to the payer, so the gems on the screen stay as they are.
    EXPECT_TRUE(happensSoon([] { return payData.get().empty(); }, 30));
    EXPECT_EQ(player().gems, before) << "the second player must not get the first one's gems";
    ASSERT_NO_FATAL_FAILURE(changePlayer(engine::SimulatedSdk::Login::Guest));
    ASSERT_EQ(AccountProx::inst().getUId(), payer);
    // The payer finds the gems after logging in again, though the confirmation came while someone
    // else was playing.
    EXPECT_TRUE(happensSoon([&] { return player().gems == before + gemsInPack; }));
}

TEST_F(Purchases, ANewItemIsMarkedInTheListOfBoughtItems) {
    startGame();
    // A copy, so that it stays valid if the purchase changes the list of packages.
    const LimitedTimePackage package = ActivityProxy::inst().data.LimitedTimePackageData->packageList.at(0);
    ShopSys::inst().RechargeBuy(package.shopId, E_OrderFrom::NONE);
    EXPECT_TRUE(showsSoon("OpenBoxView/ItemList/1/newTxt"));
    EXPECT_FALSE(game().shows("NewItemTipView")) << "the list has presented the item already";
}

TEST_F(Purchases, ShowThePricesOfTheStore) {
    startGame();
    const ShopProxy& shop = ShopProxy::inst();
    EXPECT_EQ(shop.GetProductPriceStr(gemPack, 600), "$0.99");
    // Without a price from the store the given amount is shown, in hundredths of a dollar: 600
    // becomes "$6.00".
    EXPECT_EQ(shop.GetProductPriceStr(10001, 600), "$6.00") << "the store has no price for this product";
    // The number is also in hundredths here, and the factor 5 isn't applied: 2500 gives "25.00".
    EXPECT_EQ(shop.GetOriginPriceStr(10001, 2500, 5), "25.00");
    const struct {
        // `price` is the store's text, and `before` is its number times 5 with two decimals: 4.99
        // * 5 = 24.95. The last of two different separators marks the decimals, so "1.200,50" is
        // 1200.50 and gives 6002.50. A single comma before three digits separates thousands, one
        // before two digits the decimals. Text without a number falls back to the given 100
        // hundredths, which is "1.00".
        const char *price, *before;
    } cases[] = {{"US$4.99", "24.95"},  {"4.99 USD", "24.95"}, {"25 kr", "125.00"},     {"1.200,50 €", "6002.50"},
                 {"¥1,200", "6000.00"}, {"4,99 €", "24.95"},   {"free of cost", "1.00"}};
    for (const auto& one : cases) {
        engine::Json prices = engine::Json::object();
        prices.set("halfboard.gems.80", one.price);
        // The store's prices arrive as JSON from product to price, encoded as Base64. Each round
        // replaces the price of the same product.
        EventCtrl::inst().TriggerEvent(GameEventType::SDKEvent::AllProductPrice, engine::toBase64(prices.dump()));
        EXPECT_EQ(shop.GetProductPriceStr(gemPack, 600), one.price);
        EXPECT_EQ(shop.GetOriginPriceStr(gemPack, 100, 5), one.before) << one.price;
    }
}

// ---- Gems and gold

class PurchaseWithReplyFaults : public Purchases, public testing::WithParamInterface<ReplyFault> {};

TEST_P(PurchaseWithReplyFaults, IsPaidAndDeliveredOnce) {
    startGame();
    // Together with the 50 gems of a new player this makes the 150 from which the price is
    // subtracted below.
    game().runDebugCommands({"gem 100"});
    const int gold = player().coin;
    // A copy, since the amounts are still needed after the purchase, when the shop's data may have
    // been replaced.
    const ShopCoinItem pack = ShopProxy::inst().shopDatas.goldShopData.value().coinList[0];
    ShopSys::inst().ShowShopInfoView(pack.shopId, pack.itemId, E_ShopOrderType::GOLD, pack.count, pack.currencyValue,
                                     pack.currencyType, 0);
    game().run(0.5);
    server::InjectedFaults faults = GetParam().faults;
    faults.command = CG_Shop_Buy_Rqst::wCmd;
    game().server().injectFaults(faults);
    ASSERT_TRUE(game().tap("ShopInfoView/goldBuyBtn"));
    // The result isn't asserted, as it doesn't matter whether the button can still be tapped. What
    // matters is that the price is paid once.
    game().tap("ShopInfoView/goldBuyBtn");  // a second, impatient tap
    game().run(GetParam().seconds);
    // Ends the faults, so that the client can complete the purchase within the time allowed below.
    game().server().injectFaults({});
    EXPECT_TRUE(happensSoon([&] { return player().coin == gold + pack.count; }, 30)) << player().coin - gold;
    EXPECT_EQ(player().gems, 150 - pack.currencyValue);
    EXPECT_EQ(readGemsOnServer(), player().gems);
    EXPECT_TRUE(happensSoon([&] { return !game().shows("ShopInfoView"); }));
}

INSTANTIATE_TEST_SUITE_P(Replies, PurchaseWithReplyFaults, replyFaults(), replyFaultName);

TEST_F(Purchases, GoldCanBeBoughtAgainImmediately) {
    startGame();
    game().runDebugCommands({"gem 100"});
    const int gold = player().coin;
    const ShopCoinItem pack = ShopProxy::inst().shopDatas.goldShopData.value().coinList[0];
    // Unlike two taps in one window, a window opened anew means a new purchase. The second follows
    // 0.3 seconds after the first, and both must be delivered, so the gold rises by twice the
    // pack.
    for (int times = 0; times < 2; ++times) {
        ShopSys::inst().ShowShopInfoView(pack.shopId, pack.itemId, E_ShopOrderType::GOLD, pack.count,
                                         pack.currencyValue, pack.currencyType, 0);
        game().run(0.5);
        ASSERT_TRUE(game().tap("ShopInfoView/goldBuyBtn"));
        game().run(0.3);
    }
    EXPECT_TRUE(happensSoon([&] { return player().coin == gold + 2 * pack.count; })) << player().coin - gold;
}

TEST_F(Purchases, AChestThatArrivesLateLeavesTheNextOfferOpen) {
    startGame();
    game().runDebugCommands({"gem 5000", "cup 900"});
    game().closePopups();
    const auto showOffer = [](size_t position) {
        const ShopChestItem chest = ShopProxy::inst().shopDatas.chestShopData.value().chestList.at(position);
        ShopSys::inst().ShowBoxInfoView({.shopId = chest.shopId,
                                         .itemId = chest.itemId,
                                         .isBuy = true,
                                         .currencyType = chest.currencyType,
                                         .price = chest.currencyValue});
    };
    const int gems = player().gems;
    // Holds the messages back, so the first chest is still outstanding when its window is closed
    // and the next one opens.
    NetManager::inst().SleepHttp(60);
    showOffer(0);
    game().run(0.5);
    ASSERT_TRUE(game().tap("BoxInfoView/buyBtn") && game().tap("BoxInfoView/boxClose"));
    game().run(0.5);
    showOffer(1);
    // Lets the first purchase go through only now, with the window of the second chest on the
    // screen.
    NetManager::inst().ResetQueueMsg();
    // The falling gems show that the first purchase has been settled. Only then does the open
    // window prove anything.
    ASSERT_TRUE(happensSoon([&] { return player().gems < gems; }));
    game().run(0.5);
    EXPECT_TRUE(game().shows("BoxInfoView"));
}

TEST_F(Purchases, TheNextAvatarCanBeBoughtBeforeTheFirstIsDelivered) {
    startGame();
    game().runDebugCommands({"gem 5000", "coin 50000", "cup 2000"});
    game().closePopups();
    ASSERT_TRUE(game().tap("MainView/botomlist/0"));
    game().run(4);
    const std::vector<ShopHeadItem> avatars = ShopProxy::inst().shopDatas.avatarData.value().items;
    ASSERT_GE(avatars.size(), 2u);
    // Delays the first unlocking by a second, which is enough to close its window and open that of
    // the next avatar.
    game().server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1, .command = CG_User_UnlockHead_Rqst::wCmd, .times = 1});
    const auto owns = [&](size_t avatar) { return ItemProxy::inst().CheckHavingItem(avatars[avatar].headId); };
    ShopSys::inst().ShowShopAvatarInfoView(avatars[0]);
    game().run(0.3);
    // A reply made up by the test: it reports the avatar as unlocked, though it hasn't been bought
    // and isn't among the player's items. The window must close on the reply alone.
    GC_User_UnlockHead_Rspd early;
    early.head = avatars[0].headId;
    EventCtrl::inst().ServerRspd(early);
    EXPECT_FALSE(game().shows("ShopAvatarInfoView")) << "the reply may come before the avatar";
    // The reply has delivered nothing, so the same avatar can be opened again and is now really
    // bought.
    ShopSys::inst().ShowShopAvatarInfoView(avatars[0]);
    game().run(0.3);
    ASSERT_TRUE(game().tap("ShopAvatarInfoView/BuyBtn") && game().tap("ShopAvatarInfoView/CloseBtn"));
    ShopSys::inst().ShowShopAvatarInfoView(avatars[1]);
    // The first avatar arrives while the window shows the second. The button must still work
    // afterwards, which the next tap checks.
    ASSERT_TRUE(happensSoon([&] { return owns(0); }));
    ASSERT_TRUE(game().tap("ShopAvatarInfoView/BuyBtn"));
    EXPECT_TRUE(happensSoon([&] { return owns(1) && !game().shows("ShopAvatarInfoView"); }));
}

// A purchase that can't be repeated. Its window must not offer it again.
struct SinglePurchase {
    const char* name;
    int command;  // the request whose reply confirms the purchase
    const char *window, *button;
    // A plain function pointer, so the lambdas below can't capture anything. They read the shop's
    // data when called, as there is none yet when the parameters are created.
    void (*open)();
    friend void PrintTo(const SinglePurchase& one, std::ostream* out) { *out << one.name; }
};
class ReopenedOffer : public Purchases, public testing::WithParamInterface<SinglePurchase> {};

TEST_P(ReopenedOffer, ClosesWhenTheFirstPurchaseIsConfirmed) {
    startGame();
    game().runDebugCommands({"gem 5000", "coin 50000", "runes 500", "cup 2000"});
    game().run(4);
    game().closePopups();
    const SinglePurchase& offer = GetParam();
    // The reply takes 2 seconds. Closing and reopening the window takes about 0.6, so the window
    // is open again when the purchase is confirmed.
    game().server().injectFaults({.delayShare = 1, .delaySeconds = 2, .command = offer.command, .times = 1});
    offer.open();
    game().run(0.5);
    ASSERT_TRUE(game().tap(offer.button));
    // The request must have reached the server before the window closes, or there might be no
    // purchase to confirm.
    ASSERT_TRUE(happensSoon([&] { return game().server().requestCount(offer.command) > 0; }));
    game().pressBack();
    game().run(0.3);
    offer.open();
    game().run(0.3);
    // Makes sure that the window did open again. Otherwise the next check would pass without
    // showing anything.
    ASSERT_TRUE(game().shows(offer.window));
    EXPECT_TRUE(happensSoon([&] { return !game().shows(offer.window); }));
}

INSTANTIATE_TEST_SUITE_P(
    Offers, ReopenedOffer,
    testing::Values(
        SinglePurchase{
            "Avatar", CG_User_UnlockHead_Rqst::wCmd, "ShopAvatarInfoView", "ShopAvatarInfoView/BuyBtn",
            [] { ShopSys::inst().ShowShopAvatarInfoView(ShopProxy::inst().shopDatas.avatarData->items.at(0)); }},
        SinglePurchase{"SeasonPass", CG_Pay_Balance_Rqst::wCmd, "MazePassInfoView", "MazePassInfoView/buyBtn",
                       [] { ShopSys::inst().ShowMazePassInfoView(E_OrderFrom::NONE); }}),
    [](const auto& info) { return std::string(info.param.name); });

TEST_F(Purchases, ACardOfferClosesWhenItIsBoughtOrReplaced) {
    startGame();
    game().runDebugCommands({"coin 2000"});
    game().run(5);
    // Opens the first card on offer as it is at that moment and returns a copy, which keeps the
    // hero and price for later comparisons.
    const auto open = [&] {
        const ShopCardItem card = ShopProxy::inst().shopDatas.cardShopData.value().cardList[0];
        ShopSys::inst().ShowShopInfoView(0, card.itemId, E_ShopOrderType::CARD, card.count, card.currencyValue,
                                         card.currencyType, 0);
        game().run(0.5);
        return card;
    };
    const ShopCardItem card = open();
    const int before = ItemProxy::inst().GetItemCount(card.itemId), gold = player().coin;
    game().server().injectFaults({.delayShare = 1, .delaySeconds = 2.9, .command = CG_Shop_Buy_Rqst::wCmd, .times = 1});
    ASSERT_TRUE(game().tap("ShopInfoView/buyBtn"));
    // Waits until the price has been taken, so that the second tap comes after the purchase but
    // possibly before the window closes.
    ASSERT_TRUE(happensSoon([&] { return player().coin == gold - card.currencyValue; }));
    game().tap("ShopInfoView/buyBtn");  // taps again after a long wait
    game().run(0.3);
    EXPECT_EQ(player().coin, gold - card.currencyValue);
    EXPECT_EQ(ItemProxy::inst().GetItemCount(card.itemId), before + card.count);
    // Gold, cards and the offer's own counter must each show one purchase, so the second tap has
    // bought nothing.
    EXPECT_EQ(ShopProxy::inst().shopDatas.cardShopData->cardList[0].buyCount, 1);
    EXPECT_TRUE(happensSoon([&] { return !game().shows("ShopInfoView"); }))
        << "the window must close after the purchase";

    // Opens the window of the card once more, this time to see it replaced while it is open.
    open();
    const auto first = [] { return ShopProxy::inst().shopDatas.cardShopData.value().cardList[0].itemId; };
    // Moves on day by day until the first card is of another hero, at most nine times. The window
    // can only be expected to close when its card is gone.
    for (int day = 0; day < 9 && first() == card.itemId; ++day) {  // the next day's offer may hold the same hero again
        game().runDebugCommands({"time 86400"});
        game().run(4);
        // Asks the server for the offers after the clock has moved, since the client would
        // otherwise go on showing the old ones.
        ShopProxy::inst().GetShopData();
        game().run(1);
    }
    EXPECT_TRUE(happensSoon([&] { return !game().shows("ShopInfoView"); }))
        << "the window must close, as its card is no longer sold";
    EXPECT_EQ(player().coin, gold - card.currencyValue);
}

TEST_F(Purchases, ALateReplyLeavesTheNextOfferOpen) {
    startGame();
    game().runDebugCommands({"coin 2000"});
    game().run(5);
    const auto open = [&](int place) {
        const ShopCardItem card =
            ShopProxy::inst().shopDatas.cardShopData.value().cardList.at(static_cast<size_t>(place));
        ShopSys::inst().ShowShopInfoView(0, card.itemId, E_ShopOrderType::CARD, card.count, card.currencyValue,
                                         card.currencyType, place);
        game().run(0.5);
    };
    open(0);
    const int gold = player().coin;
    // The reply takes 1.5 seconds and opening the next offer 0.5, so the reply finds the second
    // card's window open.
    game().server().injectFaults({.delayShare = 1, .delaySeconds = 1.5, .command = CG_Shop_Buy_Rqst::wCmd, .times = 1});
    ASSERT_TRUE(game().tap("ShopInfoView/buyBtn"));
    game().pressBack();
    open(1);
    ASSERT_TRUE(happensSoon([&] { return player().coin < gold; }));
    // Gives a mistaken closing time to happen after the reply has been handled.
    game().run(2);
    EXPECT_TRUE(game().shows("ShopInfoView"));
}

TEST_F(Purchases, ACardOfferClosesWhenNewCardsComeLate) {
    // With this seed, the new cards are of other heroes.
    startGame({.seed = 1});
    game().runDebugCommands({"gem 500"});
    game().run(5);
    game().server().injectFaults(
        {.delayShare = 1, .delaySeconds = 0.5, .command = CG_Shop_CardRefresh_Rqst::wCmd, .times = 1});
    // Taken before the refresh, so it is the old card that is offered below and compared with the
    // new one.
    const ShopCardItem card = ShopProxy::inst().shopDatas.cardShopData.value().cardList[0];
    ShopProxy::inst().RefreshCardShop();
    // Shorter than the delay of 0.5 seconds: the new cards have been requested but haven't arrived
    // when the player taps.
    game().run(0.1);
    ShopSys::inst().ShowShopInfoView(0, card.itemId, E_ShopOrderType::CARD, card.count, card.currencyValue,
                                     card.currencyType, 0);
    ASSERT_TRUE(game().tap("ShopInfoView/buyBtn"));
    EXPECT_FALSE(game().shows("MsgBoxView")) << "the player must not buy the missing gold for cards that will be gone";
    EXPECT_TRUE(FloatTipsController::inst().IsTipShowing());
    ASSERT_TRUE(
        happensSoon([&] { return ShopProxy::inst().shopDatas.cardShopData->cardList[0].itemId != card.itemId; }));
    EXPECT_TRUE(happensSoon([&] { return !game().shows("ShopInfoView"); }));
}

TEST_F(Purchases, MissingGoldCanBeBoughtForGems) {
    startGame();
    int bought = 0;
    // Offers an item for the given price and taps the button. It returns whether the tap
    // succeeded, and `bought` counts how often the purchase was carried out.
    const auto ask = [&](int currency, int price) {
        ShopSys::inst().ShowSureBuyItemView(
            14, 3, currency, price, [&] { ++bought; }, true);
        game().run(0.5);
        return game().tap("BuyItemSureView/BuyBtn");
    };
    // Currency 2 is gold, and the price is 40 more than the player has. Nothing is bought until
    // the player agrees to pay gems for the difference.
    ASSERT_TRUE(ask(2, player().coin + 40));
    EXPECT_EQ(bought, 0);
    ASSERT_TRUE(showsSoon("MsgBoxView"));
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    EXPECT_TRUE(happensSoon([&] { return bought == 1 && !game().shows("BuyItemSureView"); }));
    // The missing 40 gold cost 2 gems, so 48 of the 50 are left.
    EXPECT_EQ(player().gems, 50 - 2);

    ASSERT_TRUE(ask(17, 1));
    EXPECT_EQ(bought, 2) << "the player has a key";
    // Here the player has too little of a currency that isn't sold for gems. A tip appears,
    // nothing is bought, and the window stays open.
    ASSERT_TRUE(ask(18, 5));
    EXPECT_EQ(bought, 2);
    EXPECT_TRUE(game().shows("FloatTipsView"));
    EXPECT_TRUE(game().shows("BuyItemSureView"));
}

// While a purchase waits for its reply, the shown gold is too high. Gems for the difference wouldn't be enough.
TEST_F(Purchases, MissingGoldIsOnlySoldOnceItsAmountIsKnown) {
    startGame();
    const ShopCardItem card = ShopProxy::inst().shopDatas.cardShopData.value().cardList[0];
    const int first = card.currencyValue;
    ShopSys::inst().ShowShopInfoView(0, card.itemId, E_ShopOrderType::CARD, card.count, first, card.currencyType, 0);
    game().run(0.5);
    // Adds the difference, so that the gold equals the price of the card: with 30 gold and a price
    // of 100, this adds 70.
    game().runDebugCommands({"coin " + std::to_string(first - player().coin)});
    ASSERT_TRUE(happensSoon([&] { return player().coin == first; }));
    NetManager::inst().SleepHttp(1);
    ASSERT_TRUE(game().tap("ShopInfoView/buyBtn"));
    // The client still shows the full gold, so only 20 would seem to be missing. After the
    // purchase the player has none, and the whole `first + 20` is needed. No offer may appear
    // while that is open.
    MsgBoxController::inst().ShowGemBuyCoinTips(EGemBuyCoin::ShopBuyCard, first + 20, {});
    EXPECT_FALSE(game().shows("MsgBoxView"));
    ASSERT_TRUE(happensSoon([&] { return player().coin == 0; }));
    // The same call as before, now that the reply has brought the gold to 0. This time the offer
    // must appear.
    MsgBoxController::inst().ShowGemBuyCoinTips(EGemBuyCoin::ShopBuyCard, first + 20, {});
    EXPECT_TRUE(game().shows("MsgBoxView"));
}

TEST_F(Purchases, APackageIsSummedUpByKind) {
    startGame();
    // Pairs of item id and amount. Gold, id 2, occurs with 100 and with 300, and the result is
    // 300, not 400. For the chest and the head the result holds the id instead of the amount.
    // `others` is 1, though neither 12 nor 99999 has a field of its own here.
    const Goods all = Goods::Of({{2, 100}, {3, 5}, {2, 300}, {16, 40}, {10107, 1}, {50106, 1}, {12, 9}, {99999, 1}});
    EXPECT_EQ(all.gold, 300);
    EXPECT_EQ(all.gems, 5);
    EXPECT_EQ(all.runes, 40);
    EXPECT_EQ(all.chest, 10107);
    EXPECT_EQ(all.head, 50106);
    EXPECT_EQ(all.others, 1);
}

}  // namespace
