#pragma once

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
};
struct ExpeditionAssistPlayerData {
    std::string uid, nickName, guildName;
    std::string guildId;  // the guild's badge
    int avatarId = 0, avatarFrameId = 0, cup = 0;
    HeroTeamData heroes;
};
struct ExpeditionModel {
    int canRewardCount = 0, notFightCount = 0, dispatchCount = 0;
    int level = 0, exp = 0, refreshGem = 0, remainTime = 0;
    int guildAssistCount = 0, guildAssistLimit = 0, guildAssistRemainTime = 0;
    std::vector<ExpeditionAssistPlayerData> assistPlayerDatas;
    // Those to collect, then those to send, then those on the road; all new with each list.
    std::vector<std::shared_ptr<ExpeditionData>> expedtionDatas;
};

// Holds expeditions: errands for heroes who don't fight.
class ExpeditionProxy : public TSingletonHotfix<ExpeditionProxy>, public IModleProx {
  public:
    ExpeditionModel data;
    int currSelectExpeditionIndex = -1;  // of the window that sends a team

    void OnEnter() override {}
    void Forget() override {
        data = {};
        currSelectExpeditionIndex = -1;
    }
    // Teams that are back or could leave, for the tab of the tasks.
    int RedPoint() const { return data.canRewardCount + data.notFightCount; }
    void ExpeditionDataRqst() {}
    void ExpeditionRefreshRqst() {}
    void ExpeditionRewardRqst(int index) {}  // -1: all
};
