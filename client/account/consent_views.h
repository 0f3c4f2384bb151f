#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/AccountUI/UI_PolicyLoginView.h"
#include "ui_packages/AccountUI/UI_PrivacyPolicyView.h"
#include "ui_packages/AccountUI/UI_ProtocolView.h"
#include "ui_packages/AccountUI/UI_RightAgeView.h"

// Consent before the first login on a device. Refusing ends the app.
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

// Consent after the login: the lobby opens once it is given.
class PolicyLoginView : public UIWindowBase<AccountUI::UI_PolicyLoginView> {
  public:
    void ArgeePolicy();
    // The back key returns to the ways to log in, for who has just chosen one of them.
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

// The text of the agreement; its OK ticks the consent below it.
class ProtocolView : public UIWindowBase<AccountUI::UI_ProtocolView> {
  public:
    ProtocolView() { CloseOnEscape(); }
    void SetProtocolType(int type);

  protected:
    void AddListeners() override;

  private:
    void OnOkBtnClick();
};

// For which ages the game is rated.
class RightAgeView : public UIWindowBase<AccountUI::UI_RightAgeView> {
  public:
    RightAgeView() { CloseOnEscape(); }

  protected:
    void OnInit() override;
    void OnShown() override;
};
