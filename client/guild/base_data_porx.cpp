/*
 * Sends the guild base's requests to the server and turns the replies into stored data and events.
 * Each request method sends one message and returns at once, so results arrive later through the
 * handler for that reply. Only a successful data reply changes baseData; successful purchase and
 * reward replies just raise events for other parts of the client.
 */
#include "client/guild/base_data_porx.h"

#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"
#include "client/lobby/main_view.h"

void BaseDataPorx::BaseEvent() {
    PATCHABLE(BaseDataPorx::BaseEvent);
    CG_Base_Data_Rqst().Send(0);
}

void BaseDataPorx::GetGoldEvent() {
    PATCHABLE(BaseDataPorx::GetGoldEvent);
    CG_Base_GoldReward_Rqst().Send(0);
}

void BaseDataPorx::LevelUpGoldEvent(int isuse) {
    PATCHABLE(BaseDataPorx::LevelUpGoldEvent, isuse);
    CG_Base_GoldLvUp_Rqst{.useGem = isuse}.Send(0);
}

void BaseDataPorx::RefreshEvent(int isuse) {
    PATCHABLE(BaseDataPorx::RefreshEvent, isuse);
    CG_Base_ShopRefresh_Rqst{.useGem = isuse}.Send(0);
}

void BaseDataPorx::ShopBuyEvent(int id) {
    PATCHABLE(BaseDataPorx::ShopBuyEvent, id);
    CG_Base_ShopBuy_Rqst{.shopId = id}.Send(2);
}

void BaseDataPorx::ShopRewardEvent(int id) {
    PATCHABLE(BaseDataPorx::ShopRewardEvent, id);
    CG_Base_ShopReward_Rqst{.shopId = id}.Send(0);
}

void BaseDataPorx::BaseDataRspd(const GC_Base_Data_Rspd& reply) {
    PATCHABLE(BaseDataPorx::BaseDataRspd, reply);
    if (reply.errorCode != 0) return;
    // Shop and gold are replaced together and before the event, so a listener that reads baseData
    // doesn't see a mix of old and new values.
    baseData = {reply.baseShop, reply.baseGold};
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_MYSTERYGETREWARD);
}

void BaseDataPorx::GoldGetRspd(const GC_Base_GoldReward_Rspd& reply) {
    PATCHABLE(BaseDataPorx::GoldGetRspd, reply);
}

void BaseDataPorx::GoldLevelUpRspd(const GC_Base_GoldLvUp_Rspd& reply) {
    PATCHABLE(BaseDataPorx::GoldLevelUpRspd, reply);
}

void BaseDataPorx::ShopRefreRspd(const GC_Base_ShopRefresh_Rspd& reply) {
    PATCHABLE(BaseDataPorx::ShopRefreRspd, reply);
}

void BaseDataPorx::ShopBuyRspd(const GC_Base_ShopBuy_Rspd& reply) {
    PATCHABLE(BaseDataPorx::ShopBuyRspd, reply);
    // A purchase doesn't change baseData. Listeners still find the shop from the last data reply
    // there, until BaseEvent is sent again and answered.
    if (reply.errorCode == 0) EventCtrl::inst().TriggerEvent(GameEventType::EVENT_MYSTERYGETREWARD);
}

void BaseDataPorx::ShopGetRewardRspd(const GC_Base_ShopReward_Rspd& reply) {
    PATCHABLE(BaseDataPorx::ShopGetRewardRspd, reply);
    if (reply.errorCode == 0) EventCtrl::inst().TriggerEvent(GameEventType::EVENT_SHOWRED, MainUIType::Guild, false, 3);
}
