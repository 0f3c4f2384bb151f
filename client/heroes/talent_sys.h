#pragma once

#include "client/core/system_registry.h"

// Opens the talent window above the hero page.
class TalentSys : public Singleton<TalentSys>, public IGameSystem {
  public:
    void OnEnter() override {}
    void ShowTalentView();
};
