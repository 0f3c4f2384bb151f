#pragma once

#include "client/core/system_registry.h"

// Holds the item inventory. The feature is still to come.
class ItemProxy : public Singleton<ItemProxy>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
    int GetItemCount(int itemId) const { return 0; }
};
