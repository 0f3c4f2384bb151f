// Somebody buys for money and for gems while his game and the server are killed at random moments, and answers are
// lost, late, doubled and unreadable. HALFBOARD_PURCHASES=200 pays 200 times, and buys ten times as often for gems.
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>

#include <chrono>
#include <fstream>
#include <map>
#include <random>
#include <set>
#include <thread>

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

constexpr int manyGems = 20006, gemsInIt = 12000, littleGold = 10001, goldInIt = 1000, priceOfGold = 50;
// The balance at the end is counted from these, so they must equal what a new player gets from the
// server. The 50 gems allow one purchase of gold before the first payment.
constexpr int gemsAtFirst = 50, goldAtFirst = 100;

std::string home() {
    return std::getenv("HALFBOARD_SHOPPER");
}

int wished() {
    const char* const wish = std::getenv("HALFBOARD_PURCHASES");
    return wish ? std::atoi(wish) : 5;
}

// Another run of this program, with one test that has nothing else to do, until it is killed.
class Mortal {
  public:
    // The prefix DISABLED_ keeps the two helper tests out of a normal run. The filter picks one of
    // them by its full name, for example KilledShopper.DISABLED_Server.
    explicit Mortal(std::string test) : m_test("--gtest_filter=KilledShopper.DISABLED_" + std::move(test)) {}
    // A failed ASSERT leaves the main test early, and this still stops the process then.
    ~Mortal() { kill(); }
    void start() {
        std::string program = "/proc/self/exe", also = "--gtest_also_run_disabled_tests", quietly = "--gtest_brief=1";
        char* const arguments[] = {program.data(), m_test.data(), also.data(), quietly.data(), nullptr};
        ASSERT_EQ(posix_spawn(&m_process, program.c_str(), nullptr, nullptr, arguments, environ), 0);
    }
    void kill() {
        // Without a process there is nothing to stop, and ::kill() with 0 would signal the test's
        // own process group.
        if (m_process == 0) return;
        ::kill(m_process, SIGKILL);
        waitpid(m_process, nullptr, 0);
        m_process = 0;
    }
    bool hasEnded() {
        // waitpid() returns 0 at once while the process runs. When it has ended, this call
        // collects it, and m_process is cleared so that kill() can't hit a stranger with the same
        // id.
        if (m_process == 0 || waitpid(m_process, nullptr, WNOHANG) == 0) return false;
        m_process = 0;
        return true;
    }

  private:
    std::string m_test;
    pid_t m_process = 0;
};

// What happened, a line each; a kill loses none of them.
void note(const std::string& what) {
    std::ofstream(home() + "/notes", std::ios::app) << what + "\n" << std::flush;
}
// Equal lines are kept, because the test counts them. A file that doesn't exist yet gives an empty
// set, as in the first rounds of the main loop.
std::multiset<std::string> notes() {
    std::multiset<std::string> all;
    std::ifstream file(home() + "/notes");
    for (std::string line; std::getline(file, line);) all.insert(line);
    return all;
}

struct Witness {
    Listening listening;
    Witness() {
        listening.to(this, &Witness::sees);
        listening.to(this, &Witness::hasGold);
    }
    void sees(const GC_Pay_Balance_Rspd& reply) {
        if (reply.errorCode == 0) note("seen " + reply.purchase);
    }
    void hasGold(const GC_Shop_Buy_Rspd& reply) {
        if (reply.errorCode == 0) note("gold");
    }
};

}  // namespace

TEST(KilledShopper, DISABLED_Server) {
    server::Options options;
    options.port = std::atoi(std::getenv("HALFBOARD_SHOPPER_PORT"));
    options.quiet = true;
    options.guideStep = 34;
    options.content = sourceDir() + "/content";
    options.data = sourceDir() + "/server/data";
    // The database lies in the shared folder, so the next server carries on where the killed one
    // stopped.
    options.database = home() + "/server.db";
    options.ledger = home() + "/player/store_ledger";
    options.misbehaviour = {.delayShare = 0.02,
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
    // pause() returns after a handled signal, so it is called again. SIGKILL ends the process.
    for (;;) pause();
}

TEST(KilledShopper, DISABLED_Game) {
    Practice game(
        {.folder = home(), .gate = "http://127.0.0.1:" + std::string(std::getenv("HALFBOARD_SHOPPER_PORT")) + "/gate"});
    const Witness witness;
    if (!game.enterGame()) return;
    // From this line on the main test may kill the game, because it has reached the lobby.
    note("begins");
    std::mt19937 dice(std::random_device{}());
    const auto isPaying = [] {
        return NetManager::inst().isQueued(CG_Pay_Order_Rqst::wCmd) ||
               NetManager::inst().isQueued(CG_Pay_Balance_Rqst::wCmd);
    };
    const engine::StoreLedger store;
    // Both counts come from files that outlive a kill, so a restarted game continues them. For 5
    // payments it goes on until the notes hold 50 lines "gold".
    const auto isDone = [&] {
        return store.payments().size() >= static_cast<size_t>(wished()) &&
               notes().count("gold") >= static_cast<size_t>(10 * wished());
    };
    while (!isDone()) {
        using Payment = engine::NativeSdk::Payment;
        constexpr Payment ways[] = {Payment::Done,    Payment::Done,    Payment::Done,   Payment::Unheard,
                                    Payment::Doubled, Payment::Refused, Payment::Hanging};
        engine::NativeSdk::choices().payment = ways[dice() % std::size(ways)];
        if (store.payments().size() < static_cast<size_t>(wished()))
            ShopSys::inst().RechargeBuy(manyGems, E_OrderFrom::NONE);
        game.run(dice() % 3);
        for (int i = 0; i < 12 && gameDataPorx::inst()._data.gems >= priceOfGold; ++i) {
            CG_Shop_Buy_Rqst purchase;
            purchase.shopType = E_ShopBuyType::GOLD;
            purchase.shopId = littleGold;
            // Written before the request goes out, so that a kill in between can't hide a request
            // that was sent.
            note("asks");
            purchase.Send(0);
            game.waitFor([] { return !NetManager::inst().isQueued(CG_Shop_Buy_Rqst::wCmd); });
        }
        game.waitFor([&] { return !isPaying(); });
    }
    game.run(120);  // whatever is still to be asked for
    note("ends");
}

TEST(KilledShopper, PaysOnceGetsItOnceAndSeesIt) {
    const std::string folder = testing::TempDir() + "shopper-" + std::to_string(getpid());
    std::filesystem::create_directories(folder);
    setenv("HALFBOARD_SHOPPER", folder.c_str(), 1);
    {
        // The system chooses a free port for port 0. The block closes this server before the real
        // one starts on the same port, which all its successors use, too.
        server::Server anywhere({.port = 0, .quiet = true});
        ASSERT_TRUE(anywhere.start());
        setenv("HALFBOARD_SHOPPER_PORT", std::to_string(anywhere.port()).c_str(), 1);
    }
    Mortal server("Server"), game("Game");
    server.start();
    game.start();
    std::mt19937 dice(static_cast<unsigned>(getpid()));
    const auto wait = [&](unsigned most) { std::this_thread::sleep_for(std::chrono::milliseconds(dice() % most)); };
    int serverKills = 0, gameKills = 0;
    size_t lives = 0;
    while (notes().count("ends") == 0) {
        // Whoever is killed before he begins never gets anywhere.
        if (notes().count("begins") > lives) {
            wait(4000);
            if (dice() % 2 == 0) {
                // Counted again right before the kill, because the game may have ended and begun
                // anew during the wait. An old count would let the next round kill a game that is
                // still on its way to the lobby.
                lives = notes().count("begins");
                game.kill();
                game.start();
                ++gameKills;
            }
            server.kill();
            wait(300);
            server.start();
            ++serverKills;
        }
        // A game that couldn't enter has ended without "ends" and gets another try. Asking
        // hasEnded() first makes sure that its last note is already written.
        if (game.hasEnded() && notes().count("ends") == 0) game.start();
        std::this_thread::sleep_for(20ms);
    }
    // Both must be gone before another game opens the same folder.
    game.kill();
    server.kill();

    // A last look, with a server that behaves.
    const std::multiset<std::string> all = notes();
    Practice last({.folder = folder, .server = [](server::Options& options) { options.guideStep = 34; }});
    ASSERT_TRUE(last.enterGame());
    last.run(30);
    const std::vector<engine::StoreLedger::Payment> payments = engine::StoreLedger().payments();
    const int paid = static_cast<int>(payments.size());
    const gameData& player = gameDataPorx::inst()._data;
    // The division drops a remainder, and the check of the coins below finds it: 50100 coins give
    // 50 purchases and fit exactly, while 50600 also give 50 but fail.
    const int bought = (player.coin - goldAtFirst) / goldInIt;
    EXPECT_GE(paid, wished());
    EXPECT_EQ(player.coin, goldAtFirst + bought * goldInIt);
    EXPECT_EQ(player.gems, gemsAtFirst + paid * gemsInIt - bought * priceOfGold);
    // Each request may buy once at most. Fewer purchases than requests are fine, since requests
    // can get lost.
    EXPECT_LE(bought, static_cast<int>(all.count("asks"))) << "nothing was bought twice";
    EXPECT_GE(bought, 10 * wished());
    int again = 0;
    for (const engine::StoreLedger::Payment& payment : payments) {
        const size_t times = all.count("seen " + payment.purchase);
        EXPECT_GE(times, 1u) << "he never saw what came for " << payment.purchase;
        again += static_cast<int>(times) - 1;
    }
    std::printf(
        "%d payments, %d purchases for gems, %d kills of the game and %d of the server, %d receipts seen again\n", paid,
        bought, gameKills, serverKills, again);
    // Reached only when no ASSERT failed. Otherwise the folder stays on the disk with its notes.
    std::filesystem::remove_all(folder);
}
