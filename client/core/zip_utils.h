#pragma once

#include <functional>
#include <string>
#include <string_view>

// Zip archives for features and scripts.
struct ZipUtils {
    // The entry's bytes, the folder with a "/" at its end, and the file's name without folders.
    using EntryCallback =
        std::function<void(const std::string& bytes, const std::string& folder, const std::string& name)>;

    // Unpacks into `dir` below the data folder, or only hands each file on. Throws std::runtime_error for what is no
    // archive. Entries that lead out of the folder are skipped, with a line in the log.
    static void Decompress(std::string dataBytes, const std::string& dir, const EntryCallback& entryCallback,
                           bool saveLocal);
    // The files of a folder, or, with a pattern, those of its whole tree that fit it.
    static void Compress(const std::string& filesPath, const std::string& zipFilePath, std::string_view filters = {});
};
