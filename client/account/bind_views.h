#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/AccountUI/UI_BindView.h"
#include "ui_packages/BattleMainUI/UI_BindAccount.h"
#include "ui_packages/BattleMainUI/UI_BindeTips.h"

// A dialog in the lobby that suggests binding the account to a platform login.
class BindAccountView : public UIWindowBase<BattleMainUI::UI_BindAccount> {
  protected:
    void OnInit() override;

  private:
    void Bind();
};

// Binds the account to a phone number or a chat account. Opened from the settings.
class BindView : public UIWindowBase<AccountUI::UI_BindView> {
  protected:
    void OnInit() override;
    void AddListeners() override;

  private:
    void OnPhoneInput();
    void OnVerificationCodeInput();
    void OnSendVerificationCodeBtnClick();
    void OnLoginBtnClick();
    void OnWechatBtnClick();
};

// Shown if the chosen platform login is bound to another account. The player may switch to that account.
class BindeTipsView : public UIWindowBase<BattleMainUI::UI_BindeTips> {
  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void Bind();
};
