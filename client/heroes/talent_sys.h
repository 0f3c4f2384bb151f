#pragma once

#include "client/core/system_registry.h"

// Opens the talent window above the hero page, and shows why the server has refused a request.
class TalentSys : public Singleton<TalentSys>, public IGameSystem {
  public:
    void OnEnter() override;
    void ShowTalentView();

  private:
    template <class Reply>
    void Refused(const Reply& reply);
};
