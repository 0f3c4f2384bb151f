#pragma once

#include <vector>

#include "client/guide/guide_sys.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/heroes.h"
#include "ui_packages/BattleMainUI/UI_HeroUpTips.h"
#include "ui_packages/HeroUI/UI_heroitem.h"

// Before a fight: somebody in the team could be stronger. New players raise them all with one tap, others go to their
// heroes.
class HeroUpTipsView : public UIWindowBase<BattleMainUI::UI_HeroUpTips>, public GuideTargets {
  public:
    HeroUpTipsView() { CloseOnEscape(); }
    // A part by its name, or a card by its place.
    ui::Widget* GetGObject(const std::string& name) override;
    // Somebody in the team has the cards for his next level.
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
    void Refused(const GC_Hero_LevelUpList_Rspd& reply);

    std::vector<int> m_CurViewHeros;  // who has enough cards
};
