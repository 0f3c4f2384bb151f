#include "client/core/event_ctrl.h"

#include "client/core/time_utils.h"
#include "common/wire/message.h"

void EventCtrl::ServerRspd(const HttpMsgRspdBase& data) {
    TimeUtils::SetServerTime(data.serverTime());
    if (auto* known = list<HttpMsgRspdBase>(ReplyKey(data.GetCMD()), false)) {
        const engine::Event<const HttpMsgRspdBase&> snapshot = known->event;
        snapshot.raise(data);
    }
}

bool EventCtrl::TriggerLast(std::string_view eventType) {
    auto* known = list<>(eventType, false);
    return known && known->event.raiseLast();
}

void EventCtrl::Cleanup() {
    StrTheRouter.clear();
    IntTheRouter.clear();
}

void EventCtrl::refuse(std::string_view key) {
    throw std::invalid_argument("event \"" + std::string(key) + "\" has listeners with other arguments");
}
