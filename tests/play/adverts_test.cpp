#include "client/account/game_ad_manager.h"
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
    const std::string first = game.text("MsgBoxView/contentText");
    game.run(2);
    EXPECT_NE(game.text("MsgBoxView/contentText"), first) << "the dialog must count down the seconds";
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MsgBoxView"); }, 600));
    adverts.playAdReward(EAdType::FreeChest, 0);
    EXPECT_TRUE(game.waitFor([&] { return ended() == 2; }));
}
