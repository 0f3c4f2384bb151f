// For everything that costs money, gems or gold, the player must get what the screen shows. New and old players
// buy all offers, as the table `offers` describes. To test a new offer, add a row there.
#include <functional>
#include <set>

#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/config/item_config.h"
#include "client/config/task_config.h"
#include "client/guild/guild_sys.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/heroes/talent_proxy.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/shop/shop_view.h"
#include "client/tasks/achieve_data_porx.h"
#include "client/ui/msg_box_controller.h"
#include "client/ui/ui_window_manager.h"
#include "engine/toolkit/list.h"
#include "server/handlers/rewards.h"
#include "server/hook.h"
#include "server/job.h"
#include "tests/play/amounts.h"
#include "tests/play/play_test.h"
#include "tests/play/promises.h"
#include "tests/server/collection_command.h"

namespace {

using Tab = E_ShopOrderType;

constexpr int experience = 1, gold = 2, gems = 3, runes = 16, pip = 20002;  // Pip is a hero

// Opens the offer with this number, from 0, and returns its path on the screen: that of a window or of a row. Returns
// an empty path if there is no such offer.
using Opener = std::function<std::string(TestGame& game, int number)>;

// Offers of one kind, and where the screen shows them. Cells, buttons and texts have the names of the layout.
struct Offer {
    std::string name;
    std::vector<int> products = {};  // the rows of shop_mobile.csv that are sold here
    Opener open = {};
    std::vector<Cell> contents = {};  // what the player gets
    std::vector<Cell> price = {};     // empty for real money
    std::string button = {};          // buys the offer; empty: a tap anywhere on it does
    std::string left = {};            // the text that says how often the player can still buy it
};

// ---- How to open the offers

// For offers with a window of their own, or several offers that follow each other in the same window.
Opener inWindow(const std::string& window, const std::function<void(TestGame& game, int number)>& open, int count = 1) {
    return [=](TestGame& game, int number) -> std::string {
        if (number >= count) return "";
        open(game, number);
        game.run(1);  // until nothing moves any more
        return game.shows(window) ? window : "";
    };
}

// Scrolls to a row of a list and returns its path, or an empty one if there is no such row.
std::string showRow(TestGame& game, const std::string& path, int number) {
    auto* list = dynamic_cast<engine::ui::List*>(game.find(path));
    if (!list || number >= list->numItems()) return "";
    list->scrollToView(number);
    game.run(0.1);
    return path + "/" + std::to_string(list->itemIndexToChildIndex(number));
}

std::string openTab(TestGame& game, Tab tab) {
    ShopSys::inst().ShopSkipToView(tab, E_ShopSkipFrom::NONE);
    game.run(0.7);
    const ShopView* page = uiWindowManager::inst().Showing<ShopView>();
    if (!page || !page->items.contains(tab)) return "";
    const auto* tabs = dynamic_cast<engine::ui::List*>(game.find("ShopView/content/ShopList"));
    return "ShopView/content/ShopList/" + std::to_string(tabs->childIndex(page->items.at(tab)->gcom()));
}
// For a tab of the shop. The names of its offers are `part` and a number from `first` on, such as "item1".
Opener inTab(Tab tab, const std::string& part, int first) {
    return [=](TestGame& game, int number) {
        const std::string path = openTab(game, tab) + "/" + part + std::to_string(first + number);
        return game.shows(path) ? path : "";
    };
}
std::string openPromotion(TestGame& game, int number) {
    return number == 0 ? openTab(game, Tab::RECOMMEND_BOX) : "";
}

Opener inBaskets(const std::string& tab, const std::string& list) {
    return [=](TestGame& game, int number) -> std::string {
        if (!ActivitySys::inst().ShowRemainChargeView(false)) return "";
        game.run(1);
        return game.tap("RemainChargeView/" + tab) ? showRow(game, "RemainChargeView/" + list, number) : "";
    };
}
Opener inGuildShop(E_GuildShopType type) {
    return [=](TestGame& game, int number) {
        GuildSys::inst().ShowGuildShopView(type);
        waitForReplies(game);
        game.run(0.5);
        return showRow(game, "GuildShopView/shopItemContent/list", number);
    };
}

void openFullPiggyBank(TestGame& game, int) {
    game.runDebugCommands({"piggy 100"});
    ShopSys::inst().ShowPiggyInfoView();
}
void openWheelTickets(TestGame& game, int number) {
    ActivityProxy::inst().GetLotteryData(number == 0 ? ELotteryType::CommonLevel : ELotteryType::HighLevel);
    waitForReplies(game);
    game.tap("LuckyWheelView/addBi");
}
// A chest that is unlocking can be opened immediately for gems.
void openUnlockingChest(TestGame& game, int number) {
    constexpr const char* chests[] = {"chest 10201", "chest 10211", "chest 10221"};
    game.runDebugCommands({chests[number]});
    BattleMainSys::inst().GetBattleChestInfo(0);
    waitForReplies(game);
    BattleMainSys::inst().UnlockBattleChest(1);
    waitForReplies(game);
    BattleMainSys::inst().ShowBattleInfoView(1);
}
void openHero(TestGame& game, int) {
    game.runDebugCommands({"cards " + std::to_string(pip), "runes 100"});
    game.run(1);  // the last hero level may have raised the player's level, which opens a window
    game.closeWindows();
    HeroSys::inst().ShowHeroInfo(heroProxy::inst().GetHeroById(pip));
}
void askForGold(TestGame&, int) {
    MsgBoxController::inst().ShowGemBuyCoinTips(EGemBuyCoin::HeroLevelUp, gameDataPorx::inst()._data.coin + 39, {});
}
void askForRunes(TestGame&, int) {
    MsgBoxController::inst().ShowGemBuyRuneTips(gameDataPorx::inst()._data.runeData.spriteRed + 7, 0, 0, 0, {}, {});
}

// ---- The offers

// The order matters: only players with a subscription can buy all weekly supplies.
const std::vector<Offer> offers = {
    {.name = "gem packs",
     .products = {20001, 20002, 20003, 20004, 20005, 20006},
     .open = inTab(Tab::GEMS, "list/", 0),
     .contents = {{.picture = "itemIcon", .number = "itemNum", .percent = "addNum"}}},
    {.name = "gems in a hurry",
     .products = {20003},
     .open = inWindow("FastPaymentView", [](TestGame&, int) { ShopSys::inst().ShowFastPaymentView(); }),
     .contents = {{"gem", "gemCount"}},
     .button = "BuyBtn"},
    {.name = "first basket",
     .products = {30002},
     .open = inWindow("FirstChargeView", [](TestGame&, int) { ActivitySys::inst().ShowFirstChargeView(false); }),
     .contents = {{"n11", "goldNum"}, {"n13", "gemsNum"}, {"ChestIcon", "n10"}, {"head"}},
     .button = "BuyBtn"},
    {.name = "subscription",
     .products = {30003},
     .open = inWindow("VipInfoView", [](TestGame&, int) { ShopSys::inst().ShowVipInfoView(E_OrderFrom::NONE); }),
     .contents = {{.number = "greeting", .item = gems}},
     .button = "okBtn"},
    {.name = "month card",
     .products = {30010},
     .open =
         inWindow("MonthCardInfoView", [](TestGame&, int) { ShopSys::inst().ShowMonthCardView(E_OrderFrom::NONE); }),
     .contents = {{.number = "greeting", .item = gems}},
     .button = "okBtn"},
    {.name = "weekly supplies",
     .products = {30015, 30016, 30017},
     .open = inTab(Tab::SUPPLY_GIHT, "item", 1),
     .contents = {{"itemIcon_1", "itemCountTxt_1"},
                  {"itemIcon_2", "itemCountTxt_2"},
                  {"itemIcon_3", "itemCountTxt_3"}}},
    {.name = "daily baskets",
     .products = {30009, 30011, 30012},
     .open = inBaskets("dayTag", "dayitemList"),
     .contents = {{"item1icon", "itme1Num"}, {"item2icon", "itme2Num"}, {"item3icon", "itme3Num"}, {"boxicon"}},
     .button = "BuyBtn"},
    {.name = "promotion",
     .products = {10111},
     .open = &openPromotion,
     .contents =
         {{"goldIcon", "goldNum"}, {"gemsIcon", "gemsNum"}, {"runeIcon", "runeNum"}, {"iconBuilding"}, {"head"}},
     .button = "BG"},
    {.name = "travel packages",
     .products = {30004, 30005},
     .open = inWindow(
         "LimitedChargeView", [](TestGame&, int) { ActivitySys::inst().ShowLimitedChargeView(false); }, 2),
     .contents = {{"n11", "goldNum"}, {"n13", "gemsNum"}, {"ChestIcon", "n10"}},
     .button = "BuyBtn"},
    {.name = "gold",
     .products = {10001, 10002, 10003},
     .open = inTab(Tab::GOLD, "list/", 0),
     .contents = {{"itemIcon", "itemNum"}},
     .price = {{.number = "price"}}},
    {.name = "chests",
     .products = {10101, 10102, 10103},
     .open = inTab(Tab::BOX, "box", 1),
     .contents = {{"box"}},
     .price = {{.number = "unlockText"}}},
    {.name = "fortune chest",
     .products = {10112},
     .open = inWindow("DailyFortuneInfoView", [](TestGame&, int) { ShopSys::inst().ShowDailyFortuneInfoView(); }),
     .contents = {{.picture = "n18", .number = "goldNum", .isMaximum = true},
                  {.number = "n30", .item = gems},
                  {"hero1/hero1", "hero1/card1Count"},
                  {"hero2/hero1", "hero2/card1Count"},
                  {"hero3/hero1", "hero3/card1Count"},
                  {"hero4/hero1", "hero4/card1Count"}},
     .price = {{.number = "buyBtn"}},
     .button = "buyBtn"},
    {.name = "piggy bank",
     .products = {30014},
     .open = inWindow("PiggyInfoView", &openFullPiggyBank, 6),  // each one is larger, up to the fifth
     .contents =
         {{"n57", "cardNum"}, {"n56", "rareNum"}, {"n55", "legendNum"}, {"n62", "coinNum"}, {"n64", "lotteryNum"}},
     .price = {{.number = "buyBtn"}},
     .button = "buyBtn"},
    {.name = "hero cards",
     .open = inTab(Tab::CARD, "card", 1),
     .contents = {{"icon", "numText"}},
     .price = {{.number = "price"}}},
    {.name = "avatars", .open = inTab(Tab::AVATAR, "item", 1), .contents = {{"icon"}}, .price = {{.number = "price"}}},
    {.name = "weekly offers",
     .open = inBaskets("weekTag", "weekitemList"),
     .contents = {{"shopIcon", "itemCountTxt"}},
     .price = {{"currencyIcon", "priceTxt"}},
     .left = "dailyLimitTxt"},
    {.name = "guild shop",
     .open = inGuildShop(E_GuildShopType::Guild),
     .contents = {{"shopIcon", "itemCountTxt"}},
     .price = {{"currencyIcon", "priceTxt"}}},
    {.name = "mystery stall",
     .open = inGuildShop(E_GuildShopType::Mystery),
     .contents = {{"shopIcon", "itemCountTxt"}},
     .price = {{"currencyIcon", "priceTxt"}},
     .left = "dailyLimitTxt"},
    {.name = "missing gold",
     .open = inWindow("MsgBoxView", &askForGold),
     .contents = {{.number = "contentText", .item = gold}},
     .price = {{.number = "contentText"}},
     .button = "okBtn"},
    {.name = "missing runes",
     .open = inWindow("MsgBoxView", &askForRunes),
     .contents = {{.number = "contentText", .item = runes}},
     .price = {{.number = "contentText"}},
     .button = "okBtn"},
    {.name = "wheel tickets",
     .open = inWindow("LuckyBuyItemView", &openWheelTickets, 2),
     .contents = {{"itemicon", "number"}},
     .price = {{"gem", "joinFeeGemCountTxt"}},
     .button = "joinBtn"},
    {.name = "chests from fights",
     .open = inWindow("ChestInfoView", &openUnlockingChest, 3),
     .contents = {{"goldIcon", "goldCountText"},
                  {"cardIcon", "cardCountText"},
                  {"rareCardIcon", "rareCardCountTxt"},
                  {"legendCardIcon", "legendCardCountTxt"}},
     .price = {{"immUnlockGemsIcon", "unlocakPrice"}},
     .button = "unlockBtn"},
    {.name = "hero levels",
     .open = inWindow("HeroInfoView", &openHero, 5),
     .contents = {{.number = "tip_expnum", .item = experience}},
     .price = {{"levelupBtn/goleIcon", "levelupBtn/goldTxt"},
               {"levelupBtn/runeIcon", "levelupBtn/runeTxt"},
               {.number = "heroItem/number/number", .item = pip}},
     .button = "levelupBtn"},
};

// The season pass, the level gifts and the lessons. They bring their contents later, or levels instead of items, so
// they have tests of their own.
const std::set<int> otherProducts = {30001, 30013, 30006, 30007};

// Windows that open after a tap on an offer, to confirm the purchase. They must show the same contents and price.
const Offer confirmations[] = {
    {.name = "ShopInfoView", .contents = {{"icon", "cardCount"}}, .price = {{.number = "buyBtn"}}, .button = "buyBtn"},
    {.name = "ShopInfoView",
     .contents = {{.number = "pirce"}},
     .price = {{.number = "goldBuyBtn"}},
     .button = "goldBuyBtn"},
    {.name = "ShopAvatarInfoView", .contents = {{"icon"}}, .price = {{.number = "price"}}, .button = "BuyBtn"},
    {.name = "BuyItemSureView",
     .contents = {{"icon", "itemCountTxt"}},
     .price = {{"currencyIcon", "priceTxt"}},
     .button = "BuyBtn"},
    {.name = "BoxInfoView", .contents = Promise::chestContents, .price = {{"icon", "value"}}, .button = "buyBtn"},
};

// ---- The players

struct Customer {
    const char* name;
    std::function<void(TestGame&)> prepare;
    // Offers that this player can't buy. They own them already, their rank is too low, or the time of the offer is
    // over.
    std::set<std::string> missing = {};
    friend void PrintTo(const Customer& one, std::ostream* out) { *out << one.name; }
};

// Waits until a purchase is delivered. The reply to one request may lead to the next one.
void waitForDelivery(TestGame& game) {
    for (int i = 0; i < 3; ++i) {
        game.run(0.1);
        waitForReplies(game);
    }
}

void pay(TestGame& game, std::initializer_list<int> products) {
    for (const int product : products) {
        ShopSys::inst().RechargeBuy(product, E_OrderFrom::NONE);
        waitForDelivery(game);
        game.closeWindows();
    }
}

const MazeData& season() {
    return BattleMainProxy::inst().battleMainData.mazeData;
}
void advanceTime(TestGame& game, int seconds) {
    game.runDebugCommands({"time " + std::to_string(seconds)});
    BattleMainProxy::inst().SeasonInfoRqst();
    ActivityProxy::inst().ActivityDataRqst();
    waitForDelivery(game);
    game.closeWindows();
}
void beginNextSeason(TestGame& game) {
    advanceTime(game, season().passport->seasonRemainTime + 1);
}

// Learns the talents that raise the contents of chests and the experience for hero levels, or lower prices.
void learnTalents(TestGame& game) {
    for (int level = 1; level <= 3; ++level)
        for (const int talent : {60031, 60021, 60011, 62031, 62021, 62033}) {
            TalentProxy::inst().TalentLevelUp(talent);
            game.run(0.4);  // faster taps count as double taps
            waitForReplies(game);
            EXPECT_EQ(TalentProxy::inst().LevelOf(talent), level);
        }
}

const Customer customers[] = {
    {"New", [](TestGame& game) { game.runDebugCommands({"cup 100"}); }, {"travel packages"}},
    {"Regular",
     [](TestGame& game) {
         game.runDebugCommands({"cup 1400", "exp 900000"});
         pay(game, {30001, 30002});
         BattleMainProxy::inst().SeasonRewardRqst(1, 0, 1);  // an avatar frame, which all passes bring
         beginNextSeason(game);
         pay(game, {30001});
         beginNextSeason(game);
         learnTalents(game);
     },
     {"first basket", "promotion", "travel packages"}},
    {"Collector",
     [](TestGame& game) {
         game.runDebugCommands({"complete 0", "complete 1", "complete 2", "complete 3", "cup 5000"});
     },
     {"avatars", "hero levels"}},
};
const Customer &newcomer = customers[0], &regular = customers[1];

// ---- The tests

class Shopping : public PlayTest {
  protected:
    void startGame(const Customer& customer) {
        start({.width = 270, .height = 480, .seed = 1, .residents = 30});
        ASSERT_TRUE(game().enterGame());
        customer.prepare(game());
        game().runDebugCommands({"gem 20000", "coin 90000", "guild 1", "purse 9000"});
        advanceTime(game(), 1);
    }
    Promise read(const std::string& place, const std::vector<Cell>& contents, const std::vector<Cell>& price = {}) {
        Promise promise;
        promise.add(game(), place, contents);
        promise.subtract(game(), place, price);
        return promise;
    }
    // Runs a purchase, and checks that the player gets what was promised, and nothing else.
    void expectGoods(const Promise& promise, const std::function<void()>& purchase) {
        const Amounts before = readOwnedAmounts(game());
        ASSERT_NO_FATAL_FAILURE(purchase());
        waitForDelivery(game());
        for (const std::string& fault : promise.findFaults(difference(readOwnedAmounts(game()), before)))
            ADD_FAILURE() << fault;
        game().closeWindows();
    }
    void buy(const Offer& offer, const std::string& place) {
        const Promise promise = read(place, offer.contents, offer.price);
        expectGoods(promise, [&] {
            ASSERT_TRUE(game().tap(offer.button.empty() ? place : place + "/" + offer.button));
            game().run(0.3);
            for (const Offer& question : confirmations) {
                const std::string button = question.name + "/" + question.button;
                if (question.name == place || !game().shows(button)) continue;
                EXPECT_EQ(read(question.name, question.contents, question.price), promise)
                    << question.name << " shows something else than the offer";
                ASSERT_TRUE(game().tap(button));
                break;
            }
        });
    }
};

class SoldGoods : public Shopping, public testing::WithParamInterface<Customer> {};

TEST_P(SoldGoods, AreWhatTheScreenShows) {
    ASSERT_NO_FATAL_FAILURE(startGame(GetParam()));
    for (const Offer& offer : offers) {
        SCOPED_TRACE(offer.name);
        // Offers that are sold out or locked show no price.
        const auto isOnSale = [&](const std::string& place) {
            return offer.price.empty() || game().shows(place + "/" + offer.price.front().number);
        };
        int bought = 0;
        std::string place;
        for (int number = 0; !(place = offer.open(game(), number)).empty(); ++number) {
            SCOPED_TRACE(place);
            if (!isOnSale(place)) continue;
            const int left = offer.left.empty() ? 1 : numbersOn(game(), place + "/" + offer.left).at(0);
            for (int time = 0; time < left; ++time)
                ASSERT_NO_FATAL_FAILURE(buy(offer, time == 0 ? place : offer.open(game(), number)));
            if (!offer.left.empty()) {
                EXPECT_FALSE(isOnSale(offer.open(game(), number)))
                    << "the screen said that only " << left << " are left";
            }
            ++bought;
        }
        EXPECT_EQ(bought == 0, GetParam().missing.contains(offer.name))
            << "`missing` must list the offers that this player can't buy. The player has bought " << bought;
    }
}

TEST_P(SoldGoods, IncludeAllGiftsOfTheSeasonPass) {
    ASSERT_NO_FATAL_FAILURE(startGame(GetParam()));
    ShopSys::inst().ShowMazePassInfoView(E_OrderFrom::NONE);
    game().run(0.5);
    Promise gifts;
    std::string row;
    for (int number = 0; !(row = showRow(game(), "MazePassInfoView/rewardList", number)).empty(); ++number)
        gifts.add(game(), row,
                  {{"chestIcon", "count"},
                   {"gemIcon", "count"},
                   {"goldIcon", "count"},
                   {"headIcon", "count"},
                   {"otherIcon", "count"}});
    const int wins = numbersOn(game(), "MazePassInfoView/headTips").at(0);
    EXPECT_EQ(numbersOn(game(), "MazePassInfoView/n28").at(0), season().passport->seasonRemainTime / server::day);
    expectGoods(gifts, [&] {
        ASSERT_TRUE(game().tap("MazePassInfoView/buyBtn"));
        waitForDelivery(game());
        game().runDebugCommands({"season " + std::to_string(wins)});
        advanceTime(game(), season().passport->seasonRemainTime - 3600);
        for (const SeasonRank& step : std::vector(season().rankList)) {
            BattleMainProxy::inst().SeasonRewardRqst(step.id, 0, 1);
            waitForReplies(game());
        }
    });
}

INSTANTIATE_TEST_SUITE_P(Customers, SoldGoods, testing::ValuesIn(customers),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_F(Shopping, AllProductsOfTheTableAreTested) {
    ASSERT_NO_FATAL_FAILURE(startGame(newcomer));
    std::set<int> tested = otherProducts;
    for (const Offer& offer : offers) tested.insert(offer.products.begin(), offer.products.end());
    for (const ShopConfig* product : ShopConfigManager::Instance().GetAllConfig())
        EXPECT_TRUE(tested.contains(product->ID)) << "add product " << product->ID << " to the table `offers`";
}

TEST_F(Shopping, TheFirstBasketBringsItsGiftEachDay) {
    ASSERT_NO_FATAL_FAILURE(startGame(newcomer));
    ActivitySys::inst().ShowFirstChargeView(false);
    game().run(0.5);
    const Promise promised =
        read("FirstChargeView", {{"n43", "dailyGoldNum"}, {"n52", "dailyGemNum"}, {"chestIcon", "n53"}});
    const int days = numbersOn(game(), "FirstChargeView/days").at(0);
    pay(game(), {30002});
    for (int day = 1; day <= days; ++day) {
        SCOPED_TRACE(day);
        ActivitySys::inst().ShowDailyOfferView();
        game().run(0.5);
        const Promise gift =
            read("DaillyOfferView", {{"n13", "goldNum"}, {"n15", "gemsNum"}, {"ChestIcon", "chestNum"}});
        EXPECT_EQ(gift, promised);
        expectGoods(gift, [&] { ASSERT_TRUE(game().tap("DaillyOfferView/getBtn")); });
        advanceTime(game(), server::day);
    }
    EXPECT_FALSE(ActivityProxy::inst().data.firstPackageData->isOpen) << "the gifts last longer than promised";
}

TEST_F(Shopping, LevelGiftsBringTheirGemsWithAllLevels) {
    ASSERT_NO_FATAL_FAILURE(startGame(newcomer));
    game().runDebugCommands({"exp 900000"});
    game().run(1);
    game().closeWindows();
    openTab(game(), Tab::GRATIS_BOX);
    uiWindowManager::inst().Showing<ShopView>()->skipToTop();
    game().run(0.1);
    expectGoods(read("ShopView/content/baselevel", {{"", "cangetTxt", gems}}), [&] {
        ASSERT_TRUE(game().tap("ShopView/content/baselevel/click"));
        waitForDelivery(game());
        for (const AchieveConfig* level : AchieveconfigManager::Instance().GetAllConfig())
            if (level->target == AchieveDataPorx::levelGifts) {
                AchieveDataPorx::inst().RewardEvent(level->ID);
                waitForReplies(game());
            }
    });
}

// Most chests aren't sold, but won. Their window must be right, too, with the talents of a regular player.
TEST_F(Shopping, ChestsContainWhatTheirWindowLists) {
    ASSERT_NO_FATAL_FAILURE(startGame(regular));
    for (const chestConfig* chest : ChestconfigManager::Instance().GetAllConfig()) {
        SCOPED_TRACE(chest->ID);
        ShopSys::inst().ShowBoxInfoView(chest->ID, false, E_CurrencyType::NONE, 0, {});
        game().run(0.1);
        expectGoods(read("BoxInfoView", Promise::chestContents), [&] {
            connectAsSamePlayer(game()).runOnServer(
                [&](server::Context& context) { server::openChest(context, *context.player, chest->ID); });
        });
    }
}

// On some weekends, the game sells lessons, which raise a hero to a certain level, or more gems in each pack.
TEST_F(Shopping, WeekendsKeepTheirPromises) {
    ASSERT_NO_FATAL_FAILURE(startGame(regular));
    beginNextSeason(game());
    advanceTime(game(), 5 * server::day);  // from Monday to Saturday
    const auto& activities = ActivityProxy::inst().data;
    int lessons = 0, bonuses = 0;
    for (int weekend = 1; weekend <= 4; ++weekend) {
        SCOPED_TRACE(weekend);
        for (const E_HeroQulity quality : {E_HeroQulity::Rare, E_HeroQulity::Legend}) {
            const auto& lesson = ActivityProxy::inst().GetHeroFlashUpgradeData(quality);
            if (!lesson || !lesson->isOpen) continue;
            const int hero = lesson->heroList.at(static_cast<size_t>(lesson->currHeroIndex)).heroId;
            BattleMainSys::inst().ShowHeroFlashUpgrad(quality);
            game().run(0.5);
            const int level = numbersOn(game(), "HeroFlashUpgradeView/levelAndQualityTxt").at(0);
            const int shownExperience = numbersOn(game(), "HeroFlashUpgradeView/baseExpCountTxt").at(0);
            const int before = readOwnedAmounts(game())[experience];
            ASSERT_TRUE(game().tap("HeroFlashUpgradeView/buyBtn"));
            waitForDelivery(game());
            EXPECT_EQ(ItemProxy::inst().GetItemData(hero)->level, level);
            EXPECT_EQ(readOwnedAmounts(game())[experience] - before, shownExperience);
            game().closeWindows();
            ++lessons;
        }
        if (activities.extraGemPackageData && activities.extraGemPackageData->isOpen) {
            const Offer& gemPacks = offers.front();
            buy(gemPacks, gemPacks.open(game(), 0));
            ++bonuses;
        }
        advanceTime(game(), server::week);
    }
    EXPECT_EQ(lessons, 2);
    EXPECT_EQ(bonuses, 1);
}

}  // namespace
