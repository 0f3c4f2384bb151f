#pragma once

#include <array>

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_RuneBoxTipsUI.h"
#include "ui_packages/BattleMainUI/UI_RuneBoxUI.h"

namespace engine {
class Animator;
}

// The rune box, a chest that costs runes. The player wakes it up, can upgrade it, and opens it. Some time later there
// is a new one.
class RuneBoxView : public UIWindowBase<BattleMainUI::UI_RuneBoxUI> {
  public:
    void RefreshUI();
    void ChestLevelUpVfx(bool isBest);
    // Returns whether the player can open the box or has the runes to wake it up.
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

// Asks the player to pay runes to wake up or upgrade the box. Missing runes can be bought with gems.
class RuneBoxTipsView : public UIWindowBase<BattleMainUI::UI_RuneBoxTipsUI> {
  public:
    // Shows the present price. Closes the window if the box can't be woken up or upgraded any more.
    void RefreshUI();

  protected:
    void OnInit() override;
    void OnShown() override { RefreshUI(); }

  private:
    void Pay();
    std::array<int, 4> m_needs{};  // green, red, blue, yellow
};
