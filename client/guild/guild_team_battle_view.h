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

// Who goes to a camp, by colour. These records are the line-up's own: the bonus hero is stronger in it than at home.
using LineUp = std::map<E_HeroColor, HeroRef>;

// One of the four camps: who holds it, how far it is taken, and the player's line-up for it.
class GuildTeamBattleView : public UIWindowBase<Guild::UI_Guild_TeamBattleView> {
  public:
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
    int allcombat = 0;           // theirs together
    GuildTeamBattleLevel m_SpotData;
    GuildSpotType m_type = GuildSpotType::SpotGreen;
};

// All heroes in four queues, one for each colour, and how many fights each has left in this battle.
class GuildTeamChooseHeroView : public UIWindowBase<Guild::UI_Guild_TeamChooseHeroView> {
  public:
    void RefreshUI() {}
    void SetSuperHero(int heroid, int target);
    // Nobody is chosen any more.
    void DefaultStates();

  protected:
    void OnInit() override;
    void AddListeners() override;

  private:
    void ShowHeroes();
    void HeroListRspd(const GC_Guild_TeamBattleHeroList_Rspd& reply);
    // Null where a colour's queue is shorter than the others.
    HeroRef GetHeroInfoByListIndex(int index) const;
    void HeroRender(int index, Guild::UI_teamHeroItem& cell);
    void SelectHero(const HeroRef& hero);
    void CurCombat();
    void SureBattleHeros();

    LineUp m_SelectHeros;
    int m_SuperHeroID = 0, targetCombat = 0;
};

// The castle, which each player storms once.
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
