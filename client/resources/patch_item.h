#pragma once

#include <string>

#include "engine/base/fields.h"

enum class E_PATCH_ASSET_TYPE { Config = 0, Assetbundle_Info = 1, Lua = 2 };

// An entry of the list of patches. GameHotFixProxy hands the whole list to the script environment once all files are in
// place, and ScriptSource::load(path) gives the text.
struct PatchItem {
    std::string path;  // the module, and the key under which it is installed: "luaHotfix/ui/MailView"
    std::string md5;
    E_PATCH_ASSET_TYPE asset_type = E_PATCH_ASSET_TYPE::Lua;
    FIELDS(PatchItem, path, md5, asset_type)

    std::string getHashPath() const;  // below the server's folder of patches
    std::string getSavePath() const;  // below the data folder
};
