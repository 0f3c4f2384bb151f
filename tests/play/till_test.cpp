// Buying with game money and real money: what the player pays for is his once, and he sees it.
#include "client/account/account_prox.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/lobby/battle_main_sys.h"
#include "client/payment/goods.h"
#include "client/payment/paying.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/payment.h"
#include "engine/base/hash.h"
#include "engine/files/preference.h"
#include "engine/sdk/store_ledger.h"
#include "tests/play/play_test.h"
#include "tests/server/caller.h"

namespace {

using Payment = engine::NativeSdk::Payment;
// The tests take fewGems to be the product and gemsInIt to be what one delivery of it adds to the
// player's gems.
constexpr int fewGems = 20001, gemsInIt = 80;
// What the client keeps on the device about payments it has still to settle. The tests wait for it
// to become empty, which means that nothing is left to ask the server for.
constexpr engine::Preference<std::string> payData{"PayData"};

// The fixture keeps a pointer to the running game, which is null until begin() has run. A test
// that calls start() itself must use the game it gets back and not game().
class Till : public PlayTest {
  protected:
    // A failed assertion leaves only begin(), so it has to return void, as the test library
    // demands of a function that uses ASSERT.
    void begin(const Practice::Options& options = {}) {
        m_play = &start(options);
        ASSERT_TRUE(game().enterGame());
        // The catalogue comes some time after the login, and tests read packs and cards straight
        // from it, so begin() doesn't end before it is there.
        ASSERT_TRUE(soon([] { return ShopProxy::inst().shopDatas.severData; })) << "the login brings the catalogue";
        game().run(0.5);
    }
    Practice& game() { return *m_play; }
    // Runs the game until the condition holds or the seconds are over, and returns whether it
    // held. A test that ignores the result checks nothing.
    bool soon(const std::function<bool()>& condition, double seconds = 15) {
        return game().waitFor(condition, seconds);
    }
    static gameData& player() { return gameDataPorx::inst()._data; }
    // As the server knows it.
    int gems() {
        Caller same(game().server());
        same.token = AccountProx::inst().account.token;
        return same.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).gem;
    }
    // Opens the ledger anew on each call, so it counts what the store has taken up to this moment.
    // The ledger outlasts the process: a payment made in an earlier run can be read in the next
    // one.
    static size_t taken() { return engine::StoreLedger().payments().size(); }

  private:
    Practice* m_play = nullptr;
};

// ---- Real money

struct AtTheStore {
    // Becomes the end of the test's name, so it may hold only letters, digits and underscores and
    // must differ from the others.
    const char* name;
    Payment payment;
    // Whether the store takes the money, which isn't the same as whether the game hears of it:
    // Unheard is paid too.
    bool isPaid;
    // The test library finds this function by the type of its argument and prints the name instead
    // of the raw bytes of the struct.
    friend void PrintTo(const AtTheStore& one, std::ostream* out) { *out << one.name; }
};
class Store : public Till, public testing::WithParamInterface<AtTheStore> {};

// Each answer of the store goes through the same steps: one purchase, a long silence, then a
// second purchase that must succeed. A player with 50 gems has 130 after Done and 210 at the end;
// after Refused he still has 50, and 130 at the end.
TEST_P(Store, GivesWhatIsPaidForAndNothingElse) {
    begin();
    const int before = player().gems;
    engine::NativeSdk::choices().payment = GetParam().payment;
    ShopSys::inst().RechargeBuy(fewGems, E_OrderFrom::NONE);
    // No frame runs between the two calls, so the second one comes while the first is still open.
    // It must not lead to a second payment.
    ShopSys::inst().RechargeBuy(fewGems, E_OrderFrom::NONE);  // he taps twice
    game().run(12);
    EXPECT_EQ(taken(), GetParam().isPaid ? 1u : 0u) << "the store asks once";
    EXPECT_EQ(player().gems, before + (GetParam().isPaid ? gemsInIt : 0));
    EXPECT_EQ(gems(), player().gems);
    // A minute gives a repeated delivery or question time to happen before the stored payment is
    // looked at.
    game().run(60);
    EXPECT_EQ(payData.get(), "") << "nothing is left to ask for";
    // The count is taken once nothing is open. If it grows in the next minute, the client goes on
    // asking about a payment that is settled.
    const int asked = game().server().requestCount(CG_Pay_Balance_Rqst::wCmd);
    game().run(60);
    EXPECT_EQ(game().server().requestCount(CG_Pay_Balance_Rqst::wCmd), asked);
    // And the shop works on.
    engine::NativeSdk::choices().payment = Payment::Done;
    // The balance is read again, because the first purchase has changed it in the paid cases. A
    // purchase that was refused or hangs must not block this one.
    const int now = player().gems;
    ShopSys::inst().RechargeBuy(fewGems, E_OrderFrom::NONE);
    EXPECT_TRUE(soon([&] { return player().gems == now + gemsInIt; }));
}

// Doubled expects the same as Done: one payment in the ledger and 80 gems, not 160.
INSTANTIATE_TEST_SUITE_P(Payments, Store,
                         testing::Values(AtTheStore{"Done", Payment::Done, true},
                                         AtTheStore{"Refused", Payment::Refused, false},
                                         AtTheStore{"Hanging", Payment::Hanging, false},
                                         AtTheStore{"Unheard", Payment::Unheard, true},
                                         AtTheStore{"Doubled", Payment::Doubled, true}),
                         [](const auto& info) { return std::string(info.param.name); });

// The parameters are the command whose replies go wrong and the way in which they do.
class TroubledPayment : public Till, public testing::WithParamInterface<std::tuple<int, Mishap>> {};

TEST_P(TroubledPayment, IsTakenAndDeliveredOnce) {
    begin();
    const auto& [command, mishap] = GetParam();
    const int before = player().gems;
    // A copy, because the parameter is const and shared, while the command has to be filled in for
    // this test.
    server::Misbehaviour trouble = mishap.kind;
    trouble.command = command;
    game().server().misbehave(trouble);
    ShopSys::inst().RechargeBuy(fewGems, E_OrderFrom::NONE);
    game().run(mishap.seconds);
    // An empty Misbehaviour ends the trouble, so everything after this line depends on how the
    // client recovers.
    game().server().misbehave({});
    // If the order was lost, the store may never have been asked, and the player has to buy again.
    // The wait of 30 seconds comes first because a late order can still reach the store; buying at
    // once could then lead to two payments, and the test allows one.
    if (taken() == 0 && !soon([] { return taken() > 0; }, 30)) ShopSys::inst().RechargeBuy(fewGems, E_OrderFrom::NONE);
    // Both must hold at the same moment: the gems have come and the device has forgotten the
    // payment. Gems alone would leave room for a second delivery from what is still stored.
    EXPECT_TRUE(soon([&] { return player().gems == before + gemsInIt && payData.get().empty(); }, 60));
    // Time for a second delivery to show itself before the final counts.
    game().run(10);
    EXPECT_EQ(taken(), 1u);
    EXPECT_EQ(gems(), before + gemsInIt);
}

// Combine pairs both commands with each mishap.
INSTANTIATE_TEST_SUITE_P(Replies, TroubledPayment,
                         testing::Combine(testing::Values(CG_Pay_Order_Rqst::wCmd, CG_Pay_Balance_Rqst::wCmd),
                                          mishaps()),
                         [](const auto& info) {
                             // Without this prefix the same mishap would give two tests of one
                             // name, which the test library rejects.
                             const bool isOrder = std::get<0>(info.param) == CG_Pay_Order_Rqst::wCmd;
                             return std::string(isOrder ? "Order" : "Payment") + std::get<1>(info.param).name;
                         });

// The phone runs out of power while the store says thank you.
TEST_F(Till, WhatWasPaidBeforeTheGameEndedComesWithTheNextStart) {
    // Both runs of the game use this folder, so the second one finds what the first has left on
    // the device.
    const std::string home = folder();
    // The steps run in a process of their own, since _exit() ends it. The assertion holds only if
    // that process reports 0.
    ASSERT_TRUE(Practice::earlier([&] {
        Practice game({.folder = home});
        if (!game.enterGame()) return false;
        game.run(1);
        engine::NativeSdk::choices().payment = Payment::Unheard;
        ShopSys::inst().RechargeBuy(fewGems, E_OrderFrom::NONE);
        // Waits for the ledger and not for the gems, so the process ends as soon as the store has
        // the money.
        const bool isPaid = game.waitFor([] { return taken() == 1; }, 10);
        // _exit() runs no destructors and no cleanup, so the game gets no chance to save anything
        // on its way out.
        _exit(isPaid ? 0 : 1);
    }));
    begin({.folder = home});
    // A new player has 50 gems, so one delivery makes 130. A loss would leave 50 and a double
    // delivery 210.
    EXPECT_TRUE(soon([&] { return player().gems == 50 + gemsInIt; })) << player().gems;
    EXPECT_EQ(gems(), 50 + gemsInIt);
}

// And he takes his time at the door.
TEST_F(Till, NothingThatWasPaidOpensBeforeTheLobby) {
    constexpr int welcomeBasket = 30002;
    const std::string home = folder();
    ASSERT_TRUE(Practice::earlier([&] {
        Practice game({.folder = home});
        if (!game.enterGame()) return false;
        game.debug({"cup 90"});
        game.run(1);
        engine::NativeSdk::choices().payment = Payment::Unheard;
        ShopSys::inst().RechargeBuy(welcomeBasket, E_OrderFrom::NONE);
        const bool isPaid = game.waitFor([] { return taken() == 1; }, 10);
        _exit(isPaid ? 0 : 1);
    }));
    // Uses start() and not begin(), because the player must not be logged in yet. The local
    // variable hides the fixture's game(), whose pointer stays null in this test.
    Practice& game = start({.folder = home});
    ASSERT_TRUE(game.waitFor([&] { return game.shows("NoticeView"); }) && game.tap("NoticeView/cover"));
    ASSERT_TRUE(game.waitFor([&] { return game.shows("PolicyLoginView"); }));
    // Repeats the store's report by hand while the policy window is open. The text is the purchase
    // from the ledger, then two colons, then the product.
    EventCtrl::inst().TriggerEvent(GameEventType::SDKEvent::PayFinish,
                                   engine::StoreLedger().payments().at(0).purchase + "::halfboard.first_charge.99");
    // Twenty seconds in which neither the offer's window nor a tip may open over the login.
    game.run(20);
    EXPECT_FALSE(game.shows("DaillyOfferView") || game.shows("FloatTipsView"));
    ASSERT_TRUE(game.enterGame());
    // The payment was only held back: once the player is in the lobby, its window has to open.
    EXPECT_TRUE(game.waitFor([&] { return game.shows("DaillyOfferView"); }, 15));
}

// What the store reports before anybody plays waits for him, and so does what another one has paid on this phone.
TEST_F(Till, PaymentsWaitOnTheDeviceUntilTheyAreSettled) {
    begin();
    // This entry is put in before the purchase and must be there unchanged after it, so settling
    // one payment may remove only its own entry.
    payData.set("made up::halfboard.gems.80SlZllMrjnMjfVxyNZbroken");
    // The report lacks the two colons that part purchase and product. It must neither disturb the
    // next purchase nor leave an entry behind.
    EventCtrl::inst().TriggerEvent(GameEventType::SDKEvent::PayFinish, std::string("without a product"));
    const int before = player().gems;
    ShopSys::inst().RechargeBuy(fewGems, E_OrderFrom::NONE);
    EXPECT_TRUE(soon([&] { return player().gems == before + gemsInIt; }));
    game().run(1);
    EXPECT_EQ(payData.get(), "made up::halfboard.gems.80SlZllMrjnMjfVxyNZbroken") << "nobody has confirmed these";
}

TEST_F(Till, APaymentThatIsHeardOfInAFightOpensNothingOverIt) {
    constexpr int welcomeBasket = 30002;
    begin();
    game().debug({"cup 90"});
    game().run(1);
    const int before = player().gems;
    // The flag is set by hand, so no real fight is needed. It must stand before the purchase,
    // because the goods may arrive at any time after it.
    BattleMainSys::inst().m_IsInbattle = true;
    ShopSys::inst().RechargeBuy(welcomeBasket, E_OrderFrom::NONE);
    // Any rise will do: it shows that the basket has been delivered, which is the moment when its
    // window could open.
    ASSERT_TRUE(soon([&] { return player().gems > before; }));
    game().run(1);
    EXPECT_FALSE(uiWindowManager::inst().IsAlreadyShowed("DaillyOfferView"));
    // Set by hand, so it is also taken back by hand; the object is shared and not the test's own.
    BattleMainSys::inst().m_IsInbattle = false;
}

// He has paid and nobody answers. His sister plays on, and finds nothing of his.
TEST_F(Till, WhoeverPaidGetsTheGoodsThoughAnotherOnePlaysNow) {
    begin();
    const std::string payer = AccountProx::inst().getUId();
    // Logs out and enters again with the given login. An assertion that fails in here leaves only
    // the lambda, so callers wrap it in ASSERT_NO_FATAL_FAILURE to stop the test as well.
    const auto changePlayer = [&](engine::NativeSdk::Login login) {
        // Chosen before the logout, so that it is in force when enterGame() logs in again.
        engine::NativeSdk::choices().login = login;
        ASSERT_TRUE(game().openSettings() && game().tap("SettingView/loginOutBtn"));
        game().run(0.5);
        if (game().shows("MsgBoxView")) game().tap("MsgBoxView/double_okBtn");  // a guest is warned
        // The old lobby has to be gone before enterGame() is called for the next player.
        ASSERT_TRUE(soon([&] { return !game().shows("MainView"); }));
        ASSERT_TRUE(game().enterGame());
        game().run(3);
    };
    const int before = player().gems;
    // Each question about the payment is refused, so the purchase gets as far as the device's
    // memory and stays there.
    game().server().misbehave({.refuseShare = 1, .command = CG_Pay_Balance_Rqst::wCmd});
    ShopSys::inst().RechargeBuy(fewGems, E_OrderFrom::NONE);
    ASSERT_TRUE(soon([] { return !payData.get().empty(); }));
    ASSERT_NO_FATAL_FAILURE(changePlayer(engine::NativeSdk::Login::Account));
    ASSERT_NE(AccountProx::inst().getUId(), payer);
    game().server().misbehave({});
    // The payment is settled while she is logged in, yet the next line finds her gems unchanged:
    // it goes to the payer and not to whoever plays.
    EXPECT_TRUE(soon([] { return payData.get().empty(); }, 30));
    EXPECT_EQ(player().gems, before) << "she begins with as many as he";
    ASSERT_NO_FATAL_FAILURE(changePlayer(engine::NativeSdk::Login::Guest));
    ASSERT_EQ(AccountProx::inst().getUId(), payer);
    // His gems have grown by one delivery when he comes back, though he was away when it was
    // settled.
    EXPECT_TRUE(soon([&] { return player().gems == before + gemsInIt; }));
}

TEST_F(Till, TellsPricesAsTheStoreDoes) {
    begin();
    const ShopProxy& shop = ShopProxy::inst();
    // The store's own text wins over the 600 that is passed in. For a product without such a text,
    // 600 becomes "$6.00", so the amounts are in hundredths.
    EXPECT_EQ(shop.GetProductPriceStr(fewGems, 600), "$0.99");
    EXPECT_EQ(shop.GetProductPriceStr(10001, 600), "$6.00") << "the store doesn't know it";
    // Without a price from the store the factor 5 isn't used: 2500 hundredths give 25.00.
    EXPECT_EQ(shop.GetOriginPriceStr(10001, 2500, 5), "25.00");
    // With a price from the store, the old price is five times the number found in its text: 4.99
    // gives 24.95. The separators have to be told apart: in "1.200,50 €" the point groups
    // thousands and the comma starts the decimals, so 1200.50 gives 6002.50, while in "¥1,200" the
    // comma groups and 1200 gives 6000.00. A text without a number falls back to the 100 that is
    // passed in, hence 1.00.
    const struct {
        const char *price, *before;
    } cases[] = {{"US$4.99", "24.95"},  {"4.99 USD", "24.95"}, {"25 kr", "125.00"},     {"1.200,50 €", "6002.50"},
                 {"¥1,200", "6000.00"}, {"4,99 €", "24.95"},   {"free of cost", "1.00"}};
    for (const auto& one : cases) {
        engine::Json prices = engine::Json::object();
        prices.set("halfboard.gems.80", one.price);
        // The event carries a JSON object from product names to price texts, packed as Base64.
        // Each round replaces the price of the same product.
        EventCtrl::inst().TriggerEvent(GameEventType::SDKEvent::AllProductPrice, engine::toBase64(prices.dump()));
        EXPECT_EQ(shop.GetProductPriceStr(fewGems, 600), one.price);
        EXPECT_EQ(shop.GetOriginPriceStr(fewGems, 100, 5), one.before) << one.price;
    }
}

// ---- Game money

class TroubledPurchase : public Till, public testing::WithParamInterface<Mishap> {};

// Game money needs no store, so the same trouble can hit only the reply to the purchase itself.
// The gold must rise by one pack and the gems fall by one price.
TEST_P(TroubledPurchase, IsPaidAndDeliveredOnce) {
    begin();
    // Adds to the 50 gems of a new player, hence the 150 below.
    game().debug({"gem 100"});
    const int gold = player().coin;
    // A copy, so the numbers stay those of the moment when the window was opened, even if the
    // catalogue is loaded again.
    const ShopCoinItem pack = ShopProxy::inst().shopDatas.goldShopData.value().coinList[0];
    ShopSys::inst().ShowShopInfoView(pack.shopId, pack.itemId, E_ShopOrderType::GOLD, pack.count, pack.currencyValue,
                                     pack.currencyType, 0);
    game().run(0.5);
    server::Misbehaviour trouble = GetParam().kind;
    trouble.command = CG_Shop_Buy_Rqst::wCmd;
    game().server().misbehave(trouble);
    ASSERT_TRUE(game().tap("ShopInfoView/goldBuyBtn"));
    // The result is ignored, because the button may rightly refuse the second tap.
    game().tap("ShopInfoView/goldBuyBtn");  // he is in a hurry
    game().run(GetParam().seconds);
    game().server().misbehave({});
    // Waits for exactly one pack. If both taps had been paid for, the gems below would be short by
    // a second price.
    EXPECT_TRUE(soon([&] { return player().coin == gold + pack.count; }, 30)) << player().coin - gold;
    EXPECT_EQ(player().gems, 150 - pack.currencyValue);
    EXPECT_EQ(gems(), player().gems);
    EXPECT_TRUE(soon([&] { return !game().shows("ShopInfoView"); }));
}

INSTANTIATE_TEST_SUITE_P(Replies, TroubledPurchase, mishaps(), nameOfMishap);

// The first half buys a card over a slow reply; the second leaves the window open until the shop
// has changed its cards.
TEST_F(Till, CardsFlyHomeAndOthersAreNeverSoldInTheirPlace) {
    begin();
    game().debug({"coin 2000"});
    game().run(5);
    // Opens the window for whatever card is first at the moment and returns a copy of it, which
    // stays valid when the shop's data is replaced.
    const auto open = [&] {
        const ShopCardItem card = ShopProxy::inst().shopDatas.cardShopData.value().cardList[0];
        ShopSys::inst().ShowShopInfoView(0, card.itemId, E_ShopOrderType::CARD, card.count, card.currencyValue,
                                         card.currencyType, 0);
        game().run(0.5);
        return card;
    };
    const ShopCardItem card = open();
    const int before = ItemProxy::inst().GetItemCount(card.itemId), gold = player().coin;
    // Only one request is delayed, by 2.1 seconds, so a second purchase would be answered at once
    // and couldn't hide behind the delay.
    game().server().misbehave({.delayShare = 1, .delaySeconds = 2.1, .command = CG_Shop_Buy_Rqst::wCmd, .times = 1});
    ASSERT_TRUE(game().tap("ShopInfoView/buyBtn"));
    // The fallen gold shows that the late reply has arrived. The next tap then hits a window that
    // hasn't closed yet and must not buy again.
    ASSERT_TRUE(soon([&] { return player().coin == gold - card.currencyValue; }));
    game().tap("ShopInfoView/buyBtn");  // he has waited for long
    game().run(0.3);
    EXPECT_EQ(player().coin, gold - card.currencyValue);
    EXPECT_EQ(ItemProxy::inst().GetItemCount(card.itemId), before + card.count);
    EXPECT_EQ(ShopProxy::inst().shopDatas.cardShopData->cardList[0].buyCount, 1);
    EXPECT_TRUE(soon([&] { return !game().shows("ShopInfoView"); })) << "it closes behind them";

    open();
    const auto first = [] { return ShopProxy::inst().shopDatas.cardShopData.value().cardList[0].itemId; };
    // Each round moves the clock by a day and fetches the shop again. It ends as soon as the first
    // card is another one, after nine days at the latest.
    for (int day = 0; day < 9 && first() == card.itemId; ++day) {  // chance may bring the same hero again
        game().debug({"time 86400"});
        game().run(4);
        ShopProxy::inst().GetShopData();
        game().run(1);
    }
    EXPECT_TRUE(soon([&] { return !game().shows("ShopInfoView"); })) << "these cards are gone";
    // The gold is still short by one price only: the open window hasn't sold the new card in place
    // of the old.
    EXPECT_EQ(player().coin, gold - card.currencyValue);
}

TEST_F(Till, MissingGoldIsOfferedForGemsAndTheRestIsSaid) {
    begin();
    int bought = 0;
    // Returns whether the button could be tapped, not whether anything was bought; `bought` tells
    // that, as it counts the calls of the callback.
    const auto ask = [&](int currency, int price) {
        ShopSys::inst().ShowSureBuyItemView(
            14, 3, currency, price, [&] { ++bought; }, true);
        game().run(0.5);
        return game().tap("BuyItemSureView/BuyBtn");
    };
    // The price is 40 above what he has. The callback must wait until he has agreed to pay the
    // missing gold in gems, which costs 2 of his 50.
    ASSERT_TRUE(ask(2, player().coin + 40));
    EXPECT_EQ(bought, 0);
    ASSERT_TRUE(soon([&] { return game().shows("MsgBoxView"); }));
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    EXPECT_TRUE(soon([&] { return bought == 1 && !game().shows("BuyItemSureView"); }));
    EXPECT_EQ(player().gems, 50 - 2);

    ASSERT_TRUE(ask(17, 1));
    EXPECT_EQ(bought, 2) << "he has a key";
    // This currency is short too, but no exchange is offered: a tip appears, the callback isn't
    // called and the window stays open.
    ASSERT_TRUE(ask(18, 5));
    EXPECT_EQ(bought, 2);
    EXPECT_TRUE(game().shows("FloatTipsView"));
    EXPECT_TRUE(game().shows("BuyItemSureView"));
}

TEST_F(Till, APackageIsToldAtAGlance) {
    begin();
    // The pairs are item and amount. Gold is listed as 100 and 300 and gives 300, not 400. For the
    // chest and the head the item itself is kept and not its amount. Two entries are then left, 12
    // and 99999, yet others is 1, so it neither counts both nor adds up the 9.
    const Goods all = Goods::Of({{2, 100}, {3, 5}, {2, 300}, {16, 40}, {10107, 1}, {50106, 1}, {12, 9}, {99999, 1}});
    EXPECT_EQ(all.gold, 300);
    EXPECT_EQ(all.gems, 5);
    EXPECT_EQ(all.runes, 40);
    EXPECT_EQ(all.chest, 10107);
    EXPECT_EQ(all.head, 50106);
    EXPECT_EQ(all.others, 1);
}

}  // namespace
