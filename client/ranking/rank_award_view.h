#pragma once

#include <vector>

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_RankAward.h"

// What a rank of the road of cups brings: gold for arriving, and the chests that are won from there on.
class RankAwardView : public UIWindowBase<BattleMainUI::UI_RankAward> {
  public:
    void SetInfo(int rank);

  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }
    void OnShown() override;

  private:
    void SetChestInfo(const std::vector<int>& chestIds);
};
