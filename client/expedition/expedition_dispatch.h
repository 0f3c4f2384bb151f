#pragma once

#include "client/expedition/expedition_proxy.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionDispatchView.h"

// The wagon to one errand: who goes along, whether they are strong enough, and who of the guild lends a hand.
class ExpeditionDispatchView : public UIWindowBase<ExpeditionUI::UI_ExpeditionDispatchView> {
  public:
    void RefreshView();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void SetErrand(const ExpeditionData& errand);
    void SetTeamInfo(const ExpeditionData& errand);
    void SetAssistInfo(const ExpeditionData& errand);
    void CloseView();
    void OnQuictSelectBtnClick();
    void OnDispatchBtnClick();
    void OnAssistBtnClick();
};
