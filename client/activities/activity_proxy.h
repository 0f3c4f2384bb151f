#pragma once

#include <optional>
#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "common/enums.h"
#include "common/messages/rewards.h"

struct gloryroadconfig;
enum class EChallengeType;

struct ChallengeActivityData {
    bool opening = false;
    int redPointCount = 0;
    EMatchType curMathchType = EMatchType::Fight;  // of the challenge that is fought, or was last
    EChallengeType currentType{};
};

// Free chests of subscribers.
struct VipPassData {
    int freeChestCount = 0, adChestCount = 0;
};
struct FirstChargePackageData {
    bool isOpen = false;
    int buyStatus = 0;       // 1 bought
    int dayRewardState = 0;  // 0: nothing left to collect
    std::string title;
};
struct PackageOffer {
    int buyCount = 0, buyCountLimit = 0;
};
struct PackageOffers {
    bool isOpen = false;
    std::vector<PackageOffer> packageList;
};
struct TimedOffer {
    bool isOpen = false;
    int remainTime = 0;  // seconds
};
struct WeekDailyGiftData {
    bool opening = false;
    int time = 0;  // seconds until it can be collected
    OneItem rewarad;
};
struct GloryRoadData {
    bool rewarded = false;
    const gloryroadconfig* cfg = nullptr;
};

// What goes on in town, as the server told it; what isn't there isn't offered.
struct ActivityModel {
    std::optional<VipPassData> vipPassData;
    std::optional<FirstChargePackageData> firstPackageData;
    std::optional<PackageOffers> LimitedPackageData, LimitedTimePackageData;
    std::optional<TimedOffer> extraGemPackageData, rareHeroFlash, legendHeroFlash;
    std::optional<WeekDailyGiftData> weekDailyGiftData;
};

// Holds activities. The lobby shows whatever is in the model; filling it is still to come.
class ActivityProxy : public TSingletonHotfix<ActivityProxy>, public IModleProx {
  public:
    ActivityModel data;
    ChallengeActivityData challengeActivityData;

    void OnEnter() override {}
    void Forget() override {
        data = {};
        challengeActivityData = {};
    }
    const std::optional<TimedOffer>& GetHeroFlashUpgradeData(E_HeroQulity quality) const {
        return quality == E_HeroQulity::Legend ? data.legendHeroFlash : data.rareHeroFlash;
    }
    // By the cups that they need.
    std::vector<GloryRoadData> GetGloryRoadDataByRank(int rank) const { return {}; }
    // The subscription or the month card.
    bool IsActivatePrivilege() const { return IsActivateVIP() || IsActivateMonthCard(); }
    bool IsActivateVIP() const { return false; }
    bool IsActivateMonthCard() const { return false; }
    void OpenFreeChest() {}
    void GetWeekDailyGiftReward() {}
};
