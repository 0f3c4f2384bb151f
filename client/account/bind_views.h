#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/AccountUI/UI_BindView.h"
#include "ui_packages/BattleMainUI/UI_BindAccount.h"
#include "ui_packages/BattleMainUI/UI_BindeTips.h"

// The lobby's prompt to bind the account to the platform's login.
class BindAccountView : public UIWindowBase<BattleMainUI::UI_BindAccount> {
  public:
    BindAccountView() { CloseOnEscape(); }

  protected:
    void OnShown() override;

  private:
    void Bind();
};

// Binding by phone number or messenger, from the settings.
class BindView : public UIWindowBase<AccountUI::UI_BindView> {
  public:
    BindView() { CloseOnEscape(); }

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void OnPhoneInput();
    void OnVerificationCodeInput();
    void OnSendVerificationCodeBtnClick();
    void OnLoginBtnClick();
    void OnWechatBtnClick();
};

// The platform login belongs to another account already: the player may go on as that one.
class BindeTipsView : public UIWindowBase<BattleMainUI::UI_BindeTips> {
  public:
    BindeTipsView() { CloseOnEscape(); }

  protected:
    void OnShown() override;

  private:
    void Bind();
};
