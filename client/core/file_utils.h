#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// File functions for features and scripts. MD5 texts have two forms, which are never compared with each other: the
// usual one with 32 digits for tables and patch files, and a shorter one for asset bundles, in which bytes below 16
// have a single digit.
struct FileUtils {
    static bool checkFile(const std::string& path);
    static bool checkDirectory(const std::string& path);
    static void checkAndCreateDirectory(const std::string& folder);
    static void checkAndCreateFileDirectory(const std::string& path);
    // Reads a text in UTF-8, or in UTF-16 with a byte-order mark. Removes the mark. Returns nullopt if the file doesn't
    // exist.
    static std::optional<std::string> loadTxtFile(const std::string& path);
    static bool saveTxtFileUTF8(const std::string& path, std::string_view content);
    static bool saveTxtFileUnicode(const std::string& path, std::string_view content);  // UTF-16, little-endian
    static std::optional<std::string> loadFile(const std::string& path);
    static bool saveFile(std::string_view bytes, const std::string& path);
    static bool saveFileCheckDir(std::string_view bytes, const std::string& path);
    static void checkDelete(const std::string& path);
    static void checkDeleteFolder(const std::string& folder, std::string_view pattern);
    static std::string GetStringMD5(std::string_view text);
    static std::string GetBytesMD5(std::string_view bytes);
    // Returns an empty text and logs an error if the file doesn't exist.
    static std::string GetFileHash(const std::string& path);
    // Copies a folder with all its content, and overwrites existing files.
    static void CopyDirectory(const std::string& from, const std::string& to);
};

// Folders of assets, and paths in the app's data folder.
struct PathUtil {
    static constexpr std::string_view HeadIconPath = "headicon/";
    static constexpr std::string_view RankIconPath = "RankIcon/";
    static constexpr std::string_view MainRankIconPath = "MainRankIcon/";
    static constexpr std::string_view HeroCardPath = "HeroCard/";
    static constexpr std::string_view ChestIconPath = "Chest/";
    static constexpr std::string_view BattleSencePath = "BG/";
    static constexpr std::string_view GuildBadgePath = "GuildBadge/";

    // Joins the pieces to an absolute path without "..", written as in a URL: "%20" for a blank. An absolute piece
    // replaces those before it. Throws std::invalid_argument if the result isn't absolute.
    static std::string PathFormat(const std::vector<std::string>& pieces);

    // Returns the file with a user's mails. Returns an empty text if the id has other characters than letters, digits,
    // '-' and '_'.
    static std::string MailFilePath(std::string_view userId);
    static std::string ASSET_BUNDLE_LOCAL();      // asset bundles from updates
    static std::string ASSET_BUNDLE_STREAMING();  // asset bundles of the app itself
    static std::string HOT_UPDATE_REMOTE();
};
