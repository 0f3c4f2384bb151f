/*
 * Makes the functions for files, paths, archives and encryption callable from scripts, under names
 * of the form "Class::function". Most entries pass a C++ function on unchanged. A lambda stands in
 * where a script's arguments or results differ from those of the C++ function, and some functions
 * are offered under several names.
 */
#include "client/core/encrypto_utils.h"
#include "client/core/file_utils.h"
#include "client/core/for_scripts.h"
#include "client/core/zip_utils.h"
#include "engine/files/files.h"
#include "engine/script/json.h"

using engine::Json;

OFFER_FILES(FileUtils::checkFile);
OFFER_FILES(FileUtils::checkDirectory);
OFFER_FILES(FileUtils::checkAndCreateDirectory);
OFFER_FILES(FileUtils::checkAndCreateFileDirectory);
OFFER_FILES(FileUtils::loadTxtFile);
OFFER_FILES(FileUtils::saveTxtFileUTF8);
OFFER_FILES(FileUtils::saveTxtFileUnicode);
OFFER_FILES(FileUtils::loadFile);
OFFER_FILES(FileUtils::saveFile);
// A second form of saveFile, which writes only a part of the data. The offset is checked first, so
// the subtraction can't wrap below zero. With 10 bytes and offset 4, a length of 6 passes and 7
// throws.
OFFER_AS("FileUtils::saveFile", [](std::string_view bytes, const DataPath& path, size_t offset, size_t length) {
    if (offset > bytes.size() || length > bytes.size() - offset)
        throw std::out_of_range("the offset and length exceed the given data");
    return FileUtils::saveFile(bytes.substr(offset, length), path);
});
OFFER_FILES(FileUtils::saveFileCheckDir);
OFFER_FILES(FileUtils::checkDelete);
OFFER_FILES(FileUtils::checkDeleteFolder);
OFFER_FILES(FileUtils::GetFileHash);
OFFER_FILES(FileUtils::CopyDirectory);
OFFER(FileUtils::GetStringMD5);
OFFER(FileUtils::GetBytesMD5);
OFFER(PathUtil::PathFormat);

OFFER_VALUE(PathUtil::HeadIconPath);
OFFER_VALUE(PathUtil::RankIconPath);
OFFER_VALUE(PathUtil::MainRankIconPath);
OFFER_VALUE(PathUtil::HeroCardPath);
OFFER_VALUE(PathUtil::ChestIconPath);
OFFER_VALUE(PathUtil::BattleSencePath);
OFFER_VALUE(PathUtil::GuildBadgePath);
OFFER_VALUE_AS("PathUtil::THIS_TIME_AB", [] { return std::string(); });
// The slash at the end lets scripts append a relative path directly.
OFFER_VALUE_AS("PathUtil::STREAMING_ASSET", [] { return engine::Files::contentFolder() + "/"; });
OFFER_VALUE(PathUtil::ASSET_BUNDLE_STREAMING);
// Another name for the value of ASSET_BUNDLE_LOCAL.
OFFER_VALUE_AS("PathUtil::ASSET_BUNDLE", &PathUtil::ASSET_BUNDLE_LOCAL);
OFFER_VALUE(PathUtil::ASSET_BUNDLE_LOCAL);
OFFER_VALUE(PathUtil::HOT_UPDATE_REMOTE);

OFFER_FILES(ZipUtils::Compress);
OFFER_AS("ZipUtils::Decompress",
         [](std::string dataBytes, const DataPath& dir, const ZipUtils::EntryCallback& entryCallback, bool saveLocal) {
             // ZipUtils::Decompress puts the persistent folder in front of its path again, so that
             // folder and the slash after it are cut off here. With the folder "/data/app",
             // "/data/app/res" becomes "res".
             ZipUtils::Decompress(std::move(dataBytes), dir.substr(engine::Files::persistentFolder().size() + 1),
                                  entryCallback, saveLocal);
         });

// Offers a function in both classes.
#define OFFER_KEPT(name, function)          \
    OFFER_AS("FileUtils::" name, function); \
    OFFER_AS("EncryptoUtils::" name, function)
OFFER_KEPT("serializeData", &ForScripts<&EncryptoUtils::serializeData<Json>>::call);
OFFER_KEPT("deserializeData", &ForScripts<&EncryptoUtils::deserializeData<Json>>::call);
OFFER_KEPT("deserializeDataBytes", &EncryptoUtils::deserializeDataBytes<Json>);
OFFER_KEPT("serializeDataCrypto", &ForScripts<&EncryptoUtils::serializeDataCrypto<Json>>::call);
OFFER_KEPT("deserializeDataCrypto", &ForScripts<&EncryptoUtils::deserializeDataCrypto<Json>>::call);
// The same function as serializeDataCrypto, under a second name.
OFFER_KEPT("serializeObjectWithEncrypto", &ForScripts<&EncryptoUtils::serializeDataCrypto<Json>>::call);
// Scripts find the function by this exact spelling, so correcting it would break their calls.
OFFER_KEPT("desrializeObjectWithDecrypto", &ForScripts<&EncryptoUtils::deserializeDataCrypto<Json>>::call);
OFFER_KEPT("encryptoStream", &EncryptoUtils::encryptoStream);
OFFER_KEPT("decryptoStream", &EncryptoUtils::decryptoStream);
OFFER_KEPT("encryptoDataBytes", &EncryptoUtils::encryptoStream);
OFFER_KEPT("decryptoDataBytes", &EncryptoUtils::decryptoStream);
// The C++ function changes the bytes in place. Scripts get the changed copy as the result instead.
OFFER_AS("EncryptoUtils::XORBytes", [](std::string bytes, std::string_view key) {
    EncryptoUtils::XORBytes(bytes, key);
    return bytes;
});
OFFER_AS("EncryptoUtils::Init", [] {});
OFFER(EncryptoUtils::MD5Encrypt);
OFFER(EncryptoUtils::IsMD5Match);
