/*
 * Unpacks archives from memory into a folder below the persistent folder, and packs a folder's
 * files into an archive. Decompress() handles one entry at a time, saving it or passing it to the
 * callback, or both, and throws if an entry can't be read or saved. Compress() collects all files
 * in memory first and only logs errors.
 */
#include "client/core/zip_utils.h"

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "client/core/file_utils.h"
#include "engine/base/log.h"
#include "engine/files/archive.h"
#include "engine/files/files.h"

using engine::Archive;
using engine::Files;

void ZipUtils::Decompress(std::string dataBytes, const std::string& dir, const EntryCallback& entryCallback,
                          bool saveLocal) {
    if (!engine::isSafeRelativePath("./" + dir))
        throw std::invalid_argument("can't unpack to " + dir + ": it is outside the data folder");
    std::string fault;
    const std::shared_ptr<Archive> archive = Archive::fromBytes(std::move(dataBytes), fault);
    if (!archive) throw std::runtime_error("the archive can't be opened: " + fault);
    const std::string base = Files::persistentFolder() + "/" + dir + "/";
    FileUtils::checkAndCreateDirectory(base);
    uint64_t remainingBytes =
        64 << 20;  // limit for the unpacked size in bytes, because the archive may come from outside
    for (const std::string& entry : archive->names()) {
        if (!engine::isSafeRelativePath(entry)) {
            engine::Log::error("skipped an entry of an archive, because its path leads out of the folder: " + entry);
            continue;
        }
        // Without a slash, rfind() returns the highest value, and adding 1 wraps it to 0: the
        // whole entry is then the name. "a/b.txt" is split into "a/" and "b.txt".
        const size_t slash = entry.rfind('/') + 1;
        const std::string folder = base + entry.substr(0, slash), name = entry.substr(slash);
        FileUtils::checkAndCreateDirectory(folder);
        // An entry that ends with a slash is a folder, which exists by now.
        if (name.empty()) continue;
        const std::optional<std::string> bytes = archive->read(entry, remainingBytes);
        if (!bytes) throw std::runtime_error(entry + " in the archive is broken or too large");
        // The limit applies to all entries together. After an entry of 20 MiB, 44 MiB remain.
        remainingBytes -= bytes->size();
        if (saveLocal && !Files::write(folder + name, *bytes)) throw std::runtime_error("can't write " + folder + name);
        if (entryCallback) entryCallback(*bytes, folder, name);
    }
}

void ZipUtils::Compress(const std::string& filesPath, const std::string& zipFilePath, std::string_view filters) {
    namespace fs = std::filesystem;
    if (!fs::is_directory(filesPath)) return;
    std::vector<Archive::Entry> entries;
    // Names are stored relative to filesPath. Files that can't be read are left out.
    const auto take = [&](const fs::directory_entry& file) {
        if (!file.is_regular_file()) return;
        if (const auto bytes = Files::read(file.path()))
            entries.push_back({fs::relative(file.path(), filesPath).generic_string(), *bytes});
    };
    engine::tryOrLog("packing " + filesPath, [&] {
        // Without filters, only files directly in the folder are packed. With filters, subfolders
        // are searched too, and only the file's name is compared.
        if (filters.empty())
            for (const fs::directory_entry& file : fs::directory_iterator(filesPath)) take(file);
        else
            for (const fs::directory_entry& file : fs::recursive_directory_iterator(filesPath))
                if (Files::matchesPattern(file.path().filename().string(), filters)) take(file);
        // Directory iterators have no fixed order, so sorting keeps the order of entries the same
        // for the same files.
        std::ranges::sort(entries, {}, &Archive::Entry::name);
        Archive::write(zipFilePath, entries);
    });
}
