// The lobby: chests, their items, and the windows that open by themselves between fights.
#include <set>

#include "client/activities/activity_proxy.h"
#include "client/battle/board/game_play_controller.h"
#include "client/core/event_ctrl.h"
#include "client/fight/pvp_data_proxy.h"
#include "client/guide/guide_sys.h"
#include "client/lobby/battle_main_proxy.h"
#include "client/lobby/battle_main_sys.h"
#include "client/lobby/battle_main_view.h"
#include "client/lobby/main_view.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/resources/orvel_manager.h"
#include "client/rewards/item_proxy.h"
#include "client/rewards/new_item_tip_view.h"
#include "client/rewards/open_box_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/social/friend_proxy.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/lobby.h"
#include "common/messages/server.h"
#include "engine/base/clock.h"
#include "engine/base/loop.h"
#include "engine/device/device.h"
#include "engine/render/canvas.h"
#include "engine/scene/node.h"
#include "engine/toolkit/figure.h"
#include "engine/toolkit/graph.h"
#include "engine/toolkit/list.h"
#include "tests/play/fight_bot.h"
#include "tests/play/play_test.h"
#include "tests/server/test_client.h"
#include "ui_packages/BattleMainUI/UI_GetRuneVfx.h"
#include "ui_packages/BattleMainUI/UI_RankUpKeyVfx.h"

namespace {

// Expects that the client shows the same gold, gems and items as the server stores.
void expectItemsMatchServer(TestGame& game) {
    // A second connection to the same account asks the server directly, so the numbers that the
    // client keeps are compared with stored ones and not with themselves.
    TestClient sameAccount = connectAsSamePlayer(game);
    const auto data = sameAccount.data();
    EXPECT_EQ(gameDataPorx::inst()._data.coin, data.coin);
    EXPECT_EQ(gameDataPorx::inst()._data.gems, data.gem);
    for (const OneItem& item : sameAccount.ask<GC_Item_Data_Rspd>(CG_Item_Data_Rqst()).itemList)
        EXPECT_EQ(ItemProxy::inst().GetItemCount(item.itemId), item.count) << item.itemId;
}

// Collects an opened chest, card by card or all at once.
void collectChest(TestGame& game, bool skip) {
    // An ASSERT returns only from this function, so callers that depend on the collected chest
    // wrap the call in ASSERT_NO_FATAL_FAILURE.
    ASSERT_TRUE(game.waitFor("OpenBoxView", 30));
    game.run(0.6);
    if (skip) {
        ASSERT_TRUE(game.tap("OpenBoxView/skipBtn"));
    }
    // Without skipping, each tap on the mask brings the chest further, until the button that
    // closes it appears. After skipping, that button must be there at once, so the loop isn't
    // entered.
    while (!skip && !game.shows("OpenBoxView/okBtn")) {
        ASSERT_TRUE(game.tap("OpenBoxView/mask"));
        game.run(0.3);
    }
    ASSERT_TRUE(game.tap("OpenBoxView/okBtn"));
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("OpenBoxView"); }, 5));
}

TEST_F(PlayTest, TheTutorialLeadsFromTheFirstFightToTheHeroes) {
    TestGame& game = start({.isNewPlayer = true});
    game.enterGame();
    // Each string is one move: the cells that the line passes, in their order, where each touches
    // the next by a side or a corner. The first goes through five cells, from 4_2 to 2_0.
    const char* lines[] = {"4_2,3_2,2_2,2_1,2_0", "1_3,2_2,2_1,2_0,3_0,4_0", "4_2,4_3,4_4,3_4,2_4,2_3,1_2,2_1,3_0",
                           "1_4,2_4,2_3,1_2,1_1,2_1,3_0,3_1,4_1,4_2,4_3"};
    // The static flag is asked first, so the controller's canInput matters only while a fight
    // runs.
    const auto canDraw = [] { return GamePlayController::isInBattle && GamePlayController::inst().canInput; };
    for (const char* line : lines) {
        ASSERT_TRUE(game.waitFor(canDraw, 40)) << line;
        game.run(0.5);
        game.drawLine(line);
    }
    // Both conditions are needed: the step's number alone doesn't show that its window is open,
    // and the window alone may still belong to the step before.
    const auto waitForTutorialStep = [&](int shown) {
        return game.waitFor([&] { return game.shows("GuideView") && GuideSys::inst().m_CurGuideIndex == shown; }, 30);
    };
    ASSERT_TRUE(waitForTutorialStep(29)) << "the tutorial doesn't show how to leave the fight";
    game.run(1);
    ASSERT_TRUE(game.tap("GuideView/window"));
    ASSERT_TRUE(waitForTutorialStep(30)) << "the tutorial doesn't lead to the chest";
    game.run(1);
    const auto tapElsewhere = [&] {
        ASSERT_TRUE(game.tap("GuideView/n0"));
        game.run(0.5);
    };
    // Three taps beside the window must not close the tutorial yet, since its window is tapped
    // next. They count on into the later step, where three more make six and close it.
    for (int i = 0; i < 3; ++i) tapElsewhere();
    ASSERT_TRUE(game.tap("GuideView/window"));
    collectChest(game, false);
    ASSERT_TRUE(waitForTutorialStep(31)) << "the tutorial doesn't lead to the heroes";
    expectItemsMatchServer(game);
    game.run(1);
    for (int i = 0; i < 3; ++i) tapElsewhere();
    EXPECT_FALSE(game.shows("GuideView")) << "six taps elsewhere must close the tutorial, also in different steps";
}

// Closes the chest and the road of cups, which open after a new rank. Other news wait for that.
void closeNewRankWindows(TestGame& game) {
    // The condition also acts: in each check it presses back if the chest is open, until the road
    // of cups appears. One press may only show all items of the chest, and another then closes it.
    const auto isThere = [&] {
        if (game.shows("OpenBoxView")) game.pressBack();
        return game.shows("RankInfoView");
    };
    ASSERT_TRUE(game.waitFor(isThere, 20));
    game.run(1);
    ASSERT_TRUE(game.tap("RankInfoView/closeBtn"));
}

TEST_F(PlayTest, ANewRankUnlocksEveryChest) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // The chests must be there before the cups, because the new rank unlocks the ones that the
    // player already has.
    game.runDebugCommands({"chest 10211", "chest 10221", "cup 40"});
    ASSERT_NO_FATAL_FAILURE(closeNewRankWindows(game));
    // The slots n51 to n54 are the positions 0 to 3. The player already has a chest in n51, so the
    // two new ones lie in n52 and n53.
    for (const char* slot : {"n52", "n53"})
        EXPECT_TRUE(game.waitFor("BattleMainView/" + std::string(slot) + "/openBox", 10));
}

static void enterWithTwoChests(TestGame& game) {
    ASSERT_TRUE(game.enterGame());
    // Together with the chest that the player already has in n51, this leaves two chests that are
    // ready to open, in n51 and n52.
    game.runDebugCommands({"chest 10221", "cup 40"});
    ASSERT_NO_FATAL_FAILURE(closeNewRankWindows(game));
    ASSERT_TRUE(game.waitFor("BattleMainView/n52/openBox", 10));
    game.run(4);
}

TEST_F(PlayTest, ItemsThatArriveWhileAChestOpensAreShownAfterIt) {
    TestGame& game = start();
    ASSERT_NO_FATAL_FAILURE(enterWithTwoChests(game));
    // This asks for position 1, which is n52 with chest 10221, before the tap on n51. So 10221
    // must be shown first, and 10113 must wait until that window is closed, neither replacing it
    // nor getting lost.
    BattleMainProxy::inst().ChestKeyOpenRqst(1);
    ASSERT_TRUE(game.tap("BattleMainView/n51"));
    for (const int chest : {10221, 10113}) {
        ASSERT_TRUE(game.waitFor("OpenBoxView/skipBtn", 10));
        EXPECT_EQ(OpenBoxProxy::inst().data->chestId, chest);
        ASSERT_TRUE(game.tap("OpenBoxView/skipBtn") && game.tap("OpenBoxView/okBtn"));
        game.run(0.6);
    }
    EXPECT_TRUE(game.waitFor([&] { return !game.shows("OpenBoxView"); }, 5));
}

TEST_F(PlayTest, TwoChestsOpenAfterTwoQuickTaps) {
    TestGame& game = start();
    ASSERT_NO_FATAL_FAILURE(enterWithTwoChests(game));
    // Only the first request is delayed, by a second, since times is 1. The second tap comes 0.2
    // seconds later and so falls into the time when the first reply is still awaited.
    game.server().injectFaults({.delayShare = 1, .delaySeconds = 1, .command = CG_Chest_Open_Rqst::wCmd, .times = 1});
    ASSERT_TRUE(game.tap("BattleMainView/n51"));
    game.run(0.2);
    ASSERT_TRUE(game.tap("BattleMainView/n52"));
    // A chestId of 0 marks an empty slot, so an opened chest is recognised by its empty place.
    const auto isOpened = [](int position) {
        return BattleMainProxy::inst().GetBattleChestByPosition(position)->chestId == 0;
    };
    EXPECT_TRUE(game.waitFor([&] { return isOpened(0) && isOpened(1); }));
}

TEST_F(PlayTest, ItemsThatArriveInAFightAreShownInTheLobby) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    ShopSys::inst().ShowGotItems({{2, 3}});
    ShopSys::inst().ShowGotItems({{3, 5}});
    // The window with three of item 2 is open by now and is closed here. The five of item 3 still
    // wait behind it, which is why 5 and then 7 are expected below, and not 3.
    uiWindowManager::inst().HideAllWindow(false);
    BattleMainSys::inst().m_IsInbattle = true;
    ShopSys::inst().ShowGotItems({{2, 7}});
    // The fight is only pretended, by setting the flags of both the lobby and the board. Both are
    // reset before the lobby is expected to show what has waited: this one by hand, and
    // m_IsInbattle is left to CloseGameOver().
    GamePlayController::isInBattle = true;
    constexpr int face = 50017;
    NewItemTipView::Announce(face);
    game.run(2);
    // Neither the items nor the new face may open a window during the fight.
    EXPECT_FALSE(game.shows("OpenBoxView") || game.shows("NewItemTipView"));
    GamePlayController::isInBattle = false;
    BattleMainSys::inst().CloseGameOver(true, false);
    for (const int count : {5, 7}) {
        ASSERT_TRUE(game.waitFor("OpenBoxView/okBtn", 5));
        EXPECT_EQ(OpenBoxProxy::inst().data->itemList.at(0).count, count);
        ASSERT_TRUE(game.tap("OpenBoxView/okBtn"));
        game.run(1);
    }
    EXPECT_FALSE(game.shows("OpenBoxView"));
    EXPECT_TRUE(game.waitFor("NewItemTipView", 5)) << "the rewards of the new rank must be shown, too";

    // Another new item waits until this one is closed.
    const std::string first = game.text("NewItemTipView/itemname");
    constexpr int pip = 20002;
    NewItemTipView::Announce(pip);
    // The second item must not overwrite the one on display. Its name appears only after the
    // button was tapped.
    EXPECT_EQ(game.text("NewItemTipView/itemname"), first);
    ASSERT_TRUE(game.tap("NewItemTipView/okBtn"));
    EXPECT_TRUE(game.waitFor("NewItemTipView", 5));
    EXPECT_NE(game.text("NewItemTipView/itemname"), first);
    ASSERT_TRUE(game.tap("NewItemTipView/okBtn"));
    // Time in which a window that was queued twice would come up again.
    game.run(3);
    EXPECT_FALSE(game.shows("NewItemTipView"));
}

TEST_F(PlayTest, AChestNeverOpensBehindAnotherWindow) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.run(1);
    ShopSys::inst().ShowGotItems({});
    EXPECT_FALSE(game.shows("OpenBoxView")) << "without items the window must stay closed";

    // The search for a rival covers the lobby, so the chest that arrives now has to wait until
    // that window is hidden.
    BattleMainSys::inst().ShowMatchingView(false);
    ShopSys::inst().ShowOpenChest({{2, 5}, {3, 1}}, 10221);
    game.run(1);
    EXPECT_FALSE(game.shows("OpenBoxView")) << "the chest must not open behind the search";
    uiWindowManager::inst().HideWindow("MatchingBattleView");
    ASSERT_TRUE(game.waitFor("OpenBoxView", 3));
    game.run(0.5);

    // A fight that began before a restart of the game continues now.
    BattleMainSys::inst().m_IsInbattle = true;
    // This hides the chest before its items were collected, so CloseGameOver() must bring it back.
    // After that it is collected properly and must not appear a third time.
    uiWindowManager::inst().HideAllWindow(false);
    game.run(1);
    BattleMainSys::inst().CloseGameOver(true, false);
    ASSERT_TRUE(game.waitFor("OpenBoxView/skipBtn", 3));
    ASSERT_TRUE(game.tap("OpenBoxView/skipBtn"));
    game.run(1);
    ASSERT_TRUE(game.tap("OpenBoxView/okBtn"));
    game.run(3);
    EXPECT_FALSE(game.shows("OpenBoxView")) << "the chest must open only once";
}

TEST_F(PlayTest, ALongListOfRewardsScrolls) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.run(1);
    // Thirty cards are too many for the window, so the list has to scroll. They are numbered from
    // 0 to 29 in the list.
    ShopSys::inst().ShowGotItems(std::vector<OneItem>(30, {2, 5}));
    // Converts the card's upper left corner to the coordinates of the list. A card counts as seen
    // if its upper edge lies between 0 and the height of the list. The card must exist, so
    // isThere(29) is awaited before the first call.
    const auto isInView = [&](int card) {
        const ui::Widget* list = game.find("OpenBoxView/ItemList");
        const float top =
            game.find("OpenBoxView/ItemList/" + std::to_string(card))->localToWidget(list, engine::Vec2{}).y;
        return top >= 0 && top < list->height();
    };
    const auto isThere = [&](int card) { return game.find("OpenBoxView/ItemList/" + std::to_string(card)) != nullptr; };
    ASSERT_TRUE(game.waitFor([&] { return isThere(29); }, 10));
    game.run(0.2);
    EXPECT_TRUE(isInView(29) && !isInView(0)) << "the list must show the newest item first";
    game.run(1.5);
    EXPECT_TRUE(isInView(0) && !isInView(29)) << "the list must then scroll to the start";
    // After the automatic scrolling has ended, the list must still follow a scroll to the end and
    // stay there.
    static_cast<ui::List*>(game.find("OpenBoxView/ItemList"))->scrollToView(29);
    game.run(0.2);
    EXPECT_TRUE(isInView(29));
    ASSERT_TRUE(game.tap("OpenBoxView/okBtn"));
    EXPECT_TRUE(game.waitFor([&] { return !game.shows("OpenBoxView"); }, 5));
}

TEST_F(PlayTest, ANewRankShowsItsGold) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.run(1);
    int shownRankGold = 0;
    game.runDebugCommands({"cup 200"});
    ASSERT_NO_FATAL_FAILURE(closeNewRankWindows(game));
    // The gold of the rank is set while it is being told and is 0 again afterwards. The highest
    // value is kept over all checks, and the wait ends when some gold was seen and has gone back
    // to 0. Looking only at the end would find 0.
    const auto isTold = [&] {
        shownRankGold = std::max(shownRankGold, BattleMainProxy::inst().rankGold);
        return shownRankGold > 0 && BattleMainProxy::inst().rankGold == 0;
    };
    ASSERT_TRUE(game.waitFor(isTold, 10));
    EXPECT_EQ(shownRankGold, 50 + 100 + 200) << "for ranks 2 to 4";
}

TEST_F(PlayTest, TheShownGoldGrowsOnlyWhenTheChestIsOpen) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.run(1);
    const auto shownGold = [&] {
        return std::stoi(dynamic_cast<ui::TextField&>(*game.find("MainView/goldnum")).text());
    };
    // The proxy holds the player's real gold, while shownGold() reads the number from the screen.
    // The test is about the difference between the two.
    const auto gold = [] { return gameDataPorx::inst()._data.coin; };
    const int before = gold();
    GC_Chest_RewardList_Rspd ofRank;
    ofRank.chestId = 10109;
    ofRank.itemList = {{2, 540}};
    // The reply is handed straight to the client, before the coins change. So the client knows
    // that 540 of the coming gold belong to a chest that is still closed, and holds them back.
    EventCtrl::inst().ServerRspd(ofRank);
    game.runDebugCommands({"coin 560"});
    ASSERT_TRUE(game.waitFor([&] { return gold() == before + 560; }, 5));
    game.run(1);
    // Of the 560 new coins 540 are still in the closed chest, so only 20 may be added to the shown
    // number.
    EXPECT_EQ(shownGold(), before + 20);
    // Lets the waiting chest open. Once it is collected, the shown number must catch up with the
    // real one.
    BattleMainSys::inst().CelebrateNext();
    ASSERT_NO_FATAL_FAILURE(collectChest(game, true));
    EXPECT_TRUE(game.waitFor([&] { return shownGold() == gold(); }, 5)) << shownGold() << " of " << gold();

    const int beforeSecondChest = gold();
    // This time all 80 coins belong to the chest, so the shown number must not move at all, not
    // even right after the tap on the button.
    ShopSys::inst().ShowGotItems({{2, 80}});
    game.runDebugCommands({"coin 80"});
    ASSERT_TRUE(game.waitFor([&] { return gold() == beforeSecondChest + 80 && game.shows("OpenBoxView/okBtn"); }, 5));
    game.run(1);
    ASSERT_TRUE(game.tap("OpenBoxView/okBtn"));
    game.run(0.2);
    EXPECT_EQ(shownGold(), beforeSecondChest) << "while the window fades";
    EXPECT_TRUE(game.waitFor([&] { return shownGold() == gold(); }, 5));
}

// Returns the parts of type T that fly over the lobby and can be seen.
template <class T>
std::vector<T*> findFlying() {
    std::vector<T*> flying;
    // The lobby's page must be showing, since the result of Showing() is used without a check.
    // Parts that are hidden are left out, as they no longer count as flying.
    for (ui::Widget* part : uiWindowManager::inst().Showing<BattleMainView>()->mContentPane()->children())
        if (auto* found = dynamic_cast<T*>(part); found && found->visible()) flying.push_back(found);
    return flying;
}

TEST_F(PlayTest, RunesOfEachColourFlyToTheRuneBox) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.run(1);
    std::set<int> colours;
    game.runDebugCommands({"runes 5"});
    // The runes are looked at in every check and their colours are gathered in a set, so the four
    // colours needn't be visible at the same moment.
    const auto haveAllFlown = [&] {
        for (BattleMainUI::UI_GetRuneVfx* rune : findFlying<BattleMainUI::UI_GetRuneVfx>())
            colours.insert(rune->m_colorCtr->selectedIndex());
        return colours.size() == 4;
    };
    EXPECT_TRUE(game.waitFor(haveAllFlown, 5)) << colours.size() << " colours";
}

TEST_F(PlayTest, KeysDoNotFlyOnWhenThePlayerReturnsToTheLobby) {
    using Key = BattleMainUI::UI_RankUpKeyVfx;
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"chest 10211", "chest 10221", "chest 10221", "cup 40"});
    ASSERT_NO_FATAL_FAILURE(closeNewRankWindows(game));
    ASSERT_TRUE(game.waitFor([] { return !findFlying<Key>().empty(); }, 10));
    // The player leaves the lobby while keys are in the air. When he comes back, none may be left
    // over from before, and yet the three chests must be open soon.
    MainView::Open(E_MainViewRelevanceView::HERO);
    ASSERT_TRUE(game.waitFor([&] { return !game.shows("BattleMainView"); }, 1));
    MainView::Open(E_MainViewRelevanceView::BATTLE_MAIN);
    game.run(0.05);
    EXPECT_TRUE(findFlying<Key>().empty());
    for (const char* slot : {"n52", "n53", "n54"})
        EXPECT_TRUE(game.waitFor("BattleMainView/" + std::string(slot) + "/openBox", 2));
}

// The player changes the tab and taps something whose reply is late. Meanwhile, the last page slides away, notices
// come and go, and an explanation opens.
TEST_F(PlayTest, WhatMovesByItselfDoesNotStopAnAwaitedWindow) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"cup 90"});
    game.closePopups();
    NetManager::inst().SleepHttp(60);
    MainView::Open(E_MainViewRelevanceView::HERO);
    game.run(0.1);
    // The reply to this opens the LuckyWheelView. Changing the page just before and the notices
    // that follow must not count as if the player had lost interest in it.
    ActivityProxy::inst().GetLotteryData(ELotteryType::CommonLevel);
    game.run(0.1);
    for (const char* notice : {"TaskStatusChangeView", "FriendNoticeBarView", "GuideView"})
        uiWindowManager::inst().ShowWindow(notice);
    game.run(1);
    // Lets the held messages go on, so that the late reply arrives only after everything else has
    // opened.
    NetManager::inst().ResetQueueMsg();
    EXPECT_TRUE(game.waitFor("LuckyWheelView", 5));
}

// The road of cups, the gold of a new rank, unlocked modes, the chests' keys and a new level must never overlap.
TEST_F(PlayTest, PopupsOpenOneAfterAnother) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.run(2);
    game.runDebugCommands({"chest 10211", "cup 200", "exp 60"});
    const char* const windows[] = {"UnlockNewModeView", "BaseBaseCarView", "RankInfoView", "InviteJoinGuildView"};
    std::set<std::string> seen;
    bool opened = false;
    // The condition plays the whole scene: at each check it counts the open popups, closes what
    // lies over the lobby, and opens the chests once. The wait ends after an overlap, when
    // everything was seen, or after 30 seconds.
    game.waitFor(
        [&] {
            int atOnce = 0;
            // A true counts as 1 in atOnce, so two popups in the same check give 2 and fail. The
            // names are gathered over all checks.
            const auto note = [&](const char* one, bool shows) {
                atOnce += shows;
                if (shows) seen.insert(one);
            };
            for (const char* window : windows) note(window, game.shows(window));
            note("a tip", FloatTipsController::inst().IsTipShowing());
            EXPECT_LE(atOnce, 1);
            // Stop at the first overlap, or the same failure would be reported again at every
            // check.
            if (atOnce > 1) return true;
            // Closing the window on top makes room for the next popup, since each waits for the
            // one before.
            if (!uiWindowManager::inst().IsOnTop("MainView")) game.pressBack();
            // The key must have opened the chest, and the lobby must be free to celebrate. Tapping
            // earlier would disturb the popups that are being watched.
            if (!opened && game.shows("BattleMainView/n52/openBox") && BattleMainSys::inst().MayCelebrate()) {
                game.openChests();
                opened = true;
            }
            return opened && seen.size() == std::size(windows) + 1;
        },
        30);
    // All four windows and the tip are expected, so the set must hold five names. The matcher
    // prints the set on a failure, which shows the missing one.
    EXPECT_THAT(seen, testing::SizeIs(std::size(windows) + 1));
    EXPECT_TRUE(opened) << "the keys of the new rank must open the chest";
}

// The player ends the game without opening the chests.
TEST_F(PlayTest, NewModesAreAnnouncedAfterTheLastChestEvenAfterARestart) {
    const std::string home = folder();
    // The first part runs in a process of its own, so that the game below starts with nothing in
    // memory and knows only what lies in the folder or on the server. The result also proves that
    // a ready chest was left behind.
    ASSERT_TRUE(TestGame::runInOtherProcess([&] {
        TestGame game({.folder = home});
        if (!game.enterGame()) return false;
        game.runDebugCommands({"chest 10211", "cup 200"});
        game.closePopups();
        return BattleMainProxy::inst().HasReadyChest();
    }));
    bool isTold = false, isDisturbed = false;
    // Watches each frame, because news that opens too early might be closed again before the test
    // looks. The flags are set with |=, so one bad frame is enough to fail and can't be undone by
    // later ones.
    TestGame& game = start({.folder = home, .onFrame = [&] {
                                uiWindowManager& windows = uiWindowManager::inst();
                                const bool isNews = windows.IsAlreadyShowed("UnlockNewModeView") ||
                                                    windows.IsAlreadyShowed("InviteJoinGuildView");
                                isDisturbed |= isNews && (BattleMainProxy::inst().HasReadyChest() ||
                                                          windows.IsAlreadyShowed("OpenBoxView"));
                                isTold |= windows.IsAlreadyShowed("UnlockNewModeView");
                            }});
    ASSERT_TRUE(game.enterGame());
    game.closePopups();
    game.openChests();
    EXPECT_TRUE(game.waitFor([&] { return isTold; }, 20));
    EXPECT_FALSE(isDisturbed);
}

TEST_F(PlayTest, AnActivatedRuneBoxIsKeptWhenANewOneComes) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"runes 100"});
    game.run(2);
    ASSERT_TRUE(game.tap("BattleMainView/ExpeditionBtn") && game.waitFor("RuneBoxView", 5));
    game.run(1.1);
    ASSERT_TRUE(game.tap("RuneBoxView/ActiveBtn") && game.tap("RuneBoxTipsView/ActiveBtn"));
    ASSERT_TRUE(game.waitFor("RuneBoxView/openBtn", 10));

    // Thirteen hours pass, which is enough for a new rune box to be due while the activated one is
    // still unopened.
    game.runDebugCommands({"time " + std::to_string(13 * 3600)});
    BattleMainProxy::inst().RuneBoxDataRqst();
    // Each frame now counts as one second, so the 900 seconds below need only 900 frames. They
    // contain at least one of the requests that come every ten minutes.
    engine::Clock::stepByHand(1);
    game.run(900);  // the game asks for the new box every ten minutes
    // Back to the usual step before the taps, because the windows and their animations need frames
    // of normal length.
    engine::Clock::stepByHand(TestGame::frameTime);
    EXPECT_TRUE(game.shows("RuneBoxView/waitsTxt"));
    ASSERT_TRUE(game.tap("RuneBoxView/openBtn") && game.waitFor("OpenBoxView", 10));
    // The first press shows all items of the chest, and the second closes its window.
    game.pressBack();
    game.pressBack();
    EXPECT_TRUE(game.waitFor("RuneBoxView/ActiveBtn", 10)) << "a new rune box must be there";
    const auto* chest = dynamic_cast<ui::Graph*>(game.find("RuneBoxView/chestModel"));
    ASSERT_TRUE(chest && chest->hasSceneObject());
    // The lid is scaled while the chest opens, so a scale of 1 shows that the figure of the old,
    // opened box wasn't kept for the new one.
    EXPECT_EQ(chest->sceneObject()->getBehaviour<engine::Figure>()->body()->child("lid")->scaleY(), 1)
        << "the new box must be closed";
}

TEST_F(PlayTest, TheRuneBoxAsksForNothingThatIsDone) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"runes 100"});
    game.run(1);
    ASSERT_TRUE(game.tap("BattleMainView/ExpeditionBtn"));
    game.run(1.1);
    // With the reply a second late, the player has time to close the tip and open it again. When
    // the reply arrives, the question for the activation is settled, and the tip must go away by
    // itself.
    game.server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1, .command = CG_RuneBox_Active_Rqst::wCmd, .times = 1});
    ASSERT_TRUE(game.tap("RuneBoxView/ActiveBtn") && game.tap("RuneBoxTipsView/ActiveBtn"));
    ASSERT_TRUE(game.tap("RuneBoxTipsView/closeBtn") && game.tap("RuneBoxView/ActiveBtn"));
    ASSERT_TRUE(game.shows("RuneBoxTipsView"));
    ASSERT_TRUE(game.waitFor("RuneBoxView/openBtn", 10));
    EXPECT_FALSE(game.shows("RuneBoxTipsView"));
}

TEST_F(PlayTest, TheIdleLobbyAnnouncesANewRuneBox) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"runes 1000"});
    BattleMainProxy::inst().RuneBoxActiveRqst();
    BattleMainProxy::inst().RuneBoxOpenRqst();
    ASSERT_TRUE(game.waitFor("OpenBoxView", 10));
    game.closePopups();
    const auto hasBadge = [&] { return game.shows("BattleMainView/ExpeditionBtn/TaskRedPoint"); };
    EXPECT_FALSE(hasBadge());
    // The seconds until the next box. With 3600 left, the command moves the time on by 3595, so
    // five remain: after two seconds there must be no badge yet, and soon afterwards there must be
    // one, without a tap.
    const int left = BattleMainProxy::inst().battleMainData.runeBoxData->nextRefreshTime;
    game.runDebugCommands({"time " + std::to_string(left - 5)});
    BattleMainProxy::inst().RuneBoxDataRqst();
    game.run(2);
    EXPECT_FALSE(hasBadge());
    EXPECT_TRUE(game.waitFor(hasBadge, 15));
}

TEST_F(PlayTest, TheBackKeyCollectsAnOpenedChest) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.run(1);
    ASSERT_TRUE(game.tap("BattleMainView/n51"));
    ASSERT_TRUE(game.waitFor("OpenBoxView", 30));
    game.pressBack();
    EXPECT_TRUE(game.shows("OpenBoxView/okBtn")) << "all items must be shown, so that the window can be closed";
    game.pressBack();
    EXPECT_TRUE(game.waitFor([&] { return !game.shows("OpenBoxView"); }, 5));
    EXPECT_FALSE(game.shows("MsgBoxView")) << "the dialog for leaving the game must not open";
}

TEST_F(PlayTest, ANewLevelIsShownWhenOtherWindowsAreClosed) {
    TestGame& game = start();
    // The open settings cover the lobby, so the new level that the server grants meanwhile has to
    // wait until the back key closes them.
    ASSERT_TRUE(game.enterGame() && game.openSettings());
    game.runDebugCommands({"exp 30"});
    ASSERT_TRUE(game.waitFor([] { return gameDataPorx::inst()._data.level == 2; }, 10));
    game.run(2);
    EXPECT_FALSE(game.shows("BaseBaseCarView"));
    game.pressBack();
    EXPECT_TRUE(game.waitFor("BaseBaseCarView", 5));
    EXPECT_EQ(game.text("BaseBaseCarView/titlemid"), "Level 2");
}

// Each drawn frame costs battery. Only a ready chest is animated now and then.
TEST_F(PlayTest, TheIdleLobbyIsRarelyRedrawn) {
    int drawn = 0;
    TestGame& game = start();
    // show() tells whether the canvas was really drawn in this frame, and the result is added as 0
    // or 1.
    engine::Loop::at(engine::Phase::Present).add([&] { drawn += engine::Canvas::inst().show(); });
    ASSERT_TRUE(game.enterGame());
    engine::Loop::setDrawInterval(1);
    game.run(5);
    // The windows and movements after the login are not counted. The following 8 seconds have 240
    // frames, of which fewer than one in eight may be drawn.
    drawn = 0;
    game.run(8);
    EXPECT_LT(drawn, 30) << "an idle lobby must draw only few of 240 frames";
}

TEST_F(PlayTest, TheFriendsButtonShowsOnlyInvitationsFromOthers) {
    // The window for friends is replaced by one that can't be created, so the button has to fall
    // back on the ranking.
    uiWindowManager::Register("FriendView", Layer::Notice, [] { return nullptr; });
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.run(1);
    // A reference, so that the assignments below change the data from which the lobby refreshes
    // itself.
    FriendlyBattleData& battle = FriendProxy::inst().data.friendlyBattleData;
    // The player's own invitation must not light up the button, but one from somebody else must.
    // The second pass leaves the foreign invitation in place for the tap below.
    for (const bool isOwn : {true, false}) {
        battle = {true, isOwn};
        BattleMainSys::inst().RefreshFriendlyBattleState();
        const BattleMainView* page = uiWindowManager::inst().Showing<BattleMainView>();
        ASSERT_TRUE(page);
        EXPECT_EQ(page->mContentPane()->m_friendlyBattleCtrl.isOn(), !isOwn);
        EXPECT_EQ(game.shows("BattleMainView/invitationBtn"), !isOwn);
    }
    ASSERT_TRUE(game.tap("BattleMainView/friendBtn"));
    EXPECT_TRUE(game.waitFor("RankingView", 5)) << "the ranking must still open";
}

TEST_F(PlayTest, AChestsWindowStaysOpenWhenAnotherChestBeginsToUnlock) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"chest 10211", "chest 10221"});
    BattleMainSys::inst().GetBattleChestInfo(0);
    game.run(1);
    // The reply to the unlocking of n52 comes a second late. By then its window is closed and that
    // of n53 is open, which the reply must not close. It must only take away the button, as n52
    // occupies the unlocking.
    game.server().injectFaults({.delayShare = 1, .delaySeconds = 1, .command = CG_Chest_Unlock_Rqst::wCmd, .times = 1});
    ASSERT_TRUE(game.tap("BattleMainView/n52"));
    game.run(0.3);
    ASSERT_TRUE(game.tap("ChestInfoView/startUlockBtn") && game.tap("ChestInfoView/boxClose"));
    ASSERT_TRUE(game.tap("BattleMainView/n53"));
    ASSERT_TRUE(game.waitFor(
        [] { return BattleMainProxy::inst().battleMainData.battleChestInfo->currentUnlockPosition == 1; }));
    EXPECT_TRUE(game.shows("ChestInfoView"));
    EXPECT_FALSE(game.shows("ChestInfoView/startUlockBtn")) << "only one chest can unlock at a time";
}

TEST_F(PlayTest, ChestsShowTheirUsualTimeAgainADayAfterANewRank) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // The cups come first, so that the day of the new rank begins before the time is moved. After
    // 86000 of its 86400 seconds, 400 are left.
    game.runDebugCommands({"cup 40", "chest 10221", "time 86000"});
    game.closePopups();
    BattleMainSys::inst().GetBattleChestInfo(0);
    // The time is given in seconds and rounded down to whole hours. 0 means that the chest isn't
    // in the list.
    const auto hoursToUnlock = [] {
        for (const BattleChest& chest : BattleMainProxy::inst().battleMainData.battleChestInfo->battleChestList)
            if (chest.chestId == 10221) return chest.cdTime / 3600;
        return 0;
    };
    ASSERT_TRUE(game.waitFor([&] { return hoursToUnlock() == 4; }));
    engine::Clock::stepByHand(1);  // seconds a frame
    // At one second a frame this lasts 500 seconds, longer than the 400 that remain of the day.
    // The halved time of 4 hours must then have become 8 without a new request from the test.
    game.run(500);
    EXPECT_EQ(hoursToUnlock(), 8) << "to open the chest at once would cost twice the shown gems";
}

TEST_F(PlayTest, TheSeasonsGoOnWhileTheDeviceSleeps) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    const BattleMainData& lobby = BattleMainProxy::inst().battleMainData;
    // Copied before the time moves, because the proxy's data changes in place.
    const int toNextStep = lobby.mazeData.lockRemainTime, toEndOfWeek = lobby.seasonRankingData->remainTime;
    game.runDebugCommands({"time 3000"});  // the countdowns of the client stood still meanwhile
    // Raised by hand, as if the device had just woken up. The client must then fetch both
    // remaining times again, and each must have fallen by at least the 3000 seconds.
    NetManager::inst().CatchUpHandler.raise();
    EXPECT_TRUE(game.waitFor([&] { return lobby.mazeData.lockRemainTime <= toNextStep - 3000; }, 5));
    EXPECT_TRUE(game.waitFor([&] { return lobby.seasonRankingData->remainTime <= toEndOfWeek - 3000; }, 5));
}

// Runs the same story twice: false with a working network, true with lost and repeated replies.
class ChestOverTheNetwork : public PlayTest, public testing::WithParamInterface<bool> {};

TEST_P(ChestOverTheNetwork, IsWonUnlockedAndOpenedOnce) {
    TestGame& game = start();
    ASSERT_TRUE(game.enterGame());
    // Eleven commands for each of the four heroes make them strong enough that a win within a few
    // fights is likely.
    for (const int hero : {20002, 20003, 20010, 20016})
        for (int level = 1; level < 12; ++level) game.runDebugCommands({"hero " + std::to_string(hero)});
    game.runDebugCommands({"cup 35"});
    // The fixed seed keeps the series of faults the same from run to run.
    if (GetParam()) game.server().injectFaults({.dropShare = 0.3, .repeatShare = 0.2, .seed = 3});

    // The rival may win, so try several times.
    for (int fights = 0; fights < 8 && !PvpDataProxy::inst().isWin; ++fights) {
        FightBot fighter(game);
        ASSERT_TRUE(fighter.findRival() && fighter.playToEnd());
        ASSERT_TRUE(game.waitFor("GameOverView/sureBtn", 60));
        game.run(4);
        ASSERT_TRUE(game.tap("GameOverView/sureBtn"));
        game.run(1);
    }
    // Position 1 is the slot n52. The chest is looked up anew each time, because the client may
    // replace its data with every reply, and it may be missing at first.
    const auto chest = [] { return BattleMainProxy::inst().GetBattleChestByPosition(1); };
    ASSERT_TRUE(game.waitFor([&] { return chest() && chest()->chestId != 0; }, 60));
    game.closePopups();

    ASSERT_TRUE(game.tap("BattleMainView/n52"));
    EXPECT_EQ(game.text("ChestInfoView/rareCardCountTxt"), "—") << "there are no rare heroes before rank 4";
    ASSERT_TRUE(game.tap("ChestInfoView/startUlockBtn"));
    ASSERT_TRUE(game.waitFor([&] { return chest()->isUnlock && !game.shows("ChestInfoView"); }, 60));
    // Leaves 30 seconds of the countdown: with 14400 seconds to go, the time moves on by 14370.
    // GetBattleChestInfo() then fetches the shorter rest.
    game.runDebugCommands({"time " + std::to_string(chest()->cdTime - 30)});  // a golden chest takes hours
    BattleMainSys::inst().GetBattleChestInfo(0);
    ASSERT_TRUE(game.waitFor([&] { return chest()->isReady(); }));
    game.run(1.1);
    const int gold = gameDataPorx::inst()._data.coin;
    ASSERT_TRUE(game.tap("BattleMainView/n52"));
    // Whether this tap still hits the slot doesn't matter, so its result isn't checked. It must
    // not open the chest again or disturb its window.
    game.tap("BattleMainView/n52");  // a second, impatient tap
    ASSERT_NO_FATAL_FAILURE(collectChest(game, true));
    EXPECT_EQ(chest()->chestId, 0);
    EXPECT_GT(gameDataPorx::inst()._data.coin, gold);
    // Empty faults switch the disturbances off, so that the second connection in
    // expectItemsMatchServer() gets all its replies.
    game.server().injectFaults({});
    expectItemsMatchServer(game);
}

INSTANTIATE_TEST_SUITE_P(NetworkFaults, ChestOverTheNetwork, testing::Bool());

// The scripts disable UpdateRemainTime(), and let RefreshActivity() update only three buttons.
TEST_F(PlayTest, TheLobbyKeepsItsOffersAndSeasonPassIfScriptsReplaceItsMethods) {
    TestGame& game = start();
    // The patches are made before the lobby opens, so that its first refresh already runs through
    // the replaced methods.
    OrvelManager::inst().DoString(
        "patch('BattleMainView', 'UpdateRemainTime', function() end)"
        "patch('BattleMainView', 'RefreshActivity', function(self)"
        " self:RefreshFristRecharge() self:RefreshWeekDailyGift() self:RefreshChallenge() end)",
        "test");
    ASSERT_TRUE(game.enterGame());
    game.runDebugCommands({"cup 900"});
    game.closePopups();
    // Offers that were never laid out would lie on the same spot, so different positions show that
    // the lobby has arranged them.
    const auto positionOf = [&](const std::string& offer) { return game.find("BattleMainView/" + offer)->position(); };
    EXPECT_TRUE(game.shows("BattleMainView/challengeItem") && game.shows("BattleMainView/weekGift"));
    EXPECT_FALSE(positionOf("challengeItem") == positionOf("weekGift"));
    EXPECT_TRUE(game.shows("BattleMainView/labyrinth")) << "the season pass must stay";
    // Show the rebate's button, as content/scripts/Windows/RebateView.lua does.
    OrvelManager::inst().DoString(
        "uiWindowManager:GetWindow('BattleMainView'):contentPane():controller('showPublicRebate'):setSelectedIndex(1)",
        "test");
    EXPECT_FALSE(positionOf("rebateBtn") == positionOf("weekGift"));
}

}  // namespace
