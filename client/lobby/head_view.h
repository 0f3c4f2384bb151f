#pragma once

#include <vector>

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_headItem.h"
#include "ui_packages/BattleMainUI/UI_HeadView.h"

struct HeadPortraitConfig;

// Lets the player choose an avatar and a frame from those they own.
class HeadView : public UIWindowBase<BattleMainUI::UI_HeadView> {
  public:
    // Also resets a choice that the player hasn't confirmed.
    void RefreshView();

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    // The avatars or the frames that the player can choose from.
    struct Kind {
        std::vector<const HeadPortraitConfig*> owned;
        int selected = 0;
        int worn = 0;  // id of the one in use
    };
    Kind* Tab();
    void OnLabelSelectedCtrlChange();
    void RendererItem(int index, BattleMainUI::UI_headItem& cell);
    void SetTopData();
    void OnOkBtnClick();
    const HeadPortraitConfig* GetHeadConfigByIndex(const Kind& kind) const;

    Kind m_avatars, m_frames;
};
