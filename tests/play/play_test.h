#pragma once

#include <unistd.h>

#include <filesystem>
#include <memory>
#include <string>

#include "engine/base/clock.h"
#include "tests/play/practice.h"

#include <gtest/gtest.h>

// A whole-game run. Leaves a picture of the screen when something went wrong.
class PlayTest : public testing::Test {
  protected:
    // Always on the same morning, since much is open on some days or hours only.
    PlayTest() {
        engine::Clock::stepByHand(Practice::frameTime);
        engine::Clock::setUtcMilliseconds(tuesday);
    }
    static constexpr int64_t tuesday = 1'799'748'000'000;  // 12 January 2027, 10 o'clock

    Practice& start(const Practice::Options& options = {}) {
        m_game = std::make_unique<Practice>(options);
        return *m_game;
    }
    void TearDown() override {
        if (!HasFailure() || !m_game) return;
        std::string name = testing::UnitTest::GetInstance()->current_test_info()->name();
        std::replace(name.begin(), name.end(), '/', '-');
        std::printf("the screen at the end: %s\n", m_game->picture("failed-" + name).c_str());
    }
    // For runs that begin where an earlier one ended.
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
    std::unique_ptr<Practice> m_game;
    std::string m_folder;
};

// What can happen to the answer of a request. What the player taps happens once all the same, and he sees it.
struct Mishap {
    const char* name;
    server::Misbehaviour kind;
    double seconds;  // until it is over
    friend void PrintTo(const Mishap& one, std::ostream* out) { *out << one.name; }
};
inline auto mishaps() {
    return testing::Values(Mishap{"Lost", {.dropShare = 1, .times = 1}, 1},
                           Mishap{"Late", {.delayShare = 1, .delaySeconds = 1.5, .times = 1}, 8},
                           Mishap{"Twice", {.repeatShare = 1}, 1}, Mishap{"Damaged", {.garbleShare = 1, .times = 1}, 1},
                           Mishap{"DamagedForAMinute", {.garbleShare = 1}, 60});
}
inline std::string nameOfMishap(const testing::TestParamInfo<Mishap>& info) {
    return info.param.name;
}
