#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/common/UI_account.h"

// A login with only a user id, for developers. It works only on a server that was started for tests.
class LoginServerView : public UIWindowBase<common::UI_account> {
  protected:
    void OnShown() override;

  private:
    void loginbtnonclick();
};
