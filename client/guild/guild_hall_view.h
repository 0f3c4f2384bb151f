#pragma once

#include <string>

#include "client/lobby/main_view.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/guild.h"
#include "ui_packages/Guild/UI_chatitem.h"
#include "ui_packages/Guild/UI_eventItem.h"
#include "ui_packages/Guild/UI_Guild_HallUI.h"

// The main page of the player's guild, with a button for each guild feature, the chat and the latest events.
class GuildHallView : public UIWindowBase<Guild::UI_Guild_HallUI>, public LobbyPage {
  public:
    void RefreshUI();
    void CrossMovie(MovieType type) override;

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void SetInfo();
    void ShowWall();
    void EventTypeUI(int index, ui::Component& row);
    void EventRender(const GuildEvent& event, Guild::UI_eventItem& row);
    void chatRender(const GuildEvent& event, Guild::UI_chatitem& row);
    std::string GetColorString(int index);
    void OpenTeamBattle();
    void SendChat();
    void ClearChat();
    void EventListDataRspd(const GC_Guild_EventList_Rspd& reply);
    void ChatDataRspd(const GC_Guild_Chat_Rspd& reply);
    void OnSwipeGesture(engine::Vec2 way);

    int m_lastSeen = 0;  // id of the newest event that has been shown
    std::string m_said;  // the chat message that is being sent
};
