/*
 * Derives bundle names from the first folder of an asset's path, and file paths from bundle names.
 * It works on the text alone and keeps no state.
 */
#include "common/bundles.h"

#include <algorithm>

static std::string_view stem(std::string_view file) {
    return file.substr(0, file.rfind('.'));
}

std::string Bundles::holding(std::string_view asset) {
    const size_t slash = asset.find('/');
    const std::string_view folder = asset.substr(0, slash), rest = slash == asset.npos ? "" : asset.substr(slash + 1);
    const size_t last = rest.rfind('/');
    const std::string inner(last == rest.npos ? "" : rest.substr(0, last));
    if (folder == "ui") return "UIRes/" + inner;
    if (folder == "atlas") {
        const std::string_view name = stem(rest);
        // An atlas and its pictures must share a bundle: "atlas/hero.atlas" and "atlas/hero_2.png"
        // both give "Textures/hero". A picture without an underscore keeps its whole stem.
        return "Textures/" + std::string(rest.ends_with(".atlas") ? name : name.substr(0, name.rfind('_')));
    }
    if (folder == "sounds") return "Musics/" + std::string(rest.substr(0, 2));
    if (folder == "info") return "Info/" + std::string(stem(rest));
    if (folder == "texts" && rest.ends_with("_ui_string.xml")) return "Config/Config";
    // Only the innermost folder counts: "scripts/a/b/c.lua" gives "Lua/b", and a script directly
    // in "scripts/" gives "Lua/Lua". Folders with the same last name therefore share a bundle.
    if (folder == "scripts") return "Lua/" + (inner.empty() ? "Lua" : inner.substr(inner.rfind('/') + 1));
    return {};
}

bool Bundles::isPatch(std::string_view script) {
    return script.starts_with("luaHotfix/");
}

std::string Bundles::key(std::string_view name) {
    std::string key(name);
    // Lowercases only what follows the last slash. Bytes from 128 up stay as they are, so UTF-8
    // letters aren't damaged.
    std::transform(key.begin() + static_cast<std::ptrdiff_t>(key.rfind('/') + 1), key.end(),
                   key.begin() + static_cast<std::ptrdiff_t>(key.rfind('/') + 1),
                   [](unsigned char c) { return c < 128 ? static_cast<char>(std::tolower(c)) : static_cast<char>(c); });
    return key + ".kelx";
}

std::string Bundles::scriptHead(std::string_view script) {
    return "--[[" + std::string(script) + "]]";
}
