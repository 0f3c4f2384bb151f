// A log-out must leave no data of the player in the client's models.
#include <gmock/gmock.h>

#include <regex>
#include <set>

#include "tests/sources/sources.h"

TEST(Models, AreReplacedWhenThePlayerLogsOut) {
    const std::regex model("^class (\\w+) : .*IModleProx"), replaced("\\*this = (\\w+)\\(\\);");
    std::set<std::string> models, replacedClasses;
    std::string current;
    std::smatch found;
    for (const Source& source : sourcesIn("client"))
        for (const std::string& line : source.lines) {
            if (std::regex_search(line, found, model)) models.insert(current = found[1]);
            if (std::regex_search(line, found, replaced)) replacedClasses.insert(found[1]);
            // A model without data of the player says so in a comment.
            if (line.find("void Forget() override {}  // ") != std::string::npos) models.erase(current);
        }
    EXPECT_GT(models.size(), 15u);
    for (const std::string& name : replacedClasses) models.erase(name);
    EXPECT_THAT(models, testing::IsEmpty()) << "Forget() must assign a new object, so that no member is left out";
}
