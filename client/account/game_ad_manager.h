#pragma once

#include <functional>
#include <string>

#include "client/core/system_registry.h"
#include "common/messages/account.h"

// Rewarded adverts for all features: asks the server for an id, lets the native SDK play, tells the server when the
// reward is earned. Features react to the server's end reply. Between two adverts lies a cool-down.
class GameAdManager : public Singleton<GameAdManager>, public IGameSystem {
  public:
    static std::string NameOf(EAdType type);

    int chestIndex = 0;  // set by callers whose advert is for a chest slot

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
    int cooltime = 0;  // seconds left
    bool cd = false;   // the box that shows them is open
};

// Offers a price in gems or an advert, with the feature's own actions.
class AdBoxController : public Singleton<AdBoxController> {
  public:
    std::string _title, _content, _price;
    std::function<void()> _okBtnClick, _adBtnClick;

    void ShowAdBox(const std::string& title, const std::string& content, const std::string& price,
                   std::function<void()> okBtnClick, std::function<void()> adBtnClick);
};
