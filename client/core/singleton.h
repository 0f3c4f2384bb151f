#pragma once

#include <span>
#include <string>
#include <typeinfo>

#include "client/core/patch.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/node.h"

// Returns a class's name, as scripts and scene nodes use it.
std::string className(const std::type_info& type);

// Lets scripts find a singleton by its class's name. Works as soon as any code of the program uses the singleton.
template <class T>
struct ScriptedSingle {
    static inline const engine::ScriptSingleton registered{typeid(T), [](lua_State* state) {
                                                               if constexpr (requires { T::inst(); })
                                                                   engine::ScriptConverter<T>::push(state, T::inst());
                                                               else
                                                                   engine::ScriptConverter<T>::push(state,
                                                                                                    T::Instance());
                                                           }};
};

// Base of a class with a single object, which the first call of inst() creates. init() runs after the object is stored,
// so it may use inst(), too.
template <class T>
class Singleton {
  public:
    static T& inst() {
        (void)&ScriptedSingle<T>::registered;
        if (!s_instance) {
            s_instance = new T;
            static_cast<Singleton*>(s_instance)->init();
        }
        return *s_instance;
    }
    virtual ~Singleton() = default;
    virtual void Dispose() {}

  protected:
    Singleton() = default;
    virtual void init() {}

  private:
    static inline T* s_instance = nullptr;
};

// Like Singleton, for classes whose methods scripts may replace.
template <class T>
class TSingletonHotfix {
  public:
    static T& Instance() {
        (void)&ScriptedSingle<T>::registered;
        if (!s_instance) {
            s_instance = new T;
            static_cast<TSingletonHotfix*>(s_instance)->init();
        }
        return *s_instance;
    }
    static T& inst() { return Instance(); }
    // Deletes the object and the class's patches. The next access creates a new object.
    static void Release() {
        PatchSlotBase::clearClass(className(typeid(T)));
        delete s_instance;
        s_instance = nullptr;
    }
    virtual ~TSingletonHotfix() = default;

  protected:
    TSingletonHotfix() = default;
    virtual void init() {}

  private:
    static inline T* s_instance = nullptr;
};

// Base of a behaviour with a single object: the one that awoke last in the scene. If there is none, inst() creates one
// on a new node and calls init(). A class that overrides awake() must call this one first.
template <class T>
class SingletonMono : public engine::Behaviour {
  public:
    static T& inst() {
        (void)&ScriptedSingle<T>::registered;
        if (!s_instance) {
            T* made = engine::Node::create(className(typeid(T)))->template addBehaviour<T>();
            s_instance = made;
            static_cast<SingletonMono*>(made)->init();
        }
        return *s_instance.get();
    }
    static bool exists() { return static_cast<bool>(s_instance); }

  protected:
    void awake() override { s_instance = static_cast<T*>(this); }
    virtual void init() {}

  private:
    static inline engine::Ref<T> s_instance;
};

struct FieldReader;
namespace info {
void load(const std::string& name, std::span<const FieldReader> fields, void* owner);
}

// Base of a class whose single object designers describe in content/info/<class>.txt. The file is read when the object
// is first used. The class lists its fields in INFO_FIELDS (client/core/info_file.h).
template <class T>
class SingletonScriptableObject {
  public:
    static T& inst() {
        if (!s_instance) {
            s_instance = new T;
            info::load(className(typeid(T)), T::infoFields(), s_instance);
            static_cast<SingletonScriptableObject*>(s_instance)->init();
        }
        return *s_instance;
    }
    virtual ~SingletonScriptableObject() = default;

  protected:
    SingletonScriptableObject() = default;
    virtual void init() {}

  private:
    static inline T* s_instance = nullptr;
};
