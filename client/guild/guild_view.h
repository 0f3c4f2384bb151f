#pragma once

#include "client/lobby/main_view.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/guild.h"
#include "ui_packages/Guild/UI_Guild_LockUI.h"
#include "ui_packages/Guild/UI_GuildUI.h"
#include "ui_packages/Guild/UI_recruitItem.h"
#include "ui_packages/Guild/UI_searchGuildItem.h"

// Lists all guilds, and those that look for members. Players without a guild see it on the guild tab; members can open
// it.
class GuildView : public UIWindowBase<Guild::UI_GuildUI>, public LobbyPage {
  public:
    // 0: all guilds; 1: guilds that look for members.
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

// The guild tab's page for players whose rank is too low for guilds.
class GuildLockView : public UIWindowBase<Guild::UI_Guild_LockUI>, public LobbyPage {
  public:
    void CrossMovie(MovieType type) override;

  protected:
    void OnInit() override;
    void OnShown() override;

  private:
    void OnSwipeGesture(engine::Vec2 way);
};
