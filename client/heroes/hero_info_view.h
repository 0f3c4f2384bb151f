#pragma once

#include "client/heroes/hero_data.h"
#include "client/ui/ui_window_base.h"
#include "common/messages/heroes.h"
#include "ui_packages/HeroUI/UI_HeroInfoUI.h"
#include "ui_packages/HeroUI/UI_infoDescItem.h"

struct SkillConfig;

// Details of a hero: power, skill and description, and buttons to level up the hero, add them to the team or start a
// trial. The hero repeats an animation of the skill.
class HeroInfoView : public UIWindowBase<HeroUI::UI_HeroInfoUI> {
  public:
    void SetData(const HeroRef& hero);

  protected:
    void OnInit() override;
    void AddListeners() override;
    void OnShown() override;

  private:
    void Refresh();
    void ShowLevel(const OneItem* item);
    void ShowTeam(bool owned);
    void ShowTimeAway();
    void SetRuneData();
    void OnLevelUpBtnClick(int heroId, int lvUpGold, int lvUpRune);
    void GetCards();
    void AddToTeam();
    void OnTrialBtnClick();
    // Runs when a hero has reached a new level or joined the team. Closes the window, unless the player has opened it
    // again since they asked for that.
    void Done(int heroId);
    void AddTeamRspd(const GC_Hero_AddTeam_Rspd& reply);

    // The pages with the skill and the description (hero_info_pages.cpp).
    const SkillConfig* Skill() const;
    HeroUI::UI_infoDescItem* Page(int index) const;
    void ShowPages();
    void infoRener(int index, HeroUI::UI_infoDescItem& page);
    void ShowFigure();
    engine::Routine PlaySkill();
    void CastSkill(HeroUI::UI_infoDescItem& page, const SkillConfig& skill);
    void LandSkill(HeroUI::UI_infoDescItem& page, const SkillConfig& skill);
    void SetInfoTypeChange();
    void SetInfoTypeChangeBegin();
    void SetInfoTypeChangeEnd();
    void TypeInfoChanged(int index);

    HeroRef m_CurHero = std::make_shared<HeroInfoData>();  // the ID is 0 before SetData()
    float m_BeginTouch = 0;                                // scroll position when the touch began, in percent
    engine::RoutineHandle m_skill;
};
