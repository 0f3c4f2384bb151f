// The lucky wheel: whatever the frames, the net or the player do, the ring ends at the prize, and each prize is given
// and shown once.
#include <cmath>
#include <map>

#include "client/account/account_prox.h"
#include "client/activities/activity_proxy.h"
#include "client/activities/lucky_wheel_view.h"
#include "client/core/game_event_type.h"
#include "client/core/helper.h"
#include "client/lobby/battle_main_sys.h"
#include "client/player/game_data_porx.h"
#include "client/rewards/item_proxy.h"
#include "client/rewards/open_box_proxy.h"
#include "client/shop/shop_sys.h"
#include "client/shop/shop_tabs.h"
#include "client/shop/shop_view.h"
#include "client/ui/ui_hepler.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/rewards.h"
#include "engine/base/clock.h"
#include "engine/toolkit/root.h"
#include "tests/play/play_test.h"
#include "tests/server/caller.h"

namespace {

constexpr auto copper = ELotteryType::CommonLevel, golden = ELotteryType::HighLevel;
constexpr int copperTicket = 14;

class Wheel : public PlayTest {
  protected:
    void begin(std::initializer_list<std::string> gifts) {
        m_play = &start();
        ASSERT_TRUE(game().enterGame());
        game().debug({"cup 90"});
        game().debug(gifts);
        game().settle();
    }
    void open(ELotteryType type = copper) {
        ActivityProxy::inst().GetLotteryData(type);
        ASSERT_TRUE(soon([&] { return game().shows("LuckyWheelView/oneBtn"); }));
        game().run(0.3);
    }
    Practice& game() { return *m_play; }
    bool soon(const std::function<bool()>& condition) { return game().waitFor(condition, 15); }
    static ChallengeUI::UI_LuckyWheelView& view() {
        return *uiWindowManager::inst().GetWindow<LuckyWheelView>()->mContentPane();
    }
    // What has been won and not seen, or is being looked at.
    std::vector<OneItem> shown() {
        std::vector<OneItem> all;
        if (game().shows("OpenBoxView") && OpenBoxProxy::inst().data) all = OpenBoxProxy::inst().data->itemList;
        for (const OpenBoxModel& one : OpenBoxProxy::inst().later)
            all.insert(all.end(), one.itemList.begin(), one.itemList.end());
        return all;
    }
    int tickets() { return game().shows("LuckyWheelView") ? std::stoi(game().text("LuckyWheelView/binum")) : -1; }
    // The server's own count.
    int ticketsLeft() {
        Caller same(game().server());
        same.token = AccountProx::inst().account.token;
        int count = 0;
        for (const OneItem& item : same.ask<GC_Item_Data_Rspd>(CG_Item_Data_Rqst()).itemList)
            if (item.itemId == copperTicket) count = item.count;
        return count;
    }

  private:
    Practice* m_play = nullptr;
};

// Looks on at the moment when prizes are revealed.
struct Witness {
    explicit Witness(std::function<void()> look) : look(std::move(look)) {
        listening.to(GameEventType::EVENT_SHOWWINDOW, this, &Witness::windowShown);
        listening.to(GameEventType::EVENT_OPENCHESTVIEW_HIDE, this, &Witness::prizesTaken);
    }
    void prizesTaken() { wasShown = false; }
    void windowShown() {
        const bool shows = uiWindowManager::inst().IsAlreadyShowed("OpenBoxView");
        if (!std::exchange(wasShown, shows) && shows) look();
    }
    std::function<void()> look;
    bool wasShown = false;
    Listening listening;
};

TEST_F(Wheel, EndsAtThePrizeAtAnyFrameRate) {
    const char* wanted = std::getenv("HALFBOARD_TURNS");  // 10000 take six minutes
    const int turns = wanted ? std::atoi(wanted) : 12;
    ASSERT_NO_FATAL_FAILURE(begin({"copper " + std::to_string(turns)}));
    ASSERT_NO_FATAL_FAILURE(open());
    int reveals = 0;
    std::map<int, int> won;
    std::map<std::string, double> hits, expected;
    const auto sharesNow = [&] {
        static const double shares[] = {22, 20, 18, 14, 12, 8, 5, 1};
        const std::vector<LotterySlot>& slots = ActivityProxy::inst().data.lotteryData->slotList;
        double all = 0;
        for (size_t i = 0; i < 8; ++i) all += slots[i].isOut ? 0 : shares[i];
        for (size_t i = 0; i < 8; ++i)
            expected["place " + std::to_string(i + 1)] += slots[i].isOut ? 0 : shares[i] / all;
    };
    Witness witness([&] {
        ++reveals;
        const std::vector<OneItem> prizes = shown();
        ASSERT_EQ(prizes.size(), 1u);
        won[prizes[0].itemId] += prizes[0].count;
        const ui::Widget& ring = *view().m_arrow->m_arrowPos;
        const ChallengeUI::UI_colorPan& wheel = *view().m_itempan;
        int place = 0;
        for (const ChallengeUI::UI_lotteryItem* one : {wheel.m_item1, wheel.m_item2, wheel.m_item3, wheel.m_item4,
                                                       wheel.m_item5, wheel.m_item6, wheel.m_item7, wheel.m_item8}) {
            ++place;
            const engine::Vec2 way =
                one->localToRoot(engine::Vec2{90, 90}) - ring.localToRoot(engine::Vec2{0.5f, 0.5f});
            if (std::hypot(way.x, way.y) > 1) continue;
            ++hits["place " + std::to_string(place)];
            EXPECT_EQ(one->m_number->text(), std::to_string(prizes[0].count)) << place;
            EXPECT_EQ(one->m_isheroCon.isOn() ? one->m_hero->icon() : one->m_icon->url(),
                      one->m_isheroCon.isOn() ? UIHepler::GetItemBigIcon(prizes[0].itemId)
                                              : UIHepler::GetItemSmallIcon(prizes[0].itemId));
            return;
        }
        ADD_FAILURE() << "the ring caught nothing";
    });
    const std::map<int, int> before = {{2, gameDataPorx::inst()._data.coin}, {3, gameDataPorx::inst()._data.gems}};
    double longest = 0;
    for (const double rate : {120., 30., 5., 0.5}) {
        engine::Clock::stepByHand(1 / rate);
        for (int i = 0; i < turns / 4 && !HasFailure(); ++i) {
            const int already = reveals;
            sharesNow();
            const double begin = engine::Clock::sinceStart();
            ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
            game().tap("LuckyWheelView/oneBtn");
            ASSERT_TRUE(game().waitFor([&] { return reveals > already; }, 60))
                << rate << " frames a second, turn " << i;
            if (rate > 1) longest = std::max(longest, engine::Clock::sinceStart() - begin);
            ShopSys::inst().HideOpenBoxView();
        }
    }
    engine::Clock::stepByHand(Practice::frameTime);
    game().run(1);
    EXPECT_EQ(reveals, turns);
    EXPECT_LT(longest, 6) << "seconds for a turn";
    EXPECT_EQ(tickets(), ticketsLeft());
    for (const auto& [item, count] : before) EXPECT_EQ(gameDataPorx::inst().GetItemCount(item), count + won[item]);
    for (const auto& [place, share] : expected) {
        EXPECT_NEAR(hits[place], share, 5 * std::sqrt(share) + 3) << place;
        if (wanted) std::printf("%s: %.0f of %d, expected %.0f\n", place.c_str(), hits[place], turns, share);
    }
}

TEST_F(Wheel, IsAStallOfTheShopAndLeadsToItsGems) {
    ASSERT_NO_FATAL_FAILURE(begin({}));
    ShopSys::inst().ShopSkipToView(E_ShopOrderType::LuckyXY, E_ShopSkipFrom::NONE);
    ShopView* shop = nullptr;
    ASSERT_TRUE(soon([&] {
        shop = uiWindowManager::inst().Showing<ShopView>();
        return shop && shop->items.contains(E_ShopOrderType::LuckyXY);
    }));
    game().run(1);
    const auto* stall = static_cast<ShopUI::UI_luckyShopItem*>(shop->items.at(E_ShopOrderType::LuckyXY)->gcom());
    ASSERT_TRUE(ui::Root::inst().tap(stall->m_normalLottery));
    ASSERT_TRUE(soon([&] { return game().shows("LuckyWheelView"); }));
    gameDataPorx::inst()._data.adLotteryRefreshCommonCount = 0;
    uiWindowManager::inst().GetWindow<LuckyWheelView>()->SetData();
    game().debug({"gem -" + std::to_string(gameDataPorx::inst()._data.gems)});
    ASSERT_TRUE(game().tap("LuckyWheelView/refreshBtn"));
    game().run(0.5);
    EXPECT_FALSE(game().shows("LuckyWheelView"));
    EXPECT_TRUE(uiWindowManager::inst().IsOnTop("MainView")) << "he sees the gems";
}

TEST_F(Wheel, SellsTicketsAndGivesTenPrizesAtOnce) {
    ASSERT_NO_FATAL_FAILURE(begin({"gem 1000", "copper 3"}));
    ASSERT_NO_FATAL_FAILURE(open());
    EXPECT_TRUE(game().shows("LuckyWheelView/freeTxt"));
    ASSERT_TRUE(game().tap("LuckyWheelView/addBi"));
    game().run(0.4);
    ASSERT_TRUE(game().tap("LuckyBuyItemView/addBtn"));
    EXPECT_EQ(game().text("LuckyBuyItemView/joinFeeGemCountTxt"), "40");
    const int gems = gameDataPorx::inst()._data.gems;
    ASSERT_TRUE(game().tap("LuckyBuyItemView/joinBtn"));
    game().tap("LuckyBuyItemView/joinBtn");
    ASSERT_TRUE(soon([&] { return !game().shows("LuckyBuyItemView"); }));
    game().run(0.5);
    EXPECT_EQ(tickets(), 5);
    EXPECT_EQ(game().text("LuckyWheelView/diamondnum"), Helper::GetMoneyStr(gems - 40));

    // Five are missing: one tap buys them, and the wheel turns.
    ASSERT_TRUE(game().tap("LuckyWheelView/tenBtn"));
    game().run(0.5);
    ASSERT_TRUE(game().tap("MsgBoxView/okBtn"));
    ASSERT_TRUE(soon([&] { return game().shows("OpenBoxView"); }));
    EXPECT_EQ(shown().size(), 10u);
    game().run(2);
    ASSERT_TRUE(game().tap("OpenBoxView/okBtn"));
    ASSERT_TRUE(soon([&] { return !game().shows("OpenBoxView"); }));
    game().run(8);
    EXPECT_FALSE(game().shows("OpenBoxView")) << "it turned once";
    EXPECT_EQ(tickets(), 0);
    EXPECT_TRUE(game().shows("LuckyWheelView/freeTxt")) << "the free one is for a single turn";

    for (const char* window : {"LuckyRecordView", "LuckyTipView"}) {
        ASSERT_TRUE(
            game().tap(window == std::string("LuckyTipView") ? "LuckyWheelView/tipsBtn" : "LuckyWheelView/recordBtn"));
        ASSERT_TRUE(soon([&] { return game().shows(window); }));
        game().run(0.5);
        game().back();
        EXPECT_FALSE(game().shows(window));
        ASSERT_TRUE(game().shows("LuckyWheelView"));
    }
    EXPECT_EQ(ActivityProxy::inst().data.userRecordList.size(), 10u);
    game().back();
    EXPECT_FALSE(game().shows("LuckyWheelView"));
}

TEST_F(Wheel, ShowsThePrizesOfAnInterruptedTurn) {
    ASSERT_NO_FATAL_FAILURE(begin({"copper 9"}));
    ASSERT_NO_FATAL_FAILURE(open());
    const auto turn = [&](double until) {
        ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
        ASSERT_TRUE(soon([] { return view().m_arrowStart->playing(); }));
        game().run(until);
        ASSERT_TRUE(shown().empty());
    };
    ASSERT_NO_FATAL_FAILURE(turn(1));
    game().back();
    EXPECT_EQ(shown().size(), 1u) << "he has left, and gets it at once";
    EXPECT_TRUE(game().shows("OpenBoxView"));
    ShopSys::inst().HideOpenBoxView();
    game().run(5);
    EXPECT_TRUE(shown().empty());

    ASSERT_NO_FATAL_FAILURE(open());
    ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
    game().back();
    EXPECT_TRUE(soon([&] { return shown().size() == 1; })) << "he left before the answer came";
    ShopSys::inst().HideOpenBoxView();

    // A friend is ready to play: the fight takes over the screen.
    ASSERT_NO_FATAL_FAILURE(open());
    ASSERT_NO_FATAL_FAILURE(turn(1));
    BattleMainSys::inst().m_IsInbattle = true;
    uiWindowManager::inst().HideAllWindow(false);
    game().run(1);
    EXPECT_FALSE(game().shows("OpenBoxView"));
    ActivityProxy::inst().GetLotteryData(copper);
    game().run(1);
    EXPECT_FALSE(game().shows("LuckyWheelView")) << "nothing opens over a fight";
    BattleMainSys::inst().m_IsInbattle = false;
    BattleMainSys::inst().ShowBattleMianView();
    EXPECT_TRUE(soon([&] { return game().shows("OpenBoxView"); }));
    EXPECT_EQ(shown().size(), 1u);
}

class TroubledWheel : public Wheel, public testing::WithParamInterface<Mishap> {};

TEST_P(TroubledWheel, GivesAndShowsEachPrizeOnce) {
    ASSERT_NO_FATAL_FAILURE(begin({"copper 5"}));
    ASSERT_NO_FATAL_FAILURE(open());
    int reveals = 0;
    Witness witness([&] { ++reveals; });
    server::Misbehaviour trouble = GetParam().kind;
    trouble.command = CG_Activity_LotteryDraw_Rqst::wCmd;
    game().server().misbehave(trouble);
    ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
    game().tap("LuckyWheelView/oneBtn");
    game().run(GetParam().seconds + 6);
    game().server().misbehave({});
    const bool isLost = reveals == 0;  // he was told that it went wrong
    for (int more = 0; more < 3; ++more) {
        for (const char* button : {"OpenBoxView/okBtn", "MsgBoxView/okBtn"})
            if (game().shows(button)) game().tap(button);
        game().run(3);
    }
    const int before = reveals;
    ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn")) << "it isn't stuck";
    ASSERT_TRUE(soon([&] { return reveals == before + 1; }));
    EXPECT_EQ(reveals, isLost ? 1 : 2);
    EXPECT_EQ(tickets(), ticketsLeft());
    EXPECT_EQ(ticketsLeft(), 4) << "the first turn was free";
}

INSTANTIATE_TEST_SUITE_P(Replies, TroubledWheel, mishaps(), nameOfMishap);

TEST_F(Wheel, SaysWhyItDoesntTurn) {
    ASSERT_NO_FATAL_FAILURE(begin({"golden 1"}));
    ASSERT_NO_FATAL_FAILURE(open(golden));
    EXPECT_FALSE(game().shows("LuckyWheelView/freeTxt"));
    // Spent on another device.
    Caller same(game().server());
    same.token = AccountProx::inst().account.token;
    CG_Activity_LotteryDraw_Rqst elsewhere;
    elsewhere.lotteryType = golden;
    elsewhere.times = 1;
    ASSERT_EQ(same.ask<GC_Activity_LotteryDraw_Rspd>(elsewhere).errorCode, 0);
    ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
    EXPECT_TRUE(soon([&] { return game().shows("FloatTipsView"); }));
    EXPECT_TRUE(soon([&] { return tickets() == 0; })) << "it shows how things stand";
    ASSERT_TRUE(game().tap("LuckyWheelView/oneBtn"));
    game().run(0.5);
    EXPECT_TRUE(game().shows("LuckyBuyItemView")) << "the way to tickets";
}

}  // namespace
