#pragma once

#include <map>

#include "client/challenges/challenge_data.h"
#include "client/core/system_registry.h"
#include "common/messages/activities.h"

// Opens and redraws the windows of offers, the lucky wheel and challenges. Its methods stand by topic in payment/,
// activities/ and challenges/.
class ActivitySys : public TSingletonHotfix<ActivitySys>, public IGameSystem {
  public:
    void OnEnter() override;
    void Forget() override;

    // ---- Offers. False: it isn't open, or not now. Each opens by itself at most once a run.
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
    // Whether the player lets them open by themselves; the device keeps it.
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
    bool isFightOver = false, isWin = false;  // for the progress windows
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

    // ---- activities/activity_sys.cpp
    void ListenForGifts();

    // ---- challenges/challenge_windows.cpp
    void ListenForChallenges();
    void ActivityChallengeStartRspd(const GC_Activity_ChallengeStart_Rspd& reply);
    void ActivityChallengeReward(const GC_Activity_ChallengeReward_Rspd& reply);
    void GlobalChallengeStartRspd(const GC_Activity_GlobalChallengeStart_Rspd& reply);
    void GlobalChallengeRewardRspd(const GC_Activity_GlobalChallengeReward_Rspd& reply);
};
