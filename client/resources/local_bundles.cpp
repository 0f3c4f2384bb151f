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
static constexpr engine::Preference<std::string> storedApp{"BundlesOf"};

static const std::string listFile = "AB_matching.txt";

static std::string here(const std::string& name) {
    return PathUtil::ASSET_BUNDLE_LOCAL() + name;
}

std::string LocalBundles::waiting(const std::string& name) {
    return Files::persistentFolder() + "/NewBundles/" + name;
}

// A later app may have a lower version than the last update of an earlier one.
static std::string thisApp() {
    return engine::md5(PathUtil::HOT_UPDATE_REMOTE() + std::to_string(GameConfig::BaseGameVersion) +
                       ResourcesManager::inst().LoadText("AB_matching").value_or(""));
}

std::vector<ABFileData> LocalBundles::read(const std::string& list) {
    std::string fault;
    const Json all = Json::parse(list, fault);
    if (!all.isObject()) throw std::runtime_error("the list of bundles can't be read: " + fault);
    std::vector<ABFileData> files;
    for (const auto& [name, about] : all.members()) {
        const Json *size = about.find("size"), *md5 = about.find("md5");
        if (!engine::staysInside(name))
            engine::Log::error("the list of bundles names a file outside its folder: " + name);
        else if (size && md5 && size->toInt().value_or(-1) >= 0 && !md5->text().empty())
            files.push_back({name, *size->toInt(), md5->text()});
        else
            engine::Log::error("the list of bundles has no size or md5 for " + name);
    }
    if (files.empty()) throw std::runtime_error("the list of bundles names none");
    return files;
}

static bool areWhole() {
    const auto list = Files::read(here(listFile));
    std::vector<ABFileData> files;
    return list && engine::guarded("the bundles in the data folder", [&] { files = LocalBundles::read(*list); }) &&
           std::ranges::all_of(files, [](const ABFileData& file) {
               std::error_code error;
               const auto size = fs::file_size(here(file.FileName), error);
               return !error && size > 0;
           });
}

int LocalBundles::version() {
    const int version = storedVersion.get();
    if (storedApp.get() != thisApp()) return 0;
    return version <= GameConfig::BaseGameVersion || areWhole() ? version : 0;
}

void LocalBundles::distrust() {
    FileUtils::checkDelete(here(listFile));
}

static constexpr engine::Preference<int> brokenStarts{"BrokenStarts"};
static constexpr engine::Preference<int> brokenVersion{"BrokenVersion"}, brokenDay{"BrokenDay"};
static constexpr engine::Preference<int> newestVersion{"NewestVersion"};
static constexpr engine::Preference<std::string> newestOf{"NewestVersionOf"};

static int today() {
    return static_cast<int>(engine::Clock::utcMilliseconds() / 86'400'000);
}

void LocalBundles::beginStart() {
    constexpr int patience = 2;
    if (brokenStarts.get() >= patience) {
        engine::Log::warning("the game didn't start with its update; the app's own bundles serve");
        brokenVersion.set(storedVersion.get());
        brokenDay.set(today());
        brokenStarts.set(0);
        distrust();
    }
    brokenStarts.set(brokenStarts.get() + 1);
}

void LocalBundles::hasStarted() {
    if (brokenStarts.get() != 0) brokenStarts.set(0);
}

void LocalBundles::checkAge(int version) {
    const std::string app = thisApp();
    const int newest = newestOf.get() == app ? newestVersion.get() : 0;
    const auto told = [&](const char* why) { return std::runtime_error("version " + std::to_string(version) + why); };
    if (version < newest) throw told(" is older than the last one that was announced");
    if (version > GameConfig::BaseGameVersion && version == brokenVersion.get() && today() == brokenDay.get())
        throw told(" didn't let the game start");
    if (version == newest) return;
    newestVersion.set(version);
    newestOf.set(app);
}

std::vector<std::string> LocalBundles::names(std::string_view folder) {
    const auto list = GameConfig::UpdateVersion > GameConfig::BaseGameVersion
                          ? Files::read(here(listFile))
                          : ResourcesManager::inst().LoadText("AB_matching");
    std::vector<std::string> names;
    engine::guarded("the bundles", [&] {
        for (const ABFileData& file : read(list.value_or("")))
            if (file.FileName.starts_with(folder)) names.push_back(file.FileName.substr(0, file.FileName.rfind('.')));
    });
    return names;
}

bool LocalBundles::save(const std::string& name, std::string_view bytes) {
    distrust();
    return FileUtils::saveFileCheckDir(bytes, here(name));
}

void LocalBundles::settle(const std::vector<ABFileData>& files, int version) {
    std::error_code error;
    std::vector<fs::path> old;
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(here(""), error)) {
        const std::string name = entry.path().lexically_relative(here("")).generic_string();
        if (entry.is_regular_file(error) && name != listFile && !std::ranges::count(files, name, &ABFileData::FileName))
            old.push_back(entry.path());
    }
    for (const fs::path& file : old) fs::remove(file, error);
    storedVersion.set(version);
    storedApp.set(thisApp());
}

static bool isRight(const std::string& path, const ABFileData& file) {
    return Files::exists(path) && FileUtils::GetFileHash(path) == file.Md5;
}

bool LocalBundles::has(const ABFileData& file) {
    if (isRight(waiting(file.FileName), file)) return true;
    FileUtils::checkDelete(waiting(file.FileName));
    return isRight(here(file.FileName), file);
}

bool LocalBundles::await(const std::string& list) {
    return FileUtils::saveFileCheckDir(list, waiting(listFile));
}

// Players need some for themselves.
bool LocalBundles::hasRoom(const std::vector<ABFileData>& files) {
    uintmax_t needed = 8 << 20;
    for (const ABFileData& file : files) needed += static_cast<uintmax_t>(file.Size);
    std::error_code error;
    return fs::space(Files::persistentFolder(), error).available >= needed && !error;
}

bool LocalBundles::takeOver(int version) {
    const std::vector<ABFileData> files = read(Files::read(waiting(listFile)).value_or(""));
    std::vector<std::string> names;
    for (const ABFileData& file : files)
        if (Files::exists(waiting(file.FileName))) names.push_back(file.FileName);
    for (const std::string& name : names) FileUtils::checkAndCreateFileDirectory(here(name));
    distrust();
    names.push_back(listFile);  // it says that the others are there
    for (const std::string& name : names)
        if (!Files::rename(waiting(name), here(name))) return false;
    settle(files, version);
    brokenStarts.set(1);  // they have yet to show that the game starts with them
    std::error_code error;
    fs::remove_all(waiting(""), error);
    return true;
}
