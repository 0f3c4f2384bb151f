#pragma once

#include "client/core/system_registry.h"

// Holds expeditions. The feature is still to come.
class ExpeditionProxy : public TSingletonHotfix<ExpeditionProxy>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
    int RedPoint() const { return 0; }  // teams that are back or could leave, for the tab of the tasks
};
