/*
 * Tests the player's data as replies and pushed changes from the server update it. The fixture
 * resets the shared model, enters it and counts its change notices. The tests then send messages
 * through EventCtrl, as the network would, and check the stored values, the requests queued in
 * NetManager and the calls recorded by the simulated SDK. The last test calls the model directly
 * to check the bounds of money.
 */
#include "client/player/game_data_porx.h"

#include <algorithm>

#include "client/account/account_sys.h"
#include "client/account/game_ad_manager.h"
#include "client/core/game_event_type.h"
#include "client/guide/guide_sys.h"
#include "common/messages/account.h"
#include "common/messages/fight.h"
#include "common/messages/player.h"
#include "tests/client/client_test.h"

namespace {

class PlayerData : public ClientTest {
  protected:
    // The model is a singleton and may hold values from an earlier test, so its data and the flag
    // for the first reply are reset before OnEnter.
    PlayerData() {
        model._data = {};
        model.firstGetUserData = true;
        model.OnEnter();
        model.changed.set(engine::Action<>([this] { ++changes; }));
    }
    // The action captures this fixture, while the model lives on. Left in place, it would count
    // into a destroyed object.
    ~PlayerData() override { model.changed.clear(); }

    void change(EUserDataChangeType type, int newValue) {
        GC_User_DataChange_Rspd reply;
        reply.dataType = type;
        reply.newValue = newValue;
        EventCtrl::inst().ServerRspd(reply);
    }
    static long sdkCalls(const char* name) {
        const std::vector<std::string>& all = engine::SimulatedSdk::calls();
        return std::count(all.begin(), all.end(), name);
    }

    gameDataPorx& model = gameDataPorx::inst();
    int changes = 0;
};

// Runes have a record of their own. A change may be pushed before the player's data has arrived.
TEST_F(PlayerData, EachPushedChangeSetsOnlyItsValue) {
    using Type = EUserDataChangeType;
    gameData& data = model._data;
    RuneData& runes = data.runeData;
    // Pairs each type of change with the field it must set. The pointers lead into the live model,
    // so they show new values without another lookup.
    const std::vector<std::pair<Type, int*>> fields = {
        {Type::Exp, &data.exp},
        {Type::Level, &data.level},
        {Type::Rank, &data.rank},
        {Type::Coin, &data.coin},
        {Type::Gem, &data.gems},
        {Type::Cup, &data.cup},
        {Type::FightRewardCountLimit, &data.fightRewardCountLimit},
        {Type::FightRewardCount, &data.fightRewardCount},
        {Type::SpriteGreen, &runes.spriteGreen},
        {Type::SpriteGreenLimit, &runes.spriteGreenLimit},
        {Type::SpriteRed, &runes.spriteRed},
        {Type::SpriteRedLimit, &runes.spriteRedLimit},
        {Type::SpriteBlue, &runes.spriteBlue},
        {Type::SpriteBlueLimit, &runes.spriteBlueLimit},
        {Type::SpriteYellow, &runes.spriteYellow},
        {Type::SpriteYellowLimit, &runes.spriteYellowLimit},
        {Type::GuildCoin, &data.guildCoin},
    };
    int value = 100;
    // The 17 fields get the values 101 to 117. They are compared only after the last change, so a
    // change that also overwrites another field is noticed.
    for (const auto& [type, field] : fields) change(type, ++value);
    value = 100;
    for (const auto& [type, field] : fields) EXPECT_EQ(*field, ++value) << "type " << static_cast<int>(type);
    // Chest keys are stored elsewhere, and type 20 is unknown. Both refresh the windows, too.
    change(Type::ChestKey, 5);
    change(static_cast<Type>(20), 5);
    // One notice for each of the 17 fields and two for the changes that set none of them, 19 in
    // all.
    EXPECT_EQ(changes, static_cast<int>(fields.size()) + 2);

    // Runes can also be read as items, where 4 is red and 7 is green, or by color. These ways must
    // lead to the same values.
    EXPECT_EQ(model.GetItemCount(4), runes.spriteRed);
    EXPECT_EQ(model.GetItemCount(7), runes.spriteGreen);
    EXPECT_EQ(model.GetRuneCountByColor(E_HeroColor::YELLOW), runes.spriteYellow);
}

// Only a rank above rankMax counts as new. From 1 to 2 it sets the flag and loads the review
// prompt. Falling to 1 and returning to 2 merely equals the maximum, so the flag is cleared and
// the SDK isn't called again.
TEST_F(PlayerData, ANewHighestRankIsNoticedOnce) {
    model._data.rankMax = 1;
    change(EUserDataChangeType::Rank, 2);
    EXPECT_TRUE(model._data.rankMaxChange);
    EXPECT_EQ(sdkCalls("UserReviewLoad"), 1);
    change(EUserDataChangeType::Rank, 1);
    change(EUserDataChangeType::Rank, 2);
    EXPECT_FALSE(model._data.rankMaxChange);
    EXPECT_EQ(model._data.rankMax, 2);
    EXPECT_EQ(sdkCalls("UserReviewLoad"), 1);
}

// With a limit of 3, a count of 2 requests nothing, while 3 queues the request.
TEST_F(PlayerData, RequestsTheFightRewardLimitOnceItIsReached) {
    model._data.fightRewardCountLimit = 3;
    change(EUserDataChangeType::FightRewardCount, 2);
    EXPECT_EQ(NetManager::inst().queueLength(), 0u);
    change(EUserDataChangeType::FightRewardCount, 3);
    EXPECT_EQ(NetManager::inst().queueLength(), 1u);
}

// The player reached the limit earlier. The game is open when the day ends.
TEST_F(PlayerData, ReloadsItselfWhenTheFightRewardLimitEnds) {
    NetManager& net = NetManager::inst();
    GC_User_Data_Rspd data;
    // The count already equals the limit when the data arrives, so the request must follow from
    // the full reply, without a pushed change.
    data.fightRewardCount = data.fightRewardCountLimit = 3;
    EventCtrl::inst().ServerRspd(data);
    EXPECT_TRUE(net.isQueued(CG_Fight_RewardCount_Rqst::wCmd));
    GC_Fight_RewardCount_Rspd limit;
    limit.fightRewardRemainTime = 2;
    EventCtrl::inst().ServerRspd(limit);
    // Two seconds remain, so the first tick leaves 1 and the second reaches 0 and queues the
    // request for the player's data. The third shows that a further tick leaves it queued.
    for (const bool isOver : {false, true, true}) {
        EventCtrl::inst().TriggerEvent(GameEventType::TIME_KEEPING_SECOND_EVENT);
        EXPECT_EQ(net.isQueued(CG_User_Data_Rqst::wCmd), isOver);
    }
}

TEST_F(PlayerData, TheFirstFullReplyIsReportedAndAnUnfinishedTutorialRestarts) {
    // Both systems must be entered before the replies are sent, as they react to them.
    AccountSys::inst().OnEnter();
    GuideSys::inst().OnEnter();
    // The pairs hold the stored step and the one to continue with. Steps 0, 9 and -1 start again
    // at 1, while 10 is kept.
    for (const auto& [stored, step] : {std::pair(0, 1), {9, 1}, {10, 10}, {-1, 1}}) {
        GuideSys::inst().Forget();  // each case is another player
        GC_User_Data_Rspd reply;
        reply.guideId = stored;
        reply.coin = 5;
        EventCtrl::inst().ServerRspd(reply);
        EXPECT_EQ(GuideSys::inst().m_CurGuideIndex, step) << stored;
    }
    // Four full replies arrived, but only the first one counts as a login.
    EXPECT_EQ(sdkCalls("LoginSucceed"), 1);
    AccountSys::Release();
    GuideSys::Release();

    // A reply with an error code carries no valid data, so the 5 coins from the last good reply
    // must remain.
    GC_User_Data_Rspd refused;
    refused.errorCode = 1;
    EventCtrl::inst().ServerRspd(refused);
    EXPECT_EQ(model._data.coin, 5);
}

// A change that would leave the valid range is refused as a whole and not cut to fit. With 3 gems,
// -5 would fall below 0 and INT32_MAX would overflow, so both return false and leave 3, while -3
// may use up the rest.
TEST_F(PlayerData, MoneyStaysWithinItsBounds) {
    model._data.coin = 0;
    model._data.gems = 3;
    EXPECT_FALSE(model.RefreshGems(-5));
    EXPECT_FALSE(model.RefreshGems(INT32_MAX));
    EXPECT_EQ(model._data.gems, 3);
    EXPECT_TRUE(model.RefreshGems(-3));
    EXPECT_EQ(model._data.gems, 0);
    EXPECT_TRUE(model.CheckCurrencyCount(E_CurrencyType::GOLD, 0));
    EXPECT_FALSE(model.CheckCurrencyCount(E_CurrencyType::GOLD, 1));
    // Guild coins aren't covered by this check: the answer is false even for an amount of 0, which
    // gold passes with an empty purse.
    EXPECT_FALSE(model.CheckCurrencyCount(E_CurrencyType::GUILD_COIN, 0));
}

}  // namespace
