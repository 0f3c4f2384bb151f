#pragma once

#include <optional>
#include <string>
#include <vector>

#include "common/messages/activities.h"

struct gloryroadconfig;

// The benefits of the subscription or of the month card. Times are in seconds.
struct VipPassData {
    int freeChestCount = 0, adChestCount = 0;  // chests to open now: for free, or after an advert
    bool opening = false;
    std::string url;  // page with the terms of the subscription
    int startTime = 0, endTime = 0, remainTime = 0;
    int winsCount = 0;  // today's wins whose rewards were increased; 0 if this pass isn't active
    int runeCount = 0,
        goldCount = 0;  // what both have added to today's rewards; without a pass, what it would have added
    std::vector<OneItem> rewardList;
};
struct FirstChargePackageData {
    bool isOpen = false;
    int buyStatus = 0;       // 1: the player has bought it
    int dayRewardState = 0;  // 1: today's gift is ready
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
    int level = 0, power = 0, baseExp = 0;  // what the upgrade adds to the hero
};
struct WeekDailyGiftData {
    bool opening = false;
    int time = 0;  // seconds until the gift can be taken
    OneItem rewarad;
};
// A reward for reaching a number of cups. The list of ranks (RankInfoView) shows these rewards.
struct GloryRoadData {
    bool rewarded = false;
    const gloryroadconfig* cfg = nullptr;
};

// The current offers, gifts and lucky wheels, as the server last sent them. A part without a value isn't offered.
struct ActivityModel {
    std::optional<FirstChargePackageData> firstPackageData;
    std::optional<ExtraGemPackageData> extraGemPackageData;
    std::optional<VipPassData> vipPassData, monthCardData;
    std::optional<LimitChargePackageData> LimitedPackageData;
    std::optional<LimitTimePackageData> LimitedTimePackageData;  // daily packages, which cost real money
    std::optional<GemPackageList> LimitedWeekPackageData;        // weekly packages, which cost gold or gems
    std::optional<HeroFlashUpgradeData> rareHeroFlash, legendHeroFlash;
    std::optional<WeekDailyGiftData> weekDailyGiftData;
    std::vector<GloryRoadData> gloryRoadData;  // all rewards for cups; empty while they aren't available
    std::optional<LotteryData> lotteryData;    // the wheel that was requested last
    std::vector<LotteryRecord> serverRecordList, userRecordList;
    std::vector<OneDrawItem> drawItems;  // prizes of the last draw
};
