#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/HeroUI/UI_HeroTrialView.h"
#include "ui_packages/HeroUI/UI_HeroTrialWinView.h"
#include "ui_packages/HeroUI/UI_trialItem.h"

// The ladder of one hero's trials: what each asks and brings, and the way into the next one.
class HeroTrialView : public UIWindowBase<HeroUI::UI_HeroTrialView> {
  public:
    HeroTrialView() { CloseOnEscape(); }
    void SetHeroId(int heroId);

  protected:
    void OnInit() override;

  private:
    void Refresh();
    void ItemRenderer(int index, HeroUI::UI_trialItem& item);
    void PlayItemListAnim();
    void OnStartTrialClick();

    int _heroId = 0;
};

// A trial is won: its reward, and back to the ladder.
class HeroTrialWinView : public UIWindowBase<HeroUI::UI_HeroTrialWinView> {
  public:
    HeroTrialWinView() { CloseOnEscape(); }

  protected:
    void OnInit() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void SetData();
};
