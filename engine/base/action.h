#pragma once

#include <cstring>
#include <functional>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

#include "engine/base/ref.h"

namespace engine {

// The common base of all Action types. It stores what is called: a method of an object, or a callable such as a lambda.
class ActionTarget {
  public:
    friend bool operator==(const ActionTarget& a, const ActionTarget& b) {
        return a.m_object == b.m_object && a.m_callable == b.m_callable &&
               std::memcmp(a.m_method, b.m_method, sizeof m_method) == 0;
    }
    explicit operator bool() const { return m_object || m_callable; }
    // Returns false once the action's owner is destroyed. From then on, calling the action does nothing.
    bool isAlive() const { return !m_owner.hasLostTarget(); }
    // Returns the engine object to which the action is bound. Null if there is none, or if it was destroyed.
    Object* owner() const { return m_owner.get(); }

  protected:
    template <class... Args>
    friend class Action;

    void* m_object = nullptr;
    Ref<Object> m_owner;
    unsigned char m_method[2 * sizeof(void*)] = {};
    std::shared_ptr<void> m_callable;
    void (*m_callWithoutArguments)(const ActionTarget&) = nullptr;
};

// A callback that can be compared. Two actions are equal if they have the same object and method. So a listener that
// was added as Action(this, &ShopSys::Refresh) can be removed by the same expression. An action made from a lambda
// equals only its copies. A method without parameters fits every action. Once the engine object is destroyed, calling
// the action does nothing.
template <class... Args>
class Action : public ActionTarget {
  public:
    Action() = default;
    Action(std::nullptr_t) {}

    template <class T, class C, class R, class... P>
    requires std::is_base_of_v<C, T> Action(T* object, R (C::*method)(P...)) {
        bind<C, R (C::*)(P...), P...>(object, method);
        setOwner(object);
    }
    template <class T, class C, class R, class... P>
    requires std::is_base_of_v<C, T> Action(T* object, R (C::*method)(P...) const) {
        bind<C, R (C::*)(P...) const, P...>(object, method);
        setOwner(object);
    }

    template <class F>
    requires(!std::is_base_of_v<ActionTarget, std::decay_t<F>> &&
             (std::is_invocable_v<F&, Args...> || std::is_invocable_v<F&>)) Action(F callable) {
        bindCallable(std::move(callable));
    }
    // The callable is no longer called once `owner` is destroyed.
    template <class F>
    requires(std::is_invocable_v<F&, Args...> || std::is_invocable_v<F&>) Action(Object* owner, F callable) {
        bindCallable(std::move(callable));
        m_owner = owner;
    }

    // Makes an action from a method that takes a class derived from the action's argument type. The caller must make
    // sure that only objects of the derived class are passed.
    template <class T, class C, class R, class P>
    static Action withDowncast(T* object, R (C::*method)(P)) {
        Action action;
        action.setMethod(static_cast<C*>(object), method);
        action.setOwner(object);
        action.m_call = [](const ActionTarget& self, Args... args) {
            R (C::*stored)(P);
            std::memcpy(&stored, static_cast<const Action&>(self).m_method, sizeof stored);
            (static_cast<C*>(static_cast<const Action&>(self).m_object)->*stored)(static_cast<P>(args)...);
        };
        return action;
    }

    // Converts an action without parameters to one that ignores its arguments.
    template <class... None>
    requires(sizeof...(None) == 0 && sizeof...(Args) > 0) Action(const Action<None...>& plain) : ActionTarget(plain) {}

    void operator()(Args... args) const {
        if (!*this || !isAlive()) return;
        if (m_call)
            m_call(*this, args...);
        else if (m_callWithoutArguments)
            m_callWithoutArguments(*this);
    }

  private:
    template <class C, class M>
    void setMethod(C* object, M method) {
        static_assert(sizeof(M) <= sizeof m_method);
        m_object = const_cast<std::remove_const_t<C>*>(object);
        std::memcpy(m_method, &method, sizeof method);
    }
    // Makes the object the action's owner if it is an engine Object. Checks the type T, because the class that declares
    // the method may be a base class that isn't derived from Object.
    template <class T>
    void setOwner(T* object) {
        Object* owner = nullptr;
        if constexpr (std::is_base_of_v<Object, T>)
            owner = const_cast<std::remove_const_t<T>*>(object);
        else if constexpr (std::is_polymorphic_v<T>)
            owner = dynamic_cast<Object*>(const_cast<std::remove_const_t<T>*>(object));
        m_owner = owner;
    }
    template <class C, class M, class... P>
    void bind(C* object, M method) {
        static_assert(sizeof...(P) == 0 || std::is_invocable_v<M, C*, Args...>,
                      "the method can't be called with the arguments of this action");
        setMethod(object, method);
        if constexpr (sizeof...(P) == 0) {
            m_callWithoutArguments = [](const ActionTarget& self) {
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
            m_callWithoutArguments = [](const ActionTarget& self) {
                (*static_cast<F*>(static_cast<const Action&>(self).m_callable.get()))();
            };
    }

    void (*m_call)(const ActionTarget&, Args...) = nullptr;
};

template <class T, class C, class R, class... P>
Action(T*, R (C::*)(P...)) -> Action<P...>;
template <class T, class C, class R, class... P>
Action(T*, R (C::*)(P...) const) -> Action<P...>;

// A list of listeners, called in the order in which they were added. Adding or removing one during raise() takes effect
// at the next raise(). If a listener throws, the remaining ones aren't called, and raise() throws too.
template <class... Args>
class Event {
  public:
    using Listener = Action<Args...>;

    Event() = default;
    Event(const Event&) = default;
    // Keeps its own listeners. So assigning a new object to a model replaces the data, and the model still gets events.
    Event& operator=(const Event&) { return *this; }

    // A listener that is added twice is called twice.
    void add(Listener listener) { writableListeners().push_back(std::move(listener)); }
    // Does nothing if an equal listener is already there.
    void addOnce(Listener listener) {
        if (!has(listener)) add(std::move(listener));
    }
    // Removes only the last of several equal listeners.
    void remove(const Listener& listener) {
        if (!has(listener)) return;
        std::vector<Listener>& all = writableListeners();
        for (size_t i = all.size(); i-- > 0;) {
            if (all[i] == listener) {
                all.erase(all.begin() + static_cast<std::ptrdiff_t>(i));
                return;
            }
        }
    }
    // Removes all listeners, then adds this one.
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

    // Calls only the listener whose owner gets the highest value from `rank`, or the last added of several such
    // listeners. Ignores listeners whose owner is destroyed. Returns false if no listener was called.
    template <class Rank>
    bool raiseHighest(Rank rank, Args... args) const {
        const Listener* highest = nullptr;
        for (size_t i = size(); i-- > 0;) {
            const Listener& one = (*m_listeners)[i];
            if (one.isAlive() && (!highest || rank(one.owner()) > rank(highest->owner()))) highest = &one;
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
        forEach([&](const Listener& listener) { listener(args...); });
    }
    // Passes each listener to `call` instead of calling it. The caller can then catch the exceptions of each listener.
    template <class Call>
    void forEach(Call call) const {
        if (!m_listeners) return;
        std::shared_ptr<const std::vector<Listener>> snapshot = m_listeners;
        for (const Listener& listener : *snapshot) call(listener);
    }

  private:
    // Returns the list so that it can be changed. Copies the list first if a raise() is still reading it.
    std::vector<Listener>& writableListeners() {
        if (!m_listeners)
            m_listeners = std::make_shared<std::vector<Listener>>();
        else if (m_listeners.use_count() > 1)
            m_listeners = std::make_shared<std::vector<Listener>>(*m_listeners);
        return *m_listeners;
    }

    std::shared_ptr<std::vector<Listener>> m_listeners;
};

// An event that adds a listener only if it doesn't have an equal one yet. UI widgets use it for their events.
template <class... Args>
class DistinctEvent : public Event<Args...> {
  public:
    void add(Action<Args...> listener) { this->addOnce(std::move(listener)); }
};

}  // namespace engine
