// Where the player stands: the road of cups, rankings, seasons and past fights.
#include "common/messages/ranking.h"
#include "client/activities/activity_proxy.h"
#include "client/config/rank_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/helper.h"
#include "client/guild/guild_sys.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/activities.h"
#include "common/messages/player.h"
#include "common/messages/rewards.h"
#include "engine/base/format.h"
#include "engine/toolkit/list.h"
#include "engine/toolkit/scroll_pane.h"
#include "tests/play/play_test.h"

namespace {

class Standing : public PlayTest {
  protected:
    void begin(int cups = 0, const Practice::Options& options = {}) {
        m_play = &start(options);
        ASSERT_TRUE(game().enterGame());
        game().run(1);
        if (cups > 0) reach(cups);
    }
    Practice& game() { return *m_play; }
    bool soon(const std::function<bool()>& condition) { return game().waitFor(condition, 15); }
    // Everything that it brings is read.
    void reach(int cups) {
        game().debug({"cup " + std::to_string(cups - gameDataPorx::inst()._data.cup)});
        ASSERT_TRUE(soon([=] { return gameDataPorx::inst()._data.cup == cups; }));
        game().settle();
    }
    // Once the chest of the new rank is open and nothing else lies over the lobby.
    bool roadOpens() {
        return soon([&] {
            if (game().shows("OpenBoxView") || game().shows("SettingView")) game().back();
            return game().shows("RankInfoView");
        });
    }
    void openRoad() {
        ASSERT_TRUE(game().tap("BattleMainView/rankIcon"));
        ASSERT_TRUE(game().shows("RankInfoView"));
        game().run(1.5);
    }
    ui::List& road() { return *static_cast<ui::List*>(game().find("RankInfoView/content/RnakInfoList")); }

  private:
    Practice* m_play = nullptr;
};

float middleOf(const ui::Widget& one) {
    return one.localToRoot(engine::Vec2{0, one.height() / 2}).y;
}

// Where the stones of the road are that show now, by their cups.
std::map<int, float> stonesInView(const ui::List& road) {
    std::map<int, float> stones;
    for (const ui::Widget* stretch : road.children())
        for (const ui::Widget* one : static_cast<const ui::Component*>(stretch)->children()) {
            const auto* stone = dynamic_cast<const ui::Component*>(one);
            const ui::Widget* text = stone && stone->onScreen() ? stone->child("BarCupNumTxt") : nullptr;
            if (text) stones[static_cast<int>(engine::parseGrouped(text->text()))] = middleOf(*stone);
        }
    return stones;
}

}  // namespace

// The sign with the player's cups stands between the stones as his cups do between theirs, also while the road scrolls,
// and the gold ends behind it.
TEST_F(Standing, TheSignTheStonesAndTheGoldMoveAsOne) {
    ASSERT_NO_FATAL_FAILURE(begin());
    for (const int cups : {0, 12, 15, 30, 37, 300, 325, 4900, 5450}) {
        ASSERT_NO_FATAL_FAILURE(reach(cups));
        ASSERT_NO_FATAL_FAILURE(openRoad());
        ui::ScrollPane& pane = *road().scrollPane();
        const ui::Widget &sign = *game().find("RankInfoView/content/cupGroup"),
                         &gold = *game().find("RankInfoView/content/bar/bar_v");
        EXPECT_EQ(game().text("RankInfoView/content/cupNumTxt"), Helper::GetMoneyStr(cups));
        int seen = 0;
        for (const float way : {0.f, 260.f, -520.f}) {
            pane.setPos(0, pane.posY() + way);
            game().run(0.1);
            const std::map<int, float> stones = stonesInView(road());
            const auto above = stones.upper_bound(cups);
            if (above == stones.begin()) continue;
            const auto below = std::prev(above);
            float wanted = below->second;
            if (above != stones.end())
                wanted += (above->second - below->second) * static_cast<float>(cups - below->first) /
                          static_cast<float>(above->first - below->first);
            else if (below->first != cups)
                continue;
            ++seen;
            EXPECT_NEAR(middleOf(sign), wanted, 8) << cups;
            EXPECT_NEAR(gold.localToRoot(engine::Vec2{}).y, wanted, 8) << cups;
        }
        EXPECT_GT(seen, 0) << cups;
        const float view = middleOf(sign) - road().localToRoot(engine::Vec2{}).y;
        EXPECT_TRUE(view > 0 && view < road().height()) << cups;
        game().back();
        game().run(1);
    }
}

TEST_F(Standing, ANewRankOpensTheRoadOnce) {
    ASSERT_NO_FATAL_FAILURE(begin());
    ASSERT_TRUE(game().openSettings());
    game().debug({"cup 35"});
    game().run(3);
    EXPECT_FALSE(game().shows("RankInfoView")) << "he is busy";
    ASSERT_TRUE(roadOpens());
    game().run(1);
    EXPECT_FALSE(FloatTipsController::inst().IsTipShowing()) << "the lobby waits";
    game().back();
    game().run(0.2);
    ASSERT_FALSE(game().shows("RankInfoView"));
    game().run(8);
    EXPECT_FALSE(game().shows("RankInfoView"));
    ASSERT_NO_FATAL_FAILURE(reach(20));
    game().debug({"cup 15"});  // the same rank once more
    EXPECT_TRUE(roadOpens());
}

TEST_F(Standing, ANewThingIsPresentedBehindTheRoadOfANewRank) {
    ASSERT_NO_FATAL_FAILURE(begin());
    game().debug({"cup 35"});
    ASSERT_TRUE(roadOpens());
    GC_Item_New_Rspd news;
    news.itemId = 50003;
    EventCtrl::inst().ServerRspd(news);
    game().run(3);
    EXPECT_FALSE(game().shows("NewItemTipView"));
    game().back();
    EXPECT_TRUE(soon([&] {
        if (game().shows("OpenBoxView")) game().closeNews();
        return game().shows("NewItemTipView");
    }));
}

// Also to one that stands at a rank that he has behind him.
TEST_F(Standing, TheLobbyLeadsToTheFirstGiftThatWaits) {
    ASSERT_NO_FATAL_FAILURE(begin(185));
    const std::string strip = "BattleMainView/gloryRoadCom/";
    EXPECT_EQ(game().text(strip + "waiting/count"), "10");
    ASSERT_TRUE(game().tap("BattleMainView/gloryRoadCom"));
    game().run(1);
    EXPECT_TRUE(stonesInView(road()).contains(10));
    game().back();
    game().run(1);

    // The strip itself is about the rank that the player has, also when he comes back to it.
    ASSERT_NO_FATAL_FAILURE(reach(175));
    EXPECT_TRUE(game().shows(strip + "reward1")) << "rank 3";
    ASSERT_NO_FATAL_FAILURE(reach(185));
    EXPECT_FALSE(game().shows(strip + "reward1")) << "rank 4";
}

class GiftOfTheRoad : public Standing, public testing::WithParamInterface<Mishap> {};

TEST_P(GiftOfTheRoad, IsCollectedOnce) {
    ASSERT_NO_FATAL_FAILURE(begin(12));
    ASSERT_NO_FATAL_FAILURE(openRoad());
    const int before = gameDataPorx::inst()._data.coin;
    std::string gift;
    for (int row = 0; row < road().numChildren(); ++row)
        if (const std::string path = "RankInfoView/content/RnakInfoList/" + std::to_string(row) + "/rankCupRwardItem";
            game().shows(path + "1"))
            gift = path;
    ASSERT_FALSE(gift.empty());
    ASSERT_TRUE(game().tap(gift + "2"));
    game().run(0.2);
    EXPECT_TRUE(FloatTipsController::inst().IsTipShowing()) << "how many cups it takes";
    server::Misbehaviour trouble = GetParam().kind;
    trouble.command = CG_Activity_GloryRoadReward_Rqst::wCmd;
    game().server().misbehave(trouble);
    game().tap(gift + "1");
    game().tap(gift + "1");
    game().run(GetParam().seconds);
    game().server().misbehave({});
    game().tap(gift + "1");
    EXPECT_TRUE(soon([&] { return ActivityProxy::inst().GetGloryRoadDataByRank(1).at(0).rewarded; }));
    EXPECT_TRUE(soon([&] { return gameDataPorx::inst()._data.coin == before + 100; }));
    game().run(1);
    EXPECT_FALSE(game().shows(gift + "1/titleTxt")) << "nothing is left to collect";
}
INSTANTIATE_TEST_SUITE_P(Replies, GiftOfTheRoad, mishaps(), nameOfMishap);

// HALFBOARD_ROWS=1 tells the times. They are limits of bench/play, since other tests run beside this one.
TEST_F(Standing, ALongRankingScrollsAndAlwaysShowsThePlayer) {
    ASSERT_NO_FATAL_FAILURE(begin(200));
    BattleMainSys::inst().ShowRankingView(E_RankingType::CupRanking);
    ASSERT_TRUE(soon([] { return BattleMainProxy::inst().battleMainData.rankingData.has_value(); }));
    GC_RankList_Data_Rspd reply;
    for (int i = 0; i < 1000; ++i) {
        RankListItem& row = reply.rankList.emplace_back();
        row.userId = "1" + std::to_string(i);
        row.nickName = "Player" + std::to_string(i);
        row.rank = 18 - i / 60;
        row.cup = 6000 - i;
    }
    reply.selfRank = 1001;
    reply.ahead = reply.rankList.back();
    EventCtrl::inst().ServerRspd(reply);
    game().run(1);
    auto* list = static_cast<ui::List*>(game().find("RankingView/rankList"));
    EXPECT_EQ(list->numItems(), 1000);
    EXPECT_LT(list->numChildren(), 9);
    EXPECT_EQ(game().text("RankingView/rank"), "1000+");
    EXPECT_EQ(game().text("RankingView/aheadTxt"), "Player999 is 4,801 ahead of you");
    EXPECT_EQ(game().text("RankingView/rankList/0/nameText"), "Player0");
    list->scrollPane()->scrollBottom(true);
    game().run(1);
    EXPECT_EQ(game().text("RankingView/rankList/" + std::to_string(list->numChildren() - 1) + "/rankNumText"), "1000");
    EXPECT_TRUE(game().shows("RankingView/playerName"));

    EXPECT_TRUE(game().tap("RankingView/lockClick"));
    game().run(0.2);
    EXPECT_TRUE(FloatTipsController::inst().IsTipShowing()) << "when the season opens for him";
    EXPECT_EQ(BattleMainSys::inst().rankingType, E_RankingType::CupRanking);
    game().tap("RankingView/guildRakingBtn");
    ASSERT_TRUE(soon([] { return BattleMainProxy::inst().battleMainData.guildRankData.has_value(); }));
    game().run(0.5);
    EXPECT_TRUE(game().shows("RankingView/nobodyTxt")) << "there are no guilds yet";
    game().back();
    EXPECT_FALSE(game().shows("RankingView"));
}

// The first answer was a refusal, and the player doesn't touch anything.
TEST_F(Standing, ARefusedListIsAskedForAgain) {
    ASSERT_NO_FATAL_FAILURE(begin(400, {.server = [](server::Options& options) { options.residents = 300; }}));
    const struct {
        E_RankingType type;
        int command;
    } tabs[] = {{E_RankingType::CupRanking, CG_RankList_Data_Rqst::wCmd},
                {E_RankingType::GuildRanking, CG_Guild_RankList_Rqst::wCmd}};
    for (const auto& tab : tabs) {
        game().server().misbehave({.refuseShare = 1, .command = tab.command});
        BattleMainSys::inst().ShowRankingView(tab.type);
        game().run(2);
        ASSERT_FALSE(game().shows("RankingView/rankList/0")) << tab.command;
        game().server().misbehave({});
        EXPECT_TRUE(soon([&] { return game().shows("RankingView/rankList/0"); })) << tab.command;
        game().back();
        game().run(1);
    }
}

TEST_F(Standing, OpenPrizesAreThoseOfTheLeagueThatThePlayerComesTo) {
    ASSERT_NO_FATAL_FAILURE(begin(400));
    BattleMainSys::inst().ShowWeekRewardView();
    const auto areKnown = [&] { return game().shows("seasonRankingRewardView/list/0"); };
    ASSERT_TRUE(soon(areKnown));
    const std::string before = game().text("seasonRankingRewardView/groupNameTxt");
    GC_WeekRank_UserData_Rspd news;
    news.weekRankStatus = EWeekRankStatus::Starting;
    news.weekRankStatusRemainTime = 90000;
    news.currentRankGroup = BattleMainProxy::inst().battleMainData.seasonRankingData->group + 1;
    EventCtrl::inst().ServerRspd(news);
    EXPECT_NE(game().text("seasonRankingRewardView/groupNameTxt"), before);
    EXPECT_TRUE(soon(areKnown));
}

// Each state of the week: what the window tells, and what opens by itself though a chest waits. Invitations don't.
TEST_F(Standing, ASeasonTellsOnceThatItBeginsAndThatItIsOver) {
    ASSERT_NO_FATAL_FAILURE(begin(200));
    ASSERT_TRUE(BattleMainProxy::inst().HasReadyChest());
    GC_WeekRank_UserData_Rspd news;
    news.weekRankId = 5001;
    news.weekRankStatus = EWeekRankStatus::Starting;
    news.weekRankStatusRemainTime = 90000;
    news.currentStatus = EWeekRankUserStatus::Joined;
    news.currentRank = 1001;
    news.currentRankGroup = 2;
    news.currentWinPoint = 10;
    news.currentLosePoint = -3;
    news.reward = {4, 10, {3, 30}};
    EventCtrl::inst().ServerRspd(news);
    ASSERT_TRUE(soon([&] { return game().shows("SeasonRankingsTipsView"); }));
    EXPECT_EQ(game().text("SeasonRankingsTipsView/winScoreTxt"), "+10");
    EXPECT_EQ(game().text("SeasonRankingsTipsView/loseScoreTxt"), "-3");
    game().run(1);
    ASSERT_TRUE(game().tap("SeasonRankingsTipsView/closeBtn"));
    game().run(4);
    EXPECT_FALSE(game().shows("SeasonRankingsTipsView"));
    EXPECT_FALSE(game().shows("InviteJoinGuildView"));

    news.weekRankStatus = EWeekRankStatus::Rewarding;
    news.weekRankStatusRemainTime = 3;
    news.currentStatus = EWeekRankUserStatus::Rewarding;
    EventCtrl::inst().ServerRspd(news);
    ASSERT_TRUE(soon([&] { return game().shows("SeasonRankingsTipsView"); }));
    EXPECT_EQ(game().text("SeasonRankingsTipsView/awardCountTxt"), "30");
    EXPECT_EQ(game().text("SeasonRankingsTipsView/awardRankTxt"), "Places 4 to 10");
    game().run(5);
    EXPECT_FALSE(game().shows("SeasonRankingsTipsView")) << "nothing can be collected any more";
}
