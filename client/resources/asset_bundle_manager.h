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

// An open bundle. Assets are asked for by name, without the file's ending.
class AssetBundleItem {
  public:
    AssetBundleItem(ABType type, std::shared_ptr<engine::Archive> bundle) : type(type), currentAB(std::move(bundle)) {}

    const std::shared_ptr<engine::Archive>& GetAssetBundle() const { return currentAB; }
    std::optional<std::string> LoadTextAsset(const std::string& assetName, bool isCache);
    std::vector<std::string> RetriveAllAssetName() const;

    const ABType type;

  private:
    std::shared_ptr<engine::Archive> currentAB;
    std::map<std::string, std::string> ht;
};

// Opens bundles when something in them is first asked for, and keeps them open. A bundle comes from the data folder
// when an update has raised the version of the assets above the app's own, or else from the app.
class AssetBundleManager : public Singleton<AssetBundleManager> {
  public:
    // From now on the engine's assets come from bundles.
    void Serve();

    // "UIRes/LoadingUI"; null when neither folder has it.
    std::shared_ptr<AssetBundleItem> GetAssetBundle(ABType type, const std::string& abName);
    // "A/B/C" is asset C of the bundle A/B, "A/B" asset B of A/A.
    static void GetAssetPathAndAssetNameByResPath(const std::string& resPath, std::string& bundlePath,
                                                  std::string& assetName);
    static ABType ResType2AbType(ResType type);
    // "a/b/c.txt" is the text c of the bundle b.
    std::optional<std::string> GetConfigByAB(const std::string& configPath);

    // `abName` is a key: "UIRes/loadingui.kelx". What was unloaded stays away for the rest of the run.
    void UnloadAssetBundle(const std::string& abName);
    void UnloadAllAssetBundle() { assetBundleDic.clear(); }
    // What is asked for again is opened anew.
    void RemoveAllUIAssetBundle();
    void RemoveUIAssetBundle(const std::string& key);

  private:
    std::map<std::string, std::shared_ptr<AssetBundleItem>> assetBundleDic;
    std::vector<std::string> UIBundleList;
};
