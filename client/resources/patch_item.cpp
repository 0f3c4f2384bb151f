#include "client/resources/patch_item.h"

static const char* fileExtension(E_PATCH_ASSET_TYPE type) {
    switch (type) {
        case E_PATCH_ASSET_TYPE::Lua:
            return ".bytes";
        case E_PATCH_ASSET_TYPE::Assetbundle_Info:
            return ".json";
        default:
            return ".zip";
    }
}

std::string PatchItem::getHashPath() const {
    return path + "_" + md5 + "_" + fileExtension(asset_type);
}
std::string PatchItem::getSavePath() const {
    return path + fileExtension(asset_type);
}
