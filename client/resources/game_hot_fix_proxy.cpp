/*
 * Installs script patches in up to two passes: first the saved ones, then the full list again
 * after a download. OnEnter must run before the bundle update ends, since it registers
 * checkHotFixUpdate for that event. From there an archive with the list is fetched, compared with
 * the files on disk, and only the differing patches are queued. m_remotePatchList carries the
 * result through all steps: failed downloads are removed from it, and what is left is saved and
 * raised to the listeners.
 */
#include "client/resources/game_hot_fix_proxy.h"

#include <algorithm>

#include "client/core/encrypto_utils.h"
#include "client/core/event_ctrl.h"
#include "client/core/file_utils.h"
#include "client/core/game_config.h"
#include "client/core/game_event_type.h"
#include "client/core/logger.h"
#include "client/core/player_prefs.h"
#include "client/core/zip_utils.h"
#include "client/resources/hot_update_proxy.h"
#include "client/resources/script_source.h"
#include "client/resources/vexor_downloader.h"
#include "common/bundles.h"
#include "engine/base/json.h"
#include "engine/files/archive.h"
#include "engine/files/assets.h"
#include "engine/files/files.h"

using engine::Files;
using engine::Json;

static std::string patchListPath() {
    return Files::persistentFolder() + "/vtq_patch.txt";
}
static std::string patchPath(const PatchItem& patch) {
    return Files::persistentFolder() + "/" + patch.getSavePath();
}

void GameHotFixProxy::OnEnter() {
    const int stored = LocalDataUtils::getInt(E_LOCAL_DATA::GameVersion, 0);
    // The app is newer than the stored version, for example 130 over 120. A stored 0 means that no
    // version was saved yet, so NewInstalled isn't set then.
    if (stored < GameConfig::BaseGameVersion) {
        FileUtils::checkDelete(patchListPath());  // these patches are for an older app
        LocalDataUtils::setInt(E_LOCAL_DATA::GameVersion, GameConfig::BaseGameVersion);
        if (stored != 0) LocalDataUtils::setInt(E_LOCAL_DATA::NewInstalled, 1);
    }
    GameConfig::LuaHotFixVersion = std::max(stored, GameConfig::BaseGameVersion);
    m_listening.to(GameEventType::EVENT_HOTUPDATE_END, this, &GameHotFixProxy::checkHotFixUpdate);
}

// Reads an object that maps each path to its hash "h" and type "t". A bad entry is skipped and the
// others are kept, but text that isn't an object throws.
static std::vector<PatchItem> parsePatchFileStr(const std::string& text) {
    std::string fault;
    const Json list = Json::parse(text, fault);
    if (!list.isObject()) throw std::runtime_error("the list of patches can't be read: " + fault);
    std::vector<PatchItem> patches;
    for (const auto& [path, entry] : list.members()) {
        const Json *md5 = entry.find("h"), *type = entry.find("t");
        if (!Bundles::isPatch(path) || !engine::isSafeRelativePath(path))
            engine::Log::error("a patch is skipped, because its path isn't in the folder of patches: " + path);
        else if (md5 && type && type->toInt() && engine::isSafeRelativePath(md5->text()))
            patches.push_back({path, md5->text(), static_cast<E_PATCH_ASSET_TYPE>(*type->toInt())});
        else
            engine::Log::error("a patch is skipped, because the list lacks its hash or type: " + path);
    }
    return patches;
}

// Writes the same format that parsePatchFileStr reads, so both must change together.
static void savePatchList(const std::vector<PatchItem>& patches) {
    Json list = Json::object();
    for (const PatchItem& patch : patches) {
        Json entry = Json::object();
        entry.set("h", patch.md5);
        entry.set("t", static_cast<int>(patch.asset_type));
        list.set(patch.path, std::move(entry));
    }
    FileUtils::saveTxtFileUTF8(patchListPath(), list.dump());
}

// Returns the saved patches whose files are undamaged.
static std::vector<PatchItem> undamagedPatches() {
    std::vector<PatchItem> patches;
    // A missing or unreadable list leaves no patches, which makes comparePatchList download all of
    // them.
    if (const auto text = FileUtils::loadTxtFile(patchListPath()))
        engine::tryOrLog("the saved patches", [&] { patches = parsePatchFileStr(*text); });
    // The list alone proves nothing about the files: one that is gone or has another MD5 is
    // dropped here and so downloaded again.
    std::erase_if(patches, [](const PatchItem& patch) {
        const auto bytes = Files::read(patchPath(patch));
        return !bytes || !EncryptoUtils::IsMD5Match(*bytes, patch.md5);
    });
    return patches;
}

// Saved patches only fit the bundles of the same version.
static std::vector<PatchItem> loadSavedPatches() {
    return GameConfig::LuaHotFixVersion == GameConfig::UpdateVersion ? undamagedPatches() : std::vector<PatchItem>();
}

static std::vector<PatchItem> patchesInSourceTree() {
    std::vector<PatchItem> patches;
    for (const std::string folder : {"luaHotfix/controler", "luaHotfix/ui"})
        for (const std::string& file : engine::Assets::list("scripts/" + folder, "*.lua"))
            patches.push_back({folder + "/" + file.substr(0, file.rfind('.')), ""});
    return patches;
}

void GameHotFixProxy::checkHotFixUpdate() {
    if (!GameConfig::m_IsHotFixLua) {
        hotFix = true;
        return;
    }
    // Install the saved patches before any download, because windows need theirs when they are created.
    m_remotePatchList = GameConfig::m_IsAssetBundle ? loadSavedPatches() : patchesInSourceTree();
    install();
    const auto& update = HotUpdateProxy::inst().updateData;
    // Patches are only fetched if the bundles in use have the version that the patches are meant
    // for. After a postponed update the versions differ, and the saved patches have to do.
    if (update && !update->FixPatch.empty() && update->TargetVersion == GameConfig::UpdateVersion)
        loadPatchListFile();
    else
        hotFix = true;
}

void GameHotFixProxy::loadPatchListFile() {
    DownloadItem archive;
    archive.path = HotUpdateProxy::inst().updateData->FixPath + HotUpdateProxy::inst().updateData->FixPatch;
    archive.callback = [this](const DownloadItem&, const Download& got) { patchListLoadSuccess(got.bytes); };
    archive.failedCallback = [this](const DownloadItem& item, const std::string& error) {
        Logger::error("the patches can't be downloaded from " + item.path + ": " + error);
        hotFix = true;
    };
    // No end callback is needed, because the archive's own callbacks carry on or set hotFix.
    VexorDownloader::inst().addLoadTask(std::move(archive));
    VexorDownloader::inst().downloadStart(nullptr);
}

// Adds the changed patches to the running download.
void GameHotFixProxy::patchListLoadSuccess(const std::string& bytes) {
    // The expected MD5 comes from the archive's name in the version file. Checking it first keeps
    // a damaged archive from being unpacked.
    if (!EncryptoUtils::IsMD5Match(bytes, HotUpdateProxy::inst().updateData->FixPatchMD5))
        throw std::runtime_error("the downloaded archive of patches is damaged: its MD5 is wrong");
    const auto read = [this](const std::string& text, const std::string&, const std::string&) {
        comparePatchList(text);
    };
    ZipUtils::Decompress(bytes, "cfg/", read, false);
    // Must follow the unpacking, which queues the changed patches through comparePatchList.
    VexorDownloader::inst().downloadStart([this] { patchesLoadComplete(); });
}

void GameHotFixProxy::comparePatchList(const std::string& remotePatchStr) {
    // Holds the complete list, not just the changes, because patchesLoadComplete saves and
    // installs it whole.
    m_remotePatchList = parsePatchFileStr(remotePatchStr);
    std::vector<PatchItem> changed = m_remotePatchList;
    // Uses undamagedPatches and not loadSavedPatches, so files saved for an earlier version are
    // reused if their entries are equal.
    for (const PatchItem& saved : undamagedPatches()) std::erase(changed, saved);
    loadPatches(changed);
}

static void savePatch(const PatchItem& patch, const std::string& bytes) {
    if (!EncryptoUtils::IsMD5Match(bytes, patch.md5))
        throw std::runtime_error("MD5 Match failed " + patch.getHashPath() + " MD5 : " + patch.md5 +
                                 "   FileMD5 :" + EncryptoUtils::MD5Encrypt(bytes));
    // The result isn't used. The call stands before the write so that a script for which it throws
    // never reaches the disk.
    if (patch.asset_type == E_PATCH_ASSET_TYPE::Lua) ScriptSource::open(bytes, patch.path);
    if (!FileUtils::saveFileCheckDir(bytes, patchPath(patch)))
        throw std::runtime_error("can't write " + patchPath(patch));
}

void GameHotFixProxy::loadPatches(const std::vector<PatchItem>& patches) {
    for (const PatchItem& patch : patches) {
        DownloadItem file;
        file.path = HotUpdateProxy::inst().updateData->FixPath + patch.getHashPath();
        // The patch is captured by value, because the list it comes from is gone when the download
        // ends.
        file.callback = [patch](const DownloadItem&, const Download& got) { savePatch(patch, got.bytes); };
        file.failedCallback = [this, patch](const DownloadItem& item, const std::string& error) {
            Logger::error("a patch can't be downloaded from " + item.path + ": " + error);
            std::erase(m_remotePatchList, patch);  // not saved as installed, so the next start downloads it again
        };
        VexorDownloader::inst().addLoadTask(std::move(file));
    }
}

// Saves the list before the version, since loadSavedPatches accepts the list at the next start
// only if the stored version equals that of the bundles. The second install raises the whole list,
// including patches that were installed at the start.
void GameHotFixProxy::patchesLoadComplete() {
    savePatchList(m_remotePatchList);
    GameConfig::LuaHotFixVersion = HotUpdateProxy::inst().updateData->TargetVersion;
    LocalDataUtils::setInt(E_LOCAL_DATA::GameVersion, GameConfig::LuaHotFixVersion);
    install();
    hotFix = true;
}

void GameHotFixProxy::install() {
    // An exception from a listener is logged here, so the callers still go on to set hotFix or
    // start the download.
    engine::tryOrLog("the patches", [&] { PatchesArrived.raise(m_remotePatchList); });
}
