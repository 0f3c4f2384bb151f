#pragma once

#include <map>
#include <string>
#include <vector>

#include "client/guild/guild_sys.h"
#include "client/heroes/hero_data.h"
#include "client/ui/ui_window_base.h"
#include "ui_packages/Guild/UI_fianlworkHeroItem.h"
#include "ui_packages/Guild/UI_Guild_TeamBattleView.h"
#include "ui_packages/Guild/UI_Guild_TeamChooseHeroView.h"
#include "ui_packages/Guild/UI_Guild_TeamFinalBattleView.h"
#include "ui_packages/Guild/UI_HeroCom.h"
#include "ui_packages/Guild/UI_heroitem.h"
#include "ui_packages/Guild/UI_teamHeroItem.h"

// The player's team for a camp, by colour. Its heroes are copies, because one of them gets a bonus only at this camp.
using LineUp = std::map<E_HeroColor, HeroRef>;

// One of the four camps: its defenders, the guild's progress, and the player's team for it.
class GuildTeamBattleView : public UIWindowBase<Guild::UI_Guild_TeamBattleView> {
  public:
    LineUp selectedHeroes;  // the last selection in the list of heroes, even if the player hasn't confirmed it
    void RefreshUI(GuildSpotType type, const GuildTeamBattleLevel& data);
    void SetData(const LineUp& data);

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;
    void OnHide() override;

  private:
    void MapRspd(const GC_Guild_TeamBattleData_Rspd& reply);
    void SpotHeroRender(int index, Guild::UI_fianlworkHeroItem& row);
    void OnHeroClick();
    void SetHeroInfoView(Guild::UI_HeroCom& item, const HeroRef& heroData);
    void ShowPower();
    void OnBattleClick();

    std::vector<int> m_HeroIDs;  // green, red, blue, yellow
    int allcombat = 0;           // power of these heroes together
    GuildTeamBattleLevel m_SpotData;
    GuildSpotType m_type = GuildSpotType::SpotGreen;
};

// Lets the player choose a team. Shows their heroes in four columns, one for each colour, with the fights that each has
// left in this battle.
class GuildTeamChooseHeroView : public UIWindowBase<Guild::UI_Guild_TeamChooseHeroView> {
  public:
    void RefreshUI() {}
    void SetSuperHero(int heroid, int target);
    // Restores the player's last selection for this camp.
    void DefaultStates();

  protected:
    void OnInit() override;
    void AddListeners() override;

  private:
    void ShowHeroes();
    void HeroListRspd(const GC_Guild_TeamBattleHeroList_Rspd& reply);
    // Returns null for a free cell, where a colour has fewer heroes than another.
    HeroRef GetHeroInfoByListIndex(int index) const;
    void HeroRender(int index, Guild::UI_teamHeroItem& cell);
    void SelectHero(const HeroRef& hero);
    void CurCombat();
    void SureBattleHeros();

    LineUp m_SelectHeros;
    int m_SuperHeroID = 0, targetCombat = 0;
};

// The castle, for which each player can fight once.
class GuildTeamFinalView : public UIWindowBase<Guild::UI_Guild_TeamFinalBattleView> {
  public:
    void RefreshUI() {}

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void MapRspd(const GC_Guild_TeamBattleData_Rspd& reply);
    void SetInfo();
    void HeroRender(int index, Guild::UI_heroitem& row);
    void ShowTipView();
    void OnBattleClick();
};
