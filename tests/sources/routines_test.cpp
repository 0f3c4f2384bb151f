// Each routine that a window starts must name its owner, so that the routine ends with the window.
#include <gtest/gtest.h>

#include <regex>
#include <set>

#include "tests/sources/sources.h"

namespace {

// Returns whether the call that begins in this line has more than one argument.
bool namesOwner(const std::vector<std::string>& lines, size_t line, size_t at) {
    for (int depth = 0; line < lines.size(); ++line, at = 0)
        for (; at < lines[line].size(); ++at) {
            const char c = lines[line][at];
            if (c == '(' || c == '{' || c == '[') ++depth;
            if ((c == ')' || c == '}' || c == ']') && --depth == 0) return false;
            if (c == ',' && depth == 1) return true;
        }
    return false;
}

TEST(Windows, OwnTheirRoutines) {
    const std::vector<Source> sources = sourcesIn("client");
    const std::regex window("class (\\w+) .*UIWindowBase<"), method("^[\\w:].*[ *&](\\w+)::~?\\w+\\(");
    std::set<std::string> windows;
    std::smatch found;
    for (const Source& source : sources)
        for (const std::string& line : source.lines)
            if (std::regex_search(line, found, window)) windows.insert(found[1]);

    int routines = 0;
    for (const Source& source : sources) {
        std::string current;
        for (size_t i = 0; i < source.lines.size(); ++i) {
            if (std::regex_search(source.lines[i], found, method)) current = found[1];
            const size_t at = source.lines[i].find("startRoutine(");
            if (at == std::string::npos || !windows.contains(current)) continue;
            ++routines;
            EXPECT_TRUE(namesOwner(source.lines, i, at))
                << source.path << ":" << i + 1 << ": say startRoutine(this, ...), or it outlives " << current;
        }
    }
    EXPECT_GT(routines, 5);
}

}  // namespace
