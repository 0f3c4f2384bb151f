#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "client/heroes/hero_data.h"
#include "common/messages/expedition.h"

struct ExpeditionRewardConfig;

// An errand. `index` is its place in the server's list, by which both know it.
struct ExpeditionData {
    int id = 0, index = 0, itemId = 0, count = 0;
    int remainTime = 0;  // seconds
    const ExpeditionRewardConfig* cfg = nullptr;
    EExpeditionState state = EExpeditionState::NotFight;
    std::shared_ptr<HeroTeamData> dispatchHeroTeam;  // whom the player has chosen for it; windows change this very team
    int guildAssistPlayerIndex = -1;                 // who lends him a hero
    std::string guildAssistUid, guildAssistNickName;
    HeroRef guildAssistHero;

    int power() const;    // that it asks for, less what talents take off
    int seconds() const;  // that it takes, likewise
    int helperPower() const { return guildAssistHero ? guildAssistHero->combat : 0; }
    void ClearAssist();
};
using ExpeditionRef = std::shared_ptr<ExpeditionData>;

struct ExpeditionAssistPlayerData {
    std::string uid, nickName, guildName;
    std::string guildId;  // the guild's badge
    int avatarId = 0, avatarFrameId = 0, cup = 0;
    HeroTeamData heroes;
};
struct ExpeditionModel {
    bool openging = false;  // times count down
    int canRewardCount = 0, notFightCount = 0, dispatchCount = 0;
    int level = 0, exp = 0, refreshGem = 0, remainTime = 0;
    int guildAssistCount = 0, guildAssistLimit = 0, guildAssistRemainTime = 0;
    std::vector<ExpeditionAssistPlayerData> assistPlayerDatas;
    // Those to collect, then those to send, then those on the road; all new with each list. What the player has
    // prepared for an errand stays with it.
    std::vector<ExpeditionRef> expedtionDatas;
};

// Holds expeditions: errands for heroes who don't fight. The server decides all of it.
class ExpeditionProxy : public TSingletonHotfix<ExpeditionProxy>, public IModleProx {
  public:
    ExpeditionModel data;
    int currSelectExpeditionIndex = -1;  // of the window that sends a team

    void OnEnter() override;
    void Forget() override;

    // Teams that are back or could leave, for the tab of the tasks.
    int RedPoint() const;
    ExpeditionRef GetExpeditionDataByIndex(int index) const;
    // Null without an open window, and when somebody has gone there already.
    ExpeditionRef GetCurrSelectExpeditionData() const;

    void ExpeditionDataRqst();
    void ExpeditionRefreshRqst();
    void ExpeditionRewardRqst(int index);  // -1: all
    void ExpeditionDispatchRqst(const std::vector<ExpeditionDispatch>& dispatchList);
    void ExpeditionGuildHelperListRqst();

    // ---- Teams (expedition_teams.cpp)

    using Teams = std::map<int, std::shared_ptr<HeroTeamData>>;  // by the errand's index
    // He is in town and doesn't fight.
    static bool MayGo(const HeroInfoData& hero);
    static std::vector<HeroRef> AtHome(E_HeroColor colour);  // strongest first
    // The weakest heroes who reach this power together, one of each colour; null when nobody does. The lists begin with
    // the strongest.
    static std::shared_ptr<HeroTeamData> GetHeroTeamMinPower(int power, const std::vector<HeroRef>& green,
                                                             const std::vector<HeroRef>& red,
                                                             const std::vector<HeroRef>& blue,
                                                             const std::vector<HeroRef>& yellow);
    std::shared_ptr<HeroTeamData> GetHeroTeamDataByExpeditionTask(int index) const;
    // For as many as possible, most stars first, and nobody twice.
    Teams GetTasksHeroTeams() const;
    // Prepares teams for all that wait. False: there is none.
    bool GetQuickDispatchData();
    // Errands whose prepared team can go, and the request for all of them.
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
    void SetExpeditionListData(const std::vector<ExpeditionTask>& taskList);
    void KeepPrepared(const std::vector<ExpeditionRef>& before);
    void UpdateRemainTime();
    void CatchUp();
    void CallBackAbsent();

    int m_listTime = 0;  // the server's, of the list that shows
};
