#pragma once

#include <string>

#include "client/ui/ui_window_base.h"
#include "ui_packages/Guild/UI_Guild_GoldLevelUpUI.h"
#include "ui_packages/Guild/UI_Guild_GoldUI.h"

// Shows the player's gold mine: the gold to collect, the gold per hour, and what the next level costs.
class GuildGoldView : public UIWindowBase<Guild::UI_Guild_GoldUI> {
  public:
    void RefreshUI();
    void LevelUp();
    // For scripts: levels up the mine for this much gold, without a check of the runes.
    void OnClickLevelUp(int gold);

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void SetGoldCarData();
    void SetUpgradData();
    bool SetRuneCount(ui::TextField* text, int needCount, int count);  // returns whether there are enough runes
    void ShowAdvert();
    std::string m_levelUpTitle;
};

// Asks the player to confirm the mine's next level, and offers to buy missing runes and gold.
class GuildGoldLevelUpView : public UIWindowBase<Guild::UI_Guild_GoldLevelUpUI> {
  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void SetUpgradData();
    bool SetRuneCount(ui::TextField* text, int needCount, int count);
    void OnActiveClick();
    void OnClickLevelUp(int gold);
};
