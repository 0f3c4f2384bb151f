#pragma once

#include <vector>

#include "client/core/singleton.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/rewards.h"
#include "ui_packages/Guild/UI_ScoreDetailView.h"

// Shows the contents of a tapped reward in a bubble below it.
class ScoreDetailController : public Singleton<ScoreDetailController> {
  public:
    std::vector<OneItem> items;
    void ShowRewardDetail(std::vector<OneItem> itemsList, engine::ui::Widget* GO);
};

class ScoreDetailView : public UIWindowBase<Guild::UI_ScoreDetailView> {
  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void SetItemData();
};
