#pragma once

#include <vector>

#include "client/ui/ui_window_base.h"
#include "ui_packages/MsgBoxUI/UI_float_com.h"
#include "ui_packages/MsgBoxUI/UI_floatTipsUI.h"

// The window in which tips appear. It never catches taps.
class FloatTipsView : public UIWindowBase<MsgBoxUI::UI_floatTipsUI> {
  public:
    void ShowFloatingItem(const std::string& text);
    void ClearTipsItem();
    void MakeRoom();  // moves the tip away from a message box that has just opened
    bool IsTipShowing() const;

  protected:
    void OnInit() override;
    void OnShown() override;
    void onDestroy() override;

  private:
    using Item = MsgBoxUI::UI_float_com;
    void Step();
    void Play(Item* item, const std::string& text);
    void Vanish(Item* item);
    void Place(Item& item);

    engine::Ref<Item> tipItem;
    std::vector<Item*> FloatingShowItemList;  // unused tips of the queue
    engine::Routine ShowQueue();
};
