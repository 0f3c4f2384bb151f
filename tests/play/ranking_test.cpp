// The road of cups, rankings and seasons.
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
#include "engine/toolkit/list.h"
#include "engine/toolkit/scroll_pane.h"
#include "tests/numbers_in.h"
#include "tests/play/play_test.h"
#include "ui_packages/BattleMainUI/UI_RankinfoItem.h"

namespace {

// The helpers use fatal assertions, which end only the helper that contains them. The tests
// therefore wrap each call in ASSERT_NO_FATAL_FAILURE, or they would go on in a lobby that never
// opened.
class CupsAndRankings : public PlayTest {
  protected:
    // With 0 cups setCups() is skipped, and the account keeps the cups it has after entering.
    void startGame(int cups = 0, const TestGame::Options& options = {}) {
        start(options);
        ASSERT_TRUE(game().enterGame());
        game().run(1);
        if (cups > 0) setCups(cups);
    }
    // Sets the player's cups and closes the windows that open because of them.
    void setCups(int cups) {
        // The debug command takes a change and not a total: from 185 cups, a target of 175 sends
        // "cup -10".
        game().runDebugCommands({"cup " + std::to_string(cups - gameDataPorx::inst()._data.cup)});
        ASSERT_TRUE(happensSoon([=] { return gameDataPorx::inst()._data.cup == cups; }));
        game().closePopups();
    }
    // Waits for the road of cups, which opens after the chest of a new rank.
    bool waitForRoad() {
        // The condition acts as well as checks. Each poll presses back while a chest or the
        // settings are open, so it also closes settings that the test itself opened.
        return happensSoon([&] {
            if (game().shows("OpenBoxView") || game().shows("SettingView")) game().pressBack();
            return game().shows("RankInfoView");
        });
    }
    void openRoad() {
        ASSERT_TRUE(game().tap("BattleMainView/rankIcon"));
        ASSERT_TRUE(game().shows("RankInfoView"));
        game().run(1.5);
    }
    // Call this only while RankInfoView is open. The list is looked up anew each time, because the
    // tests close and reopen the window.
    ui::List& road() { return *static_cast<ui::List*>(game().find("RankInfoView/content/RnakInfoList")); }
};

// The height is given in root coordinates, so that widgets with different parents can be compared.
float middleOf(const ui::Widget& one) {
    return one.localToRoot(engine::Vec2{0, one.height() / 2}).y;
}

// Returns the screen positions of the road's visible markers, by their cups.
std::map<int, float> markersInView(const ui::List& road) {
    // The map sorts by cups, which lets the caller find the neighbours of a count with
    // upper_bound() and prev().
    std::map<int, float> markers;
    for (const ui::Widget* roadRow : road.children())
        for (const ui::Widget* one : static_cast<const ui::Component*>(roadRow)->children()) {
            const auto* marker = dynamic_cast<const ui::Component*>(one);
            // Children that aren't components, are off the screen or have no such text leave this
            // null and are skipped.
            const ui::Widget* text = marker && marker->onScreen() ? marker->child("BarCupNumTxt") : nullptr;
            if (!text) continue;
            for (const int cups : numbersIn(text->text())) markers[cups] = middleOf(*marker);
        }
    return markers;
}

}  // namespace

// The label with the player's cups must stand in proportion between the markers above and below, also while scrolling,
// and the bar must end there.
TEST_F(CupsAndRankings, TheCupLabelStaysAtItsPlaceBetweenTheMarkers) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    for (const int cups : {0, 12, 15, 30, 37, 300, 325, 4900, 5450}) {
        ASSERT_NO_FATAL_FAILURE(setCups(cups));
        ASSERT_NO_FATAL_FAILURE(openRoad());
        ui::ScrollPane& pane = *road().scrollPane();
        const ui::Widget &label = *game().find("RankInfoView/content/cupGroup"),
                         &gold = *game().find("RankInfoView/content/bar/bar_v");
        EXPECT_EQ(game().text("RankInfoView/content/cupNumTxt"), Helper::GetMoneyStr(cups));
        int seen = 0;
        // Each value is added to the position that the previous step left: no move, 260 forward,
        // then 520 back.
        for (const float scrolled : {0.f, 260.f, -520.f}) {
            pane.setPos(0, pane.posY() + scrolled);
            game().run(0.1);
            const std::map<int, float> markers = markersInView(road());
            // This is the first marker with more cups than the player has. A marker with exactly
            // the player's cups therefore counts as the one below.
            const auto above = markers.upper_bound(cups);
            // Without a marker at or below the player's cups in view there is nothing to measure
            // from.
            if (above == markers.begin()) continue;
            const auto below = std::prev(above);
            float expected = below->second;
            // With markers at 10 and 30, for example, 15 cups belong (15 - 10) / (30 - 10), a
            // quarter, of the way from the lower to the upper one.
            if (above != markers.end())
                expected += (above->second - below->second) * static_cast<float>(cups - below->first) /
                            static_cast<float>(above->first - below->first);
            else if (below->first != cups)
                continue;
            // Counts the scroll positions that were really compared. If all were skipped, the
            // check after the loop fails instead of the test passing without a comparison.
            ++seen;
            EXPECT_NEAR(middleOf(label), expected, 8) << cups;
            EXPECT_NEAR(gold.localToRoot(engine::Vec2{}).y, expected, 8) << cups;
        }
        EXPECT_GT(seen, 0) << cups;
        // The label's distance from the top edge of the list, taken after the last scroll. It must
        // lie within the list's height.
        const float view = middleOf(label) - road().localToRoot(engine::Vec2{}).y;
        EXPECT_TRUE(view > 0 && view < road().height()) << cups;
        // The next round needs the lobby again, since openRoad() taps the rank icon there.
        game().pressBack();
        game().run(1);
    }
}

TEST_F(CupsAndRankings, ANewRankOpensTheRoadOfCupsOnce) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    // The settings stay open while the cups arrive, to give the road a window that it must not
    // cover. waitForRoad() closes them later.
    ASSERT_TRUE(game().openSettings());
    game().runDebugCommands({"cup 35"});
    game().run(3);
    EXPECT_FALSE(game().shows("RankInfoView")) << "the road of cups must not open over another window";
    ASSERT_TRUE(waitForRoad());
    game().run(1);
    EXPECT_FALSE(FloatTipsController::inst().IsTipShowing()) << "the lobby must wait until the road of cups is closed";
    game().pressBack();
    game().run(0.2);
    ASSERT_FALSE(game().shows("RankInfoView"));
    // Long enough for the road to come back if the lobby still had it noted as due.
    game().run(8);
    EXPECT_FALSE(game().shows("RankInfoView"));
    // Going down uses setCups(), which also closes popups. The way up uses the bare command,
    // because the road that it opens is what the test waits for: 20 + 15 = 35.
    ASSERT_NO_FATAL_FAILURE(setCups(20));
    game().runDebugCommands({"cup 15"});  // reaches the same rank again
    EXPECT_TRUE(waitForRoad());
}

TEST_F(CupsAndRankings, ANewItemIsShownAfterTheRoadOfCups) {
    ASSERT_NO_FATAL_FAILURE(startGame());
    game().runDebugCommands({"cup 35"});
    ASSERT_TRUE(waitForRoad());
    GC_Item_New_Rspd news;
    news.itemId = 50003;
    // Hands the message straight to the client, as if the server had sent it. The road is still
    // open at this moment, so the item's window has to wait.
    EventCtrl::inst().ServerRspd(news);
    game().run(3);
    EXPECT_FALSE(game().shows("NewItemTipView"));
    game().pressBack();
    // A chest may come first after the road is closed. Each poll closes it, so that it can't keep
    // the item's window back.
    EXPECT_TRUE(happensSoon([&] {
        if (game().shows("OpenBoxView")) game().closePopup();
        return game().shows("NewItemTipView");
    }));
}

// The first reward may belong to a rank below the player's.
TEST_F(CupsAndRankings, TheLobbyOpensTheRoadAtTheFirstRewardToTake) {
    ASSERT_NO_FATAL_FAILURE(startGame(185));
    const std::string strip = "BattleMainView/gloryRoadCom/";
    EXPECT_EQ(game().text(strip + "waiting/count"), "10");
    ASSERT_TRUE(game().tap("BattleMainView/gloryRoadCom"));
    game().run(1);
    // The marker for 10 cups is far below the player's 185. Seeing it shows that the road opened
    // at the reward and not at the player's own place.
    EXPECT_TRUE(markersInView(road()).contains(10));
    game().pressBack();
    game().run(1);

    // The lobby shows the rewards of the current rank, also after a rank was lost and regained.
    ASSERT_NO_FATAL_FAILURE(setCups(175));
    EXPECT_TRUE(game().shows(strip + "reward1")) << "at rank 3 this reward must show";
    ASSERT_NO_FATAL_FAILURE(setCups(185));
    EXPECT_FALSE(game().shows(strip + "reward1")) << "at rank 4 this reward must be hidden";
}

// Each rank has a gift for the first time that a player reaches it.
TEST_F(CupsAndRankings, TheGiftOfALostRankStaysTicked) {
    // 100 cups pass the ranks at 30 and 90 but not the one at 180. The fall to 20 then loses both
    // again.
    ASSERT_NO_FATAL_FAILURE(startGame(100));
    ASSERT_NO_FATAL_FAILURE(setCups(20));
    ASSERT_EQ(gameDataPorx::inst()._data.rank, 1);
    ASSERT_NO_FATAL_FAILURE(openRoad());
    std::map<std::string, bool> ticks;  // by the cups that the rank needs
    for (int item = 0; item < road().numItems(); ++item) {
        // The list may hold row widgets only for items in view, so each item is scrolled there
        // before its row is read.
        road().scrollToView(item);
        game().run(0.1);
        const auto* row = road().row<BattleMainUI::UI_RankinfoItem>(item);
        ASSERT_TRUE(row);
        // Rows whose type control is on are left out. For the others, the visibility of n73 is
        // noted as the tick.
        if (!row->m_typeCtrl.isOn()) ticks[row->m_BarCupNumTxt->m_BarCupNumTxt->text()] = row->child("n73")->onScreen();
    }
    // Reading a key that no row supplied gives false, so a row that wasn't found fails this check
    // too.
    EXPECT_TRUE(ticks["30"] && ticks["90"]) << "the player has these gifts and won't get them again";
    EXPECT_FALSE(ticks["180"]);
}

// The best rank opens the season pass, not the current one.
TEST_F(CupsAndRankings, ALostRankKeepsTheSeasonPassOpen) {
    // The pass opens at 90 cups: 85 is still locked, 95 opens it, and the return to 85 must not
    // lock it again.
    ASSERT_NO_FATAL_FAILURE(startGame(85));
    EXPECT_TRUE(game().shows("BattleMainView/levelLockTxt"));
    ASSERT_NO_FATAL_FAILURE(setCups(95));
    ASSERT_NO_FATAL_FAILURE(setCups(85));
    for (const int tab : {4, 2}) {  // to another page and back
        ASSERT_TRUE(game().tap("MainView/botomlist/" + std::to_string(tab)));
        game().run(1);
    }
    EXPECT_FALSE(game().shows("BattleMainView/levelLockTxt"));
    ASSERT_TRUE(game().tap("BattleMainView/labyrinth"));
    EXPECT_TRUE(showsSoon("MazePassView"));
}

// Each parameter brings the faults that the server injects and the seconds to wait while they act.
class RewardOfTheRoad : public CupsAndRankings, public testing::WithParamInterface<ReplyFault> {};

TEST_P(RewardOfTheRoad, IsCollectedOnce) {
    ASSERT_NO_FATAL_FAILURE(startGame(12));
    ASSERT_NO_FATAL_FAILURE(openRoad());
    const int before = gameDataPorx::inst()._data.coin;
    std::string rewardPath;
    // The paths count the road's child widgets. There is no break, so the last row that shows its
    // first reward is taken.
    for (int row = 0; row < road().numChildren(); ++row)
        if (const std::string path = "RankInfoView/content/RnakInfoList/" + std::to_string(row) + "/rankCupRwardItem";
            game().shows(path + "1"))
            rewardPath = path;
    ASSERT_FALSE(rewardPath.empty());
    ASSERT_TRUE(game().tap(rewardPath + "2"));
    game().run(0.2);
    EXPECT_TRUE(FloatTipsController::inst().IsTipShowing()) << "a tip must say how many cups the reward takes";
    // The faults are limited to the command that collects the reward, so that other messages pass
    // undisturbed.
    server::InjectedFaults faults = GetParam().faults;
    faults.command = CG_Activity_GloryRoadReward_Rqst::wCmd;
    game().server().injectFaults(faults);
    // Two quick taps may send two requests. The third tap, after the faults are lifted, gives the
    // client another chance if the earlier ones failed. Whatever came through, the player must end
    // with one payment.
    game().tap(rewardPath + "1");
    game().tap(rewardPath + "1");
    game().run(GetParam().seconds);
    game().server().injectFaults({});
    game().tap(rewardPath + "1");
    EXPECT_TRUE(happensSoon([&] { return ActivityProxy::inst().GetGloryRoadDataByRank(1).at(0).rewarded; }));
    // The sum must be exact: a reward paid twice would add 200.
    EXPECT_TRUE(happensSoon([&] { return gameDataPorx::inst()._data.coin == before + 100; }));
    game().run(1);
    EXPECT_FALSE(game().shows(rewardPath + "1/titleTxt")) << "a collected reward must not be offered again";
}
INSTANTIATE_TEST_SUITE_P(Replies, RewardOfTheRoad, replyFaults(), replyFaultName);

TEST_F(CupsAndRankings, ALongRankingScrollsAndAlwaysShowsThePlayer) {
    ASSERT_NO_FATAL_FAILURE(startGame(200));
    BattleMainSys::inst().ShowRankingView(E_RankingType::CupRanking);
    // The server's own answer must be in before the made-up one is delivered, or it could arrive
    // later and replace it.
    ASSERT_TRUE(happensSoon([] { return BattleMainProxy::inst().battleMainData.rankingData.has_value(); }));
    GC_RankList_Data_Rspd reply;
    for (int i = 0; i < 1000; ++i) {
        RankListItem& row = reply.rankList.emplace_back();
        row.userId = "1" + std::to_string(i);
        row.nickName = "Player" + std::to_string(i);
        // Integer division gives each rank 60 rows: rows 0 to 59 have rank 18, and row 999 has 18
        // - 16 = 2.
        row.rank = 18 - i / 60;
        row.cup = 6000 - i;
    }
    // One place behind the 1000 listed rows, which the window must show as "1000+".
    reply.selfRank = 1001;
    reply.ahead = reply.rankList.back();
    EventCtrl::inst().ServerRspd(reply);
    game().run(1);
    auto* list = static_cast<ui::List*>(game().find("RankingView/rankList"));
    EXPECT_EQ(list->numItems(), 1000);
    // The list keeps widgets only for the rows near the view, however many items it has.
    EXPECT_LT(list->numChildren(), 9);
    EXPECT_EQ(game().text("RankingView/rank"), "1000+");
    // The last row has 6000 - 999 = 5001 cups, and the player has 200, which leaves 4801.
    EXPECT_EQ(game().text("RankingView/aheadTxt"), "Player999 is 4,801 ahead of you");
    EXPECT_EQ(game().text("RankingView/rankList/0/nameText"), "Player0");
    list->scrollPane()->scrollBottom(true);
    game().run(1);
    // The number in the path is the index of the child widget, not of the item. At the bottom the
    // last child is place 1000.
    EXPECT_EQ(game().text("RankingView/rankList/" + std::to_string(list->numChildren() - 1) + "/rankNumText"), "1000");
    EXPECT_TRUE(game().shows("RankingView/playerName"));

    EXPECT_TRUE(game().tap("RankingView/lockClick"));
    game().run(0.2);
    EXPECT_TRUE(FloatTipsController::inst().IsTipShowing()) << "a tip must say when the season opens for the player";
    // The tap on the locked tab must only bring the tip and leave the cup ranking selected.
    EXPECT_EQ(BattleMainSys::inst().rankingType, E_RankingType::CupRanking);
    game().tap("RankingView/guildRakingBtn");
    ASSERT_TRUE(happensSoon([] { return BattleMainProxy::inst().battleMainData.guildRankData.has_value(); }));
    game().run(0.5);
    EXPECT_TRUE(game().shows("RankingView/nobodyTxt")) << "the ranking must say that there are no guilds yet";
    game().pressBack();
    EXPECT_FALSE(game().shows("RankingView"));
}

// The client must ask again by itself after a refusal.
TEST_F(CupsAndRankings, ARefusedRankingIsRequestedAgain) {
    // The residents fill both rankings, so a visible first row means that an answer has arrived.
    ASSERT_NO_FATAL_FAILURE(startGame(400, {.residents = 300}));
    const struct {
        E_RankingType type;
        int command;
    } tabs[] = {{E_RankingType::CupRanking, CG_RankList_Data_Rqst::wCmd},
                {E_RankingType::GuildRanking, CG_Guild_RankList_Rqst::wCmd}};
    for (const auto& tab : tabs) {
        // A share of 1 refuses every request of this one command.
        game().server().injectFaults({.refuseShare = 1, .command = tab.command});
        BattleMainSys::inst().ShowRankingView(tab.type);
        game().run(2);
        ASSERT_FALSE(game().shows("RankingView/rankList/0")) << tab.command;
        // Nothing is tapped from here on, so only a request that the client repeats can fill the
        // list.
        game().server().injectFaults({});
        EXPECT_TRUE(showsSoon("RankingView/rankList/0")) << tab.command;
        game().pressBack();
        game().run(1);
    }
}

TEST_F(CupsAndRankings, TheOpenPrizeListFollowsAChangeOfLeague) {
    ASSERT_NO_FATAL_FAILURE(startGame(400));
    BattleMainSys::inst().ShowWeekRewardView();
    const auto arePrizesListed = [&] { return game().shows("seasonRankingRewardView/list/0"); };
    ASSERT_TRUE(happensSoon(arePrizesListed));
    const std::string before = game().text("seasonRankingRewardView/groupNameTxt");
    GC_WeekRank_UserData_Rspd news;
    news.weekRankStatus = EWeekRankStatus::Starting;
    news.weekRankStatusRemainTime = 90000;
    // One group above the current one, so that the title has to change.
    news.currentRankGroup = BattleMainProxy::inst().battleMainData.seasonRankingData->group + 1;
    EventCtrl::inst().ServerRspd(news);
    // No time runs between the news and this check: the title must change at once, while the
    // prizes may take a moment to load.
    EXPECT_NE(game().text("seasonRankingRewardView/groupNameTxt"), before);
    EXPECT_TRUE(happensSoon(arePrizesListed));
}

// The window opens by itself although a chest is ready. Invitations to a guild wait for the chest.
TEST_F(CupsAndRankings, TheStartAndTheEndOfASeasonAreEachShownOnce) {
    ASSERT_NO_FATAL_FAILURE(startGame(200));
    // Without a ready chest the test would not show that the window opens in spite of one, nor
    // that the invitation waits.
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
    // The 4 and 10 come back below as the places, and the 30 as the amount of the award.
    news.reward = {4, 10, {3, 30}};
    EventCtrl::inst().ServerRspd(news);
    ASSERT_TRUE(showsSoon("SeasonRankingsTipsView"));
    // The client adds the plus sign itself, while the -3 already carries its own.
    EXPECT_EQ(game().text("SeasonRankingsTipsView/winScoreTxt"), "+10");
    EXPECT_EQ(game().text("SeasonRankingsTipsView/loseScoreTxt"), "-3");
    game().run(1);
    ASSERT_TRUE(game().tap("SeasonRankingsTipsView/closeBtn"));
    // Time for the window to open a second time or for an invitation to appear. Neither may happen
    // while the chest is there.
    game().run(4);
    EXPECT_FALSE(game().shows("SeasonRankingsTipsView"));
    EXPECT_FALSE(game().shows("InviteJoinGuildView"));

    // The same message is sent on with the same weekRankId, so the end must be announced although
    // the start of this season was already shown.
    news.weekRankStatus = EWeekRankStatus::Rewarding;
    news.weekRankStatusRemainTime = 3;
    news.currentStatus = EWeekRankUserStatus::Rewarding;
    EventCtrl::inst().ServerRspd(news);
    ASSERT_TRUE(showsSoon("SeasonRankingsTipsView"));
    EXPECT_EQ(game().text("SeasonRankingsTipsView/awardCountTxt"), "30");
    EXPECT_EQ(game().text("SeasonRankingsTipsView/awardRankTxt"), "Places 4 to 10");
    // The rewards last 3 seconds, so they have run out by then.
    game().run(5);
    EXPECT_FALSE(game().shows("SeasonRankingsTipsView")) << "the window must close when its rewards have expired";
}
