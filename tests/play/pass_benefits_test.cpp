// The month card and the subscription must bring the benefits that their windows list, in all languages.
#include <algorithm>

#include "client/fight/pvp_data_proxy.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_sys.h"
#include "common/messages/activities.h"
#include "common/messages/expedition.h"
#include "common/messages/fight.h"
#include "common/messages/tasks.h"
#include "server/job.h"
#include "tests/play/fight_bot.h"
#include "tests/play/play_test.h"
#include "tests/play/promises.h"
#include "tests/server/fighter.h"

namespace {

// Returns the numbers in each line of a window that sells benefits.
std::vector<std::vector<int>> readBenefits(TestGame& game, const std::string& window) {
    // A row without numbers still takes its place as an empty vector, so the fixed indices in the
    // test stay true. Reading stops at the first row that isn't shown.
    std::vector<std::vector<int>> lines;
    for (int row = 0; game.shows(window + "/list/" + std::to_string(row)); ++row)
        lines.push_back(numbersOn(game, window + "/list/" + std::to_string(row) + "/content"));
    return lines;
}

struct Prize {
    int gold, runes;
};
Prize winFight(Fighter& player) {
    const GC_Fight_Result_Rspd won = player.winAgainstBot();
    return {won.coin, won.spriteGreen + won.spriteRed + won.spriteBlue + won.spriteYellow};
}

class PassBenefits : public PlayTest, public testing::WithParamInterface<const char*> {};

TEST_P(PassBenefits, AreThoseThatTheWindowsList) {
    TestGame& game = start({.language = GetParam()});
    ASSERT_TRUE(game.enterGame());
    ShopSys::inst().ShowVipInfoView(E_OrderFrom::NONE);
    game.run(0.5);
    const std::vector<std::vector<int>> subscription = readBenefits(game, "VipInfoView");
    game.closeWindows();
    ShopSys::inst().ShowMonthCardView(E_OrderFrom::NONE);
    game.run(0.5);
    const std::vector<std::vector<int>> lines = readBenefits(game, "MonthCardInfoView");
    EXPECT_EQ(subscription, lines);
    // Stop here otherwise, because the indices below reach up to 7. A row with too few numbers
    // makes at() throw, which also fails the test.
    ASSERT_EQ(lines.size(), 8u);
    const int hours = lines[0].at(0), waitingChests = lines[0].at(1), moreGold = lines[2].at(0), tasks = lines[4].at(0),
              runes = lines[5].at(0), expeditions = lines[6].at(0), spins = lines[7].at(0);
    const int days = numbersOn(game, "MonthCardInfoView/greeting").at(1);
    // The first wins of a day bring a multiple of the reward. The languages name both numbers in different orders.
    const auto [multiple, firstWins] = std::minmax(lines[3].at(0), lines[3].at(1));

    // Measure what the month card changes.
    TestServer server;
    Fighter player(server, "one");
    player.runDebugCommand("cup 4250");    // winning some fights doesn't change this rank
    player.runDebugCommand("exp 900000");  // room for all runes
    struct Measure {
        int tasks, runes, spins, refreshes;
    };
    // Measuring uses things up: the loop refreshes the expeditions until the next refresh costs
    // gems, and counts the free ones. A second call therefore finds only the refreshes that were
    // added in between.
    const auto measure = [&] {
        const GC_User_Data_Rspd data = player.data();
        const GC_Activity_Data_Rspd activities = player.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst());
        const size_t taskCount = player.ask<GC_Task_Data_Rspd>(CG_Task_Data_Rqst()).taskList.size();
        int refreshes = 0;
        while (player.ask<GC_Expedition_Data_Rspd>(CG_Expedition_Data_Rqst()).manualRefreshCostGem == 0) {
            player.ask<GC_Expedition_Refresh_Rspd>(CG_Expedition_Refresh_Rqst());
            ++refreshes;
        }
        return Measure{static_cast<int>(taskCount), data.runeData.spriteRedLimit, activities.challengeList.freeDraw,
                       refreshes};
    };
    // Both must come before the card: this measurement spends the usual free refreshes, and the
    // win shows the plain reward.
    const Measure before = measure();
    const Prize usual = winFight(player);
    player.runDebugCommand("favours 30010");
    // The remaining days and the hours until the next chest are counted from here.
    const double bought = server.secondsPassed();
    const Measure after = measure();
    EXPECT_EQ(after.tasks - before.tasks, tasks);
    EXPECT_EQ(after.runes - before.runes, runes);
    EXPECT_EQ(after.spins - before.spins, spins);
    EXPECT_EQ(after.refreshes, expeditions) << "the usual refreshes have been used before";
    // One win more than the window names, to see that the multiple ends there. With 3 first wins,
    // win 4 has the factor 1.
    for (int win = 1; win <= firstWins + 1; ++win) {
        SCOPED_TRACE("win " + std::to_string(win));
        const int factor = win <= firstWins ? multiple : 1;
        const Prize prize = winFight(player);
        // The percentage applies to the multiplied gold and is rounded down last. With 15 gold, a
        // multiple of 2 and 10 percent more, that is 30 + 3 = 33, while rounding before
        // multiplying would give 32. Runes get no percentage.
        EXPECT_EQ(prize.gold, usual.gold * factor + usual.gold * factor * moreGold / 100);
        EXPECT_EQ(prize.runes, usual.runes * factor);
    }
    const auto status = [&] { return player.ask<GC_Activity_Data_Rspd>(CG_Activity_Data_Rqst()).monthCardStatus; };
    // Adding the time since the start to what remains gives the full length of the card, however
    // long the fights took.
    EXPECT_NEAR(status().remainTime + server.secondsPassed() - bought, days * server::day, 1);
    // The first free chest is ready at once, and the next one after these hours.
    player.ask<GC_Activity_FreeChest_Rspd>(CG_Activity_FreeChest_Rqst());
    // Go to 10 seconds before the hours end, less what has already passed. If the card came at
    // second 100 and the clock shows 160, this skips the hours minus 70 seconds. The 20 seconds
    // below then cross the limit.
    server.advanceTime(bought + hours * server::hour - 10 - server.secondsPassed());
    EXPECT_EQ(status().freeChestCount, 0) << "the next chest is ready before " << hours << " hours have passed";
    server.advanceTime(20);
    EXPECT_EQ(status().freeChestCount, 1) << "the next chest takes more than " << hours << " hours";
    // If nobody collects them, the chests must stop at the number that the window names.
    server.advanceTime(server::week);
    EXPECT_EQ(status().freeChestCount, waitingChests);
}

INSTANTIATE_TEST_SUITE_P(Languages, PassBenefits, testing::Values("English", "ChineseSimplified", "ChineseTraditional"),
                         [](const auto& info) { return std::string(info.param); });

// Only a limited number of wins a day bring rewards at all, and the month card adds to no others.
TEST_F(PlayTest, TheMonthCardCountsOnlyExtraRewardsThatCanStillCome) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"cup 400", "favours 30010"});  // a new rank would refresh the window's data
    ASSERT_TRUE(FightBot(game).findRival());
    ASSERT_TRUE(game.waitFor([] { return forceOutcome("win"), PvpDataProxy::inst().isOver; }));
    returnToLobby(game);
    game.closeWindows();

    gameData& player = gameDataPorx::inst()._data;
    // The expected number is the wins left plus the one just won, but at most 10: 7 + 1 = 8, 0 + 1
    // = 1, and 9 + 1 just reaches 10.
    const struct {
        int winsLeft, extraRewards;
    } cases[] = {{player.fightRewardCountLimit - 1, 10}, {9, 10}, {7, 8}, {0, 1}};
    for (const auto& [winsLeft, extraRewards] : cases) {
        // This changes the client's own data, so the window is opened anew for each case to show
        // it.
        player.fightRewardCount = player.fightRewardCountLimit - winsLeft;
        ShopSys::inst().ShowMonthCardView(E_OrderFrom::NONE);
        game.run(0.5);
        const std::vector<int> numbers = numbersOn(game, "MonthCardInfoView/activeWinsTips");
        ASSERT_EQ(numbers.size(), 3u);
        EXPECT_EQ(numbers[1], 1) << "the win must count at once";
        EXPECT_EQ(numbers[2], extraRewards) << "with " << winsLeft << " wins left";
        game.closeWindows();
    }
}

}  // namespace
