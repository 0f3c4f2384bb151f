// The state of all activities comes in one reply. The server also sends it when one of them changes.
#include <gtest/gtest.h>

#include "common/messages/activities.h"
#include "tests/server/test_client.h"

namespace {

// Keeps one player online through a month card's whole term and counts the activity data that
// arrives beside heartbeat replies, which shows that the server reports a change once, when it
// happens, and not with each heartbeat.
TEST(Activities, ChangesArePushedToOnlinePlayers) {
    TestServer server;
    TestClient player(server, "one");
    player.runDebugCommand("favours 30010");
    ASSERT_EQ(player.ask<GC_Activity_FreeChest_Rspd>(CG_Activity_FreeChest_Rqst()).errorCode, 0);
    constexpr int minute = 60, minutesToFreeChest = 4 * 60, minutesToEnd = 30 * 24 * 60;
    std::vector<GC_Activity_Data_Rspd> pushes;
    int lastHeartbeat = 0;
    const auto playFor = [&](int minutes) {
        pushes.clear();
        for (int i = 0; i < minutes; ++i) {
            server.advanceTime(minute);
            lastHeartbeat = player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst{.heartbeat = lastHeartbeat}).heartbeat;
            for (const GC_Activity_Data_Rspd& one : player.allReceived<GC_Activity_Data_Rspd>()) pushes.push_back(one);
        }
    };
    playFor(minutesToFreeChest);
    ASSERT_EQ(pushes.size(), 1u);
    EXPECT_EQ(pushes[0].monthCardStatus.freeChestCount, 1);

    server.advanceTime((minutesToEnd - minutesToFreeChest - 5) * minute);
    // The jump ends at minute 43195. This heartbeat collects whatever the jump caused, and the
    // next playFor clears it, so the five minutes up to 43201 hold only the push for the end at
    // 43200.
    playFor(1);
    playFor(5);
    ASSERT_EQ(pushes.size(), 1u);
    EXPECT_EQ(pushes[0].monthCardStatus.opening, 0);
    EXPECT_EQ(player.data().runeData.spriteBlueLimit, 100);
}

}  // namespace
