#pragma once

#include <functional>

#include "client/core/system_registry.h"

enum class EGemBuyCoin;
enum class E_ShopOrderType { GEMS = 9, GOLD = 10 };
enum class E_ShopSkipFrom { NONE = 0 };

// Drives the shop windows and purchases. The feature is still to come.
class ShopSys : public Singleton<ShopSys>, public IGameSystem {
  public:
    void OnEnter() override {}
    void ShopSkipToView(E_ShopOrderType tab, E_ShopSkipFrom from);
    void GemByCoin(EGemBuyCoin type, int gems, const std::function<void()>& callBack) {}
    void GemByRune(int red, int green, int blue, int yellow, const std::function<void()>& callBack) {}
    void CheckShopRedPoint() {}
    void CheckPayBalanceRqst() {}
};
