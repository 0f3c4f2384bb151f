#include "client/app/features.h"

#include <deque>
#include <string>

#include "client/core/system_registry.h"
#include "client/resources/orvel_manager.h"

// Returns the name under which scripts find a method that a feature inherits from its interface, such as
// "ShopSys::OnExit".
template <class T>
static const char* methodName(const char* method) {
    static auto& names = *new std::deque<std::string>;  // never freed, because the returned pointers stay in use
    return names.emplace_back(className(typeid(T)) + "::" + method).c_str();
}

// The methods that features inherit from IModleProx and IGameSystem. The game itself calls only the first two. Scripts
// can call all of them, and can replace those that a feature doesn't override.
#define STEP(step)                                 \
    struct step {                                  \
        static constexpr const char* name = #step; \
        template <class T>                         \
        static constexpr auto method = &T::step;   \
    }
STEP(OnEnter);
STEP(OnUpdate);
STEP(OnExit);
STEP(OnReadModel);
STEP(saveData);

template <class T, class Step>
struct LifecycleMethod {
    static constexpr bool isOwn = std::is_same_v<decltype(Step::template method<T>), void (T::*const)()>;
    static void callMethod(T& one) {
        if constexpr (!isOwn)
            if (slot.filled && slot.call(one)) return;
        (one.*Step::template method<T>)();
    }
    static inline std::conditional_t<isOwn, const engine::ScriptOperation, PatchSlot<T, void>> slot{
        methodName<T>(Step::name), engine::scriptMethod<&callMethod>};
};

template <class T>
struct ReleaseOperation {
    // Removes the script patches of the class, and clears the player's data from it.
    static void Release(T& one) {
        PatchSlotBase::clearClass(className(typeid(T)));
        OrvelManager::inst().DisposeHotfix(OrvelManager::controllerPatches + className(typeid(T)));
        if constexpr (requires { one.Forget(); }) one.Forget();
    }
    static inline const engine::ScriptOperation release{methodName<T>("Release"), engine::scriptMethod<&Release>};
};

template <class T>
static void callOnUpdate() {
    LifecycleMethod<T, OnUpdate>::callMethod(T::inst());
}

template <class T, class... Steps>
static void registerLifecycleMethods() {
    ((void)&LifecycleMethod<T, Steps>::slot, ...);
}

template <class Base, class... T>
static void create(std::vector<Base*>& all, std::vector<void (*)()>& steps, Features<T...>) {
    (registerLifecycleMethods<T, OnEnter, OnExit>(), ...);
    if constexpr (std::is_same_v<Base, IModleProx>) (registerLifecycleMethods<T, OnReadModel, saveData>(), ...);
    all = {&T::inst()...};
    steps.insert(steps.end(), {&callOnUpdate<T>...});
}

template <class... T>
static void installPatches(Features<T...>) {
    ((void)&ReleaseOperation<T>::release, ...);
    (OrvelManager::inst().Hotfix(OrvelManager::controllerPatches + className(typeid(T)), T::inst()), ...);
}

void SystemRegistry::RegistryTSingleHotFix() {
    installPatches(AllPatched());
}
OFFER(SystemRegistry::RegistryTSingleHotFix);

void SystemRegistry::registryModleProx() {
    create(mModleProxList, m_steps, AllModels());
}
void SystemRegistry::registryGameSystem() {
    create(mSystemList, m_steps, AllControllers());
}
