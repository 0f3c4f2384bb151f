#include "client/shop/shop_proxy.h"

#include <algorithm>
#include <map>

#include "client/core/game_config.h"
#include "client/ui/ui_hepler.h"
#include "engine/base/format.h"

static const std::map<E_CurrencyType, int> items = {
    {E_CurrencyType::GOLD, 2},         {E_CurrencyType::GEMS, 3},        {E_CurrencyType::RED_CHESS, 4},
    {E_CurrencyType::YELLOW_CHESS, 5}, {E_CurrencyType::BLUE_CHESS, 6},  {E_CurrencyType::GREEN_CHESS, 7},
    {E_CurrencyType::CARD, 11},        {E_CurrencyType::RARE_CARD, 12},  {E_CurrencyType::TALE_CARD, 13},
    {E_CurrencyType::COIN_1, 14},      {E_CurrencyType::COIN_2, 15},     {E_CurrencyType::RUNE_PACKAGE, 16},
    {E_CurrencyType::CHEST_KEY, 17},   {E_CurrencyType::GUILD_COIN, 18}, {E_CurrencyType::VIDEO_TICKET, 19}};

int ShopProxy::ItemOf(E_CurrencyType type) {
    const auto item = items.find(type);
    return item == items.end() ? -1 : item->second;
}

E_CurrencyType ShopProxy::CurrencyOf(int itemId) {
    const auto currency = std::ranges::find(items, itemId, &std::pair<const E_CurrencyType, int>::second);
    return currency == items.end() ? E_CurrencyType::ITEM : currency->first;
}

std::string ShopProxy::GetCurrencyUrl(E_CurrencyType type, int itemId) const {
    PATCHABLE(ShopProxy::GetCurrencyUrl, type, itemId);
    if (type == E_CurrencyType::LEGAL_TENDER) return GameConfig::CurrencySign;
    return UIHepler::GetItemSmallIcon(type == E_CurrencyType::ITEM ? itemId : ItemOf(type));
}

std::string ShopProxy::PriceText(E_CurrencyType type, int price) const {
    PATCHABLE(ShopProxy::PriceText, type, price);
    return engine::format("<img src='{0}' width='60' height='60'/> {1:N0}", GetCurrencyUrl(type, 0), price);
}
