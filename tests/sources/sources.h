/*
 * Loads the project's own sources as lists of lines, so that a test can search them with regular
 * expressions and report a path and line for each finding.
 */
#pragma once

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "tools/source_dir.h"

struct Source {
    std::string path;  // from the project's root
    std::vector<std::string> lines;
};

// Returns the C++ files in a folder and its subfolders.
inline std::vector<Source> sourcesIn(const std::string& folder) {
    const std::filesystem::path root = sourceDir();
    std::vector<Source> all;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / folder)) {
        if (entry.path().extension() != ".cpp" && entry.path().extension() != ".h") continue;
        Source& source = all.emplace_back();
        source.path = std::filesystem::relative(entry.path(), root).string();
        std::ifstream file(entry.path());
        for (std::string line; std::getline(file, line);) source.lines.push_back(line);
    }
    // The directory iterator has no fixed order. Sorting by path makes tests report their findings
    // in the same order on each machine.
    std::sort(all.begin(), all.end(), [](const Source& a, const Source& b) { return a.path < b.path; });
    return all;
}
