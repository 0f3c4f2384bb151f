#pragma once

#include "client/lobby/main_view.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/heroes.h"
#include "ui_packages/TalentUI/UI_TalentItem.h"
#include "ui_packages/TalentUI/UI_TalentView.h"

struct TalentConfig;

// The talents, in three trees that grow upwards. The window slides in over the hero page, and out again.
class TalentView : public UIWindowBase<TalentUI::UI_TalentView>, public LobbyPage {
  public:
    void CrossMovie(MovieType type) override;

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void RefreshView();
    void TagChange();
    void SetTalentData();
    void ShowTalent(const TalentConfig& row);
    void OnTatlenClick(int cell);
    void SetDetailInfo();
    void OnUpgradeClick();
    void OnResetClick();
    void OnSwipeGesture(engine::Vec2 way);
    void Back();
    void Learnt(const GC_Talent_LevelUp_Rspd& reply);

    int currentSelectIndex = 0;                // cell in the grid, from 0
    const TalentConfig* m_selected = nullptr;  // the talent in this cell
};
