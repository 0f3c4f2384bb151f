/*
 * Turns a module name into a file path and returns the script's text. Without asset bundles it
 * reads the plain .lua file. Otherwise it reads a .bytes file, from the persistent folder for
 * patches or else from the app's assets, and passes it through open(), which checks it.
 */
#include "client/resources/script_source.h"

#include <algorithm>
#include <stdexcept>

#include "client/core/build_settings.h"
#include "client/core/game_config.h"
#include "common/bundles.h"
#include "engine/files/archive.h"
#include "engine/files/assets.h"
#include "engine/files/files.h"
#include "engine/files/signed_text.h"

std::string ScriptSource::open(const std::string& bytes, const std::string& path) {
    try {
        const std::string text = engine::SignedText::open(bytes, BuildSettings::cipherKey, BuildSettings::publicKey);
        // The signed text begins with a head made from the path. Comparing it stops a correctly
        // signed script from being accepted under another module's name.
        const std::string head = Bundles::scriptHead(path);
        if (!text.starts_with(head)) throw std::runtime_error("the file holds another script");
        return text.substr(head.size());
    } catch (const std::runtime_error& fault) {
        throw std::runtime_error("the script " + path + " can't be used: " + fault.what());
    }
}

std::optional<std::string> ScriptSource::load(const std::string& module) {
    std::string path = module;
    std::ranges::replace(path, '.', '/');
    // Check the path after the dots have become slashes, because this is the form that goes into
    // file names: "Manager.GameStart" is now "Manager/GameStart".
    if (!engine::isSafeRelativePath(path)) return std::nullopt;
    if (!GameConfig::m_IsAssetBundle) return engine::Assets::read("scripts/" + path + ".lua");
    const auto bytes = Bundles::isPatch(path)
                           ? engine::Files::read(engine::Files::persistentFolder() + "/" + path + ".bytes")
                           : engine::Assets::read("scripts/" + path + ".bytes");
    if (!bytes) return std::nullopt;
    return open(*bytes, path);
}
