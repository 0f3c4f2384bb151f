#include "client/resources/hot_update_proxy.h"

#include "client/core/event_ctrl.h"
#include "client/core/game_event_type.h"

void HotUpdateProxy::HotUpdateEnd() {
    updateEnd = true;
    EventCtrl& bus = EventCtrl::inst();
    bus.TriggerEvent(GameEventType::CHANGE_HOTUPDATE_VIEW_TIPS, "");
    bus.TriggerEvent(GameEventType::EVENT_HOTUPDATE_END);
}
