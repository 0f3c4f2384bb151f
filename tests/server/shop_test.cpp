// The shop for gold and gems over the wire: each stall sells what it shows, for its price.
#include <gtest/gtest.h>

#include <numeric>

#include "common/messages/account.h"
#include "common/messages/lobby.h"
#include "common/messages/player.h"
#include "common/messages/shop.h"
#include "server/job.h"
#include "tests/server/caller.h"

namespace {

constexpr int minute = 60;
using server::day;
using server::hour;
constexpr int goldItem = 2;

struct Shop : testing::Test {
    TestServer server;
    Caller player{server, "one"};

    Shop() { server.pass(10); }  // he has looked around

    GC_Shop_Data_Rspd shop() { return player.ask<GC_Shop_Data_Rspd>(CG_Shop_Data_Rqst()); }
    GC_User_Data_Rspd data() { return player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()); }
    GC_Shop_Buy_Rspd buy(E_ShopBuyType type, int shopId, int itemId = 0) {
        CG_Shop_Buy_Rqst request;
        request.shopType = type;
        request.shopId = shopId;
        request.itemId = itemId;
        return player.ask<GC_Shop_Buy_Rspd>(request);
    }
    GC_Shop_FreeChest_Rspd take(int slot) {
        CG_Shop_FreeChest_Rqst request;
        request.chestId = slot;
        return player.ask<GC_Shop_FreeChest_Rspd>(request);
    }
    void watch(EAdType type) {
        CG_Ad_Start_Rqst start;
        start.adType = type;
        CG_Ad_End_Rqst end;
        end.adId = player.ask<GC_Ad_Start_Rspd>(start).adId;
        end.adType = type;
        EXPECT_EQ(player.ask<GC_Ad_End_Rspd>(end).errorCode, 0);
    }
    int owned(int item) {
        for (const OneItem& one : player.ask<GC_Item_Data_Rspd>(CG_Item_Data_Rqst()).itemList)
            if (one.itemId == item) return one.count;
        return 0;
    }
};

TEST_F(Shop, SellsGoldAndChestsForWhatItSays) {
    player.debug("gem 1000");
    player.debug("cup 200");  // rank 4
    const GC_Shop_Data_Rspd shown = shop();
    ASSERT_EQ(shown.coin.coinList.size(), 3u);
    ASSERT_EQ(shown.chest.chestList.size(), 3u);
    const ShopCoinItem& pack = shown.coin.coinList[1];
    const GC_User_Data_Rspd before = data();
    ASSERT_EQ(buy(E_ShopBuyType::GOLD, pack.shopId).errorCode, 0);
    EXPECT_EQ(data().coin, before.coin + pack.count);
    EXPECT_EQ(data().gem, before.gem - pack.currencyValue);

    const ShopChestItem &large = shown.chest.chestList[1], &crystal = shown.chest.chestList[2];
    const GC_Shop_Buy_Rspd opened = buy(E_ShopBuyType::BOX, large.shopId, large.itemId);
    ASSERT_EQ(opened.errorCode, 0);
    EXPECT_EQ(opened.itemId, large.itemId);
    int cards = 0;
    for (const OneItem& item : opened.itemList) cards += item.itemId > 20000 ? item.count : 0;
    EXPECT_EQ(cards, large.cardCount);
    EXPECT_EQ(player.answers.back()->GetCMD() == GC_Shop_Buy_Rspd::wCmd, false) << "the chest opens before its gold";
    EXPECT_NE(buy(E_ShopBuyType::BOX, crystal.shopId, crystal.itemId).errorCode, 0) << "his rank is too low";
    EXPECT_NE(buy(E_ShopBuyType::BOX, large.shopId, crystal.itemId).errorCode, 0) << "not at that price";
}

TEST_F(Shop, GivesNothingForNothing) {
    const GC_User_Data_Rspd before = data();
    const struct {
        E_ShopBuyType type;
        int shopId, itemId;
    } slips[] = {{E_ShopBuyType::GOLD, 10001, 0},  // 50 gems buy it, once
                 {E_ShopBuyType::GOLD, 10002, 0},    {E_ShopBuyType::GOLD, 20001, 0},
                 {E_ShopBuyType::GOLD, 0, 0},        {E_ShopBuyType::BOX, 10101, 10107},
                 {E_ShopBuyType::BOX, 0, 0},         {E_ShopBuyType::GEMS, 20001, 0},
                 {E_ShopBuyType::HEAD, 0, 50004},    {E_ShopBuyType::RECOMMEND_BOX, 10111, 0},
                 {E_ShopBuyType::PIG_BOX, 30014, 0}, {E_ShopBuyType::FORTUNE, 0, 10108},
                 {E_ShopBuyType::CARD, 0, 3},        {E_ShopBuyType::CARD, 0, -1},
                 {E_ShopBuyType{99}, 10001, 0}};
    int sold = 0;
    for (const auto& slip : slips) {
        const GC_Shop_Buy_Rspd reply = buy(slip.type, slip.shopId, slip.itemId);
        if (reply.errorCode == 0) ++sold;
        if (reply.errorCode != 0) {
            EXPECT_FALSE(reply.message.empty());
            EXPECT_TRUE(player.last<GC_Shop_Data_Rspd>()) << "he sees how things stand";
        }
    }
    EXPECT_EQ(sold, 1);
    EXPECT_EQ(data().gem, 0);
    EXPECT_EQ(data().coin, before.coin + 1000);
}

TEST_F(Shop, CardsChangeAtMidnightAndNobodyGetsOthersThanHeSaw) {
    player.debug("coin 5000");
    player.debug("cup 100");
    const std::vector<ShopCardItem> cards = shop().card.cardList;
    ASSERT_EQ(cards.size(), 3u);
    EXPECT_NE(cards[0].itemId, cards[1].itemId);
    const int before = owned(cards[0].itemId), gold = data().coin;
    for (int i = 0; i < cards[0].buyCountLimit; ++i) {
        const GC_Shop_Buy_Rspd reply = buy(E_ShopBuyType::CARD, 0, 0);
        ASSERT_EQ(reply.errorCode, 0) << reply.message;
        EXPECT_EQ(reply.shopId, cards[0].itemId);
    }
    EXPECT_EQ(owned(cards[0].itemId), before + cards[0].buyCountLimit * cards[0].count);
    EXPECT_EQ(data().coin, gold - cards[0].buyCountLimit * cards[0].currencyValue);
    EXPECT_NE(buy(E_ShopBuyType::CARD, 0, 0).errorCode, 0) << "sold out";

    server.pass(day);
    EXPECT_NE(buy(E_ShopBuyType::CARD, 0, 1).errorCode, 0) << "he saw yesterday's";
    ASSERT_TRUE(player.last<GC_Shop_Data_Rspd>());
    server.pass(5);
    EXPECT_EQ(buy(E_ShopBuyType::CARD, 0, 0).errorCode, 0);
}

TEST_F(Shop, OtherCardsComeForGemsOrAVideo) {
    const int gems = data().gem;
    const GC_Shop_CardRefresh_Rspd others = player.ask<GC_Shop_CardRefresh_Rspd>(CG_Shop_CardRefresh_Rqst());
    EXPECT_EQ(others.errorCode, 0);
    EXPECT_EQ(data().gem, gems - others.card.refreshCostGem);
    EXPECT_EQ(data().adShopCardRefreshCount, 1);
    watch(EAdType::ShopCardRefresh);
    EXPECT_TRUE(player.last<GC_Shop_CardRefresh_Rspd>());
    EXPECT_EQ(data().adShopCardRefreshCount, 0);
    player.debug("gem -" + std::to_string(data().gem));
    EXPECT_NE(player.ask<GC_Shop_CardRefresh_Rspd>(CG_Shop_CardRefresh_Rqst()).errorCode, 0);
}

// He taps on a card while the answer with others is on its way.
TEST_F(Shop, NoCardIsSoldInThePlaceOfTheOneThatWasTapped) {
    player.debug("coin 5000");
    player.debug("gem 500");
    const auto buyAsSeen = [&](const ShopCard& seen) {
        CG_Shop_Buy_Rqst request;
        request.shopType = E_ShopBuyType::CARD;
        request.lastTs = seen.startTime;
        return player.ask<GC_Shop_Buy_Rspd>(request);
    };
    const ShopCard before = shop().card;
    const ShopCard others = player.ask<GC_Shop_CardRefresh_Rspd>(CG_Shop_CardRefresh_Rqst()).card;
    const int gold = data().coin;
    EXPECT_NE(buyAsSeen(before).errorCode, 0);
    EXPECT_EQ(data().coin, gold);
    const GC_Shop_Buy_Rspd reply = buyAsSeen(others);
    EXPECT_EQ(reply.errorCode, 0) << reply.message;
    EXPECT_EQ(reply.shopId, others.cardList.at(0).itemId);
}

TEST_F(Shop, NoAmountRunsOver) {
    player.debug("gem 2000000000");
    CG_Item_GemBuyCoin_Rqst request;
    request.gem = 1900000000;
    EXPECT_EQ(player.ask<GC_Item_GemBuyCoin_Rspd>(request).coin, INT32_MAX);
    EXPECT_EQ(buy(E_ShopBuyType::GOLD, 10001).errorCode, 0);
    EXPECT_EQ(data().coin, INT32_MAX);
}

TEST_F(Shop, BasketsFillAgainOneAfterTheOther) {
    const ShopFreeChest full = shop().freeChest;
    EXPECT_TRUE(full.chestId1 == 1 && full.chestId2 == 1);
    ASSERT_FALSE(take(2).itemList.empty());
    EXPECT_NE(take(2).errorCode, 0) << "it is empty";
    EXPECT_EQ(take(1).errorCode, 0);
    for (const int place : {0, 3, -1}) EXPECT_NE(take(place).errorCode, 0) << place;
    server.pass(120 * minute - 1);
    EXPECT_EQ(shop().freeChest.chestId1, 0);
    server.pass(1);
    EXPECT_EQ(shop().freeChest.chestId1 + shop().freeChest.chestId2, 1);
    server.pass(day);
    EXPECT_EQ(shop().freeChest.chestId1 + shop().freeChest.chestId2, 2) << "no more than there are";

    take(1);
    take(2);
    const int videos = data().adFreeChestCount;
    watch(EAdType::FreeChest);
    EXPECT_EQ(shop().freeChest.chestId1, 1);
    EXPECT_EQ(data().adFreeChestCount, videos - 1);
    watch(EAdType::ChestSpeedUp);
    EXPECT_EQ(data().adFreeChestCount, videos - 1) << "that was another kind";
}

TEST_F(Shop, TheFortuneChestHoldsWhatItShowsOnceADay) {
    player.debug("cup 100");
    player.debug("gem 100");
    const int chest = shop().fortuneChest.chestId;
    server.pass(day);
    EXPECT_NE(buy(E_ShopBuyType::FORTUNE, 0, chest).errorCode, 0) << "he saw yesterday's";
    const ShopFortuneChest tent = shop().fortuneChest;
    ASSERT_FALSE(tent.poolList.empty());
    const GC_Shop_Buy_Rspd opened = buy(E_ShopBuyType::FORTUNE, 0, tent.chestId);
    ASSERT_EQ(opened.errorCode, 0) << opened.message;
    for (const FortuneChestPoolItem& card : tent.poolList)
        EXPECT_TRUE(std::ranges::any_of(opened.itemList, [&](const OneItem& item) {
            return item.itemId == card.itemId && item.count == card.count;
        })) << card.itemId;
    EXPECT_NE(buy(E_ShopBuyType::FORTUNE, 0, tent.chestId).errorCode, 0);
    EXPECT_EQ(shop().fortuneChest.buyCount, 1);
    server.pass(day);
    EXPECT_EQ(shop().fortuneChest.buyCount, 0);
}

TEST_F(Shop, TheFortuneChestTellsHowManyRareCardsAreInIt) {
    EXPECT_EQ(shop().fortuneChest.cardCountQ2, 0) << "nobody rare comes to a newcomer";
    player.debug("cup 200");
    const ShopFortuneChest tent = shop().fortuneChest;
    EXPECT_EQ(tent.cardCountQ2, 4) << "what he couldn't buy yet was drawn anew";
    EXPECT_EQ(tent.cardCount, 16);
}

TEST_F(Shop, AFullPiggyBankIsBoughtAndALargerOneComes) {
    player.debug("gem 100");
    const ShopPiggy empty = shop().piggy;
    EXPECT_EQ(empty.progress, 0);
    player.debug("piggy " + std::to_string(empty.progressMax - 1));
    EXPECT_NE(buy(E_ShopBuyType::PIG_BOX, empty.shopId).errorCode, 0);
    player.debug("piggy 50");
    ASSERT_TRUE(player.last<GC_Shop_PiggyData_Rspd>());
    EXPECT_EQ(player.last<GC_Shop_PiggyData_Rspd>()->piggy.progress, empty.progressMax) << "it never overflows";
    const int gold = data().coin, gems = data().gem;
    const GC_Shop_Buy_Rspd reply = buy(E_ShopBuyType::PIG_BOX, empty.shopId);
    ASSERT_EQ(reply.errorCode, 0);
    const ShopPiggy next = player.last<GC_Shop_PiggyData_Rspd>()->piggy;
    EXPECT_EQ(next.level, empty.level + 1);
    EXPECT_EQ(next.progress, 0);
    EXPECT_GT(next.progressMax, empty.progressMax);
    EXPECT_EQ(data().coin, gold + empty.coinCountMin);
    EXPECT_EQ(data().gem, gems - empty.currencyValue);
}

TEST_F(Shop, OffersAvatarsThatThePlayerDoesntHave) {
    const std::vector<ShopHeadItem> heads = shop().head.headList;
    ASSERT_EQ(heads.size(), 3u);
    for (const ShopHeadItem& head : heads) {
        EXPECT_EQ(owned(head.headId), 0);
        EXPECT_GT(head.unlockValue, 0);
    }
    player.debug("coin 5000");
    player.debug("gem 500");
    CG_User_UnlockHead_Rqst request;
    (heads[0].itemType == 1 ? request.head : request.headFrame) = heads[0].headId;
    EXPECT_EQ(player.ask<GC_User_UnlockHead_Rspd>(request).errorCode, 0);
    EXPECT_EQ(shop().head.headList[0].headId, heads[0].headId) << "it hangs there as bought";
    CG_User_UnlockHead_Rqst early;
    early.headFrame = 50105;  // from rank 10
    EXPECT_NE(player.ask<GC_User_UnlockHead_Rspd>(early).errorCode, 0);
}

}  // namespace
