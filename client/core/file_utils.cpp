#include "client/core/file_utils.h"

#include <algorithm>
#include <cctype>
#include <filesystem>

#include "client/core/game_config.h"
#include "engine/base/hash.h"
#include "engine/base/log.h"
#include "engine/device/device.h"
#include "engine/files/files.h"

using engine::Files;

bool FileUtils::checkFile(const std::string& path) { return Files::exists(path); }
void FileUtils::checkAndCreateDirectory(const std::string& folder) { Files::createFolders(folder); }

void FileUtils::checkAndCreateFileDirectory(const std::string& path) {
    const size_t slash = path.rfind('/');
    if (slash != std::string::npos && slash > 0) Files::createFolders(path.substr(0, slash));
}

std::optional<std::string> FileUtils::loadTxtFile(const std::string& path) {
    std::optional<std::string> text = Files::read(path);
    if (text && text->starts_with("\xEF\xBB\xBF")) text->erase(0, 3);
    return text;
}

bool FileUtils::saveTxtFileUTF8(const std::string& path, std::string_view content) { return Files::write(path, content); }

bool FileUtils::saveFileCheckDir(std::string_view bytes, const std::string& path) {
    checkAndCreateFileDirectory(path);
    return Files::write(path, bytes);
}

void FileUtils::checkDelete(const std::string& path) {
    if (Files::exists(path) && !Files::remove(path)) engine::Log::exception("can't delete " + path);
}

void FileUtils::checkDeleteFolder(const std::string& folder, std::string_view pattern) {
    for (const std::string& name : Files::list(folder, pattern)) checkDelete(folder + "/" + name);
}

std::string FileUtils::GetStringMD5(std::string_view text) { return engine::md5(text); }

std::string FileUtils::GetBytesMD5(std::string_view bytes) {
    const std::string padded = engine::md5(bytes);
    std::string text;
    for (size_t i = 0; i < padded.size(); i += 2) {
        if (padded[i] != '0') text += padded[i];
        text += padded[i + 1];
    }
    return text;
}

std::string FileUtils::GetFileHash(const std::string& path) {
    if (const auto bytes = Files::read(path)) return GetBytesMD5(*bytes);
    engine::Log::error("no hash: " + path + " doesn't exist");
    return {};
}

void FileUtils::CopyDirectory(const std::string& from, const std::string& to) {
    namespace fs = std::filesystem;
    fs::create_directories(to);
    for (const fs::directory_entry& entry : fs::directory_iterator(from))
        if (entry.is_regular_file())
            fs::copy_file(entry, to / entry.path().filename(), fs::copy_options::overwrite_existing);
    for (const fs::directory_entry& entry : fs::directory_iterator(from))
        if (entry.is_directory()) CopyDirectory(entry.path(), to / entry.path().filename());
}

std::string PathUtil::MailFilePath(std::string_view userId) {
    const bool safe = std::all_of(userId.begin(), userId.end(),
                                  [](unsigned char c) { return std::isalnum(c) || c == '-' || c == '_'; });
    if (!safe) {
        engine::Log::warning("a user id can't be part of a file name");
        return {};
    }
    return Files::persistentFolder() + "/" + std::string(userId) + "_mail.ph";
}

std::string PathUtil::ASSET_BUNDLE_LOCAL() { return Files::persistentFolder() + "/AssetBundle/"; }

std::string PathUtil::ASSET_BUNDLE_STREAMING() { return Files::contentFolder() + "/AssetBundle/"; }

std::string PathUtil::HOT_UPDATE_REMOTE() {
    return "HotUpdate/" + GameConfig::Channel_Name + "/" + engine::Device::appVersion() + "/android/";
}
