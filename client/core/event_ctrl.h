#pragma once

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeindex>

#include "client/core/singleton.h"
#include "engine/base/action.h"
#include "engine/base/log.h"

class HttpMsgRspdBase;

// A named event with the types of its arguments. Raising it with other arguments doesn't compile, and neither does a
// listener that takes others.
template <class... Args>
struct GameEvent {
    std::string_view name;
    constexpr operator std::string_view() const { return name; }
};
template <class T>
inline constexpr bool isGameEvent = false;
template <class... Args>
inline constexpr bool isGameEvent<GameEvent<Args...>> = true;

// The client's event bus. Features raise named events when something changes, and every reply of the server is raised
// under its command. Listeners are methods and run in the order in which they were added. Add them with a Listening
// (listening.h), which also removes them:
//
//     EventCtrl::inst().TriggerEvent(GameEventType::EVENT_BATTLEOVER, true);
//
// Scripts and the SDK raise events by their names. All listeners of an event must take the same arguments, or
// std::invalid_argument is thrown. If a listener throws, the remaining ones don't run, and the code that raised the
// event gets the exception. Listeners of scripts run last.
class EventCtrl : public Singleton<EventCtrl> {
  public:
    // Texts and records are passed by reference, numbers by value.
    template <class T>
    using Arg = std::conditional_t<std::is_scalar_v<std::decay_t<T>>, std::decay_t<T>, const std::decay_t<T>&>;
    template <class... Args>
    using Handler = engine::Action<Arg<Args>...>;

    template <class... Args, class T, class C, class R, class... P>
    void AddEventListener(const GameEvent<Args...>& event, T* target, R (C::*method)(P...)) {
        list<Args...>(event.name, true)->event.add(Handler<Args...>(target, method));
    }
    template <class... Args, class T, class C, class R, class... P>
    void RemoveEventListener(const GameEvent<Args...>& event, T* target, R (C::*method)(P...)) {
        if (auto* known = list<Args...>(event.name, false)) known->event.remove(Handler<Args...>(target, method));
        eraseIfEmpty(event.name);
    }
    template <class... Args>
    void TriggerEvent(const GameEvent<Args...>& event, const std::type_identity_t<Args>&... args) {
        raise<Args...>(event.name, args...);
    }

    // Like TriggerEvent(), but if a listener throws, the others still run.
    template <class... Args>
    void TriggerEach(const GameEvent<Args...>& event, const std::type_identity_t<Args>&... args) {
        if (const auto* known = list<Args...>(event.name, false)) {
            const engine::Event<Arg<Args>...> snapshot = known->event;
            snapshot.forEach(
                [&](const Handler<Args...>& listener) { engine::tryOrLog(event.name, [&] { listener(args...); }); });
        }
        raiseForScripts<Args...>(event.name, args...);
    }

    template <class Key, class T, class C, class R, class... P>
    requires(!isGameEvent<Key>) void AddEventListener(const Key& key, T* target, R (C::*method)(P...)) {
        list<P...>(key, true)->event.add(Handler<P...>(target, method));
    }
    template <class Key, class T, class C, class R, class... P>
    requires(!isGameEvent<Key>) void RemoveEventListener(const Key& key, T* target, R (C::*method)(P...)) {
        if (auto* known = list<P...>(key, false)) known->event.remove(Handler<P...>(target, method));
        eraseIfEmpty(key);
    }
    // Adds any other callable. State its argument types: AddHandler<int>(key, handler).
    template <class... Args>
    void AddHandler(std::string_view key, const Handler<Args...>& handler) {
        list<Args...>(key, true)->event.add(handler);
    }
    template <class... Args>
    void AddHandler(int key, const Handler<Args...>& handler) {
        list<Args...>(key, true)->event.add(handler);
    }

    template <class Key, class... Args>
    requires(!isGameEvent<Key>) void TriggerEvent(const Key& key, const Args&... args) {
        // Pass text literals as std::string, which is what listeners take.
        raise<std::conditional_t<std::is_convertible_v<Args, std::string_view>, std::string, Args>...>(key, args...);
    }

    // Raises a reply's JSON text for scripts. Does nothing if the listeners of this command take anything but a text.
    void TriggerEvent(int command, const std::string& payload);

    // Adds a script function as a listener. It receives all arguments of the event.
    void AddScriptListener(const std::string& key, const engine::ScriptValue& function);
    void RemoveScriptListener(std::string_view key, const engine::ScriptValue& function);
    // Raises an event for a script. `event` is the event's name, or the command of a reply to simulate. Throws
    // std::exception if the listeners take arguments of other types.
    void TriggerByScript(const engine::ScriptValue& event, std::span<const engine::ScriptValue> values);

    // Adds or removes a listener for a reply. The method's parameter decides for which one.
    template <class T, class C, class R, class Reply>
    void AddReplyListener(T* target, R (C::*method)(const Reply&)) {
        list<HttpMsgRspdBase>(ReplyKey(Reply::wCmd), true)->event.add(replyHandler(target, method));
    }
    template <class T, class C, class R, class Reply>
    void RemoveReplyListener(T* target, R (C::*method)(const Reply&)) {
        const std::string key = ReplyKey(Reply::wCmd);
        if (auto* known = list<HttpMsgRspdBase>(key, false)) known->event.remove(replyHandler(target, method));
        eraseIfEmpty(key);
    }
    static std::string ReplyKey(int command) { return "msgtype_" + std::to_string(command); }
    // Sets the server clock from the reply, then raises its command.
    void ServerRspd(const HttpMsgRspdBase& data);

    bool ContainsEvent(std::string_view eventType) const {
        return StrTheRouter.find(eventType) != StrTheRouter.end() || m_scripts.contains(eventType);
    }
    bool ContainsEvent(int eventType) const {
        return IntTheRouter.contains(eventType) || ContainsEvent(ReplyKey(eventType));
    }
    // Calls only one listener: the last one added, or the one whose owner has the highest rank. Returns false if there
    // is no listener.
    bool TriggerLast(std::string_view eventType, int (*rank)(const engine::Object* owner) = nullptr);
    void Cleanup();

  private:
    struct ListenerList {
        explicit ListenerList(std::type_index signature) : signature(signature) {}
        virtual ~ListenerList() = default;
        virtual bool empty() const = 0;
        virtual void raise(std::span<const engine::ScriptValue> values) const = 0;
        const std::type_index signature;
    };
    template <class... Args>
    struct TypedList : ListenerList {
        TypedList() : ListenerList(typeid(void(Args...))) {}
        bool empty() const override { return event.empty(); }
        void raise(std::span<const engine::ScriptValue> values) const override {
            if constexpr ((std::is_default_constructible_v<std::decay_t<Args>> && ...))
                if (values.size() == sizeof...(Args)) return raise(values, std::index_sequence_for<Args...>());
            throw std::invalid_argument("the event's listeners take other arguments");
        }
        template <size_t... I>
        void raise([[maybe_unused]] std::span<const engine::ScriptValue> values, std::index_sequence<I...>) const {
            const engine::Event<Args...> snapshot = event;
            snapshot.raise(values[I].template as<std::decay_t<Args>>()...);
        }
        engine::Event<Args...> event;
    };
    using StrRouter = std::map<std::string, std::unique_ptr<ListenerList>, std::less<>>;
    using IntRouter = std::map<int, std::unique_ptr<ListenerList>>;

    StrRouter& router(std::string_view) { return StrTheRouter; }
    IntRouter& router(int) { return IntTheRouter; }

    template <class... P, class Key>
    TypedList<Arg<P>...>* list(const Key& key, bool make) {
        using List = TypedList<Arg<P>...>;
        auto& all = router(key);
        auto found = all.find(key);
        if (found == all.end()) {
            if (!make) return nullptr;
            found = all.emplace(key, std::make_unique<List>()).first;
        }
        if (found->second->signature != std::type_index(typeid(void(Arg<P>...)))) throwWrongArguments(key);
        return static_cast<List*>(found->second.get());
    }
    template <class... P, class Key, class... Args>
    void raise(const Key& key, const Args&... args) {
        if (auto* known = list<P...>(key, false)) {
            // Use a copy, because a listener may remove the last listener, which deletes the list.
            const engine::Event<Arg<P>...> snapshot = known->event;
            snapshot.raise(args...);
        }
        if constexpr (!std::is_same_v<Key, int>) raiseForScripts<P...>(key, args...);
    }
    template <class... P, class... Args>
    void raiseForScripts(std::string_view key, const Args&... args) {
        if (m_scripts.empty()) return;
        [&](const std::decay_t<P>&... typed) {
            const engine::ScriptValue::Argument arguments[] = {{&engine::scriptType<P>, &typed}..., {}};
            callScripts(key, {arguments, sizeof...(P)});
        }(args...);
    }
    void callScripts(std::string_view key, std::span<const engine::ScriptValue::Argument> arguments);
    template <class Key>
    void eraseIfEmpty(const Key& key) {
        auto& all = router(key);
        const auto found = all.find(key);
        if (found != all.end() && found->second->empty()) all.erase(found);
    }
    template <class T, class C, class R, class Reply>
    static engine::Action<const HttpMsgRspdBase&> replyHandler(T* target, R (C::*method)(const Reply&)) {
        return engine::Action<const HttpMsgRspdBase&>::withDowncast(target, method);
    }
    [[noreturn]] static void throwWrongArguments(std::string_view key);
    [[noreturn]] static void throwWrongArguments(int key) { throwWrongArguments(std::to_string(key)); }

    StrRouter StrTheRouter;
    IntRouter IntTheRouter;
    std::multimap<std::string, engine::ScriptValue, std::less<>> m_scripts;
};
