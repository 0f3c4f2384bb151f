#pragma once

#include <functional>
#include <string>
#include <string_view>

struct ZipUtils {
    // Receives a file's content, its folder with a "/" at the end, and its name.
    using EntryCallback =
        std::function<void(const std::string& bytes, const std::string& folder, const std::string& name)>;

    // Unpacks an archive into the folder `dir` of the data folder. Without `saveLocal`, only passes the files to the
    // callback. Skips and logs entries that lead out of the folder. Throws std::runtime_error if the archive is
    // invalid.
    static void Decompress(std::string dataBytes, const std::string& dir, const EntryCallback& entryCallback,
                           bool saveLocal);
    // Packs the files of a folder. With a pattern, packs all files with matching names, also those in subfolders.
    static void Compress(const std::string& filesPath, const std::string& zipFilePath, std::string_view filters = {});
};
