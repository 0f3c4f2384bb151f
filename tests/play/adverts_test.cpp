/*
 * Plays adverts through the simulated SDK and judges them by the requests that reach the server:
 * 11500 goes out when an advert is started, and 11502 follows once it was watched. After a
 * rewarded advert the next attempt opens a countdown dialog instead. The second test checks the
 * reward in the player's data.
 */
#include "client/account/game_ad_manager.h"
#include "client/player/game_data_porx.h"
#include "client/ui/msg_box_controller.h"
#include "engine/sdk/simulated_sdk.h"
#include "tests/play/play_test.h"

TEST_F(PlayTest, AdvertsGiveARewardAndThenHaveACooldown) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    GameAdManager& adverts = GameAdManager::inst();
    const auto ended = [&] { return game.server().requestCount(11502); };

    engine::SimulatedSdk::choices().watchesAdvert = false;
    adverts.playAdReward(EAdType::FreeChest, 0);
    game.run(3);
    EXPECT_EQ(game.server().requestCount(11500), 1);
    EXPECT_EQ(ended(), 0) << "an advert that was closed early must bring no reward";

    engine::SimulatedSdk::choices().watchesAdvert = true;
    adverts.playAdReward(EAdType::FreeChest, 0);
    ASSERT_TRUE(game.waitFor([&] { return ended() == 1; }));
    adverts.playAdReward(EAdType::FreeChest, 0);
    game.run(0.5);
    ASSERT_TRUE(game.shows("MsgBoxView"));
    // The text is kept and compared two seconds later, so the countdown must have changed it at
    // least once.
    const std::string first = game.text("MsgBoxView/contentText");
    game.run(2);
    EXPECT_NE(game.text("MsgBoxView/contentText"), first) << "the dialog must count down the seconds";
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MsgBoxView"); }, 600));
    adverts.playAdReward(EAdType::FreeChest, 0);
    EXPECT_TRUE(game.waitFor([&] { return ended() == 2; }));

    // The reward just given starts the cooldown again, so the countdown dialog opens here. The
    // next message takes over its window, and the countdown must not write over that text.
    adverts.playAdReward(EAdType::FreeChest, 0);
    MsgBoxController::inst().ShowMsgBox({.content = "The connection is lost"});
    game.run(3);
    EXPECT_EQ(game.text("MsgBoxView/contentText"), "The connection is lost");
}

TEST_F(PlayTest, AnAdvertIsRewardedThoughAnotherWasTappedBeforeItBegan) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // A reference rather than a copy, so that the last wait sees the count change.
    const int& left = gameDataPorx::inst()._data.adShopCardRefreshCount;
    const int before = left;
    // The late reply leaves 0.3 seconds in which the other advert can be tapped before the first
    // one begins.
    game.server().injectFaults({.delayShare = 1, .delaySeconds = 0.3, .command = 11500, .times = 1});
    GameAdManager::inst().playAdReward(EAdType::ShopCardRefresh, 0);
    ASSERT_TRUE(game.waitFor([&] { return game.server().requestCount(11500) == 1; }));
    GameAdManager::inst().playAdReward(EAdType::FreeChest, 0);
    EXPECT_TRUE(game.waitFor([&] { return left == before - 1; }));
}
