// Checks which folders may include files of which others.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <regex>
#include <string>
#include <vector>

#include "tests/sources/sources.h"

namespace {

struct Layer {
    const char* folder;
    std::vector<std::string> mayInclude;  // besides itself and the engine
};

class Layers : public testing::TestWithParam<Layer> {};

TEST_P(Layers, IncludeOnlyFilesOfLowerLayers) {
    const Layer& layer = GetParam();
    // Only paths that begin with one of the project's folders are captured, so system and library
    // headers are ignored.
    const std::regex include("#include \"((?:engine|common|server|client|tests|tools)/.*)\"");
    int files = 0;
    for (const Source& source : sourcesIn(layer.folder)) {
        ++files;
        for (size_t i = 0; i < source.lines.size(); ++i) {
            std::smatch found;
            if (!std::regex_search(source.lines[i], found, include)) continue;
            const std::string name = found[1];
            // The added slash makes whole folder names match: "client/ui" must not allow a file in
            // "client/uikit/".
            const auto begins = [&](const std::string& folder) { return name.starts_with(folder + "/"); };
            // A file may include its own folder, the folders in mayInclude and the engine. The
            // parts of the engine don't get that last permission, or their order among themselves
            // would never be checked.
            EXPECT_TRUE(begins(layer.folder) ||
                        (begins("engine") && !std::string(layer.folder).starts_with("engine/")) ||
                        std::any_of(layer.mayInclude.begin(), layer.mayInclude.end(), begins))
                << source.path << ":" << i + 1 << ": " << layer.folder << " doesn't know " << name;
        }
    }
    // Without this, a renamed or misspelt folder would pass, as there would be nothing to check.
    EXPECT_GT(files, 0) << "there is no " << layer.folder;
}

// The client's common layers, lowest first. Each may include the layers before it, but no feature.
const std::vector<std::string> commonLayers = {"common",        "client/core",      "client/net",
                                               "client/config", "client/resources", "client/ui"};
// Copies the list up to the given layer, without it: "client/net" gets "common" and "client/core".
// A name that isn't in the list would get all of them, so a new layer must be added there first.
std::vector<std::string> layersBelow(const std::string& layer) {
    return {commonLayers.begin(), std::ranges::find(commonLayers, layer)};
}
Layer commonLayer(const char* folder) {
    return {folder, layersBelow(folder)};
}

// The layers of the engine, lowest first. Scene and toolkit use each other, so they form one layer.
INSTANTIATE_TEST_SUITE_P(
    Engine, Layers, testing::ValuesIn([] {
        const std::vector<std::vector<const char*>> groups = {
            {"engine/base"},   {"engine/files", "engine/http"},    {"engine/render"},
            {"engine/device"}, {"engine/scene", "engine/toolkit"}, {"engine/audio", "engine/script", "engine/sdk"}};
        std::vector<Layer> result;
        std::vector<std::string> allowed;
        for (const auto& group : groups) {
            // The group is added before its layers are stored, so its members may include each
            // other. Thus "engine/scene" may use "engine/toolkit" and all groups before, but not
            // "engine/audio".
            allowed.insert(allowed.end(), group.begin(), group.end());
            for (const char* layer : group) result.push_back({layer, allowed});
        }
        return result;
    }()),
    [](const auto& info) { return std::string(info.param.folder).substr(7); });

// The common layers of the client are checked twice: as part of "client", which may use all of the
// client, and by themselves with the stricter list.
INSTANTIATE_TEST_SUITE_P(Folders, Layers,
                         testing::Values(Layer{"engine", {}}, Layer{"common", {}}, Layer{"server", {"common"}},
                                         Layer{"client", {"common"}}, commonLayer("client/core"),
                                         commonLayer("client/net"), commonLayer("client/config"),
                                         commonLayer("client/resources"), commonLayer("client/ui")),
                         [](const auto& info) {
                             std::string name = info.param.folder;
                             // GoogleTest allows only letters, digits and underscores in these
                             // names, so "client/core" becomes "client_core".
                             std::replace(name.begin(), name.end(), '/', '_');
                             return name;
                         });

// client/app starts all features and listens to them, so no feature may include it.
TEST(Features, DoNotIncludeTheApp) {
    for (const Source& source : sourcesIn("client"))
        for (const std::string& line : source.lines)
            EXPECT_TRUE(source.path.starts_with("client/app/") || !line.starts_with("#include \"client/app/"))
                << source.path << ": " << line;
}

}  // namespace
