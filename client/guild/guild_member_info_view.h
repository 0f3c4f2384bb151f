/*
 * Shows one player's details, taken from GuildProxy, with the actions that the viewer's job
 * permits.
 */
#pragma once

#include <string>

#include "client/ui/ui_window_base.h"
#include "common/messages/guild.h"
#include "ui_packages/Guild/UI_Guild_MemberInfoUI.h"
#include "ui_packages/Guild/UI_heroitem.h"

// Defined in guild_proxy.h. This header uses it by reference, so the declaration is enough.
struct GuildMemberInfo;

// Details of another player, with buttons for what the viewer's job in the guild allows.
class GuildMemberInfoView : public UIWindowBase<Guild::UI_Guild_MemberInfoUI> {
  public:
    void SetCurMemberID(const std::string& userid);
    void SetInfo();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void ShowPlayer(const GuildMemberInfo& player);
    void ShowLastSeen(int onlineTime);
    void ButtonControl(const GuildMemberInfo& player);
    void HideButtons();
    void Impeach();
    void HeroRender(int index, Guild::UI_heroitem& card);
    void GuildMemberInfoRspd(const GC_User_DetailData_Rspd& reply);
    void GuildDataRspd(const GC_Guild_Data_Rspd& reply);

    // The player the window is meant to show. SetInfo compares it with CurMemberInfo.userId and
    // draws nothing if they differ.
    std::string m_useID;
};
