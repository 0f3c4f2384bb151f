#pragma once

#include <vector>

#include "client/core/system_registry.h"
#include "common/messages/tasks.h"

// Holds achievements, of each chain the stage that the player is at.
class AchieveDataPorx : public Singleton<AchieveDataPorx>, public IModleProx {
  public:
    int AchieveRewardCount = 0;  // waiting to be collected

    void OnEnter() override {}
    void Forget() override {
        AchieveRewardCount = 0;
        m_achievements.clear();
    }
    const std::vector<AchievementItem>& GetAchieveData() const { return m_achievements; }
    void AchieveRqstEvent() {}
    void RewardEvent(int achieveId, int index) {}

  private:
    std::vector<AchievementItem> m_achievements;
};
