#pragma once

#include "client/core/system_registry.h"
#include "common/messages/tasks.h"

// Holds the day's points and their gifts.
class ActivityTaskProxy : public TSingletonHotfix<ActivityTaskProxy>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
    int RedPoint() const { return 0; }  // gifts that wait, for the tab of the tasks
    void DailyTaskDataRqst(int cd) {}
    void DailyTaskRewardRqst(int giftId) {}
};
