#include "client/resources/local_bundles.h"

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "client/core/file_utils.h"
#include "client/core/game_config.h"
#include "client/resources/resources_manager.h"
#include "engine/base/clock.h"
#include "engine/base/hash.h"
#include "engine/base/json.h"
#include "engine/base/log.h"
#include "engine/files/archive.h"
#include "engine/files/files.h"
#include "engine/files/preference.h"

namespace fs = std::filesystem;
using engine::Files;
using engine::Json;

static constexpr engine::Preference<int> storedVersion{"UpdateVersion"};
static constexpr engine::Preference<std::string> storedAppBuild{"BundlesOf"};

static const std::string listFile = "AB_matching.txt";

static std::string localPath(const std::string& name) {
    return PathUtil::ASSET_BUNDLE_LOCAL() + name;
}

std::string LocalBundles::downloadPath(const std::string& name) {
    return Files::persistentFolder() + "/NewBundles/" + name;
}

// Returns an id of this build of the app. A new app may have a lower version than the old one's last update.
static std::string appBuildId() {
    return engine::md5(PathUtil::HOT_UPDATE_REMOTE() + std::to_string(GameConfig::BaseGameVersion) +
                       ResourcesManager::inst().LoadText("AB_matching").value_or(""));
}

std::vector<ABFileData> LocalBundles::parseList(const std::string& list) {
    std::string fault;
    const Json all = Json::parse(list, fault);
    if (!all.isObject()) throw std::runtime_error("the list of bundles can't be read: " + fault);
    std::vector<ABFileData> files;
    for (const auto& [name, info] : all.members()) {
        const Json *size = info.find("size"), *md5 = info.find("md5");
        if (!engine::isSafeRelativePath(name))
            engine::Log::error("a bundle is skipped, because its path leads out of the folder: " + name);
        else if (size && md5 && size->toInt().value_or(-1) >= 0 && !md5->text().empty())
            files.push_back({name, *size->toInt(), md5->text()});
        else
            engine::Log::error("a bundle is skipped, because the list lacks its size or MD5: " + name);
    }
    if (files.empty()) throw std::runtime_error("the list of bundles is empty");
    return files;
}

static bool areBundlesComplete() {
    const auto list = Files::read(localPath(listFile));
    std::vector<ABFileData> files;
    return list &&
           engine::tryOrLog("the bundles in the data folder", [&] { files = LocalBundles::parseList(*list); }) &&
           std::ranges::all_of(files, [](const ABFileData& file) {
               std::error_code error;
               const auto size = fs::file_size(localPath(file.FileName), error);
               return !error && size > 0;
           });
}

int LocalBundles::version() {
    const int version = storedVersion.get();
    if (storedAppBuild.get() != appBuildId()) return 0;
    return version <= GameConfig::BaseGameVersion || areBundlesComplete() ? version : 0;
}

void LocalBundles::markAsBroken() {
    FileUtils::checkDelete(localPath(listFile));
}

static constexpr engine::Preference<int> failedStarts{"BrokenStarts"};
static constexpr engine::Preference<int> brokenVersion{"BrokenVersion"}, brokenDay{"BrokenDay"};
static constexpr engine::Preference<int> newestVersion{"NewestVersion"};
static constexpr engine::Preference<std::string> newestVersionApp{"NewestVersionOf"};

static int today() {
    return static_cast<int>(engine::Clock::utcMilliseconds() / 86'400'000);
}

void LocalBundles::beginStart() {
    constexpr int maxFailedStarts = 2;
    if (failedStarts.get() >= maxFailedStarts) {
        engine::Log::warning("the game failed to start with its update, so it uses the bundles of the installed app");
        brokenVersion.set(storedVersion.get());
        brokenDay.set(today());
        failedStarts.set(0);
        markAsBroken();
    }
    failedStarts.set(failedStarts.get() + 1);
}

void LocalBundles::hasStarted() {
    if (failedStarts.get() != 0) failedStarts.set(0);
}

void LocalBundles::checkVersion(int version) {
    const std::string app = appBuildId();
    const int newest = newestVersionApp.get() == app ? newestVersion.get() : 0;
    const auto makeError = [&](const char* why) {
        return std::runtime_error("version " + std::to_string(version) + why);
    };
    if (version < newest) throw makeError(" is older than the newest one that was offered before");
    if (version > GameConfig::BaseGameVersion && version == brokenVersion.get() && today() == brokenDay.get())
        throw makeError(" is skipped today, because the game failed to start with it");
    if (version == newest) return;
    newestVersion.set(version);
    newestVersionApp.set(app);
}

std::vector<std::string> LocalBundles::listNames(std::string_view folder) {
    const auto list = GameConfig::UpdateVersion > GameConfig::BaseGameVersion
                          ? Files::read(localPath(listFile))
                          : ResourcesManager::inst().LoadText("AB_matching");
    std::vector<std::string> names;
    engine::tryOrLog("the bundles", [&] {
        for (const ABFileData& file : parseList(list.value_or("")))
            if (file.FileName.starts_with(folder)) names.push_back(file.FileName.substr(0, file.FileName.rfind('.')));
    });
    return names;
}

bool LocalBundles::saveBundle(const std::string& name, std::string_view bytes) {
    markAsBroken();
    return FileUtils::saveFileCheckDir(bytes, localPath(name));
}

void LocalBundles::commitVersion(const std::vector<ABFileData>& files, int version) {
    std::error_code error;
    std::vector<fs::path> old;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(localPath(""), error)) {
        const std::string name = entry.path().lexically_relative(localPath("")).generic_string();
        if (entry.is_regular_file(error) && name != listFile && !std::ranges::count(files, name, &ABFileData::FileName))
            old.push_back(entry.path());
    }
    for (const fs::path& file : old) fs::remove(file, error);
    storedVersion.set(version);
    storedAppBuild.set(appBuildId());
}

static bool hasRightHash(const std::string& path, const ABFileData& file) {
    return Files::exists(path) && FileUtils::GetFileHash(path) == file.Md5;
}

bool LocalBundles::hasBundle(const ABFileData& file) {
    if (hasRightHash(downloadPath(file.FileName), file)) return true;
    FileUtils::checkDelete(downloadPath(file.FileName));
    return hasRightHash(localPath(file.FileName), file);
}

bool LocalBundles::saveNextList(const std::string& list) {
    return FileUtils::saveFileCheckDir(list, downloadPath(listFile));
}

// Leaves 8 MB for the player's own files.
bool LocalBundles::hasRoom(const std::vector<ABFileData>& files) {
    uintmax_t needed = 8 << 20;
    for (const ABFileData& file : files) needed += static_cast<uintmax_t>(file.Size);
    std::error_code error;
    return fs::space(Files::persistentFolder(), error).available >= needed && !error;
}

bool LocalBundles::installDownloads(int version) {
    const std::vector<ABFileData> files = parseList(Files::read(downloadPath(listFile)).value_or(""));
    std::vector<std::string> names;
    for (const ABFileData& file : files)
        if (Files::exists(downloadPath(file.FileName))) names.push_back(file.FileName);
    for (const std::string& name : names) FileUtils::checkAndCreateFileDirectory(localPath(name));
    markAsBroken();
    names.push_back(listFile);  // moved last, because the list marks the bundles as complete
    for (const std::string& name : names)
        if (!Files::rename(downloadPath(name), localPath(name))) return false;
    commitVersion(files, version);
    failedStarts.set(1);  // this start counts as failed until hasStarted() runs with the new bundles
    std::error_code error;
    fs::remove_all(downloadPath(""), error);
    return true;
}
