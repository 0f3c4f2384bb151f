#include "engine/base/log.h"

#include <stdexcept>

#include "engine/base/loop.h"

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

}  // namespace
