#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/pvpplay/UI_GiveUpUI.h"

// The menu of a running fight: surrender, emotes and phrases.
class GiveUpView : public UIWindowBase<pvpplay::UI_GiveUpUI> {
  public:
    void SetBtnState();
};
