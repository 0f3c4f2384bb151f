/*
 * Checks how the lobby's model turns server replies into the state that the lobby shows. OnEnter
 * makes the model listen, then a test hands finished replies to EventCtrl, as if they had come
 * from the server, and reads the model's fields. Other singletons such as the guild and the items
 * take part in some tests and need their own OnEnter and OnExit. Forget drops the collected state,
 * which would otherwise reach the next test.
 */
#include "client/lobby/battle_main_proxy.h"

#include "client/account/account_prox.h"
#include "client/account/sdk_manager.h"
#include "client/config/item_config.h"
#include "client/guild/guild_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/rewards/item_proxy.h"
#include "common/messages/guild.h"
#include "common/messages/player.h"
#include "tests/client/client_test.h"

namespace {

class LobbyData : public ClientTest {
  protected:
    BattleMainProxy& model = BattleMainProxy::inst();
    LobbyData() { model.OnEnter(); }
    ~LobbyData() override {
        model.OnExit();
        model.Forget();
    }
    // The reply carries the old value, the new value and their difference, which is negative for a
    // loss: 180 to 170 gives -10.
    void change(EUserDataChangeType type, int from, int to) {
        GC_User_DataChange_Rspd reply;
        reply.dataType = type;
        reply.oldValue = from;
        reply.changeValue = to - from;
        reply.newValue = to;
        EventCtrl::inst().ServerRspd(reply);
    }
};

TEST_F(LobbyData, GainsAddUpUntilSomethingIsSpent) {
    const auto& gains = model.battleMainData.changeDataDict;
    change(EUserDataChangeType::Coin, 100, 150);
    // The second gain extends the first: the old value stays 100, the new one becomes 180 and the
    // changes 50 and 30 add up to 80. The loss afterwards removes the entry instead of reducing
    // it.
    change(EUserDataChangeType::Coin, 150, 180);
    ASSERT_EQ(gains.size(), 1u);
    const ChangeData& gold = gains.at(EUserDataChangeType::Coin);
    EXPECT_EQ(gold.oldValue, 100);
    EXPECT_EQ(gold.newValue, 180);
    EXPECT_EQ(gold.changeValue, 80);
    change(EUserDataChangeType::Coin, 180, 170);
    EXPECT_TRUE(gains.empty());
}

TEST_F(LobbyData, RankUpsAreShownFromTheRankThatThePlayerSawLast) {
    // The ranks are passed through one after the other. After 3, 4, 5, 4 the player has still
    // risen from 3 to 4, while 3, 5, 2 ends below the start and shows nothing. A fall moves the
    // start down, so 3, 2, 3 counts as a rise from 2 to 3.
    const struct {
        std::vector<int> ranks;
        bool isNew;
    } cases[] = {{{3, 4}, true},  {{3, 4, 3}, false}, {{3, 4, 5}, true},        {{3, 4, 5, 4}, true},
                 {{3, 2}, false}, {{3, 5, 2}, false}, {{3, 4, 5, 4, 3}, false}, {{3, 2, 3}, true}};
    for (const auto& one : cases) {
        model.Forget();
        for (size_t i = 1; i < one.ranks.size(); ++i) change(EUserDataChangeType::Rank, one.ranks[i - 1], one.ranks[i]);
        EXPECT_EQ(model.rankChange, one.isNew) << testing::PrintToString(one.ranks);
        // Without a rise the two levels have no meaning and are not compared.
        if (!one.isNew) continue;
        EXPECT_EQ(model.oldLevel, std::ranges::min(one.ranks)) << testing::PrintToString(one.ranks);
        EXPECT_EQ(model.newLevel, one.ranks.back()) << testing::PrintToString(one.ranks);
    }
}

TEST_F(LobbyData, TheChestListSetsTheUnlockingAndTheQueuedChest) {
    GC_Chest_Info_Rspd reply;
    // Positions count from 0. The chest at 0 has no time left and is ready, although it is marked
    // like the one at 2, so only the latter counts as unlocking. Position 1 is empty, and the
    // chest at 3 is the queued one.
    reply.chestList = {{10201, 0, 1}, {0}, {10211, 3600, 1}, {10221, 28800, 0, 0, 0, 1}};
    EventCtrl::inst().ServerRspd(reply);
    ASSERT_TRUE(model.battleMainData.battleChestInfo);
    const BattleChestInfo& info = *model.battleMainData.battleChestInfo;
    EXPECT_EQ(info.currentUnlockPosition, 2);
    EXPECT_EQ(info.currentQueuingPosition, 3);
    EXPECT_FALSE(info.isMax);
    EXPECT_TRUE(model.GetBattleChestByPosition(0)->isReady());
    EXPECT_FALSE(model.GetBattleChestByPosition(2)->isReady());
    EXPECT_EQ(model.GetBattleChestByPosition(9), nullptr);
}

// The device must not announce a chest that was opened early, or a mine that the player has left.
TEST_F(LobbyData, NotificationsFollowTheChestsAndTheMine) {
    GuildProxy& guild = GuildProxy::inst();
    guild.OnEnter();
    const auto chestIsReadyIn = [](int seconds) {
        GC_Chest_Open_Rspd reply;
        reply.chestList = {{10201, seconds, seconds > 0}};
        EventCtrl::inst().ServerRspd(reply);
    };
    const auto mineIsFullIn = [](int seconds) {
        GC_Base_Data_Rspd reply;
        reply.baseGold.fullSec = seconds;
        EventCtrl::inst().ServerRspd(reply);
    };
    constexpr int chest = static_cast<int>(EPush_Type::UNLOCK_CHETS), mine = static_cast<int>(EPush_Type::GUILD_GOLD);
    // The steps build on each other and must stay in this order. Each one names all the
    // notifications that are left afterwards, so a step for the chest also proves that the mine's
    // entry was not touched, and the other way round.
    const struct {
        const char* name;
        std::function<void()> happens;
        std::map<int, int> notifications;
    } steps[] = {{"a chest begins to unlock", [&] { chestIsReadyIn(3600); }, {{chest, 3600}}},
                 {"it unlocks faster", [&] { chestIsReadyIn(60); }, {{chest, 60}}},
                 {"the mine fills up", [&] { mineIsFullIn(900); }, {{chest, 60}, {mine, 900}}},
                 {"the chest is opened early", [&] { chestIsReadyIn(0); }, {{mine, 900}}},
                 {"an advert fills the mine", [&] { mineIsFullIn(0); }, {}},
                 {"both begin again", [&] { chestIsReadyIn(60), mineIsFullIn(900); }, {{chest, 60}, {mine, 900}}},
                 {"the player leaves the guild", [&] { guild.Forget(); }, {{chest, 60}}},
                 {"the player logs out", [&] { model.Forget(); }, {}}};
    for (const auto& step : steps) {
        step.happens();
        std::map<int, int> soon = engine::SimulatedSdk::notifications();
        // Leaves out notifications more than a million seconds away, over eleven days, which have
        // nothing to do with the chest or the mine.
        std::erase_if(soon, [](const auto& one) { return one.second > 1000000; });
        EXPECT_EQ(soon, step.notifications) << step.name;
    }
    guild.OnExit();
}

TEST_F(LobbyData, AnExpiredAvatarIsNeitherNewNorOwned) {
    ItemProxy& items = ItemProxy::inst();
    BattleMainSys& lobby = BattleMainSys::inst();
    items.OnEnter();
    lobby.OnEnter();
    const int avatar = HeadPortraitConfigManager::Instance().GetAllConfig().front()->ID;
    GC_Item_Change_Rspd change;
    // The avatar is first gained and then taken away with a count of 0. The list follows the
    // count, but the number of new avatars stays at 1, since the loss must not be announced as
    // something new.
    for (const int count : {1, 0}) {
        change.item = {.itemId = avatar, .count = count, .expireTime = count * 100};
        EventCtrl::inst().ServerRspd(change);
        EXPECT_EQ(items.GetHeadList().size(), static_cast<size_t>(count));
        EXPECT_EQ(model.headRedPointCount, 1);
    }
    lobby.OnExit();
    items.OnExit();
    // The items are kept in a singleton, which has to be emptied for the next test.
    items.Forget();
}

TEST_F(LobbyData, ChestsAreRequestedAgainAfterALostReply) {
    NetManager& net = NetManager::inst();
    // The same signal is raised before and after the login, so the requests can only come from the
    // change of isLogin.
    net.CatchUpHandler.raise();
    EXPECT_EQ(net.queueLength(), 0u) << "without a login nothing may be requested";
    AccountProx::inst().account.isLogin = true;
    net.CatchUpHandler.raise();
    EXPECT_TRUE(net.isQueued(CG_Chest_Info_Rqst::wCmd));
    EXPECT_TRUE(net.isQueued(CG_RuneBox_Data_Rqst::wCmd));
    AccountProx::inst().Forget();
}

TEST_F(LobbyData, TheSeasonPassCalculatesItsSteps) {
    GC_Season_Data_Rspd reply;
    // Of five tiers, the rewards of 1 and 2 are active, that of 1 is already collected, and 1 to 4
    // are unlocked. So 3 is the first tier without an active reward and 5 the first locked one.
    for (int id = 1; id <= 5; ++id) {
        SeasonRank& tier = reply.rankList.emplace_back();
        tier.id = id;
        tier.freeRewardItemId = 2;
        tier.freeRewardItemCount = 10;
        tier.freeRewardIsActive = id <= 2;
        tier.freeRewardIsReward = id <= 1;
        tier.isUnlock = id <= 4;
    }
    EventCtrl::inst().ServerRspd(reply);
    const MazeData& maze = model.battleMainData.mazeData;
    EXPECT_EQ(maze.currntTire, 3);
    EXPECT_EQ(maze.lockTire, 5);
    EXPECT_EQ(maze.awardTire, 1);
    // The total covers all five tiers whatever their state: 5 times 10 pieces of item 2.
    EXPECT_EQ(maze.rewardDict.at(2).count, 50);
}

}  // namespace
