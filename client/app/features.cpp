#include "client/app/features.h"

#include "client/core/system_registry.h"
#include "client/resources/orvel_manager.h"

template <class Base, class... T>
static void create(std::vector<Base*>& all, Features<T...>) {
    all = {&T::inst()...};
}

template <class... T>
static void patch(Features<T...>) {
    (OrvelManager::inst().Hotfix(OrvelManager::controllerPatches + className(typeid(T)), T::inst()), ...);
}

void SystemRegistry::RegistryTSingleHotFix() {
    patch(AllPatched());
}

void SystemRegistry::registryModleProx() {
    create(mModleProxList, AllModels());
}
void SystemRegistry::registryGameSystem() {
    create(mSystemList, AllControllers());
}
