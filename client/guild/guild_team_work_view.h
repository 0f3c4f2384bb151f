#pragma once

#include "client/ui/ui_window_base.h"
#include "common/messages/guild.h"
#include "ui_packages/Guild/UI_fianlworkHeroItem.h"
#include "ui_packages/Guild/UI_finalspotItem.h"
#include "ui_packages/Guild/UI_Guild_TeamFinalTipView.h"
#include "ui_packages/Guild/UI_Guild_TeamTipView.h"
#include "ui_packages/Guild/UI_Guild_TeamWorkView.h"
#include "ui_packages/Guild/UI_spotItem.h"

// The map of the team battle, with four camps and the castle. Between two battles, a notice covers it.
class GuildTeamWorkView : public UIWindowBase<Guild::UI_Guild_TeamWorkView> {
  public:
    void RefreshUI();

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void PrizesRspd(const GC_Guild_TeamBattleRewardList_Rspd& reply);
    void SetInfo();
    void UpdateTime();
    void SpotInfo(int index);
    void FinalSpotInfo();
    void FinalHeroRender(int index, Guild::UI_fianlworkHeroItem& row);
    bool SpotAllClaimed() const;
    void OnSpotClick(int index);
    void OnFinalSpotClick();
};

class GuildTeamTipView : public UIWindowBase<Guild::UI_Guild_TeamTipView> {
  public:
    void RefreshUI() {}

  protected:
    void OnInit() override;
};

// The rules of the castle. Only scripts open this window.
class GuildTeamFinalTipView : public UIWindowBase<Guild::UI_Guild_TeamFinalTipView> {
  public:
    void RefreshUI() {}

  protected:
    void OnInit() override;
};
