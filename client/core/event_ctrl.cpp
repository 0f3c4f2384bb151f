#include "client/core/event_ctrl.h"

#include <algorithm>

#include "client/core/time_utils.h"
#include "common/wire/message.h"

using engine::ScriptValue;

// Scripts see the reply with the fields of its own class, whichever that is.
static void pushReply(lua_State* state, const void* value) {
    const auto& reply = *static_cast<const HttpMsgRspdBase*>(value);
    static std::map<int, engine::ScriptClass> classes;
    auto known = classes.find(reply.GetCMD());
    if (known == classes.end()) {
        const auto same = [](const void* object) { return object; };
        const engine::Announcement* announced = engine::Announcement::find(reply.GetCMD());
        const engine::ScriptClass kind{typeid(reply),
                                       {announced ? announced->type : nullptr, same},
                                       {&HttpMsgRspdBase::recordType, same},
                                       nullptr,
                                       false};
        known = classes.emplace(reply.GetCMD(), kind).first;
    }
    engine::ScriptStack::pushThing(state, known->second, value);
}
static constexpr engine::ScriptType anyReply{&pushReply, nullptr, nullptr};

void EventCtrl::ServerRspd(const HttpMsgRspdBase& data) {
    TimeUtils::SetServerTime(data.serverTime());
    const std::string key = ReplyKey(data.GetCMD());
    if (auto* known = list<HttpMsgRspdBase>(key, false)) {
        const engine::Event<const HttpMsgRspdBase&> snapshot = known->event;
        snapshot.raise(data);
    }
    const ScriptValue::Argument reply{&anyReply, &data};
    callScripts(key, {&reply, 1});
}

void EventCtrl::TriggerEvent(int command, const std::string& payload) {
    const auto found = IntTheRouter.find(command);
    if (found != IntTheRouter.end() && found->second->signature == typeid(void(const std::string&)))
        raise<std::string>(command, payload);
}

void EventCtrl::AddScriptListener(const std::string& key, const ScriptValue& function) {
    m_scripts.emplace(key, function);
}

void EventCtrl::RemoveScriptListener(std::string_view key, const ScriptValue& function) {
    const auto [begin, end] = m_scripts.equal_range(key);
    for (auto one = begin; one != end; ++one)
        if (one->second.isSame(function)) return void(m_scripts.erase(one));
}

void EventCtrl::callScripts(std::string_view key, std::span<const ScriptValue::Argument> arguments) {
    std::vector<ScriptValue> listeners;
    const auto [begin, end] = m_scripts.equal_range(key);
    for (auto one = begin; one != end; ++one) listeners.push_back(one->second);
    for (const ScriptValue& listener : listeners) engine::callScript(listener, arguments.data(), arguments.size());
}

bool EventCtrl::TriggerLast(std::string_view eventType, int (*rank)(const engine::Object*)) {
    auto* known = list<>(eventType, false);
    return known && (rank ? known->event.raiseHighest(rank) : known->event.raiseLast());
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
    NumberedListener(int key, ScriptValue function) : key(key), function(std::move(function)) {}
    void hear(const T& value) {
        const ScriptValue::Argument argument{&engine::scriptType<T>, &value};
        engine::callScript(function, &argument, 1);
    }
    const int key;
    const ScriptValue function;

    // Never freed: listeners may outlive everything else that is static.
    static inline auto& all = *new std::vector<NumberedListener*>;
    static void add(EventCtrl& bus, int key, const ScriptValue& function) {
        auto* listener = new NumberedListener(key, function);
        all.push_back(listener);
        bus.AddEventListener(key, listener, &NumberedListener::hear);
    }
    static void remove(EventCtrl& bus, int key, const ScriptValue& function) {
        const auto found = std::ranges::find_if(
            all, [&](const NumberedListener* one) { return one->key == key && one->function.isSame(function); });
        if (found == all.end()) return;
        bus.RemoveEventListener(key, *found, &NumberedListener::hear);
        (*found)->destroy();
        all.erase(found);
    }
};

static std::string keyOf(const ScriptValue& event) {
    const auto command = event.maybe<int>();
    return command ? EventCtrl::ReplyKey(*command) : event.as<std::string>();
}

void EventCtrl::TriggerByScript(const ScriptValue& event, std::span<const ScriptValue> values) {
    const auto raise = [&](const auto& all, const auto& key) {
        if (const auto known = all.find(key); known != all.end()) known->second->raise(values);
    };
    if (const auto command = event.maybe<int>()) {
        if (values.size() == 1 && !values[0].maybe<double>() && values[0].maybe<std::string>())
            TriggerEvent(*command, values[0].as<std::string>());
        else
            raise(IntTheRouter, *command);
    } else {
        raise(StrTheRouter, event.as<std::string>());
    }
    std::vector<ScriptValue::Argument> arguments;
    for (const ScriptValue& value : values) arguments.push_back({&engine::scriptType<ScriptValue>, &value});
    callScripts(keyOf(event), arguments);
}

OFFER_METHOD("EventCtrl::AddMsgEventListener", &NumberedListener<std::string>::add);
OFFER_METHOD("EventCtrl::RemoveMsgEventListener", &NumberedListener<std::string>::remove);
OFFER_METHOD("EventCtrl::AddTableEventListener", &NumberedListener<ScriptValue>::add);
OFFER_METHOD("EventCtrl::RemoveTableEventListenerLua", &NumberedListener<ScriptValue>::remove);
static void addListener(EventCtrl& bus, const ScriptValue& event, const ScriptValue& function) {
    bus.AddScriptListener(keyOf(event), function);
}
OFFER_METHOD("EventCtrl::AddEventListener", &addListener);
OFFER_METHOD("EventCtrl::OnListenerAdding", &addListener);
OFFER_METHOD("EventCtrl::RemoveEventListener",
             [](EventCtrl& bus, const ScriptValue& event, const ScriptValue& function) {
                 bus.RemoveScriptListener(keyOf(event), function);
             });

static void trigger(EventCtrl& bus, const ScriptValue& event, const ScriptValue& first, const ScriptValue& second,
                    const ScriptValue& third, const ScriptValue& fourth) {
    const ScriptValue values[] = {first, second, third, fourth};
    size_t count = std::size(values);
    while (count > 0 && !values[count - 1]) --count;
    bus.TriggerByScript(event, {values, count});
}
OFFER_METHOD("EventCtrl::TriggerEvent", &trigger);

// All that hear an event, to be called.
struct EventDelegate {
    ScriptValue event;
    void operator()() const { trigger(EventCtrl::inst(), event, {}, {}, {}, {}); }
};
OFFER_METHOD("EventDelegate::Invoke",
             [](const EventDelegate& all, const ScriptValue& first, const ScriptValue& second, const ScriptValue& third,
                const ScriptValue& fourth) { trigger(EventCtrl::inst(), all.event, first, second, third, fourth); });
OFFER_METHOD("EventCtrl::GetEventDelegate", [](EventCtrl& bus, const ScriptValue& event) {
    return bus.ContainsEvent(keyOf(event)) ? std::make_shared<EventDelegate>(EventDelegate{event}) : nullptr;
});
OFFER_METHOD("EventCtrl::ContainsEvent", [](EventCtrl& bus, const ScriptValue& event) {
    const auto command = event.maybe<int>();
    return command ? bus.ContainsEvent(*command) : bus.ContainsEvent(event.as<std::string>());
});
OFFER(EventCtrl::Cleanup);
