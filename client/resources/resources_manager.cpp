/*
 * Loads assets by path, either at once through LoadText() and LoadPicture() or later through
 * LoadResAsync(). A queued load waits in LoaderList until update() fills it, moves it to
 * _PrefabTable and runs its callbacks. Later requests for the same path are answered from that
 * table. ResGloader sends its pictures through this queue and checks its URL again when the answer
 * comes.
 */
#include "client/resources/resources_manager.h"

#include "engine/base/log.h"
#include "engine/files/files.h"
#include "engine/render/picture.h"

std::optional<std::string> ResourcesManager::LoadText(const std::string& path) {
    return engine::loadTextAsset(path);
}

// "Textures/headicon/1001" is the picture "1001" of the package "headicon". Deeper paths name single files.
std::shared_ptr<const engine::Picture> ResourcesManager::LoadPicture(const std::string& path) {
    constexpr std::string_view folder = "Textures/";
    const std::string name = path.starts_with(folder) ? path.substr(folder.size()) : path;
    const size_t slash = name.find('/');
    // Exactly one slash separates package and picture. "Textures/logo" has none and
    // "Textures/a/b/c" has two, so both go to fromFile() with the whole path, folder included.
    if (slash != std::string::npos && name.find('/', slash + 1) == std::string::npos)
        return engine::Pictures::find(name.substr(0, slash), name.substr(slash + 1));
    return engine::Pictures::fromFile(path);
}

void ResourcesManager::LoadResAsync(const std::string& path, ResType type, LoadParm::CallBack loaded) {
    // The path alone is the key, so the type of the first request decides what was loaded. Loads
    // that found nothing are kept too, and callbacks must expect an empty result.
    if (const auto known = _PrefabTable.find(path); known != _PrefabTable.end()) return loaded(*known->second);
    // A second request for a waiting path joins that load, so the asset is read once and the
    // callbacks run in the order of the requests.
    for (const std::unique_ptr<LoadParm>& pending : LoaderList) {
        if (pending->fullPath != path) continue;
        pending->onLoaded.push_back(std::move(loaded));
        return;
    }
    auto load = std::make_unique<LoadParm>();
    load->type = type;
    load->fullPath = path;
    load->onLoaded.push_back(std::move(loaded));
    LoaderList.push_back(std::move(load));
}

void ResourcesManager::update() {
    // Run only the loads that are waiting now. Loads that callbacks add are for the next frame.
    for (size_t count = LoaderList.size(); count > 0; --count) {
        std::unique_ptr<LoadParm> load = std::move(LoaderList.front());
        LoaderList.pop_front();
        if (load->type == ResType::sprite || load->type == ResType::UIIcon)
            load->picture = LoadPicture(load->fullPath);
        else
            load->text = LoadText(load->fullPath);
        // This means finished, not found: it is set even if the picture or text is empty.
        load->isRight = true;
        LoadParm& finished = *load;
        // Store the load before running callbacks, so that a callback asking for the same path is
        // answered at once. The reference stays valid because only the pointer moves, not the
        // object.
        _PrefabTable[finished.fullPath] = std::move(load);
        // Taking the list out of the stored load frees the callbacks, and what they captured,
        // after they have run.
        for (const LoadParm::CallBack& loaded : std::exchange(finished.onLoaded, {}))
            engine::tryOrLog(finished.fullPath, [&] { loaded(finished); });
    }
}

void ResGloader::LoadExternal() {
    ResourcesManager::inst().LoadResAsync("Textures/" + url(), ResType::UIIcon,
                                          [self = engine::Ref<ResGloader>(this)](LoadParm& param) {
                                              if (self) self->ResLoadCallback(param);
                                          });
}

void ResGloader::ResLoadCallback(const LoadParm& param) {
    // The URL may have changed while the picture was loading.
    if (!url().empty() && param.fullPath == "Textures/" + url() && param.picture) onExternalLoadSuccess(param.picture);
}
