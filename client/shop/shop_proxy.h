#pragma once

#include <string>

#include "common/enums.h"
#include "client/core/system_registry.h"

// Holds the shop catalogue, store prices and pending payments. The feature is still to come.
class ShopProxy : public TSingletonHotfix<ShopProxy>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
    void CheckPay(int index) {}
    // The currency's picture.
    std::string GetCurrencyUrl(E_CurrencyType type, int itemId) const;
};
