#pragma once

#include <span>
#include <string>
#include <typeinfo>

#include "client/core/patch.h"
#include "engine/scene/behaviour.h"
#include "engine/scene/node.h"

// The class's own name, as scripts and scene objects know it.
std::string className(const std::type_info& type);

// Scripts find a single object by its class's name, once anything in the program asks for it.
template <class T>
struct ScriptedSingle {
    static inline const engine::ScriptSingle known{typeid(T), [](lua_State* state) {
                                                       if constexpr (requires { T::inst(); })
                                                           engine::ScriptConvert<T>::push(state, T::inst());
                                                       else
                                                           engine::ScriptConvert<T>::push(state, T::Instance());
                                                   }};
};

// One object of a class for the whole run, made when first asked for. init() runs once the object is in place, so it
// may use inst() itself.
template <class T>
class Singleton {
  public:
    static T& inst() {
        (void)&ScriptedSingle<T>::known;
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

// The same for classes whose methods scripts may replace.
template <class T>
class TSingletonHotfix {
  public:
    static T& Instance() {
        (void)&ScriptedSingle<T>::known;
        if (!s_instance) {
            s_instance = new T;
            static_cast<TSingletonHotfix*>(s_instance)->init();
        }
        return *s_instance;
    }
    static T& inst() { return Instance(); }
    // Drops the class's patches and the object; the next access makes a new one.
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

// One behaviour of a class: the one that woke last in the scene, or a new one on a scene object named after the class.
// init() runs only for those that inst() makes. Overriders of awake() call this one first.
template <class T>
class SingletonMono : public engine::Behaviour {
  public:
    static T& inst() {
        (void)&ScriptedSingle<T>::known;
        if (!s_instance) {
            T* made = engine::Node::create(className(typeid(T)))->template add<T>();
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

struct InfoField;
namespace info {
void load(const std::string& name, std::span<const InfoField> fields, void* owner);
}

// One object of a class that designers fill in content/info/<class>.txt, read when it is first asked for. The class
// lists its INFO_FIELDS (client/core/info_file.h).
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
