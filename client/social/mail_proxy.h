#pragma once

#include "client/core/system_registry.h"

// Holds mail. The feature is still to come.
class MailProxy : public TSingletonHotfix<MailProxy>, public IModleProx {
  public:
    void OnEnter() override {}
    void Forget() override {}
    int GetMailMaxId() const { return 0; }
    int UnreadCount() const { return 0; }  // EVENT_MAIL_RED_POINT tells when it changes
};
