/*
 * Opens asset bundles on demand and answers the engine's requests for archives. Serve installs a
 * finder that turns an asset path into bundle names and passes them to GetAssetBundle, which looks
 * among the open bundles, then in the folder of updates, then in the app itself. The unloading
 * methods rely on three states of a dictionary entry: a bundle, null for one that stays unloaded,
 * or no entry, so that the next request opens the file.
 */
#include "client/resources/asset_bundle_manager.h"

#include <algorithm>
#include <utility>

#include "client/core/file_utils.h"
#include "client/core/game_config.h"
#include "client/core/logger.h"
#include "client/resources/local_bundles.h"
#include "common/bundles.h"
#include "engine/base/log.h"
#include "engine/files/archive.h"
#include "engine/files/assets.h"
#include "engine/files/files.h"

using engine::Archive;

// Cuts at the last dot, so "a.b.txt" becomes "a.b"; a name without a dot stays whole.
static std::string assetNameOf(const std::string& file) {
    return file.substr(0, file.rfind('.'));
}

// Tries the texts kept by earlier calls, then the first file in the archive whose name matches
// without its extension. A failed read is logged but not kept, so the next call tries again.
std::optional<std::string> AssetBundleItem::LoadTextAsset(const std::string& assetName, bool isCache) {
    if (const auto known = ht.find(assetName); known != ht.end()) return known->second;
    const std::vector<std::string>& files = currentAB->names();
    const auto file = std::ranges::find(files, assetName, assetNameOf);
    std::optional<std::string> text = file == files.end() ? std::nullopt : currentAB->read(*file);
    if (!text) engine::Log::error(assetName + " == null,please check!");
    if (text && isCache) ht[assetName] = *text;
    return text;
}

std::vector<std::string> AssetBundleItem::RetriveAllAssetName() const {
    std::vector<std::string> names;
    std::ranges::transform(currentAB->names(), std::back_inserter(names), assetNameOf);
    return names;
}

// Names outside these folders count as textures. GetAssetBundle uses the type only to note the
// bundles of UI packages.
static ABType bundleTypeOf(std::string_view bundle) {
    static constexpr std::pair<std::string_view, ABType> types[] = {{"UIRes/", ABType::UIRes},
                                                                    {"Musics/", ABType::Musics},
                                                                    {"Config/", ABType::XML},
                                                                    {"Info/", ABType::Info},
                                                                    {"Lua/", ABType::Lua}};
    for (const auto& [folder, type] : types)
        if (bundle.starts_with(folder)) return type;
    return ABType::Textures;
}

void AssetBundleManager::Serve() {
    engine::Assets::setArchiveFinder(
        [this](const std::string& path) -> std::optional<std::vector<std::shared_ptr<Archive>>> {
            const std::string name = Bundles::holding(path);
            // Returning nullopt says that no bundle holds the path, unlike an empty list, which is
            // what remains if none of the named bundles opens.
            if (name.empty()) return std::nullopt;
            std::vector<std::shared_ptr<Archive>> archives;
            for (const std::string& one : name.ends_with('/') ? LocalBundles::listNames(name) : std::vector{name})
                if (const auto bundle = GetAssetBundle(bundleTypeOf(one), one))
                    archives.push_back(bundle->GetAssetBundle());
            return archives;
        });
}

static std::shared_ptr<Archive> openArchive(const std::string& file) {
    std::string fault;
    std::shared_ptr<Archive> archive = Archive::open(file, fault);
    if (!archive) engine::Log::error("the bundle " + file + " can't be opened: " + fault);
    return archive;
}

std::shared_ptr<AssetBundleItem> AssetBundleManager::GetAssetBundle(ABType type, const std::string& abName) {
    const std::string key = Bundles::key(abName);
    // An unloaded bundle is found here as null and returned so, without opening its file again.
    if (const auto known = assetBundleDic.find(key); known != assetBundleDic.end()) return known->second;
    const std::string local = PathUtil::ASSET_BUNDLE_LOCAL() + key;
    const std::string packaged = PathUtil::ASSET_BUNDLE_STREAMING() + key;
    std::shared_ptr<Archive> archive;
    // Updated bundles count only while the update is newer than the app, such as app 130 and
    // update 135. With equal versions the packaged file is read.
    if (GameConfig::BaseGameVersion < GameConfig::UpdateVersion && FileUtils::checkFile(local)) {
        archive = openArchive(local);
        if (archive) {
            archive->onBroken = LocalBundles::markAsBroken;
        } else {
            Logger::info(local + " 文件存在但加载失败！");
            LocalBundles::markAsBroken();
        }
    }
    // Also reached if the updated file can't be opened. If the packaged one fails too, nothing is
    // stored, and a later request searches again.
    if (!archive && FileUtils::checkFile(packaged)) archive = openArchive(packaged);
    if (!archive) return nullptr;
    if (type == ABType::UIRes) UIBundleList.push_back(key);
    return assetBundleDic[key] = std::make_shared<AssetBundleItem>(std::move(archive));
}

void AssetBundleManager::GetAssetPathAndAssetNameByResPath(const std::string& resPath, std::string& bundlePath,
                                                           std::string& assetName) {
    bundlePath = assetName = "";
    if (resPath.empty()) return;
    const size_t last = resPath.rfind('/');
    const std::string first = resPath.substr(0, resPath.find('/'));
    assetName = resPath.substr(last + 1);
    // The part between the first and the last slash.
    const std::string middle = last > first.size() && last != std::string::npos
                                   ? resPath.substr(first.size() + 1, last - first.size() - 1)
                                   : first;
    // Only the innermost folder of the middle part counts: "A/B/C/D" gives the bundle "A/C". A
    // path without a slash, such as "A", gives the bundle "A/A" and the asset "A", because npos +
    // 1 wraps to 0.
    bundlePath = first + "/" + middle.substr(middle.rfind('/') + 1);
}

ABType AssetBundleManager::ResType2AbType(ResType type) {
    switch (type) {
        case ResType::text:
            return ABType::Config;
        case ResType::prefab:
            return ABType::Prefabs;
        case ResType::UIIcon:
            return ABType::UIRes;
        case ResType::Music:
            return ABType::Musics;
        case ResType::XML:
            return ABType::XML;
        case ResType::Lua:
            return ABType::Lua;
        case ResType::Info:
            return ABType::Info;
        default:
            return ABType::Textures;
    }
}

std::optional<std::string> AssetBundleManager::GetConfigByAB(const std::string& configPath) {
    const size_t last = configPath.rfind('/');
    if (last == std::string::npos) return std::nullopt;
    const std::string folder = configPath.substr(0, last);
    const auto bundle = GetAssetBundle(ABType::Config, folder.substr(folder.rfind('/') + 1));
    const std::string file = configPath.substr(last + 1);
    // The text isn't kept in the item, so each call reads it from the archive.
    return bundle ? bundle->LoadTextAsset(file.substr(0, file.find('.')), false) : std::nullopt;
}

void AssetBundleManager::UnloadAssetBundle(const std::string& abName) {
    // The entry becomes null instead of being erased, because GetAssetBundle would open the file
    // again if it were absent. A key without an entry is ignored.
    if (const auto known = assetBundleDic.find(abName); known != assetBundleDic.end()) known->second = nullptr;
}

void AssetBundleManager::RemoveAllUIAssetBundle() {
    // Erasing drops null entries too, which makes unloaded UI bundles available again.
    for (const std::string& key : std::exchange(UIBundleList, {})) assetBundleDic.erase(key);
}

void AssetBundleManager::RemoveUIAssetBundle(const std::string& key) {
    std::erase(UIBundleList, key);
    assetBundleDic.erase(key);
}

OFFER(AssetBundleManager::ResType2AbType);
OFFER(AssetBundleManager::GetConfigByAB);
OFFER(AssetBundleManager::UnloadAssetBundle);
OFFER(AssetBundleManager::RemoveUIAssetBundle);
// Returns both results as one list, the bundle path first: "A/B/C" gives "A/B" and "C".
OFFER_AS("AssetBundleManager::GetAssetPathAndAssetNameByResPath", [](const std::string& resPath) {
    std::vector<std::string> names(2);
    AssetBundleManager::GetAssetPathAndAssetNameByResPath(resPath, names[0], names[1]);
    return names;
});
