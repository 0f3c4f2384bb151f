#pragma once

#include <vector>

#include "client/activities/activity_model.h"
#include "client/challenges/challenge_data.h"
#include "client/core/system_registry.h"
#include "client/ui/awaited_window.h"

// The model of offers, gifts, lucky wheels and challenges. Its methods are defined by topic in activities/, payment/
// and challenges/.
class ActivityProxy : public TSingletonHotfix<ActivityProxy>, public IModleProx {
  public:
    ActivityModel data;
    ChallengeActivityData challengeActivityData;
    bool isQuickBuyLottery = false;  // draw ten times as soon as the tickets are bought

    void OnEnter() override;
    void Forget() override { *this = ActivityProxy(); }
    void ActivityDataRqst();

    // ---- Offers
    std::optional<HeroFlashUpgradeData>& GetHeroFlashUpgradeData(E_HeroQulity quality) {
        return quality == E_HeroQulity::Legend ? data.legendHeroFlash : data.rareHeroFlash;
    }
    bool IsActivatePrivilege() const;  // true with the subscription or the month card
    bool IsActivateVIP() const;
    bool IsActivateMonthCard() const;
    bool IsExtraGemBuff() const;
    void GetDailyReward();
    void ActivitySelectHero(int id, int heroId);
    void LimitedTimePackageResetRqst();
    void LimitWeekPackageButRqst(int packageId);

    // ---- Gifts
    void OpenFreeChest();
    void GetWeekDailyGiftReward();
    // Returns the rewards for cups at this rank, sorted by cups.
    std::vector<GloryRoadData> GetGloryRoadDataByRank(int rank) const;
    // Returns the rewards for cups that the player can take now, sorted by cups.
    std::vector<GloryRoadData> WaitingOnTheRoad() const;
    void ClaimRoadReward(int id);

    // ---- The lucky wheel. GetLotteryData() opens its window when the reply comes.
    void GetLotteryData(ELotteryType type);
    void RenewLotteryData(ELotteryType type);
    void GetLotteryRefresh(ELotteryType type);
    void GetLotteryBuyItem(ELotteryType type, int count);
    void QuickGetLotteryBuyItem(ELotteryType type, int count);
    void GetLotteryDraw(ELotteryType type, int times);
    void GetLotteryRecord();

    // ---- Challenges
    void GetActivityChallengeData();
    void StartChallenge(EChallengeType type);
    void ClaimRewardChallenge(EChallengeType type);
    void GlobalChallengeStartChallenge(EMatchType type);
    void GlobalChallengeRewardChallenge(EMatchType type, int step);

  private:
    // ---- activity_data.cpp: the reply with all activities
    void CatchUp();
    void ActivityDataRspd(const GC_Activity_Data_Rspd& reply);
    void SetFirstPackageData(const FirstChargePackage& offer);
    void SetExtraGemPackageData(const ExtraGemPackage& offer);
    void SetVipPassData(const SubscriptionStatus& status);
    void SetMonthCardData(const MonthCardStatus& status);
    void LimitedPackageData(const LimitedPackageList& offers);
    void LimitedTimePackageData(const LimitedTimePackageList& offers);
    void LimitedWeekPackageData(const GemPackageList& offers);
    void SetHeroFlashUpgradData(const HeroFlashUpgradePackageList& offers);
    void SetGloryRoadData(const GloryRoad& road);
    void SetWeekDailyGiftData(const DailyGift& gift);
    void SetChallengeData(const ChallengeList& list);
    ChallengeData GetSingleChallengeData(const Challenge& challenge);
    void SetCopyChallengeData(const GlobalChallengeActivity& mode);
    void UpdateRemainTime();

    // ---- payment/offer_requests.cpp
    void ListenForOffers();
    void ActivityDayRewardRspd(const GC_Activity_DayReward_Rspd& reply);
    void ActivitySelectHeroRspd(const GC_Activity_SelectHero_Rspd& reply);
    void ActivityLimitTimeRefreshRspd(const GC_Activity_LimitedTimePackageReset_Rspd& reply);
    void ActivityGemPackageBuyRspd(const GC_Activity_GemPackageBuy_Rspd& reply);

    // ---- activities/gifts.cpp
    void ListenForGifts();
    void ActivityGloryRoadReward(const GC_Activity_GloryRoadReward_Rspd& reply);
    void ActivityFreeChestRspd(const GC_Activity_FreeChest_Rspd& reply);
    void ActivityDailyGiftRewardRspd(const GC_Activity_DailyGiftReward_Rspd& reply);

    // ---- activities/wheel.cpp
    void ListenForWheel();
    void SetLotteryData(const LotteryData& wheel);
    void SetLotteryFreeCount();
    void LotteryDataRspd(const GC_Activity_LotteryData_Rspd& reply);
    void LotteryRefreshRspd(const GC_Activity_LotteryRefresh_Rspd& reply);
    void LotteryBuyItemRspd(const GC_Activity_LotteryBuyItem_Rspd& reply);
    void LotteryDrawRspd(const GC_Activity_LotteryDraw_Rspd& reply);
    void LotteryRecordRspd(const GC_Activity_LotteryRecord_Rspd& reply);
    AwaitedWindow m_wheel;
    int m_wheelTime = 0;  // Unix second of the shown prizes and prices; the server refuses outdated draws

    // ---- challenges/challenge_requests.cpp
    void ListenForChallenges();
    template <class Reply>
    void ChallengeChanged(const Reply& reply);
    template <class Reply>
    void TimedModeChanged(const Reply& reply);
};
