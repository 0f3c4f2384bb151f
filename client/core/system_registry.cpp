#include "client/core/system_registry.h"

#include "client/core/singleton.h"
#include "engine/base/log.h"

// Logs the names in their order, because it decides which object receives a reply first.
template <class T>
static void logNames(std::string line, const std::vector<T*>& all) {
    for (const T* one : all) line += " " + className(typeid(*one));
    engine::Log::info(line);
}

void SystemRegistry::InitGame() {
    registryModleProx();
    registryGameSystem();
    logNames("models:", mModleProxList);
    logNames("controllers:", mSystemList);
    for (size_t i = 0; i < mModleProxList.size(); ++i) mModleProxList[i]->OnEnter();
    for (size_t i = 0; i < mSystemList.size(); ++i) mSystemList[i]->OnEnter();
}

void SystemRegistry::OnUpdate() {
    for (void (*const step)() : m_steps) engine::tryOrLog("update", step);
}
