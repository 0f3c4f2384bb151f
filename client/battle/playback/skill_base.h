#pragma once

#include "client/core/system_registry.h"

// Plays rounds and their skill effects. The feature is still to come.
class SkillBase : public SingletonMono<SkillBase>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
};
