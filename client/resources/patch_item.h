#pragma once

#include <string>

#include "engine/base/fields.h"

enum class E_PATCH_ASSET_TYPE { Config = 0, Assetbundle_Info = 1, Lua = 2 };

// An entry in the list of patches. ScriptSource::load(path) returns the patch's text.
struct PatchItem {
    std::string path;  // the module, such as "luaHotfix/ui/MailView"
    std::string md5;
    E_PATCH_ASSET_TYPE asset_type = E_PATCH_ASSET_TYPE::Lua;
    FIELDS(PatchItem, path, md5, asset_type)
    bool operator==(const PatchItem&) const = default;

    std::string getHashPath() const;  // path in the server's folder of patches
    std::string getSavePath() const;  // path in the data folder
};
