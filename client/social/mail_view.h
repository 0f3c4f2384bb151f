#pragma once

#include <vector>

#include "client/ui/ui_window_base.h"
#include "ui_packages/MailUI/UI_mailItem.h"
#include "ui_packages/MailUI/UI_MailView.h"

// The letter box: all letters, those that want the player on top.
class MailView : public UIWindowBase<MailUI::UI_MailView> {
  public:
    void RefreshView();

  protected:
    void OnInit() override;
    void AddListeners() override { CloseOnEscape(); }
    void OnShown() override;

  private:
    void mailItemRenderer(int index, MailUI::UI_mailItem& letter);
    void onClickMailItem(int mailId);

    std::vector<int> dataKeys;  // the letters' ids, as they stand in the list
};
