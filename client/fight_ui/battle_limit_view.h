#pragma once

#include "client/ui/ui_window_base.h"
#include "common/enums.h"
#include "ui_packages/BattleMainUI/UI_BattleLimtiView.h"

struct GC_Activity_Data_Rspd;

// Tells the player that fights give no more gold and runes today. They can fight anyway, and can switch off this
// notice for the day.
class BattleLimitView : public UIWindowBase<BattleMainUI::UI_BattleLimtiView> {
  public:
    // Sets the type of the fight that the player wants to start.
    void SetMatchType(EMatchType matchType);

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void SetData();
    void ActivityDataRspd(const GC_Activity_Data_Rspd& reply);
    void UpdateReaminTime();
    void OnBattleBtnClick();

    EMatchType m_matchType = EMatchType::Fight;
};
