#pragma once

#include "client/core/system_registry.h"

// Holds the fight model. The feature is still to come.
class PvpDataProxy : public TSingletonHotfix<PvpDataProxy>, public IModleProx {
  public:
    int Multiple = 0;       // by which the last fight's reward was multiplied
    bool m_ShowEmo = true;  // the opponent's emotes show

    void OnEnter() override {}
    void Forget() override {}
    // Takes up the fight that was left in this room.
    void ContinueFight(const std::string& roomKey) {}
};
