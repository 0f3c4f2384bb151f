#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "client/heroes/hero_data.h"
#include "common/messages/expedition.h"

struct ExpeditionRewardConfig;

// An expedition, which some names call an errand. `index` is its position in the server's list, by which client and
// server identify it.
struct ExpeditionData {
    int id = 0, index = 0, itemId = 0, count = 0;
    int remainTime = 0;  // seconds
    const ExpeditionRewardConfig* cfg = nullptr;
    EExpeditionState state = EExpeditionState::NotFight;
    std::shared_ptr<HeroTeamData> dispatchHeroTeam;  // chosen by the player; the windows change this object
    int guildAssistPlayerIndex = -1;                 // position of the helper in `assistPlayerDatas`, or -1
    std::string guildAssistUid, guildAssistNickName;
    HeroRef guildAssistHero;

    int power() const;    // power that the team needs; talents reduce it
    int seconds() const;  // duration; talents reduce it
    int helperPower() const { return guildAssistHero ? guildAssistHero->combat : 0; }
    void ClearAssist();
};
using ExpeditionRef = std::shared_ptr<ExpeditionData>;

struct ExpeditionAssistPlayerData {
    std::string uid, nickName, guildName;
    std::string guildId;  // id of the guild's badge
    int avatarId = 0, avatarFrameId = 0, cup = 0;
    HeroTeamData heroes;
};
struct ExpeditionModel {
    bool openging = false;  // expeditions are available to the player
    int canRewardCount = 0, notFightCount = 0, dispatchCount = 0;
    int level = 0, exp = 0, refreshGem = 0, remainTime = 0;
    int guildAssistCount = 0, guildAssistLimit = 0, guildAssistRemainTime = 0;
    std::vector<ExpeditionAssistPlayerData> assistPlayerDatas;
    // Sorted: first those with a reward to take, then those that haven't started, then those under way. Each reply
    // replaces all objects, but keeps the chosen teams.
    std::vector<ExpeditionRef> expedtionDatas;
};

// The model of expeditions, on which heroes earn rewards while they don't fight.
class ExpeditionProxy : public TSingletonHotfix<ExpeditionProxy>, public IModleProx {
  public:
    ExpeditionModel data;
    int currSelectExpeditionIndex = -1;  // the expedition that is being prepared, or -1

    void OnEnter() override;
    void Forget() override;

    // Returns the number for the badge: rewards to take, and expeditions that could start.
    int RedPoint() const;
    ExpeditionRef GetExpeditionDataByIndex(int index) const;
    // Returns the expedition that is being prepared. Null if there is none, or if it has started already.
    ExpeditionRef GetCurrSelectExpeditionData() const;

    void ExpeditionDataRqst();
    void ExpeditionRefreshRqst();
    void ExpeditionRewardRqst(int index);  // -1: takes all rewards
    void ExpeditionDispatchRqst(const std::vector<ExpeditionDispatch>& dispatchList);
    void ExpeditionGuildHelperListRqst();

    // ---- Teams (expedition_teams.cpp)

    using Teams = std::map<int, std::shared_ptr<HeroTeamData>>;  // by the index of the expedition
    // Returns whether the hero is neither on an expedition nor in the team for fights.
    static bool MayGo(const HeroInfoData& hero);
    static std::vector<HeroRef> AtHome(E_HeroColor colour);  // those who can go, strongest first
    // Returns a team with at least this power, one hero of each colour, or null if that's impossible. Prefers weak
    // heroes, so that strong ones stay available. The lists must begin with the strongest hero.
    static std::shared_ptr<HeroTeamData> GetHeroTeamMinPower(int power, const std::vector<HeroRef>& green,
                                                             const std::vector<HeroRef>& red,
                                                             const std::vector<HeroRef>& blue,
                                                             const std::vector<HeroRef>& yellow);
    std::shared_ptr<HeroTeamData> GetHeroTeamDataByExpeditionTask(int index) const;
    // Returns teams for as many expeditions as possible, those with the most stars first. No hero is in two teams.
    Teams GetTasksHeroTeams() const;
    // Chooses teams for all expeditions that haven't started. Returns false if no team is possible.
    bool GetQuickDispatchData();
    // Returns the expeditions whose chosen team can leave now. QuickDispatchTask() sends all of them.
    std::vector<ExpeditionRef> ReadyToLeave() const;
    void QuickDispatchTask();
    void SetExpeditionSelectTeam(int index, const std::shared_ptr<HeroTeamData>& team);
    void ClearDispatchTeamDatas(int index);
    void ClearAllDispatchTeam();

  private:
    void ExpeditionDataRspd(const GC_Expedition_Data_Rspd& reply);
    void ExpeditionRefreshRspd(const GC_Expedition_Refresh_Rspd& reply);
    void ExpeditionDispatchRspd(const GC_Expedition_Dispatch_Rspd& reply);
    void ExpeditionRewardRspd(const GC_Expedition_Reward_Rspd& reply);
    void ExpeditionGuildHelperListRspd(const GC_Guild_HelperList_Rspd& reply);
    // Stores the expeditions and the other data of a reply. Does nothing after an error.
    template <class Reply>
    void StoreList(const Reply& reply);
    void SetExpeditionListData(const std::vector<ExpeditionTask>& taskList);
    void KeepPrepared(const std::vector<ExpeditionRef>& before);
    void UpdateRemainTime();
    void CatchUp();
    void CallBackAbsent();

    int m_listTime = 0;  // server time of the shown list
};
