#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// Reads and writes whole files, and knows the program's folders. Folder paths have no "/" at the end.
class Files {
  public:
    // The folder for the player's data. It is created at the first call, and only its owner can read it.
    static const std::string& persistentFolder();
    static void setPersistentFolder(std::string path);
    // The folder with the game's content: tables, texts, atlases and sounds.
    static const std::string& contentFolder();
    static void setContentFolder(std::string path);

    static bool exists(const std::string& path);
    static bool createFolders(const std::string& path);
    static std::optional<std::string> read(const std::string& path);
    // Writes to a temporary file first and then renames it, so that a crash leaves either the old file or the new one.
    static bool write(const std::string& path, std::string_view content, bool ownerOnly = false);
    static bool append(const std::string& path, std::string_view content);
    static bool remove(const std::string& path);
    static bool rename(const std::string& from, const std::string& to);
    // Returns the sorted names of the files in a folder that match a pattern with * and ?.
    static std::vector<std::string> list(const std::string& folder, std::string_view pattern);
    static bool matchesPattern(std::string_view name, std::string_view pattern);
    // Returns whether a name from an untrusted source can be a file name: letters, digits, "-", "_" and single inner
    // dots.
    static bool isSafeName(std::string_view name);
};

// Returns a text file of the game's content, or nothing if it is missing. `path` is the name that scripts use, without
// an extension: "Config/hero_mobile" stands for tables/hero_mobile.csv.
std::optional<std::string> loadTextAsset(const std::string& path);

// Settings in one file of the player's data folder. Every change is saved at once. If the file can't be read, it is
// renamed to "….bad", and the settings start empty.
class Preferences {
  public:
    static int getInt(std::string_view key, int fallback = 0);
    static std::optional<std::string> getText(std::string_view key);
    static void setInt(std::string_view key, int value);
    static void setText(std::string_view key, std::string_view value);
    static bool has(std::string_view key);
    static void remove(std::string_view key);
    static void clear();
    // Discards the values in memory. The next call reads the file of the current data folder.
    static void reload();
};

}  // namespace engine
