#pragma once

#include <functional>
#include <string>

#include "client/core/system_registry.h"
#include "common/messages/account.h"

// Plays rewarded adverts for all features. Requests an id from the server, lets the native SDK play the advert, and
// tells the server when it was watched. The feature then reacts to GC_Ad_End_Rspd. After each advert, the player has to
// wait a while.
class GameAdManager : public Singleton<GameAdManager>, public IGameSystem {
  public:
    static std::string NameOf(EAdType type);

    int chestIndex = 0;  // the chest slot of the advert, set by the caller; ignored by other adverts

    void OnEnter() override { AddListeners(); }
    void playAdReward(EAdType type, int fight);
    void StopCoolTime() { dis.stop(); }

  private:
    void AddListeners();
    void onRewardAdReady();
    void onRewardAdPlayStart();
    void onRewardAdPlayEnd();
    void onRewardAdPlayFailed(const std::string& error);
    void onRewardAdClosed();
    void onReward();
    void onPlayAd();
    void onShowLoadTips();
    void AdStartRspd(const GC_Ad_Start_Rspd& reply);
    void AdEndRspd(const GC_Ad_End_Rspd& reply);
    void ShowCoolTime();
    engine::Routine CoolDown();

    engine::RoutineHandle dis;
    std::string adId;
    EAdType adType = EAdType::FreeChest;
    std::string fightId;
    bool isAdLoaded = false;
    int cooltime = 0;  // seconds until the next advert can be played
};

// A dialog that offers to pay gems or to watch an advert. The feature passes a callback for each choice.
class AdBoxController : public Singleton<AdBoxController> {
  public:
    std::string _title, _content, _price;
    std::function<void()> _okBtnClick, _adBtnClick;

    void ShowAdBox(const std::string& title, const std::string& content, const std::string& price,
                   std::function<void()> okBtnClick, std::function<void()> adBtnClick);
};
