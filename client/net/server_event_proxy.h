#pragma once

#include <map>
#include <optional>
#include <string>

#include "client/core/system_registry.h"
#include "common/messages/server.h"

// Keeps what the server announced until a window comes to show it; of each kind the latest.
class ServerEventProxy : public Singleton<ServerEventProxy>, public IModleProx {
  public:
    void OnEnter() override;
    void Forget() override { data.clear(); }
    // Takes it away; the other one leaves it.
    std::optional<std::string> GetServerEventDataByType(EServerEventType type);
    std::optional<std::string> PeekServerEventDataByType(EServerEventType type) const;

  private:
    void ServerEvent(const GC_Server_Event_Rspd& reply);
    std::map<EServerEventType, std::string> data;
};
