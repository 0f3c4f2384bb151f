#include "client/app/features.h"

#include <deque>
#include <string>

#include "client/core/system_registry.h"
#include "client/resources/orvel_manager.h"

// The name under which scripts find a method that a feature inherits from its interface, such as "ShopSys::OnExit".
template <class T>
static const char* named(const char* method) {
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
struct StepOf {
    static constexpr bool isOwn = std::is_same_v<decltype(Step::template method<T>), void (T::*const)()>;
    static void take(T& one) {
        if constexpr (!isOwn)
            if (known.filled && known.call(one)) return;
        (one.*Step::template method<T>)();
    }
    static inline std::conditional_t<isOwn, const engine::ScriptOperation, PatchSlot<T, void>> known{
        named<T>(Step::name), engine::scriptMethod<&take>};
};

template <class T>
struct Patchable {
    // Removes the script patches of the class, and clears the player's data from it.
    static void Release(T& one) {
        PatchSlotBase::clearClass(className(typeid(T)));
        OrvelManager::inst().DisposeHotfix(OrvelManager::controllerPatches + className(typeid(T)));
        if constexpr (requires { one.Forget(); }) one.Forget();
    }
    static inline const engine::ScriptOperation release{named<T>("Release"), engine::scriptMethod<&Release>};
};

template <class T>
static void step() {
    StepOf<T, OnUpdate>::take(T::inst());
}

template <class T, class... Steps>
static void offer() {
    ((void)&StepOf<T, Steps>::known, ...);
}

template <class Base, class... T>
static void create(std::vector<Base*>& all, std::vector<void (*)()>& steps, Features<T...>) {
    (offer<T, OnEnter, OnExit>(), ...);
    if constexpr (std::is_same_v<Base, IModleProx>) (offer<T, OnReadModel, saveData>(), ...);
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
