#pragma once

#include "client/lobby/main_view.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/guild.h"
#include "ui_packages/Guild/UI_Guild_LockUI.h"
#include "ui_packages/Guild/UI_GuildUI.h"
#include "ui_packages/Guild/UI_recruitItem.h"
#include "ui_packages/Guild/UI_searchGuildItem.h"

// All guilds, and those that look for people: the tab's page for who is in none. Members may look on, too.
class GuildView : public UIWindowBase<Guild::UI_GuildUI>, public LobbyPage {
  public:
    // 0: all; 1: those with room.
    void SwitchViewType(int index);
    void SetSearchResult();
    void CrossMovie(MovieType type) override;

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void Search();
    void SearchTextChanged();
    void searchRender(int index, Guild::UI_searchGuildItem& row);
    void RecruitRender(int index, Guild::UI_recruitItem& row);
    void SearchDataRspd(const GC_Guild_List_Rspd& reply);
    void OnSwipeGesture(engine::Vec2 way);
};

// The same tab before the player's rank opens it.
class GuildLockView : public UIWindowBase<Guild::UI_Guild_LockUI>, public LobbyPage {
  public:
    void CrossMovie(MovieType type) override;

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void OnSwipeGesture(engine::Vec2 way);
};
