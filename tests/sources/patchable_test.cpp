// Scripts can replace every method of a patchable class or a window, so each method must begin with its patch slot.
#include <gtest/gtest.h>

#include <regex>
#include <set>

#include "tests/sources/sources.h"

namespace {

// The method that destroys a window isn't called through a slot.
bool needsNoSlot(const std::string& definition) {
    return definition.find("::onDestroy(") != std::string::npos;
}

TEST(PatchableMethods, BeginWithTheirPatchSlot) {
    const std::vector<Source> sources = sourcesIn("client");
    const std::regex patchable(
        "class (?:(\\w+) .*(?:TSingletonHotfix<|UIWindowBase<)|"
        "(HeroBase|piecesprite|piecesSpawn|SkillBase|playui|QSLuaBehaviour) :)");
    const std::regex staticMethod("^    static .*[ *&](\\w+)\\(");
    std::set<std::string> classes, statics;
    std::smatch found;
    for (const Source& source : sources) {
        std::string current;
        for (const std::string& line : source.lines) {
            if (std::regex_search(line, found, patchable)) classes.insert(current = found[1].str() + found[2].str());
            if (std::regex_search(line, found, staticMethod)) statics.insert(current + "::" + found[1].str());
        }
    }
    EXPECT_GT(classes.size(), 20u);

    // Finds the beginning of a definition such as "void ShopSys::Buy(int id) {", which may take several lines.
    const std::regex method("^[\\w:].*[ *&](\\w+)::(~?\\w+)\\(");
    int methods = 0;
    for (const Source& source : sources) {
        const std::vector<std::string>& lines = source.lines;
        for (size_t i = 0; i < lines.size(); ++i) {
            if (!std::regex_search(lines[i], found, method) || !classes.contains(found[1]) || needsNoSlot(lines[i]))
                continue;
            const std::string name = found[1].str() + "::" + found[2].str();
            if (statics.contains(name)) continue;
            size_t end = i;
            while (end < lines.size() && lines[end].find_first_of("{;") == std::string::npos) ++end;
            if (end + 2 >= lines.size() || lines[end].ends_with(";") || lines[end].ends_with("{}")) continue;
            ++methods;
            const std::string first = lines[end + 1] + lines[end + 2];  // a long one takes two lines
            EXPECT_TRUE(lines[end + 1].starts_with("    PATCHABLE") && first.find(name) != std::string::npos)
                << source.path << ":" << i + 1 << ": " << name << " has no slot";
        }
    }
    EXPECT_GT(methods, 100);
}

}  // namespace
