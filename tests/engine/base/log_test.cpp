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

TEST(Log, ReportsEachLineOnceEvenIfAListenerLogsOrThrows) {
    std::vector<engine::LogLine> reported;
    const engine::Action<const engine::LogLine&> subscriber([&](const engine::LogLine& line) {
        reported.push_back(line);
        Log::error("written while reporting");
        throw std::runtime_error("a broken subscriber");
    });
    Log::lines().add(subscriber);
    Log::warning("one");
    EXPECT_FALSE(engine::tryOrLog("the step", [] { throw std::runtime_error("two"); }));
    EXPECT_FALSE(engine::tryOrLog("the step", [] { throw 3; }));
    Log::lines().remove(subscriber);

    ASSERT_EQ(reported.size(), 3u);
    EXPECT_EQ(reported[0].type, LogType::Warning);
    EXPECT_EQ(reported[0].stackTrace, "");
    EXPECT_EQ(reported[1].type, LogType::Exception);
    EXPECT_NE(reported[1].text.find("two"), std::string::npos);
    EXPECT_NE(reported[1].stackTrace.find("the step"), std::string::npos);
    EXPECT_EQ(reported[2].type, LogType::Exception);
}

TEST(Log, ReportsLinesOfOtherThreadsOnTheMainThread) {
    std::vector<std::thread::id> listenerThreads;
    const engine::Action<const engine::LogLine&> subscriber(
        [&](const engine::LogLine&) { listenerThreads.push_back(std::this_thread::get_id()); });
    Log::lines().add(subscriber);
    std::thread([] { Log::error("a picture is broken"); }).join();
    EXPECT_TRUE(listenerThreads.empty());
    engine::Loop::frame();
    Log::lines().remove(subscriber);
    EXPECT_EQ(listenerThreads, std::vector{std::this_thread::get_id()});
}

// The next test runs this one in a process of its own, whose standard output and standard error are closed.
TEST(Log, DISABLED_LogsWithClosedStandardOutput) {
    const char* const path = std::getenv("HALFBOARD_FIRST_FILE");
    ASSERT_GE(::open(path, O_WRONLY | O_CREAT, 0600), 0);
    Log::error("a line");
    std::printf("another\n");
}

TEST(Log, ClosedStandardOutputIsNotReplacedByAnOpenedFile) {
    const std::string path = testing::TempDir() + "halfboard_first_file" + std::to_string(::getpid());
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").string();
    setenv("HALFBOARD_FIRST_FILE", path.c_str(), 1);
    const std::string command =
        "exec '" + program + "' --gtest_filter=Log.DISABLED_LogsWith* --gtest_also_run_disabled_tests";
    EXPECT_EQ(std::system((command + " >&- 2>&-").c_str()), 0);
    EXPECT_EQ(engine::Files::read(path), "");
    engine::Files::remove(path);
}

TEST(Log, ClosedPipeDoesNotEndTheProgram) {
    int pipeEnds[2];
    ASSERT_EQ(::pipe(pipeEnds), 0);
    ::close(pipeEnds[0]);
    EXPECT_EQ(::write(pipeEnds[1], "a line", 6), -1);
    ::close(pipeEnds[1]);
}

}  // namespace
