#include "engine/base/log.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <thread>
#include <vector>

#include "engine/base/loop.h"
#include "engine/files/files.h"

#include <gtest/gtest.h>

using engine::Log;
using engine::LogType;

namespace {

TEST(Log, ReportsEachLineOnceEvenWhenASubscriberWritesOrFails) {
    std::vector<engine::LogLine> seen;
    const engine::Action<const engine::LogLine&> subscriber([&](const engine::LogLine& line) {
        seen.push_back(line);
        Log::error("written while reporting");
        throw std::runtime_error("a broken subscriber");
    });
    Log::lines().add(subscriber);
    Log::warning("one");
    EXPECT_FALSE(engine::guarded("the step", [] { throw std::runtime_error("two"); }));
    EXPECT_FALSE(engine::guarded("the step", [] { throw 3; }));
    Log::lines().remove(subscriber);

    ASSERT_EQ(seen.size(), 3u);
    EXPECT_EQ(seen[0].type, LogType::Warning);
    EXPECT_EQ(seen[0].stackTrace, "");
    EXPECT_EQ(seen[1].type, LogType::Exception);
    EXPECT_NE(seen[1].text.find("two"), std::string::npos);
    EXPECT_NE(seen[1].stackTrace.find("the step"), std::string::npos);
    EXPECT_EQ(seen[2].type, LogType::Exception);
}

TEST(Log, BringsWhatOtherThreadsWriteToTheMainOne) {
    std::vector<std::thread::id> heardOn;
    const engine::Action<const engine::LogLine&> subscriber(
        [&](const engine::LogLine&) { heardOn.push_back(std::this_thread::get_id()); });
    Log::lines().add(subscriber);
    std::thread([] { Log::error("a picture is broken"); }).join();
    EXPECT_TRUE(heardOn.empty());
    engine::Loop::frame();
    Log::lines().remove(subscriber);
    EXPECT_EQ(heardOn, std::vector{std::this_thread::get_id()});
}

// It runs in a process of its own, whose output is closed.
TEST(Log, DISABLED_FirstFileOfAProgram) {
    const char* const path = std::getenv("HALFBOARD_FIRST_FILE");
    ASSERT_GE(::open(path, O_WRONLY | O_CREAT, 0600), 0);
    Log::error("a line");
    std::printf("another\n");
}

TEST(Log, NeverGoesIntoAFile) {
    const std::string path = testing::TempDir() + "halfboard_first_file" + std::to_string(::getpid());
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").string();
    setenv("HALFBOARD_FIRST_FILE", path.c_str(), 1);
    const std::string command =
        "exec '" + program + "' --gtest_filter=Log.DISABLED_First* --gtest_also_run_disabled_tests";
    EXPECT_EQ(std::system((command + " >&- 2>&-").c_str()), 0);
    EXPECT_EQ(engine::Files::read(path), "");
    engine::Files::remove(path);
}

TEST(Log, OutlivesItsReader) {
    int ends[2];
    ASSERT_EQ(::pipe(ends), 0);
    ::close(ends[0]);
    EXPECT_EQ(::write(ends[1], "a line", 6), -1);
    ::close(ends[1]);
}

}  // namespace
