#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct zip;

namespace engine {

// A zip archive whose entries are unpacked only when they are read. Any thread may read.
class Archive {
  public:
    // Returns null, with the reason in `fault`, if the archive is missing or broken. Its file may be replaced or
    // deleted while the archive is in use.
    static std::shared_ptr<Archive> open(const std::string& path, std::string& fault);
    static std::shared_ptr<Archive> fromBytes(std::string bytes, std::string& fault);
    ~Archive();

    // Returns the paths of all entries. The paths of folders end with a "/".
    const std::vector<std::string>& names() const { return m_names; }
    bool has(std::string_view name) const { return m_indexByName.contains(name); }
    // Returns nothing if the entry is missing, broken or larger than `maxBytes`. Logs an error unless it is missing.
    std::optional<std::string> read(std::string_view name, uint64_t maxBytes = 256 << 20) const;

    // Runs when read() finds a broken entry, on the thread that reads.
    std::function<void()> onBroken;

    struct Entry {
        std::string name, bytes;
        bool compressed = true;  // false for files that are compressed already, such as PNG
    };
    // Throws std::runtime_error if the file can't be written. The same entries always give the same bytes.
    static void write(const std::string& path, const std::vector<Entry>& entries);

  private:
    Archive() = default;
    static std::shared_ptr<Archive> make(zip* opened);

    zip* m_zip = nullptr;
    std::string m_label;
    std::unique_ptr<std::string> m_bytes;  // only for fromBytes(), as libzip reads from it
    std::vector<std::string> m_names;
    std::map<std::string, uint64_t, std::less<>> m_indexByName;
    mutable std::mutex m_mutex;
};

// Returns whether a path from an untrusted source is relative and can't lead out of a folder through "..".
bool isSafeRelativePath(std::string_view path);

}  // namespace engine
