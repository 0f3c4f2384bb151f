#include "client/app/features.h"

#include <deque>
#include <string>

#include "client/core/system_registry.h"
#include "client/resources/orvel_manager.h"

// What features inherit from their interfaces, under each one's own name for the scripts.
template <class T>
static const char* named(const char* method) {
    static auto& names = *new std::deque<std::string>;  // as long as the program runs
    return names.emplace_back(className(typeid(T)) + "::" + method).c_str();
}

template <class T>
struct Inherited {
    static void OnExit(T& one) { one.OnExit(); }
    static inline const engine::ScriptOperation exit{named<T>("OnExit"), engine::scriptMethod<&OnExit>};

    // A patch may fill the step of a feature that has none.
    static void OnUpdate(T& one) {
        if (update.filled && update.call(one)) return;
        one.OnUpdate();
    }
    static inline PatchSlot<T, void> update{named<T>("OnUpdate"), engine::scriptMethod<&OnUpdate>};
};

template <class T>
struct Patchable {
    // The class goes on without its patches and without what it knew of the player.
    static void Release(T& one) {
        PatchSlotBase::clearClass(className(typeid(T)));
        OrvelManager::inst().DisposeHotfix(OrvelManager::controllerPatches + className(typeid(T)));
        if constexpr (requires { one.Forget(); }) one.Forget();
    }
    static inline const engine::ScriptOperation release{named<T>("Release"), engine::scriptMethod<&Release>};
};

template <class T>
static void step() {
    (void)&Inherited<T>::exit;
    constexpr bool hasOwn = std::is_same_v<decltype(&T::OnUpdate), void (T::*)()>;
    if constexpr (hasOwn)
        T::inst().OnUpdate();
    else
        Inherited<T>::OnUpdate(T::inst());
}

template <class Base, class... T>
static void create(std::vector<Base*>& all, std::vector<void (*)()>& steps, Features<T...>) {
    all = {&T::inst()...};
    steps.insert(steps.end(), {&step<T>...});
}

template <class... T>
static void patch(Features<T...>) {
    ((void)&Patchable<T>::release, ...);
    (OrvelManager::inst().Hotfix(OrvelManager::controllerPatches + className(typeid(T)), T::inst()), ...);
}

void SystemRegistry::RegistryTSingleHotFix() {
    patch(AllPatched());
}
OFFER(SystemRegistry::RegistryTSingleHotFix);

void SystemRegistry::registryModleProx() {
    create(mModleProxList, m_steps, AllModels());
}
void SystemRegistry::registryGameSystem() {
    create(mSystemList, m_steps, AllControllers());
}
