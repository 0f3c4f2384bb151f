#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/LoadingUI/UI_loadingUI.h"

// The loading screen: picture, progress, version, age rating. It stays until the lobby opens.
class LoadingView : public UIWindowBase<LoadingUI::UI_loadingUI> {
  public:
    void SetProgressBarValue(double value, bool isAni);
    void SetProgressBarValue(double value) { SetProgressBarValue(value, false); }
    void SetTipsText(const std::string& tips);
    void HideInfo();
    void SetRightAgeBtnCtrl(bool isShow);

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void OnBgClick();
    void ShowPercent(double value);
};
