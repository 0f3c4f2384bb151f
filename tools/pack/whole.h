#pragma once

#include <filesystem>

// A file is made aside and takes its place once it is whole: a build that is ended in the middle leaves none that is cut
// and looks new. False when `make` says that it failed.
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
