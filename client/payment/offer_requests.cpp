// ActivityProxy's requests about offers, and their replies.
#include <algorithm>

#include "client/activities/activity_proxy.h"
#include "client/net/net_manager.h"
#include "client/shop/shop_sys.h"

void ActivityProxy::ListenForOffers() {
    // Connects the replies to their handlers. No message type is named, so the parameter of each
    // handler decides which reply it gets.
    PATCHABLE(ActivityProxy::ListenForOffers);
    m_listening.to(this, &ActivityProxy::ActivityDayRewardRspd);
    m_listening.to(this, &ActivityProxy::ActivitySelectHeroRspd);
    m_listening.to(this, &ActivityProxy::ActivityLimitTimeRefreshRspd);
    m_listening.to(this, &ActivityProxy::ActivityGemPackageBuyRspd);
}

void ActivityProxy::GetDailyReward() {
    PATCHABLE(ActivityProxy::GetDailyReward);
    CG_Activity_DayReward_Rqst().Send(0);
}

void ActivityProxy::ActivitySelectHero(int id, int heroId) {
    PATCHABLE(ActivityProxy::ActivitySelectHero, id, heroId);
    // Must come before Send(): it goes by the command number, which the new request shares.
    NetManager::inst().Withdraw(CG_Activity_SelectHero_Rqst::wCmd);  // the player has changed their mind
    CG_Activity_SelectHero_Rqst{.id = id, .selectedHeroId = heroId}.Send(0);
}

void ActivityProxy::LimitedTimePackageResetRqst() {
    PATCHABLE(ActivityProxy::LimitedTimePackageResetRqst);
    CG_Activity_LimitedTimePackageReset_Rqst().Send(1);
}

void ActivityProxy::LimitWeekPackageButRqst(int packageId) {
    PATCHABLE(ActivityProxy::LimitWeekPackageButRqst, packageId);
    // The reply brings both the bought items and the new list of packages; nothing is changed here
    // in advance.
    CG_Activity_GemPackageBuy_Rqst{.packageId = packageId}.Send(0);
}

// ---- Replies

void ActivityProxy::ActivityDayRewardRspd(const GC_Activity_DayReward_Rspd& reply) {
    PATCHABLE(ActivityProxy::ActivityDayRewardRspd, reply);
    if (reply.errorCode == 0) ShopSys::inst().ShowOpenChest(reply.itemList, reply.chestId);
}

void ActivityProxy::ActivitySelectHeroRspd(const GC_Activity_SelectHero_Rspd& reply) {
    PATCHABLE(ActivityProxy::ActivitySelectHeroRspd, reply);
    if (reply.errorCode != 0) return;
    // The reply names its offer by id but not by quality, so both are tried. An offer that is
    // absent is skipped before its id is read.
    for (auto* offer : {&data.rareHeroFlash, &data.legendHeroFlash}) {
        if (!*offer || (*offer)->id != reply.id) continue;
        const std::vector<OneHero>& heroes = (*offer)->heroList;
        // Turns the hero's id into an index in this offer's list: with heroes 11, 14 and 20, a
        // reply with 14 sets 1. An id that isn't in the list leaves the earlier choice in place.
        const auto chosen = std::ranges::find(heroes, reply.selectedHeroId, &OneHero::heroId);
        if (chosen != heroes.end()) (*offer)->currHeroIndex = static_cast<int>(chosen - heroes.begin());
    }
}

// An error reply contains the current packages, too.
void ActivityProxy::ActivityLimitTimeRefreshRspd(const GC_Activity_LimitedTimePackageReset_Rspd& reply) {
    PATCHABLE(ActivityProxy::ActivityLimitTimeRefreshRspd, reply);
    // After a success even an empty list is passed on, as it means that no packages are left.
    // After an error an empty list is ignored, so that it doesn't replace the packages the player
    // has.
    const bool hasPackages = reply.errorCode == 0 || !reply.limitedTimePackage.packageList.empty();
    if (hasPackages) LimitedTimePackageData(reply.limitedTimePackage);
}

void ActivityProxy::ActivityGemPackageBuyRspd(const GC_Activity_GemPackageBuy_Rspd& reply) {
    PATCHABLE(ActivityProxy::ActivityGemPackageBuyRspd, reply);
    // Works like the check for the timed packages above: an error can still update the list, but
    // it opens no chest.
    const bool hasPackages = reply.errorCode == 0 || !reply.gemPackageList.packageList.empty();
    if (hasPackages) LimitedWeekPackageData(reply.gemPackageList);
    if (reply.errorCode == 0) ShopSys::inst().ShowOpenChest(reply.itemList, reply.chestId);
}
