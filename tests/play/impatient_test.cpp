#include <cstdlib>

#include "client/battle/board/game_play_controller.h"
#include "client/net/net_manager.h"
#include "engine/base/log.h"
#include "engine/base/random.h"
#include "server/job.h"
#include "tests/play/amounts.h"
#include "tests/play/curious_bot.h"
#include "tests/play/journal.h"
#include "tests/play/play_test.h"
#include "tests/play/shown_prices.h"

namespace {

// Delays replies by one to three seconds of game time. The server has carried out the request by then.
class LateReplies {
  public:
    void onFrame() {
        // After a pause, the client needs three frames to handle the reply and to post the next request.
        constexpr double betweenPauses = 3.5 * TestGame::frameTime;
        const double now = engine::Clock::sinceStart();
        if (!isOn || NetManager::inst().queueLength() == 0 || now < m_pauseEnd + betweenPauses) return;
        const int seconds = engine::randomInt(0, 3);
        NetManager::inst().SleepHttp(seconds);
        m_pauseEnd = now + seconds + 1;  // a pause lasts a second longer than requested
    }
    bool isOn = false;

  private:
    double m_pauseEnd = 0;
};

// Sets the clock to a few seconds before the end of a day, a week or a season.
void goToEndOf(int period) {
    constexpr int secondsLeft = 4;
    const int now = static_cast<int>(engine::Clock::utcMilliseconds() / 1000);
    engine::Clock::setUtcMilliseconds(1000LL * (server::periodStart(period, now) + period - secondsLeft));
}

void tapQuickly(TestGame& game, CuriousBot& player) {
    constexpr int taps = 5;
    for (int i = 0; i < taps; ++i) {
        if (GamePlayController::isInBattle && !game.shows("GameOverView")) {
            forceOutcome("win");
            game.waitFor("GameOverView");
        }
        const bool wantsToBuy = game.shows("MainView") && engine::randomInt(0, 3) > 0;
        if (!wantsToBuy || !player.tapPrice()) player.step();
    }
}

class ImpatientPlayer : public PlayTest, public testing::WithParamInterface<unsigned> {};

// In each round, the player taps several times while replies are late. When all replies have arrived, what they paid
// and what they own must match what they saw. Days, weeks and seasons end during some rounds. HALFBOARD_SEED chooses
// other random numbers.
TEST_P(ImpatientPlayer, PaysAndOwnsWhatTheScreenShowed) {
    const char* given = std::getenv("HALFBOARD_SEED");
    const unsigned seed = given ? static_cast<unsigned>(std::atoi(given)) : GetParam();
    engine::seedRandom(seed);
    keepsJournal = true;
    LateReplies lateReplies;
    ShownPrices prices;
    TestGame::Options options{.width = 270, .height = 480, .seed = seed, .residents = 30};
    options.onFrame = [&] {
        lateReplies.onFrame();
        prices.onFrame();
    };
    TestGame& game = start(options);
    // Adverts and payments for money change amounts without a shown price in gold or gems, so let both fail.
    engine::SimulatedSdk::choices().isAdvertLoaded = false;
    engine::SimulatedSdk::choices().payment = engine::SimulatedSdk::Payment::Canceled;
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"coin 500000", "gem 50000", "runes 3000", "cup 1500", "guild 3", "purse 5000", "mail 3",
                           "hero 20002", "season 12", "expeditions 5"});
    game.closePopups();

    static std::vector<std::string> faults;  // the game also logs while it ends
    const auto addFault = [](const std::string& what) { faults.push_back(what); };
    engine::Log::lines().add([addFault](const engine::LogLine& line) {
        if (line.type == engine::LogType::Exception || line.type == engine::LogType::Error) addFault(line.text);
    });
    CuriousBot player(game, seed);
    player.reportFault = addFault;
    player.beforeTap = [&](const engine::ui::Widget& button) { prices.recordTap(button); };
    takeOwnChanges();  // forget what the debug commands gave

    constexpr int rounds = 160, roundsOnPage = 4, pages = 5, roundsUntilMidnight = 12;
    constexpr int periods[] = {server::day, server::week, 4 * server::week};
    for (int round = 1; round <= rounds; ++round) {
        if (round % roundsUntilMidnight == 0) goToEndOf(periods[round / roundsUntilMidnight % 3]);
        lateReplies.isOn = true;
        tapQuickly(game, player);
        lateReplies.isOn = false;
        waitForReplies(game);
        game.run(3);  // bought cards fly to their place, and the player must wait for that
        waitForReplies(game);
        for (const std::string& fault : prices.findFaults()) addFault(fault);
        for (const std::string& fault : findWrongAmounts(game)) addFault(fault);
        ASSERT_THAT(faults, testing::IsEmpty()) << "seed " << seed << ", round " << round;
        if (round % roundsOnPage == 0 && player.returnToLobby())
            game.tap("MainView/botomlist/" + std::to_string(engine::randomInt(0, pages)));
    }
    EXPECT_GT(prices.payments, 10) << "the player should have bought more";
}

INSTANTIATE_TEST_SUITE_P(Seeds, ImpatientPlayer, testing::Range(1u, 5u));

}  // namespace
