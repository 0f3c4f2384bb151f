#pragma once

#include <optional>
#include <vector>

#include "client/core/system_registry.h"
#include "common/messages/tasks.h"

// Holds the achievements. They form chains, of which only the player's current stage is listed.
class AchieveDataPorx : public Singleton<AchieveDataPorx>, public IModleProx {
  public:
    static constexpr int levelGifts = 99;  // target of the chain that the level package unlocks

    int AchieveRewardCount = 0;                      // rewards to collect
    std::optional<AchievementItem> lastAchieveData;  // just collected; its row glows once

    void OnEnter() override;
    void Forget() override;
    // Sorted: rewards to collect come first, finished chains last.
    const std::vector<AchievementItem>& GetAchieveData() const { return m_achievements; }
    // The number of finished stages in all chains.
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
