#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// File helpers for features and scripts. There are two MD5 texts that are never compared with each other: the usual one
// of 32 digits (tables, patch files), and a shorter one in which a byte below 16 has a single digit (asset bundles).
struct FileUtils {
    static bool checkFile(const std::string& path);
    static bool checkDirectory(const std::string& path);
    static void checkAndCreateDirectory(const std::string& folder);
    static void checkAndCreateFileDirectory(const std::string& path);
    // UTF-8, or UTF-16 behind its byte-order mark; the mark is dropped. None when the file doesn't exist.
    static std::optional<std::string> loadTxtFile(const std::string& path);
    static bool saveTxtFileUTF8(const std::string& path, std::string_view content);
    static bool saveTxtFileUnicode(const std::string& path, std::string_view content);  // UTF-16, low bytes first
    static std::optional<std::string> loadFile(const std::string& path);
    static bool saveFile(std::string_view bytes, const std::string& path);
    static bool saveFileCheckDir(std::string_view bytes, const std::string& path);
    static void checkDelete(const std::string& path);
    static void checkDeleteFolder(const std::string& folder, std::string_view pattern);
    static std::string GetStringMD5(std::string_view text);
    static std::string GetBytesMD5(std::string_view bytes);
    // Empty, with an error in the log, when the file doesn't exist.
    static std::string GetFileHash(const std::string& path);
    // With all below it, over files of the same names.
    static void CopyDirectory(const std::string& from, const std::string& to);
};

// Folders of assets, and files below the app's data folder.
struct PathUtil {
    static constexpr std::string_view HeadIconPath = "headicon/";
    static constexpr std::string_view RankIconPath = "RankIcon/";
    static constexpr std::string_view MainRankIconPath = "MainRankIcon/";
    static constexpr std::string_view HeroCardPath = "HeroCard/";
    static constexpr std::string_view ChestIconPath = "Chest/";
    static constexpr std::string_view BattleSencePath = "BG/";
    static constexpr std::string_view GuildBadgePath = "GuildBadge/";

    // The pieces joined, an absolute one beginning anew, without steps upwards and as an address writes it: "%20" for a
    // blank. Throws std::invalid_argument when that isn't an absolute path.
    static std::string PathFormat(const std::vector<std::string>& pieces);

    // The mail store of a user. An id with other characters than letters, digits, '-' and '_' gets none.
    static std::string MailFilePath(std::string_view userId);
    static std::string ASSET_BUNDLE_LOCAL();      // bundles that an update brought
    static std::string ASSET_BUNDLE_STREAMING();  // those of the app itself
    static std::string HOT_UPDATE_REMOTE();
};
