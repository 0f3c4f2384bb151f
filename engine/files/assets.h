#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

class Archive;

// Reads the game's content by paths such as "ui/common/package.xml", from the content folder or from archives.
class Assets {
  public:
    // Returns the archives for a path: the archive that contains this file, or all archives that contain files of a
    // folder, such as "ui/common/". Returns nothing for paths that are read from plain files, and an empty list if the
    // archive is missing.
    using ArchiveFinder = std::function<std::optional<std::vector<std::shared_ptr<Archive>>>(const std::string& path)>;
    static void setArchiveFinder(ArchiveFinder source);

    static bool exists(const std::string& path);
    static std::optional<std::string> read(const std::string& path);
    // Returns a function that reads the file later, on any thread. Call reader() itself on the main thread.
    static std::function<std::optional<std::string>()> reader(const std::string& path);
    // Returns the sorted names of the files in a folder that match a pattern with * and ?.
    static std::vector<std::string> list(const std::string& folder, std::string_view pattern);
};

}  // namespace engine
