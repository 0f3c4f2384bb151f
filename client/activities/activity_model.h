#pragma once

#include <optional>
#include <string>
#include <vector>

#include "common/messages/activities.h"

struct gloryroadconfig;

// The subscription or the month card, while one runs. Times are seconds.
struct VipPassData {
    int freeChestCount = 0, adChestCount = 0;  // that the player can open now
    bool opening = false;
    std::string url;  // of its agreement
    int startTime = 0, endTime = 0, remainTime = 0;
    int winsCount = 0;                 // for the next bonus
    int runeCount = 0, goldCount = 0;  // in the bonus
    std::vector<OneItem> rewardList;
};
struct FirstChargePackageData {
    bool isOpen = false;
    int buyStatus = 0;       // 1 bought
    int dayRewardState = 0;  // 0: nothing left to collect
    std::string title;
    int shopId = 0, price = 0, sales = 0;
    E_CurrencyType currencyType = E_CurrencyType::NONE;
    std::vector<OneItem> reward, dayRewardList;
    int dayRewardLimit = 0, dayRewardCount = 0;
};
struct LimitChargePackageData {
    bool isOpen = false;
    std::vector<LimitedPackage> packageList;
};
struct LimitTimePackageData {
    bool isOpen = false;
    std::vector<LimitedTimePackage> packageList;
    int resetRemainTime = 0, resetCostGem = 0;
};
struct ExtraGemPackageData {
    bool isOpen = false;
    int remainTime = 0;
    int startTime = 0, endTime = 0;
    int extraValue = 0;  // percent
};
struct HeroFlashUpgradeData {
    bool isOpen = false;
    int remainTime = 0;
    int id = 0, shopId = 0, price = 0, rebate = 0;
    std::vector<OneHero> heroList;
    int currHeroIndex = 0;
    int level = 0, power = 0, baseExp = 0;  // that he gets
};
struct WeekDailyGiftData {
    bool opening = false;
    int time = 0;  // seconds until it can be collected
    OneItem rewarad;
};
// A reward on the road of cups.
struct GloryRoadData {
    bool rewarded = false;
    const gloryroadconfig* cfg = nullptr;
};

// What goes on in town, as the server told it; what isn't there isn't offered.
struct ActivityModel {
    std::optional<FirstChargePackageData> firstPackageData;
    std::optional<ExtraGemPackageData> extraGemPackageData;
    std::optional<VipPassData> vipPassData, monthCardData;
    std::optional<LimitChargePackageData> LimitedPackageData;
    std::optional<LimitTimePackageData> LimitedTimePackageData;  // the day's packages, for money
    std::optional<GemPackageList> LimitedWeekPackageData;        // the week's packages, for game money
    std::optional<HeroFlashUpgradeData> rareHeroFlash, legendHeroFlash;
    std::optional<WeekDailyGiftData> weekDailyGiftData;
    std::vector<GloryRoadData> gloryRoadData;  // all of the table; empty while the road is closed
    std::optional<LotteryData> lotteryData;    // of the wheel that was asked for last
    std::vector<LotteryRecord> serverRecordList, userRecordList;
    std::vector<OneDrawItem> drawItems;  // of the last draw
};
