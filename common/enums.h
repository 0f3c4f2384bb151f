/*
 * Gives fixed numbers to kinds of currency, platform, hero, match and player value. Messages have
 * fields of some of these types, so both sides must agree on the numbers.
 */
#pragma once

// Enums that tables, messages and several features use.

enum class E_CurrencyType {
    NONE = 0,
    GOLD = 1,
    GEMS = 2,
    LEGAL_TENDER = 3,
    RED_CHESS = 4,
    YELLOW_CHESS = 5,
    BLUE_CHESS = 6,
    GREEN_CHESS = 7,
    CARD = 8,
    RARE_CARD = 9,
    TALE_CARD = 10,
    COIN_1 = 14,
    COIN_2 = 15,
    RUNE_PACKAGE = 16,
    CHEST_KEY = 17,
    GUILD_COIN = 18,
    VIDEO_TICKET = 19,
    ITEM = 10000
};

// The values from 10 up lie above those of ELoginType, so a binding request can hold either kind
// in one field.
enum class EPlatform { Test = 0, Google = 1, Ios = 2, Vantrel = 10, VantrelIos = 11, Quell = 20, QuellIos = 21 };
enum class EOsType { None = 0, Android = 1, Ios = 2 };

enum class E_HeadUnlockType { NONE = 0, RANK = 1, GOLD = 2, GEMS = 3, GIFT = 4, MAZE = 5 };

// The order differs from the chess currencies, where red comes first, so a fixed offset can't
// convert between them.
enum class E_HeroColor { NONE = 0, GREEN = 1, RED = 2, BLUE = 3, YELLOW = 4 };

enum class E_HeroQulity { General = 1, Rare = 2, Legend = 3 };

enum class EMatchType {
    Fight = 0,
    Training = 1,
    Challenge = 2,
    Mirror = 3,
    MysteryHero = 4,
    ChooseHero = 5,
    ExtraTime = 6,
    HeroTrial = 10,
    FreeBattle = 11,
    GuildTeamBattle = 12,
    // The values 14 to 21 have no names here, so a switch over the names misses them.
    Activity1 = 13,
    Activity10 = 22
};

// The player's value that GC_User_DataChange_Rspd changes.
enum class EUserDataChangeType {
    Exp = 1,
    Level = 2,
    Rank = 3,
    Coin = 4,
    Gem = 5,
    Cup = 6,
    Guild = 7,
    FightRewardCount = 8,
    FightRewardCountLimit = 9,
    // For an E_HeroColor c, the sprite value is 8 + 2 * c and its limit is one higher: RED = 2
    // gives 12 and 13.
    SpriteGreen = 10,
    SpriteGreenLimit = 11,
    SpriteRed = 12,
    SpriteRedLimit = 13,
    SpriteBlue = 14,
    SpriteBlueLimit = 15,
    SpriteYellow = 16,
    SpriteYellowLimit = 17,
    ChestKey = 18,
    GuildCoin = 19
};
