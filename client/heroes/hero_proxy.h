#pragma once

#include <vector>

#include "client/core/system_registry.h"
#include "client/heroes/hero_data.h"
#include "common/messages/heroes.h"
#include "engine/base/action.h"

struct GC_Item_Change_Rspd;
struct GC_Item_Data_Rspd;
struct OneHero;

// Model of the player's heroes and of their team. Heroes are items, so this model also handles the inventory's replies,
// after ItemProxy. Only the server changes the team.
class heroProxy : public TSingletonHotfix<heroProxy>, public IModleProx {
  public:
    HeroModel HeroData;
    OneItem LvUpData;  // the hero for HeroLevelUpView, at the new level
    // Windows that show heroes listen to these while they are open.
    engine::Event<> changed;
    engine::Event<int> levelled;  // id of a hero with a new level; raised after `changed`
    engine::Event<int> joined;    // id of a hero who has just joined the team

    void OnEnter() override;
    void Forget() override;

    HeroRef GetHeroById(int heroId) const;
    // Returns the heroes of a colour, strongest first, or null if there is no such colour. Scripts can't replace this
    // method, because a list that a script returns is freed after the call. They can replace GetHeroesByColor(), which
    // fills these lists.
    const std::vector<HeroRef>* GetHeroesListByColor(E_HeroColor color) const {
        const auto list = allColorHeroes.find(color);
        return list == allColorHeroes.end() ? nullptr : &list->second;
    }
    int GetHeroesCountByColro(E_HeroColor color) const;
    std::vector<HeroRef> GetHeroesByColor(E_HeroColor color) const;
    bool CheckInTeam(int heroid) const;
    // Returns whether a hero of the team can level up.
    bool CheckBattleHeroUpgrade() const;
    // Returns the data of another player's hero, or null if there is no such hero.
    static HeroRef OneHero2HeroInfoData(const OneHero& data);
    void SetHeroTrialLevel(int heroId, int trialLv);

    void HeroListEvent();
    void LevelUPEvent(int heroId, int type);
    void LevelUpHeroListEvent(const std::vector<int>& heroLists, int usegem);
    void AddTeamEvent(int heroId);
    void TraingEvent();  // empty; scripts can replace it

  private:
    void ItemDataRspd(const GC_Item_Data_Rspd& reply);
    void ItemChangeRspd(const GC_Item_Change_Rspd& reply);
    void heroDataRspd(const GC_Hero_Data_Rspd& reply);
    void HeroLevelUpRspd(const GC_Hero_LevelUp_Rspd& reply);
    void LevelUPHerosRspd(const GC_Hero_LevelUpList_Rspd& reply);
    void UpdateRemainTime();
    HeroRef Known(int heroId);
    void TakeItem(const OneItem& item);
    void Levelled(const OneItem& item);
    void UpdateAllColorHeroes();

    std::map<E_HeroColor, std::vector<HeroRef>> allColorHeroes;
};
