#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace engine {

class Archive;

// What the build packed, by its path below the content folder: "ui/common/package.xml". It lies there in files, unless
// a source knows an archive for it.
class Assets {
  public:
    // The archive that holds a file by its name alone, or all those that hold files of a folder, "ui/common/". None for
    // what lies in files; an empty list when the archive is missing, and the asset with it.
    using Source = std::function<std::optional<std::vector<std::shared_ptr<Archive>>>(const std::string& path)>;
    static void setSource(Source source);

    static bool exists(const std::string& path);
    static std::optional<std::string> read(const std::string& path);
    // From the main thread: a way to read later, on any thread.
    static std::function<std::optional<std::string>()> reader(const std::string& path);
    // Names of the files in a folder that fit a pattern with * and ?, sorted.
    static std::vector<std::string> list(const std::string& folder, std::string_view pattern);
};

}  // namespace engine
