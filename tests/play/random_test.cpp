/*
 * Feeds random input to the running game, once from the start and once from the main frame, and
 * stops at the first error or exception in the log. Input and pauses come from one seeded
 * generator, so a seed repeats them.
 */
#include "engine/base/random.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "tests/play/play_test.h"

// Taps, drags, types and presses the back key at random, and expects no errors in the log. HALFBOARD_SEED repeats the
// run of a reported seed.
static void tapAtRandom(TestGame& game) {
    using namespace engine;
    const char* given = std::getenv("HALFBOARD_SEED");
    const uint64_t seed = given ? std::strtoull(given, nullptr, 10) : 20261222;
    // Static, because the log handler stays registered after this function returns and must not
    // refer to a local variable.
    static std::string errors;
    Log::lines().add([](const LogLine& line) {
        if (line.type == LogType::Exception || line.type == LogType::Error) errors += line.text + "\n";
    });
    // Seeded after the game has started, so the start's own random numbers don't shift the input.
    seedRandom(seed);
    for (int i = 0; i < 1000 && errors.empty(); ++i) {
        const Vec2 from{randomFloat(0, 540), randomFloat(0, 960)};
        Vec2 to = from;
        if (randomInt(0, 6) == 0) to = {randomFloat(0, 540), randomFloat(0, 960)};
        Device::sendPointer({PointerEvent::Down, from});
        Device::sendPointer({PointerEvent::Move, to});
        Device::sendPointer({PointerEvent::Up, to});
        if (randomInt(0, 12) == 0) Device::sendKey({Key::Escape});
        if (randomInt(0, 6) == 0) Device::sendText({"Wren 7"});
        game.run(randomFloat(0.03f, 0.4f));
    }
    EXPECT_EQ(errors, "") << "seed " << seed;
}

TEST_F(PlayTest, RandomTapsDuringTheStartCauseNoErrors) {
    tapAtRandom(start());
}

TEST_F(PlayTest, RandomTapsInTheMainFrameCauseNoErrors) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    tapAtRandom(game);
}
