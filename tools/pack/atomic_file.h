#pragma once

#include <sys/stat.h>
#include <chrono>
#include <filesystem>

// Returns when a file's content last changed. Unlike the time of last writing, this is also new for an old copy that
// was put back.
inline std::filesystem::file_time_type lastChange(const std::filesystem::path& file) {
    using namespace std::chrono;
    struct stat status = {};
    if (::stat(file.c_str(), &status) != 0) return std::filesystem::file_time_type::min();
    return file_clock::from_sys(
        sys_time<nanoseconds>(seconds(status.st_ctim.tv_sec) + nanoseconds(status.st_ctim.tv_nsec)));
}

// Writes a file through `make(temporaryPath)`, and renames it only when it is complete. So a build that is stopped
// never leaves a partial file that looks up to date. Returns false if `make` does.
template <class Make>
bool writeAtomically(const std::filesystem::path& file, const Make& make) {
    const std::filesystem::path temporary = file.parent_path() / ("." + file.filename().string());
    const bool isWritten = make(temporary);
    if (isWritten)
        std::filesystem::rename(temporary, file);
    else
        std::filesystem::remove(temporary);
    return isWritten;
}
