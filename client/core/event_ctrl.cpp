#include "client/core/event_ctrl.h"

#include <algorithm>

#include "client/core/time_utils.h"
#include "common/wire/message.h"

void EventCtrl::ServerRspd(const HttpMsgRspdBase& data) {
    TimeUtils::SetServerTime(data.serverTime());
    if (auto* known = list<HttpMsgRspdBase>(ReplyKey(data.GetCMD()), false)) {
        const engine::Event<const HttpMsgRspdBase&> snapshot = known->event;
        snapshot.raise(data);
    }
}

void EventCtrl::TriggerEvent(int command, const std::string& payload) {
    const auto found = IntTheRouter.find(command);
    if (found != IntTheRouter.end() && found->second->signature == typeid(void(const std::string&)))
        raise<std::string>(command, payload);
}

void EventCtrl::AddScriptListener(const std::string& key, const engine::ScriptValue& function) {
    m_scripts.emplace(key, function);
}

void EventCtrl::RemoveScriptListener(std::string_view key, const engine::ScriptValue& function) {
    const auto [begin, end] = m_scripts.equal_range(key);
    for (auto one = begin; one != end; ++one)
        if (one->second.isSame(function)) return void(m_scripts.erase(one));
}

void EventCtrl::callScripts(std::string_view key, std::span<const engine::ScriptValue::Argument> arguments) {
    std::vector<engine::ScriptValue> listeners;
    const auto [begin, end] = m_scripts.equal_range(key);
    for (auto one = begin; one != end; ++one) listeners.push_back(one->second);
    for (const engine::ScriptValue& listener : listeners)
        engine::callScript(listener, arguments.data(), arguments.size());
}

bool EventCtrl::TriggerLast(std::string_view eventType) {
    auto* known = list<>(eventType, false);
    return known && known->event.raiseLast();
}

void EventCtrl::Cleanup() {
    StrTheRouter.clear();
    IntTheRouter.clear();
    m_scripts.clear();
}

void EventCtrl::refuse(std::string_view key) {
    throw std::invalid_argument("event \"" + std::string(key) + "\" has listeners with other arguments");
}

// Listeners of numbered events are found again by the script's function; those of one number all take texts, or tables.
template <class T>
struct NumberedListener : engine::Object {
    NumberedListener(int key, engine::ScriptValue function) : key(key), function(std::move(function)) {}
    void hear(const T& value) {
        const engine::ScriptValue::Argument argument{&engine::scriptType<T>, &value};
        engine::callScript(function, &argument, 1);
    }
    const int key;
    const engine::ScriptValue function;

    // Never freed: listeners may outlive everything else that is static.
    static inline auto& all = *new std::vector<NumberedListener*>;
    static void add(EventCtrl& bus, int key, const engine::ScriptValue& function) {
        auto* listener = new NumberedListener(key, function);
        all.push_back(listener);
        bus.AddEventListener(key, listener, &NumberedListener::hear);
    }
    static void remove(EventCtrl& bus, int key, const engine::ScriptValue& function) {
        const auto found = std::ranges::find_if(
            all, [&](const NumberedListener* one) { return one->key == key && one->function.isSame(function); });
        if (found == all.end()) return;
        bus.RemoveEventListener(key, *found, &NumberedListener::hear);
        (*found)->destroy();
        all.erase(found);
    }
};

// Scripts raise events with at most one value.
static void trigger(EventCtrl& bus, const engine::ScriptValue& event, const engine::ScriptValue& value) {
    if (const auto number = event.maybe<int>()) return bus.TriggerEvent(*number, value);
    const auto key = event.as<std::string>();
    if (!value) return bus.TriggerEvent(key);
    if (const auto flag = value.maybe<bool>()) return bus.TriggerEvent(key, *flag);
    if (const auto number = value.maybe<int>()) return bus.TriggerEvent(key, *number);
    bus.TriggerEvent(key, value.as<std::string>());
}

OFFER_METHOD("EventCtrl::AddMsgEventListener", &NumberedListener<std::string>::add);
OFFER_METHOD("EventCtrl::RemoveMsgEventListener", &NumberedListener<std::string>::remove);
OFFER_METHOD("EventCtrl::AddTableEventListener", &NumberedListener<engine::ScriptValue>::add);
OFFER_METHOD("EventCtrl::RemoveTableEventListenerLua", &NumberedListener<engine::ScriptValue>::remove);
OFFER_METHOD("EventCtrl::AddEventListener",
             [](EventCtrl& bus, const std::string& event, const engine::ScriptValue& function) {
                 bus.AddScriptListener(event, function);
             });
OFFER_METHOD("EventCtrl::RemoveEventListener",
             [](EventCtrl& bus, const std::string& event, const engine::ScriptValue& function) {
                 bus.RemoveScriptListener(event, function);
             });
OFFER_METHOD("EventCtrl::TriggerEvent", &trigger);
