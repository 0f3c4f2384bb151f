#pragma once

#include <map>

#include "client/challenges/challenge_data.h"
#include "client/core/system_registry.h"
#include "common/messages/account.h"
#include "common/messages/activities.h"

// The controller of offers, lucky wheels and challenges: opens and redraws their windows. Its methods are defined by
// topic in payment/, activities/ and challenges/.
class ActivitySys : public TSingletonHotfix<ActivitySys>, public IGameSystem {
  public:
    void OnEnter() override;
    void Forget() override;

    // ---- Offers. The Show methods return false if an offer isn't open or can't be shown now.
    bool ShowFirstChargeView(bool isAutoPop);
    bool ShowLimitedChargeView(bool isAutoPop);
    bool ShowRemainChargeView(bool isAutoPop);
    bool ShowExtraGemView(bool isAutoPop);
    void ShowDailyOfferView();
    void RefreshRemainChargeView();
    bool CheckAutoShowFirstChargeView();
    bool CheckAutoShowExtraGemView();
    bool CheckAutoShowLimitedCharge();
    bool CheckAutoShowRemainCharge();
    // Whether each window may still open automatically. False once the window has been opened, until the log-out.
    bool isFirstViewShow = true, isLimitShow = true, isExtraViewShow = true, isRemainShow = true;
    // Whether the player allows these windows to open automatically. Stored on the device.
    bool showFirstView = true, showExtraGemView = true;
    void SetShowFirstView(bool isShow);
    void SetShowExtraGemView(bool isShow);

    // ---- The lucky wheel
    void OpenLotteryView(ELotteryType type);

    // ---- Challenges
    const std::map<EMatchType, E_ChallengeOrderType> matchMap = {
        {EMatchType::Mirror, E_ChallengeOrderType::MIRROR_CHALLENGE},
        {EMatchType::MysteryHero, E_ChallengeOrderType::MYSTERY_CHALLENGE},
        {EMatchType::ChooseHero, E_ChallengeOrderType::CHOOSE_CHALLENGE}};
    bool isFightOver = false, isWin = false;  // about the last fight; shown by the progress windows
    bool CheckShowChallengeType(E_ChallengeOrderType type);
    void ShowChallengeView();
    void RefreshChallengeView();
    void ShowEnterChallengeView(EChallengeType type);
    void ShowEnterChallengeView(EMatchType type);
    void ShowChallengeModeDesView(EChallengeType type);
    void ShowChallengeCopyModeDesView(EMatchType type);
    void ShowChallengeInfoView(EChallengeType type, bool isfightover, bool isWin);
    void ShowChallengeInfoView(EMatchType type, bool isfightover, bool isWin);
    void ShowChallengeWinView();

  private:
    // ---- payment/offer_windows.cpp
    void ListenForOffers();
    void ForgetOffers();
    bool MayOffer();
    void FightResultRspd(const GC_Fight_Result_Rspd& reply);
    void ActivityDataRspd(const GC_Activity_Data_Rspd& reply);
    void ActivityDayRewardRspd(const GC_Activity_DayReward_Rspd& reply);
    void ActivitySelectHeroRspd(const GC_Activity_SelectHero_Rspd& reply);
    void ActivityLimitedTimePackageResetRspd(const GC_Activity_LimitedTimePackageReset_Rspd& reply);
    void ActivityGemPackageBuyRspd(const GC_Activity_GemPackageBuy_Rspd& reply);
    void PayBalanceRspd(const GC_Pay_Balance_Rspd& reply);
    void UpdateRemainTime();
    bool m_hasWon = false;  // the player won the last fight and has left it

    // ---- activities/activity_sys.cpp
    void ListenForGifts();
    void ActivityGloryRoadReward(const GC_Activity_GloryRoadReward_Rspd& reply);
    void ActivityDailyGiftRewardRspd(const GC_Activity_DailyGiftReward_Rspd& reply);
    void AdEndRspd(const GC_Ad_End_Rspd& reply);

    // ---- challenges/challenge_windows.cpp
    void ListenForChallenges();
    void ActivityChallengeStartRspd(const GC_Activity_ChallengeStart_Rspd& reply);
    void ActivityChallengeReward(const GC_Activity_ChallengeReward_Rspd& reply);
    void GlobalChallengeStartRspd(const GC_Activity_GlobalChallengeStart_Rspd& reply);
    void GlobalChallengeRewardRspd(const GC_Activity_GlobalChallengeReward_Rspd& reply);
};
