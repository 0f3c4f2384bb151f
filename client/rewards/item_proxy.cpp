/*
 * Keeps a copy of the player's items that follows the server's messages, and answers questions
 * about it. A full reply replaces the map, and a change reply then updates one entry at a time.
 * The queries read only this map and the config tables, so their answers are as recent as the last
 * message.
 */
#include "client/rewards/item_proxy.h"

#include "client/config/hero_config.h"
#include "client/config/item_config.h"
#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"

void ItemProxy::OnEnter() {
    m_listening.to(this, &ItemProxy::itemDataRspd);
    m_listening.to(this, &ItemProxy::itemChangeDataRspd);
}

void ItemProxy::itemDataRspd(const GC_Item_Data_Rspd& reply) {
    if (reply.errorCode != 0) return;
    // The reply holds the whole inventory, so entries that it no longer lists must go.
    itemDatas.clear();
    for (const OneItem& item : reply.itemList) itemDatas.insert_or_assign(item.itemId, item);
}

void ItemProxy::itemChangeDataRspd(const GC_Item_Change_Rspd& reply) {
    if (reply.errorCode != 0) return;
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(reply.item.itemId);
    // Having an item means having an entry, whatever its count. So a used-up avatar must be erased
    // or GetHeadList() would still return it, while a hero with 0 cards stays owned and keeps its
    // level.
    if (reply.item.count == 0 && row && row->type == E_ItemType::HEAD_PORTRAIT)
        itemDatas.erase(reply.item.itemId);
    else
        itemDatas.insert_or_assign(reply.item.itemId, reply.item);
    EventCtrl::inst().TriggerEvent(GameEventType::EVENT_CHECKHEROLEVELUP);
}

const OneItem* ItemProxy::GetItemData(int itemId) const {
    const auto found = itemDatas.find(itemId);
    return found == itemDatas.end() ? nullptr : &found->second;
}

int ItemProxy::GetItemCount(int itemId) const {
    const OneItem* item = GetItemData(itemId);
    return item ? item->count : 0;
}

bool ItemProxy::CheckHavingAndHero(int itemId) const {
    const Itemconfig* row = ItemconfigManager::Instance().GetConfig(itemId);
    return CheckHavingItem(itemId) && row && row->type == E_ItemType::HERO;
}

int ItemProxy::GetFighting(int itemId) const {
    if (!CheckHavingAndHero(itemId)) return 0;
    // CheckHavingAndHero() has proved that the entry exists, so GetItemData() can't return null
    // here.
    return HeroconfigManager::Instance().GetHeroCombat(itemId, GetItemData(itemId)->level);
}

int ItemProxy::GetLevelUpCount(int itemId) const {
    if (!CheckHavingAndHero(itemId)) return 0;
    const std::vector<int> cost = LevelUpconfigManager::Instance().GetLevelUpCast(itemId, GetItemData(itemId)->level);
    return cost.empty() ? 0 : cost.front();
}

std::vector<const HeadPortraitConfig*> ItemProxy::GetHeadList() const {
    std::vector<const HeadPortraitConfig*> owned;
    for (const HeadPortraitConfig* row : HeadPortraitConfigManager::Instance().GetAllConfig())
        if (CheckHavingItem(row->ID)) owned.push_back(row);
    return owned;
}

OFFER(ItemProxy::GetFighting);
