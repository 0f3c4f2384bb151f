#pragma once

#include <vector>

#include "client/core/listening.h"
#include "client/core/singleton.h"

// Base of a feature's model, which keeps the feature's data, sends its requests and receives the replies. OnEnter()
// registers the listeners.
class IModleProx {
  public:
    virtual ~IModleProx() = default;
    virtual void OnEnter() = 0;
    virtual void OnReadModel() {}
    virtual void OnExit() { m_listening.stop(); }
    virtual void OnUpdate() {}
    virtual void saveData() {}
    // Runs when the player logs out. Deletes their data by assigning a new object, such as `*this = MailProxy();`. This
    // resets all members, and keeps the listeners.
    virtual void Forget() = 0;

  protected:
    Listening m_listening;
};

// Base of a feature's controller, which opens and closes the feature's windows, carries out what the player does there,
// and reacts to events.
class IGameSystem {
  public:
    virtual ~IGameSystem() = default;
    virtual void OnEnter() = 0;
    virtual void OnUpdate() {}
    virtual void OnExit() { m_listening.stop(); }
    // Runs when the player logs out. Most controllers have no data to delete.
    virtual void Forget() {}

  protected:
    Listening m_listening;
};

// Creates all models and controllers of the client, registers their listeners, and updates them in each frame. Their
// order matters, because all models must receive a reply before the first controller does.
class SystemRegistry : public Singleton<SystemRegistry> {
  public:
    void InitGame();
    void OnUpdate();
    // Installs the scripts' patches for all models and controllers that can be patched.
    void RegistryTSingleHotFix();

    const std::vector<IModleProx*>& models() const { return mModleProxList; }
    const std::vector<IGameSystem*>& controllers() const { return mSystemList; }

  private:
    // Defined in client/app/features.cpp.
    void registryModleProx();
    void registryGameSystem();

    std::vector<IGameSystem*> mSystemList;
    std::vector<IModleProx*> mModleProxList;
    std::vector<void (*)()> m_steps;  // update functions of all models, then of all controllers
};
