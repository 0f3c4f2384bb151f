/*
 * Checks that two requests for one resource, one made inside a callback that then throws, both
 * reach their callbacks with the same LoadParm.
 */
#include "client/resources/resources_manager.h"

#include "tests/client/client_test.h"

namespace {

class AsyncLoads : public ClientTest {};

TEST_F(AsyncLoads, RunOnceForAllCallersEvenIfACallbackFails) {
    ResourcesManager& loads = ResourcesManager::inst();
    const std::string first = "Config/no_first", second = "Config/no_second";
    std::vector<const LoadParm*> seconds;
    const auto record = [&](LoadParm& load) { seconds.push_back(&load); };
    loads.LoadResAsync(first, ResType::text, [&](LoadParm&) {
        loads.LoadResAsync(second, ResType::text, record);
        throw std::runtime_error("broken");
    });
    loads.LoadResAsync(second, ResType::text, record);
    // Several frames leave time for the second load, which starts no earlier than the first
    // callback.
    for (int i = 0; i < 4; ++i) runFrame();
    ASSERT_EQ(seconds.size(), 2u);
    EXPECT_EQ(seconds[0], seconds[1]) << "loaded twice";
}

}  // namespace
