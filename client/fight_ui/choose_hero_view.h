#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/pvpplay/UI_ChooseHeroUI.h"

// The draft of heroes before some fights.
class ChooseHeroView : public UIWindowBase<pvpplay::UI_ChooseHeroUI> {
  public:
    void RefreshUI();
    // Shows the player's own pick, slot 1 to 4, and asks for the draft again.
    void ChooseResultCallBack(int whitch);
    // The draft is over.
    void StopDataRqstCor();
};
