#include "client/activities/activity_proxy.h"
#include "client/activities/lucky_wheel_dialogs.h"
#include "client/activities/lucky_wheel_view.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_window_manager.h"
#include "tools/windows/windows.h"

static constexpr auto copper = ELotteryType::CommonLevel, golden = ELotteryType::HighLevel;

static std::function<void(Practice&)> wheel(ELotteryType type, std::vector<const char*> taps = {}) {
    return [=](Practice& game) {
        ActivityProxy::inst().GetLotteryData(type);
        game.waitFor([&] { return game.shows("LuckyWheelView"); }, 5);
        game.run(0.5);
        for (const char* place : taps) game.tap(place);
    };
}

// The legend is won, and the day's video was watched.
static void withoutLegend(Practice& game) {
    wheel(golden)(game);
    ActivityProxy::inst().data.lotteryData->slotList[7].isOut = 1;
    gameDataPorx::inst()._data.adLotteryRefreshHighCount = 0;
    uiWindowManager::inst().GetWindow<LuckyWheelView>()->SetData();
}

static void bigPrize(Practice& game) {
    wheel(golden)(game);
    const LotterySlot legend = ActivityProxy::inst().data.lotteryData->slotList[7];
    ActivityProxy::inst().data.drawItems = {{legend.itemId, legend.count, 0, 1}, {2, 800}};
    LuckyWheelView::Reveal(ActivityProxy::inst().data.drawItems);
}

static const Windows wheels({"copper 12", "golden 21"},
                            {
                                {"wheel", wheel(copper)},
                                {"wheel-spins", wheel(copper, {"LuckyWheelView/oneBtn"}), 1},
                                {"wheel-prize", wheel(copper, {"LuckyWheelView/oneBtn"}), 5},
                                {"wheel-golden", withoutLegend},
                                {"wheel-ten", wheel(golden, {"LuckyWheelView/tenBtn"}), 0.6},
                                {"wheel-ten-prizes", wheel(golden, {"LuckyWheelView/tenBtn"}), 6},
                                {"wheel-big-prize", bigPrize, 1.2},
                                {"wheel-tickets", wheel(copper, {"LuckyWheelView/addBi"})},
                                {"wheel-tickets-offered", wheel(golden, {"LuckyWheelView/tenBtn"})},
                                {"wheel-winners", wheel(copper, {"LuckyWheelView/recordBtn"})},
                                {"wheel-rules", wheel(copper, {"LuckyWheelView/tipsBtn"})},
                                {"gift", [](Practice&) { ActivityProxy::inst().GetWeekDailyGiftReward(); }, 4},
                            });
