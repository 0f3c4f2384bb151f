#pragma once

#include <vector>

#include "client/core/singleton.h"

// A feature's data: holds it, sends its requests, hears the replies. Every model registers its listeners in OnEnter.
class IModleProx {
  public:
    virtual ~IModleProx() = default;
    virtual void OnEnter() = 0;
    virtual void OnReadModel() {}
    virtual void OnExit() {}
    virtual void OnUpdate() {}
    virtual void saveData() {}
};

// A feature's controller: opens and closes its windows, acts for the player, reacts to events.
class IGameSystem {
  public:
    virtual ~IGameSystem() = default;
    virtual void OnEnter() = 0;
    virtual void OnUpdate() {}
    virtual void OnExit() {}
};

// Creates the models and controllers of the whole client in their order, lets each register its listeners, and steps
// them every frame. Replies rely on the order: all models hear them before the first controller does.
class SystemRegistry : public Singleton<SystemRegistry> {
  public:
    void InitGame();
    void OnUpdate();

    const std::vector<IModleProx*>& models() const { return mModleProxList; }
    const std::vector<IGameSystem*>& controllers() const { return mSystemList; }

  private:
    // The lists of all features stand in client/app/features.cpp.
    void registryModleProx();
    void registryGameSystem();

    std::vector<IGameSystem*> mSystemList;
    std::vector<IModleProx*> mModleProxList;
};
