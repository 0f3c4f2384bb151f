// Opens the windows of offers. By themselves, they open only in the lobby after a won fight, and at most once in 16
// hours.
#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/battle/board/game_play_controller.h"
#include "client/config/item_config.h"
#include "client/config/world_par_config.h"
#include "client/core/game_event_type.h"
#include "client/core/time_utils.h"
#include "client/heroes/hero_proxy.h"
#include "client/heroes/hero_sys.h"
#include "client/payment/extra_gem_view.h"
#include "client/payment/first_charge_views.h"
#include "client/payment/hero_flash_upgrade_view.h"
#include "client/payment/limited_charge_view.h"
#include "client/payment/remain_charge_view.h"
#include "client/player/game_data_porx.h"
#include "client/ui/auto_pop_view_sys.h"
#include "client/ui/ui_window_manager.h"
#include "common/messages/fight.h"
#include "engine/files/preference.h"

static constexpr Parameter cupsForOffers{12001};

static constexpr engine::Preference<bool> firstOfferMayPop{"isShowFirstRecharge", true},
    extraGemMayPop{"isShowExtraGem", true};
// Times in Unix seconds: when an offer last opened by itself, when the offer for the first purchase can do so again,
// and when the newest packages and extra gems that the player has seen end.
static constexpr engine::Preference<int> lastAutoPop{"offeredAt"}, nextFirstOffer{"firstRechargeSeen"},
    seenPackagesEnd{"limitedPackagesSeen"}, seenExtraGemEnd{"extraGemSeen"};

static int unixNow() {
    return static_cast<int>(TimeUtils::ServerTime());
}

// An offer may be absent or present but not open, and both give false. Callers rely on this check
// before they dereference the optional.
template <class Offer>
static bool isOpen(const std::optional<Offer>& offer) {
    return offer && offer->isOpen;
}
static const ActivityModel& currentOffers() {
    return ActivityProxy::inst().data;
}

// With ends of 500, 900 and 700 the result is 900. An empty list gives 0, which is never later
// than an end stored by ShowLimitedChargeView(), so it doesn't count as new.
static int latestEndTime(const LimitChargePackageData& packages) {
    int end = 0;
    for (const LimitedPackage& one : packages.packageList) end = std::max(end, one.endTime);
    return end;
}

// Reads the stored switches, subscribes to the replies, and gives AutoPopViewSys three entries.
// Each entry has a window's name, a condition, and a function that opens the window. The lambdas
// keep `this`, and read the offers when they are called, not when they are added.
void ActivitySys::ListenForOffers() {
    PATCHABLE(ActivitySys::ListenForOffers);
    showFirstView = firstOfferMayPop.get();
    showExtraGemView = extraGemMayPop.get();
    m_listening.to(this, &ActivitySys::FightResultRspd);
    m_listening.to(this, &ActivitySys::ActivityDataRspd);
    m_listening.to(this, &ActivitySys::ActivityDayRewardRspd);
    m_listening.to(this, &ActivitySys::ActivitySelectHeroRspd);
    m_listening.to(this, &ActivitySys::ActivityLimitedTimePackageResetRspd);
    m_listening.to(this, &ActivitySys::ActivityGemPackageBuyRspd);
    m_listening.to(this, &ActivitySys::PayBalanceRspd);
    m_listening.to(GameEventType::TIME_KEEPING_SECOND_EVENT, this, &ActivitySys::UpdateRemainTime);

    // The first offer has no end, so its window opens again after two weeks. The others open once for each new offer.
    AutoPopViewSys& queue = AutoPopViewSys::inst();
    queue.Add(AutoPopViewSys::FirstCharge,
              {"FirstChargeView",
               [this] { return MayOffer() && unixNow() >= nextFirstOffer.get() && CheckAutoShowFirstChargeView(); },
               [this] { return ShowFirstChargeView(true); }});
    queue.Add(AutoPopViewSys::LimitedCharge, {"LimitedChargeView",
                                              [this] {
                                                  // CheckAutoShowLimitedCharge() has to come first,
                                                  // because it makes sure that LimitedPackageData has
                                                  // a value before the next operand dereferences it.
                                                  // If the stored end is 900, a package that ends at
                                                  // 1200 makes the list new, but one that ends at 800
                                                  // doesn't.
                                                  return MayOffer() && CheckAutoShowLimitedCharge() &&
                                                         latestEndTime(*currentOffers().LimitedPackageData) >
                                                             seenPackagesEnd.get();
                                              },
                                              [this] { return ShowLimitedChargeView(true); }});
    queue.Add(AutoPopViewSys::ExtraGem, {"ExtraGemView",
                                         [this] {
                                             // The order matters here too: the check proves that
                                             // extraGemPackageData has a value before its end is
                                             // read.
                                             return MayOffer() && CheckAutoShowExtraGemView() &&
                                                    currentOffers().extraGemPackageData->endTime >
                                                        seenExtraGemEnd.get();
                                         },
                                         [this] { return ShowExtraGemView(true); }});
}

// Lets each window open by itself again, but not before another won fight. The times stored on the
// device stay, so the pause between offers and the ends already seen still apply.
void ActivitySys::ForgetOffers() {
    PATCHABLE(ActivitySys::ForgetOffers);
    isFirstViewShow = isLimitShow = isExtraViewShow = isRemainShow = true;
    m_hasWon = false;
}

// ---- Opening by themselves

// Returns whether an offer may open by itself now.
bool ActivitySys::MayOffer() {
    PATCHABLE(ActivitySys::MayOffer);
    constexpr int pauseBetweenOffers = 16 * 3600;
    // All offers share this pause. It is 57600 seconds, so after an opening at 100000 the next one
    // is possible from 157600 on. Windows that the player opens don't restart it, because
    // openOffer() stores the time only for automatic ones.
    return m_hasWon && unixNow() >= lastAutoPop.get() + pauseBetweenOffers;
}

void ActivitySys::FightResultRspd(const GC_Fight_Result_Rspd& reply) {
    PATCHABLE(ActivitySys::FightResultRspd, reply);
    // Only the latest result counts: a lost fight takes back the permission that an earlier win
    // gave.
    m_hasWon = reply.isWin;
}

static bool hasCupsForOffers() {
    return gameDataPorx::inst()._data.cup >= valueOf(cupsForOffers);
}

bool ActivitySys::CheckAutoShowFirstChargeView() {
    PATCHABLE(ActivitySys::CheckAutoShowFirstChargeView);
    // Two separate flags must agree: openOffer() clears isFirstViewShow once the window has
    // opened, while showFirstView is the switch that SetShowFirstView() stores on the device.
    return hasCupsForOffers() && isFirstViewShow && showFirstView && isOpen(currentOffers().firstPackageData);
}
bool ActivitySys::CheckAutoShowExtraGemView() {
    PATCHABLE(ActivitySys::CheckAutoShowExtraGemView);
    return hasCupsForOffers() && isExtraViewShow && showExtraGemView && isOpen(currentOffers().extraGemPackageData);
}
bool ActivitySys::CheckAutoShowLimitedCharge() {
    PATCHABLE(ActivitySys::CheckAutoShowLimitedCharge);
    return hasCupsForOffers() && isLimitShow && isOpen(currentOffers().LimitedPackageData);
}
// Unlike the other three checks, this one doesn't depend on the player's cups.
bool ActivitySys::CheckAutoShowRemainCharge() {
    PATCHABLE(ActivitySys::CheckAutoShowRemainCharge);
    return isRemainShow && isOpen(currentOffers().LimitedTimePackageData);
}

// Changes the copy in memory and the stored value together, because the checks read the copy and
// ListenForOffers() loads the stored value at the next start. An open window is redrawn so that it
// shows the new state.
void ActivitySys::SetShowFirstView(bool isShow) {
    PATCHABLE(ActivitySys::SetShowFirstView, isShow);
    showFirstView = isShow;
    firstOfferMayPop.set(isShow);
    if (FirstChargeView* view = uiWindowManager::inst().Showing<FirstChargeView>()) view->SetData();
}
void ActivitySys::SetShowExtraGemView(bool isShow) {
    PATCHABLE(ActivitySys::SetShowExtraGemView, isShow);
    showExtraGemView = isShow;
    extraGemMayPop.set(isShow);
    if (ExtraGemView* view = uiWindowManager::inst().Showing<ExtraGemView>()) view->SetData();
}

// ---- Windows

template <class View>
static bool openOffer(bool isAutoPop, bool& mayAutoPop) {
    // This holds for windows that the player asks for as well as for automatic ones.
    if (GamePlayController::isInBattle) return false;
    uiWindowManager& windows = uiWindowManager::inst();
    const ui::Window* view = isAutoPop ? windows.AutoPopWindow(className(typeid(View))) : windows.ShowWindow<View>();
    // A window may refuse to open, or close again at once when its SetData() finds that the offer
    // has ended. Then neither the flag nor the time below changes, so the offer doesn't lose its
    // turn.
    if (!view || !view->isShowing()) return false;
    // `mayAutoPop` refers to the caller's member. It is cleared even if the player opened the
    // window, so an offer that was just looked at doesn't also open by itself until ForgetOffers()
    // runs.
    mayAutoPop = false;
    if (isAutoPop) lastAutoPop.set(unixNow());
    return true;
}

bool ActivitySys::ShowFirstChargeView(bool isAutoPop) {
    PATCHABLE(ActivitySys::ShowFirstChargeView, isAutoPop);
    const auto& offer = currentOffers().firstPackageData;
    // The condition in the queue doesn't look at buyStatus, so an offer whose buyStatus is 1 is
    // turned down here, before a window opens or a time is stored.
    if (!isOpen(offer) || offer->buyStatus == 1) return false;
    if (!openOffer<FirstChargeView>(isAutoPop, isFirstViewShow)) return false;
    constexpr int twoWeeks = 14 * 86400;
    // Openings by the player count too: if the window is opened by hand on day 3, it can't open by
    // itself before day 17.
    nextFirstOffer.set(unixNow() + twoWeeks);
    return true;
}
bool ActivitySys::ShowLimitedChargeView(bool isAutoPop) {
    PATCHABLE(ActivitySys::ShowLimitedChargeView, isAutoPop);
    const auto& offer = currentOffers().LimitedPackageData;
    if (!isOpen(offer) || !openOffer<LimitedChargeView>(isAutoPop, isLimitShow)) return false;
    // Stored only after the window has really opened. From then on, the condition in the queue
    // stays false until a package with a later end arrives.
    seenPackagesEnd.set(latestEndTime(*offer));
    return true;
}
bool ActivitySys::ShowRemainChargeView(bool isAutoPop) {
    PATCHABLE(ActivitySys::ShowRemainChargeView, isAutoPop);
    // The check comes first, so without an open offer no window appears and isRemainShow keeps its
    // value.
    return isOpen(currentOffers().LimitedTimePackageData) && openOffer<RemainChargeView>(isAutoPop, isRemainShow);
}
bool ActivitySys::ShowExtraGemView(bool isAutoPop) {
    PATCHABLE(ActivitySys::ShowExtraGemView, isAutoPop);
    const auto& offer = currentOffers().extraGemPackageData;
    if (!isOpen(offer) || !openOffer<ExtraGemView>(isAutoPop, isExtraViewShow)) return false;
    // There is only one end to remember here. If the opening failed, the old value stays and the
    // offer still counts as new.
    seenExtraGemEnd.set(offer->endTime);
    return true;
}
// Checks neither for a fight nor for an offer, so callers must do that. PayBalanceRspd() asks
// MayOpenAfterPayment() first.
void ActivitySys::ShowDailyOfferView() {
    PATCHABLE(ActivitySys::ShowDailyOfferView);
    uiWindowManager::inst().ShowWindow<DaillyOfferView>();
}
void ActivitySys::RefreshRemainChargeView() {
    PATCHABLE(ActivitySys::RefreshRemainChargeView);
    if (RemainChargeView* view = uiWindowManager::inst().Showing<RemainChargeView>()) view->RefreshUI();
}

// ---- Replies, which the model has already stored

void ActivitySys::ActivityDataRspd(const GC_Activity_Data_Rspd& reply) {
    // Redraws only windows that are showing, so a reply never opens one. A new offer window that
    // shows this data needs a line here, or it keeps old content until it is opened again.
    PATCHABLE(ActivitySys::ActivityDataRspd, reply);
    // These calls close the windows of offers that have ended.
    uiWindowManager& windows = uiWindowManager::inst();
    if (FirstChargeView* view = windows.Showing<FirstChargeView>()) view->SetData();
    if (DaillyOfferView* view = windows.Showing<DaillyOfferView>()) view->SetData();
    if (ExtraGemView* view = windows.Showing<ExtraGemView>()) view->SetData();
    if (LimitedChargeView* view = windows.Showing<LimitedChargeView>()) view->SetData();
    if (HeroFlashUpgradeView* view = windows.Showing<HeroFlashUpgradeView>()) view->SetInfo();
    RefreshRemainChargeView();
}

void ActivitySys::ActivityDayRewardRspd(const GC_Activity_DayReward_Rspd& reply) {
    PATCHABLE(ActivitySys::ActivityDayRewardRspd, reply);
    // After an error the window stays open, so the player can try again.
    if (reply.errorCode != 0) return;
    uiWindowManager::inst().HideWindow<DaillyOfferView>();
}

void ActivitySys::ActivitySelectHeroRspd(const GC_Activity_SelectHero_Rspd& reply) {
    PATCHABLE(ActivitySys::ActivitySelectHeroRspd, reply);
    if (reply.errorCode != 0) return;
    if (HeroFlashUpgradeView* view = uiWindowManager::inst().Showing<HeroFlashUpgradeView>()) view->SetInfo();
}

void ActivitySys::ActivityLimitedTimePackageResetRspd(const GC_Activity_LimitedTimePackageReset_Rspd& reply) {
    PATCHABLE(ActivitySys::ActivityLimitedTimePackageResetRspd, reply);
    RefreshRemainChargeView();
}

void ActivitySys::ActivityGemPackageBuyRspd(const GC_Activity_GemPackageBuy_Rspd& reply) {
    PATCHABLE(ActivitySys::ActivityGemPackageBuyRspd, reply);
    RefreshRemainChargeView();
}

// Closes the window of the offer that was paid. Opens the next window first, because AutoPopViewSys would otherwise
// open another one in between.
void ActivitySys::PayBalanceRspd(const GC_Pay_Balance_Rspd& reply) {
    PATCHABLE(ActivitySys::PayBalanceRspd, reply);
    const ShopConfig* row = ShopConfigManager::Instance().GetConfig(reply.shopId);
    // The shop type decides what happens next, so a payment without a config row can't be handled
    // here.
    if (reply.errorCode != 0 || !row) return;
    switch (static_cast<E_ShopType>(row->shop_type)) {
        case E_ShopType::FIRST_OFFER:
            // During a fight or its matching, the daily offer is skipped, but the paid window
            // still closes.
            if (MayOpenAfterPayment()) ShowDailyOfferView();
            return uiWindowManager::inst().ForceClose<FirstChargeView>();
        case E_ShopType::LIMITED_PACKAGE:
            // The paid package changes the list, so ask for it again. The answer arrives in
            // ActivityDataRspd(), which redraws the windows that are still open.
            ActivityProxy::inst().ActivityDataRqst();
            return uiWindowManager::inst().HideWindow<LimitedChargeView>();
        case E_ShopType::HERO_FLASH_UPGRAD:
            ActivityProxy::inst().ActivityDataRqst();
            // The first item's id serves as the hero's id. If the list is empty, the hero isn't
            // found or a fight is running, only the closing below takes place.
            if (!reply.itemList.empty() && MayOpenAfterPayment())
                if (const HeroRef hero = heroProxy::inst().GetHeroById(reply.itemList[0].itemId))
                    HeroSys::inst().ShowHeroInfo(hero);
            return uiWindowManager::inst().HideWindow<HeroFlashUpgradeView>();
        case E_ShopType::DAILY_LIMIT_GIFT:
            // This window stays open after a purchase and is only redrawn.
            return RefreshRemainChargeView();
        default:
            return;
    }
}

// Runs on each tick of TIME_KEEPING_SECOND_EVENT. It updates just the time, not the whole window
// as SetData() would.
void ActivitySys::UpdateRemainTime() {
    PATCHABLE(ActivitySys::UpdateRemainTime);
    if (ExtraGemView* view = uiWindowManager::inst().Showing<ExtraGemView>()) view->SetTime();
}
