#include "client/app/features.h"

#include "client/core/system_registry.h"

template <class Base, class... T>
static void create(std::vector<Base*>& all, Features<T...>) {
    all = {&T::inst()...};
}

void SystemRegistry::registryModleProx() {
    create(mModleProxList, AllModels());
}
void SystemRegistry::registryGameSystem() {
    create(mSystemList, AllControllers());
}
