#include "client/account/game_ad_manager.h"
#include "engine/sdk/native_sdk.h"
#include "tests/play/play_test.h"

// An advert watched to its end earns its reward, and the next one has to wait a while.
TEST_F(PlayTest, AdvertsEarnARewardAndCoolDown) {
    Practice& game = start();
    ASSERT_TRUE(game.enterGame());
    GameAdManager& adverts = GameAdManager::inst();
    const auto ended = [&] { return game.server().requestCount(11502); };

    engine::NativeSdk::choices().watchAdvert = false;
    adverts.playAdReward(EAdType::FreeChest, 0);
    game.run(3);
    EXPECT_EQ(game.server().requestCount(11500), 1);
    EXPECT_EQ(ended(), 0) << "closed early, it earns nothing";

    engine::NativeSdk::choices().watchAdvert = true;
    adverts.playAdReward(EAdType::FreeChest, 0);
    ASSERT_TRUE(game.waitFor([&] { return ended() == 1; }));
    adverts.playAdReward(EAdType::FreeChest, 0);
    game.run(0.5);
    ASSERT_TRUE(game.shows("MsgBoxView"));
    const std::string first = game.text("MsgBoxView/contentText");
    game.run(2);
    EXPECT_NE(game.text("MsgBoxView/contentText"), first) << "the seconds count down";
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("MsgBoxView"); }, 600));
    adverts.playAdReward(EAdType::FreeChest, 0);
    EXPECT_TRUE(game.waitFor([&] { return ended() == 2; }));
}
