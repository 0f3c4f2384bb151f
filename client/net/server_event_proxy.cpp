/*
 * Copies the data of successful replies into a map by event type, where a newer event overwrites
 * an unread one.
 */
#include "client/net/server_event_proxy.h"

#include "client/core/event_ctrl.h"

void ServerEventProxy::OnEnter() {
    m_listening.to(this, &ServerEventProxy::ServerEvent);
}

void ServerEventProxy::ServerEvent(const GC_Server_Event_Rspd& reply) {
    if (reply.errorCode == 0) data[reply.eventType] = reply.eventData;
}

std::optional<std::string> ServerEventProxy::GetServerEventDataByType(EServerEventType type) {
    const auto text = PeekServerEventDataByType(type);
    // The entry can go now, because `text` already holds its own copy of the data.
    data.erase(type);
    return text;
}

std::optional<std::string> ServerEventProxy::PeekServerEventDataByType(EServerEventType type) const {
    const auto found = data.find(type);
    return found == data.end() ? std::nullopt : std::optional(found->second);
}
