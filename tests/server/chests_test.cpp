// Opening chests and the rune box: waiting times, prices, and refusals.
#include <gtest/gtest.h>

#include <set>

#include "common/messages/account.h"
#include "common/messages/heroes.h"
#include "common/messages/lobby.h"
#include "common/messages/player.h"
#include "common/messages/shop.h"
#include "tests/server/test_client.h"

namespace {

// Checks how chests become ready and what opening them early costs, then the rune box and the
// exchange of gems for gold. The chest tests share a fixture with a server, a player and filled
// slots. They move the server's clock by hand, and the expected times follow from that to the
// second. The server settles a queue when a request arrives, but must count from the moment the
// earlier chest became ready.
constexpr int wooden = 10201, iron = 10211, minute = 60;
constexpr const char* monthCard = "favours 30010";

// A new player's chest is in slot 0. This one has a wooden chest in slot 1 and an iron one in slot 2, too.
struct Chests : testing::Test {
    TestServer server;
    // Declared after the server because it logs in there while it is constructed, and it is
    // destroyed first.
    TestClient player{server, "one"};
    Chests() {
        player.runDebugCommand("chest " + std::to_string(wooden));
        player.runDebugCommand("chest " + std::to_string(iron));
    }
    // Neither type can be deduced from the arguments, so callers name both, the reply first.
    template <class Reply, class Request>
    Reply askForSlot(int slot) {
        Request request;
        request.chestIdx = slot;
        return player.ask<Reply>(request);
    }
    GC_Chest_Unlock_Rspd unlock(int slot) { return askForSlot<GC_Chest_Unlock_Rspd, CG_Chest_Unlock_Rqst>(slot); }
    GC_Chest_Open_Rspd open(int slot, bool gems = false) {
        CG_Chest_Open_Rqst request;
        request.chestIdx = slot;
        request.useGem = gems;
        return player.ask<GC_Chest_Open_Rspd>(request);
    }
    // Sends a request of its own, so anything that came with the previous reply must be read
    // before this is called.
    std::vector<ChestListItem> slots() { return player.ask<GC_Chest_Info_Rspd>(CG_Chest_Info_Rqst()).chestList; }
    // Goes through an advert as the client does: it starts one, lets the given seconds pass and
    // reports the end with the id received at the start. The reply to that report is the last one,
    // so tests can look there for an opened chest.
    void watchAdvert(EAdType type, int slot, int seconds = 0) {
        CG_Ad_End_Rqst end{.adType = type, .chestIdx = slot};
        end.adId = player.ask<GC_Ad_Start_Rspd>(CG_Ad_Start_Rqst{.adType = type}).adId;
        server.advanceTime(seconds);
        slots();  // the client reloads the chests during the advert, which starts a queued one
        EXPECT_EQ(player.ask<GC_Ad_End_Rspd>(end).errorCode, 0);
    }
};

TEST_F(Chests, OnlyOneChestUnlocksAtATimeAndOpensWhenItIsReady) {
    EXPECT_EQ(unlock(1).chestList[1].cdTime, 5 * minute);
    EXPECT_NE(unlock(2).errorCode, 0) << "another chest is being unlocked";
    EXPECT_NE(open(1).errorCode, 0) << "the chest isn't ready yet";
    server.advanceTime(2 * minute);
    EXPECT_EQ(unlock(1).chestList[1].cdTime, 3 * minute) << "a second request must not restart the wait";
    server.advanceTime(3 * minute);
    const int gold = player.data().coin;
    const GC_Chest_Open_Rspd opened = open(1);
    ASSERT_EQ(opened.errorCode, 0);
    EXPECT_EQ(opened.chestId, wooden);
    // An emptied slot stays in the list with chest id 0, so the other chests keep their indices.
    EXPECT_EQ(opened.chestList[1].chestId, 0);
    ASSERT_FALSE(opened.itemList.empty());
    // The first item is the gold, and the player's balance must grow by exactly its count.
    EXPECT_EQ(player.data().coin, gold + opened.itemList[0].count);
    EXPECT_NE(open(1).errorCode, 0) << "the chest has already been opened";
    EXPECT_EQ(unlock(2).errorCode, 0);
}

TEST_F(Chests, GemsAndKeysOpenAChestAtOnceForItsPrice) {
    EXPECT_NE(open(2, true).errorCode, -1);  // a wait of 60 minutes costs 12 gems
    EXPECT_EQ(player.data().gem, 50 - 12);
    using Reply = GC_Chest_KeyOpen_Rspd;
    const Reply opened = askForSlot<Reply, CG_Chest_KeyOpen_Rqst>(1);
    EXPECT_EQ(opened.chestId, wooden) << "a wooden chest takes one key, and a new player has one";
    // Slots 1 and 2 are both empty by now, and a new chest takes the first free one.
    player.runDebugCommand("chest " + std::to_string(wooden));
    EXPECT_NE((askForSlot<Reply, CG_Chest_KeyOpen_Rqst>(1).errorCode), 0) << "the player has no keys left";
    // Takes exactly what the iron chest left of the 50 gems.
    player.runDebugCommand("gem -38");
    EXPECT_NE(open(1, true).errorCode, 0) << "the player has no gems left";
    EXPECT_EQ(slots()[1].chestId, wooden);
}

TEST_F(Chests, ChestItemsAreSortedByRarity) {
    player.runDebugCommand("cup 2600");  // chests of this rank can contain every hero
    player.runDebugCommand("chest 10224");
    player.runDebugCommand("gem 1000");
    // Slots 0 to 2 are taken by the fixture, so the chest just given lies in slot 3.
    const std::vector<OneItem> items = open(3, true).itemList;
    ASSERT_GT(items.size(), 3u);
    EXPECT_EQ(items.front().itemId, 2) << "gold comes first";
    const std::set<int> legends = {20001, 20017, 20018, 20024};
    EXPECT_TRUE(legends.contains(items.back().itemId)) << items.back().itemId;
}

TEST_F(Chests, ForSubscribersAQueuedChestStartsWhenTheOtherIsReady) {
    unlock(1);
    // Without the month card the queue is refused, although another chest is being unlocked.
    EXPECT_NE((askForSlot<GC_Chest_Queue_Rspd, CG_Chest_Queue_Rqst>(2).errorCode), 0);
    player.runDebugCommand(monthCard);
    EXPECT_EQ((askForSlot<GC_Chest_Queue_Rspd, CG_Chest_Queue_Rqst>(2).chestList[2].queuing), 1);
    server.advanceTime(25 * minute);  // the wooden chest is ready after 5 minutes, long before the next request
    // This request makes the server catch up. The iron chest began at minute 5 and not now, so 20
    // of its 60 minutes are gone.
    const ChestListItem next = slots()[2];
    EXPECT_TRUE(next.isUnlock && !next.queuing);
    EXPECT_EQ(next.cdTime, (60 - 20) * minute);
}

TEST_F(Chests, AChestThatIsQueuedFirstStartsAtOnce) {
    player.runDebugCommand(monthCard);
    // Nothing is being unlocked, so the chest has nothing to wait for and its full time runs at
    // once.
    EXPECT_EQ((askForSlot<GC_Chest_Queue_Rspd, CG_Chest_Queue_Rqst>(2).chestList[2].cdTime), 60 * minute);
    // The queued chest starts after 60 minutes, although the next request comes 2 minutes later.
    EXPECT_EQ((askForSlot<GC_Chest_Queue_Rspd, CG_Chest_Queue_Rqst>(1).chestList[1].queuing), 1);
    player.runDebugCommand("chest " + std::to_string(wooden));
    server.advanceTime(62 * minute);
    // The iron chest was ready at minute 60, when the wooden one began. At minute 62 it has 5 - 2
    // = 3 minutes left, and queueing a third chest must not disturb that.
    EXPECT_EQ((askForSlot<GC_Chest_Queue_Rspd, CG_Chest_Queue_Rqst>(3).chestList[1].cdTime), 3 * minute);
}

TEST_F(Chests, OpeningAReadyChestCostsNoKeys) {
    unlock(1);
    server.advanceTime(5 * minute);
    // The chest could be opened without a key, so this request has to succeed and leave the one
    // key in place.
    EXPECT_EQ((askForSlot<GC_Chest_KeyOpen_Rspd, CG_Chest_KeyOpen_Rqst>(1).errorCode), 0);
    EXPECT_EQ(player.ask<GC_Chest_Info_Rspd>(CG_Chest_Info_Rqst()).keyCount, 1);
}

TEST_F(Chests, AnAdvertShortensTheUnlockingByAnHourOrOpensTheChest) {
    player.runDebugCommand("chest 10221");
    unlock(3);
    EXPECT_EQ(slots()[3].cdTime, 480 * minute);
    EXPECT_EQ(slots()[3].canAd, 1);
    watchAdvert(EAdType::ChestSpeedUp, 3);
    EXPECT_EQ(slots()[3].cdTime, 420 * minute);
    // Leaves 420 - 400 = 20 minutes, so the chest is still locked when the next advert opens it.
    server.advanceTime(400 * minute);
    watchAdvert(EAdType::ChestOpen, 3);
    EXPECT_EQ(player.allReceived<GC_Chest_RewardList_Rspd>().size(), 1u);
    EXPECT_EQ(slots()[3].chestId, 0);
}

TEST_F(Chests, AnAdvertOpensAChestThatBecameReadyMeanwhile) {
    player.runDebugCommand(monthCard);
    unlock(1);
    askForSlot<GC_Chest_Queue_Rspd, CG_Chest_Queue_Rqst>(2);
    // The chest is 10 seconds from ready and the advert takes 30, so it becomes ready while the
    // advert runs. The queued one then has 20 seconds behind it at the end.
    server.advanceTime(5 * minute - 10);
    watchAdvert(EAdType::ChestOpen, 1, 30);
    ASSERT_TRUE(player.received<GC_Chest_RewardList_Rspd>());
    EXPECT_EQ(player.received<GC_Chest_RewardList_Rspd>()->chestId, wooden);
    EXPECT_EQ(slots()[1].chestId, 0);
    EXPECT_EQ(slots()[2].cdTime, 60 * minute - 20) << "the queued chest has begun when the first was ready";
}

TEST_F(Chests, ATalentForFasterChestsChangesTheirPriceAtOnce) {
    // Gives the player the levels that the talent requires.
    player.runDebugCommand("exp 100000");
    // The chest isn't being unlocked, so this is its full waiting time.
    const int before = slots()[1].cdTime;
    constexpr int fasterChests = 62031;
    ASSERT_EQ(player.ask<GC_Talent_LevelUp_Rspd>(CG_Talent_LevelUp_Rqst{.talentId = fasterChests}).errorCode, 0);
    // The new times must come along with the talent's reply, as nobody asks for the chests here.
    ASSERT_TRUE(player.received<GC_Chest_Info_Rspd>());
    EXPECT_LT(player.received<GC_Chest_Info_Rspd>()->chestList.at(1).cdTime, before);
}

TEST_F(Chests, InvalidAndEmptySlotsAreRefused) {
    // Slot 3 exists but is empty; the others lie outside the four slots.
    for (const int slot : {-1, 3, 4, 1 << 30}) {
        EXPECT_NE(unlock(slot).errorCode, 0) << slot;
        EXPECT_NE(open(slot, true).errorCode, 0) << slot;
    }
}

// ---- The rune box

TEST(RuneBox, RunesActivateAndUpgradeItAndANewOneAppearsLater) {
    TestServer server;
    TestClient player(server, "one");
    const auto runes = [&] { return player.data().runeData.spriteRed; };
    const RuneBoxData inactive = player.ask<GC_RuneBox_Data_Rspd>(CG_RuneBox_Data_Rqst()).runeBoxData;
    EXPECT_EQ(inactive.boxState, ERuneBoxState::Asleep);
    EXPECT_NE(player.ask<GC_RuneBox_Open_Rspd>(CG_RuneBox_Open_Rqst()).errorCode, 0) << "the rune box isn't active yet";
    EXPECT_EQ(player.ask<GC_RuneBox_Active_Rspd>(CG_RuneBox_Active_Rqst()).runeBoxData.boxState, ERuneBoxState::Awake);
    EXPECT_EQ(runes(), 20 - inactive.activeNeedRed);
    EXPECT_NE(player.ask<GC_RuneBox_LevelUp_Rspd>(CG_RuneBox_LevelUp_Rqst()).errorCode, 0)
        << "the player has too few runes";

    // Buy the missing runes for gems.
    CG_Item_GemBuyRune_Rqst buy;
    buy.spriteGreen = buy.spriteRed = buy.spriteBlue = buy.spriteYellow = 10;
    EXPECT_EQ(player.ask<GC_Item_GemBuyRune_Rspd>(buy).errorCode, 0);
    // Activation took 15 of the 20 red runes, so 5 + 10 = 15.
    EXPECT_EQ(runes(), 15);
    // The other colours keep valid amounts, so one bad colour must be enough to refuse the
    // purchase.
    buy.spriteRed = -10;
    EXPECT_NE(player.ask<GC_Item_GemBuyRune_Rspd>(buy).errorCode, 0);
    buy.spriteRed = 1 << 30;
    EXPECT_NE(player.ask<GC_Item_GemBuyRune_Rspd>(buy).errorCode, 0);

    const RuneBoxData upgraded = player.ask<GC_RuneBox_LevelUp_Rspd>(CG_RuneBox_LevelUp_Rqst()).runeBoxData;
    EXPECT_NE(upgraded.chestId, inactive.chestId);
    const GC_RuneBox_Open_Rspd opened = player.ask<GC_RuneBox_Open_Rspd>(CG_RuneBox_Open_Rqst());
    EXPECT_EQ(opened.chestId, upgraded.chestId);
    EXPECT_FALSE(opened.itemList.empty());
    EXPECT_NE(player.ask<GC_RuneBox_Open_Rspd>(CG_RuneBox_Open_Rqst()).errorCode, 0) << "a rune box opens only once";
    // Moves the clock exactly to the refresh. The new box is asleep and has to be activated again.
    server.advanceTime(opened.runeBoxData.nextRefreshTime);
    EXPECT_EQ(player.ask<GC_RuneBox_Data_Rspd>(CG_RuneBox_Data_Rqst()).runeBoxData.boxState, ERuneBoxState::Asleep);
}

TEST(Exchange, GemsAreExchangedForGoldAtTheShownRate) {
    TestServer server;
    TestClient player(server, "one");
    const int gold = player.received<GC_User_Data_Rspd>()->coin;
    CG_Item_GemBuyCoin_Rqst buy;
    buy.gem = 3;
    // Each gem brings 20 gold.
    EXPECT_EQ(player.ask<GC_Item_GemBuyCoin_Rspd>(buy).coin, gold + 60);
    // The last amount is more than the 50 gems of a new player.
    for (const int gems : {0, -5, 1000}) {
        buy.gem = gems;
        EXPECT_NE(player.ask<GC_Item_GemBuyCoin_Rspd>(buy).errorCode, 0) << gems;
    }
}

}  // namespace
