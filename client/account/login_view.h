#pragma once

#include <optional>

#include "client/account/sdk_manager.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/AccountUI/UI_LoginView.h"

// The login window. It offers the logins of the native SDK once the player has accepted the terms.
class LoginView : public UIWindowBase<AccountUI::UI_LoginView> {
  public:
    // Shows the choice of logins. Called when there is no automatic login.
    void ShowContent(const std::string& reason);
    void AgreedProtocol();
    bool HasChoices() const;

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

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
    void UpdateTime();
    void LoginWithConsent(ELoginType type);

    Listening m_formListens;  // to the back key, while the phone login is open
    bool isSelectProtocol = false;
    std::optional<ELoginType> m_wanted;  // the login that the player chose before accepting the terms
};
