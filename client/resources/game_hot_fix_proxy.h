#pragma once

#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "client/resources/patch_item.h"
#include "engine/base/action.h"

// Updates the script patches after the bundles: downloads the list of patches that the resource server names, and the
// files that have changed. The game doesn't wait for this, and installs patches when they arrive. If it runs from the
// source tree, it uses the patches in content/scripts/luaHotfix/ instead.
class GameHotFixProxy : public Singleton<GameHotFixProxy>, public IModleProx {
  public:
    bool hotFix = false;  // the update of the patches has ended, even if it failed
    // Raised with all patches of this run when they are ready to be installed.
    engine::Event<const std::vector<PatchItem>&> PatchesArrived;

    void OnEnter() override;
    void Forget() override {}  // patches don't depend on the player

  private:
    void checkHotFixUpdate();
    void loadPatchListFile();
    void patchListLoadSuccess(const std::string& bytes);
    void comparePatchList(const std::string& remotePatchStr);
    void loadPatches(const std::vector<PatchItem>& patches);
    void patchesLoadComplete();
    void install();

    std::vector<PatchItem> m_remotePatchList;  // the patches of this run
};
