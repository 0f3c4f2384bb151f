#pragma once

#include <string>

#include "client/core/system_registry.h"
#include "engine/base/action.h"

// Drives the loading screen. Calls while it doesn't show are dropped.
class LoadingSys : public Singleton<LoadingSys>, public IGameSystem {
  public:
    engine::Event<> PictureClick, RightAgeClick;

    void OnEnter() override {}
    void ShowLoadingView();
    void SetLoadingValue(double value, bool isAni);  // percent
    void SetLoadingTips(const std::string& tips);
    // Makes room for the login windows, which lie above the picture.
    void HideLoadingInfo();
    void SetRightAgeBtnCtrl(bool isShow);
};
