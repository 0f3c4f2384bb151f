#pragma once

#include <optional>

#include "client/account/sdk_manager.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/AccountUI/UI_LoginView.h"

// The login window: ways to log in through the native SDK, with the consent that they need.
class LoginView : public UIWindowBase<AccountUI::UI_LoginView> {
  public:
    // The choices show when nobody logs in by itself.
    void ShowContent(const std::string& reason);
    void AgreedProtocol();
    bool HasChoices() const;

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void CheckAccountInputSize();
    void CheckPasswordInputSize();
    void CheckLoginBtnState();
    void OnLoginBtnClick();
    void OnGuestBtnClick();
    void OnWechatBtnClick();
    void OnAppleLoginBtnClick();
    void OnAccountLoginTitleClick();
    void OnPhoneLoginTitleClick();
    void OnPhoneLoginClick();
    void OnReturnBtnClick();
    void OnPhoneInput();
    void OnVerificationCodeInput();
    void OnSendVerificationCodeBtnClick();
    void OnPhoneLoginBtnClick();
    void OnSelectBtnClick();
    void OnProtocolTxtClick();
    void UpdateTime();
    void LoginWithConsent(ELoginType type);

    Listening m_formListens;  // to the back key, while the form for phone or account lies over the choices
    bool isSelectProtocol = false;
    std::optional<ELoginType> m_wanted;  // asked for last, before the tick
};
