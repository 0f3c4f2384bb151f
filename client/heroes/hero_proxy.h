#pragma once

#include <vector>

#include "client/core/system_registry.h"
#include "client/heroes/hero_data.h"
#include "common/messages/heroes.h"
#include "engine/base/action.h"

struct GC_Item_Change_Rspd;
struct GC_Item_Data_Rspd;
struct OneHero;

// The player's heroes, his line-up, and the requests about them. Heroes are items of the inventory, so this hears what
// the inventory hears, after it. The line-up comes from the server alone.
class heroProxy : public TSingletonHotfix<heroProxy>, public IModleProx {
  public:
    HeroModel HeroData;
    OneItem LvUpData;  // the hero that has just risen by himself, at his new level
    // Windows that show heroes listen to these while they are open.
    engine::Event<> changed;
    engine::Event<int> levelled;  // a hero's id, after `changed`
    engine::Event<int> joined;    // the same, who has just taken his place in the team

    void OnEnter() override;
    void Forget() override;

    HeroRef GetHeroById(int heroId) const;
    // Strongest first; null for what is no colour. Without a slot, since a list that a script returns is gone with its
    // call: scripts replace GetHeroesByColor, which fills these.
    const std::vector<HeroRef>* GetHeroesListByColor(E_HeroColor color) const {
        const auto list = allColorHeroes.find(color);
        return list == allColorHeroes.end() ? nullptr : &list->second;
    }
    int GetHeroesCountByColro(E_HeroColor color) const;
    std::vector<HeroRef> GetHeroesByColor(E_HeroColor color) const;
    bool CheckInTeam(int heroid) const;
    // Somebody in the line-up can rise.
    bool CheckBattleHeroUpgrade() const;
    // Another player's hero; null for an unknown one.
    static HeroRef OneHero2HeroInfoData(const OneHero& data);
    void SetHeroTrialLevel(int heroId, int trialLv);

    void HeroListEvent();
    void LevelUPEvent(int heroId, int type);
    void LevelUpHeroListEvent(const std::vector<int>& heroLists, int usegem);
    void AddTeamEvent(int heroId);
    void TraingEvent();  // for scripts to fill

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
