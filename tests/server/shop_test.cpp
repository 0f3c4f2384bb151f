// The shop for gold and gems: each row sells what it shows, for its price.
#include <gtest/gtest.h>

#include <numeric>

#include "common/messages/account.h"
#include "common/messages/lobby.h"
#include "common/messages/player.h"
#include "common/messages/shop.h"
#include "server/job.h"
#include "tests/server/test_client.h"

namespace {

constexpr int minute = 60;
using server::day;
using server::hour;
constexpr int goldItem = 2;

// Each test gets a new object of this type, so it starts with its own server and a new player. The
// server must be declared before the player, because the player is constructed with it and has to
// be destroyed first.
struct Shop : testing::Test {
    TestServer server;
    TestClient player{server, "one"};

    Shop() { server.advanceTime(10); }  // the shop sells no cards in the first seconds after they changed

    GC_Shop_Data_Rspd shop() { return player.ask<GC_Shop_Data_Rspd>(CG_Shop_Data_Rqst()); }
    // The request's lastTs stays at its default here, so these purchases don't say which offer the
    // player saw. A test that depends on that time has to fill in the request itself.
    GC_Shop_Buy_Rspd buy(E_ShopBuyType type, int shopId, int itemId = 0) {
        CG_Shop_Buy_Rqst request;
        request.shopType = type;
        request.shopId = shopId;
        request.itemId = itemId;
        return player.ask<GC_Shop_Buy_Rspd>(request);
    }
    GC_Shop_FreeChest_Rspd takeFreeChest(int slot) {
        CG_Shop_FreeChest_Rqst request;
        request.chestId = slot;
        return player.ask<GC_Shop_FreeChest_Rspd>(request);
    }
    // An advert takes two requests: the start returns an adId, and the end must hand back this id
    // with the same type. Whatever the reward changes is left for the calling test to check.
    void watchAdvert(EAdType type) {
        CG_Ad_Start_Rqst start;
        start.adType = type;
        CG_Ad_End_Rqst end;
        end.adId = player.ask<GC_Ad_Start_Rspd>(start).adId;
        end.adType = type;
        EXPECT_EQ(player.ask<GC_Ad_End_Rspd>(end).errorCode, 0);
    }
    // The command runs 21 times whatever level the hero has at the start, so callers needn't know
    // it.
    void raiseToHighestLevel(int hero) {
        constexpr int highestLevel = 21;
        for (int level = 0; level < highestLevel; ++level) player.runDebugCommand("hero " + std::to_string(hero));
    }
};

TEST_F(Shop, GoldAndChestsAreSoldForTheShownPrice) {
    player.runDebugCommand("gem 1000");
    player.runDebugCommand("cup 200");  // rank 4
    // This is a copy, so the references to its rows below stay valid while later replies arrive.
    const GC_Shop_Data_Rspd shown = shop();
    ASSERT_EQ(shown.coin.coinList.size(), 3u);
    ASSERT_EQ(shown.chest.chestList.size(), 3u);
    const ShopCoinItem& pack = shown.coin.coinList[1];
    const GC_User_Data_Rspd before = player.data();
    ASSERT_EQ(buy(E_ShopBuyType::GOLD, pack.shopId).errorCode, 0);
    EXPECT_EQ(player.data().coin, before.coin + pack.count);
    EXPECT_EQ(player.data().gem, before.gem - pack.currencyValue);

    const ShopChestItem &large = shown.chest.chestList[1], &crystal = shown.chest.chestList[2];
    const GC_Shop_Buy_Rspd opened = buy(E_ShopBuyType::BOX, large.shopId, large.itemId);
    ASSERT_EQ(opened.errorCode, 0);
    EXPECT_EQ(opened.itemId, large.itemId);
    int cards = 0;
    // Only entries with an id above 20000 count as cards: one with id 20001 and count 3 adds 3,
    // one with id 2 adds nothing.
    for (const OneItem& item : opened.itemList) cards += item.itemId > 20000 ? item.count : 0;
    EXPECT_EQ(cards, large.cardCount);
    // The newest message must be something other than the purchase reply, which means that the
    // server sent more after it. No request may be put between the purchase and this check,
    // because its reply would then be the newest message.
    EXPECT_EQ(player.replies.back()->GetCMD() == GC_Shop_Buy_Rspd::wCmd, false)
        << "the reply must come before the new amount of gold, so that the chest opens first";
    EXPECT_NE(buy(E_ShopBuyType::BOX, crystal.shopId, crystal.itemId).errorCode, 0) << "the player's rank is too low";
    EXPECT_NE(buy(E_ShopBuyType::BOX, large.shopId, crystal.itemId).errorCode, 0) << "this row sells another chest";
}

TEST_F(Shop, InvalidPurchasesAreRefused) {
    // The player has exactly the price of this pack, so only one of these purchases can succeed.
    const ShopCoinItem pack = shop().coin.coinList.at(0);
    // The command adds its number to the current gems, so the difference leads to exactly the
    // price: with 30 gems and a price of 100 it sends "gem 70". A negative difference takes gems
    // away.
    player.runDebugCommand("gem " + std::to_string(pack.currencyValue - player.data().gem));
    const GC_User_Data_Rspd before = player.data();
    // The first entry is the valid purchase. The others combine types with ids of zero, a negative
    // index, or ids of other rows, and the last one has a type made from the bare number 99.
    const struct {
        E_ShopBuyType type;
        int shopId, itemId;
    } purchases[] = {{E_ShopBuyType::GOLD, pack.shopId, 0},
                     {E_ShopBuyType::GOLD, 10002, 0},
                     {E_ShopBuyType::GOLD, 20001, 0},
                     {E_ShopBuyType::GOLD, 0, 0},
                     {E_ShopBuyType::BOX, 10101, 10107},
                     {E_ShopBuyType::BOX, 0, 0},
                     {E_ShopBuyType::GEMS, 20001, 0},
                     {E_ShopBuyType::HEAD, 0, 50004},
                     {E_ShopBuyType::RECOMMEND_BOX, 10111, 0},
                     {E_ShopBuyType::PIG_BOX, 30014, 0},
                     {E_ShopBuyType::FORTUNE, 0, 10108},
                     {E_ShopBuyType::CARD, 0, 3},
                     {E_ShopBuyType::CARD, 0, -1},
                     {E_ShopBuyType{99}, pack.shopId, 0}};
    int sold = 0;
    for (const auto& purchase : purchases) {
        const GC_Shop_Buy_Rspd reply = buy(purchase.type, purchase.shopId, purchase.itemId);
        if (reply.errorCode == 0) ++sold;
        if (reply.errorCode != 0) {
            EXPECT_FALSE(reply.message.empty());
            EXPECT_TRUE(player.received<GC_Shop_Data_Rspd>()) << "a refusal must contain the current shop";
        }
    }
    // Together these three checks show that the refused purchases changed nothing: one sale used
    // up all gems and added the gold of a single pack.
    EXPECT_EQ(sold, 1);
    EXPECT_EQ(player.data().gem, 0);
    EXPECT_EQ(player.data().coin, before.coin + pack.count);
}

TEST_F(Shop, CardsChangeAtMidnightAndOldOnesArentSold) {
    player.runDebugCommand("coin 5000");
    player.runDebugCommand("cup 100");
    const std::vector<ShopCardItem> cards = shop().card.cardList;
    ASSERT_EQ(cards.size(), 3u);
    EXPECT_NE(cards[0].itemId, cards[1].itemId);
    const int before = player.item(cards[0].itemId).count, gold = player.data().coin;
    for (int i = 0; i < cards[0].buyCountLimit; ++i) {
        // For cards, itemId is the position in the list, starting at 0, and not the id of the
        // card. The reply names the card that was sold in its shopId.
        const GC_Shop_Buy_Rspd reply = buy(E_ShopBuyType::CARD, 0, 0);
        ASSERT_EQ(reply.errorCode, 0) << reply.message;
        EXPECT_EQ(reply.shopId, cards[0].itemId);
    }
    // The price is for one purchase, not for one card. With a limit of 3, a count of 2 and a price
    // of 50, the player gets 6 cards and pays 150 gold.
    EXPECT_EQ(player.item(cards[0].itemId).count, before + cards[0].buyCountLimit * cards[0].count);
    EXPECT_EQ(player.data().coin, gold - cards[0].buyCountLimit * cards[0].currencyValue);
    EXPECT_NE(buy(E_ShopBuyType::CARD, 0, 0).errorCode, 0) << "this card is sold out";

    server.advanceTime(day);
    // This tries the second card because the first was sold out before midnight, so a refusal of
    // that one would say nothing about the new day.
    EXPECT_NE(buy(E_ShopBuyType::CARD, 0, 1).errorCode, 0) << "the player has seen yesterday's offer";
    ASSERT_TRUE(player.received<GC_Shop_Data_Rspd>());
    // The refusal above has delivered the new offer, but new cards aren't sold in their first
    // seconds. After this wait the first position can be bought again, although yesterday's card
    // there was sold out.
    server.advanceTime(5);
    EXPECT_EQ(buy(E_ShopBuyType::CARD, 0, 0).errorCode, 0);
}

TEST_F(Shop, CardsAreReplacedForGemsOrAnAdvert) {
    const int gems = player.data().gem;
    const GC_Shop_CardRefresh_Rspd newCards = player.ask<GC_Shop_CardRefresh_Rspd>(CG_Shop_CardRefresh_Rqst());
    EXPECT_EQ(newCards.errorCode, 0);
    // The price comes from the reply to this refresh, so it must equal what the refresh has just
    // taken.
    EXPECT_EQ(player.data().gem, gems - newCards.card.refreshCostGem);
    // Paying with gems must not use up the daily advert, which is still there for the next step.
    EXPECT_EQ(player.data().adShopCardRefreshCount, 1);
    watchAdvert(EAdType::ShopCardRefresh);
    // Nobody asked for these cards: the server has to send them by itself once the advert ends.
    EXPECT_TRUE(player.received<GC_Shop_CardRefresh_Rspd>());
    EXPECT_EQ(player.data().adShopCardRefreshCount, 0);
    // Takes away all gems the player has left, so that the next refresh can't be paid for.
    player.runDebugCommand("gem -" + std::to_string(player.data().gem));
    EXPECT_NE(player.ask<GC_Shop_CardRefresh_Rspd>(CG_Shop_CardRefresh_Rqst()).errorCode, 0);
}

// The player taps a card while the reply with new cards is on its way.
TEST_F(Shop, ACardThatWasReplacedMeanwhileIsntSold) {
    player.runDebugCommand("coin 5000");
    player.runDebugCommand("gem 500");
    // The startTime of a card list tells the server which list the player was looking at. The
    // position stays at its default, which the last check expects to mean the first card.
    const auto buyAsSeen = [&](const ShopCard& seen) {
        CG_Shop_Buy_Rqst request;
        request.shopType = E_ShopBuyType::CARD;
        request.lastTs = seen.startTime;
        return player.ask<GC_Shop_Buy_Rspd>(request);
    };
    const ShopCard before = shop().card;
    const ShopCard newCards = player.ask<GC_Shop_CardRefresh_Rspd>(CG_Shop_CardRefresh_Rqst()).card;
    const int gold = player.data().coin;
    EXPECT_NE(buyAsSeen(before).errorCode, 0);
    EXPECT_EQ(player.data().coin, gold);
    // This request differs from the refused one only in its start time, so the refusal can't have
    // been about gold. No time passes after the refresh, so the new cards must be for sale at once
    // to a player who has seen them.
    const GC_Shop_Buy_Rspd reply = buyAsSeen(newCards);
    EXPECT_EQ(reply.errorCode, 0) << reply.message;
    EXPECT_EQ(reply.shopId, newCards.cardList.at(0).itemId);
}

TEST_F(Shop, CardsOfAHeroAtTheHighestLevelAreReplaced) {
    const std::vector<ShopCardItem> before = shop().card.cardList;
    // The item id of a card is also the number of its hero, so it can go straight into the debug
    // command.
    raiseToHighestLevel(before.at(1).itemId);
    const auto pushed = player.received<GC_Shop_Data_Rspd>();
    ASSERT_TRUE(pushed);
    const std::vector<ShopCardItem>& now = pushed->card.cardList;
    // Both sides are truth values: at positions 0 and 2 the card must be the same as before, and
    // at position 1 it must differ.
    for (const size_t index : {0, 1, 2})
        EXPECT_EQ(now.at(index).itemId == before.at(index).itemId, index != 1) << "only one of them is useless";
}

TEST_F(Shop, GoldDoesntOverflow) {
    // Two billion still fits into 32 bits, whose limit is 2147483647. The gold for 1.9 billion
    // gems exceeds that at any rate above about 1.13 per gem, so the server has to stop at the
    // limit instead of wrapping to a negative amount.
    player.runDebugCommand("gem 2000000000");
    CG_Item_GemBuyCoin_Rqst request;
    request.gem = 1900000000;
    EXPECT_EQ(player.ask<GC_Item_GemBuyCoin_Rspd>(request).coin, INT32_MAX);
    // A purchase at the limit still succeeds, although no more gold can be added.
    EXPECT_EQ(buy(E_ShopBuyType::GOLD, 10001).errorCode, 0);
    EXPECT_EQ(player.data().coin, INT32_MAX);
}

TEST_F(Shop, FreeChestsReturnOneAfterTheOther) {
    // The two fields are flags for slots 1 and 2: 1 means that the chest can be taken, 0 that it's
    // gone.
    const ShopFreeChest full = shop().freeChest;
    EXPECT_TRUE(full.chestId1 == 1 && full.chestId2 == 1);
    ASSERT_FALSE(takeFreeChest(2).itemList.empty());
    EXPECT_NE(takeFreeChest(2).errorCode, 0) << "this free chest has already been taken";
    EXPECT_EQ(takeFreeChest(1).errorCode, 0);
    for (const int place : {0, 3, -1}) EXPECT_NE(takeFreeChest(place).errorCode, 0) << place;
    // A chest returns after 7200 seconds. At 7199 the first slot must still be empty, and one
    // second later exactly one chest is back; the sum leaves open in which slot.
    server.advanceTime(120 * minute - 1);
    EXPECT_EQ(shop().freeChest.chestId1, 0);
    server.advanceTime(1);
    EXPECT_EQ(shop().freeChest.chestId1 + shop().freeChest.chestId2, 1);
    // A day has room for twelve waits of two hours, yet the chests must not pile up beyond the two
    // slots.
    server.advanceTime(day);
    EXPECT_EQ(shop().freeChest.chestId1 + shop().freeChest.chestId2, 2) << "there are only two free chests";

    takeFreeChest(1);
    takeFreeChest(2);
    const int videos = player.data().adFreeChestCount;
    // Both slots are empty and no time passes, so the chest in slot 1 can only come from the
    // advert, which also uses up one of the day's views.
    watchAdvert(EAdType::FreeChest);
    EXPECT_EQ(shop().freeChest.chestId1, 1);
    EXPECT_EQ(player.data().adFreeChestCount, videos - 1);
    watchAdvert(EAdType::ChestSpeedUp);
    EXPECT_EQ(player.data().adFreeChestCount, videos - 1) << "this advert was for another reward";
}

TEST_F(Shop, TheLastAdvertOfADayHidesTheAdvertsOfOtherTypes) {
    EXPECT_EQ(player.data().adFightRewardCount, 5);
    // These are 3 + 2 + 2 + 1 = 8 adverts, none of them for the fight reward. Its five remaining
    // views must drop to 0 all the same.
    for (const auto& [type, count] : {std::pair{EAdType::FreeChest, 3},
                                      {EAdType::TaskRefresh, 2},
                                      {EAdType::ExpeditionRefresh, 2},
                                      {EAdType::ShopCardRefresh, 1}})
        for (int i = 0; i < count; ++i) watchAdvert(type);
    // This looks at what the server sent by itself. Calling player.data() would ask for the values
    // and hide a missing update.
    const GC_User_Data_Rspd* sent = player.received<GC_User_Data_Rspd>();
    ASSERT_TRUE(sent);
    EXPECT_EQ(sent->adFightRewardCount, 0);
}

TEST_F(Shop, TheFortuneChestContainsWhatItShowsAndIsSoldOnceADay) {
    player.runDebugCommand("cup 100");
    player.runDebugCommand("gem 100");
    const int chest = shop().fortuneChest.chestId;
    server.advanceTime(day);
    EXPECT_NE(buy(E_ShopBuyType::FORTUNE, 0, chest).errorCode, 0) << "the player has seen yesterday's offer";
    // Reading the shop again is what makes the new offer count as seen, so the purchase after it
    // succeeds where the one before was refused.
    const ShopFortuneChest offer = shop().fortuneChest;
    ASSERT_FALSE(offer.poolList.empty());
    const GC_Shop_Buy_Rspd opened = buy(E_ShopBuyType::FORTUNE, 0, offer.chestId);
    ASSERT_EQ(opened.errorCode, 0) << opened.message;
    // Each card on show must be in the opened chest with the same count. The chest may contain
    // other items too.
    for (const FortuneChestPoolItem& card : offer.poolList)
        EXPECT_TRUE(std::ranges::any_of(opened.itemList, [&](const OneItem& item) {
            return item.itemId == card.itemId && item.count == card.count;
        })) << card.itemId;
    EXPECT_NE(buy(E_ShopBuyType::FORTUNE, 0, offer.chestId).errorCode, 0);
    EXPECT_EQ(shop().fortuneChest.buyCount, 1);
    server.advanceTime(day);
    EXPECT_EQ(shop().fortuneChest.buyCount, 0);
}

TEST_F(Shop, TheFortuneChestShowsHowManyRareCardsItContains) {
    EXPECT_EQ(shop().fortuneChest.cardCountQ2, 0) << "new players can't get rare heroes";
    // No time passes here, so the new contents must come from the change of rank and not from a
    // new day.
    player.runDebugCommand("cup 200");
    const ShopFortuneChest offer = shop().fortuneChest;
    EXPECT_EQ(offer.cardCountQ2, 4) << "the chest must get new contents, as the player couldn't buy it before";
    EXPECT_EQ(offer.cardCount, 16);

    // The first card is of a rare hero.
    const int hero = offer.poolList.at(0).itemId;
    raiseToHighestLevel(hero);
    EXPECT_NE(shop().fortuneChest.poolList.at(0).itemId, hero) << "this hero needs no more cards";
}

TEST_F(Shop, ANewRankChangesTheOffersAtOnce) {
    player.runDebugCommand("cup 2000");
    // These messages must be collected before shop() is called, because its answer has the same
    // type. One command may cause several of them, and the last one must match what the shop then
    // answers.
    const std::vector<GC_Shop_Data_Rspd> pushes = player.allReceived<GC_Shop_Data_Rspd>();
    ASSERT_FALSE(pushes.empty());
    EXPECT_EQ(pushes.back().rankPromote.opening, 1);
    EXPECT_GT(pushes.back().chest.chestList.at(0).cardCountQ2, 0) << "the chests now contain rare cards";
    EXPECT_EQ(pushes.back().chest.chestList.at(0).cardCountQ2, shop().chest.chestList.at(0).cardCountQ2);
}

TEST_F(Shop, AFullPiggyBankCanBeBoughtAndALargerOneFollows) {
    player.runDebugCommand("gem 100");
    const ShopPiggy empty = shop().piggy;
    EXPECT_EQ(empty.progress, 0);
    // One below the maximum isn't enough to buy it. With a maximum of 200, progress stands at 199
    // here, and the 50 added next must lead to 200, not 249.
    player.runDebugCommand("piggy " + std::to_string(empty.progressMax - 1));
    EXPECT_NE(buy(E_ShopBuyType::PIG_BOX, empty.shopId).errorCode, 0);
    player.runDebugCommand("piggy 50");
    ASSERT_TRUE(player.received<GC_Shop_PiggyData_Rspd>());
    EXPECT_EQ(player.received<GC_Shop_PiggyData_Rspd>()->piggy.progress, empty.progressMax)
        << "the piggy bank must stop at its maximum";
    const int gold = player.data().coin, gems = player.data().gem;
    const GC_Shop_Buy_Rspd reply = buy(E_ShopBuyType::PIG_BOX, empty.shopId);
    ASSERT_EQ(reply.errorCode, 0);
    // The purchase makes the server send the next piggy bank, so this is a newer message than the
    // one checked above.
    const ShopPiggy next = player.received<GC_Shop_PiggyData_Rspd>()->piggy;
    EXPECT_EQ(next.level, empty.level + 1);
    EXPECT_EQ(next.progress, 0);
    EXPECT_GT(next.progressMax, empty.progressMax);
    EXPECT_EQ(player.data().coin, gold + empty.coinCountMin);
    EXPECT_EQ(player.data().gem, gems - empty.currencyValue);
}

TEST_F(Shop, OffersAvatarsThatThePlayerDoesntHave) {
    const std::vector<ShopHeadItem> heads = shop().head.headList;
    ASSERT_EQ(heads.size(), 3u);
    for (const ShopHeadItem& head : heads) {
        EXPECT_EQ(player.item(head.headId).count, 0);
        EXPECT_GT(head.unlockValue, 0);
    }
    player.runDebugCommand("coin 5000");
    player.runDebugCommand("gem 500");
    // Only one of the two fields is filled in: head for an item of type 1, headFrame for the
    // others.
    CG_User_UnlockHead_Rqst request;
    (heads[0].itemType == 1 ? request.head : request.headFrame) = heads[0].headId;
    EXPECT_EQ(player.ask<GC_User_UnlockHead_Rspd>(request).errorCode, 0);
    EXPECT_EQ(shop().head.headList[0].headId, heads[0].headId) << "a bought avatar must stay in the list";
    // The player has just been given gold and gems but no cups, so the rank is still that of a new
    // player.
    CG_User_UnlockHead_Rqst tooEarly;
    tooEarly.headFrame = 50105;  // available from rank 10 on
    EXPECT_NE(player.ask<GC_User_UnlockHead_Rspd>(tooEarly).errorCode, 0);
}

}  // namespace
