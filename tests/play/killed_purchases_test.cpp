// A player buys with money and with gems while the game and the server are killed at random moments and replies get
// lost, delayed, repeated or damaged. HALFBOARD_PURCHASES=200 makes 200 payments, and ten times as many purchases with
// gems.
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>

#include <chrono>
#include <fstream>
#include <map>
#include <random>
#include <set>
#include <thread>
#include <utility>

#include "client/core/listening.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/shop/shop_proxy.h"
#include "client/shop/shop_sys.h"
#include "common/messages/payment.h"
#include "engine/sdk/store_ledger.h"
#include "tests/play/play_test.h"
#include "tools/source_dir.h"

using namespace std::chrono_literals;

namespace {

// One gem pack pays for 12000 / 50 = 240 purchases of gold, far more than the ten purchases that
// the test wants for each payment.
constexpr int gemPackId = 20006, gemsInPack = 12000, goldPackId = 10001, goldInPack = 1000, priceOfGold = 50;
constexpr int gemsAtFirst = 50, goldAtFirst = 100;

// The spawned processes inherit this variable, so the main test must set it before it starts them.
// It must not be missing, because a std::string can't be made from null.
std::string dataFolder() {
    return std::getenv("HALFBOARD_SHOPPER");
}

int wantedPayments() {
    const char* const wish = std::getenv("HALFBOARD_PURCHASES");
    return wish ? std::atoi(wish) : 5;
}

// Runs one test of this program in another process that can be killed at any moment.
class KillableProcess {
  public:
    explicit KillableProcess(std::string test) : m_test("--gtest_filter=KilledShopper.DISABLED_" + std::move(test)) {}
    ~KillableProcess() { kill(); }
    void start() {
        std::string program = "/proc/self/exe", also = "--gtest_also_run_disabled_tests", quietly = "--gtest_brief=1";
        char* const arguments[] = {program.data(), m_test.data(), also.data(), quietly.data(), nullptr};
        ASSERT_EQ(posix_spawn(&m_process, program.c_str(), nullptr, nullptr, arguments, environ), 0);
    }
    void kill() {
        // 0 means that no process is running. ::kill() with 0 would hit the whole process group,
        // this test included.
        if (m_process == 0) return;
        ::kill(m_process, SIGKILL);
        // Wait for the end, so that no zombie stays and the port and the files are free before a
        // successor starts.
        waitpid(m_process, nullptr, 0);
        m_process = 0;
    }
    bool hasEnded() {
        // With WNOHANG, waitpid() returns 0 while the process still runs. Otherwise the process
        // has been collected and the system may reuse its id, so kill() must no longer know it. An
        // end is therefore reported only once.
        if (m_process == 0 || waitpid(m_process, nullptr, WNOHANG) == 0) return false;
        m_process = 0;
        return true;
    }

  private:
    std::string m_test;
    pid_t m_process = 0;
};

// Appends a line to a file, so that a kill loses no events.
void logEvent(const std::string& what) {
    // The newline is joined to the text first, so that both are written together. The flush hands
    // them to the kernel, which keeps them when the process dies.
    std::ofstream(dataFolder() + "/notes", std::ios::app) << what + "\n" << std::flush;
}
std::multiset<std::string> readEvents() {
    std::multiset<std::string> all;
    std::ifstream file(dataFolder() + "/notes");
    for (std::string line; std::getline(file, line);) all.insert(line);
    return all;
}

struct ReplyLogger {
    Listening listening;
    ReplyLogger() {
        listening.to(this, &ReplyLogger::logPayment);
        listening.to(this, &ReplyLogger::logGoldPurchase);
    }
    void logPayment(const GC_Pay_Balance_Rspd& reply) {
        if (reply.errorCode == 0) logEvent("seen " + reply.purchase);
    }
    // Some replies arrive twice, so the time of the request tells purchases apart.
    void logGoldPurchase(const GC_Shop_Buy_Rspd& reply) {
        // A reply with the time 7.5 is logged and its time stored. When it comes again,
        // std::exchange() returns 7.5 and nothing is logged. A failed reply leaves lastPurchase as
        // it was, because the first condition already decides.
        const double time = NetManager::inst().RequestTime();
        if (reply.errorCode == 0 && std::exchange(lastPurchase, time) != time) logEvent("gold");
    }
    double lastPurchase = -1;
};

}  // namespace

TEST(KilledShopper, DISABLED_Server) {
    server::Options options;
    options.port = std::atoi(std::getenv("HALFBOARD_SHOPPER_PORT"));
    options.quiet = true;
    options.guideStep = 34;
    options.content = sourceDir() + "/content";
    options.data = sourceDir() + "/server/data";
    options.database = dataFolder() + "/server.db";
    options.ledger = dataFolder() + "/player/store_ledger";
    // A random seed gives each restarted server other faults. With a fixed one, each would begin
    // with the same series.
    options.injectedFaults = {.delayShare = 0.02,
                              .delaySeconds = 0.5,
                              .dropShare = 0.05,
                              .httpErrorShare = 0.01,
                              .emptyShare = 0.02,
                              .repeatShare = 0.05,
                              .cutShare = 0.02,
                              .garbleShare = 0.03,
                              .seed = std::random_device()()};
    server::Server server(options);
    if (!server.start()) return;
    for (;;) pause();
}

// After a kill this runs again from the top. It keeps no progress in memory: isDone() reads the
// payments from the ledger and the purchases from the event file, which both outlive the process.
TEST(KilledShopper, DISABLED_Game) {
    TestGame game({.folder = dataFolder(),
                   .gateUrl = "http://127.0.0.1:" + std::string(std::getenv("HALFBOARD_SHOPPER_PORT")) + "/gate"});
    // This must listen before enterGame(), so that receipts which arrive during the login are
    // logged, too.
    const ReplyLogger replyLogger;
    if (!game.enterGame()) return;
    logEvent("begins");
    std::mt19937 dice(std::random_device{}());
    const auto isPaying = [] {
        return NetManager::inst().isQueued(CG_Pay_Order_Rqst::wCmd) ||
               NetManager::inst().isQueued(CG_Pay_Balance_Rqst::wCmd);
    };
    const engine::StoreLedger store;
    const auto isDone = [&] {
        return store.payments().size() >= static_cast<size_t>(wantedPayments()) &&
               readEvents().count("gold") >= static_cast<size_t>(10 * wantedPayments());
    };
    while (!isDone()) {
        using Payment = engine::SimulatedSdk::Payment;
        constexpr Payment outcomes[] = {Payment::Done,       Payment::Done,          Payment::Done,
                                        Payment::Unreported, Payment::ReportedTwice, Payment::Canceled,
                                        Payment::Unanswered};
        engine::SimulatedSdk::choices().payment = outcomes[dice() % std::size(outcomes)];
        if (store.payments().size() < static_cast<size_t>(wantedPayments()))
            ShopSys::inst().RechargeBuy(gemPackId, E_OrderFrom::NONE);
        game.run(dice() % 3);
        for (int i = 0; i < 12 && gameDataPorx::inst()._data.gems >= priceOfGold; ++i) {
            CG_Shop_Buy_Rqst purchase;
            purchase.shopType = E_ShopBuyType::GOLD;
            purchase.shopId = goldPackId;
            // Logged before the request is sent, so a kill in between can make this count too high
            // but never too low. The final check needs it as an upper limit for the purchases.
            logEvent("asks");
            purchase.Send(0);
            game.run(0.4);  // faster taps count as double taps
            game.waitFor([] { return !NetManager::inst().isQueued(CG_Shop_Buy_Rqst::wCmd); });
        }
        game.waitFor([&] { return !isPaying(); });
    }
    game.run(120);  // time to fetch what was paid for and not delivered yet
    logEvent("ends");
}

TEST(KilledShopper, GetsAndSeesEveryPaymentOnce) {
    const std::string folder = testing::TempDir() + "shopper-" + std::to_string(getpid());
    std::filesystem::create_directories(folder);
    setenv("HALFBOARD_SHOPPER", folder.c_str(), 1);
    {
        // Port 0 lets the system choose a free port. This server closes at the end of the block,
        // so that the spawned one can take the port. The number must stay the same across
        // restarts, because a running game keeps its address.
        server::Server portFinder({.port = 0, .quiet = true});
        ASSERT_TRUE(portFinder.start());
        setenv("HALFBOARD_SHOPPER_PORT", std::to_string(portFinder.port()).c_str(), 1);
    }
    KillableProcess server("Server"), game("Game");
    server.start();
    game.start();
    std::mt19937 dice(static_cast<unsigned>(getpid()));
    const auto wait = [&](unsigned most) { std::this_thread::sleep_for(std::chrono::milliseconds(dice() % most)); };
    int serverKills = 0, gameKills = 0;
    // The count of "begins" at the last kill of the game. After the first start 1 > 0 allows a
    // kill, which stores 1, and the next has to wait for the second "begins". While only the
    // server is killed, the number stays and the rounds go on.
    size_t killedStarts = 0;
    while (readEvents().count("ends") == 0) {
        // Kill the game only after it has got into the lobby, or it would never get there.
        if (readEvents().count("begins") > killedStarts) {
            wait(4000);
            if (dice() % 2 == 0) {
                killedStarts = readEvents().count("begins");
                game.kill();
                game.start();
                ++gameKills;
            }
            server.kill();
            wait(300);
            server.start();
            ++serverKills;
        }
        // The game ends by itself when it can't enter the lobby, and is then started again. The
        // events are read after hasEnded(), so the "ends" of a finished game is already in the
        // file.
        if (game.hasEnded() && readEvents().count("ends") == 0) game.start();
        std::this_thread::sleep_for(20ms);
    }
    game.kill();
    server.kill();

    // Compare the result, with a server that works.
    const std::multiset<std::string> all = readEvents();
    TestGame last({.folder = folder});
    ASSERT_TRUE(last.enterGame());
    last.run(30);
    const std::vector<engine::StoreLedger::Payment> payments = engine::StoreLedger().payments();
    const int paid = static_cast<int>(payments.size());
    const gameData& player = gameDataPorx::inst()._data;
    const int bought = (player.coin - goldAtFirst) / goldInPack;
    EXPECT_GE(paid, wantedPayments());
    EXPECT_EQ(player.coin, goldAtFirst + bought * goldInPack);
    // Five payments and 50 purchases, for example, must leave 50 + 5 * 12000 - 50 * 50 = 57550
    // gems.
    EXPECT_EQ(player.gems, gemsAtFirst + paid * gemsInPack - bought * priceOfGold);
    EXPECT_LE(bought, static_cast<int>(all.count("asks"))) << "something was bought twice";
    // A kill or a lost reply can hide a purchase from the player, so more may be bought than he
    // saw, but not less.
    EXPECT_GE(bought, static_cast<int>(all.count("gold"))) << "a purchase that the player saw was lost";
    EXPECT_GE(bought, 10 * wantedPayments());
    int again = 0;
    for (const engine::StoreLedger::Payment& payment : payments) {
        const size_t times = all.count("seen " + payment.purchase);
        EXPECT_GE(times, 1u) << "the player never saw the items of payment " << payment.purchase;
        // A receipt may be shown again after a kill. That is only counted for the summary and
        // fails nothing.
        again += static_cast<int>(times) - 1;
    }
    std::printf(
        "%d payments, %d purchases for gems, %d kills of the game and %d of the server, %d receipts seen again\n", paid,
        bought, gameKills, serverKills, again);
    std::filesystem::remove_all(folder);
}
