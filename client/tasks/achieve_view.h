#pragma once

#include <vector>

#include "client/ui/ui_window_base.h"
#include "common/messages/tasks.h"
#include "ui_packages/AchieveUI/UI_achieveItem.h"
#include "ui_packages/AchieveUI/UI_AchievementUI.h"

// The achievements window. Each row is a chain, such as winning 5, 20 and 50 fights, and shows its current achievement.
class AchieveView : public UIWindowBase<AchieveUI::UI_AchievementUI> {
  public:
    void RefreshUI();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void RewardRspd(const GC_Achievement_Reward_Rspd& reply);
    void AchieveRender(int index, AchieveUI::UI_achieveItem& shelf);
    void OfferLevelGifts(AchieveUI::UI_achieveItem& shelf);
    void ShowGlow(AchieveUI::UI_achieveItem& shelf, bool isCollected);

    std::vector<AchievementItem> m_shown;
};
