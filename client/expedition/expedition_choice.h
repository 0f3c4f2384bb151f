#pragma once

#include <vector>

#include "client/expedition/expedition_proxy.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/ExpeditionUI/UI_AssistPlayerItem.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionAssistView.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionHeroView.h"
#include "ui_packages/ExpeditionUI/UI_ExpeditionQuickDispatchView.h"
#include "ui_packages/ExpeditionUI/UI_HeroCom.h"
#include "ui_packages/ExpeditionUI/UI_QuickDispatchItem.h"

// Lets the player choose the team for an expedition. Shows the heroes in four columns, one for each colour. A tap
// changes the team immediately.
class ExpeditionHeroView : public UIWindowBase<ExpeditionUI::UI_ExpeditionHeroView> {
  public:
    void UpdateUI();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    // Returns null if this colour has fewer heroes than another one.
    HeroRef GetHeroInfoByListIndex(int index) const;
    void HeroItemRender(int index, ExpeditionUI::UI_HeroCom& card);
    void SelectHero(const HeroRef& hero);
    void UpdateRemainTime();

    std::vector<std::vector<HeroRef>> m_queues;  // green, red, blue, yellow
};

// Lets the player choose a hero of a guild member as a helper. The choice counts when the player confirms it.
class ExpeditionAssistView : public UIWindowBase<ExpeditionUI::UI_ExpeditionAssistView> {
  public:
    void RefreshView();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void AssistPlayerItemRenderer(int index, ExpeditionUI::UI_AssistPlayerItem& row);
    void SetHeroInfoView(ExpeditionUI::UI_HeroCom& card, const HeroRef& hero, int index);
    void OnHeroItemClick(const HeroRef& hero, int index);
    void UpdateRemainTime();
    void OnOkBtnClick();

    std::string tempUid, tempNickName;
    HeroRef tempHeroData;  // null: no helper
};

// Shows all chosen teams before they leave together.
class ExpeditionQuickDispatchView : public UIWindowBase<ExpeditionUI::UI_ExpeditionQuickDispatchView> {
  public:
    void RefreshView();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void DispatchItemRenderer(int index, ExpeditionUI::UI_QuickDispatchItem& row);
    std::vector<ExpeditionRef> dispatchList;
};
