#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/AccountUI/UI_PolicyLoginView.h"
#include "ui_packages/AccountUI/UI_PrivacyPolicyView.h"
#include "ui_packages/AccountUI/UI_ProtocolView.h"
#include "ui_packages/AccountUI/UI_RightAgeView.h"

// Asks for consent to the privacy policy before the first login on a device. Refusing closes the game.
class PrivacyPolicyView : public UIWindowBase<AccountUI::UI_PrivacyPolicyView> {
  protected:
    void AddListeners() override;
    void OnShown() override;

  private:
    void OnAgreeBtnClick();
    void OnNotAgreeBtnClick();
    void OnAgreeLocationClick();
    void OnClickLink(const std::string& target);
};

// Asks for consent to the terms after the login. The lobby opens once it is given.
class PolicyLoginView : public UIWindowBase<AccountUI::UI_PolicyLoginView> {
  public:
    void ArgeePolicy();
    // Makes the back key return to the choice of logins. Called if the player has chosen a login before this window.
    void LeadBack();

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void OnLoginBtnClick();
    void OnAgreePolicyCtrlChanged();
    void Return();
    void ShowProtocol();
    bool isSelectProtocol = false;
};

// Shows the text of the agreement. Its OK button also ticks the consent box in the window below.
class ProtocolView : public UIWindowBase<AccountUI::UI_ProtocolView> {
  public:
    void SetProtocolType(int type);

  protected:
    void AddListeners() override;

  private:
    void OnOkBtnClick();
};

// Shows for which ages the game is rated.
class RightAgeView : public UIWindowBase<AccountUI::UI_RightAgeView> {
  protected:
    void OnInit() override;
    void OnShown() override;
};
