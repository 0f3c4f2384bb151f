#pragma once

#include <map>
#include <optional>
#include <string>

#include "client/core/system_registry.h"
#include "common/messages/server.h"

// Keeps the latest event of each kind that the server has sent, until a window shows it.
class ServerEventProxy : public Singleton<ServerEventProxy>, public IModleProx {
  public:
    void OnEnter() override;
    void Forget() override { *this = ServerEventProxy(); }
    // Return the event's data. Get also removes it, Peek doesn't.
    std::optional<std::string> GetServerEventDataByType(EServerEventType type);
    std::optional<std::string> PeekServerEventDataByType(EServerEventType type) const;

  private:
    void ServerEvent(const GC_Server_Event_Rspd& reply);
    std::map<EServerEventType, std::string> data;
};
