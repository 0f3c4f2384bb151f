// Who may know whom.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <regex>
#include <string>
#include <vector>

#include "tests/house/sources.h"

namespace {

// One folder whose sources are checked, with the other folders they may include from.
struct Room {
    const char* folder;
    std::vector<std::string> mayInclude;  // beside itself and the engine
};

class Rooms : public testing::TestWithParam<Room> {};

TEST_P(Rooms, IncludeOnlyWhatLiesBelow) {
    const Room& room = GetParam();
    // Looks only at includes that begin with a top folder of the project; those of other libraries
    // pass unseen. The inner group doesn't capture, so found[1] is the whole path.
    const std::regex include("#include \"((?:engine|common|server|client|tests|tools)/.*)\"");
    int files = 0;
    for (const Source& source : sourcesIn(room.folder)) {
        ++files;
        for (size_t i = 0; i < source.lines.size(); ++i) {
            std::smatch found;
            if (!std::regex_search(source.lines[i], found, include)) continue;
            const std::string name = found[1];
            // The slash makes the whole folder name count: "client/net" doesn't admit a path such
            // as "client/network/a.h".
            const auto begins = [&](const std::string& folder) { return name.starts_with(folder + "/"); };
            // Rooms outside the engine may include all of it. Rooms within it get no such leave,
            // and need each engine folder in their list.
            EXPECT_TRUE(begins(room.folder) || (begins("engine") && !std::string(room.folder).starts_with("engine/")) ||
                        std::any_of(room.mayInclude.begin(), room.mayInclude.end(), begins))
                << source.path << ":" << i + 1 << ": " << room.folder << " doesn't know " << name;
        }
    }
    // Without this a renamed or misspelt folder would pass, as it has no lines to object to.
    EXPECT_GT(files, 0) << "there is no " << room.folder;
}

// What all features stand on, floor by floor: each knows those below it, and no feature.
const std::vector<std::string> ground = {"common",        "client/core",      "client/net",
                                         "client/config", "client/resources", "client/ui"};
// Copies the floors before the given one, without itself: "client/net" gets "common" and
// "client/core". The name has to be in `ground`, or all floors are returned.
std::vector<std::string> below(const std::string& floor) {
    return {ground.begin(), std::ranges::find(ground, floor)};
}
Room floorOf(const char* folder) {
    return {folder, below(folder)};
}

// The engine's floors. The scene shows the interface, and the interface shows scenes, so these two are one.
INSTANTIATE_TEST_SUITE_P(
    Engine, Rooms, testing::ValuesIn([] {
        const std::vector<std::vector<const char*>> floors = {
            {"engine/base"},   {"engine/files", "engine/http"},    {"engine/render"},
            {"engine/device"}, {"engine/scene", "engine/toolkit"}, {"engine/audio", "engine/script", "engine/sdk"}};
        std::vector<Room> rooms;
        std::vector<std::string> known;
        for (const auto& floor : floors) {
            // The floor is added before its rooms are made, so neighbours may include each other:
            // "engine/files" knows "engine/base", "engine/http" and itself. The client's floors
            // differ in this, as below() leaves out the floor itself.
            known.insert(known.end(), floor.begin(), floor.end());
            for (const char* room : floor) rooms.push_back({room, known});
        }
        return rooms;
    }()),
    [](const auto& info) { return std::string(info.param.folder).substr(7); });

// The client is checked as a whole and then floor by floor. The first check lets its folders
// include each other freely; only the later ones forbid a lower floor to include a higher one or a
// feature.
INSTANTIATE_TEST_SUITE_P(House, Rooms,
                         testing::Values(Room{"engine", {}}, Room{"common", {}}, Room{"server", {"common"}},
                                         Room{"client", {"common"}}, floorOf("client/core"), floorOf("client/net"),
                                         floorOf("client/config"), floorOf("client/resources"), floorOf("client/ui")),
                         [](const auto& info) {
                             std::string name = info.param.folder;
                             // GoogleTest accepts only letters, digits and underscores in these
                             // names, so "client/core" becomes "client_core".
                             std::replace(name.begin(), name.end(), '/', '_');
                             return name;
                         });

// The entry object stands above all features: it calls them, and listens to what they say.
TEST(House, NoFeatureKnowsTheEntry) {
    // Files in client/app may include each other; for the rest of the client such a line is an
    // error.
    for (const Source& source : sourcesIn("client"))
        for (const std::string& line : source.lines)
            EXPECT_TRUE(source.path.starts_with("client/app/") || !line.starts_with("#include \"client/app/"))
                << source.path << ": " << line;
}

}  // namespace
