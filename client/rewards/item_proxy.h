#pragma once

#include <map>
#include <vector>

#include "client/core/system_registry.h"
#include "common/messages/rewards.h"

struct HeadPortraitConfig;

// The inventory, as the server last sent it: heroes with their cards and levels, avatars, frames, keys and tickets.
// Items that the player has used up stay in it with a count of 0, but expired avatars and frames are removed.
class ItemProxy : public Singleton<ItemProxy>, public IModleProx {
  public:
    std::map<int, OneItem> itemDatas;

    void OnEnter() override;
    void Forget() override { *this = ItemProxy(); }

    const OneItem* GetItemData(int itemId) const;  // null if the player has never had it
    int GetItemCount(int itemId) const;
    bool CheckHavingItem(int itemId) const { return itemDatas.contains(itemId); }
    bool CheckHavingAndHero(int itemId) const;
    // GetFighting() returns the power of a hero, GetLevelUpCount() the cards for the next level. Both return 0 if the
    // player doesn't own the hero.
    int GetFighting(int itemId) const;
    int GetLevelUpCount(int itemId) const;
    // Returns the player's avatars and frames, in the order of the table.
    std::vector<const HeadPortraitConfig*> GetHeadList() const;

  private:
    void itemDataRspd(const GC_Item_Data_Rspd& reply);
    void itemChangeDataRspd(const GC_Item_Change_Rspd& reply);
};
