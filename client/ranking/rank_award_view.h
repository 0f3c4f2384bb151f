#pragma once

#include <vector>

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_RankAward.h"

// The rewards of a rank: gold for reaching it, and the chests that can be won from then on.
class RankAwardView : public UIWindowBase<BattleMainUI::UI_RankAward> {
  public:
    void SetInfo(int rank);

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void SetChestInfo(const std::vector<int>& chestIds);
};
