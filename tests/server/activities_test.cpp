// What goes on in town comes in one answer, also to whoever plays while it changes.
#include <gtest/gtest.h>

#include "common/messages/activities.h"
#include "common/messages/player.h"
#include "tests/server/caller.h"

namespace {

TEST(Activities, ReachWhoeverPlaysWhileTheyChange) {
    TestServer server;
    Caller player(server, "one");
    player.debug("favours 30010");
    ASSERT_EQ(player.ask<GC_Activity_FreeChest_Rspd>(CG_Activity_FreeChest_Rqst()).errorCode, 0);
    constexpr int aMinute = 60, untilTheNextBasket = 4 * 60, untilTheEnd = 30 * 24 * 60;
    std::vector<GC_Activity_Data_Rspd> news;
    int beats = 0;
    const auto playOn = [&](int minutes) {
        news.clear();
        for (int i = 0; i < minutes; ++i) {
            server.pass(aMinute);
            beats = player.ask<GC_Heartbeat_Rspd>(CG_Heartbeat_Rqst{.heartbeat = beats}).heartbeat;
            for (const GC_Activity_Data_Rspd& one : player.all<GC_Activity_Data_Rspd>()) news.push_back(one);
        }
    };
    playOn(untilTheNextBasket);
    ASSERT_EQ(news.size(), 1u);
    EXPECT_EQ(news[0].monthCardStatus.freeChestCount, 1);

    server.pass((untilTheEnd - untilTheNextBasket - 5) * aMinute);
    playOn(1);
    playOn(5);
    ASSERT_EQ(news.size(), 1u);
    EXPECT_EQ(news[0].monthCardStatus.opening, 0);
    EXPECT_EQ(player.ask<GC_User_Data_Rspd>(CG_User_Data_Rqst()).runeData.spriteBlueLimit, 100);
}

}  // namespace
