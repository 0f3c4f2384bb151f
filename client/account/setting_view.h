#pragma once

#include "client/ui/ui_window_base.h"
#include "common/messages/account.h"
#include "ui_packages/SettingUI/UI_languageItem.h"
#include "ui_packages/SettingUI/UI_SettingUI.h"

// The settings. The window has four pages: switches and account, languages, new name, gift code.
class SettingView : public UIWindowBase<SettingUI::UI_SettingUI> {
  public:
    void RefreshView();
    void OpenChangeNameUI();
    // Closes the window after the server has accepted a new name or a gift code, unless the player has turned to
    // another page or changed the text since they sent it.
    void CloseAfter(const std::string& sentText);

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void ShowSettingMianView();
    void ShowNameAndPrice();
    void SetItems();
    void SetOn_Off(SettingUI::UI_settingItem* item, bool On);
    void SwitchSound();
    void SwitchMusic();
    void SwitchEnergy();
    void ClickConnectGooglePlay();
    void ClickChangeLanguage();
    void LanguegeItemRenderer(int index, SettingUI::UI_languageItem& row);
    void ClickChangeName();
    void NameInoutChange();
    void ClickChangeNameOkBtn();
    void ClickCodeReward();
    void CodeInputChange();
    void ClickCodeRewardOkBtn();
    void OnLoginOutClick();
    void UserBindingRspd(const GC_User_Binding_Rspd& reply);
};
