// Checks that ids and texts in the code exist in the tables.
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <iterator>
#include <regex>
#include <set>
#include <string>

#include "engine/base/csv.h"
#include "tests/sources/sources.h"

namespace {

TEST(Names, EveryWorldParameterHasARow) {
    std::set<std::string> rows;
    std::ifstream table(sourceDir() + "/content/tables/worldpar_mobile.csv");
    for (std::string line; std::getline(table, line);) rows.insert(line.substr(0, line.find(',')));

    const std::regex number(R"(\{(\d+)\})");
    size_t named = 0;
    for (const char* side : {"client", "server"})
        for (const Source& source : sourcesIn(side)) {
            bool isDefinition = false;  // which may take several lines
            for (const std::string& line : source.lines) {
                isDefinition = isDefinition || line.find("constexpr Parameter ") != std::string::npos;
                for (std::sregex_iterator one(line.begin(), line.end(), number), end; isDefinition && one != end;
                     ++one) {
                    EXPECT_TRUE(rows.contains((*one)[1])) << source.path << ": there is no parameter " << (*one)[1];
                    ++named;
                }
                if (line.find(';') != std::string::npos) isDefinition = false;
            }
        }
    EXPECT_GT(named, 40u);
}

// A misspelt class name doesn't compile, but a misspelt text would open nothing.
TEST(Names, WindowsAreOpenedByTheirClass) {
    for (const Source& source : sourcesIn("client"))
        for (const std::string& line : source.lines)
            EXPECT_EQ(line.find("ShowWindow(\""), std::string::npos) << source.path << ": " << line;
}

// The server refuses requests in English. Each player reads these texts in their own language.
TEST(Names, EveryRefusalIsTranslated) {
    std::ifstream file(sourceDir() + "/server/data/refusals.csv");
    const std::string table{std::istreambuf_iterator<char>(file), {}};
    std::set<std::string> translated;
    engine::CsvReader reader(table);
    for (int row = 0; reader.next(); ++row)
        if (row > 1) {
            translated.insert(std::string(reader.cells()[0]));
            EXPECT_EQ(std::ranges::count(reader.cells(), ""), 0) << reader.cells()[0] << " isn't in all languages";
        }
    ASSERT_GT(translated.size(), 100u);

    // `sentence` finds texts for players, such as "Not enough gems" or "You need ". It leaves out "SELECT player" and
    // "Old Ben", and log lines such as "Port %d is taken\n". `capital` also finds "Closed" in lines that refuse
    // something.
    const std::regex text(R"re("((?:[^"\\]|\\.)*)")re"), capital("[A-Z].*"),
        sentence(R"((?!.*(%[ds]|\\n))[A-Z][a-z',-]* (.* )?[a-z0-9].*)");
    const std::set<std::string> notForPlayers = {"This machine", "The server failed at request "};
    std::set<std::string> unused = translated;
    unused.erase("Gems");  // a name in a table
    for (const Source& source : sourcesIn("server"))
        for (std::string line : source.lines) {
            line.resize(std::min(line.size(), line.find("// ")));
            const std::regex& pattern = line.find("refuse") == line.npos ? sentence : capital;
            for (std::sregex_iterator one(line.begin(), line.end(), text), end; one != end; ++one) {
                const std::string words = (*one)[1];
                unused.erase(words);
                const bool isForPlayers = std::regex_match(words, pattern) && !notForPlayers.contains(words);
                EXPECT_TRUE(!isForPlayers || translated.contains(words)) << source.path << ": " << words;
            }
        }
    EXPECT_EQ(unused, std::set<std::string>()) << "nobody says this any more, or not in one piece";
}

}  // namespace
