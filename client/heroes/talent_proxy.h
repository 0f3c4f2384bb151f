#pragma once

#include "client/core/system_registry.h"

// Holds talents. The feature is still to come.
class TalentProxy : public Singleton<TalentProxy>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
};
