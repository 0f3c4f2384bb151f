#include "engine/base/random.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "tests/play/play_test.h"

// Somebody's little brother has the phone: taps and strokes everywhere, the back key, letters. Whatever opens, nothing
// may fail. A failure names its seed; HALFBOARD_SEED plays it again.
static void tapAnything(Practice& game) {
    using namespace engine;
    const char* given = std::getenv("HALFBOARD_SEED");
    const uint64_t seed = given ? std::strtoull(given, nullptr, 10) : 20261222;
    static std::string faults;
    Log::lines().add([](const LogLine& line) {
        if (line.type == LogType::Exception || line.type == LogType::Error) faults += line.text + "\n";
    });
    seedRandom(seed);
    for (int i = 0; i < 1000 && faults.empty(); ++i) {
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
    EXPECT_EQ(faults, "") << "seed " << seed;
}

TEST_F(PlayTest, AnythingMayBeTappedWhileTheGameStarts) {
    tapAnything(start());
}

TEST_F(PlayTest, AnythingMayBeTappedInTheMainFrame) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    tapAnything(game);
}
