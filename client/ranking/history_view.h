#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_History.h"
#include "ui_packages/BattleMainUI/UI_historyView.h"

// The player's last fights: both teams, the winner, and the cups won or lost.
class HistoryView : public UIWindowBase<BattleMainUI::UI_historyView> {
  public:
    void Refresh();

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void RendererItem(int index, BattleMainUI::UI_History& row);
};
