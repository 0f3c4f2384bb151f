// A price rises while the player still sees the old one. A tap then costs nothing, and the client shows the new price.
#include <functional>

#include "client/activities/activity_proxy.h"
#include "client/config/hero_config.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/talent_proxy.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/chest_price.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "common/messages/heroes.h"
#include "tests/play/play_test.h"

namespace {

constexpr int hero = 20002, goldenChest = 10221, copperTicket = 14;

// Searches anew at each call, so that a list replaced by a reply does no harm. The chest must be
// there, as the result of the search is used directly; both chest cases add it with a debug
// command first.
const BattleChest& chest() {
    const std::vector<BattleChest>& all = BattleMainProxy::inst().battleMainData.battleChestInfo->battleChestList;
    return *std::ranges::find(all, goldenChest, &BattleChest::chestId);
}
// Calculated from the client's data, so this is the price that the player sees, not what the
// server would take.
int priceOfChest() {
    return gemsToOpenNow(chest().cdTime);
}
void openChest(TestGame&) {
    BattleMainProxy::inst().OpenBattleChest(chest().position, true);
}
int ownedGems() {
    return gameDataPorx::inst()._data.gems;
}

// Learns a talent, and those before it, up to the highest level.
void learnTalents(TestGame& game, std::initializer_list<int> talents) {
    // Each level must have arrived before the next is requested. The order of the list matters:
    // talents that others depend on come first.
    for (const int talent : talents)
        for (int level = 1; level <= 5; ++level) {
            game.run(0.4);  // faster taps count as double taps
            TalentProxy::inst().TalentLevelUp(talent);
            ASSERT_TRUE(game.waitFor([&] { return TalentProxy::inst().LevelOf(talent) == level; }));
        }
}
// Only the reply to this one request is late, by a second. Until it comes, the client still counts
// with the talents that the server has already taken away.
void resetTalentsWithLateReply(TestGame& game) {
    game.server().injectFaults({.delayShare = 1, .delaySeconds = 1, .command = CG_Talent_Reset_Rqst::wCmd, .times = 1});
    TalentProxy::inst().TalentReset();
}

const std::optional<LotteryData>& wheel() {
    return ActivityProxy::inst().data.lotteryData;
}

// One way for a price to rise unnoticed. `price` and `owned` read what the client knows, while
// `rise` must change only the server's view for the moment; the test checks this before it buys.
struct RisingPrice {
    const char* name;
    std::function<void(TestGame&)> prepare;
    int (*price)();
    int (*owned)();  // how much the player has of what the action costs
    void (*buy)(TestGame&);
    std::function<void(TestGame&)> rise;
    friend void PrintTo(const RisingPrice& one, std::ostream* out) { *out << one.name; }
};

const RisingPrice risingPrices[] = {
    {"ChestAfterTheHoursOfANewRank",
     [](TestGame& game) {
         // 86,000 s are 400 short of a day. The 500 s added later by `rise` lead to 86,500, just
         // past its end, while the client still shows the price from before.
         game.runDebugCommands({"cup 40", "chest 10221", "time 86000"});
         BattleMainSys::inst().GetBattleChestInfo(0);
     },
     &priceOfChest, &ownedGems, &openChest, [](TestGame& game) { game.runDebugCommands({"time 500"}); }},
    {"ChestWithoutTalents",
     [](TestGame& game) {
         game.runDebugCommands({"chest 10221"});
         learnTalents(game, {62031});
     },
     &priceOfChest, &ownedGems, &openChest, &resetTalentsWithLateReply},
    {"HeroWithoutTalents",
     [](TestGame& game) {
         game.runDebugCommands({"cards 20002"});
         learnTalents(game, {60031, 60021, 60011});
     },
     [] { return heroProxy::inst().GetHeroById(hero)->NextLevelCost().gold; },
     [] { return gameDataPorx::inst()._data.coin; }, [](TestGame&) { heroProxy::inst().LevelUPEvent(hero, 0); },
     &resetTalentsWithLateReply},
    {"SpinAfterTheMonthCard",
     [](TestGame& game) {
         // 30 days are 2,592,000 s, so 100 s are left here, and the 200 s of `rise` go past the
         // end.
         game.runDebugCommands({"cup 100", "copper 5", "favours 30010", "time 2591900"});
         game.run(2);
         ActivityProxy::inst().GetLotteryDraw(ELotteryType::CommonLevel, 1);  // free for everybody; the next isn't
         game.run(2);
         game.closePopups();
         // Loads the wheel's state again after the time jump and the first draw, as the price
         // below is derived from its free draws: 0 tickets while one is left, otherwise 1.
         ActivityProxy::inst().GetLotteryData(ELotteryType::CommonLevel);
         ASSERT_TRUE(game.waitFor("LuckyWheelView"));
     },
     [] { return wheel()->freeDraw > 0 ? 0 : 1; }, [] { return ItemProxy::inst().GetItemCount(copperTicket); },
     [](TestGame& game) { ASSERT_TRUE(game.tap("LuckyWheelView/oneBtn")); },
     [](TestGame& game) { game.runDebugCommands({"time 200"}); }},
};

class OutdatedPrice : public PlayTest, public testing::WithParamInterface<RisingPrice> {};

TEST_P(OutdatedPrice, IsNeitherTakenNorRaisedUnseen) {
    const RisingPrice& one = GetParam();
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"exp 100000", "gem 5000", "coin 50000"});
    game.run(1);
    // An ASSERT inside a helper leaves only the helper. This makes its failure end the test, too.
    ASSERT_NO_FATAL_FAILURE(one.prepare(game));
    game.run(2);
    const int price = one.price(), before = one.owned();
    one.rise(game);
    // Without this the test could pass for the wrong reason: if the client already knew the new
    // price, the first purchase would simply be made.
    ASSERT_EQ(one.price(), price) << "the player still sees the old price";
    one.buy(game);
    // The first attempt must bring a tip and the higher price but cost nothing. The second one,
    // with the new price in view, must be charged.
    EXPECT_TRUE(game.waitFor("FloatTipsView", 5)) << "a tip must say why nothing happens";
    EXPECT_TRUE(game.waitFor([&] { return one.price() > price; }, 10));
    EXPECT_EQ(one.owned(), before);
    one.buy(game);
    EXPECT_TRUE(game.waitFor([&] { return one.owned() < before; }, 10));
}
INSTANTIATE_TEST_SUITE_P(Prices, OutdatedPrice, testing::ValuesIn(risingPrices),
                         [](const auto& info) { return std::string(info.param.name); });

}  // namespace
