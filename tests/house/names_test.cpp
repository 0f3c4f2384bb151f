// What code names outside itself is there.
#include <gtest/gtest.h>

#include <fstream>
#include <regex>
#include <set>
#include <string>

#include "tests/house/sources.h"

namespace {

TEST(Names, AParameterHasItsRow) {
    std::set<std::string> rows;
    std::ifstream table(sourceDir() + "/content/tables/worldpar_mobile.csv");
    // The first column is the parameter's number, kept as text and compared as text, so "7" and
    // "07" would differ.
    for (std::string line; std::getline(table, line);) rows.insert(line.substr(0, line.find(',')));

    const std::regex number(R"(\{(\d+)\})");
    size_t named = 0;
    for (const char* side : {"client", "server"})
        for (const Source& source : sourcesIn(side)) {
            bool isDefinition = false;  // which may take several lines
            for (const std::string& line : source.lines) {
                // A definition begins at this text and lasts to the first line with a semicolon.
                // Numbers in braces elsewhere are ignored.
                isDefinition = isDefinition || line.find("constexpr Parameter ") != std::string::npos;
                for (std::sregex_iterator one(line.begin(), line.end(), number), end; isDefinition && one != end;
                     ++one) {
                    EXPECT_TRUE(rows.contains((*one)[1])) << source.path << ": there is no parameter " << (*one)[1];
                    ++named;
                }
                // Cleared after the numbers are checked, or a definition on a single line would be
                // missed.
                if (line.find(';') != std::string::npos) isDefinition = false;
            }
        }
    // If the way parameters are written changed, the pattern would find nothing and the test would
    // pass without checking; this makes it fail.
    EXPECT_GT(named, 40u);
}

// A misspelt text would open nothing; a misspelt class doesn't compile.
TEST(Names, AWindowIsOpenedByItsClass) {
    for (const Source& source : sourcesIn("client"))
        for (const std::string& line : source.lines)
            EXPECT_EQ(line.find("ShowWindow(\""), std::string::npos) << source.path << ": " << line;
}

}  // namespace
