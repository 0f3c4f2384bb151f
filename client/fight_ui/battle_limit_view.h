#pragma once

#include "client/ui/ui_window_base.h"
#include "common/enums.h"
#include "ui_packages/BattleMainUI/UI_BattleLimtiView.h"

struct GC_Activity_Data_Rspd;

// Fights bring no more gold and runes today. The player may fight on, and may ask not to be told again today.
class BattleLimitView : public UIWindowBase<BattleMainUI::UI_BattleLimtiView> {
  public:
    BattleLimitView() { CloseOnEscape(); }
    // The fight that was stopped.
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
