#pragma once

#include "client/core/system_registry.h"

// Drives the mail windows. The feature is still to come.
class MailSys : public TSingletonHotfix<MailSys>, public IGameSystem {
  public:
    void OnEnter() override {}
    void ShowFeedbackView() {}
};
