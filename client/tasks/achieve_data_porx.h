#pragma once

#include <optional>
#include <vector>

#include "client/core/system_registry.h"
#include "common/messages/tasks.h"

// Holds the achievements. They form chains, such as winning 5, 20 and 50 fights. Only the player's current achievement
// of each chain is listed.
class AchieveDataPorx : public Singleton<AchieveDataPorx>, public IModleProx {
  public:
    static constexpr int levelGifts = 99;  // `target` of the chain that comes with the level package

    int AchieveRewardCount = 0;                      // number of rewards to collect
    std::optional<AchievementItem> lastAchieveData;  // the achievement just collected; its row glows once

    void OnEnter() override;
    void Forget() override;
    // Returns the list. Achievements with a reward to collect come first, finished chains last.
    const std::vector<AchievementItem>& GetAchieveData() const { return m_achievements; }
    // Returns how many achievements the player has finished, in all chains together.
    int GetFinishAchieveCount() const;
    void AchieveRqstEvent();
    void RewardEvent(int achieveId);

  private:
    void RewardCount();
    void CatchUp();
    void AchieveRspd(const GC_Achievement_Data_Rspd& reply);
    void RewardRspd(const GC_Achievement_Reward_Rspd& reply);
    void ChangeRspd(const GC_Achievement_Change_Rspd& reply);

    std::vector<AchievementItem> m_achievements;
};
