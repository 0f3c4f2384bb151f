// The lucky wheel: the ring must stop at the prize, and each prize must be given and shown once, whatever the frame
// rate, the network or the player does.
#include <cmath>
#include <map>

#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/activities/lucky_wheel_view.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/core/music_manager.h"
#include "client/lobby/battle_main_sys.h"
#include "client/net/net_manager.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/rewards/open_box_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/shop/shop_tabs.h"
#include "client/shop/shop_view.h"
#include "client/tasks/task_data_prox.h"
#include "client/tasks/task_sys.h"
#include "client/ui/float_tips_controller.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/rewards.h"
#include "engine/base/clock.h"
#include "engine/scene/node.h"
#include "engine/toolkit/root.h"
#include "tests/play/play_test.h"
#include "tests/server/test_client.h"

namespace {

constexpr auto copper = ELotteryType::CommonLevel, golden = ELotteryType::HighLevel;
constexpr int copperTicket = 14;

// Common steps for the wheel tests. The helpers that return nothing use fatal assertions, which
// leave only the helper itself, so tests wrap the calls in ASSERT_NO_FATAL_FAILURE to stop as
// well.
class Wheel : public PlayTest {
  protected:
    void startGame(std::initializer_list<std::string> commands) {
        start();
        ASSERT_TRUE(game().enterGame());
        game().runDebugCommands({"cup 90"});
        game().runDebugCommands(commands);
        // Popups are closed last, because entering the game and the commands may open some, and
        // they would cover what the tests tap.
        game().closePopups();
    }
    void openWheel(ELotteryType type = copper) {
        // The window opens when the reply to this request arrives, hence the wait for its button.
        // The short run afterwards gives the window time to settle before the first tap.
        ActivityProxy::inst().GetLotteryData(type);
        ASSERT_TRUE(showsSoon("LuckyWheelView/oneBtn"));
        game().run(0.3);
    }
    // The window is used without a check, so it must have been opened before.
    static ChallengeUI::UI_LuckyWheelView& view() {
        return *uiWindowManager::inst().GetWindow<LuckyWheelView>()->mContentPane();
    }
    // Returns the prizes that are on the screen or still wait to be shown.
    std::vector<OneItem> prizesToShow() {
        std::vector<OneItem> all;
        // The data counts only while the box is on the screen, since it may remain from a box that
        // was closed. Boxes in the queue are added in any case, so a prize that is shown twice
        // makes the list too long.
        if (game().shows("OpenBoxView") && OpenBoxProxy::inst().data) all = OpenBoxProxy::inst().data->itemList;
        for (const OpenBoxModel& one : OpenBoxProxy::inst().later)
            all.insert(all.end(), one.itemList.begin(), one.itemList.end());
        return all;
    }
    // Returns -1 while the wheel is closed, which can't be mistaken for a number of tickets.
    int shownTickets() { return game().shows("LuckyWheelView") ? std::stoi(game().text("LuckyWheelView/binum")) : -1; }
    // Asks over a second connection of the same player, so the answer doesn't depend on what this
    // client believes.
    int readTicketsOnServer() { return connectAsSamePlayer(game()).item(copperTicket).count; }
};

// Calls a function whenever prizes appear on the screen.
struct RevealListener {
    // Both handlers are registered with this object's address, so it must stay in place while it
    // listens.
    explicit RevealListener(std::function<void()> onReveal) : onReveal(std::move(onReveal)) {
        listening.to(GameEventType::EVENT_SHOWWINDOW, this, &RevealListener::windowShown);
        listening.to(GameEventType::EVENT_OPENCHESTVIEW_HIDE, this, &RevealListener::prizesTaken);
    }
    void prizesTaken() { wasShown = false; }
    void windowShown() {
        const bool shows = uiWindowManager::inst().IsAlreadyShowed("OpenBoxView");
        // The event also comes for other windows. Only the change from hidden to shown counts: a
        // tip that appears over an open box finds wasShown already true and calls nothing.
        // prizesTaken resets it for the next box.
        if (!std::exchange(wasShown, shows) && shows) onReveal();
    }
    std::function<void()> onReveal;
    bool wasShown = false;
    Listening listening;
};

TEST_F(Wheel, EndsAtThePrizeAtAnyFrameRate) {
    const char* setting = std::getenv("HALFBOARD_TURNS");  // 10000 turns take six minutes
    // The turns are split evenly among four frame rates, so the number must be divisible by four.
    // 12 gives three turns each, whereas 10 would give two each, eight in all, and fail the count
    // of reveals.
    const int turns = setting ? std::atoi(setting) : 12;
    ASSERT_NO_FATAL_FAILURE(startGame({"copper " + std::to_string(turns)}));
    ASSERT_NO_FATAL_FAILURE(openWheel());
    int reveals = 0;
    std::map<int, int> won;
    std::map<std::string, double> hits, expected;
    // Adds the chance of each place in the coming turn. It must run before every turn, because
    // places that are out drop out and the others share their part: without the last place, the
    // first one has 22/99 instead of 22/100.
    const auto addExpectedShares = [&] {
        static const double shares[] = {22, 20, 18, 14, 12, 8, 5, 1};
        const std::vector<LotterySlot>& slots = ActivityProxy::inst().data.lotteryData->slotList;
        double all = 0;
        for (size_t i = 0; i < 8; ++i) all += slots[i].isOut ? 0 : shares[i];
        for (size_t i = 0; i < 8; ++i)
            expected["place " + std::to_string(i + 1)] += slots[i].isOut ? 0 : shares[i] / all;
    };
    // Runs at the moment the prize appears, while the ring still stands where it stopped. It looks
    // for the place under the ring and compares its number and picture with the prize given.
    RevealListener listener([&] {
        ++reveals;
        const std::vector<OneItem> prizes = prizesToShow();
        ASSERT_EQ(prizes.size(), 1u);
        won[prizes[0].itemId] += prizes[0].count;
        const ui::Widget& ring = *view().m_arrow->m_arrowPos;
        const ChallengeUI::UI_colorPan& wheel = *view().m_itempan;
        int place = 0;
        for (const ChallengeUI::UI_lotteryItem* one : {wheel.m_item1, wheel.m_item2, wheel.m_item3, wheel.m_item4,
                                                       wheel.m_item5, wheel.m_item6, wheel.m_item7, wheel.m_item8}) {
            ++place;
            // Both points are converted to the coordinates of the root, because the ring and the
            // places have different parents and can't be compared directly.
            const engine::Vec2 way =
                one->localToRoot(engine::Vec2{90, 90}) - ring.localToRoot(engine::Vec2{0.5f, 0.5f});
            // A distance of up to one unit allows for rounding. The first place that fits ends the
            // search, so the failure below is reached only if none does.
            if (std::hypot(way.x, way.y) > 1) continue;
            ++hits["place " + std::to_string(place)];
            EXPECT_EQ(one->m_number->text(), std::to_string(prizes[0].count)) << place;
            // A place shows either a hero or a plain icon, each in its own widget and with its own
            // size of picture.
            EXPECT_EQ(one->m_isheroCon.isOn() ? one->m_hero->icon() : one->m_icon->url(),
                      one->m_isheroCon.isOn() ? UIHepler::GetItemBigIcon(prizes[0].itemId)
                                              : UIHepler::GetItemSmallIcon(prizes[0].itemId));
            return;
        }
        ADD_FAILURE() << "the ring stopped on no prize";
    });
    // Items 2 and 3 are the coins and the gems. Their counts from before the turns, plus all that
    // was won, must give the final counts.
    const std::map<int, int> before = {{2, gameDataPorx::inst()._data.coin}, {3, gameDataPorx::inst()._data.gems}};
    double longest = 0;
    // The last rate makes each frame two seconds long, so a whole turn passes in a few frames and
    // the ring must still end in the right place.
    for (const double rate : {120., 30., 5., 0.5}) {
        engine::Clock::stepByHand(1 / rate);
        for (int i = 0; i < turns / 4 && !HasFailure(); ++i) {
            const int already = reveals;
            addExpectedShares();
            const double begin = engine::Clock::sinceStart();
            ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
            // The second tap comes at once and must not start another turn, which the count of
            // reveals would show at the end.
            game().tap("LuckyWheelView/oneBtn");
            ASSERT_TRUE(game().waitFor([&] { return reveals > already; }, 60))
                << rate << " frames a second, turn " << i;
            // The slowest rate is left out, because its frames of two seconds are too coarse to
            // measure a turn.
            if (rate > 1) longest = std::max(longest, engine::Clock::sinceStart() - begin);
            ShopSys::inst().HideOpenBoxView();
        }
    }
    // The clock is shared by the whole process, so the usual step is set again for the rest of
    // this test and for those that follow.
    engine::Clock::stepByHand(TestGame::frameTime);
    game().run(1);
    EXPECT_EQ(reveals, turns);
    EXPECT_LT(longest, 6) << "a turn takes too many seconds";
    EXPECT_EQ(shownTickets(), readTicketsOnServer());
    for (const auto& [item, count] : before) EXPECT_EQ(gameDataPorx::inst().GetItemCount(item), count + won[item]);
    for (const auto& [place, share] : expected) {
        // Allows five standard deviations and a little more for small numbers. With no place out,
        // the first one is expected 2.64 times in 12 turns, give or take 11, and 2200 times in
        // 10000 turns, give or take about 238.
        EXPECT_NEAR(hits[place], share, 5 * std::sqrt(share) + 3) << place;
        if (setting) std::printf("%s: %.0f of %d, expected %.0f\n", place.c_str(), hits[place], turns, share);
    }
}

TEST_F(Wheel, GivesNoOtherPrizesThanThoseOnTheScreen) {
    ASSERT_NO_FATAL_FAILURE(startGame({"copper 2"}));
    ASSERT_NO_FATAL_FAILURE(openWheel());
    // Holds back only the next reply with the wheel's data, by one second, so that the tap below
    // falls into the time when the prizes on the screen are outdated.
    game().server().injectFaults(
        {.delayShare = 1, .delaySeconds = 1, .command = CG_Activity_LotteryData_Rqst::wCmd, .times = 1});
    ActivityProxy::inst().RenewLotteryData(copper);  // as at midnight, when the prizes change
    game().run(0.3);
    ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
    game().run(3);
    // By now the new prizes have long arrived. The early tap must neither have been sent nor have
    // been kept for later; only a fresh tap may turn the wheel.
    EXPECT_EQ(game().server().requestCount(CG_Activity_LotteryDraw_Rqst::wCmd), 0);
    ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
    EXPECT_TRUE(showsSoon("OpenBoxView"));
}

TEST_F(Wheel, OpensFromTheShopAndLeadsToItsGems) {
    ASSERT_NO_FATAL_FAILURE(startGame({}));
    ShopSys::inst().ShopSkipToView(E_ShopOrderType::LuckyXY, E_ShopSkipFrom::NONE);
    ShopView* shop = nullptr;
    // The shop may be on the screen before it has its items, so both are awaited.
    ASSERT_TRUE(happensSoon([&] {
        shop = uiWindowManager::inst().Showing<ShopView>();
        return shop && shop->items.contains(E_ShopOrderType::LuckyXY);
    }));
    game().run(1);
    const auto* stall = static_cast<ShopUI::UI_luckyShopItem*>(shop->items.at(E_ShopOrderType::LuckyXY)->gcom());
    ASSERT_TRUE(ui::Root::inst().tap(stall->m_normalLottery));
    ASSERT_TRUE(showsSoon("LuckyWheelView"));
    gameDataPorx::inst()._data.adLotteryRefreshCommonCount = 0;
    // The count above was changed directly in the data, so the open window must be told to read it
    // again.
    uiWindowManager::inst().GetWindow<LuckyWheelView>()->SetData();
    // Takes away exactly the gems that the player has, so that new prizes can't be paid for.
    game().runDebugCommands({"gem -" + std::to_string(gameDataPorx::inst()._data.gems)});
    ASSERT_TRUE(game().tap("LuckyWheelView/refreshBtn"));
    game().run(0.5);
    EXPECT_FALSE(game().shows("LuckyWheelView"));
    EXPECT_TRUE(uiWindowManager::inst().IsOnTop("MainView")) << "the wheel must close and lead to the gems";
}

TEST_F(Wheel, OpensAlthoughTheGameOpensOtherWindowsMeanwhile) {
    ASSERT_NO_FATAL_FAILURE(startGame({}));
    // Holds back the replies until ResetQueueMsg. The request for the wheel is thus still open
    // while the two other windows appear.
    NetManager::inst().SleepHttp(60);
    ActivityProxy::inst().GetLotteryData(copper);
    TaskSys::inst().TaskItemStatusChange(TaskDataProx::inst().GetTaskData().taskList.at(0).taskId, 1, 0);
    ASSERT_TRUE(showsSoon("TaskStatusChangeView"));
    game().run(0.1);
    ASSERT_TRUE(ActivitySys::inst().ShowFirstChargeView(true));
    // Makes sure that the reply is really still on its way; otherwise the test would prove
    // nothing.
    ASSERT_FALSE(game().shows("LuckyWheelView"));
    NetManager::inst().ResetQueueMsg();
    EXPECT_TRUE(showsSoon("LuckyWheelView"));
}

TEST_F(Wheel, SellsTicketsAndGivesTenPrizesAtOnce) {
    ASSERT_NO_FATAL_FAILURE(startGame({"gem 1000", "copper 3"}));
    ASSERT_NO_FATAL_FAILURE(openWheel());
    EXPECT_TRUE(game().shows("LuckyWheelView/freeTxt"));
    ASSERT_TRUE(game().tap("LuckyWheelView/addBi"));
    game().run(0.4);
    ASSERT_TRUE(game().tap("LuckyBuyItemView/addBtn"));
    EXPECT_EQ(game().text("LuckyBuyItemView/joinFeeGemCountTxt"), "40");
    const int gems = gameDataPorx::inst()._data.gems;
    // The reply takes a second, so the second tap, after half a second, comes while the purchase
    // is still under way.
    NetManager::inst().SleepHttp(1);
    ASSERT_TRUE(game().tap("LuckyBuyItemView/joinBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("LuckyBuyItemView/joinBtn"));  // an impatient tap, which must not buy again
    ASSERT_TRUE(happensSoon([&] { return !game().shows("LuckyBuyItemView"); }));
    game().run(0.5);
    // Three tickets and the two bought make five. A second purchase would make seven.
    EXPECT_EQ(shownTickets(), 5);
    EXPECT_EQ(game().text("LuckyWheelView/diamondnum"), Helper::GetMoneyStr(gems - 40));

    // The player has five tickets of ten: one tap buys the others and turns the wheel.
    ASSERT_TRUE(game().tap("LuckyWheelView/tenBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    ASSERT_TRUE(showsSoon("OpenBoxView"));
    EXPECT_EQ(prizesToShow().size(), 10u);
    game().run(2);
    ASSERT_TRUE(game().tap("OpenBoxView/okBtn"));
    ASSERT_TRUE(happensSoon([&] { return !game().shows("OpenBoxView"); }));
    // Longer than a turn may take, so a second turn would have shown its prizes by now.
    game().run(8);
    EXPECT_FALSE(game().shows("OpenBoxView")) << "a double tap must turn the wheel only once";
    // Five tickets were there, five were bought and ten were spent.
    EXPECT_EQ(shownTickets(), 0);
    EXPECT_TRUE(game().shows("LuckyWheelView/freeTxt"))
        << "the free turn must still be there, as it is for single turns";

    for (const char* window : {"LuckyRecordView", "LuckyTipView"}) {
        // The name is turned into a std::string because comparing two char pointers would compare
        // addresses, not text.
        ASSERT_TRUE(
            game().tap(window == std::string("LuckyTipView") ? "LuckyWheelView/tipsBtn" : "LuckyWheelView/recordBtn"));
        ASSERT_TRUE(showsSoon(window));
        game().run(0.5);
        game().pressBack();
        EXPECT_FALSE(game().shows(window));
        ASSERT_TRUE(game().shows("LuckyWheelView"));
    }
    // The single tap for ten prizes must leave ten records, one for each prize.
    EXPECT_EQ(ActivityProxy::inst().data.userRecordList.size(), 10u);
    game().pressBack();
    EXPECT_FALSE(game().shows("LuckyWheelView"));
}

TEST_F(Wheel, OffersNoMoreTicketsWhileSomeAreOnTheirWay) {
    startGame({"gem 5000"});
    openWheel();
    NetManager::inst().SleepHttp(60);
    // Ten tickets are bought but their reply is held back, so the client still shows the old
    // number when the button is tapped.
    ActivityProxy::inst().GetLotteryBuyItem(copper, 10);
    ASSERT_TRUE(game().tap("LuckyWheelView/tenBtn"));
    EXPECT_FALSE(game().shows("MsgBoxView"));
    NetManager::inst().ResetQueueMsg();
    ASSERT_TRUE(happensSoon([&] { return shownTickets() >= 10; }));
}

// Bought tickets turn the wheel as soon as they arrive. Confirming the price of other prizes would then have no effect.
TEST_F(Wheel, OffersNoOtherPrizesBeforeALateTurn) {
    ASSERT_NO_FATAL_FAILURE(startGame({"gem 5000", "copper 5"}));
    ASSERT_NO_FATAL_FAILURE(openWheel());
    // A refusal means that a tip appears instead of the window with the price.
    const auto isRefused = [&] {
        EXPECT_TRUE(game().tap("LuckyWheelView/adRefreshBtn"));
        return !game().shows("AdBoxView") && FloatTipsController::inst().IsTipShowing();
    };
    NetManager::inst().SleepHttp(60);
    // With five tickets in hand, this buys the other five, and the turn waits for the held reply.
    ASSERT_TRUE(game().tap("LuckyWheelView/tenBtn") && game().tap("MsgBoxView/okBtn"));
    EXPECT_TRUE(isRefused());
    NetManager::inst().ResetQueueMsg();
    ASSERT_TRUE(showsSoon("OpenBoxView"));
    game().run(2);
    ASSERT_TRUE(game().tap("OpenBoxView/okBtn"));
    ASSERT_TRUE(happensSoon([&] { return !game().shows("OpenBoxView"); }));
    // The first tip must be gone, or the second call of isRefused would take it for a new one.
    ASSERT_TRUE(happensSoon([] { return !FloatTipsController::inst().IsTipShowing(); }));

    // The same once more, but now it is the turn itself that is under way, not the purchase.
    NetManager::inst().SleepHttp(60);
    ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
    EXPECT_TRUE(isRefused());
}

TEST_F(Wheel, ExchangesItsPrizesEvenIfThePlayerLeavesAtOnce) {
    ASSERT_NO_FATAL_FAILURE(startGame({"gem 100"}));
    ASSERT_NO_FATAL_FAILURE(openWheel());
    const int before = gameDataPorx::inst()._data.gems, price = ActivityProxy::inst().data.lotteryData->refreshCostGem;
    // Pays for new prizes and leaves before the reply can be handled, which must neither cancel
    // the exchange nor bring the window back.
    const auto exchangeAndLeave = [&] {
        ASSERT_TRUE(game().tap("LuckyWheelView/adRefreshBtn") && game().tap("AdBoxView/double_okBtn"));
        game().pressBack();
        EXPECT_FALSE(game().shows("LuckyWheelView"));
    };
    ASSERT_NO_FATAL_FAILURE(exchangeAndLeave());
    EXPECT_TRUE(happensSoon([&] { return gameDataPorx::inst()._data.gems == before - price; }));
    game().run(1);
    EXPECT_EQ(game().server().requestCount(CG_Activity_LotteryRefresh_Rqst::wCmd), 1);
    EXPECT_FALSE(game().shows("LuckyWheelView"));

    ASSERT_NO_FATAL_FAILURE(openWheel());
    ASSERT_NO_FATAL_FAILURE(exchangeAndLeave());
    // The golden wheel is opened right after the copper exchange, so the copper reply may come in
    // between and must not replace the golden data.
    ASSERT_NO_FATAL_FAILURE(openWheel(golden));
    // Both exchanges are counted from the gems at the start, so each must have been paid exactly
    // once.
    EXPECT_TRUE(happensSoon([&] { return gameDataPorx::inst()._data.gems == before - 2 * price; }));
    game().run(1);
    EXPECT_EQ(ActivityProxy::inst().data.lotteryData->lotteryType, golden)
        << "the golden wheel must not show the copper wheel's new prizes";
}

TEST_F(Wheel, ShowsThePrizesOfAnInterruptedTurn) {
    ASSERT_NO_FATAL_FAILURE(startGame({"copper 9"}));
    ASSERT_NO_FATAL_FAILURE(openWheel());
    // Time is counted from the start of the ring's movement, not from the tap, so the turn is
    // surely interrupted midway. The empty list shows that the prize hasn't been given away early.
    const auto turn = [&](double until) {
        ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
        ASSERT_TRUE(happensSoon([] { return view().m_arrowStart->playing(); }));
        game().run(until);
        ASSERT_TRUE(prizesToShow().empty());
    };
    ASSERT_NO_FATAL_FAILURE(turn(1));
    // The sound of the turning wheel is a child of the music manager's node and is gone once it
    // stops.
    const auto isHeard = [] { return MusicManager::inst().node()->child("rotary1") != nullptr; };
    EXPECT_TRUE(isHeard());
    game().pressBack();
    EXPECT_FALSE(isHeard());
    EXPECT_EQ(prizesToShow().size(), 1u) << "a player who leaves must get the prize at once";
    EXPECT_TRUE(game().shows("OpenBoxView"));
    ShopSys::inst().HideOpenBoxView();
    // Waits as long as the turn would have needed to end, to see that the prize doesn't come a
    // second time.
    game().run(5);
    EXPECT_TRUE(prizesToShow().empty());

    ASSERT_NO_FATAL_FAILURE(openWheel());
    // Here the player leaves before the reply, so the client doesn't know the prize yet when the
    // window closes.
    ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
    game().pressBack();
    EXPECT_TRUE(happensSoon([&] { return prizesToShow().size() == 1; }))
        << "the prize must show although the player left before the reply";
    ShopSys::inst().HideOpenBoxView();

    // A fight with a friend begins and closes all windows.
    ASSERT_NO_FATAL_FAILURE(openWheel());
    ASSERT_NO_FATAL_FAILURE(turn(1));
    // Only the flag is set, without a real fight, so the test must also clear it before it returns
    // to the lobby.
    BattleMainSys::inst().m_IsInbattle = true;
    uiWindowManager::inst().HideAllWindow(false);
    game().run(1);
    EXPECT_FALSE(game().shows("OpenBoxView"));
    ActivityProxy::inst().GetLotteryData(copper);
    game().run(1);
    EXPECT_FALSE(game().shows("LuckyWheelView")) << "the wheel must not open over a fight";
    BattleMainSys::inst().m_IsInbattle = false;
    BattleMainSys::inst().ShowBattleMianView();
    EXPECT_TRUE(showsSoon("OpenBoxView"));
    // The prize waited through the fight and must have been queued only once.
    EXPECT_EQ(prizesToShow().size(), 1u);
}

class WheelWithReplyFaults : public Wheel, public testing::WithParamInterface<ReplyFault> {};

TEST_P(WheelWithReplyFaults, GivesAndShowsEachPrizeOnce) {
    ASSERT_NO_FATAL_FAILURE(startGame({"copper 5"}));
    ASSERT_NO_FATAL_FAILURE(openWheel());
    int reveals = 0;
    RevealListener listener([&] { ++reveals; });
    server::InjectedFaults faults = GetParam().faults;
    // The fault is limited to the request for a turn, so that the other requests of the client
    // still work.
    faults.command = CG_Activity_LotteryDraw_Rqst::wCmd;
    game().server().injectFaults(faults);
    ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
    game().tap("LuckyWheelView/oneBtn");
    // Waits for the time that this fault needs, and then long enough for a whole turn.
    game().run(GetParam().seconds + 6);
    game().server().injectFaults({});
    const bool isLost = reveals == 0;  // whether the client got an error instead of the prize
    // Closes the prize or the error message, whichever came. Several rounds with pauses also catch
    // a box that opens late, which the listener would count.
    for (int more = 0; more < 3; ++more) {
        for (const char* button : {"OpenBoxView/okBtn", "MsgBoxView/okBtn"})
            if (game().shows(button)) game().tap(button);
        game().run(3);
    }
    const int before = reveals;
    ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn")) << "the wheel must turn again after a fault";
    ASSERT_TRUE(happensSoon([&] { return reveals == before + 1; }));
    // A first turn that ended in an error leaves one reveal, from the second turn. Otherwise there
    // are two.
    EXPECT_EQ(reveals, isLost ? 1 : 2);
    EXPECT_EQ(shownTickets(), readTicketsOnServer());
    // The player began with five tickets. The first turn is free and the second costs one,
    // whatever the fault did to the reply.
    EXPECT_EQ(readTicketsOnServer(), 4) << "of two turns, only the second one may cost a ticket";
}

INSTANTIATE_TEST_SUITE_P(Replies, WheelWithReplyFaults, replyFaults(), replyFaultName);

TEST_F(Wheel, ShowsWhyItDoesNotTurn) {
    ASSERT_NO_FATAL_FAILURE(startGame({"golden 1"}));
    ASSERT_NO_FATAL_FAILURE(openWheel(golden));
    // Without a free turn, the only ticket decides whether the wheel can turn.
    EXPECT_FALSE(game().shows("LuckyWheelView/freeTxt"));
    // The ticket is spent on another device.
    TestClient sameAccount = connectAsSamePlayer(game());
    CG_Activity_LotteryDraw_Rqst elsewhere;
    elsewhere.lotteryType = golden;
    elsewhere.times = 1;
    // The server now has no ticket left for this player, while the client still shows one and
    // therefore sends its request.
    ASSERT_EQ(sameAccount.ask<GC_Activity_LotteryDraw_Rspd>(elsewhere).errorCode, 0);
    ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
    EXPECT_TRUE(showsSoon("FloatTipsView"));
    EXPECT_TRUE(happensSoon([&] { return shownTickets() == 0; }))
        << "the client must show the server's number of tickets";
    // The client now knows that there are no tickets, so this tap must offer some instead of
    // asking the server again.
    ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
    game().run(0.5);
    EXPECT_TRUE(game().shows("LuckyBuyItemView")) << "the window that sells tickets must open";
}

}  // namespace
