#pragma once

#include "client/core/system_registry.h"

// Drives the expeditions' windows.
class ExpeditionSys : public Singleton<ExpeditionSys>, public IGameSystem {
  public:
    void OnEnter() override {}
    void ShowExpeditionDispatchView(int index) {}
    void ShowExpeditionLevelUpView() {}
    void ShowExpeditionQuickDispatchView() {}
    void ShowExpeditionHelpView() {}
};
