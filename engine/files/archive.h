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

// A zip archive that is read entry by entry; the rest stays packed. Any thread may read.
class Archive {
  public:
    // Null, with the reason in `fault`, when there is no whole archive. A file that is replaced or deleted later stays
    // readable here.
    static std::shared_ptr<Archive> open(const std::string& path, std::string& fault);
    static std::shared_ptr<Archive> fromBytes(std::string bytes, std::string& fault);
    ~Archive();

    // As they stand in the archive, folders with a "/" at the end.
    const std::vector<std::string>& names() const { return m_names; }
    bool has(std::string_view name) const { return m_places.contains(name); }
    // None when there is no such entry, or, with a line in the log, when it is broken or has more bytes than `most`.
    std::optional<std::string> read(std::string_view name, uint64_t most = 256 << 20) const;

    // Called when an entry turns out to be broken, on the thread that reads it.
    std::function<void()> onBroken;

    struct Entry {
        std::string name, bytes;
        bool packed = true;  // off for what is small already
    };
    // The same entries give the same bytes on every day. Throws std::runtime_error when the file can't be written.
    static void write(const std::string& path, const std::vector<Entry>& entries);

  private:
    Archive() = default;
    static std::shared_ptr<Archive> make(zip* opened);

    zip* m_zip = nullptr;
    std::string m_label;
    std::unique_ptr<std::string> m_bytes;  // of an archive in memory
    std::vector<std::string> m_names;
    std::map<std::string, uint64_t, std::less<>> m_places;
    mutable std::mutex m_reading;
};

// Whether a path from outside stays below the folder it is put behind: relative, and without a step upwards.
bool staysInside(std::string_view path);

}  // namespace engine
