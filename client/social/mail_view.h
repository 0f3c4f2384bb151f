#pragma once

#include <vector>

#include "client/ui/ui_window_base.h"
#include "ui_packages/MailUI/UI_mailItem.h"
#include "ui_packages/MailUI/UI_MailView.h"

// Lists all mails, those that need attention first.
class MailView : public UIWindowBase<MailUI::UI_MailView> {
  public:
    void RefreshView();

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void mailItemRenderer(int index, MailUI::UI_mailItem& cell);
    void onClickMailItem(int mailId);

    std::vector<int> dataKeys;  // the mails' ids, in the order of the list
};
