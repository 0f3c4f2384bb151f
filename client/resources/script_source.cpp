#include "client/resources/script_source.h"

#include <algorithm>
#include <stdexcept>

#include "client/core/build_settings.h"
#include "client/core/game_config.h"
#include "engine/files/archive.h"
#include "engine/files/assets.h"
#include "engine/files/files.h"
#include "engine/files/signed_text.h"

std::optional<std::string> ScriptSource::load(const std::string& module) {
    std::string path = module;
    std::ranges::replace(path, '.', '/');
    if (!engine::staysInside(path)) return std::nullopt;
    if (!GameConfig::m_IsAssetBundle) return engine::Assets::read("scripts/" + path + ".lua");
    const bool isPatch = module.find("luaHotfix") != std::string::npos;
    const auto bytes = isPatch ? engine::Files::read(engine::Files::persistentFolder() + "/" + path + ".bytes")
                               : engine::Assets::read("scripts/" + path + ".bytes");
    if (!bytes) return std::nullopt;
    try {
        return engine::SignedText::open(*bytes, BuildSettings::cipherKey, BuildSettings::publicKey);
    } catch (const std::runtime_error& fault) {
        throw std::runtime_error("the script " + module + " is refused: " + fault.what());
    }
}
