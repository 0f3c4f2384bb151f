/*
 * Delivers events to native listeners and to script functions, and lets scripts add listeners and
 * raise events themselves. Native listeners sit in two routers, by name or by number, while script
 * functions sit in one multimap by text, where a command is written as ReplyKey() writes it. A
 * server reply enters through ServerRspd(), goes to the native listeners of its key and then to
 * the script functions of the same key. A script enters through trigger(), which counts its
 * arguments and hands them to TriggerByScript(), and that converts them for native listeners but
 * passes them unchanged to script functions.
 */
#include "client/core/event_ctrl.h"

#include <algorithm>

#include "client/core/time_utils.h"
#include "common/wire/message.h"

using engine::ScriptValue;

// Passes a reply to a script, with all fields of its own class.
static void pushReply(lua_State* state, const void* value) {
    // `value` must have been made from a pointer to HttpMsgRspdBase, as in ServerRspd(), because a
    // cast from void* can't adjust the address of a derived object.
    const auto& reply = *static_cast<const HttpMsgRspdBase*>(value);
    // The description of a reply's class is built once per command, from the first reply that
    // arrives, and is used for all later ones. Replies with the same command must therefore have
    // the same class. Elements of a std::map keep their address when others are added.
    static std::map<int, engine::ScriptClass> classes;
    auto known = classes.find(reply.GetCMD());
    if (known == classes.end()) {
        const auto same = [](const void* object) { return object; };
        const engine::MessageType* announced = engine::MessageType::find(reply.GetCMD());
        // A command that isn't registered as a message still gets a class, but with a null type in
        // the first entry, so its own fields aren't described there. `same` returns the pointer
        // unchanged.
        const engine::ScriptClass kind{typeid(reply),
                                       {announced ? announced->type : nullptr, same},
                                       {&HttpMsgRspdBase::recordType, same},
                                       nullptr,
                                       false};
        known = classes.emplace(reply.GetCMD(), kind).first;
    }
    engine::ScriptStack::pushPlainObject(state, known->second, value);
}
static constexpr engine::ScriptType replyType{&pushReply, nullptr, nullptr};

void EventCtrl::ServerRspd(const HttpMsgRspdBase& data) {
    // The clock comes first so that listeners already see the time of this reply.
    TimeUtils::SetServerTime(data.serverTime());
    const std::string key = ReplyKey(data.GetCMD());
    if (auto* known = list<HttpMsgRspdBase>(key, false)) {
        // The copy keeps the listeners alive during the call: if the only listener removes itself,
        // RemoveReplyListener() deletes the whole list.
        const engine::Event<const HttpMsgRspdBase&> snapshot = known->event;
        snapshot.raise(data);
    }
    const ScriptValue::Argument reply{&replyType, &data};
    callScripts(key, {&reply, 1});
}

void EventCtrl::TriggerEvent(int command, const std::string& payload) {
    // The type is compared here because raise() would throw if the listeners of this number take
    // something else. Script functions aren't called from here, since raise() skips them for
    // numeric keys.
    const auto found = IntTheRouter.find(command);
    if (found != IntTheRouter.end() && found->second->signature == typeid(void(const std::string&)))
        raise<std::string>(command, payload);
}

void EventCtrl::AddScriptListener(const std::string& key, const ScriptValue& function) {
    // Adding the same function twice stores it twice, and it is then called twice per event. A
    // multimap keeps entries of one key in the order in which they were added.
    m_scripts.emplace(key, function);
}

void EventCtrl::RemoveScriptListener(std::string_view key, const ScriptValue& function) {
    const auto [begin, end] = m_scripts.equal_range(key);
    // Removes one entry per call, so a function added twice needs two removals. The loop must end
    // right after erase(), which invalidates the iterator. An unknown function is ignored.
    for (auto one = begin; one != end; ++one)
        if (one->second.isSame(function)) return void(m_scripts.erase(one));
}

void EventCtrl::callScripts(std::string_view key, std::span<const ScriptValue::Argument> arguments) {
    // Script functions may add or remove listeners while they run, which would invalidate the
    // range, so copies are called. A function removed during the event is still called this time,
    // and one added has to wait for the next.
    std::vector<ScriptValue> listeners;
    const auto [begin, end] = m_scripts.equal_range(key);
    for (auto one = begin; one != end; ++one) listeners.push_back(one->second);
    for (const ScriptValue& listener : listeners) engine::callScript(listener, arguments.data(), arguments.size());
}

bool EventCtrl::TriggerLast(std::string_view eventType, int (*rank)(const engine::Object*)) {
    // The empty type list means that this works just for events without arguments. If the
    // listeners take any, list() throws. Script functions aren't considered.
    auto* known = list<>(eventType, false);
    return known && (rank ? known->event.raiseHighest(rank) : known->event.raiseLast());
}

// NumberedListener::all keeps its objects. Scripts can still remove those afterwards, because
// RemoveEventListener() ignores a key that has no list.
void EventCtrl::Cleanup() {
    StrTheRouter.clear();
    IntTheRouter.clear();
    m_scripts.clear();
}

void EventCtrl::throwWrongArguments(std::string_view key) {
    throw std::invalid_argument("event \"" + std::string(key) + "\" already has listeners with other argument types");
}

// A script function that listens to a numbered event. All of them are stored, so that a script can remove them by the
// function. All listeners of one number must take texts, or all must take tables.
template <class T>
struct NumberedListener : engine::Object {
    NumberedListener(int key, ScriptValue function) : key(key), function(std::move(function)) {}
    // The reference parameter gives the list the signature void(const T&). With T = std::string,
    // that is the one TriggerEvent(int, const std::string&) looks for.
    void receive(const T& value) {
        const ScriptValue::Argument argument{&engine::scriptType<T>, &value};
        engine::callScript(function, &argument, 1);
    }
    const int key;
    const ScriptValue function;

    // Never freed, because listeners may still exist when static objects are destroyed.
    static inline auto& all = *new std::vector<NumberedListener*>;
    static void add(EventCtrl& bus, int key, const ScriptValue& function) {
        auto* listener = new NumberedListener(key, function);
        all.push_back(listener);
        bus.AddEventListener(key, listener, &NumberedListener::receive);
    }
    // The bus holds a plain pointer to the listener, so it has to let go of it before the object
    // is destroyed. The entry in `all` goes last, because `found` is needed until then. A function
    // that was never added under this number is ignored.
    static void remove(EventCtrl& bus, int key, const ScriptValue& function) {
        const auto found = std::ranges::find_if(
            all, [&](const NumberedListener* one) { return one->key == key && one->function.isSame(function); });
        if (found == all.end()) return;
        bus.RemoveEventListener(key, *found, &NumberedListener::receive);
        (*found)->destroy();
        all.erase(found);
    }
};

// Gives the key for script functions: the number 12 becomes "msgtype_12", the key that
// ServerRspd() raises, and a name stays as it is.
static std::string eventKey(const ScriptValue& event) {
    const auto command = event.asOptional<int>();
    return command ? EventCtrl::ReplyKey(*command) : event.as<std::string>();
}

void EventCtrl::TriggerByScript(const ScriptValue& event, std::span<const ScriptValue> values) {
    // Works for both routers, whose keys differ in type. An event without native listeners is
    // skipped; otherwise the list converts the values and throws if their count doesn't match.
    const auto raise = [&](const auto& all, const auto& key) {
        if (const auto known = all.find(key); known != all.end()) known->second->raise(values);
    };
    if (const auto command = event.asOptional<int>()) {
        // One text for a number is taken as a reply's payload and goes through TriggerEvent(),
        // which skips listeners of other types instead of throwing. A value that can be read as a
        // number doesn't count as a payload, even if it can also be read as a text.
        if (values.size() == 1 && !values[0].asOptional<double>() && values[0].asOptional<std::string>())
            TriggerEvent(*command, values[0].as<std::string>());
        else
            raise(IntTheRouter, *command);
    } else {
        raise(StrTheRouter, event.as<std::string>());
    }
    // The arguments point into `values`, which must stay alive until callScripts() returns.
    std::vector<ScriptValue::Argument> arguments;
    for (const ScriptValue& value : values) arguments.push_back({&engine::scriptType<ScriptValue>, &value});
    callScripts(eventKey(event), arguments);
}

OFFER_METHOD("EventCtrl::AddMsgEventListener", &NumberedListener<std::string>::add);
OFFER_METHOD("EventCtrl::RemoveMsgEventListener", &NumberedListener<std::string>::remove);
// The same template with ScriptValue as its type passes tables on unconverted. Each type has its
// own `all`, so a function must be removed through the pair of methods that added it.
OFFER_METHOD("EventCtrl::AddTableEventListener", &NumberedListener<ScriptValue>::add);
OFFER_METHOD("EventCtrl::RemoveTableEventListenerLua", &NumberedListener<ScriptValue>::remove);
static void addListener(EventCtrl& bus, const ScriptValue& event, const ScriptValue& function) {
    bus.AddScriptListener(eventKey(event), function);
}
OFFER_METHOD("EventCtrl::AddEventListener", &addListener);
OFFER_METHOD("EventCtrl::OnListenerAdding", &addListener);
OFFER_METHOD("EventCtrl::RemoveEventListener",
             [](EventCtrl& bus, const ScriptValue& event, const ScriptValue& function) {
                 bus.RemoveScriptListener(eventKey(event), function);
             });

// Scripts may leave out arguments, which then arrive empty. Empty values at the end are dropped,
// because native listeners need the exact count: (5, empty, empty, empty) gives 1, but (5, empty,
// 7, empty) gives 3, since the gap in the middle keeps its place.
static void trigger(EventCtrl& bus, const ScriptValue& event, const ScriptValue& first, const ScriptValue& second,
                    const ScriptValue& third, const ScriptValue& fourth) {
    const ScriptValue values[] = {first, second, third, fourth};
    size_t count = std::size(values);
    while (count > 0 && !values[count - 1]) --count;
    bus.TriggerByScript(event, {values, count});
}
OFFER_METHOD("EventCtrl::TriggerEvent", &trigger);

// Raises an event when a script calls it like a function.
struct EventDelegate {
    // Holds the event's name or number, not its listeners. They are looked up at each call, so
    // later additions and removals count.
    ScriptValue event;
    void operator()() const { trigger(EventCtrl::inst(), event, {}, {}, {}, {}); }
};
OFFER_METHOD("EventDelegate::Invoke",
             [](const EventDelegate& all, const ScriptValue& first, const ScriptValue& second, const ScriptValue& third,
                const ScriptValue& fourth) { trigger(EventCtrl::inst(), all.event, first, second, third, fourth); });
// The script gets a null pointer if nobody listens under this key at the moment of the call.
OFFER_METHOD("EventCtrl::GetEventDelegate", [](EventCtrl& bus, const ScriptValue& event) {
    return bus.ContainsEvent(eventKey(event)) ? std::make_shared<EventDelegate>(EventDelegate{event}) : nullptr;
});
OFFER_METHOD("EventCtrl::ContainsEvent", [](EventCtrl& bus, const ScriptValue& event) {
    // A number is looked up among the numbered listeners first and then under its "msgtype_" key,
    // while a name is looked up just as a name.
    const auto command = event.asOptional<int>();
    return command ? bus.ContainsEvent(*command) : bus.ContainsEvent(event.as<std::string>());
});
OFFER(EventCtrl::Cleanup);
