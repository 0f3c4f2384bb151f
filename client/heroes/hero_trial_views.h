#pragma once

#include "client/ui/ui_window_base.h"
#include "ui_packages/HeroUI/UI_HeroTrialView.h"
#include "ui_packages/HeroUI/UI_HeroTrialWinView.h"
#include "ui_packages/HeroUI/UI_trialItem.h"

// Lists the trials of a hero with their requirements and rewards, and starts the next one.
class HeroTrialView : public UIWindowBase<HeroUI::UI_HeroTrialView> {
  public:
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

// Shows the reward of a trial that the player has won. Then leads back to the list of trials.
class HeroTrialWinView : public UIWindowBase<HeroUI::UI_HeroTrialWinView> {
  protected:
    void OnInit() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void SetData();
};
