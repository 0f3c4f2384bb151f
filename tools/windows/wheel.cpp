/*
 * Defines the screenshots of the lucky wheel, copper and golden, and of the daily gift. The static
 * list at the end registers itself during static initialisation, and a window opens only when a
 * caller runs its entry's function. Most entries request the wheel's data, wait for the view and
 * may tap in it; two golden ones change or read the data shared through ActivityProxy instead of
 * spinning.
 */
#include "client/activities/activity_proxy.h"
#include "client/activities/lucky_wheel_dialogs.h"
#include "client/activities/lucky_wheel_view.h"
#include "client/player/game_data_porx.h"
#include "client/ui/ui_window_manager.h"
#include "tools/windows/windows.h"

static constexpr auto copper = ELotteryType::CommonLevel, golden = ELotteryType::HighLevel;

// The lambda copies type and taps because it runs after this call has returned.
static std::function<void(TestGame&)> openWheel(ELotteryType type, std::vector<const char*> taps = {}) {
    return [=](TestGame& game) {
        ActivityProxy::inst().GetLotteryData(type);
        game.waitFor("LuckyWheelView", 5);
        game.run(0.5);
        for (const char* widget : taps) game.tap(widget);
    };
}

// Shows the golden wheel after its legend hero was won and the day's advert was watched.
static void showWheelWithoutLegend(TestGame& game) {
    openWheel(golden)(game);
    ActivityProxy::inst().data.lotteryData->slotList[7].isOut = 1;
    gameDataPorx::inst()._data.adLotteryRefreshHighCount = 0;
    // The view is already open by now, so it is filled again after both changes.
    uiWindowManager::inst().GetWindow<LuckyWheelView>()->SetData();
}

static void showBigPrize(TestGame& game) {
    openWheel(golden)(game);
    // The first prize is read from the slot, so it matches what the wheel holds.
    const LotterySlot legend = ActivityProxy::inst().data.lotteryData->slotList[7];
    ActivityProxy::inst().data.drawItems = {{legend.itemId, legend.count, 0, 1}, {2, 800}};
    LuckyWheelView::Reveal(ActivityProxy::inst().data.drawItems);
}

// Equal taps with different settle times catch different moments: after oneBtn, wheel-spins waits
// 1 second and wheel-prize 5. Entries without a number wait 1.5.
static const FeatureWindows wheels({"copper 12", "golden 21"},
                                   {
                                       {"wheel", openWheel(copper)},
                                       {"wheel-spins", openWheel(copper, {"LuckyWheelView/oneBtn"}), 1},
                                       {"wheel-prize", openWheel(copper, {"LuckyWheelView/oneBtn"}), 5},
                                       {"wheel-golden", showWheelWithoutLegend},
                                       {"wheel-ten", openWheel(golden, {"LuckyWheelView/tenBtn"}), 0.6},
                                       {"wheel-ten-prizes", openWheel(golden, {"LuckyWheelView/tenBtn"}), 6},
                                       {"wheel-big-prize", showBigPrize, 1.2},
                                       {"wheel-tickets", openWheel(copper, {"LuckyWheelView/addBi"})},
                                       {"wheel-tickets-offered", openWheel(golden, {"LuckyWheelView/tenBtn"})},
                                       {"wheel-winners", openWheel(copper, {"LuckyWheelView/recordBtn"})},
                                       {"wheel-rules", openWheel(copper, {"LuckyWheelView/tipsBtn"})},
                                       {"daily-gift", [](TestGame&) { ActivityProxy::inst().GetWeekDailyGiftReward(); },
                                        4},
                                   });
