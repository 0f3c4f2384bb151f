#pragma once

#include <string>
#include <vector>

#include "client/core/system_registry.h"
#include "client/resources/patch_item.h"
#include "engine/base/action.h"

// Brings the script patches up to date once the bundles are: fetches the list that the resource server names, and each
// file that changed. Nobody waits for it; patches are installed when they arrive. A game that runs from the checkout
// takes those in content/scripts/luaHotfix/.
class GameHotFixProxy : public Singleton<GameHotFixProxy>, public IModleProx {
  public:
    bool hotFix = false;  // the step has ended
    // All patches of this run, to be installed.
    engine::Event<const std::vector<PatchItem>&> PatchesArrived;

    void OnEnter() override;
    void Forget() override {}  // patches are for all players

  private:
    void checkHotFixUpdate();
    void loadPatchListFile();
    void patchListLoadSuccess(const std::string& bytes);
    void comparePatchList(const std::string& remotePatchStr);
    void loadPatchItemList();
    void loadPatches(const std::vector<PatchItem>& patches);
    void patchLoaded(const PatchItem& patch, const std::string& bytes);
    void patchesLoadComplete();
    void install();
    void applyPatchComplete();

    std::vector<PatchItem> m_remotePatchList, m_dlPatchList, m_failedPatchList;
    bool m_hasList = false;  // the server's, of this run
    int m_rounds = 0;        // tries that are left
};
