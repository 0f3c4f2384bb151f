#pragma once

#include <sys/stat.h>
#include <chrono>
#include <filesystem>

// When a file last became another one. A copy that was put back counts too, though it keeps its old time of writing.
inline std::filesystem::file_time_type changedAt(const std::filesystem::path& file) {
    using namespace std::chrono;
    struct stat about = {};
    if (::stat(file.c_str(), &about) != 0) return std::filesystem::file_time_type::min();
    return file_clock::from_sys(
        sys_time<nanoseconds>(seconds(about.st_ctim.tv_sec) + nanoseconds(about.st_ctim.tv_nsec)));
}

// A file is made aside and takes its place once it is whole: a build that is ended in the middle leaves none that is
// cut and looks new. False when `make` says that it failed.
template <class Make>
bool makeWhole(const std::filesystem::path& file, const Make& make) {
    const std::filesystem::path aside = file.parent_path() / ("." + file.filename().string());
    const bool made = make(aside);
    if (made)
        std::filesystem::rename(aside, file);
    else
        std::filesystem::remove(aside);
    return made;
}
