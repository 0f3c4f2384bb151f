#pragma once

#include <map>
#include <vector>

#include "client/core/system_registry.h"
#include "common/messages/rewards.h"

struct HeadPortraitConfig;

// The inventory, as the server last told it: heroes with their cards and level, avatars and frames, keys and tickets.
// What was owned once stays listed, with a count of 0.
class ItemProxy : public Singleton<ItemProxy>, public IModleProx {
  public:
    std::map<int, OneItem> itemDatas;

    void OnEnter() override;
    void Forget() override { itemDatas.clear(); }

    const OneItem* GetItemData(int itemId) const;  // null for what was never owned
    int GetItemCount(int itemId) const;
    bool CheckHavingItem(int itemId) const { return itemDatas.contains(itemId); }
    bool CheckHavingAndHero(int itemId) const;
    // Of an owned hero, else 0: his power, and the cards that his next level takes.
    int GetFighting(int itemId) const;
    int GetLevelUpCount(int itemId) const;
    // Owned avatars and frames, in the table's order.
    std::vector<const HeadPortraitConfig*> GetHeadList() const;

  private:
    void itemDataRspd(const GC_Item_Data_Rspd& reply);
    void itemChangeDataRspd(const GC_Item_Change_Rspd& reply);
};
