// Players with different progress buy everything that is on sale. They must get what was shown, and be able to use it.
//
// If the shop's table contains an offer that this test doesn't buy, the test names its row. Buy the offer in the method
// for its part of the game, such as buyFromShop(): with payFor() if it costs money, otherwise with expectUseful().
#include <algorithm>
#include <map>
#include <optional>
#include <set>

#include "common/messages/activities.h"
#include "common/messages/guild.h"
#include "common/messages/lobby.h"
#include "common/messages/player.h"
#include "common/messages/shop.h"
#include "common/messages/social.h"
#include "common/tables/item_rows.h"
#include "server/handlers/items.h"
#include "server/handlers/mail.h"
#include "server/handlers/shop.h"
#include "server/tables.h"
#include "tests/server/collection_command.h"
#include "tests/server/shopper.h"
#include "tests/server/test_guild.h"

namespace {

using server::EItemId;
using Counts = std::map<int, int>;  // by item id

// canLevelUp() treats a hero at this level as finished, so further cards of that hero count as
// useless.
constexpr int highestHeroLevel = 21;

// One kind of player, the parameter of UsefulPurchases. Its progress comes from debug commands,
// not from playing.
struct Customer {
    const char* name;
    // The test passes these to the debug command "cup" in two parts, the first being cupsForPass:
    // 1400 is sent as 90 and then 1310, and 90 as 90 and then 0.
    int cups;
    int earlierPasses;           // season passes that the player had before
    std::vector<int> completed;  // arguments of the debug command "complete"
    // GoogleTest finds this by argument-dependent lookup and prints the name in its messages
    // instead of the bytes of the struct.
    friend void PrintTo(const Customer& one, std::ostream* out) { *out << one.name; }
};

// The contents and the price that the screen shows for an offer.
struct Shown {
    // Can also hold chests and "any card" ids, which summarize() makes comparable with what
    // arrives. The purchases below fill this struct by position, so the order of its fields
    // matters.
    std::vector<OneItem> items;
    int currency = 0, price = 0;  // item id, and how many; 0: sold for money, or a gift
    // summarize() adds to this for each chest among the items.
    int extraGold = 0;            // the most gold that may come in addition
    bool isChest = false;         // cards of a chest can be common ones even if only others can level up
};

// Each purchase goes through expectUseful(), which compares the player's belongings before and
// after it with a Shown. The buying methods only build that Shown from the server's offers and
// send the request. Lessons are the exception, as they raise a level instead of bringing items.
// The sets of sold offers grow over all days of the test, and expectEverythingSold() compares them
// with the shop's table at the end.
struct UsefulPurchases : Shopper, testing::WithParamInterface<Customer> {
    static constexpr int seasonPass = 30001, firstOffer = 30002, fortuneChest = 10112;  // rows of the shop's table
    static constexpr int seasonFrame = 50106;
    // From highRank on, a refusal fails the test unless the same offer was bought earlier. Below
    // it, offers may still be locked.
    static constexpr int seasonDays = 28, cupsForPass = 90, highRank = 10;
    // The ids from anyCard on stand for a card of quality 1, 2 and 3: anyCard, anyCard + 1 and
    // anyCard + 2.
    static constexpr int gold = static_cast<int>(EItemId::Coin), gems = static_cast<int>(EItemId::Gem),
                         runes = static_cast<int>(EItemId::RuneBundle), anyCard = static_cast<int>(EItemId::AnyCard);
    // The test reads the tables itself, from the same source directories that TestServer gets, so
    // it can compare the server's replies with them.
    server::Tables tables{{sourceDir() + "/content/tables", sourceDir() + "/server/data"}};
    std::set<std::string> sold;  // names of offers; for those in the shop's table, the ids of their rows
    // Filled when a purchase is tried, even if the server refuses it.
    std::set<E_ShopBuyType> soldTypes;
    // Levels as of the last call of belongings(), which also sets the rank below. Call it again
    // before relying on either after a purchase.
    std::map<int, int> heroLevels;
    int rank = 0;

    // The type of the request can't be deduced from the default argument, so calls without an
    // argument must name both types.
    template <class Reply, class Request>
    Reply ask(const Request& request = {}) {
        return player.ask<Reply>(request);
    }
    GC_Shop_Data_Rspd shop() { return ask<GC_Shop_Data_Rspd, CG_Shop_Data_Rqst>(); }
    GC_Activity_Data_Rspd activities() { return ask<GC_Activity_Data_Rspd, CG_Activity_Data_Rqst>(); }
    GC_Season_Data_Rspd season() { return ask<GC_Season_Data_Rspd, CG_Season_Data_Rqst>(); }

    // ---- What players own, and what they can use

    Counts belongings() {
        Counts all;
        // Clearing removes heroes left from an earlier call, and also the zero entries that a
        // lookup with [] may have added since.
        heroLevels.clear();
        for (const OneItem& item : ask<GC_Item_Data_Rspd, CG_Item_Data_Rqst>().itemList) {
            all[item.itemId] += item.count;
            if (heroQuality(item.itemId) > 0) heroLevels[item.itemId] = item.level;
        }
        // Currencies and runes come from the user's data. They are assigned, not added, so they
        // replace a count that the item list may have given for the same id.
        const GC_User_Data_Rspd data = ask<GC_User_Data_Rspd, CG_User_Data_Rqst>();
        rank = data.rankMax;
        all[gold] = data.coin;
        all[gems] = data.gem;
        all[static_cast<int>(EItemId::SpriteGreen)] = data.runeData.spriteGreen;
        all[static_cast<int>(EItemId::SpriteRed)] = data.runeData.spriteRed;
        all[static_cast<int>(EItemId::SpriteBlue)] = data.runeData.spriteBlue;
        all[static_cast<int>(EItemId::SpriteYellow)] = data.runeData.spriteYellow;
        all[static_cast<int>(EItemId::GuildCoin)] = data.guildCoin;
        return all;
    }
    // Callers take 0 to mean that the item is not a hero.
    int heroQuality(int item) { return tables.number("hero_mobile", item, "quality"); }
    // A hero whom the player doesn't have yet counts as one who can level up. Checking contains()
    // first keeps the lookup from adding an entry for such a hero.
    bool canLevelUp(int hero) { return !heroLevels.contains(hero) || heroLevels[hero] < highestHeroLevel; }
    // Returns whether cards up to this quality could be of a hero who can level up.
    bool canAnyLevelUp(int maxQuality) {
        // Heroes whose limit_rank is above the player's rank don't count.
        return std::ranges::any_of(tables.find("hero_mobile")->rows, [&](const auto& row) {
            return heroQuality(row.first) <= maxQuality && canLevelUp(row.first) &&
                   tables.number("hero_mobile", row.first, "limit_rank") <= rank;
        });
    }
    // A card of a hero at the top is still useful if it is below legend and no better card was
    // possible. For a common card from a chest, that means that no common hero can level up; for
    // one sold singly, that no hero of any quality can. A legend at the top is always useless.
    bool isUseful(int item, const Counts& before, bool isFromChest) {
        constexpr int legend = 3;
        const int quality = heroQuality(item);
        // Anything that isn't a hero is useful, except a portrait that the player already had
        // before the purchase.
        if (quality == 0)
            return tables.number("item_mobile", item, "type") != static_cast<int>(E_ItemType::HEAD_PORTRAIT) ||
                   !before.contains(item);
        // Legends can't be donated to the guild.
        return canLevelUp(item) || (quality < legend && !canAnyLevelUp(isFromChest ? quality : legend));
    }

    // ---- Comparing what was shown with what arrives

    // Replaces heroes by "any card" of their quality, and chests by their contents.
    Counts summarize(Shown& shown) {
        // Applied to both the shown and the received items, so that they can be compared. It also
        // raises shown.extraGold, so call it before reading that field.
        Counts all;
        const std::vector<OneItem> items = shown.items;
        for (const auto& [item, count] : itemCounts(items)) {
            if (!tables.hasRow("chest_mobile", item)) {
                const bool isRune =
                    item >= static_cast<int>(EItemId::SpriteRed) && item <= static_cast<int>(EItemId::SpriteGreen);
                // A hero of quality 3 is counted under anyCard + 2. Runes of each colour are
                // counted together as rune bundles, since an offer may show the bundle while
                // single colours arrive.
                all[heroQuality(item) > 0 ? anyCard + heroQuality(item) - 1 : isRune ? runes : item] += count;
                continue;
            }
            const auto number = [&](const char* column) { return tables.number("chest_mobile", item, column); };
            // The lowest amount of gold is expected for certain, the rest is only allowed. Two
            // chests with 100 to 150 gold give 200 expected gold and 100 extra.
            shown.extraGold += count * (number("gold_max") - number("gold_min"));
            all[gold] += count * number("gold_min");
            all[gems] += count * number("gem");
            all[runes] += count * number("stone");
            // The table has only the sum of the cards, so all are counted as quality 1 here.
            // expectUseful() adds up the qualities on both sides to match this.
            all[anyCard] += count * number("sum");
            // An empty cell gives 0 and adds nothing.
            if (const int extra = std::atoi(tables.text("chest_mobile", item, "item").c_str()))
                all[extra] += count * std::atoi(tables.text("chest_mobile", item, "item_sum").c_str());
        }
        return all;
    }
    // Adds up items that are listed more than once, so neither their order nor how they are split
    // affects a comparison.
    static Counts itemCounts(const std::vector<OneItem>& items) {
        Counts all;
        for (const OneItem& item : items) all[item.itemId] += item.count;
        return all;
    }
    // Comparing maps also compares their keys, so an entry with count 0 would differ from a
    // missing one. Such entries arise from each lookup with [].
    static void removeZeros(Counts& counts) {
        std::erase_if(counts, [](const auto& one) { return one.second == 0; });
    }

    // Buys an offer. `buy` returns the items that the reply lists, or nothing if the server refuses.
    template <class Buy>
    void expectUseful(const std::string& name, Shown shown, Buy buy) {
        // Adds the name of the offer to the message of each check that fails in this method.
        SCOPED_TRACE(name);
        const Counts before = belongings();
        // An empty list differs from no list: the purchase succeeded, but the reply doesn't say
        // what it brought.
        const std::optional<std::vector<OneItem>> listed = buy();
        Counts arrived = belongings();
        // Turns the new belongings into a difference. What was spent becomes negative, even if
        // nothing of it is left.
        for (const auto& [item, count] : before) arrived[item] -= count;
        if (!listed) {
            removeZeros(arrived);
            EXPECT_TRUE(arrived.empty()) << "a refused purchase must cost nothing";
            // An offer that was bought on an earlier day may be refused now, for instance because
            // it is sold only once.
            EXPECT_TRUE(rank < highRank || sold.contains(name)) << "the offer must be for sale";
            return;
        }
        sold.insert(name);
        // Adds the price back, so that only the goods remain. With 1000 gems, a price of 100 and
        // 500 gold bought, the difference is -100 gems and 500 gold, and the gems become 0 here. A
        // gift adds 0 to item 0, which removeZeros() deletes.
        arrived[shown.currency] += shown.price;
        removeZeros(arrived);
        EXPECT_FALSE(arrived.empty()) << "the player must get something";
        // Such a chest arrives as its contents, so its cards are judged as cards from a chest.
        // Their qualities are added up below: 10, 3 and 1 cards compare as 14.
        const bool hasPackedChest = std::ranges::any_of(
            shown.items, [&](const OneItem& one) { return tables.hasRow("chest_mobile", one.itemId); });
        Shown received;
        for (const auto& [item, count] : arrived) {
            EXPECT_TRUE(isUseful(item, before, shown.isChest || hasPackedChest))
                << "the player can't use item " << item;
            received.items.push_back({item, count});
        }
        if (!listed->empty()) {
            EXPECT_EQ(itemCounts(*listed), arrived) << "the reply must list what the player got";
        }
        // The shown items must be summarized before the check of the gold, which needs the
        // extraGold of packed chests.
        Counts expected = summarize(shown), actual = summarize(received);
        // The tables only tell how many cards such a chest contains, as their qualities depend on the player.
        if (hasPackedChest)
            for (Counts* counts : {&expected, &actual})
                for (const int rarer : {1, 2}) (*counts)[anyCard] += std::exchange((*counts)[anyCard + rarer], 0);
        EXPECT_GE(actual[gold], expected[gold]);
        EXPECT_LE(actual[gold], expected[gold] + shown.extraGold);
        // Gold was checked as a range above, so it is left out of the exact comparison of
        // everything else.
        expected[gold] = actual[gold] = 0;
        removeZeros(expected);
        removeZeros(actual);
        EXPECT_EQ(actual, expected) << "the player must get what was shown: these are item ids with counts";
    }

    // ---- Purchases

    template <class Reply>
    static std::optional<std::vector<OneItem>> itemsIn(const Reply& reply) {
        // A reply that never came has error code -1 and so counts as a refusal. The player must
        // then have lost nothing.
        return reply.errorCode == 0 ? std::optional(reply.itemList) : std::nullopt;
    }
    // Buying for money takes two steps: the server first accepts an order, then its payment. If it
    // refuses the order, no payment is sent. The price stays 0, as no item of the player is spent.
    void payFor(int shopId, std::vector<OneItem> items) {
        expectUseful(std::to_string(shopId), {std::move(items)}, [&]() -> std::optional<std::vector<OneItem>> {
            const GC_Pay_Order_Rspd ordered = order(shopId);
            if (ordered.errorCode != 0) return {};
            return itemsIn(pay(ordered));
        });
    }
    OneItem itemInShopRow(int shopId) {
        return {tables.number("shop_mobile", shopId, "item_id"), tables.number("shop_mobile", shopId, "item_sum")};
    }
    // Everything but gold is taken to be gems.
    static int itemOf(E_CurrencyType currency) { return currency == E_CurrencyType::GOLD ? gold : gems; }
    void buyInShop(E_ShopBuyType type, int shopId, int itemId, const Shown& shown) {
        CG_Shop_Buy_Rqst request;
        request.shopType = type;
        request.shopId = shopId;
        request.itemId = itemId;
        soldTypes.insert(type);
        // Cards are all sent with shop id 0, so their name uses itemId, which is their place in
        // the list.
        expectUseful(type == E_ShopBuyType::CARD ? "cards " + std::to_string(itemId) : std::to_string(shopId), shown,
                     [&] { return itemsIn(ask<GC_Shop_Buy_Rspd>(request)); });
    }
    // Cards of all three qualities.
    static std::vector<OneItem> cardItems(int common, int rare, int legend) {
        return {{anyCard, common}, {anyCard + 1, rare}, {anyCard + 2, legend}};
    }

    void buyFromShop() {
        // Prices and contents are taken from this one reply, as a player would see them on the
        // open screen.
        const GC_Shop_Data_Rspd offers = shop();
        payFor(offers.subscription.shopId, {itemInShopRow(offers.subscription.shopId)});
        payFor(offers.monthCard.shopId, {itemInShopRow(offers.monthCard.shopId)});
        payFor(offers.levelPackage.shopId, {itemInShopRow(offers.levelPackage.shopId)});
        // The bonus is a percentage, rounded down: 55 gems with 25 percent extra bring 55 + 13 =
        // 68. It is asked for again before each pack, in case a purchase has changed it.
        for (const ShopStoneItem& pack : offers.stone.stoneList)
            payFor(pack.shopId, {{pack.itemId, pack.count + pack.count * activities().extraGem.extraValue / 100}});
        for (const ShopSupplyGiftItem& supply : offers.supplyGift.supplyGiftList)
            payFor(supply.shopId, supply.rewardList);
        if (offers.rankPromote.opening) payFor(offers.rankPromote.shopId, offers.rankPromote.rewardList);

        for (const ShopCoinItem& pack : offers.coin.coinList)
            buyInShop(E_ShopBuyType::GOLD, pack.shopId, 0,
                      {{{gold, pack.count}}, itemOf(pack.currencyType), pack.currencyValue});
        // The server identifies a card by its index in the list, not by a row of the shop's table.
        for (int i = 0; i < static_cast<int>(offers.card.cardList.size()); ++i) {
            const ShopCardItem& card = offers.card.cardList[static_cast<size_t>(i)];
            buyInShop(E_ShopBuyType::CARD, 0, i,
                      {{{card.itemId, card.count}}, itemOf(card.currencyType), card.currencyValue});
        }
        for (const ShopChestItem& chest : offers.chest.chestList) {
            // Here cardCount includes the rarer cards, so the common ones are what remains: 20
            // cards with 5 of quality 2 and 1 of quality 3 leave 14.
            Shown shown{cardItems(chest.cardCount - chest.cardCountQ2 - chest.cardCountQ3, chest.cardCountQ2,
                                  chest.cardCountQ3),
                        itemOf(chest.currencyType), chest.currencyValue, chest.coinCountMax - chest.coinCountMin, true};
            shown.items.insert(shown.items.end(), {{gold, chest.coinCountMin}, {gems, chest.gemCount}});
            buyInShop(E_ShopBuyType::BOX, chest.shopId, chest.itemId, shown);
        }
        const ShopFortuneChest& fortune = offers.fortuneChest;
        // The offer is checked with the gems from the chest's row in the table, and with each card
        // of the pool.
        Shown shown{{{gold, fortune.coinCountMin}, {gems, tables.number("chest_mobile", fortune.chestId, "gem")}},
                    itemOf(fortune.currencyType),
                    fortune.currencyValue,
                    fortune.coinCountMax - fortune.coinCountMin,
                    true};
        for (const FortuneChestPoolItem& card : fortune.poolList) shown.items.push_back({card.itemId, card.count});
        buyInShop(E_ShopBuyType::FORTUNE, fortuneChest, fortune.chestId, shown);

        player.runDebugCommand("piggy 1000");
        // The shop must be asked again, as the earlier reply is from before the debug command.
        const ShopPiggy piggy = shop().piggy;
        // Unlike in the chests above, cardCount is passed on as the number of common cards alone.
        // There is no extra gold, so the gold must match exactly.
        shown = {cardItems(piggy.cardCount, piggy.cardCountQ2, piggy.cardCountQ3), itemOf(piggy.currencyType),
                 piggy.currencyValue};
        shown.items.insert(shown.items.end(), {{gold, piggy.coinCountMin},
                                               {static_cast<int>(EItemId::CopperTicket), piggy.lotteryCount1},
                                               {static_cast<int>(EItemId::GoldenTicket), piggy.lotteryCount2}});
        buyInShop(E_ShopBuyType::PIG_BOX, piggy.shopId, 0, shown);

        for (const ShopHeadItem& avatar : offers.head.headList) {
            // The request has separate fields for frames and portraits, and only the one that
            // matches itemType is set.
            CG_User_UnlockHead_Rqst request;
            (avatar.itemType == 2 ? request.headFrame : request.head) = avatar.headId;
            const int currency = avatar.unlockType == E_HeadUnlockType::GOLD ? gold : gems;
            expectUseful("avatar " + std::to_string(avatar.headId),
                         {{{avatar.headId, 1}}, currency, avatar.unlockValue},
                         [&]() -> std::optional<std::vector<OneItem>> {
                             // Only the error code of this reply is used. The empty list makes
                             // expectUseful() skip the comparison with the reply and check just
                             // the belongings.
                             if (ask<GC_User_UnlockHead_Rspd>(request).errorCode != 0) return {};
                             return std::vector<OneItem>();
                         });
        }
    }

    void buyActivities() {
        const GC_Activity_Data_Rspd offers = activities();
        if (offers.firstCharge.opening && !offers.firstCharge.buyStatus)
            payFor(firstOffer, offers.firstCharge.itemList);
        // Asks again, because the payment above can make the daily gift available.
        if (activities().firstCharge.dayRewardState)
            expectUseful("first offer's daily gift", {offers.firstCharge.dayRewardList},
                         [&] { return itemsIn(ask<GC_Activity_DayReward_Rspd, CG_Activity_DayReward_Rqst>()); });
        for (const LimitedPackage& package : offers.limitedPackage.packageList)
            payFor(package.shopId, package.itemList);
        for (const LimitedTimePackage& package : offers.limitedTimePackage.packageList)
            payFor(package.shopId, package.itemList);
        for (const GemPackage& package : offers.gemPackageList.packageList) {
            CG_Activity_GemPackageBuy_Rqst request;
            request.packageId = package.packageId;
            expectUseful("weekly package " + std::to_string(package.packageId),
                         {{package.item}, itemOf(package.currencyType), package.currencyValue},
                         [&] { return itemsIn(ask<GC_Activity_GemPackageBuy_Rspd>(request)); });
        }
        // A lesson raises a hero's level instead of bringing items, so expectUseful() doesn't fit.
        // The levels are compared directly, and the offer is added to the sold ones by hand. A
        // hero whom the player doesn't have starts at level 0.
        for (const HeroFlashUpgradePackage& lesson : offers.heroFlashUpgradePackageList.packageList) {
            belongings();
            const int levelBefore = heroLevels[lesson.selectedHeroId];
            EXPECT_TRUE(buy(lesson.shopId));
            belongings();
            EXPECT_GT(heroLevels[lesson.selectedHeroId], levelBefore) << "a lesson must raise the shown hero";
            sold.insert(std::to_string(lesson.shopId));
        }
    }

    // Nothing is spun here. Each slot is checked, since any of them could be won, and by the
    // stricter rule for cards that don't come from a chest.
    void checkWheelPrizes() {
        const Counts owned = belongings();
        for (const ELotteryType type : {ELotteryType::CommonLevel, ELotteryType::HighLevel}) {
            CG_Activity_LotteryData_Rqst request;
            request.lotteryType = type;
            const std::vector<LotterySlot> prizes = ask<GC_Activity_LotteryData_Rspd>(request).lotteryData.slotList;
            EXPECT_FALSE(prizes.empty());
            for (const LotterySlot& prize : prizes)
                EXPECT_TRUE(isUseful(prize.itemId, owned, false)) << "the player can't use prize " << prize.itemId;
        }
    }

    void buyFromGuild() {
        player.runDebugCommand("purse 10000");
        const GC_Guild_ShopList_Rspd shops = ask<GC_Guild_ShopList_Rspd, CG_Guild_ShopList_Rqst>();
        // The currency of these offers is already an item id, so it needs no itemOf(). The test
        // must have run "band" before, which puts the player into a guild.
        const auto buyAll = [&](E_GuildShopType shopType, const std::vector<GuildShopItem>& items) {
            for (const GuildShopItem& item : items) {
                CG_Guild_ShopBuy_Rqst request;
                request.shopType = shopType;
                request.id = item.id;
                expectUseful("guild shop " + std::to_string(item.id),
                             {{{item.itemId, item.count}}, item.currencyType, item.currencyValue},
                             [&] { return itemsIn(ask<GC_Guild_ShopBuy_Rspd>(request)); });
            }
        };
        buyAll(E_GuildShopType::Guild, shops.guildShopList);
        buyAll(E_GuildShopType::Mystery, shops.mysteryShopList);
    }

    void claimSeasonGifts() {
        player.runDebugCommand("season 200");
        for (const SeasonRank& step : season().rankList)
            for (const bool isPassGift : {false, true}) {
                // Each request claims just one of the two gifts of a step, so that each is
                // compared on its own.
                CG_Season_Reward_Rqst request;
                request.id = step.id;
                (isPassGift ? request.rewardVip : request.rewardFree) = 1;
                const OneItem gift = isPassGift ? OneItem{step.vipRewardItemId, step.vipRewardItemCount}
                                                : OneItem{step.freeRewardItemId, step.freeRewardItemCount};
                expectUseful("season step " + std::to_string(step.id) + (isPassGift ? " with pass" : ""), {{gift}},
                             [&] { return itemsIn(ask<GC_Season_Reward_Rspd>(request)); });
            }
    }

    // Fails if the game sells something that this test doesn't buy.
    void expectEverythingSold() {
        for (const auto& [row, cells] : tables.find("shop_mobile")->rows) {
            const bool isLesson =
                tables.number("shop_mobile", row, "shop_type") == static_cast<int>(E_ShopType::HERO_FLASH_UPGRAD);
            // The item of a lesson is an "any card" id, which gives the quality of its heroes:
            // anyCard + 2 means quality 3.
            const int quality = tables.number("shop_mobile", row, "item_id") - anyCard + 1;
            const bool isUseless = isLesson && std::ranges::count(GetParam().completed, quality) > 0;
            // Checks both directions: a lesson for a quality whose heroes are all at the top must
            // not have been sold, and every other row must have been.
            EXPECT_EQ(sold.contains(std::to_string(row)), !isUseless)
                << (isUseless ? "no hero can use offer " : "this test must buy offer ") << row;
        }
        // The purchase handlers form a linked list. This finds a handler whose type buyInShop()
        // was not called with.
        for (const auto* one = server::PurchaseHandlerEntry::first; one; one = one->next)
            EXPECT_TRUE(soldTypes.contains(one->type))
                << "this test must buy offers of type " << static_cast<int>(one->type);
    }

    // The login comes first, so that whatever it brings is already among the belongings before the
    // first mail is claimed.
    void claimMails() {
        player.logIn("one");  // brings the chests of new ranks
        for (const OneMail& mail : ask<GC_Mail_List_Rspd, CG_Mail_List_Rqst>().mailList) {
            if (mail.mailStatus != EMailStatus::Unclaimed) continue;
            CG_Mail_Claimed_Rqst request;
            request.mailId = mail.mailId;
            expectUseful("mail " + std::to_string(mail.mailId), {mail.itemList},
                         [&] { return itemsIn(ask<GC_Mail_Claimed_Rspd>(request)); });
        }
    }
};

TEST_P(UsefulPurchases, BringWhatWasShown) {
    // Moves to the end of the running season, so that the days below count from the start of a
    // season.
    server->advanceTime(season().passport.seasonRemainTime);
    player.runDebugCommand("cup " + std::to_string(cupsForPass));
    // Each round buys a pass and lets a whole season go by, so two earlier passes take 56 days.
    for (int i = 0; i < GetParam().earlierPasses; ++i) {
        EXPECT_TRUE(buy(seasonPass));
        server->advanceTime(seasonDays * oneDay);
        claimMails();
    }
    player.runDebugCommand("cup " + std::to_string(GetParam().cups - cupsForPass));
    player.runDebugCommand("gem 1000000");
    player.runDebugCommand("coin 1000000");
    player.runDebugCommand("band 0");
    for (const int one : GetParam().completed) player.runDebugCommand("complete " + std::to_string(one));
    claimMails();
    payFor(seasonPass, {{10111, 1}});
    // The first days have offers for new ranks, and the first three weekends special ones. The last day unlocks the
    // last step of the pass.
    int today = 0;
    // These are days since the start of the season. Because exchange() returns the previous day,
    // the time advances by 1, 4, 7, 7 and 8 days, which ends on the last of the 28 days.
    for (const int day : {1, 5, 12, 19, 27}) {
        server->advanceTime((day - std::exchange(today, day)) * oneDay);
        // The reply isn't needed. The request comes before the wait, so that the cards of the new
        // day are already there when it begins.
        shop();
        server->advanceTime(10);  // the shop sells no cards in the first seconds after they changed
        buyFromShop();
        buyActivities();
        checkWheelPrizes();
        buyFromGuild();
    }
    claimSeasonGifts();
    // Even gifts that the player can't use must bring something: a frame that they have, and one common card.
    constexpr int news = 4;
    // Two mails with one gift each, so that claimMails() checks each gift separately.
    player.runOnServer([](server::Context& context) {
        for (const int item : {seasonFrame, anyCard})
            server::sendMail(context, context.player->id, {.row = news, .gifts = {{item, 1}}});
    });
    claimMails();
    // Players of a lower rank can't buy everything yet. Their purchases were checked, but not
    // whether any are missing.
    if (rank >= highRank) expectEverythingSold();
}

// The names become part of the test names, where GoogleTest allows no spaces or punctuation.
INSTANTIATE_TEST_SUITE_P(Of, UsefulPurchases,
                         testing::Values(Customer{"NewPlayer", 90, 0, {}}, Customer{"InTheThirdSeason", 1400, 2, {}},
                                         Customer{"WithAllCommonHeroesAtTheTop", 2000, 0, {1}},
                                         Customer{"WithAllLegendsAtTheTop", 2000, 0, {3}},
                                         Customer{"WithHalfOfTheHeroesAtTheTop", 2000, 0, {everySecondHero}},
                                         Customer{"OwnsEverything", 5000, 0, {allAvatars, 1, 2, 3}}),
                         [](const auto& one) { return std::string(one.param.name); });

// The server would leave out an item whose count is missing.
TEST(RewardTables, EachItemHasACount) {
    server::Tables tables({sourceDir() + "/content/tables", sourceDir() + "/server/data"});
    // Each entry names a table, its column of items and the column with their counts. To cover
    // another reward column, add it here.
    constexpr struct {
        const char *table, *items, *counts;
    } rewards[] = {{"packages", "item", "item_sum"},      {"packages", "day_item", "day_sum"},
                   {"week_packages", "item", "item_sum"}, {"piggy_bank", "item", "item_sum"},
                   {"chest_mobile", "item", "item_sum"},  {"letters", "item", "item_sum"},
                   {"gift_tiers", "item", "item_sum"},    {"team_battle", "item", "item_sum"}};
    // Both cells are lists separated by colons, so equally many colons mean equally long lists:
    // three items need two colons, and so do their three counts.
    for (const auto& [table, items, counts] : rewards)
        for (const auto& [row, cells] : tables.find(table)->rows)
            EXPECT_EQ(std::ranges::count(tables.text(table, row, items), ':'),
                      std::ranges::count(tables.text(table, row, counts), ':'))
                << table << ", row " << row << ", column " << items;
}

}  // namespace
