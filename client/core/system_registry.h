#pragma once

#include <vector>

#include "client/core/listening.h"
#include "client/core/singleton.h"

// A feature's data: holds it, sends its requests, hears the replies. Every model registers its listeners in OnEnter.
class IModleProx {
  public:
    virtual ~IModleProx() = default;
    virtual void OnEnter() = 0;
    virtual void OnReadModel() {}
    virtual void OnExit() { m_listening.stop(); }
    virtual void OnUpdate() {}
    virtual void saveData() {}
    // The player leaves: what was his goes, and the model is as at the start of the program.
    virtual void Forget() = 0;

  protected:
    Listening m_listening;
};

// A feature's controller: opens and closes its windows, acts for the player, reacts to events.
class IGameSystem {
  public:
    virtual ~IGameSystem() = default;
    virtual void OnEnter() = 0;
    virtual void OnUpdate() {}
    virtual void OnExit() { m_listening.stop(); }
    // As for models; a controller keeps little of a player.
    virtual void Forget() {}

  protected:
    Listening m_listening;
};

// Creates the models and controllers of the whole client in their order, lets each register its listeners, and steps
// them every frame. Replies rely on the order: all models hear them before the first controller does.
class SystemRegistry : public Singleton<SystemRegistry> {
  public:
    void InitGame();
    void OnUpdate();
    // Installs the patches of all models and controllers that scripts may mend.
    void RegistryTSingleHotFix();

    const std::vector<IModleProx*>& models() const { return mModleProxList; }
    const std::vector<IGameSystem*>& controllers() const { return mSystemList; }

  private:
    // The lists of all features stand in client/app/features.h.
    void registryModleProx();
    void registryGameSystem();

    std::vector<IGameSystem*> mSystemList;
    std::vector<IModleProx*> mModleProxList;
    std::vector<void (*)()> m_steps;  // of all models, then of all controllers
};
