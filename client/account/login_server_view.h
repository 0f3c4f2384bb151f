#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/common/UI_account.h"

// Login with a bare user id, for developers. Only a server started for tests lets anybody in this way.
class LoginServerView : public UIWindowBase<common::UI_account> {
  protected:
    void OnShown() override;

  private:
    void loginbtnonclick();
};
