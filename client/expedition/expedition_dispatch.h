#pragma once

#include "client/expedition/expedition_proxy.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionDispatchView.h"

// Prepares one expedition: shows the team, whether it is strong enough, and the helper from the guild.
class ExpeditionDispatchView : public UIWindowBase<ExpeditionUI::UI_ExpeditionDispatchView> {
  public:
    void RefreshView();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void SetErrand(const ExpeditionData& expedition);
    void SetTeamInfo(const ExpeditionData& expedition);
    void SetAssistInfo(const ExpeditionData& expedition);
    void CloseView();
    void OnQuictSelectBtnClick();
    void OnDispatchBtnClick();
    void OnAssistBtnClick();
};
