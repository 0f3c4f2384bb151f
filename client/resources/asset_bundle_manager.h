#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "client/core/singleton.h"
#include "client/resources/resources_manager.h"

namespace engine {
class Archive;
}

enum class ABType {
    UIRes = 1,
    Musics = 2,
    Prefabs = 4,
    Scenes = 8,
    Config = 16,
    Textures = 32,
    XML = 64,
    Lua = 128,
    Info = 256
};

// An open bundle. Its assets are named without the file extension.
class AssetBundleItem {
  public:
    explicit AssetBundleItem(std::shared_ptr<engine::Archive> bundle) : currentAB(std::move(bundle)) {}

    const std::shared_ptr<engine::Archive>& GetAssetBundle() const { return currentAB; }
    std::optional<std::string> LoadTextAsset(const std::string& assetName, bool isCache);
    std::vector<std::string> RetriveAllAssetName() const;

  private:
    std::shared_ptr<engine::Archive> currentAB;
    std::map<std::string, std::string> ht;
};

// Opens bundles when they are first needed, and keeps them open. If an update is installed, its bundles in the data
// folder are used before those of the app.
class AssetBundleManager : public Singleton<AssetBundleManager> {
  public:
    // Makes the engine load its assets from bundles.
    void Serve();

    // Returns a bundle such as "UIRes/LoadingUI", or null if it doesn't exist.
    std::shared_ptr<AssetBundleItem> GetAssetBundle(ABType type, const std::string& abName);
    // Splits a resource path: "A/B/C" is the asset C of the bundle "A/B", and "A/B" is the asset B of "A/A".
    static void GetAssetPathAndAssetNameByResPath(const std::string& resPath, std::string& bundlePath,
                                                  std::string& assetName);
    static ABType ResType2AbType(ResType type);
    // Returns the text of an asset: "a/b/c.txt" is the asset c of the bundle b.
    std::optional<std::string> GetConfigByAB(const std::string& configPath);

    // Unloads a bundle for the rest of the run. The bundle of a UI package is available again after a log-out.
    // `abName` is the bundle's key, such as "UIRes/loadingui.kelx".
    void UnloadAssetBundle(const std::string& abName);
    void UnloadAllAssetBundle() { assetBundleDic.clear(); }
    // Closes the bundles of the UI packages. They are opened again when they are needed.
    void RemoveAllUIAssetBundle();
    void RemoveUIAssetBundle(const std::string& key);

  private:
    std::map<std::string, std::shared_ptr<AssetBundleItem>> assetBundleDic;  // null for unloaded bundles
    std::vector<std::string> UIBundleList;                                   // keys of the bundles of UI packages
};
