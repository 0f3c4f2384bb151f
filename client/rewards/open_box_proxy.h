#pragma once

#include "client/core/system_registry.h"

// Holds the reward reveal. The feature is still to come.
class OpenBoxProxy : public Singleton<OpenBoxProxy>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
};
