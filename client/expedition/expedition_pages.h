#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionHelpView.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionItem.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionLevelUpView.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionLvInfoItem.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionView.h"

// The list of expeditions as a separate window. Only scripts open it; players have the list in a tab of the tasks page.
class ExpeditionView : public UIWindowBase<ExpeditionUI::UI_ExpeditionView> {
  public:
    void RefreshView();
    void PlayItemListAnim();
    void ShowLvUpVfx();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void ExpeditionTaskRender(int index, ExpeditionUI::UI_ExpeditionItem& row);
    void UpdateRemainTime();
};

// Shows what the expedition level offers now, what the next one will offer, and how far away it is.
class ExpeditionLevelUpView : public UIWindowBase<ExpeditionUI::UI_ExpeditionLevelUpView> {
  public:
    void SetData();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void SetLevelInfo(ExpeditionUI::UI_ExpeditionLvInfoItem& panel, int level);
};

class ExpeditionHelpView : public UIWindowBase<ExpeditionUI::UI_ExpeditionHelpView> {
  protected:
    void OnInit() override;
    void OnShown() override;
};
