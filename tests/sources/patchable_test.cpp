// Scripts can replace every method of a patchable class or a window, so each method must begin with its patch slot.
#include <gtest/gtest.h>

#include <regex>
#include <set>

#include "tests/sources/sources.h"

namespace {

// PatchableWindow adds the slots of these methods to all windows. With two slots, a script's function would run twice.
const std::set<std::string> windowHooks = {"OnInit", "AddListeners", "OnShown", "RemoveListeners", "OnHide"};

TEST(PatchableMethods, BeginWithTheirPatchSlot) {
    const std::vector<Source> sources = sourcesIn("client");
    const std::regex patchable(
        "^class (\\w+) .*TSingletonHotfix<|^REGISTER_WINDOW\\((\\w+)|"
        "^class (HeroBase|piecesprite|piecesSpawn|SkillBase|playui|QSLuaBehaviour) :");
    const std::regex classBegin("^class (\\w+)"), staticMethod("^    static .*[ *&](\\w+)\\(");
    std::set<std::string> classes, windows, statics;
    std::smatch found;
    for (const Source& source : sources) {
        std::string current;
        for (const std::string& line : source.lines) {
            if (std::regex_search(line, found, patchable)) {
                classes.insert(found[1].str() + found[2].str() + found[3].str());
                if (found[2].matched) windows.insert(found[2]);
            }
            if (std::regex_search(line, found, classBegin)) current = found[1];
            if (std::regex_search(line, found, staticMethod)) statics.insert(current + "::" + found[1].str());
        }
    }
    EXPECT_GT(classes.size(), 20u);
    EXPECT_GT(windows.size(), 100u);

    // Finds the beginning of a definition such as "void ShopSys::Buy(int id) {", which may take several lines.
    const std::regex method("^[\\w:].*[ *&](\\w+)::(~?\\w+)\\("), slot("PATCHABLE\\((\\w+)::(\\w+)");
    int methods = 0;
    for (const Source& source : sources) {
        const std::vector<std::string>& lines = source.lines;
        for (size_t i = 0; i < lines.size(); ++i) {
            const std::string place = source.path + ":" + std::to_string(i + 1) + ": ";
            if (std::regex_search(lines[i], found, slot) && windows.contains(found[1])) {
                EXPECT_FALSE(windowHooks.contains(found[2])) << place << found[2] << " has two slots: remove this line";
            }
            if (!std::regex_search(lines[i], found, method) || !classes.contains(found[1])) continue;
            // Scripts can't replace onDestroy().
            if (windows.contains(found[1]) && (windowHooks.contains(found[2]) || found[2] == "onDestroy")) continue;
            const std::string name = found[1].str() + "::" + found[2].str();
            if (statics.contains(name)) continue;
            size_t end = i;
            while (end < lines.size() && lines[end].find_first_of("{;") == std::string::npos) ++end;
            if (end + 2 >= lines.size() || lines[end].ends_with(";") || lines[end].ends_with("{}")) continue;
            ++methods;
            const std::string first = lines[end + 1] + lines[end + 2];  // a long one takes two lines
            EXPECT_TRUE(lines[end + 1].starts_with("    PATCHABLE") && first.find(name) != std::string::npos)
                << place << name << " has no slot";
        }
    }
    EXPECT_GT(methods, 100);
}

}  // namespace
