#pragma once

#include <vector>

#include "client/ui/ui_window_base.h"
#include "ui_packages/BattleMainUI/UI_headItem.h"
#include "ui_packages/BattleMainUI/UI_HeadView.h"

struct HeadPortraitConfig;

// The player chooses a face and a frame among those he owns.
class HeadView : public UIWindowBase<BattleMainUI::UI_HeadView> {
  public:
    // Forgets a choice that wasn't confirmed.
    void RefreshView();

  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }
    void OnShown() override;

  private:
    // Faces and frames behave alike.
    struct Kind {
        std::vector<const HeadPortraitConfig*> owned;
        int selected = 0;
        int worn = 0;  // id
    };
    Kind* Tab();
    void OnLabelSelectedCtrlChange();
    void RendererItem(int index, BattleMainUI::UI_headItem& cell);
    void SetTopData();
    void OnOkBtnClick();
    const HeadPortraitConfig* GetHeadConfigByIndex(const Kind& kind) const;

    Kind m_avatars, m_frames;
};
