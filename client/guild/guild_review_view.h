#pragma once

#include <string>

#include "client/ui/ui_window_base.h"
#include "common/messages/guild.h"
#include "ui_packages/Guild/UI_Guild_ReviewUI.h"
#include "ui_packages/Guild/UI_joinRqstItem.h"

// For the guild's officers: the text to find new members, and the requests to join.
class GuildReviewView : public UIWindowBase<Guild::UI_Guild_ReviewUI> {
  public:
    void RefreshUI();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void SwitchViewType(int type);
    void Publish();
    void RecruitInputOnChanged();
    void UpdateTime();
    void AuditListRender(int index, Guild::UI_joinRqstItem& row);
    std::string ChangeTimeTo(int time);
    void AuditRspd(const GC_Guild_Audit_Rspd& reply);
    void ApplyListRspd(const GC_Guild_ApplyList_Rspd& reply);

    bool m_isNew = true;  // the requests to join haven't arrived yet
};
