#pragma once

#include "client/core/system_registry.h"

// Holds expeditions. The feature is still to come.
class ExpeditionProxy : public TSingletonHotfix<ExpeditionProxy>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
};
