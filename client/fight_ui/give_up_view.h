#pragma once

#include "client/ui/ui_window_base.h"
#include "engine/scene/routine.h"
#include "ui_packages/pvpplay/UI_GiveUpUI.h"

// The menu of a fight: give up, or send an emote or a phrase.
class GiveUpView : public UIWindowBase<pvpplay::UI_GiveUpUI> {
  public:
    // Enables the button to give up, in the player's own turns from the second round on.
    void SetBtnState();

  protected:
    void OnInit() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void ShowPanel(bool open);
    void TogglePanel();
    void ToggleChat();
    void FillLists();
    void OnGiveupBtnClick();
    bool IsTooLate() const;
    void SureGiveUp();
    void Send(int messageId);
    engine::Routine ReduceTime();

    Listening m_menuListens;  // to the back key, while the menu is open
    bool m_CanSendEmo = true;
};
