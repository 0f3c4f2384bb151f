// Gifts: the free chest of subscribers, the daily gift, and the rewards for reaching a number of cups.
#include "client/activities/activity_proxy.h"
#include "client/activities/activity_sys.h"
#include "client/config/rank_config.h"
#include "client/config/text_id.h"
#include "client/lobby/battle_main_sys.h"
#include "client/shop/shop_sys.h"
#include "client/ui/float_tips_controller.h"

void ActivityProxy::ListenForGifts() {
    PATCHABLE(ActivityProxy::ListenForGifts);
    m_listening.to(this, &ActivityProxy::ActivityGloryRoadReward);
    m_listening.to(this, &ActivityProxy::ActivityFreeChestRspd);
    m_listening.to(this, &ActivityProxy::ActivityDailyGiftRewardRspd);
}

void ActivityProxy::OpenFreeChest() {
    PATCHABLE(ActivityProxy::OpenFreeChest);
    CG_Activity_FreeChest_Rqst().Send(0);
}

void ActivityProxy::ActivityFreeChestRspd(const GC_Activity_FreeChest_Rspd& reply) {
    PATCHABLE(ActivityProxy::ActivityFreeChestRspd, reply);
    if (reply.errorCode != 0) return;
    ShopSys::inst().ShowOpenChest(reply.itemList, reply.chestId);
}

void ActivityProxy::GetWeekDailyGiftReward() {
    PATCHABLE(ActivityProxy::GetWeekDailyGiftReward);
    CG_Activity_DailyGiftReward_Rqst().Send(0);
}

void ActivityProxy::ClaimRoadReward(int id) {
    PATCHABLE(ActivityProxy::ClaimRoadReward, id);
    CG_Activity_GloryRoadReward_Rqst{.id = id}.Send(0);
}

void ActivityProxy::ActivityGloryRoadReward(const GC_Activity_GloryRoadReward_Rspd& reply) {
    PATCHABLE(ActivityProxy::ActivityGloryRoadReward, reply);
    // The player may have taken the reward on another device, so request the current state.
    if (reply.errorCode != 0) return ActivityDataRqst();
    for (GloryRoadData& reward : data.gloryRoadData)
        if (reward.cfg->ID == reply.id) reward.rewarded = true;
}

void ActivitySys::ActivityGloryRoadReward(const GC_Activity_GloryRoadReward_Rspd& reply) {
    PATCHABLE(ActivitySys::ActivityGloryRoadReward, reply);
    static const TextId collected = 60012;
    if (reply.errorCode != 0) return;
    if (reply.chestId == 0)
        FloatTipsController::inst().ShowTips(collected);
    else
        ShopSys::inst().ShowOpenChest(reply.itemList, reply.chestId);
    BattleMainSys::inst().RefeshRankInfoView();
    BattleMainSys::inst().RefreshActivity();
}

void ActivityProxy::ActivityDailyGiftRewardRspd(const GC_Activity_DailyGiftReward_Rspd& reply) {
    PATCHABLE(ActivityProxy::ActivityDailyGiftRewardRspd, reply);
    // The player may have taken the gift on another device, so request the current state.
    if (reply.errorCode != 0) return ActivityDataRqst();
    SetWeekDailyGiftData(reply.dailyGift);
}
