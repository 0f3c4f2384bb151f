#pragma once

#include <string>

#include "client/core/system_registry.h"
#include "engine/base/action.h"

// Controls the loading screen. While it is closed, the calls that change it have no effect.
class LoadingSys : public Singleton<LoadingSys>, public IGameSystem {
  public:
    engine::Event<> PictureClick, RightAgeClick;

    void OnEnter() override {}
    void ShowLoadingView();
    void SetLoadingValue(double value, bool isAni);  // percent
    void SetLoadingTips(const std::string& tips);
    // Hides the progress and the texts, so that the login windows can open above the picture.
    void HideLoadingInfo();
    void SetRightAgeBtnCtrl(bool isShow);
};
