#pragma once

#include <optional>
#include <vector>

#include "client/core/system_registry.h"
#include "common/messages/tasks.h"

// Holds achievements, of each chain the stage that the player is at.
class AchieveDataPorx : public Singleton<AchieveDataPorx>, public IModleProx {
  public:
    static constexpr int levelGifts = 99;  // the target of the chain that the level package opens

    int AchieveRewardCount = 0;                      // waiting to be collected
    std::optional<AchievementItem> lastAchieveData;  // just collected; its chain glows once

    void OnEnter() override;
    void Forget() override;
    // Those to collect first, those that are over last.
    const std::vector<AchievementItem>& GetAchieveData() const { return m_achievements; }
    // Stages behind the player, of all chains.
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
