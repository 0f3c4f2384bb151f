#pragma once

#include <array>

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_RuneBoxTipsUI.h"
#include "ui_packages/BattleMainUI/UI_RuneBoxUI.h"

namespace engine {
class Animator;
}

// A chest that the player pays with runes: he wakes it up, upgrades it and opens it, and after a while there is a new
// one.
class RuneBoxView : public UIWindowBase<BattleMainUI::UI_RuneBoxUI> {
  public:
    void RefreshUI();
    void ChestLevelUpVfx(bool isBest);
    // There is something to do: it is awake, or the player has the runes to wake it.
    static bool HasNews();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void UpdateTime();
    void LoadChest();
    void SetChestState();
    engine::Ref<engine::Animator> m_BoxObj;
    int m_shownChest = 0;
};

// What a step of the rune box costs. Missing runes can be had for gems.
class RuneBoxTipsView : public UIWindowBase<BattleMainUI::UI_RuneBoxTipsUI> {
  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }
    void OnShown() override;

  private:
    void Pay();
    std::array<int, 4> m_needs{};  // green, red, blue, yellow
};
