#pragma once

#include <string>
#include <vector>

#include "client/ui/ui_window_base.h"
#include "common/messages/guild.h"
#include "ui_packages/Guild/UI_GuildInfoUI.h"
#include "ui_packages/Guild/UI_memberItem.h"

// Details of a guild: its rules, its members, and the buttons to join or leave.
class GuildInfoView : public UIWindowBase<Guild::UI_GuildInfoUI> {
  public:
    void SetGuildInfo();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void ShowWays();
    void memberRender(int index, Guild::UI_memberItem& row);
    void OpenMember(int index);
    void Join();
    void LevelGuild();  // leaves the guild
    void GuildDataRspd(const GC_Guild_Data_Rspd& reply);
    void GuildInfoRspd(const GC_Guild_DetailData_Rspd& reply);
    void EnterDataRspd(const GC_Guild_Enter_Rspd& reply);

    std::vector<GuildMember> m_MemberList;  // most cups first
    std::string m_exitText;                 // title of the exit button while the guild has other members
    std::string m_joinText;                 // title of the join button before the player asks to join
};
