#pragma once

#include <string>

#include "client/ui/ui_window_base.h"
#include "ui_packages/Guild/UI_Guild_GoldLevelUpUI.h"
#include "ui_packages/Guild/UI_Guild_GoldUI.h"

// The player's gold mine: what lies in the cart, what comes in an hour, and what the next level takes.
class GuildGoldView : public UIWindowBase<Guild::UI_Guild_GoldUI> {
  public:
    void RefreshUI();
    void LevelUp();
    // For scripts: the next level for this much gold, without the question about its runes.
    void OnClickLevelUp(int gold);

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void SetGoldCarData();
    void SetUpgradData();
    bool SetRuneCount(ui::TextField* text, int needCount, int count);  // whether they are enough
    void ShowAdvert();
    std::string m_levelUpTitle;
};

// Asks before the mine grows, and offers what is missing.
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
