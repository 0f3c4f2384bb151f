#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionHelpView.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionItem.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionLevelUpView.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionLvInfoItem.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionView.h"

// The list of errands as a window of its own, for scripts. Players have it on the page of tasks.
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

// What the level of expeditions brings now, what the next one will, and the way there.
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

// The rules.
class ExpeditionHelpView : public UIWindowBase<ExpeditionUI::UI_ExpeditionHelpView> {
  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
};
