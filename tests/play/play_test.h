#pragma once

#include <unistd.h>

#include <filesystem>
#include <memory>
#include <string>

#include "client/account/account_prox.h"
#include "engine/base/clock.h"
#include "engine/base/random.h"
#include "tests/play/test_game.h"
#include "tests/server/test_client.h"

#include <gtest/gtest.h>

// Base of all tests that play the game. Saves a screenshot if the test fails.
class PlayTest : public testing::Test {
  protected:
    // All tests begin at the same time, because some features open only on some days or hours.
    PlayTest() {
        engine::Clock::stepByHand(TestGame::frameTime);
        engine::Clock::setUtcMilliseconds(tuesday);
        engine::seedRandom(1);
    }
    static constexpr int64_t tuesday = 1'799'748'000'000;  // 12 January 2027, 10 o'clock

    TestGame& start(const TestGame::Options& options = {}) {
        m_game = std::make_unique<TestGame>(options);
        return *m_game;
    }
    // The started game.
    TestGame& game() { return *m_game; }
    // Run the game until the condition holds, or until it shows this widget. Return false after these seconds.
    bool happensSoon(const std::function<bool()>& condition, double seconds = 15) {
        return game().waitFor(condition, seconds);
    }
    bool showsSoon(const std::string& path) { return game().waitFor(path, 15); }
    // Waits for a window with rewards, and collects them.
    void closeRewards() {
        ASSERT_TRUE(showsSoon("OpenBoxView"));
        ASSERT_TRUE(happensSoon([&] { return !game().shows("OpenBoxView") || (game().closePopup(), false); }));
        game().run(2);  // time for the windows below to show the changes
    }
    void TearDown() override {
        if (!HasFailure() || !m_game) return;
        std::string name = testing::UnitTest::GetInstance()->current_test_info()->name();
        std::replace(name.begin(), name.end(), '/', '-');
        std::printf("the screen at the end: %s\n", m_game->saveScreenshot("failed-" + name).c_str());
    }
    // A folder for tests that start the game several times with the same data.
    std::string folder() {
        if (m_folder.empty()) {
            m_folder = testing::TempDir() + "halfboard-" + std::to_string(getpid());
            std::filesystem::create_directories(m_folder);
        }
        return m_folder;
    }
    ~PlayTest() override {
        m_game.reset();
        if (!m_folder.empty()) std::filesystem::remove_all(m_folder);
    }

  private:
    std::unique_ptr<TestGame> m_game;
    std::string m_folder;
};

// Connects to the server as the game's player, to read or change their data without the game.
inline TestClient connectAsSamePlayer(TestGame& game) {
    TestClient sameAccount(game.server());
    sameAccount.token = AccountProx::inst().account.token;
    return sameAccount;
}

// A fault that a test injects into the server's replies. Whatever the fault, the player's action must take effect once
// and be shown.
struct ReplyFault {
    const char* name;
    server::InjectedFaults faults;
    double seconds;  // how long the client needs to recover
    friend void PrintTo(const ReplyFault& one, std::ostream* out) { *out << one.name; }
};
inline auto replyFaults() {
    return testing::Values(ReplyFault{"Lost", {.dropShare = 1, .times = 1}, 1},
                           ReplyFault{"Late", {.delayShare = 1, .delaySeconds = 4, .times = 1}, 8},
                           ReplyFault{"Twice", {.repeatShare = 1}, 1},
                           ReplyFault{"Damaged", {.garbleShare = 1, .times = 1}, 1},
                           ReplyFault{"DamagedForAMinute", {.garbleShare = 1}, 60});
}
inline std::string replyFaultName(const testing::TestParamInfo<ReplyFault>& info) {
    return info.param.name;
}
