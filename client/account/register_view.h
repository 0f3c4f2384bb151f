/*
 * Declares the registration window, whose consent is toggled by the player's click or set from
 * outside through AgreedProtocol.
 */
#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/AccountUI/UI_RegisterView.h"

class RegisterView : public UIWindowBase<AccountUI::UI_RegisterView> {
  public:
    void AgreedProtocol();

  protected:
    void AddListeners() override;

  private:
    void CheckAccountInputSize();
    void CheckPasswordInputSize();
    void CheckRegisterBtnState();
    void OnRegisterBtnClick();
    void OnSelectBtnClick();
    void ShowConsent(bool isSelectProtocol);
};
