#pragma once

#include <string>
#include <vector>

#include "client/config/config_manager.h"
#include "common/tables/item_rows.h"

class ItemconfigManager : public ConfigManager<ItemconfigManager, Itemconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "item_mobile";
};

class ChestconfigManager : public ConfigManager<ChestconfigManager, chestConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "chest_mobile";
};

class giftconfigManager : public ConfigManager<giftconfigManager, giftconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "gift_mobile";
};

// The avatars and their frames.
class HeadPortraitConfigManager : public ConfigManager<HeadPortraitConfigManager, HeadPortraitConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "headportrait_mobile";
};

// The badges of guilds, not the red dots on buttons.
class BadgeconfigManager : public ConfigManager<BadgeconfigManager, Badgeconfig> {
  public:
    static constexpr const char* CONFIG_NAME = "badge_mobile";
};

class ShopConfigManager : public ConfigManager<ShopConfigManager, ShopConfig> {
  public:
    static constexpr const char* CONFIG_NAME = "shop_mobile";

    // Store ids of the products, to ask the store for their prices. Ids are never removed.
    std::vector<std::string> skuIdList;

  protected:
    void Loaded() override;
};
