// The server changes what it offers, and the player taps before the new data reaches the game. Such a tap costs
// nothing.
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <memory>

#include "common/messages/activities.h"
#include "common/messages/expedition.h"
#include "common/messages/rewards.h"
#include "common/messages/shop.h"
#include "server/job.h"
#include "tests/server/owned_items.h"
#include "tests/server/test_client.h"

namespace {

using server::day;
using server::hour;

// A part of the game: what it shows, and the request that the client sends when the player taps there.
struct Screen {
    // Numbers that change when the server's offer changes. They are only compared with those of
    // another look at the same screen.
    std::vector<int> shown;
    // Built when the screen is looked at, but sent later, so it still carries the time of what the
    // player saw then.
    std::shared_ptr<HttpMsgRqstBase> tap;
};

// Stamps the request with the time that came with the shown data. That time is how the server can
// tell an outdated tap from a current one.
template <class Request>
std::shared_ptr<HttpMsgRqstBase> tapOn(int shownAt, Request request) {
    request.lastTs = shownAt;
    return std::make_shared<Request>(request);
}

Screen cardShop(TestClient& player) {
    const ShopCard cards = player.ask<GC_Shop_Data_Rspd>(CG_Shop_Data_Rqst()).card;
    return {{cards.cardList.at(0).itemId, cards.cardList.at(1).itemId, cards.cardList.at(2).itemId},
            tapOn(cards.startTime, CG_Shop_Buy_Rqst{.shopType = E_ShopBuyType::CARD})};
}
// Same cards and same time as in the shop, but the tap exchanges the cards instead of buying one.
Screen cardExchange(TestClient& player) {
    const Screen cards = cardShop(player);
    return {cards.shown, tapOn(cards.tap->lastTs, CG_Shop_CardRefresh_Rqst())};
}
Screen fortuneChest(TestClient& player) {
    const GC_Shop_Data_Rspd shop = player.ask<GC_Shop_Data_Rspd>(CG_Shop_Data_Rqst());
    std::vector<int> cards;
    for (const FortuneChestPoolItem& card : shop.fortuneChest.poolList) cards.push_back(card.itemId);
    // The tap on the chest carries the start time of the cards, which come in the same reply.
    return {cards, tapOn(shop.card.startTime,
                         CG_Shop_Buy_Rqst{.shopType = E_ShopBuyType::FORTUNE, .itemId = shop.fortuneChest.chestId})};
}
Screen expeditions(TestClient& player) {
    const GC_Expedition_Data_Rspd list = player.ask<GC_Expedition_Data_Rspd>(CG_Expedition_Data_Rqst());
    std::vector<int> ids;
    for (const ExpeditionTask& task : list.taskList) ids.push_back(task.taskId);
    return {ids, tapOn(list.timestamp, CG_Expedition_Refresh_Rqst())};
}
// The request is taken by value, so the wheel's type can be filled in here for both spins and
// exchanges.
template <class Request>
Screen wheel(TestClient& player, Request request) {
    const auto copper = ELotteryType::CommonLevel;
    const auto data = player.ask<GC_Activity_LotteryData_Rspd>(CG_Activity_LotteryData_Rqst{.lotteryType = copper});
    std::vector<int> prizes;
    for (const LotterySlot& slot : data.lotteryData.slotList) prizes.push_back(slot.itemId);
    request.lotteryType = copper;
    return {prizes, tapOn(data.timestamp, request)};
}
Screen wheelSpin(TestClient& player) {
    return wheel(player, CG_Activity_LotteryDraw_Rqst{.times = 1});
}
Screen wheelExchange(TestClient& player) {
    return wheel(player, CG_Activity_LotteryRefresh_Rqst());
}
Screen lockedChest(TestClient& player) {
    const GC_Chest_Info_Rspd chests = player.ask<GC_Chest_Info_Rspd>(CG_Chest_Info_Rqst());
    // The chest itself stays the same when its price changes, so its remaining time is part of
    // what is shown. Index 1 is the second chest, both in the list and in the request.
    return {{chests.chestList.at(1).chestId, chests.chestList.at(1).cdTime},
            tapOn(chests.timestamp, CG_Chest_Open_Rqst{.chestIdx = 1, .useGem = 1})};
}

// Gives the player the month card, and advances the time to the last second of its benefits.
void beginLastSecondOfMonthCard(TestServer& server, TestClient& player) {
    player.runDebugCommand("favours 30010");
    // One second of the 30 days is left, so a case that then waits 2 seconds ends just after the
    // benefits do.
    server.advanceTime(30 * day - 1);
}

struct Change {
    const char* name;
    Screen (*look)(TestClient&);
    int seconds;  // after which the server changes what the player sees
    // Runs before the first look. Cases that need no special state leave it out and get a function
    // that does nothing.
    std::function<void(TestServer&, TestClient&)> prepare = [](TestServer&, TestClient&) {};
    // GoogleTest finds this function by the argument's type and prints the name instead of the
    // bytes of the struct.
    friend void PrintTo(const Change& one, std::ostream* out) { *out << one.name; }
};
const Change changes[] = {
    {"NewCards", &cardShop, day},
    {"NewCardsInsteadOfAnExchange", &cardExchange, day},
    {"NewFortuneChest", &fortuneChest, day},
    {"NewExpeditionsInsteadOfAnExchange", &expeditions, 8 * hour,
     [](TestServer&, TestClient& player) {
         player.ask<GC_Expedition_Refresh_Rspd>(CG_Expedition_Refresh_Rqst());  // the free exchange of the day
     }},
    {"NoFreeExchangeOfExpeditionsAfterTheMonthCard", &expeditions, 2,
     [](TestServer& server, TestClient& player) {
         beginLastSecondOfMonthCard(server, player);
         // Uses up one exchange, so that the tap under test depends on the card. The temporary
         // Screen lives until the end of the statement, and so does the request it owns.
         player.ask<GC_Expedition_Refresh_Rspd>(*expeditions(player).tap);
     }},
    {"NewPrizesOnTheWheel", &wheelSpin, day},
    {"NewPrizesOnTheWheelInsteadOfAnExchange", &wheelExchange, day},
    {"NoFreeSpinAfterTheMonthCard", &wheelSpin, 2,
     [](TestServer& server, TestClient& player) {
         beginLastSecondOfMonthCard(server, player);
         player.ask<GC_Activity_LotteryDraw_Rspd>(*wheelSpin(player).tap);
     }},
    {"HigherPriceOfAChestAfterTheHoursOfANewRank", &lockedChest, 2,
     [](TestServer& server, TestClient& player) {
         player.runDebugCommand("chest 10211");
         // Stops one second before the end: with 7200 seconds remaining, it advances 7199. The 2
         // seconds of the case then cross the limit.
         server.advanceTime(player.ask<GC_Chest_Info_Rspd>(CG_Chest_Info_Rqst()).rankUpSpeedRemainTime - 1);
     }},
};

struct OutdatedAction : testing::TestWithParam<Change> {
    TestServer server;
    TestClient player{server, "one"};

    // Also counts the red runes.
    std::map<int, int> ownedItems() {
        // The :: is needed because this method hides the free function of the same name.
        std::map<int, int> all = ::ownedItems(player);
        // The shared function fills in gold as 2 and gems as 3. Runes must be included as well, or
        // a tap that costs or gives only runes would go unnoticed.
        all[4] = player.data().runeData.spriteRed;
        return all;
    }
};

TEST_P(OutdatedAction, CostsNothing) {
    // The player must be able to afford every tap. Otherwise a refusal for lack of money would
    // look like one for outdated data.
    for (const char* command : {"cup 100", "gem 1000", "coin 5000", "copper 5"}) player.runDebugCommand(command);
    GetParam().prepare(server, player);
    const Screen before = GetParam().look(player);
    server.advanceTime(GetParam().seconds);
    const Screen now = GetParam().look(player);  // this reply is on its way when the player taps
    // Counted after the second look, so that nothing the server does while it renews its data is
    // blamed on the tap.
    const std::map<int, int> owned = ownedItems();
    // Sent as it was built before the change, with the old time still in it.
    player.post(before.tap->GetCMD(), Codec::EncodeRequest(*before.tap));
    EXPECT_EQ(ownedItems(), owned);
    EXPECT_EQ(GetParam().look(player).shown, now.shown) << "the player hasn't seen these yet";
    player.post(now.tap->GetCMD(), Codec::EncodeRequest(*now.tap));
    // Proves that the same kind of tap does change the counts. Without this, a request that is
    // always refused would pass the test.
    EXPECT_NE(ownedItems(), owned) << "this tap is up to date";
}
// The names become part of the test names, so each must be unique and consist of letters and
// digits.
INSTANTIATE_TEST_SUITE_P(Changes, OutdatedAction, testing::ValuesIn(changes),
                         [](const auto& info) { return std::string(info.param.name); });

// When the server starts again after the machine's clock was set back, its records contain times that are still to
// come.
TEST(OutdatedActions, PlayersCanActAfterTheClockWasSetBack) {
    RestartableServer server;  // its clock is set back at each restart
    TestClient player(*server, "one");
    server->advanceTime(6 * hour);
    player.runDebugCommand("cup 100");
    // These two looks make the server record times six hours ahead of the clock it has after the
    // restart.
    wheelSpin(player);
    expeditions(player);
    server.restart();
    player.logIn("one");
    // The tap is built from data sent after the restart, so it isn't outdated and must be
    // accepted.
    EXPECT_EQ(player.ask<GC_Activity_LotteryDraw_Rspd>(*wheelSpin(player).tap).errorCode, 0);
    const Screen old = expeditions(player);
    player.ask<GC_Expedition_Refresh_Rspd>(*old.tap);
    EXPECT_NE(expeditions(player).shown, old.shown) << "the player exchanged them";
}

}  // namespace
