#pragma once

#include <vector>

#include "client/guide/guide_sys.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/heroes.h"
#include "ui_packages/BattleMainUI/UI_HeroUpTips.h"
#include "ui_packages/HeroUI/UI_heroitem.h"

// Reminds the player before a fight that heroes of the team can level up. New players level up all of them with one
// tap; others are led to the hero page.
class HeroUpTipsView : public UIWindowBase<BattleMainUI::UI_HeroUpTips>, public GuideTargets {
  public:
    // Returns a widget by its name, or a hero's card by its position.
    ui::Widget* GetGObject(const std::string& name) override;
    // Returns whether a hero of the team has enough cards for the next level.
    bool CheckHeroUpgrade() const;

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void RefreshUI();
    void TopRender(int index, HeroUI::UI_heroitem& card);
    void ShwoHeroCardVfx(int heroid);
    void ToBattle();
    void NormalToLeveupBtn();
    void LevelUpAllHeros();

    std::vector<int> m_CurViewHeros;  // ids of the heroes that can level up
};
