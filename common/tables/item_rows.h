/*
 * Holds the rows of the tables for what players can own, win or buy: items, chests, gifts,
 * avatars, guild badges and shop products. The structs are plain data, and the COLUMNS list that
 * closes each of them ties the header of a csv column to the member that takes its value. In a
 * header, k marks the id, v a single value and list a vector, while s stands for text and u for
 * numbers. The enums name numbers that occur in these tables, so their values have to agree with
 * the data.
 */
#pragma once

#include <string>
#include <vector>

#include "common/enums.h"
#include "common/tables/column.h"

// These numbers are what the type column of item_mobile.csv contains, so giving a name another
// number changes the meaning of existing rows.
enum class E_ItemType { NONE = 0, ASSET = 1, CHEST = 2, HERO = 3, HEAD_PORTRAIT = 4, GIFT = 5, OTHER = 6 };

// A row of item_mobile.csv.
struct Itemconfig {
    int ID = 0;
    std::string name;
    std::string icon_atlas;
    std::string icon_small;
    int max = 0;
    std::string dec;
    int quality = 0;  // 1 to 3
    // Typed as the enum, whereas chestConfig and giftconfig keep their type as a bare int.
    E_ItemType type = E_ItemType::NONE;
    int limit_lv = 0;
    int limit_rk = 0;  // rank that the window of a chest shows
    int relevance_id = 0;

    // A new member needs an entry here as well; without one it keeps the default from its
    // declaration.
    COLUMNS(Itemconfig, COLUMN("id(k:u)", ID), COLUMN("name(v:s)", name), COLUMN("icon_atlas(v:s)", icon_atlas),
            COLUMN("icon_small(v:s)", icon_small), COLUMN("max(v:u)", max), COLUMN("dec(v:s)", dec),
            COLUMN("quality(v:u)", quality), COLUMN("type(v:u)", type), COLUMN("limit_lv(v:u)", limit_lv),
            COLUMN("limit_rk(v:u)", limit_rk), COLUMN("relevance_id(v:u)", relevance_id))
};

// A row of chest_mobile.csv.
struct chestConfig {
    int ID = 0;
    std::string name;
    int type = 0;
    int value = 0;
    std::string icon_atlas;
    std::string icon_small;
    int max = 0;
    std::string dec;
    std::string resource;  // 3D model
    int limit_lv = 0;
    int limit_rk = 0;
    int sum = 0;         // number of cards
    // Rare and legendary cards are part of sum, not added to it: with sum 20, contain_q2 4 and
    // contain_q3 1, the other 15 cards are neither.
    int contain_q2 = 0;  // how many of the cards are rare
    int contain_q3 = 0;  // how many of the cards are legendary
    int gold_min = 0;
    int gold_max = 0;
    int gem = 0;
    int stone = 0;
    int chest_type = 0;
    // This list and the next come from separate columns, and nothing here makes them equally long,
    // so code that walks them together has to respect both sizes.
    std::vector<int> itemList;
    std::vector<int> itemList_sum;

    // The quoted headers follow the csv and may differ from the member names: the column item
    // fills itemList, and item_sum fills itemList_sum.
    COLUMNS(chestConfig, COLUMN("id(k:u)", ID), COLUMN("name(v:s)", name), COLUMN("type(v:u)", type),
            COLUMN("value(v:u)", value), COLUMN("icon_atlas(v:s)", icon_atlas), COLUMN("icon_small(v:s)", icon_small),
            COLUMN("max(v:u)", max), COLUMN("dec(v:s)", dec), COLUMN("resource(v:s)", resource),
            COLUMN("limit_lv(v:u)", limit_lv), COLUMN("limit_rk(v:u)", limit_rk), COLUMN("sum(v:u)", sum),
            COLUMN("contain_q2(v:u)", contain_q2), COLUMN("contain_q3(v:u)", contain_q3),
            COLUMN("gold_min(v:u)", gold_min), COLUMN("gold_max(v:u)", gold_max), COLUMN("gem(v:u)", gem),
            COLUMN("stone(v:u)", stone), COLUMN("chest_type(v:u)", chest_type), COLUMN("item(list:u)", itemList),
            COLUMN("item_sum(list:u)", itemList_sum))
};

// A row of gift_mobile.csv.
struct giftconfig {
    int ID = 0;
    std::string name;
    int type = 0;
    int value = 0;
    std::string icon_atlas;
    std::string icon_small;
    int max = 0;
    std::string dec;
    int limit_lv = 0;
    int limit_rk = 0;
    // A list here, although the column of the same name in shop_mobile.csv holds a single number.
    std::vector<int> item_id;
    std::vector<int> item_sum;

    COLUMNS(giftconfig, COLUMN("id(k:u)", ID), COLUMN("name(v:s)", name), COLUMN("type(v:u)", type),
            COLUMN("value(v:u)", value), COLUMN("icon_atlas(v:s)", icon_atlas), COLUMN("icon_small(v:s)", icon_small),
            COLUMN("max(v:u)", max), COLUMN("dec(v:s)", dec), COLUMN("limit_lv(v:u)", limit_lv),
            COLUMN("limit_rk(v:u)", limit_rk), COLUMN("item_id(list:u)", item_id), COLUMN("item_sum(list:u)", item_sum))
};

// A row of headportrait_mobile.csv: an avatar or a frame.
struct HeadPortraitConfig {
    int ID = 0;
    std::string name;
    E_HeadUnlockType type = E_HeadUnlockType::NONE;
    int value = 0;
    int max = 0;
    std::string dec;
    int limit_rk = 0;
    // Avatars and frames share this table and its ids; this number tells them apart.
    int is_frame = 0;

    COLUMNS(HeadPortraitConfig, COLUMN("id(k:u)", ID), COLUMN("name(v:s)", name), COLUMN("type(v:u)", type),
            COLUMN("value(v:u)", value), COLUMN("max(v:u)", max), COLUMN("dec(v:s)", dec),
            COLUMN("limit_rk(v:u)", limit_rk), COLUMN("is_frame(v:u)", is_frame))
};

// A row of badge_mobile.csv: a guild's badge.
struct Badgeconfig {
    int ID = 0;
    std::string name;
    int type = 0;
    // Text, unlike the value of a chest or a gift, which is a number.
    std::string value;

    COLUMNS(Badgeconfig, COLUMN("id(k:u)", ID), COLUMN("name(v:s)", name), COLUMN("type(v:u)", type),
            COLUMN("value(v:s)", value))
};

// The types of products in shop_mobile.csv.
enum class E_ShopType {
    // A name without a number continues from the one before: CHEST is 2, PIGGY_BANK is 6, and the
    // count runs from MAZE_PASS at 9 to BASE_LEVEL at 20. The numbers 4, 7 and 8 have no name. A
    // name inserted in the middle would shift those after it, so new ones belong at the end or
    // need an explicit number.
    GOLD = 1,
    CHEST,
    GEMS,
    NEW_RANK = 5,
    PIGGY_BANK,
    MAZE_PASS = 9,
    FORTUNE,
    FIRST_OFFER,
    VIP,
    LIMITED_PACKAGE,
    HERO_FLASH_UPGRAD,
    EXTRA_GEMS,
    DAILY,
    SUPPLY_GIFT,
    MONTH_CARD,
    DAILY_LIMIT_GIFT,
    BASE_LEVEL
};

// A row of shop_mobile.csv.
struct ShopConfig {
    int ID = 0;
    int item_id = 0;
    int item_sum = 0;
    // A number of E_ShopType kept as int, so a comparison with the enum needs a cast. The default
    // 0 matches none of its names.
    int shop_type = 0;
    int cost_type = 0;
    int cost = 0;
    std::string icon_atlas;
    int sales = 0;          // the product is worth this many times its price
    std::string google_id;  // product id in the Android store
    std::string ios_id;

    COLUMNS(ShopConfig, COLUMN("id(k:u)", ID), COLUMN("item_id(v:u)", item_id), COLUMN("item_sum(v:u)", item_sum),
            COLUMN("shop_type(v:u)", shop_type), COLUMN("cost_type(v:u)", cost_type), COLUMN("cost(v:u)", cost),
            COLUMN("icon_atlas(v:s)", icon_atlas), COLUMN("sales(v:u)", sales), COLUMN("google_id(v:s)", google_id),
            COLUMN("ios_id(v:s)", ios_id))
};
