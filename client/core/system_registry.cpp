#include "client/core/system_registry.h"

void SystemRegistry::InitGame() {
    registryModleProx();
    registryGameSystem();
    for (size_t i = 0; i < mModleProxList.size(); ++i) mModleProxList[i]->OnEnter();
    for (size_t i = 0; i < mSystemList.size(); ++i) mSystemList[i]->OnEnter();
}

void SystemRegistry::OnUpdate() {
    for (size_t i = 0; i < mModleProxList.size(); ++i) mModleProxList[i]->OnUpdate();
    for (size_t i = 0; i < mSystemList.size(); ++i) mSystemList[i]->OnUpdate();
}
