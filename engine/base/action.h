#pragma once

#include <cstring>
#include <functional>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/base/ref.h"

namespace engine {

// What an action calls, without its argument types: an object and a method, or a callable of its own.
class ActionTarget {
  public:
    friend bool operator==(const ActionTarget& a, const ActionTarget& b) {
        return a.m_object == b.m_object && a.m_callable == b.m_callable &&
               std::memcmp(a.m_method, b.m_method, sizeof m_method) == 0;
    }
    explicit operator bool() const { return m_object || m_callable; }
    // False once the object it belongs to is destroyed; a call then does nothing.
    bool alive() const { return !m_owned || m_owner.get(); }
    // Null for a callable or a plain object.
    Object* owner() const { return m_owner.get(); }

  protected:
    template <class... Args>
    friend class Action;

    void* m_object = nullptr;
    Ref<Object> m_owner;
    bool m_owned = false;
    unsigned char m_method[2 * sizeof(void*)] = {};
    std::shared_ptr<void> m_callable;
    void (*m_plain)(const ActionTarget&) = nullptr;
};

// A callback with an identity: Action(this, &ShopSys::Refresh) equals any other one of the same object and method, so
// listeners can be found again and removed. One made of a lambda equals only its own copies. Methods without parameters
// fit every action. A call for a destroyed engine object does nothing.
template <class... Args>
class Action : public ActionTarget {
  public:
    Action() = default;
    Action(std::nullptr_t) {}

    template <class T, class C, class R, class... P>
    requires std::is_base_of_v<C, T> Action(T* object, R (C::*method)(P...)) {
        bind<C, R (C::*)(P...), P...>(object, method);
        follow(object);
    }
    template <class T, class C, class R, class... P>
    requires std::is_base_of_v<C, T> Action(T* object, R (C::*method)(P...) const) {
        bind<C, R (C::*)(P...) const, P...>(object, method);
        follow(object);
    }

    template <class F>
    requires(!std::is_base_of_v<ActionTarget, std::decay_t<F>> &&
             (std::is_invocable_v<F&, Args...> || std::is_invocable_v<F&>)) Action(F callable) {
        bindCallable(std::move(callable));
    }
    // The owner's end is the callable's end.
    template <class F>
    requires(std::is_invocable_v<F&, Args...> || std::is_invocable_v<F&>) Action(Object* owner, F callable) {
        bindCallable(std::move(callable));
        m_owned = true;
        m_owner = owner;
    }

    // For a method that takes a class derived from the argument's. The caller vouches that only such objects come.
    template <class T, class C, class R, class P>
    static Action casting(T* object, R (C::*method)(P)) {
        Action action;
        action.identify(static_cast<C*>(object), method);
        action.follow(object);
        action.m_call = [](const ActionTarget& self, Args... args) {
            R (C::*stored)(P);
            std::memcpy(&stored, static_cast<const Action&>(self).m_method, sizeof stored);
            (static_cast<C*>(static_cast<const Action&>(self).m_object)->*stored)(static_cast<P>(args)...);
        };
        return action;
    }

    // An action without parameters fits wherever one with parameters is asked for.
    template <class... None>
    requires(sizeof...(None) == 0 && sizeof...(Args) > 0) Action(const Action<None...>& plain) : ActionTarget(plain) {}

    void operator()(Args... args) const {
        if (!*this || !alive()) return;
        if (m_call)
            m_call(*this, args...);
        else if (m_plain)
            m_plain(*this);
    }

  private:
    template <class C, class M>
    void identify(C* object, M method) {
        static_assert(sizeof(M) <= sizeof m_method);
        m_object = const_cast<std::remove_const_t<C>*>(object);
        std::memcpy(m_method, &method, sizeof method);
    }
    // By the object itself, not by the class that has the method: that may be a plain base.
    template <class T>
    void follow(T* object) {
        Object* owner = nullptr;
        if constexpr (std::is_base_of_v<Object, T>)
            owner = const_cast<std::remove_const_t<T>*>(object);
        else if constexpr (std::is_polymorphic_v<T>)
            owner = dynamic_cast<Object*>(const_cast<std::remove_const_t<T>*>(object));
        if (!owner) return;
        m_owned = true;
        m_owner = owner;
    }
    template <class C, class M, class... P>
    void bind(C* object, M method) {
        static_assert(sizeof...(P) == 0 || std::is_invocable_v<M, C*, Args...>, "the method takes other arguments");
        identify(object, method);
        if constexpr (sizeof...(P) == 0) {
            m_plain = [](const ActionTarget& self) {
                M stored;
                std::memcpy(&stored, static_cast<const Action&>(self).m_method, sizeof stored);
                (static_cast<C*>(static_cast<const Action&>(self).m_object)->*stored)();
            };
        } else {
            m_call = [](const ActionTarget& self, Args... args) {
                M stored;
                std::memcpy(&stored, static_cast<const Action&>(self).m_method, sizeof stored);
                (static_cast<C*>(static_cast<const Action&>(self).m_object)->*stored)(args...);
            };
        }
    }
    template <class F>
    void bindCallable(F callable) {
        m_callable = std::make_shared<F>(std::move(callable));
        if constexpr (sizeof...(Args) > 0 && std::is_invocable_v<F&, Args...>)
            m_call = [](const ActionTarget& self, Args... args) {
                (*static_cast<F*>(static_cast<const Action&>(self).m_callable.get()))(args...);
            };
        else
            m_plain = [](const ActionTarget& self) {
                (*static_cast<F*>(static_cast<const Action&>(self).m_callable.get()))();
            };
    }

    void (*m_call)(const ActionTarget&, Args...) = nullptr;
};

template <class T, class C, class R, class... P>
Action(T*, R (C::*)(P...)) -> Action<P...>;
template <class T, class C, class R, class... P>
Action(T*, R (C::*)(P...) const) -> Action<P...>;

// A list of listeners, called in the order of adding. A raise works on the list as it stood when it began: who is added
// or removed meanwhile counts from the next raise. What a listener throws ends the raise and reaches the raiser.
template <class... Args>
class Event {
  public:
    using Listener = Action<Args...>;

    // Keeps duplicates, each is called.
    void add(Listener listener) { writable().push_back(std::move(listener)); }
    // Holds an equal pair once.
    void addOnce(Listener listener) {
        if (!has(listener)) add(std::move(listener));
    }
    // Takes out the last equal one.
    void remove(const Listener& listener) {
        if (!has(listener)) return;
        std::vector<Listener>& all = writable();
        for (size_t i = all.size(); i-- > 0;) {
            if (all[i] == listener) {
                all.erase(all.begin() + static_cast<std::ptrdiff_t>(i));
                return;
            }
        }
    }
    // Replaces all.
    void set(Listener listener) {
        clear();
        if (listener) add(std::move(listener));
    }
    void clear() { m_listeners.reset(); }
    bool empty() const { return !m_listeners || m_listeners->empty(); }
    size_t size() const { return m_listeners ? m_listeners->size() : 0; }
    bool has(const Listener& listener) const {
        if (!m_listeners) return false;
        for (const Listener& one : *m_listeners)
            if (one == listener) return true;
        return false;
    }

    // Calls only one of those whose owners live: the one whose owner has the highest rank, and of equals the one that
    // was added last. False without any.
    template <class Rank>
    bool raiseHighest(Rank rank, Args... args) const {
        const Listener* highest = nullptr;
        for (size_t i = size(); i-- > 0;) {
            const Listener& one = (*m_listeners)[i];
            if (one.alive() && (!highest || rank(one.owner()) > rank(highest->owner()))) highest = &one;
        }
        if (!highest) return false;
        const Listener chosen = *highest;
        chosen(args...);
        return true;
    }
    bool raiseLast(Args... args) const {
        return raiseHighest([](const Object*) { return 0; }, args...);
    }
    void raise(Args... args) const {
        each([&](const Listener& listener) { listener(args...); });
    }
    // The same list for a raiser with a way of its own to call.
    template <class Call>
    void each(Call call) const {
        if (!m_listeners) return;
        std::shared_ptr<const std::vector<Listener>> snapshot = m_listeners;
        for (const Listener& listener : *snapshot) call(listener);
    }

  private:
    // Copies the list when a raise is still reading it.
    std::vector<Listener>& writable() {
        if (!m_listeners)
            m_listeners = std::make_shared<std::vector<Listener>>();
        else if (m_listeners.use_count() > 1)
            m_listeners = std::make_shared<std::vector<Listener>>(*m_listeners);
        return *m_listeners;
    }

    std::shared_ptr<std::vector<Listener>> m_listeners;
};

// One that holds an equal pair once, however often it is added: what widgets tell.
template <class... Args>
class DistinctEvent : public Event<Args...> {
  public:
    void add(Action<Args...> listener) { this->addOnce(std::move(listener)); }
};

}  // namespace engine
