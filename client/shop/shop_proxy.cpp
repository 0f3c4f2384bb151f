#include "client/shop/shop_proxy.h"

std::string ShopProxy::GetCurrencyUrl(E_CurrencyType type, int itemId) const {
    PATCHABLE(ShopProxy::GetCurrencyUrl, type, itemId);
    return type == E_CurrencyType::GEMS ? "ui://common/gem" : "ui://common/gold";
}
