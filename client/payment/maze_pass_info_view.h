#pragma once

#include <vector>

#include "client/ui/ui_window_base.h"
#include "common/messages/rewards.h"
#include "ui_packages/ShopUI/UI_mazePassRewardItem.h"
#include "ui_packages/ShopUI/UI_mazePassView.h"

// Sells the season pass ("maze pass"), and lists the rewards that it adds to the free ones.
class MazePassInfoView : public UIWindowBase<ShopUI::UI_mazePassView> {
  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void SetData();
    void SetRewardList();
    void RewardRenderer(int index, ShopUI::UI_mazePassRewardItem& cell);

    std::vector<OneItem> itemArray;
};
