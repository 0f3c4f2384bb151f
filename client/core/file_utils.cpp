/*
 * Reads, writes, hashes, deletes and copies files for the rest of the client, and builds the paths
 * and folder names that it uses. Single files go through engine::Files, while the directory check
 * and the recursive copy use std::filesystem directly and can throw its exceptions. Loaded texts
 * are converted to UTF-8 according to their byte-order mark, whereas the other loading and saving
 * functions pass bytes through. Most failures show in the return value or in the log, so callers
 * have to check for false, nullopt or an empty text.
 */
#include "client/core/file_utils.h"

#include <algorithm>
#include <cctype>
#include <filesystem>

#include "client/core/game_config.h"
#include "engine/base/format.h"
#include "engine/base/hash.h"
#include "engine/base/log.h"
#include "engine/base/utf.h"
#include "engine/device/device.h"
#include "engine/files/files.h"

using engine::Files;

bool FileUtils::checkFile(const std::string& path) {
    return Files::exists(path);
}
bool FileUtils::checkDirectory(const std::string& path) {
    return std::filesystem::is_directory(path);
}
void FileUtils::checkAndCreateDirectory(const std::string& folder) {
    Files::createFolders(folder);
}

void FileUtils::checkAndCreateFileDirectory(const std::string& path) {
    // "a/b/c.txt" creates "a/b". A bare name such as "c.txt" has no folder, and for "/c.txt" the
    // folder is the root, so nothing is created in either case.
    const size_t slash = path.rfind('/');
    if (slash != std::string::npos && slash > 0) Files::createFolders(path.substr(0, slash));
}

static std::string fromUtf16(std::string_view bytes, bool lowFirst) {
    std::u16string units;
    // Two bytes make one unit: 41 00 with the low byte first gives 0x0041, the letter A. An odd
    // byte at the end is ignored. The cast to unsigned char keeps bytes from 0x80 up from becoming
    // negative and spoiling the upper half.
    for (size_t at = 0; at + 1 < bytes.size(); at += 2) {
        const auto byte = [&](size_t i) { return static_cast<unsigned char>(bytes[at + i]); };
        units += static_cast<char16_t>(byte(lowFirst ? 1 : 0) << 8 | byte(lowFirst ? 0 : 1));
    }
    return engine::fromUtf16(units);
}

std::optional<std::string> FileUtils::loadTxtFile(const std::string& path) {
    std::optional<std::string> text = Files::read(path);
    if (!text) return text;
    // The mark alone decides the encoding. A text without one is returned unchanged, as UTF-8.
    if (text->starts_with("\xEF\xBB\xBF")) text->erase(0, 3);
    if (text->starts_with("\xFF\xFE")) return fromUtf16(text->substr(2), true);
    if (text->starts_with("\xFE\xFF")) return fromUtf16(text->substr(2), false);
    return text;
}

bool FileUtils::saveTxtFileUTF8(const std::string& path, std::string_view content) {
    return Files::write(path, content);
}

bool FileUtils::saveTxtFileUnicode(const std::string& path, std::string_view content) {
    std::string bytes;
    // Writes the low byte of each unit first, so the letter A becomes 41 00. No byte-order mark is
    // added here.
    for (const char16_t unit : engine::toUtf16(content)) {
        bytes += static_cast<char>(unit & 255);
        bytes += static_cast<char>(unit >> 8);
    }
    return Files::write(path, bytes);
}

std::optional<std::string> FileUtils::loadFile(const std::string& path) {
    return Files::read(path);
}
bool FileUtils::saveFile(std::string_view bytes, const std::string& path) {
    return Files::write(path, bytes);
}

bool FileUtils::saveFileCheckDir(std::string_view bytes, const std::string& path) {
    checkAndCreateFileDirectory(path);
    return Files::write(path, bytes);
}

void FileUtils::checkDelete(const std::string& path) {
    // A file that doesn't exist counts as deleted. A failed removal is logged and not reported to
    // the caller.
    if (Files::exists(path) && !Files::remove(path)) engine::Log::exception("can't delete " + path);
}

void FileUtils::checkDeleteFolder(const std::string& folder, std::string_view pattern) {
    // The names in the list don't include the folder, so it is put in front again.
    for (const std::string& name : Files::list(folder, pattern)) checkDelete(folder + "/" + name);
}

std::string FileUtils::GetStringMD5(std::string_view text) {
    return engine::md5(text);
}

// Drops the leading zero of each byte of the usual form: "0a" becomes "a" and "00" becomes "0",
// but "a0" stays. The length therefore varies between 16 and 32 digits.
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
    // The file is read into memory as a whole. A hash has at least 16 digits, so an empty result
    // can only mean that reading failed.
    if (const auto bytes = Files::read(path)) return GetBytesMD5(*bytes);
    engine::Log::error("can't compute the hash of " + path + ": the file can't be read");
    return {};
}

void FileUtils::CopyDirectory(const std::string& from, const std::string& to) {
    namespace fs = std::filesystem;
    // List everything before writing, because the target may be inside the source.
    std::vector<fs::path> files, folders;
    // Paths are stored relative to the source, so that "sub/x.txt" can be appended to either root
    // later. Entries that are neither folders nor regular files are left out.
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(from))
        if (entry.is_directory() || entry.is_regular_file())
            (entry.is_directory() ? folders : files).push_back(entry.path().lexically_relative(from));
    fs::create_directories(to);
    // All folders are created before the first file is copied, because copy_file() doesn't create
    // them. Folders that already exist are accepted. If a step throws, what was copied so far
    // remains.
    for (const fs::path& folder : folders) {
        engine::Log::info("dd:" + (to / folder).string());
        fs::create_directories(to / folder);
    }
    for (const fs::path& file : files) {
        engine::Log::info("ff:" + (to / file).string());
        fs::copy_file(from / file, to / file, fs::copy_options::overwrite_existing);
    }
}

std::string PathUtil::PathFormat(const std::vector<std::string>& pieces) {
    std::filesystem::path whole;
    for (const std::string& piece : pieces) whole /= piece;
    // The check comes after joining, so one absolute piece is enough if the pieces behind it are
    // relative.
    if (!whole.is_absolute()) throw std::invalid_argument("not an absolute path: " + whole.string());
    std::string address;
    // {"/data", "old", "../my files"} is first shortened to "/data/my files" and then written as
    // "/data/my%20files". Escaping works byte by byte, and '%' itself is escaped, so pieces must
    // not be escaped already: "%20" would become "%2520". The letter is unsigned because
    // std::isalnum() doesn't accept negative values.
    for (const unsigned char letter : whole.lexically_normal().string()) {
        const bool stays =
            std::isalnum(letter) || std::string_view("-._~!$&'()*+,;=:@/").find(letter) != std::string::npos;
        address += stays ? std::string(1, letter) : engine::format("%{0:X2}", static_cast<int>(letter));
    }
    return address;
}

std::string PathUtil::MailFilePath(std::string_view userId) {
    // Without '/' and '.', an id can't lead out of the data folder. An empty id passes this check
    // and gives the name "_mail.ph".
    const bool safe = std::all_of(userId.begin(), userId.end(),
                                  [](unsigned char c) { return std::isalnum(c) || c == '-' || c == '_'; });
    if (!safe) {
        engine::Log::warning(
            "the player's mail can't be saved: the user id has characters that a file name can't hold");
        return {};
    }
    return Files::persistentFolder() + "/" + std::string(userId) + "_mail.ph";
}

// Ends with a slash, as do the next two, so a file name can be appended directly.
std::string PathUtil::ASSET_BUNDLE_LOCAL() {
    return Files::persistentFolder() + "/AssetBundle/";
}

std::string PathUtil::ASSET_BUNDLE_STREAMING() {
    return Files::contentFolder() + "/AssetBundle/";
}

std::string PathUtil::HOT_UPDATE_REMOTE() {
    // A relative path, which the caller has to put behind a base. Channel and app version are both
    // part of it, so each combination has its own folder.
    return "HotUpdate/" + GameConfig::Channel_Name + "/" + engine::Device::appVersion() + "/android/";
}
