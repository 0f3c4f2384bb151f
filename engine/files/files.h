#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

// Whole files and the program's folders. Paths have no trailing separator.
class Files {
  public:
    // Where the player's data stays, made when first asked for; only its owner may read it. Tests give their own.
    static const std::string& persistentFolder();
    static void setPersistentFolder(std::string path);
    // Tables, texts, atlases, sounds: what the build packed.
    static const std::string& contentFolder();
    static void setContentFolder(std::string path);

    static bool exists(const std::string& path);
    static bool createFolders(const std::string& path);
    static std::optional<std::string> read(const std::string& path);
    // Through a temporary file that takes the old one's place, so that a crash leaves one or the other whole.
    static bool write(const std::string& path, std::string_view content, bool ownerOnly = false);
    static bool append(const std::string& path, std::string_view content);
    static bool remove(const std::string& path);
    static bool rename(const std::string& from, const std::string& to);
    // Names of the files in a folder that fit a pattern with * and ?, sorted.
    static std::vector<std::string> list(const std::string& folder, std::string_view pattern);
    static bool fits(std::string_view name, std::string_view pattern);
    // Whether a name from outside may become a file name: letters, digits, '-', '_' and inner dots; no separators.
    static bool isSafeName(std::string_view name);
};

// A built-in text asset by path without extension, such as "Config/hero_mobile"; none when it is missing.
std::optional<std::string> loadTextAsset(const std::string& path);

// Small values that outlive the program, in one file that only its owner can read; written at once. A broken file is
// set aside and a new one begun, with a line in the log.
class Preferences {
  public:
    static int getInt(std::string_view key, int fallback = 0);
    static std::optional<std::string> getText(std::string_view key);
    static void setInt(std::string_view key, int value);
    static void setText(std::string_view key, std::string_view value);
    static bool has(std::string_view key);
    static void remove(std::string_view key);
    static void clear();
    // Forgets what is in memory and reads the file of the current persistent folder when next asked.
    static void reload();
};

}  // namespace engine
